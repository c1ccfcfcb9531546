#include "VexelCAD/library/bottoms/CoverTube.h"

#include "VexelCAD/library/boolean/SelfIntersection.h"
#include "VexelCAD/library/bottoms/facing.h"
#include "VexelCAD/library/bottoms/outside.h"
#include "VexelCAD/library/bottoms/thicken.h"

using ml::vec3d;
using ml::vec3f;

namespace {

struct part {
    explicit part(const crowns::sheet& body)
        : surface(body), tree(surface.points, surface.triangles), looks(surface.points, surface.triangles) {}
    crowns::sheet surface;
    ml::rtree::triangles tree;
    crowns::facing looks;
};

}  // namespace

Result<xPolyDataPtr> crowns::CoverTube(xPolyData* outside, const std::vector<xPolyDataPtr>& way, const vec3f& direction,
                                       float thickness, Job& job) {
    constexpr float Side = 0.6f;  // of the surface's direction that leads away from the screw, where it is a side
    constexpr float Least = 1e-3f, Rim = 1;  // mm
    constexpr double Steep = 2;              // what the way comes out of may be a slope, but nothing steeper
    if (!outside || !outside->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "There is no crown.");
    std::vector<std::unique_ptr<part>> parts;
    for (const xPolyDataPtr& one : way) parts.push_back(std::make_unique<part>(sheet(one.get())));
    sheet body(outside);
    const std::vector<vec3f> normals = NormalsOf(body);
    std::vector<unsigned char> fixed(body.points.size());
    for (const int id : LongestBorder(body)) fixed[id] = 1;
    // Where the way comes out there is nothing to cover: its middle has to go on within the crown.
    const ml::rtree::triangles crown(body.points, body.triangles);
    std::atomic<bool> thin = false;
    const auto isTube = [&](const part& one, const vec3f& wall, const vec3f& out) {
        const vec3d across(-out), up = normalized(vec3d(direction) - across * dot(vec3d(direction), across));
        const auto opposite = one.tree.first_hit({vec3d(wall) + across * 0.01, across});
        if (!opposite) return false;
        const auto ahead = crown.hits({vec3d(wall) + across * (opposite.t / 2), up});
        if (ahead.size() % 2 == 0 || ahead.front().t <= Rim) return false;
        if (ahead.front().t > Steep * opposite.t / 2) thin = true;
        return true;
    };
    const auto push = [&](long i, vec3f& p) {
        if (fixed[i] || job.IsCancelled()) return false;
        bool moved = false;
        for (const auto& one : parts) {
            const auto near = one->tree.closest(p);
            const vec3f out = normalized(one->looks.At(near.id, near.where));
            const bool within = dot(p - near.point, out) < 0;
            if (dot(normals[i], out) < Side || (!within && near.distance2 > (thickness - Least) * (thickness - Least)))
                continue;
            if (!isTube(*one, near.point, out)) continue;
            p = near.point + out * thickness;
            moved = true;
        }
        return moved;
    };
    Thicken(body, push, [&](long i, const vec3f&) { return !fixed[i]; });
    if (job.IsCancelled()) return Cancelled();
    if (!thin) return xPolyDataPtr();
    xPolyDataPtr grown = body.ToMesh();
    xMeshLibrary::SmoothFolds(grown.get(), job);  // if some stay, the crown can't be closed, and says so
    if (job.IsCancelled()) return Cancelled();
    return grown;
}
