#include "VexelCAD/library/gingiva/FollowTeeth.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "VexelCAD/library/ml/parallel.h"

using ml::vec3d;
using ml::vec3f;

namespace {

constexpr float Reach = 6;  // mm from a tooth
/// Above the jaw: what lies nearer than the first is its inside, and from the second on it is free.
constexpr float Lies = 0.3f, Free = 1.5f;

double Smooth(double share) {
    share = std::clamp(share, 0., 1.);
    return share * share * (3 - 2 * share);
}

}  // namespace

void gingiva::FollowTeeth(xPolyData& gum, xPolyData* jaw, const std::vector<MovedTooth>& teeth) {
    struct Tooth {
        std::shared_ptr<const ml::rtree::triangles> tree;
        std::span<const ml::triangle_ids> triangles;
        std::vector<vec3f> before, now;
    };
    std::vector<Tooth> moved;
    for (const auto& [before, now] : teeth) {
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
                const double away = std::sqrt(at.distance2), weight = 1 / (away + Touching);
                for (const auto id : tooth.triangles[at.id])
                    way += (vec3d(tooth.now[id]) - vec3d(tooth.before[id])) * (weight / 3);
                all += weight;
                nearest = std::min(nearest, away);
            }
            if (all == 0) return;
            const double above = std::sqrt(ground->closest(p).distance2);
            p += vec3f(way * (Smooth(1 - nearest / Reach) * Smooth((above - Lies) / (Free - Lies)) / all));
        },
        64);
    gum.PointsModified();
}
