#include <algorithm>
#include <functional>
#include <numbers>
#include <numeric>

#include "VexelCAD/library/abutments/MakeAbutment.h"
#include "VexelCAD/library/abutments/ShapeRing.h"
#include "VexelCAD/library/ml/between.h"
#include "VexelCAD/library/ml/median.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/polygon.h"
#include "VexelCAD/library/ml/rtree.h"

using ml::vec3d;
using ml::vec3f;

namespace abutments {

namespace {

/// What a quarter circle takes off at a way from its end.
double Rounded(double radius, double way) {
    return way >= radius ? 0 : radius - std::sqrt(std::max(0., radius * radius - (radius - way) * (radius - way)));
}

/// The body above the margin, as places that lie in it or not. All in the frame of the margin.
class Body {
public:
    Body(const Plan& plan, const Frame& frame, const std::vector<vec3d>& margin, xPolyData* crown, xPolyData* base)
        : m_plan(plan),
          m_frame(frame),
          m_outline(margin),
          m_crown(crown->Points(), crown->Triangles()),
          m_shrink(std::max(plan.params.ShrinkValue, Ledge)),
          m_fillet(std::min<double>(plan.params.BottomRadius, m_shrink - Ledge / 2)) {
        std::vector<float> angles;
        for (const vec3d& p : margin) angles.push_back(static_cast<float>(std::atan2(p.y, p.x)));
        ShapeRing(m_outline, angles, plan.params);
        const Frame seat(plan.seat.platform, plan.seat.axis);
        if (base) m_base = FindCover(base, plan.seat);
        if (base)
            m_top = m_base.top;
        else if (plan.type == 0)
            for (const vec3d& p : margin) m_top = std::max(m_top, seat.In(frame.Out(p)).z + Least);
    }

    /// `foot`: the height of the margin there.
    bool Has(const vec3d& p, double foot) const {
        const vec3f place = m_frame.Out(p);
        double cut = -1e9, edge = 0;
        if (m_plan.params.FlatTop)
            for (const FlatTop& top : m_plan.flatTops) {
                const double above = Above(top, place);
                cut = std::max(cut, above);
                edge += Rounded(m_plan.params.TopRadius, std::max(0., -above));
            }
        if (cut > 0) return false;
        if (Covers(place)) return true;
        const double high = p.z - foot, flare = Rounded(m_fillet, std::max(0., high));
        const double in = m_shrink + edge, room = ml::geom::room_inside(m_outline, p);
        const double taper = std::max(0., high) * std::tan(m_plan.params.Angle * std::numbers::pi / 180);
        if (room < in - flare + taper) return false;
        // The top keeps its distance, also where the margin rises above it.
        const double beside = m_fillet > 0 ? std::clamp(1 - (room - in) / m_fillet, 0., 1.) : 0;
        const double away = std::max(0., in - flare * beside);
        return !m_crown.closest(place, static_cast<float>(away * away));
    }

    /// How far the body may reach: only what goes over a base may come out of the crown.
    double Farthest(const vec3d& from, const vec3d& way) const {
        constexpr double Left = 0.1;
        const vec3d start(m_frame.Out(from)), ahead = vec3d(m_frame.Out(from + way)) - start;
        if (m_base.radius > 0) return Far;
        const auto hit = m_crown.first_hit({start, ahead}, 0, Far);
        return hit ? hit.t - Left : Far;
    }

    /// The wall around the channel, and what goes over the base, are there whatever the crown leaves.
    bool Covers(const vec3f& place) const {
        const Frame seat(m_plan.seat.platform, m_plan.seat.axis);
        const vec3d own = seat.In(place);
        if (own.z > m_top) return false;
        if (std::hypot(own.x, own.y) < m_base.radius) return true;
        return m_plan.type == 0 &&
               DistanceToChannel(m_plan.seat, m_plan.channel, place) < m_plan.params.TubeThickness + 0.05;
    }

    static constexpr float Ledge = 0.1f;  ///< of the shoulder, at least
    static constexpr double Far = 20;     ///< beyond any tooth

private:
    static double Above(const FlatTop& top, const vec3f& place) {
        const vec3f way = place - top.origin;
        const double above = dot(way, top.normal), beside = length2(way) - above * above;
        const double bent = 1 - beside / std::max(1e-6, static_cast<double>(top.radius) * top.radius);
        return above + top.height * std::sqrt(std::max(0., bent));
    }
    static constexpr double Least = 2;  // above the margin, without a base
    const Plan& m_plan;
    const Frame& m_frame;
    std::vector<vec3d> m_outline;
    const ml::rtree::triangles m_crown;
    const double m_shrink, m_fillet;
    Cover m_base;         ///< what goes over it
    double m_top = -1e9;  ///< up to which the wall around the channel has to be there
};

/// What has to be there whatever the crown leaves would stand on the rest with a step. It gets slopes.
void SmoothSteps(std::vector<double>& reach, const std::vector<char>& isFixed, int rows) {
    constexpr double Step = 0.3;
    constexpr int Passes = 12;
    const auto around = [&](const auto& all, int row, int column, auto&& see) {
        for (int r = std::max(0, row - 1); r <= std::min(rows - 1, row + 1); ++r)
            for (int c = column - 1; c <= column + 1; ++c) see(all[r * Columns + (c + Columns) % Columns]);
    };
    std::vector<char> isBeside = isFixed;
    for (int pass = 0; pass < Passes; ++pass) {
        const std::vector<double> before = reach;
        const std::vector<char> wasBeside = isBeside;
        for (int row = 1; row < rows; ++row)
            for (int column = 0; column < Columns; ++column) {
                const int i = row * Columns + column;
                around(wasBeside, row, column, [&](char one) { isBeside[i] |= one; });
                if (!isBeside[i]) continue;
                double least = 1e9, most = 0, sum = 0, count = 0;
                around(before, row, column, [&](double one) {
                    least = std::min(least, one), most = std::max(most, one), sum += one, ++count;
                });
                if (most - least > Step) reach[i] = isFixed[i] ? std::max(before[i], sum / count) : sum / count;
            }
    }
}

/// Seen from within, a cusp may hide the slope behind it. There it becomes lower, so that the crown gets no thinner.
void LowerCusps(std::vector<double>& reach, const std::vector<char>& isFixed, int rows) {
    constexpr double Most = 1.15;  // from a place to the next one
    const auto limit = [&](int at, int by) {
        if (!isFixed[at]) reach[at] = std::min(reach[at], reach[by] * Most);
    };
    for (int row = rows - 2; row > 0; --row) {
        for (int column = 0; column < Columns; ++column) limit(row * Columns + column, (row + 1) * Columns + column);
        for (int step = 0; step < 2 * Columns; ++step) {
            const int at = step % Columns, back = Columns - 1 - at;
            limit(row * Columns + (at + 1) % Columns, row * Columns + at);
            limit(row * Columns + back, row * Columns + (back + 1) % Columns);
        }
    }
}

/// How far up a profile turns from the wall into the top, as a share of its whole: there it stands out most between
/// places below and above.
double FindTurn(const std::function<vec3d(double share)>& at) {
    constexpr int Places = 24, Beside = 2, Halvings = 9;
    constexpr double Golden = 0.618;
    std::vector<vec3d> profile;
    for (int i = 0; i <= Places; ++i) profile.push_back(at(static_cast<double>(i) / Places));
    int turn = Beside;
    const auto standsOut = [&](int i, const vec3d& p) {
        const vec3d from = profile[i - Beside], chord = ml::normalized(profile[i + Beside] - from);
        return length(cross(p - from, chord));
    };
    for (int i = Beside; i + Beside <= Places; ++i)
        if (standsOut(i, profile[i]) > standsOut(turn, profile[turn])) turn = i;
    double from = static_cast<double>(turn - 1) / Places, to = static_cast<double>(turn + 1) / Places;
    const auto measure = [&](double share) { return standsOut(turn, at(share)); };
    double low = to - Golden * (to - from), high = from + Golden * (to - from);
    double atLow = measure(low), atHigh = measure(high);
    for (int i = 0; i < Halvings; ++i)
        if (atLow > atHigh) {
            to = high, high = low, atHigh = atLow;
            atLow = measure(low = to - Golden * (to - from));
        } else {
            from = low, low = high, atLow = atHigh;
            atHigh = measure(high = from + Golden * (to - from));
        }
    return (from + to) / 2;
}

constexpr std::size_t RimPoints = 10;
/// Rings of a post. The wall ends at the one with that number.
constexpr int Rows = 48, Wall = 30;

std::size_t RimRow(const Rings& rings) {
    return rings.size() * Wall / Rows;
}

/// The way of each column grows with its distance from the margin.
void Pull(const std::vector<vec3f>& by, const Ring& margin, const Frame& frame, Rings& rings) {
    constexpr double Fixed = 0.5, Free = 1.5;  // mm from the margin
    const std::size_t count = by.size(), rim = RimRow(rings);
    for (std::size_t column = 0; column < margin.size(); ++column) {
        const double place = static_cast<double>(column * count) / static_cast<double>(margin.size());
        const auto i = static_cast<std::size_t>(place);
        const auto at = [&](std::size_t k) { return vec3d(by[k % count]); };
        const vec3d way = ml::between(at(i + count - 1), at(i), at(i + 1), at(i + 2), place - static_cast<double>(i));
        const vec3d own = frame.In(rings[rim][column]);
        const double radius = std::max(0.1, std::hypot(own.x, own.y));
        for (Ring& ring : rings) {
            const double away = distance(ring[column], margin[column]);
            const double part = std::clamp((away - Fixed) / (Free - Fixed), 0., 1.);
            vec3d p = frame.In(ring[column]);
            const double wider = std::max(0.1, 1 + way.x * part / radius);
            ring[column] = frame.Out({p.x * wider, p.y * wider, p.z + way.z * part});
        }
    }
}

}  // namespace

Ring FindRim(const Plan& plan) {
    const Ring& ring = plan.post[RimRow(plan.post)];
    Ring rim;
    for (std::size_t i = 0; i < RimPoints; ++i) rim.push_back(ring[i * ring.size() / RimPoints]);
    return rim;
}

void MoveRim(Plan& plan, const Ring& rim) {
    const Ring margin = Sample(plan.profile.controls.back()), before = FindRim(plan);
    const Frame frame(Middle(margin), plan.direction);
    std::vector<vec3f> by;
    for (std::size_t i = 0; i < RimPoints; ++i) {
        const vec3d from = frame.In(before[i]), to = frame.In(rim[i]);
        by.emplace_back(vec3d(std::hypot(to.x, to.y) - std::hypot(from.x, from.y), 0, to.z - from.z));
    }
    Pull(by, margin, frame, plan.post);
    plan.pulled.resize(RimPoints);
    for (std::size_t i = 0; i < RimPoints; ++i) plan.pulled[i] += by[i];
}

Result<Rings> MakeAnatomicalPost(const Plan& plan, xPolyData* crown, xPolyData* base) {
    constexpr double Step = 0.2;
    const Ring margin = Sample(plan.profile.controls.back());
    const Frame frame(Middle(margin), plan.direction);
    std::vector<vec3d> edge;
    for (const vec3f& p : margin) edge.push_back(frame.In(p));
    const Body body(plan, frame, edge, crown, base);
    const double lowest = std::ranges::min(edge, {}, &vec3d::z).z;
    double top = lowest;
    while (top < lowest + Body::Far && body.Has({0, 0, top}, lowest)) top += Step;
    if (top == lowest) return Fail(Failure::Kind::NoResult, "The crown or a flat top leaves no room for the abutment.");

    // Each column is seen from the axis, at the height of its margin, or below where the post ends there: first towards
    // the margin, then ever steeper.
    constexpr double Under = 1;
    const double highest = std::max(lowest, top - Under);
    const auto eyeOf = [&](long column) { return vec3d(0, 0, std::min(edge[column].z, highest)); };
    const auto wayTo = [&](long column, double share) {
        const double out = std::hypot(edge[column].x, edge[column].y);
        const double first = std::atan2(edge[column].z - eyeOf(column).z, out);
        const double angle = first + (std::numbers::pi / 2 - first) * share;
        return normalized(vec3d(edge[column].x, edge[column].y, 0)) * std::cos(angle) + vec3d(0, 0, std::sin(angle));
    };
    const auto reachOf = [&](long column, double share) {
        const vec3d &foot = edge[column], from = eyeOf(column), way = wayTo(column, share);
        const double farthest = body.Farthest(from, way);
        double in = 0, beyond = Step;
        while (beyond < farthest && body.Has(from + way * beyond, foot.z)) in = beyond, beyond += Step;
        beyond = std::min(beyond, farthest);
        for (int halving = 0; halving < 12; ++halving) {
            const double middle = (in + beyond) / 2;
            (body.Has(from + way * middle, foot.z) ? in : beyond) = middle;
        }
        return share > 0 ? in : std::min(in, distance(from, foot) - Body::Ledge / 2);
    };
    // One ring runs along the edge between wall and top, which would be jagged between two.
    std::vector<double> turns(Columns);
    ml::alg::parallel_for(
        Columns,
        [&](long column) {
            turns[column] = FindTurn([&](double share) { return wayTo(column, share) * reachOf(column, share); });
        },
        1);
    // Where another one stands out more than beside it, the rings change over evenly.
    const auto even = [&](auto&& middle) {
        constexpr int Beside = 8;
        const std::vector<double> found = turns;
        for (int column = 0; column < Columns; ++column) {
            std::vector<double> near;
            for (int k = -Beside; k <= Beside; ++k) near.push_back(found[(column + k + Columns) % Columns]);
            turns[column] = middle(near);
        }
    };
    even([](const std::vector<double>& near) { return ml::median(near); });
    for (int pass = 0; pass < 2; ++pass)
        even([](const std::vector<double>& near) {
            constexpr double Least = 0.2, Most = 0.9;
            const double mean = std::accumulate(near.begin(), near.end(), 0.) / static_cast<double>(near.size());
            return std::clamp(mean, Least, Most);
        });
    const auto shareOf = [&](int column, int row) {
        const double turn = turns[column];
        return row < Wall ? turn * row / Wall : turn + (1 - turn) * (row - Wall) / (Rows - Wall);
    };
    std::vector<double> reach(Rows * Columns);
    std::vector<char> isFixed(reach.size());
    ml::alg::parallel_for(
        Columns,
        [&](long column) {
            for (int row = 0; row < Rows; ++row) {
                const double share = shareOf(static_cast<int>(column), row), in = reachOf(column, share);
                reach[row * Columns + column] = in;
                isFixed[row * Columns + column] = body.Covers(frame.Out(eyeOf(column) + wayTo(column, share) * in));
            }
        },
        1);
    LowerCusps(reach, isFixed, Rows);
    SmoothSteps(reach, isFixed, Rows);
    Rings rings(Rows, Ring(Columns));
    for (int row = 0; row < Rows; ++row)
        for (int column = 0; column < Columns; ++column)
            rings[row][column] =
                frame.Out(eyeOf(column) + wayTo(column, shareOf(column, row)) * reach[row * Columns + column]);
    if (!plan.pulled.empty()) Pull(plan.pulled, margin, frame, rings);
    return rings;
}

}  // namespace abutments
