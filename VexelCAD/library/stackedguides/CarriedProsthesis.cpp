/*
 * Ends a prosthesis flat on the carrier guide: a closed mesh is just cut at that plane, while an
 * open one is first made into a closed model long enough to pass it.
 */
#include "VexelCAD/library/stackedguides/CarriedProsthesis.h"

#include <algorithm>

#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/models/xModelBuilder.h"

using ml::vec3f;

namespace stacked {

namespace {

/// Over the carrier guide.
double Lowest(xPolyData* body, const GuideLevels& levels) {
    // Also the answer for a mesh without points, which NeedsBorder therefore reports as too high.
    double lowest = 1000;
    for (const vec3f& p : body->Points()) lowest = std::min(lowest, levels.Reduction.In(p).z - levels.Carrier);
    return lowest;
}

}  // namespace

bool NeedsBorder(xPolyData* prosthesis, const GuideLevels& levels) {
    return Lowest(prosthesis, levels) > 0;
}

Result<xPolyDataPtr> StandOnCarrier(xPolyData* prosthesis, const GuideLevels& levels, Job& job) {
    constexpr double High = 1000;
    constexpr double Beyond = 5;  // the base begins above the border, which is cut smooth
    const auto stand = [&](xPolyData* closed) {
        return KeepBetween(closed, levels.Reduction, levels.Carrier, High, "Prosthesis", job);
    };
    if (xMeshLibrary::IsMeshClosed(prosthesis)) return stand(prosthesis);
    xModelBuilder::ModelShape shape;
    shape.Up = levels.Reduction.z;
    // A border 2 above the guide gives 7, one that reaches 1 below it gives 5. What goes past the
    // guide is cut off by stand.
    shape.Height = static_cast<float>(std::max(Lowest(prosthesis, levels), 0.) + Beyond);
    shape.Shell = shape.Drain = false;
    const auto closed = xModelBuilder::CreateModel(prosthesis, {}, shape, job);
    if (!closed) return tl::unexpected(closed.error());
    return stand(closed->get());
}

}  // namespace stacked
