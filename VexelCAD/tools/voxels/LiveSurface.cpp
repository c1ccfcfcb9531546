/*
 * Replaces the surface of a label piece by piece while its voxels change. Update finds the cubes
 * that a changed box touches, makes a small label for each new one, meshes it from the voxels of
 * m_label and hides the label's own surface there. Drop takes the cubes away, and the destructor
 * then rebuilds the whole surface.
 */
#include "VexelCAD/tools/voxels/LiveSurface.h"

LiveSurface::~LiveSurface() {
    // Has to be asked before Drop, which empties the map. No cubes means nothing was replaced, or
    // Drop was called earlier.
    const bool whole = m_cubes.empty();
    Drop();
    if (!whole) m_label->Reconstruct();
}

void LiveSurface::Drop() {
    for (const auto& [place, cube] : m_cubes) cube->UndoRender();
    m_cubes.clear();
}

bool LiveSurface::Update(const VoxelExtent& changed) {
    if (changed.IsEmpty()) return false;
    std::vector<VoxelExtent> added;
    // A voxel shapes the surface on both of its sides.
    std::array<int, 6> range;
    // Neighbouring cubes share their border voxels, so a change from 48 to 60 touches cubes 0 and
    // 1: 47 / 48 is 0 and 60 / 48 is 1.
    for (int axis = 0; axis < 3; ++axis) {
        range[2 * axis] = std::max(changed[2 * axis] - 1, 0) / Side;
        range[2 * axis + 1] = changed[2 * axis + 1] / Side;
    }
    for (int z = range[4]; z <= range[5]; ++z)
        for (int y = range[2]; y <= range[3]; ++y)
            for (int x = range[0]; x <= range[1]; ++x) {
                const VoxelExtent extent(Side * x, Side * (x + 1), Side * y, Side * (y + 1), Side * z, Side * (z + 1));
                auto& cube = m_cubes[{x, y, z}];
                if (!cube) {
                    added.push_back(extent);
                    cube = std::make_unique<xVolumeLabel>(QString(), m_label->GetType(), -1, m_label->GetRender());
                    cube->SetTransform(m_label->GetTransform());
                    cube->SetActorProperties(m_label->GetActorProperties());
                    cube->SetColor(m_label->GetOverrideColor(), false);
                    cube->SetOpacity(m_label->GetOpacity(), false);
                    cube->SetRepresentation(m_label->GetRepresentation(), false);
                }
                // Done for old cubes as well, since their voxels have changed; hiding below
                // concerns new ones alone.
                cube->ShowExtent(*m_label, extent);
            }
    if (added.empty()) return false;
    m_label->HideExtents(added);
    return true;
}

void LiveSurface::OnViewWidgetEvent(xView* view, TViewEvent event) const {
    for (const auto& [place, cube] : m_cubes) cube->OnViewWidgetEvent(view, event);
}
