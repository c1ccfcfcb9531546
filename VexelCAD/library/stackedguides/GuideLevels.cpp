/*
 * Cuts bodies at heights over a level, and raises outlines to bodies between two heights. Heights
 * count from the level's origin, while boxes are placed by plain dot products with its axes, so
 * the origin's own share is added or taken off in between. KeepBetween cuts with slabs from
 * MakeLayer, which are wider than the body.
 */
#include "VexelCAD/library/stackedguides/GuideLevels.h"

#include "VexelCAD/library/bars/BarPiece.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/mesh/SignedVolume.h"
#include "VexelCAD/library/models/OrientedBox.h"
#include "VexelCAD/library/plane/triangulate.h"

using ml::vec3d;

namespace stacked {

namespace {

// The millimetre all around lets a slab pass clear of the body's sides instead of ending flush
// with them.
Box BoxAround(xPolyData* body, const ml::frame& level) {
    constexpr double Beyond = 1;
    const vec3d beyond(Beyond, Beyond, Beyond);
    const ml::box3f bounds = BoundsAlong(body, {level.x, level.y, level.z});
    return {vec3d(bounds.min) - beyond, vec3d(bounds.max) + beyond};
}

}  // namespace

xPolyDataPtr MakeLayer(xPolyData* body, const ml::frame& level, double low, double high) {
    Box box = BoxAround(body, level);
    const double zero = dot(level.origin, level.z);
    box.min.z = zero + low;
    box.max.z = zero + high;
    return MakeBoxes({box}, {level.x, level.y, level.z});
}

Result<xPolyDataPtr> KeepBetween(xPolyData* body, const ml::frame& level, double low, double high,
                                 const std::string& step, Job& job) {
    if (!body || !body->HasPointsPolys()) return Fail(Failure::Kind::BadInput, step + ": there is no body.");
    const Box box = BoxAround(body, level);
    const double zero = dot(level.origin, level.z), bottom = box.min.z - zero, top = box.max.z - zero;
    SolidChain chain(body, 2, job);
    // A limit outside the box cuts nothing, so callers leave a side open with a far height such as
    // 1000. A body from 0 to 10 has its box from -1 to 11; a `low` of 2 then takes away -1 to 2.
    if (low > bottom) chain.Subtract(step, MakeLayer(body, level, bottom, std::min(low, top)).get());
    if (high < top) chain.Subtract(step, MakeLayer(body, level, std::max(high, bottom), top).get());
    return chain.Take();
}

xPolyDataPtr MakePrism(const std::vector<ml::vec3f>& outline, const ml::frame& level, double low, double high) {
    std::vector<ml::plane::point> flat;
    for (const ml::vec3f& p : outline) {
        const vec3d at = level.In(p);
        flat.push_back({at.x, at.y});
    }
    ml::plane::triangulation face;
    if (flat.size() < 3 || face.run_polygon(flat) != ml::plane::outcome::ok) return nullptr;
    const auto count = static_cast<long long>(flat.size());
    std::vector<ml::vec3f> points;
    for (const double height : {low, high})
        for (const auto& [x, y] : flat) points.push_back(level.Out({x, y, height}));
    std::vector<ml::triangle_ids> triangles;
    for (const auto& [a, b, c] : face.triangles()) {
        triangles.push_back({a, c, b});
        triangles.push_back({a + count, b + count, c + count});
    }
    // The walls have to be wound like the two faces, so a clockwise outline swaps the ends of its
    // edges. Of four points, the first edge gives 0, 1, 5 and 0, 5, 4, or else 1, 0, 4 and 1, 4,
    // 5.
    const bool left = bars::SignedArea(flat) > 0;
    for (long long i = 0; i < count; ++i) {
        const long long next = (i + 1) % count, a = left ? i : next, b = left ? next : i;
        triangles.push_back({a, b, b + count});
        triangles.push_back({a, b + count, a + count});
    }
    xPolyDataPtr prism = MakeMesh(points, triangles);
    FaceOutwards(*prism);
    return prism;
}

}  // namespace stacked
