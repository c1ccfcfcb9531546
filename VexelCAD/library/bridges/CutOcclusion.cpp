/*
 * Parts two teeth that reach into each other. `MiddleOf` looks at both along `up` on a grid, takes
 * the mean of the lower one's top and the upper one's underside, smooths it and makes a surface of
 * it. `CutOcclusion` then cuts each tooth at that surface by half of the gap. The result is an
 * error, nothing when there is nothing to part, or both teeth with the lower one first.
 */
#include "VexelCAD/library/bridges/CutOcclusion.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "VexelCAD/library/bridges/Cuts.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/ml/frame.h"
#include "VexelCAD/library/ml/parallel.h"

namespace bridges {

using ml::vec3d;
using ml::vec3f;

namespace {

constexpr double Step = 0.15;  // mm
constexpr int Rounds = 20;     // of smoothing

/// Half way between what the teeth show each other, where both are.
xPolyDataPtr MiddleOf(xPolyData* lower, xPolyData* upper, const vec3f& up) {
    const ml::frame f = ml::frame::upright(vec3d(lower->GetPointsCenter()), vec3d(up));
    // Across, the box shrinks to what both teeth share, while in height it grows to hold both;
    // hence the opposite start values. From -5 to 5 and from -3 to 8 in x leave -3 to 5.
    vec3d least(-1e9, -1e9, 1e9), most(1e9, 1e9, -1e9);
    for (xPolyData* const tooth : {lower, upper}) {
        vec3d from(1e9, 1e9, 1e9), to = -from;
        for (const vec3f& point : tooth->Points()) {
            const vec3d p = f.In(point);
            from = {std::min(from.x, p.x), std::min(from.y, p.y), std::min(from.z, p.z)};
            to = {std::max(to.x, p.x), std::max(to.y, p.y), std::max(to.z, p.z)};
        }
        least = {std::max(least.x, from.x), std::max(least.y, from.y), std::min(least.z, from.z)};
        most = {std::min(most.x, to.x), std::min(most.y, to.y), std::max(most.z, to.z)};
    }
    if (least.x >= most.x || least.y >= most.y) return MakePolyData();
    // Rounding down and adding 2 puts the last column at or beyond the edge: a width of 1 mm gives
    // 8 columns, the last at 1.05.
    const int columns = static_cast<int>((most.x - least.x) / Step) + 2,
              rows = static_cast<int>((most.y - least.y) / Step) + 2;
    constexpr double None = 1e9;
    std::vector<double> height(static_cast<std::size_t>(columns) * rows, None);
    const auto below = lower->polygon_tree(), above = upper->polygon_tree();
    const double reach = most.z - least.z;
    ml::alg::parallel_for(static_cast<long>(height.size()), [&](long i) {
        const double x = least.x + Step * static_cast<double>(i % columns),
                     y = least.y + Step * static_cast<double>(i / columns);
        // Both rays start 1 mm outside the common height, so they find the surfaces even where the
        // teeth pass through each other. With heights from -6 to 4, `top.t` = 3 is at 2 and
        // `bottom.t` = 8 is at 1, so the middle is 1.5.
        const auto top = below->first_hit({vec3d(f.Out({x, y, most.z + 1})), -f.z}, 0, reach + 2);
        const auto bottom = above->first_hit({vec3d(f.Out({x, y, least.z - 1})), f.z}, 0, reach + 2);
        if (top && bottom) height[i] = (most.z + 1 - top.t + least.z - 1 + bottom.t) / 2;
    });
    for (int round = 0; round < Rounds; ++round) {
        // Reading from a copy keeps the result independent of the order of the cells.
        const std::vector<double> before = height;
        for (int i = 0; i < static_cast<int>(height.size()); ++i) {
            if (before[i] == None) continue;
            double sum = before[i];
            int count = 1;
            // `there` keeps the end of a row from counting the start of the next as its neighbour.
            // It is tested first, as `next` may lie outside the grid.
            for (const auto& [there, next] : {std::pair(i % columns > 0, i - 1),
                                              {i % columns < columns - 1, i + 1},
                                              {i >= columns, i - columns},
                                              {i / columns < rows - 1, i + columns}})
                if (there && before[next] != None) sum += before[next], ++count;
            height[i] = sum / count;
        }
    }
    std::vector<vec3f> points;
    std::vector<long long> ids(height.size(), -1);
    for (std::size_t i = 0; i < height.size(); ++i) {
        if (height[i] == None) continue;
        ids[i] = static_cast<long long>(points.size());
        points.push_back(f.Out({least.x + Step * static_cast<double>(i % columns),
                                least.y + Step * static_cast<double>(i / columns), height[i]}));
    }
    std::vector<ml::triangle_ids> triangles;
    for (int y = 0; y + 1 < rows; ++y)
        for (int x = 0; x + 1 < columns; ++x) {
            const int i = y * columns + x;
            const long long a = ids[i], b = ids[i + 1], c = ids[i + columns + 1], d = ids[i + columns];
            // A square needs all four corners, so the surface ends where one of the teeth wasn't
            // met. When no square is complete there are no triangles, and the caller gives up.
            if (std::min({a, b, c, d}) < 0) continue;
            triangles.push_back({a, b, c});
            triangles.push_back({a, c, d});
        }
    return MakeMesh(points, triangles);
}

}  // namespace

Result<std::optional<std::array<xPolyDataPtr, 2>>> CutOcclusion(xPolyData* lower, xPolyData* upper, const vec3f& up,
                                                                float gap, float roundness, Job& job) {
    if (!lower || !upper || !lower->HasPointsPolys() || !upper->HasPointsPolys())
        return Fail(Failure::Kind::BadInput, "There is no tooth.");
    // Teeth that don't meet are no error: the empty result tells the caller to keep them as they
    // are.
    if (lower->polygon_tree()->close_pairs(*upper->polygon_tree(), 0).empty()) return std::nullopt;
    const xPolyDataPtr middle = MiddleOf(lower, upper, up);
    if (!middle->HasPointsPolys()) return std::nullopt;
    std::array<xPolyDataPtr, 2> parted;
    for (const int side : {0, 1}) {
        xPolyData* const tooth = side == 0 ? lower : upper;
        // The direction is turned round for the upper tooth, so that each is cut back from its own
        // side. A gap of 0.2 takes 0.1 from the middle on either side.
        auto cut = CutAtSurface({tooth, nullptr, side == 0 ? up : -up}, middle.get(), true, gap / 2, roundness, job);
        if (!cut) return tl::unexpected(cut.error());
        // Without a cut on this side the tooth itself goes into the result as a shallow copy, so
        // both places are filled.
        if (*cut)
            parted[side] = std::move(**cut);
        else
            (parted[side] = MakePolyData())->ShallowCopy(tooth);
    }
    return parted;
}

}  // namespace bridges
