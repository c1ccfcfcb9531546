/*
 * Finds sharp edges near a line from sections across it, and measures them. Two searches give a
 * cost to the places of all sections and let cheapest_way pick one in each, so that neighbouring
 * sections support each other: one moves a closed line, the other tries straight lines around a
 * click. Two more functions measure: one fits a corner to the sections, finer than their steps,
 * the other weighs the line's own edge against those beside it. Parallel blocks write to separate
 * rows, so they need no locks.
 */
#include "VexelCAD/library/margins/edge_fit.h"

#include <Eigen/Dense>
#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <numeric>

#include "VexelCAD/library/ml/parallel.h"

namespace ml::crest {
namespace {

/// The cheapest way over rows, one place in each. Around a ring it goes twice and leaves out the halves in which it
/// doesn't know its neighbours yet, so that it closes. Steps are measured in space: where two surfaces lie close
/// together, neighbouring sections may begin on different ones.
struct cheapest_way {
    // Both spans hold width entries for one row after the other, and there has to be at least one
    // row. sum[j] is the least cost of a way that ends at place j of the current row; came keeps
    // its place in the row before, so that the way can be read backwards from the cheapest end.
    cheapest_way(std::span<const vec3f> places, std::span<const float> costs, int rows, int width, bool closed)
        : at(rows) {
        constexpr float Bend = 40;  // for a square millimetre to the side
        const int all = closed ? 2 * rows : rows;
        std::vector<float> sum(costs.begin(), costs.begin() + width), next(width);
        std::vector<short> came(static_cast<std::size_t>(all) * width);
        for (int i = 1; i < all; ++i) {
            const vec3f* const from = &places[static_cast<std::size_t>((i - 1) % rows) * width];
            const vec3f* const to = &places[static_cast<std::size_t>(i % rows) * width];
            // A step as long as that between the middles is free, up to 0.02 square millimetres.
            // With middles 0.1 mm apart, a step of squared length 0.05 costs 40 * (0.05 - 0.01) =
            // 1.6.
            const float straight = distance2(from[width / 2], to[width / 2]);
            for (int j = 0; j < width; ++j) {
                float least = std::numeric_limits<float>::max();
                for (int b = 0; b < width; ++b) {
                    // Places have to be finite: for NaN, std::max(0.f, ...) gives 0 and the step
                    // would be free.
                    const float cost =
                        sum[b] + Bend * std::max(0.f, distance2(from[b], to[j]) - std::min(straight, 0.02f));
                    if (cost < least)
                        least = cost, came[static_cast<std::size_t>(i) * width + j] = static_cast<short>(b);
                }
                next[j] = least + costs[static_cast<std::size_t>(i % rows) * width + j];
            }
            std::swap(sum, next);
        }
        int j = static_cast<int>(std::min_element(sum.begin(), sum.end()) - sum.begin());
        cost = sum[j];
        // With 100 rows a closed way runs over 200, and those from 149 down to 50 are kept, which
        // covers each row once.
        const int last = closed ? rows / 2 : 0;
        for (int i = all - 1; i >= last; --i) {
            if (i < last + rows) at[i % rows] = j;
            j = came[static_cast<std::size_t>(i) * width + j];
        }
    }
    std::vector<int> at;
    float cost;
};

/// Two straight pieces that meet at a place of a section, fitted to it. What depends on that place alone is made once.
class corner_fit {
public:
    // Both pieces need places, so the absolute value of `at` has to be smaller than half; else a
    // column of the matrix is zero and there is no inverse.
    corner_fit(int half, double at) : m_at(at), m_half(half) {
        Eigen::Matrix3d a = Eigen::Matrix3d::Zero();
        for (int j = -half; j <= half; ++j) a += row(j) * row(j).transpose();
        m_inverse = a.inverse();
    }
    struct found {
        double error;
        Eigen::RowVector3d corner;
    };
    found fit(const edge_sections& sections, int i) const {
        const vec3f& origin = sections.at(i, 0);
        Eigen::Matrix3d b = Eigen::Matrix3d::Zero();  // a column for each axis
        double all = 0;
        for (int j = -m_half; j <= m_half; ++j) {
            const vec3f off = sections.at(i, j) - origin;
            const Eigen::RowVector3d p(off.x, off.y, off.z);
            b += row(j) * p;
            all += p.squaredNorm();
        }
        // Solves the normal equations for all three axes at once. The squared error left over is
        // `all` less the sum of x times b, and the first row of x is the corner, relative to the
        // middle place. A missing place makes the error NaN.
        const Eigen::Matrix3d x = m_inverse * b;
        return {all - x.cwiseProduct(b).sum(), x.row(0)};
    }
    double at() const { return m_at; }

private:
    // Distances from the corner to either side: with m_at = 2, place 5 gives (1, 3, 0) and place 0
    // gives (1, 0, 2).
    Eigen::Vector3d row(int j) const { return {1, std::max(j - m_at, 0.), std::max(m_at - j, 0.)}; }
    double m_at;
    int m_half;
    Eigen::Matrix3d m_inverse;
};

}  // namespace

std::vector<vec3f> find_edge_beside(const scan_surface& scan, std::span<const vec3f> line, std::span<const pull> pulls,
                                    const click_guide& guide, float far, kind k) {
    // Window is the widest that window() returns, and corner() reads up to two of them beyond a
    // place, so the sections are made that much longer.
    constexpr float Window = 0.5f, Most = 1.6f, Home = 0.02f, Nowhere = 1000;
    constexpr float Hand = 0.6f, Click = 0.5f, Firm = 100;
    // A line that is still far off may run on other surfaces from place to place.
    const edge_sections sections(scan, line, far + 2 * Window, far < 1);
    const int stride = far > 0.5f ? 2 : 1, reach = static_cast<int>(far / edge_sections::Step) / stride,
              width = 2 * reach + 1, rows = sections.rows(), window = sections.window();
    std::vector<float> costs(static_cast<std::size_t>(rows) * width);
    std::vector<vec3f> places(costs.size());
    alg::parallel_blocks(rows, 16, [&](long begin, long end) {
        for (int i = static_cast<int>(begin); i < end; ++i) {
            const auto meant = guide.at(line[i], sections.along(i));
            for (int j = -reach; j <= reach; ++j) {
                const std::size_t at = static_cast<std::size_t>(i) * width + j + reach;
                const float off = static_cast<float>(j * stride) * edge_sections::Step;
                float& cost = costs[at];
                places[at] = sections.at(i, j * stride);
                // The section ended before this place. The line's own point keeps the steps
                // finite, and the price keeps the way off it.
                if (!std::isfinite(places[at].x)) {
                    places[at] = line[i];
                    cost = Nowhere;
                    continue;
                }
                const float corner = sections.corner(i, j * stride, window);
                // Small against an edge: 2 mm away costs 0.08, while an edge can earn up to 1.6.
                // So it matters mostly where the surface is even.
                cost = Home * off * off;
                if (std::isfinite(corner)) cost -= std::clamp(k == kind::ridge ? corner : -corner, 0.f, Most);
                if (meant) cost += meant->cost(places[at]);
                for (const pull& p : pulls) {
                    const float away = distance2(p.to, places[at]) / (Hand * Hand);
                    // At 0.3 mm, half of Hand, away is 0.25: a firm pull earns 75, far more than
                    // an edge can, and a click 0.375.
                    if (away < 1) cost -= (p.firm ? Firm : Click) * (1 - away);
                }
            }
        }
    });
    const std::vector<int> way = cheapest_way(places, costs, rows, width, true).at;
    std::vector<vec3f> found(rows);
    for (int i = 0; i < rows; ++i) found[i] = places[static_cast<std::size_t>(i) * width + way[i]];
    return found;
}

// Tries straight lines through the click at right angles to the sight, 15 degrees apart and 3 mm
// long. The direction with the cheapest way over all rows wins, and the answer is that way's place
// in the middle row, the one laid through the click.
vec3f find_edge_in_sight(const scan_surface& scan, const vec3f& click, const vec3f& sight, kind k) {
    constexpr int Directions = 12, Middle = 15, Rows = 2 * Middle + 1, Stride = 2, WidestWindow = 10;
    constexpr float Reach = 3, Spacing = 0.1f, Nowhere = 1000;
    constexpr float Round = 2, Most = 1;  // how much a round back counts against an edge
    constexpr float Hand = 0.45f, Miss = 0.1f,
                    Far = 0.03f;  // a hand aims as well as that to the side, but not in depth
    constexpr int reach = static_cast<int>(Reach / edge_sections::Step) / Stride, width = 2 * reach + 1;
    // The helper axis is one that `sight` isn't close to, as the cross product of nearly parallel
    // vectors has no reliable direction.
    const vec3f one = normalized(cross(sight, std::abs(sight.x) < 0.8f ? vec3f(1, 0, 0) : vec3f(0, 1, 0))),
                other = cross(sight, one);
    const float outer = k == kind::ridge ? 1.f : -1.f;
    std::array<std::pair<float, vec3f>, Directions> found;
    alg::parallel_blocks(Directions, 1, [&](long begin, long end) {
        std::vector<float> costs(static_cast<std::size_t>(Rows) * width);
        std::vector<vec3f> places(costs.size());
        for (long d = begin; d < end; ++d) {
            const float angle = static_cast<float>(d) * std::numbers::pi_v<float> / Directions;
            const vec3f along = one * std::cos(angle) + other * std::sin(angle);
            std::array<vec3f, Rows> line;
            for (int i = 0; i < Rows; ++i) line[i] = click + along * (static_cast<float>(i - Middle) * Spacing);
            const edge_sections sections(scan, line, Reach + 1, false, false);
            const int window = std::min(sections.window() * 6 / 5, WidestWindow);
            const auto turn = [&](int row, int step) { return outer * sections.turn(row, step, window); };
            for (int i = 0; i < Rows; ++i)
                for (int j = -reach; j <= reach; ++j) {
                    const std::size_t at = static_cast<std::size_t>(i) * width + j + reach;
                    const int step = j * Stride;
                    // An edge has flat sides one window away, while a round back bends there too:
                    // with a turn of 0.3 in all three spots, edge comes to 0.3 - 2 * 0.6 = -0.9.
                    // Where places to the side are missing, std::max turns NaN into 0.
                    const float round = std::max(0.f, turn(i, step - window)) + std::max(0.f, turn(i, step + window));
                    // Not cut off at 0: over all rows noise has to cancel out.
                    const float edge = std::min(turn(i, step) - Round * round, Most);
                    places[at] = sections.at(i, step);
                    if (!std::isfinite(edge) || !std::isfinite(places[at].x)) {
                        places[at] = line[i];
                        costs[at] = Nowhere;
                        continue;
                    }
                    const float depth = dot(places[at] - line[i], sight);
                    const float beside = distance(places[at], line[i] + sight * depth) / Hand;
                    // Across the sight, 0.45 mm cost 0.1 and twice that 1.6, more than an edge can
                    // earn in one row; 1 mm in depth costs just 0.03.
                    costs[at] = Miss * std::pow(beside, 4.f) + Far * std::abs(depth) - edge;
                }
            const cheapest_way way(places, costs, Rows, width, false);
            found[d] = {way.cost, places[static_cast<std::size_t>(Middle) * width + way.at[Middle]]};
        }
    });
    const auto& [cost, place] = *std::ranges::min_element(found, {}, &std::pair<float, vec3f>::first);
    return cost < Nowhere ? place : click;
}

std::vector<edge_place> find_edge_at(const scan_surface& scan, std::span<const vec3f> line, kind k) {
    constexpr int Tries = 8, Neighbours = 4;  // to each side
    constexpr double Apart = 0.5;
    constexpr float Longest = 0.5f;
    const edge_sections sections(scan, line, 2 * Longest + static_cast<float>(Tries * Apart) * edge_sections::Step,
                                 true);
    const int window = sections.window(), half = window + 2;
    std::vector<corner_fit> fits;
    // Seventeen positions half a step apart, from 4 steps before the middle to 4 after it. The
    // fits don't change afterwards, so the threads can share them.
    for (int t = -Tries; t <= Tries; ++t) fits.emplace_back(half, t * Apart);
    const int rows = sections.rows();
    std::vector<std::array<corner_fit::found, 2 * Tries + 1>> tried(rows);
    alg::parallel_blocks(rows, 16, [&](long begin, long end) {
        for (long i = begin; i < end; ++i)
            for (int t = 0; t <= 2 * Tries; ++t) tried[i][t] = fits[t].fit(sections, static_cast<int>(i));
    });
    std::vector<edge_place> places(rows);
    for (int i = 0; i < rows; ++i) {
        // Neighbours vote with it, so that noise moves no single point.
        std::array<double, 2 * Tries + 1> error{};
        // The weights run from 1 up to 5 and down again. All tries of a section read the same
        // places, so the first error tells whether the others are finite. The line needs at least
        // 4 points, as rows is added just once to keep the index from being negative.
        for (int n = -Neighbours; n <= Neighbours; ++n)
            if (const auto& near = tried[(i + n + rows) % rows]; std::isfinite(near[0].error))
                for (int t = 0; t <= 2 * Tries; ++t) error[t] += near[t].error * (Neighbours + 1 - std::abs(n));
        const int best = static_cast<int>(std::min_element(error.begin(), error.end()) - error.begin());
        // A least error at either end means that no corner was found within reach. This also
        // catches sections that are all missing: their errors stay 0, so best is 0. The place
        // keeps its turn of 0.
        if (best == 0 || best == 2 * Tries) continue;
        const double before = error[best - 1], after = error[best + 1], bow = before - 2 * error[best] + after;
        if (!(bow > 0)) continue;
        // The lowest point of a parabola through three errors: 5, 2 and 3 give bow 4 and shift
        // 0.25, an eighth of a step past the best try.
        const double shift = (before - after) / (2 * bow);
        const auto &here = tried[i][best].corner, &to = tried[i][shift < 0 ? best - 1 : best + 1].corner;
        const Eigen::RowVector3f corner = (here + (to - here) * std::abs(shift)).cast<float>();
        edge_place& place = places[i];
        place.corner = sections.at(i, 0) + vec3f(corner[0], corner[1], corner[2]);
        place.off = std::hypot(static_cast<float>((fits[best].at() + shift * Apart) * edge_sections::Step),
                               distance(line[i], sections.at(i, 0)));
        const float turn = sections.corner(i, static_cast<int>(std::lround(fits[best].at())), window);
        place.turn = std::isfinite(turn) ? std::max(0.f, k == kind::ridge ? turn : -turn) : 0;
        // Noise moves points of the mesh, and each of them many places of the sections.
        const double alike = std::max(1., std::pow(sections.spacing() / edge_sections::Step, 2) / 2);
        // Error per free value: 2 * half + 1 places less four, for the three rows of the fit and
        // the corner's position, times 25, the sum of the weights.
        const double noise = error[best] / ((2 * half - 3) * (Neighbours + 1) * (Neighbours + 1));
        // A shallow valley of errors leaves the corner uncertain: a quarter of the bow doubles the
        // deviation.
        place.deviation = static_cast<float>(std::sqrt(2 * noise * alike / bow) * Apart * edge_sections::Step);
    }
    return places;
}

std::vector<edge_strength> compare_edges(const scan_surface& scan, std::span<const vec3f> line,
                                         const click_guide& guide, kind k) {
    constexpr float Far = 2, Window = 0.5f;
    constexpr int Stride = 2, Reach = static_cast<int>(Far / edge_sections::Step) / Stride, Width = 2 * Reach + 1;
    constexpr int Own = 3, Neighbours = 5;  // places that are the line's own edge, to each side; and rows
    const edge_sections sections(scan, line, Far + 2 * Window, true);
    const int rows = sections.rows(), window = sections.window();
    std::vector<std::array<float, Width>> sharp(rows);
    alg::parallel_blocks(rows, 16, [&](long begin, long end) {
        for (int i = static_cast<int>(begin); i < end; ++i) {
            const auto meant = guide.at(line[i], sections.along(i));
            // Just the surplus over the line's own cost counts against another edge: with 0.1 here
            // and 0.4 there, a corner of 0.8 drops to 0.5.
            const float own = meant ? meant->cost(sections.at(i, 0)) : 0;
            for (int j = -Reach; j <= Reach; ++j) {
                const float corner = sections.corner(i, j * Stride, window);
                float& value = sharp[i][j + Reach];
                value = std::isfinite(corner) ? std::max(0.f, k == kind::ridge ? corner : -corner) : 0;
                // The clicks speak against one that lies farther from them.
                if (meant && value > 0)
                    value = std::max(0.f, value - std::max(0.f, meant->cost(sections.at(i, j * Stride)) - own));
            }
        }
    });
    std::vector<edge_strength> strengths(rows);
    for (int i = 0; i < rows; ++i) {
        // Becomes a mean over 11 rows, so a short edge counts little: 0.5 in 4 of them and 0 in
        // the rest gives 0.18.
        std::array<float, Width> sum{};
        for (int n = -Neighbours; n <= Neighbours; ++n) {
            // An edge wavers by a place from row to row.
            const auto& row = sharp[(i + n + rows) % rows];
            for (int j = 1; j + 1 < Width; ++j)
                sum[j] += std::max({row[j - 1], row[j], row[j + 1]}) / (2 * Neighbours + 1);
        }
        for (int j = 0; j < Width; ++j) {
            // Columns up to 2 from the middle are the line's own edge, those from 7 on belong to
            // others. Columns 3 to 6 count for neither, since the flank of the own edge can still
            // show there.
            const int off = std::abs(j - Reach);
            float& strongest = off < Own ? strengths[i].here : strengths[i].elsewhere;
            if (off < Own || off > 2 * Own) strongest = std::max(strongest, sum[j]);
        }
    }
    return strengths;
}

}  // namespace ml::crest
