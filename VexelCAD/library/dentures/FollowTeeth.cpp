/*
 * Shifts each point of the gum by what the closest triangles of the moved teeth did, weakened with
 * the distance from the tooth and near the jaw. Points are changed in place and in parallel, each
 * from its own position only, so their order doesn't matter.
 */
#include "VexelCAD/library/dentures/FollowTeeth.h"

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/ml/parallel.h"

using ml::vec3f;

void dentures::FollowTeeth(xPolyData& gum, xPolyData* jaw, std::span<const MovedTooth> teeth, float reach) {
    constexpr float Held = 0.5f, Free = 2;  // mm above the jaw, between which the gum begins to follow
    const auto smooth = [](float share) {
        share = std::clamp(share, 0.f, 1.f);
        return share * share * (3 - 2 * share);
    };
    const auto ground = jaw->polygon_tree();
    const auto points = gum.Points();
    ml::alg::parallel_for(static_cast<long>(points.size()), [&](long i) {
        vec3f& p = points[i];
        vec3f way;
        float all = 0;
        for (const auto& [before, after] : teeth) {
            const auto near = before->polygon_tree()->closest(p, reach * reach);
            if (!near) continue;
            const auto& ids = before->Triangles()[near.id];
            const auto was = before->Points(), is = after->Points();
            vec3f moved;
            for (const auto id : ids) moved += (is[id] - was[id]) / 3.f;
            const vec3f out = cross(was[ids[1]] - was[ids[0]], was[ids[2]] - was[ids[0]]);
            // Behind the outward side of the closest triangle the point is inside the tooth and
            // goes along fully. Outside, with a reach of 4, it follows by half at 2 mm.
            const bool isWithin = dot(p - near.point, out) < 0;
            const float share = isWithin ? 1 : smooth(1 - std::sqrt(near.distance2) / reach);
            way += moved * share;
            all += share;
        }
        if (all <= 0) return;
        const float height = std::sqrt(ground->closest(p).distance2);
        // Shares that sum to more than 1 are averaged, so two teeth moving alike don't move the
        // gum twice; a single share of 0.5 stays a half. At 1.25 mm above the jaw half of that
        // remains.
        p += way * (smooth((height - Held) / (Free - Held)) / std::max(all, 1.f));
    });
    gum.PointsModified();
    gum.ClearNormals();
}
