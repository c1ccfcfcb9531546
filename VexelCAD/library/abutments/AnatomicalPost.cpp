#include <algorithm>
#include <numbers>
#include <tuple>

#include "VexelCAD/library/abutments/Post.h"
#include "VexelCAD/library/ml/rtree.h"

using ml::vec3d;
using ml::vec3f;

namespace abutments {

Result<Rings> StartAnatomicalPost(const Ring& margin, const vec3f& direction, const TAbutmentParams& params,
                                  xPolyData* crown) {
    Result<Rings> rings = StartPost(margin, direction, params);
    if (!rings) return rings;
    constexpr double Edge = 0.35, Narrowest = 0.8, Step = 0.02, Far = 30;
    const Frame frame(Middle(Sample(margin)), direction);
    const ml::rtree::triangles surface(crown->Points(), crown->Triangles());
    const double shrink = params.ShrinkValue, taper = std::tan(params.Angle * std::numbers::pi / 360);
    // Along a line to its end, as seen from there: the outside comes first.
    const auto outside = [&](const vec3d& from, const vec3d& to) {
        const vec3d start(frame.Out(from)), way = vec3d(frame.Out(to)) - start;
        const auto hit = surface.first_hit({start, way}, 0, 1);
        return hit ? std::optional(frame.In(vec3f(hit.point))) : std::nullopt;
    };
    const std::size_t count = margin.size();
    double highest = -Far;
    for (const vec3f& p : Sample(margin)) highest = std::max(highest, frame.In(p).z);

    std::vector<double> tops;
    for (std::size_t i = 0; i < count; ++i) {
        const vec3d foot = frame.In((*rings)[1][i]);
        const auto roof = outside({foot.x * 0.75, foot.y * 0.75, Far}, {foot.x * 0.75, foot.y * 0.75, 0});
        if (!roof) return Fail(Failure::Kind::NoResult, "The crown doesn't lie over the abutment.");
        tops.push_back(std::max(roof->z - shrink, highest + params.Height));
    }
    if (params.FlatTop) std::ranges::fill(tops, std::ranges::min(tops));
    for (std::size_t i = 0; i < count; ++i) {
        const double top = (tops[i] + (tops[(i + 1) % count] + tops[(i + count - 1) % count]) / 2) / 2;
        const vec3d foot = frame.In((*rings)[1][i]), out = normalized(vec3d(foot.x, foot.y, 0));
        double radius = std::hypot(foot.x, foot.y), height = foot.z;
        for (const auto& [ring, level, edge] :
             {std::tuple(2, (foot.z + top) / 2, 0.), std::tuple(3, top - Edge, 0.), std::tuple(4, top, Edge)}) {
            radius -= std::max((level - height) * taper, edge);
            vec3d from = out * Far, to;
            from.z = to.z = height = level;
            if (const auto wall = outside(from, to)) radius = std::min(radius, std::hypot(wall->x, wall->y) - shrink);
            const auto at = [&] { return frame.Out(out * radius + vec3d(0, 0, level)); };
            const auto isThin = [&] { return surface.closest(at()).distance2 < shrink * shrink * 0.99; };
            while (radius > Narrowest && isThin()) radius -= Step;
            radius = std::max(radius, Narrowest);
            (*rings)[ring][i] = at();
        }
    }
    return rings;
}

}  // namespace abutments
