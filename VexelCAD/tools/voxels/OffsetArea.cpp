/*
 * Moves a marked part of a voxel body's surface by rewriting the values around it. The mesh gives
 * each nearby voxel its distance to the surface, which is shifted by the offset, in full at the
 * marked part and fading out beside it. The voxel then takes the new value if that goes the way of
 * the offset. The mesh has to lie in the volume's frame and match its voxels, and `values` needs
 * one entry per mesh point.
 */
#include "VexelCAD/tools/voxels/OffsetArea.h"

#include <vtkImageData.h>

#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/volume/ArrayKernels.h"
#include "VexelCAD/library/volume/VolumeGeometry.h"
#include "VexelCAD/library/volume/xUtil.h"
#include "VexelCAD/tools/voxels/ExtentAround.h"

using ml::vec3f;

Status OffsetArea(vtkImageData& volume, double valuesPerMm, xPolyData& surface, const std::vector<float>& values,
                  double offset, double transition, Job& job) {
    std::vector<vec3f> chosen;
    const auto points = surface.Points();
    const auto triangles = surface.Triangles();
    for (std::size_t i = 0; i < points.size(); ++i)
        if (values[i] < 0) chosen.push_back(points[i]);
    if (chosen.empty() || offset == 0) return {};
    // Three voxels beyond the offset, so that values on both sides of the moved surface are
    // renewed.
    const double reach = std::abs(offset) + 3 * xVolumeLibrary::GetMaxSpacing(&volume);
    const VoxelExtent extent = ExtentAround(volume, chosen, reach + transition);
    const vec3f origin(volume.GetOrigin()), spacing(volume.GetSpacing());
    // Has to keep the order of chosen, because the ids found in its tree are used as indexes into
    // chosen.
    const xPolyDataPtr marked = MakeMesh(chosen, {});
    const auto near = marked->point_tree();
    const auto tree = surface.polygon_tree();
    const auto farthest = static_cast<float>(reach + transition);
    xUtil::ExecuteOnCastScalarPointer(
        [&]<class T>(T* voxels) {
            const int* const size = volume.GetDimensions();
            ml::alg::parallel_for(
                extent.Size(2),
                [&](long layer) {
                    const long z = extent[4] + layer;
                    for (int y = extent[2]; y <= extent[3] && !job.IsCancelled(); ++y)
                        for (int x = extent[0]; x <= extent[1]; ++x) {
                            const vec3f p(origin.x + static_cast<float>(x) * spacing.x,
                                          origin.y + static_cast<float>(y) * spacing.y,
                                          origin.z + static_cast<float>(z) * spacing.z);
                            const auto mark = near->closest(p);
                            if (!mark || distance(chosen[mark.id], p) > farthest) continue;
                            const auto on = tree->closest(p);
                            const double away = distance(on.point, p);
                            if (!on || away > reach) continue;
                            // A triangle with all its corners marked moves in full, even where its
                            // middle is far from them. Elsewhere the distance to the nearest
                            // marked point decides.
                            const bool within =
                                std::ranges::all_of(triangles[on.id], [&](auto i) { return values[i] < 0; });
                            const double beside =
                                within ? 0 : distance(chosen[near->closest(on.point).id], on.point) / transition;
                            if (beside >= 1) continue;
                            // Falls smoothly from 1 to 0 with level ends: 0.25 of the way gives
                            // 0.84, and halfway gives 0.5.
                            const double share = 1 - beside * beside * (3 - 2 * beside);
                            T& voxel = voxels[x + size[0] * (y + z * size[1])];
                            const auto value = static_cast<double>(voxel);
                            // The old value tells just the side. With 100 values per mm, an offset
                            // of 2 and full share, a voxel 1 mm outside gets 100 * (-1 + 2) = 100
                            // and so ends up 1 mm inside.
                            const double next =
                                valuesPerMm * ((value * valuesPerMm > 0 ? away : -away) + offset * share);
                            // Growing may not lower a voxel's depth, nor shrinking raise it. Where
                            // values fall into the body the two swap, hence the sign of the
                            // product.
                            voxel = xArrayLibrary::Saturate<T>(offset * valuesPerMm > 0 ? std::max(value, next)
                                                                                        : std::min(value, next));
                        }
                },
                1);
        },
        &volume);
    // Needed after cancelling too, as some rows may have been written by then; they aren't put
    // back.
    volume.Modified();
    return job.IsCancelled() ? Status(Cancelled()) : Status();
}
