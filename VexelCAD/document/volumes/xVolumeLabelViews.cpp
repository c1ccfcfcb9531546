/*
 * Carries the look and place of a body of voxels to its actors, slices and fills. Most setters
 * store a value and pass it on through UpdateLook, then Refresh. Slices and fills are made per
 * view when ShowInSlices first gets an event for it, so clearing them is enough to have them made
 * anew. The slices cut the mesh, while the fills show the voxels themselves.
 */
#include <vtkPointData.h>
#include <vtkScalarsToColors.h>
#include <vtkTransform.h>

#include "VexelCAD/document/drawing/xRenderer.h"
#include "VexelCAD/document/objects/PointValues.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/volumes/xVolumeLabel.h"

/// Everything that a change of the look touches, but for who is visible.
void xVolumeLabel::UpdateLook() {
    xRenderer::SetActorProperties(m_actor, GetActorProperties(), m_diffuse, m_glossy);
    xRenderer::SetActorColor(m_actor, GetOverrideColor());
    xRenderer::SetActorColor(m_outlineActor, IsOutlineColorSet() ? GetOutlineColor() : GetOverrideColor());
    xRenderer::SetActorOpacity(m_actor, m.opacity);
    m_actor->SetPickable(m.pickable);
    const char* const values = m_valueColors ? ValuesArray : nullptr;
    ColorByPoints(m_mapper, values, m_valueColors);
    // The actors of single views have mappers of their own, so the colouring has to be set on
    // each.
    for (const auto& [view, actor] : m_viewActors) {
        actor->SetPickable(m.pickable);
        ColorByPoints(static_cast<vtkPolyDataMapper*>(actor->GetMapper()), values, m_valueColors);
    }
    UpdateSliceLooks();
    UpdateFills();
    ClearScreenshotBuffer();
}

void xVolumeLabel::ShowValues(const std::vector<float>& values, vtkScalarsToColors* colors) {
    // There must be exactly one value for each point of the current mesh. For 100 points, 99
    // values count as none and end the colouring.
    const bool shown = colors && !values.empty() && static_cast<long>(values.size()) == m_mesh->GetNumberOfPoints();
    if (!shown && !m_valueColors) return;
    m_valueColors = shown ? colors : nullptr;
    shown ? SetPointValues(*m_mesh, ValuesArray, values) : m_mesh->GetPointData()->RemoveArray(ValuesArray);
    UpdateLook();
}

void xVolumeLabel::UpdateFills() {
    // Beside an outline the fill keeps back.
    const double most = m_fillType >= TVolume2DFillType::Voxels ? 0.4 : 0.1;
    // The fill never covers more than the object does: opacity 1 becomes 0.4 for Voxels and Area
    // and 0.1 for the types with an outline, but 0.05 stays 0.05. The comparison relies on Voxels
    // and Area being last in the enum.
    for (const auto& [view, fill] : m_fills) {
        fill->SetColors(GetOverrideColor(), std::min(m.opacity, most), m_flipped, m_fillColors);
        fill->SetVisibility(m.visible);
    }
}

void xVolumeLabel::UpdateSlices() {
    ForEachSlice([](x2DRepresentation& slice) { slice.InputModified(T2DRepresentationMeshModified::Changed); });
}

void xVolumeLabel::SetVisibility(bool visible, bool refresh) {
    m.visible = visible;
    UpdateActorsVisibility();
    // UpdateLook leaves visibility out, so the fills have to be told here.
    UpdateFills();
    Refresh(refresh);
}

void xVolumeLabel::SetGlossy(bool glossy, bool refresh) {
    m_glossy = glossy;
    UpdateLook();
    Refresh(refresh);
}

void xVolumeLabel::SetDiffuse(double diffuse, bool refresh) {
    m_diffuse = diffuse;
    UpdateLook();
    Refresh(refresh);
}

void xVolumeLabel::SetPickable(bool pickable, bool refresh) {
    m.pickable = pickable;
    UpdateLook();
    Refresh(refresh);
}

void xVolumeLabel::SetColor(const xColor& color, bool refresh) {
    m.color = color;
    UpdateLook();
    Refresh(refresh);
}

void xVolumeLabel::SetOpacity(double opacity, bool refresh) {
    m.opacity = opacity;
    UpdateLook();
    Refresh(refresh);
}

void xVolumeLabel::SetLocked(bool locked, bool refresh) {
    m.locked = locked;
    Refresh(refresh);
}

// Only the slices at index 0, the body's own outline, depend on the type. Those of the neighbours
// stay.
void xVolumeLabel::Set2DFillType(TVolume2DFillType type) {
    if (std::exchange(m_fillType, type) == type) return;
    // The views' next repaint brings back what the new type shows.
    m_slices[0].clear();
    m_fills.clear();
}

void xVolumeLabel::Set2DFillLUT(VolumeColors colors) {
    // Four entries for each value: 3 values need 12. A short list is padded and a long one cut, so
    // the two always match in length.
    colors.colors.resize(4 * colors.values.size());
    m_fillColors = std::move(colors);
    UpdateFills();
}

void xVolumeLabel::ShowInSlices(xView* view, TViewEvent event) {
    using TPlaneShift = x2DRepresentation::TPlaneShift;
    constexpr TPlaneShift Shifts[] = {TPlaneShift::None, TPlaneShift::Along, TPlaneShift::Against};
    // Index 0 is the cut in the view's plane; 1 and 2 are those shifted along and against it,
    // shown only with m_showNeighbours. Types without an outline skip index 0 but keep the
    // neighbours.
    for (int i = 0; i < (m_showNeighbours ? 3 : 1); ++i) {
        if (i == 0 && m_fillType >= TVolume2DFillType::Voxels) continue;
        auto& slice = m_slices[i][view];
        if (!slice) {
            slice = std::make_unique<x2DRepresentation>(view, m_mesh, m_transform, m_inverse, Shifts[i]);
            slice->SetInvertColorUpperLowerRepresentation(m_invertNeighbours, GetOverrideColor(), m.opacity);
            slice->SetVisibility(m.visible);
        }
        slice->OnViewWidgetEvent(event, GetRenderingLayer());
    }
    // A fill needs a plane to lie in, so views without one show none.
    if (m_fillType == TVolume2DFillType::Outline || !view->GetPlane()) return;
    auto& fill = m_fills[view];
    if (!fill) {
        // m_fills[view] has already put a null entry into the map. It must be filled before
        // UpdateFills, which goes through the map without checking.
        fill = std::make_unique<VolumeFill>(view, m_volume, m_transform);
        UpdateFills();
    }
    fill->OnViewWidgetEvent(event);
}

void xVolumeLabel::OnViewWidgetEvent(xView* view, TViewEvent event) {
    if (event == TViewEvent::Closed) m_fills.erase(view);
    xVisualObject::OnViewWidgetEvent(view, event);
}

void xVolumeLabel::UndoRender() {
    xVisualObject::UndoRender();
    m_fills.clear();
}

void xVolumeLabel::SetMatrix(vtkMatrix4x4* matrix) {
    // m_outlineDirection is kept in the frame of the voxels but should not turn in the world. So
    // it is taken there with the old matrix and brought back with the new inverse: after a quarter
    // turn about z from identity, (1, 0, 0) becomes (0, -1, 0).
    ml::vec3d inWorld;
    m_transform->TransformNormal(m_outlineDirection.data(), inWorld.data());
    m_transform->SetMatrix(matrix);
    m_inverse->SetMatrix(matrix);
    m_inverse->Inverse();
    m_inverse->Update();
    if (ml::length2(m_outlineDirection) > 0) m_inverse->TransformNormal(inWorld.data(), m_outlineDirection.data());
    ForEachSlice([](x2DRepresentation& slice) { slice.Update(true); });
    UpdateOutline();
    Notify();
}

void xVolumeLabel::GetTransformedBounds(const Out3& bounds) const {
    double box[6];
    m_volume->GetBounds(box);
    // An empty volume has its bounds the wrong way round; the caller's values then stay as they
    // were.
    if (box[0] > box[1]) return;
    double moved[6]{1e300, -1e300, 1e300, -1e300, 1e300, -1e300};
    // Bits of corner choose the low or high side of x, y and z. All eight are needed, since a turn
    // can make any of them the outermost: a box 10 wide and deep, turned by 45 degrees about z,
    // spans about 14.1. It is the box of the whole volume, not of the surface.
    for (int corner = 0; corner < 8; ++corner) {
        double p[3]{box[corner & 1], box[2 + (corner >> 1 & 1)], box[4 + (corner >> 2)]};
        m_transform->TransformPoint(p, p);
        for (int axis = 0; axis < 3; ++axis) {
            moved[2 * axis] = std::min(moved[2 * axis], p[axis]);
            moved[2 * axis + 1] = std::max(moved[2 * axis + 1], p[axis]);
        }
    }
    // The caller's array may be of different number types, and the copy converts to its own.
    std::visit([&](auto* out) { std::copy(moved, moved + 6, out); }, bounds);
}
