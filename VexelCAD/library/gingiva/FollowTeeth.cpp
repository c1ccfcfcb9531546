/*
 * Carries gum along with teeth that have moved or been replaced. FollowTeeth shifts each gum
 * vertex by a blend of the displacements of the teeth near it, fading out away from them and close
 * to the jaw. Where two teeth share no triangles, MatchNecks makes a pair of discs whose vertices
 * correspond by direction, and these can serve as the moved tooth.
 */
#include "VexelCAD/library/gingiva/FollowTeeth.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <span>

#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/ml/parallel.h"

using ml::vec3d;
using ml::vec3f;

namespace {

constexpr float Reach = 6;  // mm from a tooth
/// Above the jaw: what lies nearer than the first is its inside, and from the second on it is free.
constexpr float Lies = 0.3f, Free = 1.5f;

// Its slope is 0 at both ends, so the gum shows no crease where the influence begins or ends.
double Smooth(double share) {
    share = std::clamp(share, 0., 1.);
    return share * share * (3 - 2 * share);
}

/// Where a closed line around `middle` is passed in that direction, as seen along both.
vec3d FindPlace(std::span<const vec3f> line, const vec3d& middle, const vec3d& ahead, const vec3d& beside) {
    vec3d place = middle;
    double farthest = 0;
    for (std::size_t i = 0; i < line.size(); ++i) {
        const vec3d a = vec3d(line[i]) - middle, b = vec3d(line[(i + 1) % line.size()]) - middle;
        const double from = dot(a, beside), to = dot(b, beside);
        // Past this test the two sides differ in sign, so the divisor below can't be 0. From -1 to
        // 3 the crossing lies at -1 / -4 = 0.25 of the edge.
        if ((from < 0) == (to < 0)) continue;
        const vec3d p = a + (b - a) * (from / (from - to));
        // A dented line may be passed several times; the outermost crossing counts. Those behind
        // the middle are negative, and with none ahead the middle itself is the result.
        if (dot(p, ahead) > farthest) farthest = dot(p, ahead), place = middle + p;
    }
    return place;
}

}  // namespace

std::array<xPolyDataPtr, 2> gingiva::MatchNecks(std::span<const vec3f> before, std::span<const vec3f> now,
                                                const vec3d& up) {
    constexpr int Rays = 32;
    const vec3d out = normalized(up),
                x = normalized(cross(std::abs(out.x) < .9 ? vec3d(1, 0, 0) : vec3d(0, 1, 0), out)), y = cross(out, x);
    std::vector<ml::triangle_ids> fan;
    // Index Rays is the middle, added after the rim. Both discs use this one fan, so the same
    // triangle and corner mean the same direction on each.
    for (int i = 0; i < Rays; ++i) fan.push_back({Rays, i, (i + 1) % Rays});
    std::array<xPolyDataPtr, 2> discs;
    for (const auto& [line, disc] : {std::pair(before, &discs[0]), {now, &discs[1]}}) {
        vec3d middle;
        for (const vec3f& p : line) middle += vec3d(p) / static_cast<double>(line.size());
        std::vector<vec3f> points;
        for (int i = 0; i < Rays; ++i) {
            const double turn = 2 * std::numbers::pi * i / Rays;
            const vec3d ahead = x * std::cos(turn) + y * std::sin(turn);
            points.emplace_back(FindPlace(line, middle, ahead, cross(out, ahead)));
        }
        points.emplace_back(middle);
        *disc = MakeMesh(points, fan);
    }
    return discs;
}

void gingiva::FollowTeeth(xPolyData& gum, xPolyData* jaw, const std::vector<MovedTooth>& teeth) {
    struct Tooth {
        std::shared_ptr<const ml::rtree::triangles> tree;
        std::span<const ml::triangle_ids> triangles;
        std::vector<vec3f> before, now;
    };
    std::vector<Tooth> moved;
    for (const auto& [before, now] : teeth) {
        // The corner ids of the old triangles index both lists, so the two meshes must number
        // their points alike.
        const auto from = before->Points(), to = now->Points();
        moved.push_back(
            {before->polygon_tree(), before->Triangles(), {from.begin(), from.end()}, {to.begin(), to.end()}});
    }
    const auto ground = jaw->polygon_tree();
    const auto points = gum.Points();
    ml::alg::parallel_for(
        static_cast<long>(points.size()),
        [&](long i) {
            vec3f& p = points[i];
            vec3d way;
            double all = 0, nearest = Reach;
            for (const Tooth& tooth : moved) {
                const auto at = tooth.tree->closest(p, Reach * Reach);
                if (!at) continue;
                constexpr double Touching = 0.05;
                // The nearest tooth dominates: the weight is 20 on its surface and about 0.95 at 1
                // mm. The added term also prevents a division by 0.
                const double away = std::sqrt(at.distance2), weight = 1 / (away + Touching);
                for (const auto id : tooth.triangles[at.id])
                    way += (vec3d(tooth.now[id]) - vec3d(tooth.before[id])) * (weight / 3);
                all += weight;
                nearest = std::min(nearest, away);
            }
            if (all == 0) return;
            const double above = std::sqrt(ground->closest(p).distance2);
            // Dividing by the sum of weights gives a mean displacement, which the two factors then
            // reduce. At 3 mm from the nearest tooth and 0.9 mm from the jaw each is 0.5, so the
            // point goes a quarter of the way.
            p += vec3f(way * (Smooth(1 - nearest / Reach) * Smooth((above - Lies) / (Free - Lies)) / all));
        },
        64);
    gum.PointsModified();
}
