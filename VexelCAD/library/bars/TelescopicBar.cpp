/*
 * Makes a bar that rises from a margin line on the gum. StartMargin draws that line around the
 * implants, FindTop sets the top over it, and MakeTelescopicBar builds the body. Band holds the
 * bar as the parameters alone give it, in sections over a finely sampled margin, and Moves holds
 * how far the control curves differ from that. The other functions make a Band of the plan again
 * to start, carry over, correct or look up the curves. A plan with a tilted top needs its `top`
 * set before any Band is made.
 */
#include "VexelCAD/library/bars/TelescopicBar.h"

#include <vtkPoints.h>

#include <algorithm>
#include <array>
#include <functional>
#include <limits>
#include <map>
#include <numbers>
#include <numeric>

#include "VexelCAD/library/abutments/EmergenceProfile.h"
#include "VexelCAD/library/bars/BarClearance.h"
#include "VexelCAD/library/bars/BarPiece.h"
#include "VexelCAD/library/boolean/UniteOverlaps.h"
#include "VexelCAD/library/bridges/Bridge.h"
#include "VexelCAD/library/curves/shape/CurveOffset.h"
#include "VexelCAD/library/curves/splines/SampleSpline.h"
#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/ml/box.h"
#include "VexelCAD/library/ml/polygon.h"

using ml::vec3d;
using ml::vec3f;
using ml::plane::point;

namespace bars {

namespace {

// How much further inside than the wall the top's edge lies, and the height both of the upright
// strip under the shoulder and of the slope under the top.
constexpr double TopInset = 0.4, Collar = 0.5;

point Nearest(const Outline& curve, const point& from) {
    const vec3d place(from[0], from[1], 0);
    vec3d best;
    double least = std::numeric_limits<double>::max();
    for (std::size_t i = 0; i < curve.size(); ++i) {
        const auto &start = curve[i], &end = curve[(i + 1) % curve.size()];
        const vec3d a(start[0], start[1], 0), way = vec3d(end[0], end[1], 0) - a;
        // The clamp keeps the place on the edge. For an edge without length the lower limit avoids
        // a division by zero, and its start is taken.
        const vec3d on = a + way * std::clamp(dot(place - a, way) / std::max(1e-12, length2(way)), 0., 1.);
        if (const double away = distance(on, place); away < least) least = away, best = on;
    }
    return {best.x, best.y};
}

/// The ways on which the points of an outline go inwards.
class Insets {
public:
    explicit Insets(const Outline& outline) : m_levels{outline} {}

    /// False when the outline falls apart on the way to that distance.
    bool Reach(double distance) {
        // Level k lies k * 0.1 inside, so a distance of 1.25 needs levels up to 13. Levels stay
        // between calls, and a later call goes on from them.
        while (static_cast<double>(m_levels.size() - 1) * Step < distance) {
            vtkNew<vtkPoints> points;
            for (const auto& [x, y] : m_levels.front()) points->InsertNextPoint(x, y, 0);
            int pieces = 0;
            const double next = static_cast<double>(m_levels.size()) * Step;
            // Each level is offset anew from the outline itself, not from the level before, so
            // errors of the offset do not add up.
            xMeshLibrary::CurveOffset(points, nullptr, static_cast<float>(-next), 10000, 0.001f, &pieces);
            Outline inner;
            for (const vec3f& p : ml::vtk::range::points(points.Get())) inner.push_back({p.x, p.y});
            if (pieces != 1 || inner.size() < 3) return false;
            Outline level;
            // The offset curve has points of its own. Each old point therefore moves on to the
            // nearest place of the new curve, so number i belongs to the same place of the margin
            // on all levels.
            for (const point& p : m_levels.back()) level.push_back(Nearest(inner, p));
            m_levels.push_back(std::move(level));
        }
        return true;
    }
    point At(std::size_t i, double distance) const {
        // Between two levels a point goes straight: 0.25 lies halfway between levels 2 and 3.
        // Beyond the last level it stays there, so Reach has to come first.
        const double place = std::clamp(distance / Step, 0., static_cast<double>(m_levels.size() - 1));
        const auto level = std::min(static_cast<std::size_t>(place), m_levels.size() - 1);
        const point &a = m_levels[level][i], &b = m_levels[std::min(level + 1, m_levels.size() - 1)][i];
        const double part = place - static_cast<double>(level);
        return {a[0] + part * (b[0] - a[0]), a[1] + part * (b[1] - a[1])};
    }

private:
    static constexpr double Step = 0.1;
    std::vector<Outline> m_levels;
};

/// How far inside the margin the surface is, from below to the middle of the top.
struct Profile {
    std::vector<point> steps;  ///< distance and height

    void Round(std::size_t corner, double radius) {
        const auto at = [&](std::size_t i) { return vec3d(steps[i][0], steps[i][1], 0); };
        const vec3d middle = at(corner), before = at(corner - 1) - middle, after = at(corner + 1) - middle;
        // The angle by which the path changes direction, zero where it goes straight on.
        const double turn = std::acos(std::clamp(-dot(normalized(before), normalized(after)), -1., 1.));
        // The distance from the corner at which a circle of that radius would touch both edges:
        // for a right angle the radius itself. At most 0.45 of an edge is used, so the roundings
        // at its two ends never meet.
        const double way = std::min({radius * std::tan(turn / 2), 0.45 * length(before), 0.45 * length(after)});
        const vec3d from = middle + normalized(before) * way, to = middle + normalized(after) * way;
        constexpr int Pieces = 4;
        std::vector<point> arc;
        for (int i = 0; i <= Pieces; ++i) {
            const double t = double(i) / Pieces;
            // A quadratic curve with the corner as its control point; it leaves and meets the
            // edges in their own directions.
            const vec3d p = from * ((1 - t) * (1 - t)) + middle * (2 * t * (1 - t)) + to * (t * t);
            arc.push_back({p.x, p.y});
        }
        steps.erase(steps.begin() + static_cast<std::ptrdiff_t>(corner));
        steps.insert(steps.begin() + static_cast<std::ptrdiff_t>(corner), arc.begin(), arc.end());
    }
};

struct Shape {
    double taper, fillet, level;  ///< the height at which the wall stands as far inside as the fillet is wide
    // The wall leans inwards as it rises. With a fillet of 0.5 and a taper of 0.1 it stands 0.7
    // inside at 2 above the level. Far below the level the least value keeps it from coming out
    // over the margin.
    double WallAt(double height) const { return std::max(0.05, fillet + taper * (height - level)); }
};

Profile MakeProfile(const Shape& shape, double foot, double collar, double top, double roundness) {
    constexpr double Below = 3, Flat = 0.2;
    constexpr int Steps = 6;
    const double shoulder = foot + collar, high = shape.fillet, in = shape.WallAt(shoulder + high);
    // Begins below the margin, so the body reaches down past it before the lid closes it.
    Profile profile{{{0, foot - Below}, {0, shoulder}}};
    for (int i = 1; i <= Steps; ++i) {
        const double turn = std::numbers::pi / 2 * i / Steps;
        // A quarter of an ellipse, `in` wide and `high` tall: it leaves the shoulder level and
        // arrives upright at the wall.
        profile.steps.push_back({in * std::sin(turn), shoulder + high * (1 - std::cos(turn))});
    }
    const std::size_t edge = profile.steps.size();
    profile.steps.push_back({shape.WallAt(top - collar), top - collar});
    profile.steps.push_back({shape.WallAt(top) + TopInset, top});
    profile.steps.push_back({shape.WallAt(top) + TopInset + Flat, top});
    // The upper corner goes first. Rounding puts five points in place of one, so the other order
    // would shift the upper corner's number by four.
    profile.Round(edge + 1, roundness);
    profile.Round(edge, roundness);
    return profile;
}

/// Closes a rim with even triangles: long ones would make all further work on the body slow.
struct Lid {
    std::vector<vec3f> inside;
    std::vector<std::array<int, 3>> triangles;  ///< of the rim's points, and then of these

    Lid(const std::vector<vec3f>& rim, const std::function<double(const vec3d&)>& height) {
        constexpr float Step = 0.6f;
        std::vector<point> places;
        std::vector<ml::plane::segment> loop;
        ml::box3f box;
        for (const vec3f& p : rim) {
            const int i = static_cast<int>(places.size());
            loop.push_back({i, i + 1 < static_cast<int>(rim.size()) ? i + 1 : 0});
            places.push_back({p.x, p.y});
            box.add(p);
        }
        for (float x = box.min.x; x < box.max.x; x += Step)
            for (float y = box.min.y; y < box.max.y; y += Step) {
                const vec3d p(x, y, 0);
                // Points near the rim, or outside it, would give thin triangles or none at all.
                // What is kept goes into `inside` and `places` alike, so a triangle's number less
                // the rim's count finds it in `inside`.
                if (ml::geom::room_inside(rim, p) < Step / 2) continue;
                inside.emplace_back(x, y, static_cast<float>(height(p)));
                places.push_back({x, y});
            }
        ml::plane::triangulation flat;
        if (flat.run(places, loop, {.what = ml::plane::keep::inside}) == ml::plane::outcome::ok) {
            triangles.assign(flat.triangles().begin(), flat.triangles().end());
        } else {
            // The simpler way knows only the rim's points. The inner ones must go, or they would
            // stay in the body without a triangle.
            inside.clear();
            ml::geom::triangulate_polygon(rim, triangles);
        }
    }
};

/// Takes small loops out of a rim, as narrow places get when they are moved. False when it crosses itself for good.
bool Untangle(std::vector<vec3f>& rim) {
    constexpr int Most = 12;  // points in a loop
    const auto count = static_cast<int>(rim.size());
    ml::plane::triangulation flat;
    for (int tries = 0; tries < count; ++tries) {
        std::vector<point> places;
        for (const vec3f& p : rim) places.push_back({p.x, p.y});
        if (flat.run_polygon(places) != ml::plane::outcome::crossed) return true;
        auto [from, to] = flat.crossing();
        // The crossing splits the rim into two loops, and the shorter one is taken out. Of 100
        // points with a crossing from 98 to 3, the loop is the five points 99, 0, 1, 2 and 3.
        if ((to - from + count) % count > count / 2) std::swap(from, to);
        const int between = (to - from + count) % count;
        if (between > Most) return false;
        const vec3f middle = (rim[(from + 1) % count] + rim[to]) / 2.f;
        // The loop shrinks to one place, but its points stay, since the rings below are joined to
        // this one number by number.
        for (int i = 1; i <= between; ++i) rim[(from + i) % count] = middle;
    }
    return false;
}

xPolyDataPtr Close(const std::vector<std::vector<vec3f>>& rings, const ml::frame& frame,
                   const std::function<double(const vec3d&)>& top) {
    const auto around = static_cast<long long>(rings.front().size());
    // Point i of ring r gets the number r * around + i; the triangles below count on that.
    std::vector<vec3f> points;
    for (const auto& ring : rings)
        for (const vec3f& p : ring) points.push_back(frame.Out(vec3d(p)));
    std::vector<ml::triangle_ids> triangles;
    for (long long low = 0; low + around < static_cast<long long>(points.size()); low += around)
        for (long long i = 0; i < around; ++i) {
            const long long next = (i + 1) % around;
            triangles.push_back({low + i, low + next, low + around + next});
            triangles.push_back({low + i, low + around + next, low + around + i});
        }
    for (const bool above : {false, true}) {
        const auto& rim = above ? rings.back() : rings.front();
        // `next` is read before the lid's inner points are added, so it is the number of the first
        // of them.
        const long long first = above ? static_cast<long long>(around * (rings.size() - 1)) : 0, next = points.size();
        const Lid lid(
            rim, above ? std::function(top) : [&](const vec3d&) { return double{rings.front()[0].z}; });
        for (const vec3f& p : lid.inside) points.push_back(frame.Out(vec3d(p)));
        const auto id = [&](int i) { return i < around ? first + i : next + i - around; };
        // The lower lid has its triangles turned around, because it looks the other way.
        for (const auto& [a, b, c] : lid.triangles) triangles.push_back({id(a), id(above ? b : c), id(above ? c : b)});
    }
    xPolyDataPtr body = MakeMesh(points, triangles);
    xMeshLibrary::CleanMesh(body.get(), body.get(), false, false);
    return body;
}

/// How far a bar reaches beside a place of its middle line.
struct Side {
    vec3d from, way;
    double width;
    vec3d Edge() const { return from + way * width; }
};

/// Up to where the ridge falls off.
double FindRidge(xPolyData* gum, const abutments::Frame& frame, const Side& side) {
    constexpr double Step = 0.25, Fall = 1;
    std::vector<std::pair<double, double>> heights;
    for (double width = 0; width <= side.width; width += Step)
        if (const auto height = abutments::GumHeight(gum, frame, side.from + side.way * width, 8))
            heights.emplace_back(*height, width);
    if (heights.empty()) return side.width;
    const double crest = std::ranges::max(heights).first;
    double found = 0;
    // The outermost height near the crest counts, so a dip on the way there does not end the
    // ridge.
    for (const auto& [height, width] : heights)
        if (height > crest - Fall) found = width;
    // The samples rarely hit the full width. With a width of 2.1 the last one is at 2, and if the
    // ridge still holds there, the whole width is taken.
    return found + Step < side.width ? found : side.width;
}

/// The edge goes around them, and stays on the ridge, in a curve.
void KeepOffTeeth(xPolyData* scan, const abutments::Frame& frame, std::vector<Side>& sides) {
    constexpr double Over = 3, Bend = 2;  // mm above the gum, where a tooth is wide, and along the edge
    constexpr float Room = 0.5f;
    std::vector<double> lacks;
    for (const Side& one : sides) {
        const vec3d from(frame.Out(one.from + vec3d(0, 0, Over))), way = frame.x * one.way.x + frame.y * one.way.y;
        const double free = std::min(FindFreeWay(scan, from, way, one.width, Room), FindRidge(scan, frame, one));
        // At least half the width is kept: with a width of 4 and only 1 free, the edge goes back
        // by 2.
        lacks.push_back(one.width - std::max(one.width / 2, free));
    }
    // The values of all places whose edges lie that near, in space and not by number. A place
    // always finds itself, so the list is not empty.
    const auto near = [&](const std::vector<double>& values, std::size_t i, double within) {
        std::vector<double> found;
        for (std::size_t k = 0; k < sides.size(); ++k)
            if (distance(sides[i].Edge(), sides[k].Edge()) < within) found.push_back(values[k]);
        return found;
    };
    std::vector<double> most, even;
    // First the largest lack nearby, then the mean over half that distance. Each value in that
    // mean comes from a place that has seen the lack here, so smoothing never takes back less than
    // is needed.
    for (std::size_t i = 0; i < sides.size(); ++i) most.push_back(std::ranges::max(near(lacks, i, Bend)));
    for (std::size_t i = 0; i < sides.size(); ++i) {
        const std::vector<double> own = near(most, i, Bend / 2);
        even.push_back(std::reduce(own.begin(), own.end()) / static_cast<double>(own.size()));
    }
    // Only now, as `near` measures between the edges as they were.
    for (std::size_t i = 0; i < sides.size(); ++i) sides[i].width -= even[i];
}

}  // namespace

Result<std::vector<vec3f>> StartMargin(const std::vector<Support>& supports, const vec3f& axis, xPolyData* gum) {
    if (supports.empty() || !gum)
        return Fail(Failure::Kind::BadInput, "A telescopic bar needs implants and the scan of their jaw.");
    constexpr int Steps = 60, Around = 12;
    vec3f middle;
    for (const Support& one : supports) middle += one.place / static_cast<float>(supports.size());
    const abutments::Frame frame(middle, axis);
    std::vector<vec3d> known;  // with the width in place of the height
    for (const Support& one : supports) {
        const vec3d own = frame.In(one.place);
        known.emplace_back(own.x, own.y, one.radius);
    }
    // A single implant gives no direction, so the line needs a second place close by.
    if (known.size() == 1) known.push_back(known.front() + vec3d(0.2, 0, 0));  // a cap, all but round
    std::vector<vec3d> line = xMeshLibrary::SampleSpline(known, Steps, false, SplineCardinal, true);
    line.push_back(known.back());
    const auto aside = [&](std::size_t i) {
        // From the neighbour before to the one after, or from the point itself at the ends, and
        // then turned to the right.
        const vec3d way = line[std::min(i + 1, line.size() - 1)] - line[i ? i - 1 : 0];
        return normalized(vec3d(way.y, -way.x, 0));
    };
    const auto on = [&](const vec3d& place) {  // as high as the nearest implant's gum
        const auto away = [&](const Support& one) {
            const vec3d own = frame.In(one.place);
            return std::hypot(own.x - place.x, own.y - place.y);
        };
        return vec3d(place.x, place.y, frame.In(std::ranges::min_element(supports, {}, away)->place).z);
    };
    std::vector<Side> sides;
    // Out along the right side, around the end, back along the left side and around the start: one
    // closed loop, anticlockwise seen against the axis.
    for (const double side : {1., -1.}) {
        for (std::size_t k = 0; k < line.size(); ++k) {
            const std::size_t i = side > 0 ? k : line.size() - 1 - k;
            sides.push_back({on(line[i]), aside(i) * side, line[i].z});
        }
        const std::size_t end = side > 0 ? line.size() - 1 : 0;
        const vec3d out = aside(end) * side, beyond(-out.y, out.x, 0);
        // Steps of 15 degrees. 0 and 180 are left out, as the two sides already have these points.
        for (int i = 1; i < Around; ++i) {
            const double angle = std::numbers::pi * i / Around;
            sides.push_back({on(line[end]), out * std::cos(angle) + beyond * std::sin(angle), line[end].z});
        }
    }
    KeepOffTeeth(gum, frame, sides);
    std::vector<vec3f> margin;
    for (const Side& one : sides) {
        const vec3d edge = one.Edge();
        // Where no gum is found the margin just has no point, and its neighbours bridge the gap.
        // Fewer than three points are a failure.
        if (const auto height = abutments::GumHeight(gum, frame, edge, 8))
            margin.push_back(frame.Out({edge.x, edge.y, *height}));
    }
    if (margin.size() < 3) return Fail(Failure::Kind::NotFound, "The scan has no gum around the implants.");
    return margin;
}

vec3f FindTop(const TelescopicPlan& plan) {
    if (plan.margin.empty()) return {};
    vec3f middle;
    for (const vec3f& p : plan.margin) middle += p / static_cast<float>(plan.margin.size());
    // A plan without a normal gets a top square to the axis.
    const vec3f across = length(plan.topNormal) > 0 ? plan.topNormal : plan.axis;
    const float steep = std::max(0.1f, dot(across, plan.axis));
    float highest = 0;
    // How high over the middle a plane with the top's tilt must cross the axis to pass through
    // this point. The highest one leaves the whole margin below. Without a tilt, points up to 2
    // above the middle and a height of 5 put the top at 7.
    for (const vec3f& p : plan.margin) highest = std::max(highest, dot(p - middle, across) / steep);
    return middle + plan.axis * (highest + plan.params.Height);
}

namespace {

/// A bar as its parameters have it, in sections along its margin. Heights lie along the axis.
class Band {
public:
    /// Takes a smaller diameter where the top would fall into pieces.
    static Result<Band> Make(TelescopicPlan& plan, Job& job) {
        if (plan.margin.size() < 3) return Fail(Failure::Kind::BadInput, "The bar has no margin line.");
        Band band(plan);
        // A smaller diameter means a smaller fillet, and so a wall that starts nearer to the
        // margin. The change is made in the caller's plan, which then tells what was really built;
        // callers that must not change theirs pass a copy.
        for (;; plan.params.Diameter -= 0.1f) {
            if (plan.params.Diameter < 0)
                return Fail(Failure::Kind::NoResult, "The margin line is too narrow for a telescopic bar.");
            if (band.Fit(plan.params)) break;
            if (job.IsCancelled()) return Cancelled();
        }
        // Otherwise the wall would have to run downwards from the fillet to its upper end.
        for (std::size_t i = 0; i < band.margin.size(); ++i)
            if (band.Level(i, WallTop) < band.Level(i, Shoulder) + band.m_shape.fillet)
                return Fail(Failure::Kind::BadInput, "The top of the bar lies too close to its margin line.");
        return band;
    }

    // From below upwards, and used as indices. Level, Moves and KeepTaper take the number before
    // and after a curve as its neighbours, so the order must stay.
    enum Curve : std::size_t { Foot, Shoulder, WallTop, Top, Count };

    ml::frame frame;
    std::vector<vec3d> margin;  ///< close together, anticlockwise

    double TopAt(const vec3d& p) const {
        // A missing normal, or a nearly upright plane, gives a level top. Else the plane is solved
        // for its height: with a normal of (0.6, 0, 0.8) it lies 3 lower at 4 further along x.
        if (m_normal.z < 0.1) return m_highest + m_height;
        return m_top.z - ((p.x - m_top.x) * m_normal.x + (p.y - m_top.y) * m_normal.y) / m_normal.z;
    }
    /// Of a curve over that place of the margin.
    double Level(std::size_t i, std::size_t curve) const {
        const double top = TopAt(margin[i]);
        return std::array{margin[i].z, margin[i].z + m_collar, top - m_collar, top}[curve];
    }
    vec3d At(std::size_t i, std::size_t curve) const {
        const double height = Level(i, curve);
        // The foot and the shoulder stay right over the margin; only the two upper curves lie
        // inside.
        return At(i, {curve < WallTop ? 0 : m_shape.WallAt(height) + (curve == Top ? TopInset : 0), height});
    }
    vec3d At(std::size_t i, const point& step) const {
        const auto [x, y] = m_insets.At(i, step[0]);
        // A tilted top is higher or lower there than over the margin.
        const double height = TopAt(margin[i]), share = std::clamp((step[1] - height + m_collar) / m_collar, 0., 1.);
        return {x, y, step[1] + share * (TopAt({x, y, 0}) - height)};
    }
    Profile ProfileAt(std::size_t i, double roundness) const {
        return MakeProfile(m_shape, margin[i].z, m_collar, TopAt(margin[i]), roundness);
    }
    double Taper() const { return m_shape.taper; }
    std::size_t Nearest(const vec3f& place) const {
        const vec3d own = frame.In(place);
        const auto away = [&](const vec3d& p) { return std::hypot(p.x - own.x, p.y - own.y); };
        return static_cast<std::size_t>(std::ranges::min_element(margin, {}, away) - margin.begin());
    }

private:
    explicit Band(const TelescopicPlan& plan) : m_insets({}) {
        constexpr double Spacing = 0.25;
        vec3f middle;
        double whole = 0;
        for (std::size_t i = 0; i < plan.margin.size(); ++i) {
            middle += plan.margin[i] / static_cast<float>(plan.margin.size());
            whole += distance(plan.margin[i], plan.margin[(i + 1) % plan.margin.size()]);
        }
        frame = ml::frame::upright(vec3d(middle), vec3d(plan.axis));
        for (const vec3f& p :
             xMeshLibrary::SampleSpline(plan.margin, static_cast<int>(whole / Spacing) + 8, true, SplineCardinal, true))
            margin.push_back(frame.In(p));
        Outline outline;
        for (const vec3d& p : margin) outline.push_back({p.x, p.y});
        if (SignedArea(outline) < 0) {
            // Both lists are turned together, so that a number means the same place in each. The
            // direction also decides which way the triangles of the body face.
            std::ranges::reverse(margin);
            std::ranges::reverse(outline);
        }
        m_insets = Insets(outline);
        m_highest = std::ranges::max(margin, {}, &vec3d::z).z;
        m_height = plan.params.Height;
        m_collar = std::min<double>(Collar, m_height);
        const vec3d normal(plan.topNormal);
        // A direction, so it is only projected on the axes; `In` would take the frame's origin
        // into account as well.
        m_normal = {dot(normal, frame.x), dot(normal, frame.y), dot(normal, frame.z)};
        m_top = frame.In(plan.top);
    }
    bool Fit(const TTelescopicBarParams& params) {
        const double fillet = std::max(0.05, params.Diameter / 2.);
        // `Angle` lies between opposite walls, so each one leans by half of it: 4 degrees give a
        // taper of tan 2 = 0.035. The level is taken over the highest place of the margin.
        m_shape = {std::tan(params.Angle / 2 * std::numbers::pi / 180), fillet, m_highest + m_collar + fillet};
        double most = 0;
        // The innermost step of the profile. The 0.2 has to match `Flat` in MakeProfile, or the
        // top would ask for places beyond the last level.
        for (const vec3d& p : margin) most = std::max(most, m_shape.WallAt(TopAt(p)) + TopInset + 0.2);
        return m_insets.Reach(most);
    }

    Insets m_insets;
    Shape m_shape{};
    double m_highest = 0, m_height = 0, m_collar = 0;
    vec3d m_normal, m_top;
};

/// How far the user has moved the control curves, over each place of the margin.
class Moves {
public:
    Moves(const Band& band, const abutments::Rings& curves) : m_band(band) {
        // Without a full set of curves there are no moves, and At answers zero throughout.
        if (curves.size() != Band::Count) return;
        constexpr double Moved = 1e-3;
        std::map<std::size_t, Section> known;
        for (std::size_t j = 0; j < curves.front().size(); ++j) {
            const std::size_t place = band.Nearest(curves.front()[j]);
            // Makes an entry even when nothing was moved here. Such a control holds its place, so
            // a move beside it fades out before it.
            known[place];
            // Differences that small come from storing the curves as floats.
            for (std::size_t curve = Band::Shoulder; curve < Band::Count; ++curve)
                if (const vec3d way = band.frame.In(curves[curve][j]) - band.At(place, curve); length(way) > Moved)
                    known[place][curve] = way;
        }
        if (known.size() < 3) return;
        // The map has sorted the controls by their place, so neighbours in this list are
        // neighbours along the margin.
        const std::vector<std::pair<std::size_t, Section>> all(known.begin(), known.end());
        m_sections.resize(band.margin.size());
        for (std::size_t j = 0; j < all.size(); ++j) {
            const auto& [from, a] = all[j];
            const auto& [to, b] = all[(j + 1) % all.size()];
            const Section &before = all[(j + all.size() - 1) % all.size()].second,
                          &after = all[(j + 2) % all.size()].second;
            // Counted across the list's end where needed: of 400 places, from 390 to 10 it is 20
            // steps.
            const std::size_t steps = (to + m_sections.size() - from) % m_sections.size();
            for (std::size_t i = 0; i < steps; ++i) {
                const double t = static_cast<double>(i) / static_cast<double>(steps);
                for (std::size_t curve = Band::Shoulder; curve < Band::Count; ++curve)
                    m_sections[(from + i) % m_sections.size()][curve] =
                        Between(before[curve], a[curve], b[curve], after[curve], t);
            }
        }
    }

    /// Of what lies over that place of the margin, at that height of the unmoved bar.
    vec3d At(std::size_t i, double height) const {
        if (m_sections.empty()) return {};
        for (std::size_t curve = Band::Shoulder; curve < Band::Count; ++curve) {
            const double low = m_band.Level(i, curve - 1), high = m_band.Level(i, curve);
            // Looks for the first curve above that height and mixes its move with that of the
            // curve below. Below the margin the share is clamped to 0, which gives the foot's
            // move, and that is zero.
            if (height >= high) continue;
            const double part = std::clamp((height - low) / std::max(1e-6, high - low), 0., 1.);
            return m_sections[i][curve - 1] * (1 - part) + m_sections[i][curve] * part;
        }
        return m_sections[i][Band::Top];
    }

private:
    using Section = std::array<vec3d, Band::Count>;  ///< the margin itself stays

    static vec3d Between(const vec3d& before, const vec3d& a, const vec3d& b, const vec3d& after, double t) {
        // A cubic that passes through both controls; its slope at each is half the difference of
        // that control's neighbours, so the moves go on without a kink.
        const vec3d out = (b - before) / 2., in = (after - a) / 2.;
        const double t2 = t * t, t3 = t2 * t;
        return a * (2 * t3 - 3 * t2 + 1) + out * (t3 - 2 * t2 + t) + b * (3 * t2 - 2 * t3) + in * (t3 - t2);
    }

    // Not a copy: the Band must outlive this.
    const Band& m_band;
    std::vector<Section> m_sections;
};

}  // namespace

static std::vector<std::size_t> PlaceControls(const std::vector<vec3d>& margin) {
    constexpr double Straight = 6.5, Middle = 3, Bent = 0.7;  // mm apart
    constexpr std::size_t Fewest = 8, Beside = 6;
    const std::size_t count = margin.size();
    const auto at = [&](std::size_t i) { return vec3d(margin[i % count].x, margin[i % count].y, 0); };
    std::vector<double> bends;
    for (std::size_t i = 0; i < count; ++i)
        bends.push_back(std::acos(
            std::clamp(dot(normalized(at(i) - at(i + count - Beside)), normalized(at(i + Beside) - at(i))), -1., 1.)));
    const auto [least, most] = std::ranges::minmax(bends);
    std::vector<std::size_t> places{0};
    double way = 0, wanted = 0;
    for (std::size_t i = 0; i < count; ++i) {
        if (i == places.back()) {
            const double bend = (bends[i] - least) / std::max(1e-6, most - least);
            // Bends are judged against the least and the most of this margin. The distance goes
            // from 6.5 for the least over 3 halfway to 0.7 for the most; a quarter of the way
            // gives 4.75.
            wanted = bend < 0.5 ? Straight + (Middle - Straight) * 2 * bend : Middle + (Bent - Middle) * (2 * bend - 1);
            way = 0;
        }
        way += distance(margin[i], margin[(i + 1) % count]);
        if (way >= wanted && i + 1 < count) places.push_back(i + 1);
    }
    if (places.size() > 1 && way < Bent) places.pop_back();  // too near to the first one
    if (places.size() >= Fewest) return places;
    places.clear();
    // Too few controls would leave the curves without shape, so eight are spread evenly by number
    // instead.
    for (std::size_t j = 0; j < Fewest; ++j) places.push_back(j * count / Fewest);
    return places;
}

Result<abutments::Rings> StartCurves(const TelescopicPlan& plan) {
    TelescopicPlan own = plan;
    const auto band = Band::Make(own, Job::Silent());
    if (!band) return tl::unexpected(band.error());
    abutments::Rings curves(Band::Count);
    // All curves get their points over the same places, so point j of each belongs to one section.
    // Moves, KeepTaper and MoveMargin rely on that.
    for (const std::size_t place : PlaceControls(band->margin))
        for (std::size_t curve = 0; curve < Band::Count; ++curve)
            curves[curve].push_back(band->frame.Out(band->At(place, curve)));
    return curves;
}

void MoveMargin(TelescopicPlan& plan, std::vector<vec3f> margin) {
    // Taken before anything changes, since the user's moves can only be measured against the old
    // bar.
    TelescopicPlan before = plan;
    plan.margin = std::move(margin);
    plan.top = FindTop(plan);
    // The curves are emptied at once: if either bar cannot be made, the plan is left without them
    // and not with ones for the old margin.
    const abutments::Rings shaped = std::exchange(plan.curves, {});
    if (shaped.size() != Band::Count) return;
    TelescopicPlan own = plan;
    const auto from = Band::Make(before, Job::Silent()), to = Band::Make(own, Job::Silent());
    if (!from || !to) return;
    plan.curves.resize(Band::Count);
    for (std::size_t j = 0; j < shaped.front().size(); ++j) {
        // Both places are sought from the same old point, so a control stays about where it was
        // along the line.
        const std::size_t last = from->Nearest(shaped.front()[j]), next = to->Nearest(shaped.front()[j]);
        for (std::size_t curve = 0; curve < Band::Count; ++curve) {
            // The foot takes no move along and so lands on the new margin. The others keep their
            // distance from the unmoved bar.
            const vec3d move = curve == Band::Foot ? vec3d() : from->frame.In(shaped[curve][j]) - from->At(last, curve);
            plan.curves[curve].push_back(to->frame.Out(to->At(next, curve) + move));
        }
    }
}

xPolyDataPtr TakeWall(const TelescopicPlan& plan, xPolyData& bar) {
    constexpr double Near = 3, Slack = 0.02;
    TelescopicPlan own = plan;
    const auto band = Band::Make(own, Job::Silent());
    if (!band) return nullptr;
    const Moves moves(*band, plan.curves);
    std::vector<double> shoulder;  // heights over the margin
    ml::box3d box;
    for (std::size_t i = 0; i < band->margin.size(); ++i) {
        const double level = band->Level(i, Band::Shoulder);
        // The shoulder as the user has moved it. The slack leaves out points that lie on the
        // shoulder itself.
        shoulder.push_back(level + moves.At(i, level).z + Slack);
        box.add(band->margin[i]);
    }
    const auto points = bar.Points();
    std::vector<char> above;
    for (const vec3f& p : points) {
        const vec3d place = band->frame.In(p);
        const bool isIn = place.x > box.min.x - Near && place.x < box.max.x + Near && place.y > box.min.y - Near &&
                          place.y < box.max.y + Near;
        // The box is asked first, which also saves the search along the margin for points far
        // away.
        above.push_back(isIn && place.z > shoulder[band->Nearest(p)]);
    }
    std::vector<ml::triangle_ids> wall;
    // A triangle that reaches below the shoulder is left out whole, so the wall's lower border
    // follows the mesh.
    for (const auto& [a, b, c] : bar.Triangles())
        if (above[a] && above[b] && above[c]) wall.push_back({a, b, c});
    return wall.empty() ? nullptr : MakeMesh({points.begin(), points.end()}, wall);
}

void KeepTaper(const TelescopicPlan& plan, abutments::Rings& curves, std::size_t moved) {
    TelescopicPlan own = plan;
    const auto band = Band::Make(own, Job::Silent());
    // The foot belongs to the margin and cannot be the moved curve.
    if (!band || curves.size() != Band::Count || moved < Band::Shoulder || moved > Band::Top) return;
    for (std::size_t j = 0; j < curves.front().size(); ++j) {
        const std::size_t place = band->Nearest(curves.front()[j]);
        const vec3d foot = band->margin[place], inner = band->At(place, Band::Top);
        // Inwards at this place, level, as the unmoved bar has it. All depths below are measured
        // along it from the margin.
        const vec3d in = normalized(vec3d(inner.x - foot.x, inner.y - foot.y, 0));
        std::array<vec3d, Band::Count> section;
        std::array<double, Band::Count> depth{}, change{};
        for (std::size_t curve = 0; curve < Band::Count; ++curve) {
            section[curve] = band->frame.In(curves[curve][j]);
            depth[curve] = dot(section[curve] - foot, in);
        }
        section[moved].z = std::max(section[moved].z, foot.z);
        const auto least = [&](std::size_t low) {  // how much further inside the next curve lies
            const bool isWall = low == Band::Shoulder;
            return isWall ? band->Taper() * std::max(0., section[low + 1].z - section[low].z) : 0.;
        };
        // Upwards from the moved curve the others are only ever raised or pushed inwards. With a
        // taper of 0.1 and a wall 5 high, a shoulder at depth 0.4 asks for 0.9 at the wall's top;
        // from 0.6 it goes in by 0.3.
        for (std::size_t curve = moved + 1; curve < Band::Count; ++curve) {
            section[curve].z = std::max(section[curve].z, section[curve - 1].z);
            change[curve] = std::max(0., depth[curve - 1] + least(curve - 1) - depth[curve]);
            depth[curve] += change[curve];
        }
        // Downwards they are only lowered or pushed outwards, from the curve just below the moved
        // one to the shoulder. Each step uses the depth that the one before has corrected.
        for (std::size_t curve = moved; curve-- > Band::Shoulder;) {
            section[curve].z = std::clamp(section[curve].z, foot.z, section[curve + 1].z);
            change[curve] = std::min(0., depth[curve + 1] - least(curve) - depth[curve]);
            depth[curve] += change[curve];
        }
        for (std::size_t curve = Band::Shoulder; curve < Band::Count; ++curve)
            curves[curve][j] = band->frame.Out(section[curve] + in * change[curve]);
    }
}

Result<xPolyDataPtr> MakeTelescopicBar(TelescopicPlan& plan, xPolyData* gum, Job& job) {
    const auto band = Band::Make(plan, job);
    if (!band) return tl::unexpected(band.error());
    const Moves moves(*band, plan.curves);
    const std::size_t around = band->margin.size();
    std::vector<std::vector<vec3f>> rings;
    for (std::size_t i = 0; i < around; ++i) {
        const Profile profile = band->ProfileAt(i, plan.params.Roundness);
        // Each profile has the same number of steps, 19, because rounding always puts in as many
        // points. So this sets the size once, and step k of all sections forms one ring.
        rings.resize(profile.steps.size(), std::vector<vec3f>(around));
        for (std::size_t k = 0; k < rings.size(); ++k)
            rings[k][i] = vec3f(band->At(i, profile.steps[k]) + moves.At(i, profile.steps[k][1]));
    }
    // Only the top ring is closed by a lid that follows the bar's shape, and the lid needs a rim
    // that does not cross itself.
    if (!Untangle(rings.back()))
        return Fail(Failure::Kind::NoResult, "The bar has no room there. Move its curves apart, or its margin line.");
    std::vector<vec3d> raised;  // places of the top's edge, and how much higher they lie than the plane
    for (const vec3f& edge : rings.back()) raised.emplace_back(edge.x, edge.y, edge.z - band->TopAt(vec3d(edge)));
    const auto top = [&](const vec3d& p) {
        double sum = 0, weights = 0;
        for (const vec3d& edge : raised) {
            // Near edges count most, by the inverse square of their distance, so the lid meets the
            // moved edge without a step. Edges raised by 0 and 1 at distances of 1 and 2 give 0.2.
            // The small number avoids a division by zero on the edge itself.
            const double weight = 1 / (1e-6 + std::pow(edge.x - p.x, 2) + std::pow(edge.y - p.y, 2));
            sum += weight * edge.z;
            weights += weight;
        }
        return band->TopAt(p) + sum / weights;
    };
    xPolyDataPtr body = Close(rings, band->frame, top);
    if (!xMeshLibrary::IsMeshClosed(body.get()))
        return Fail(Failure::Kind::NoResult, "The margin line crosses itself.");
    // Without a scan the body stays as it is, with its foot still below the margin.
    if (!gum) return body;
    // Curves that were moved can make the walls overlap, so this comes before the body is fitted
    // to the gum.
    if (Status sound = UniteOverlaps(body.get(), job); !sound) return tl::unexpected(sound.error());
    return bridges::RestOnGum(body.get(), gum, plan.axis, 0, job);
}

}  // namespace bars
