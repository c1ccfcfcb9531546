/*
 * Shades a surface by the slope of the voxel values instead of by its triangles. Each point is
 * mapped to voxel indices, the slope is taken at the two voxels around it, and the two are blended
 * by how far the point lies between them. Points are handled in parallel, each writing a normal of
 * its own. The triangles' normals come last.
 */
#include "VexelCAD/document/volumes/VolumeSurface.h"

#include <vtkFloatArray.h>

#include <cmath>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/volume/xUtil.h"

namespace xVolumeLibrary {

void SetNormalsOfValues(vtkImageData* volume, bool flipped, xPolyData* surface) {
    if (!surface->HasPointsPolys()) return;
    auto* const normals = reinterpret_cast<ml::vec3f*>(surface->AllocatePointNormals()->GetPointer(0));
    const auto points = surface->Points();
    const ml::vec3f origin(volume->GetOrigin()), spacing(volume->GetSpacing());
    const int* const size = volume->GetDimensions();
    const long steps[3]{1, size[0], 1L * size[0] * size[1]};
    xUtil::ExecuteOnCastScalarPointer(
        [&](const auto* voxels) {
            // The value before minus the value after, so it points to where values fall. With 10
            // before, 4 after and a spacing of 0.5 it is 6 / (2 * 0.5) = 6. At the volume's border
            // one step is 0 and the width 1, which gives a one-sided difference without reading
            // outside.
            const auto slope = [&](const std::array<int, 3>& voxel) {
                const auto* const at = voxels + voxel[0] + voxel[1] * steps[1] + voxel[2] * steps[2];
                ml::vec3f fall;
                for (int axis = 0; axis < 3; ++axis) {
                    const long before = voxel[axis] > 0 ? steps[axis] : 0;
                    const long after = voxel[axis] < size[axis] - 1 ? steps[axis] : 0;
                    const int width = (before != 0) + (after != 0);
                    if (width > 0)
                        fall[axis] = (static_cast<float>(at[-before]) - static_cast<float>(at[after])) /
                                     (static_cast<float>(width) * spacing[axis]);
                }
                return fall;
            };
            ml::alg::parallel_for(static_cast<long>(points.size()), [&](long i) {
                // The points lie between two neighbours on a line of voxels.
                std::array<int, 3> voxel, next;
                float part = 0;
                for (int axis = 0; axis < 3; ++axis) {
                    const float place = (points[i][axis] - origin[axis]) / spacing[axis], low = std::floor(place);
                    // Float rounding can put a point that sits on voxel 7 at 6.9998. Within a
                    // thousandth it counts as on the voxel; 6.4 lies between 6 and 7, with a part
                    // of 0.4.
                    constexpr float Rounding = 1e-3f;
                    const bool between = place - low > Rounding && place - low < 1 - Rounding;
                    const int index = static_cast<int>(between ? low : std::lround(place));
                    voxel[axis] = std::clamp(index, 0, size[axis] - 1);
                    next[axis] = std::min(voxel[axis] + between, size[axis] - 1);
                    if (between) part = place - low;
                }
                const ml::vec3f normal = normalized(slope(voxel) * (1 - part) + slope(next) * part);
                normals[i] = flipped ? -normal : normal;
            });
        },
        volume);
    // The normals were written through a raw pointer, which announces no change by itself.
    surface->PointNormalsModified();
    surface->ComputePolyNormals();
}

}  // namespace xVolumeLibrary
