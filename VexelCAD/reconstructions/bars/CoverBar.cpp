/*
 * Grows a copy of the bar's mesh by the given distance on a volume grid and leaves the bar as it
 * was.
 */
#include "VexelCAD/reconstructions/bars/CoverBar.h"

#include <algorithm>

#include "VexelCAD/library/volume/MeshVolumeOffset.h"

Result<xPolyDataPtr> BarWorkflow::CoverBar(xPolyData* bar, float distance, Job& job) {
    constexpr double Spacing = 0.12;
    xPolyDataPtr cover = MakePolyData();
    cover->DeepCopy(bar);
    const double* const box = cover->GetBounds();
    // The grid follows the longest side: 48 mm / 0.12 asks for about 400 cells, and above 60 mm
    // the limit of 500 makes them coarser.
    const double longest = std::max({box[1] - box[0], box[3] - box[2], box[5] - box[4]});
    const auto made = xVolumeLibrary::MeshVolumeOffset(
        cover.get(), distance, true, 0, false, std::clamp(static_cast<int>(longest / Spacing), 50, 500), true, {}, job);
    if (!made) return tl::unexpected(made.error());
    return cover;
}
