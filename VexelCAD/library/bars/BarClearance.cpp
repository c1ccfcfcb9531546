/*
 * Measures how far a bar or a straight way stays from a scanned surface, and raises a bar's
 * control points until it is clear. Distances come from Gum, which finds the nearest place on the
 * mesh and gives the distance a sign. RaiseOver works in rounds: it sweeps a bar, measures its
 * points, shares what is lacking among the control points and sweeps again, since moving them
 * changes the shape in between.
 */
#include "VexelCAD/library/bars/BarClearance.h"

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/ml/rtree.h"

using ml::vec3d;
using ml::vec3f;

namespace bars {

namespace {

class Gum {
public:
    explicit Gum(xPolyData* mesh)
        : m_points(mesh->Points()), m_triangles(mesh->Triangles()), m_tree(mesh->polygon_tree()) {}

    /// Far from the gum it isn't measured.
    float ClearanceOf(const vec3f& p, float farthest = 100) const {
        // The tree takes a squared radius. Finding nothing within it means `farthest` or more, and
        // a small radius limits the search.
        const auto near = m_tree->closest(p, farthest * farthest);
        if (!near) return farthest;
        const auto& [a, b, c] = m_triangles[near.id];
        const vec3f normal = cross(m_points[b] - m_points[a], m_points[c] - m_points[a]);
        const float away = std::sqrt(near.distance2);
        // Beyond the scan's border, and far from it, the nearest place doesn't tell the side.
        constexpr float Across = -0.5f, Deepest = 2;
        // Only a direction more than 120 degrees from the normal counts as inside (cosine below
        // -0.5), and only within 2 mm.
        return away < Deepest && dot(p - near.point, normalized(normal)) < Across * away ? -away : away;
    }

private:
    decltype(std::declval<xPolyData>().Points()) m_points;
    decltype(std::declval<xPolyData>().Triangles()) m_triangles;
    decltype(std::declval<xPolyData>().polygon_tree()) m_tree;
};

/// The control points between which a place of the bar lies, and how far along.
std::pair<std::size_t, double> FindPiece(const std::vector<vec3d>& places, const vec3d& p) {
    std::pair<std::size_t, double> best;
    double least = std::numeric_limits<double>::max();
    for (std::size_t i = 0; i + 1 < places.size(); ++i) {
        const vec3d way = places[i + 1] - places[i];
        // The floor under the squared length keeps two coinciding control points from dividing by
        // zero.
        const double t = std::clamp(dot(p - places[i], way) / std::max(length2(way), 1e-9), 0., 1.);
        const double away = distance2(places[i] + way * t, p);
        if (away < least) least = away, best = {i, t};
    }
    return best;
}

}  // namespace

float FindClearance(xPolyData* bar, xPolyData* gum) {
    const Gum surface(gum);
    float least = std::numeric_limits<float>::max();
    for (const vec3f& p : bar->Points()) least = std::min(least, surface.ClearanceOf(p));
    return least;
}

double FindFreeWay(xPolyData* scan, const vec3d& from, const vec3d& way, double longest, float distance) {
    constexpr double Step = 0.25;
    const Gum surface(scan);
    double free = 0;
    // Looks one step ahead, so `from` itself isn't measured. The last step can overshoot: with
    // `longest` 1.1 it reaches 1.25 and is cut back below.
    while (free < longest && surface.ClearanceOf(vec3f(from + way * (free + Step)), 2 * distance) >= distance)
        free += Step;
    return std::min(free, longest);
}

std::optional<std::vector<vec3d>> RaiseOver(xPolyData* gum, const vec3f& up, float distance, std::vector<vec3d> places,
                                            const std::function<xPolyDataPtr(const std::vector<vec3d>&)>& sweep) {
    constexpr float Slack = 0.02f;
    constexpr int Rounds = 40;
    constexpr double Farthest = 12;
    const Gum surface(gum);
    std::vector<double> raised(places.size());
    for (int round = 0; round < Rounds; ++round) {
        std::vector<double> lifts(places.size());
        const xPolyDataPtr bar = sweep(places);
        for (const vec3f& p : bar->Points()) {
            const float lacks = distance - surface.ClearanceOf(p, 2 * std::max(distance, 1.f));
            if (lacks <= Slack) continue;
            // In the middle both ends have to rise, near to one mostly that.
            const auto [piece, t] = FindPiece(places, vec3d(p));
            // At t = 0.25 the nearer end gets the full lift and the other one half; at 0.5 both
            // get it in full. The largest demand wins, so many points over one spot don't add up.
            // `piece + 1` needs two places at least.
            lifts[piece] = std::max(lifts[piece], lacks * std::min(1., 2 * (1 - t)));
            lifts[piece + 1] = std::max(lifts[piece + 1], lacks * std::min(1., 2 * t));
        }
        // No point lacked more than the slack, so these places belong to the bar just measured.
        if (std::ranges::max(lifts) == 0) return places;
        for (std::size_t i = 0; i < places.size(); ++i) {
            places[i] += vec3d(up) * lifts[i];
            raised[i] += lifts[i];
        }
        if (std::ranges::max(raised) > Farthest) break;
    }
    return {};
}

}  // namespace bars
