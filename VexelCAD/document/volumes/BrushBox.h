/*
 * Gives a brush a working copy of the voxels around it, whatever type the volume has. The
 * constructor reads a box of voxels into floats, a tool changes them in one or more passes, and
 * Store writes the changed ones back. Two buffers keep the passes apart: writing goes to the
 * current values, while averages come from the remembered ones. A tool therefore calls Remember
 * between two passes that build on each other.
 */
#pragma once

#include <vtkImageData.h>

#include <vector>

#include "VexelCAD/document/volumes/VoxelExtent.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/vec3.h"
#include "VexelCAD/library/volume/ArrayKernels.h"
#include "VexelCAD/library/volume/xUtil.h"

/// The voxels around a touch as floats, with a layer more on each side for their neighbours.
class BrushBox {
public:
    // For voxels 10 to 14 the box starts at 9 and is 7 wide. The extent must keep one voxel away
    // from the border of the volume, as copying doesn't check it. Positions are taken relative to
    // the centre while still in double, which keeps the floats small and exact.
    BrushBox(vtkImageData* volume, const VoxelExtent& extent, const ml::vec3d& centre) : m_volume(volume) {
        for (int axis = 0; axis < 3; ++axis) {
            m_first[axis] = extent[2 * axis] - 1;
            m_size[axis] = extent.Size(axis) + 2;
            m_spacing[axis] = static_cast<float>(volume->GetSpacing()[axis]);
            m_start[axis] = static_cast<float>(m_first[axis] * volume->GetSpacing()[axis] + volume->GetOrigin()[axis] -
                                               centre[axis]);
        }
        m_now.resize(1L * m_size[0] * m_size[1] * m_size[2]);
        Copy([](const auto& voxel, float& value) { value = static_cast<float>(voxel); });
        m_before = m_now;
    }

    /// Values that didn't change keep what a float can't hold of them.
    void Store() {
        // A 32-bit voxel of 16777217 reads as the float 16777216. Untouched, it compares equal and
        // keeps its last digit; a changed value is limited to the range of the type.
        Copy([]<class T>(T& voxel, const float& value) {
            if (static_cast<float>(voxel) != value) voxel = xArrayLibrary::Saturate<T>(value);
        });
    }
    // Without this, Around would go on returning averages from before the last pass.
    void Remember() { ml::alg::parallel_copy(m_now.data(), static_cast<long>(m_now.size()), m_before.data()); }

    // The index counts within the box, outer layer included, and not within the volume.
    float& operator[](long voxel) { return m_now[voxel]; }
    /// The mean of a voxel and those beside it as they were remembered; its own value counts half.
    float Around(long voxel) const {
        // Valid only for voxels that aren't in the outer layer, as the others lack neighbours. A
        // voxel of 12 among zeros gives 6.
        const long dy = m_size[0], dz = dy * m_size[1];
        const float* const old = &m_before[voxel];
        return (6 * old[0] + old[-1] + old[1] + old[-dy] + old[dy] + old[-dz] + old[dz]) / 12;
    }
    long Count() const { return static_cast<long>(m_now.size()); }

    /// visit(voxel, p): p is where it lies, seen from the centre. Only voxels within `reach` of that.
    template <class Visit>
    void Each(double reach, Visit&& visit) const {
        // The visitor runs on several threads and may therefore write only to its own voxel. The
        // outer layer is left out.
        const float reach2 = static_cast<float>(reach * reach);
        ml::alg::parallel_for(
            1L * (m_size[1] - 2) * (m_size[2] - 2),
            [&](long row) {
                const long y = 1 + row % (m_size[1] - 2), z = 1 + row / (m_size[1] - 2);
                ml::vec3f p(0, m_start.y + static_cast<float>(y) * m_spacing.y,
                            m_start.z + static_cast<float>(z) * m_spacing.z);
                // What y and z leave of the squared reach for x. With a reach of 5, y = 3 and z =
                // 4 leave 0, so only x = 0 is visited.
                const float rest = reach2 - p.y * p.y - p.z * p.z;
                if (rest < 0) return;
                for (long x = 1; x < m_size[0] - 1; ++x) {
                    p.x = m_start.x + static_cast<float>(x) * m_spacing.x;
                    if (p.x * p.x > rest) continue;
                    visit(x + m_size[0] * (y + m_size[1] * z), p);
                }
            },
            64);
    }

private:
    // Goes through box and volume together. The callable receives the voxel first and the float
    // second, and decides which of them is written.
    template <class Each>
    void Copy(Each&& each) {
        const int* const dimensions = m_volume->GetDimensions();
        xUtil::ExecuteOnCastScalarPointer(
            [&](auto* voxels) {
                ml::alg::parallel_for(
                    1L * m_size[1] * m_size[2],
                    [&](long row) {
                        const long y = m_first[1] + row % m_size[1], z = m_first[2] + row / m_size[1];
                        auto* const from = voxels + m_first[0] + dimensions[0] * (y + dimensions[1] * z);
                        float* const to = &m_now[row * m_size[0]];
                        for (int x = 0; x < m_size[0]; ++x) each(from[x], to[x]);
                    },
                    64);
            },
            m_volume);
    }

    // Not owned; it has to outlive the box, since Store writes to it.
    vtkImageData* m_volume;
    std::array<int, 3> m_first, m_size;
    ml::vec3f m_start, m_spacing;
    std::vector<float> m_now, m_before;
};
