/*
 * Keeps the bytes of those cubes of a volume that are about to change, so that an edit can be
 * taken back and repeated. Keep copies before the edit, DropUnchanged thins out after it, and Swap
 * exchanges kept and present bytes, so a second Swap brings back the state before the first. All
 * of them reach the voxels through EachRow.
 */
#include "VexelCAD/document/volumes/VoxelBackup.h"

#include <vtkImageData.h>

#include <cstring>

VoxelBackup::VoxelBackup(vtkImageData* volume)
    : m_volume(volume),
      m_type(volume->GetScalarType()),
      m_voxel(volume->GetScalarSize() * volume->GetNumberOfScalarComponents()) {
    for (int axis = 0; axis < 3; ++axis) {
        m_size[axis] = volume->GetDimensions()[axis];
        // Rounded up, so that a partial cube at the end counts: 61 voxels give (61 + 15) / 16 = 4
        // cubes, the last with 13 voxels.
        m_blocks[axis] = (m_size[axis] + Side - 1) / Side;
    }
}

// Takes the place apart axis by axis. With 4 cubes on each axis, 27 is x 3, y 2, z 1, so its first
// voxel is 48, 32, 16. A filled cube already has the size asked for, so resizing leaves its bytes
// alone.
template <class Copy>
void VoxelBackup::EachRow(long place, Cube& cube, Copy&& copy) const {
    std::array<int, 3> first, count;
    for (int axis = 0; axis < 3; ++axis) {
        first[axis] = Side * static_cast<int>(place % m_blocks[axis]);
        count[axis] = std::min(Side, m_size[axis] - first[axis]);
        place /= m_blocks[axis];
    }
    const std::size_t row = static_cast<std::size_t>(count[0]) * m_voxel;
    cube.resize(row * count[1] * count[2]);
    char* kept = cube.data();
    for (int z = 0; z < count[2]; ++z)
        for (int y = 0; y < count[1]; ++y, kept += row)
            copy(static_cast<char*>(m_volume->GetScalarPointer(first[0], first[1] + y, first[2] + z)), kept, row);
}

void VoxelBackup::Keep(const VoxelExtent& extent) {
    if (extent.IsEmpty() || m_volume->GetNumberOfPoints() == 0) return;
    // The indices are divided as they are, not clamped, so the box has to lie within the volume.
    for (int z = extent[4] / Side; z <= extent[5] / Side; ++z)
        for (int y = extent[2] / Side; y <= extent[3] / Side; ++y)
            for (int x = extent[0] / Side; x <= extent[1] / Side; ++x) {
                const long place = x + m_blocks[0] * (y + 1L * m_blocks[1] * z);
                const auto [cube, added] = m_cubes.try_emplace(place);
                if (added)
                    EachRow(place, cube->second,
                            [](const char* now, char* kept, std::size_t bytes) { std::memcpy(kept, now, bytes); });
            }
}

void VoxelBackup::DropUnchanged() {
    for (auto cube = m_cubes.begin(); cube != m_cubes.end();) {
        bool same = true;
        EachRow(cube->first, cube->second, [&](const char* now, const char* kept, std::size_t bytes) {
            same = same && std::memcmp(kept, now, bytes) == 0;
        });
        cube = same ? m_cubes.erase(cube) : std::next(cube);
    }
}

void VoxelBackup::Swap() {
    const int* const size = m_volume->GetDimensions();
    // Places and row lengths follow the size and type at construction; in another volume they
    // would address other voxels.
    if (!std::equal(m_size.begin(), m_size.end(), size) || m_volume->GetScalarType() != m_type) return;
    for (auto& [place, cube] : m_cubes)
        EachRow(place, cube,
                [](char* now, char* kept, std::size_t bytes) { std::swap_ranges(kept, kept + bytes, now); });
    m_volume->Modified();
}

unsigned long long VoxelBackup::GetBytes() const {
    unsigned long long bytes = 0;
    for (const auto& [place, cube] : m_cubes) bytes += cube.size();
    return bytes;
}
