/*
 * Builds a closed wall that stands on a plate along a ridge and ends at a plane. Follow() turns
 * the ridge into stations, FindSections() makes six points of each, and MakeReferenceWall() joins
 * these into a solid. Between those steps Shape() applies three curves, which belong together
 * point by point: the first keeps the starting places, the other two can be moved.
 * StartWallCurves() and MakeReferenceWall() each find the sections anew, so both need the same
 * plan for the curves to fit.
 */
#include "VexelCAD/library/dentures/ReferenceWall.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <numbers>
#include <optional>

#include "VexelCAD/library/bridges/rings.h"
#include "VexelCAD/library/curves/splines/SampleSpline.h"

using ml::vec3d;
using ml::vec3f;

namespace {

/// A place of the ridge, and how wide the wall is there in proportion.
struct Station {
    vec3d place, across;
    // From above 0 up to 1, as a share of the plan's half width.
    double width;
};

/// Along the ridge, with round ends.
std::vector<Station> Follow(std::span<const vec3d> ridge, const vec3d& up, double half) {
    constexpr int Samples = 120, Rounds = 8;
    const std::vector<vec3d> line = xMeshLibrary::SampleSpline(ridge, Samples, false, SplineKochanek, true);
    const auto ahead = [&](std::size_t i) {
        // Takes the direction from both neighbours, or from one at the ends, and drops its part
        // along `up`. The ridge must therefore not run straight up anywhere.
        const vec3d way = line[std::min(i + 1, line.size() - 1)] - line[i > 0 ? i - 1 : 0];
        return normalized(way - up * dot(way, up));
    };
    std::vector<Station> stations;
    const auto round = [&](std::size_t at, double sign) {
        for (int i = 1; i <= Rounds; ++i) {
            // Steps through a quarter circle in ninths, outwards at the far end and inwards at the
            // near one, so the stations stay in order. At 10 degrees a station lies 0.98 of `half`
            // beyond the ridge with 0.17 of the width. No turn is 0, so no section shrinks to a
            // line.
            const double turn = std::numbers::pi / 2 * (sign < 0 ? i : Rounds + 1 - i) / (Rounds + 1);
            stations.push_back(
                {line[at] + ahead(at) * (sign * half * std::cos(turn)), cross(up, ahead(at)), std::sin(turn)});
        }
    };
    round(0, -1);
    for (std::size_t i = 0; i < line.size(); ++i) stations.push_back({line[i], cross(up, ahead(i)), 1});
    round(line.size() - 1, 1);
    return stations;
}

/// Across the wall: left, middle and right below, then back above.
using Section = std::array<vec3d, 6>;

Result<std::vector<Section>> FindSections(const dentures::WallPlan& plan) {
    constexpr double High = 100, Sunk = 0.3, Inset = 0.6, Lean = 0.026, Least = 1;
    const vec3d up = normalized(plan.up);
    const auto ground = plan.plate->polygon_tree();
    // Looks down from 100 mm above and finds the upper side of the plate. The foot goes 0.3 below
    // it, so that the wall reaches into the plate instead of only touching it.
    const auto lay = [&](const vec3d& p) -> std::optional<vec3d> {
        const auto hit = ground->first_hit({p + up * High, -up});
        return hit ? std::optional(hit.point - up * Sunk) : std::nullopt;
    };
    // Moves a point along `up` onto the plane through `top`, which may be tilted but must not be
    // parallel to `up`, or the divisor is 0.
    const auto raise = [&](const vec3d& p) { return p + up * (dot(plan.top - p, plan.normal) / dot(up, plan.normal)); };
    std::vector<Section> sections;
    for (const Station& station : Follow(plan.ridge, up, plan.half)) {
        const vec3d side = station.across * (plan.half * station.width);
        const auto centre = lay(station.place);
        if (!centre) continue;  // the plate ends before the ridge does
        // Where only a side of the wall stands beyond the plate, it begins as high as its middle.
        const auto beside = [&](const vec3d& p) { return lay(p).value_or(p + up * dot(*centre - p, up)); };
        const double height = dot(raise(*centre) - *centre, up);
        // The height counts from the sunk foot, so 1.3 is needed for 1 mm above the plate.
        if (height < Least + Sunk)
            return Fail(Failure::Kind::BadInput, "The top of the wall isn't above the base everywhere. Move it.");
        // The wall gets narrower upwards, but keeps at least a third of its width: with a half
        // width of 3 and a height of 10 the top has 3 - 0.6 - 0.26 = 2.14 on each side.
        const vec3d narrow = side * (std::max(plan.half / 3, plan.half - Inset - Lean * height) / plan.half);
        sections.push_back({beside(station.place - side), *centre, beside(station.place + side),
                            raise(*centre + narrow), raise(*centre), raise(*centre - narrow)});
    }
    if (sections.empty()) return Fail(Failure::Kind::BadInput, "The ridge doesn't lead over the base.");
    return sections;
}

/// Places around the wall: along its left side, and back along the right one.
class Loop {
public:
    // Keeps a reference: what is written through Below() and Above() changes the sections
    // themselves, which have to outlive the loop.
    explicit Loop(std::vector<Section>& sections) : m_sections(sections) {}

    std::size_t Count() const { return 2 * m_sections.size(); }
    vec3d& Below(std::size_t i) const { return IsLeft(i) ? At(i)[0] : At(i)[2]; }
    vec3d& Above(std::size_t i) const { return IsLeft(i) ? At(i)[5] : At(i)[3]; }
    const vec3d& Middle(std::size_t i) const { return At(i)[1]; }
    std::size_t Nearest(const vec3f& place) const {
        std::size_t nearest = 0;
        for (std::size_t i = 1; i < Count(); ++i)
            if (distance(Below(i), vec3d(place)) < distance(Below(nearest), vec3d(place))) nearest = i;
        return nearest;
    }

private:
    bool IsLeft(std::size_t i) const { return i < m_sections.size(); }
    // The second half counts backwards: with 100 sections the places 99 and 100 both belong to the
    // last one, and 199 to the first.
    Section& At(std::size_t i) const { return m_sections[IsLeft(i) ? i : Count() - 1 - i]; }

    std::vector<Section>& m_sections;
};

constexpr double Lift = 0.5;  // of the lower curve, out of the plate

/// Takes the wall to where its curves were moved, and evenly between their points.
void Shape(const Loop& loop, const vec3d& up, const dentures::WallCurves& curves) {
    using Move = std::array<vec3d, 2>;  // below and above
    // All places are looked up before anything moves, as Nearest() compares with the starting
    // position. Sorted by place, they also follow each other around the wall; if two points of the
    // curve share a place, the later one counts.
    std::map<std::size_t, Move> known;
    for (std::size_t j = 0; j < curves.front().size(); ++j) {
        const std::size_t place = loop.Nearest(curves[0][j]);
        // The second curve starts Lift above the foot, so that is taken off again and an untouched
        // curve moves nothing.
        known[place] = {vec3d(curves[1][j]) - loop.Below(place) - up * Lift, vec3d(curves[2][j]) - loop.Above(place)};
    }
    const std::vector<std::pair<std::size_t, Move>> all(known.begin(), known.end());
    for (std::size_t j = 0; j < all.size(); ++j) {
        const auto& [from, start] = all[j];
        const auto& [to, end] = all[(j + 1) % all.size()];
        // Goes on over the end of the loop: from place 190 to 10 of 200 it is 20 steps. A single
        // known place would give 0, so it takes the whole loop along instead.
        const std::size_t steps = all.size() > 1 ? (to + loop.Count() - from) % loop.Count() : loop.Count();
        // Stops short of the next known place, which begins its own stretch, so no place is moved
        // twice.
        for (std::size_t i = 0; i < steps; ++i) {
            const double t = static_cast<double>(i) / static_cast<double>(steps), share = t * t * (3 - 2 * t);
            const std::size_t at = (from + i) % loop.Count();
            loop.Below(at) += start[0] * (1 - share) + end[0] * share;
            loop.Above(at) += start[1] * (1 - share) + end[1] * share;
        }
    }
    // Where the top stands farther out than the foot, the foot follows until it is beneath: 0.5 mm
    // of overhang moves it out by 0.5. A foot right at the middle has no direction outwards and is
    // left alone.
    for (std::size_t i = 0; i < loop.Count(); ++i) {
        const vec3d aside = loop.Below(i) - loop.Middle(i), flat = aside - up * dot(aside, up);
        if (length(flat) < 1e-6) continue;
        const vec3d out = normalized(flat);
        loop.Below(i) += out * std::max(0., dot(loop.Above(i) - loop.Below(i), out));
    }
}

}  // namespace

Result<dentures::WallCurves> dentures::StartWallCurves(const WallPlan& plan) {
    constexpr double Apart = 6;  // mm
    auto sections = FindSections(plan);
    if (!sections) return tl::unexpected(sections.error());
    const Loop loop(*sections);
    WallCurves curves(3);
    // Begins full, so that the first place gets a point. The others follow once at least 6 mm have
    // been passed, always at a place of the loop, where Nearest() finds them again.
    double way = Apart;
    for (std::size_t i = 0; i < loop.Count(); ++i) {
        if (i > 0) way += distance(loop.Below(i), loop.Below(i - 1));
        if (way < Apart) continue;
        way = 0;
        curves[0].emplace_back(loop.Below(i));
        curves[1].emplace_back(loop.Below(i) + normalized(plan.up) * Lift);
        curves[2].emplace_back(loop.Above(i));
    }
    return curves;
}

// Brings the second curve back to Lift above the first, point by point, and leaves its shift
// sideways: a point pulled up by 2 mm stands at 2.5 and goes down by 2.
void dentures::KeepOnPlate(WallCurves& curves, const vec3d& up) {
    const vec3d way = normalized(up);
    for (std::size_t j = 0; j < curves[0].size(); ++j)
        curves[1][j] += vec3f(way * (Lift - dot(vec3d(curves[1][j]) - vec3d(curves[0][j]), way)));
}

Result<xPolyDataPtr> dentures::MakeReferenceWall(const WallPlan& plan, const WallCurves& curves) {
    auto sections = FindSections(plan);
    if (!sections) return tl::unexpected(sections.error());
    // Without three curves, or with an empty first one, the wall keeps the shape that the plan
    // gives it.
    if (curves.size() == 3 && !curves.front().empty()) Shape(Loop(*sections), normalized(plan.up), curves);
    bridges::rings wall;
    const auto middle = [](const Section& section) {
        vec3d sum;
        for (const vec3d& p : section) sum += p / 6.;
        return vec3f(sum);
    };
    for (std::size_t i = 0; i < sections->size(); ++i) {
        const Section& section = (*sections)[i];
        std::vector<vec3f> ring;
        for (const vec3d& p : section) ring.emplace_back(p);
        wall.Add(ring);
        if (i == 0) wall.Close(middle(section), true);
    }
    wall.Close(middle(sections->back()), false);
    return wall.Solid();
}
