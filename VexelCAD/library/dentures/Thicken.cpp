/*
 * Builds a layer of the least thickness over the jaw as a field of distances, wherever the base
 * lies there, and unites it with the base. Two volumes share one grid: the first keeps the
 * distances to the base, the second gets those to the jaw and is then turned into the layer in
 * place. The surface where that field is 0 becomes a mesh. The layer is only added, so places that
 * are thick enough keep their shape.
 */
#include "VexelCAD/library/dentures/Thicken.h"

#include <vtkImageData.h>

#include <algorithm>
#include <array>
#include <cmath>

#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/volume/CopyVolume.h"
#include "VexelCAD/library/volume/MeshReconstruct.h"
#include "VexelCAD/library/volume/MeshVolumeOffset.h"
#include "VexelCAD/library/volume/SmoothVolume.h"
#include "VexelCAD/library/volume/grid.h"

using ml::vec3f;

Result<xPolyDataPtr> dentures::Thicken(xPolyData* base, xPolyData* jaw, float gap, float least, Job& job) {
    constexpr double Spacing = 0.3;
    constexpr float Sunk = 0.2f, Beyond = 1;  // within the base, so that they overlap
    constexpr int Passes = 2;
    double bounds[6];
    base->GetBounds(bounds);
    const float room = least + Beyond;
    const std::array<float, 6> margins{room, room, room, room, room, room};
    const double longest = std::max({bounds[1] - bounds[0], bounds[3] - bounds[2], bounds[5] - bounds[4]}) + 2 * room;
    vtkNew<vtkImageData> volume, layer;
    const auto laid = xVolumeLibrary::MeshVolumeOffset(base, volume, Beyond, true, margins.data(),
                                                       static_cast<int>(longest / Spacing), {}, job, bounds);
    if (!laid) return tl::unexpected(laid.error());
    xVolumeLibrary::CopyVolume(volume.Get(), layer, false);
    const auto over = xVolumeLibrary::MeshVolumeOffset(layer.Get(), nullptr, jaw, room + gap, true, {}, job);
    if (!over) return tl::unexpected(over.error());
    const ml::voxel::grid grid(volume);
    const auto* const plate = static_cast<const float*>(volume->GetScalarPointer());
    auto* const height = static_cast<float*>(layer->GetScalarPointer());
    const auto ground = jaw->polygon_tree();
    // What stands over a place belongs to the base when the base begins there.
    const auto coverOf = [&](const vec3f& p) {
        // Goes from the nearest point of the jaw towards p, 0.2 mm farther than the gap, and reads
        // the distance to the base there: below 0 means covered. A point right on the jaw gives no
        // direction and counts as outside.
        const auto foot = ground->closest(p);
        const float away = std::sqrt(foot.distance2);
        if (away <= 0) return Beyond;
        const vec3f start = foot.point + (p - foot.point) * ((gap + Sunk) / away);
        int cell[3];
        for (int k = 0; k < 3; ++k)
            cell[k] = std::clamp(static_cast<int>(std::lround((start[k] - grid.origin[k]) / grid.spacing[k])), 0,
                                 grid.size[k] - 1);
        return plate[grid.index(cell[0], cell[1], cell[2])];
    };
    ml::alg::parallel_for(grid.count(), [&](long i) {
        const float above = height[i];
        // Below 0 between gap + Sunk and gap + least over the jaw. With a gap of 0.1 and a least
        // of 1, 0.8 mm up gives max(-0.3, -0.5) = -0.3, inside; 1.2 mm up gives 0.1, outside.
        const float within = std::max(above - least - gap, gap + Sunk - above);
        // The greater of two such fields is their overlap. Voxels far from the layer skip the
        // costly search on the jaw.
        height[i] = within < Beyond ? std::max(within, coverOf(grid.at(i))) : Beyond;
    });
    if (job.IsCancelled()) return Cancelled();
    xVolumeLibrary::SmoothVolume(layer, Passes);
    const xPolyDataPtr body = MakePolyData();
    xVolumeLibrary::MeshReconstruct(layer, 0, body.get(), xVolumeLibrary::Inside::Below);
    if (!body->HasPointsPolys()) return Fail(Failure::Kind::NoResult, "The base doesn't lie on the jaw.");
    return SolidChain(base, 1, job).Unite("Minimal Thickness", body.get()).KeepLargest("Minimal Thickness").Take();
}
