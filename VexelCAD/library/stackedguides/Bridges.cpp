/*
 * Joins a body to its connectors one after another: a bridge is laid to the nearest place of the
 * body, and both it and the connector's plate are united with the body. The result is the start
 * for the next connector, so their order can change where a bridge lands.
 */
#include "VexelCAD/library/stackedguides/Bridges.h"

#include "VexelCAD/library/boolean/SolidChain.h"

using ml::vec3d;
using ml::vec3f;

namespace stacked {

namespace {

/// Level beneath; above it rises from the connector to the body.
xPolyDataPtr MakeBridge(const PlacedConnector& one, xPolyData* body, double high, const GuideLevels& levels) {
    constexpr double Start = 3, Within = 2;  // how high it is at the connector, and how far it goes into both
    const vec3d& up = levels.Reduction.z;
    const vec3d from(one.Place.Out({0, one.Sizes.DovetailDepth, levels.Gap}));
    // Aimed from half the height and then made level, so that far is measured in the plane. At 2
    // or less the direction says little, and the connector's own y is used.
    vec3d way = vec3d(body->polygon_tree()->closest(vec3f(from + up * (high / 2))).point) - from;
    way -= up * dot(way, up);
    const double far = length(way);
    way = far > Within ? normalized(way) : one.Place.y;
    const ml::frame side{from, way, up, cross(way, up)};
    const double half = one.Sizes.DovetailWidth / 2;
    // With far at 10 and high at 8, the side view runs from -2 to 12 and rises from 3 to 8. The
    // min keeps a bridge lower than 3 from sloping down to the body.
    return MakePrism({side.Out({-Within, 0, 0}), side.Out({far + Within, 0, 0}), side.Out({far + Within, high, 0}),
                      side.Out({-Within, std::min(Start, high), 0})},
                     side, -half, half);
}

}  // namespace

Result<xPolyDataPtr> JoinConnectors(xPolyDataPtr body, const std::string& name,
                                    const std::vector<PlacedConnector>& connectors, double high, xPolyData* room,
                                    const GuideLevels& levels, Job& job) {
    for (const PlacedConnector& one : connectors) {
        auto made = xBRGPluginConnector::Make(one.Sizes, 0, job);
        if (!made) return tl::unexpected(made.error());
        made->MoveTo(one.Place);
        // Has to be made while body is still here, as the next chain takes it over. The room is
        // cut out of the bridge alone, not out of the plate.
        const auto bridge =
            SolidChain(MakeBridge(one, body.get(), high, levels), 1, job).Subtract(one.Name, room).Take();
        if (!bridge) return tl::unexpected(bridge.error());
        auto whole = SolidChain(std::move(body), 2, job)
                         .Unite(one.Name, bridge->get())
                         .Unite(one.Name, made->Top.get())
                         .DropSmall(one.Name, 0.001)
                         .Take();
        if (!whole) return whole;
        // Counted after each connector, so that the message can name the one that stayed apart.
        if ((*whole)->GetNumberOfRegions() > 1)
            return Fail(Failure::Kind::BadInput, name + " doesn't reach " + one.Name + ". Draw it nearer.");
        body = std::move(*whole);
    }
    return body;
}

}  // namespace stacked
