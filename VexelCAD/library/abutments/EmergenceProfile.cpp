/*
 * Finds or takes over the margin of an abutment, spans the profile surface from the platform up to
 * it, and opens the scan of the gum along it. The work is done in the seat's frame, with the
 * platform at z = 0 and the axis as z, and results go back through Frame::Out. FindMargin or
 * TakeMargin gives the control points, StartProfile adds a ring halfway, and SampleProfile and
 * Connect turn these controls into dense rings. OpenGum cuts the scan along the sampled margin,
 * and LeadToMargin then closes the step between that opening's edge and the margin.
 */
#include "VexelCAD/library/abutments/EmergenceProfile.h"

#include <algorithm>
#include <numbers>
#include <optional>

#include "VexelCAD/library/cut/deliver.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/ml/between.h"
#include "VexelCAD/library/ml/median.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/polygon.h"
#include "VexelCAD/library/ml/rtree.h"

using ml::vec3d;
using ml::vec3f;

namespace abutments {

namespace {

constexpr auto NoScan = "There is no scan of the jaw any more.";
constexpr int ControlPoints = 10;
constexpr int Steps = 12;                   ///< of the surface between two controls
constexpr double Least = 0.2, Wider = 0.3;  ///< of a margin above the platform, and than it

vec3d At(double angle, double radius) {
    return {radius * std::cos(angle), radius * std::sin(angle), 0};
}

/// Values at even angles around the implant without all that changes too fast for a round curve.
std::vector<double> Rounded(const std::vector<double>& values) {
    // This is a Fourier series cut off after the third wave. Wave 0 is the mean and has the share
    // 1/n, the others 2/n: sixty values of 5 sum to 300, which gives 5 back, while the other waves
    // sum to 0.
    constexpr int Waves = 3;
    const double step = 2 * std::numbers::pi / static_cast<double>(values.size());
    std::vector<double> round(values.size());
    for (int wave = 0; wave <= Waves; ++wave) {
        double x = 0, y = 0;
        for (std::size_t i = 0; i < values.size(); ++i)
            x += values[i] * std::cos(wave * step * i), y += values[i] * std::sin(wave * step * i);
        const double share = (wave == 0 ? 1. : 2.) / static_cast<double>(values.size());
        for (std::size_t i = 0; i < values.size(); ++i)
            round[i] += share * (x * std::cos(wave * step * i) + y * std::sin(wave * step * i));
    }
    return round;
}

/// As near to the values as a round curve comes that is nowhere above `most`, nor below `least`.
std::vector<double> RoundedWithin(std::vector<double> wanted, double least, const std::vector<double>& most) {
    constexpr int Rounds = 60;
    std::vector<double> round;
    for (int k = 0; k < Rounds; ++k) {
        round = Rounded(wanted);
        // What the round curve has beyond a limit is taken off the wanted values, so the next pass
        // comes closer: at 2.3 under a limit of 2 the value drops by 0.3. The result nears the
        // limits without being cut off there, which is why FindMargin clamps once more. The inner
        // max keeps the range valid where `most` is below `least`.
        for (std::size_t i = 0; i < most.size(); ++i)
            wanted[i] += std::clamp(round[i], least, std::max(least, most[i])) - round[i];
    }
    return round;
}

/// The point before an end of a curve that decides how the curve starts there.
vec3d Before(const vec3d& end, const vec3d& next, const vec3d& axis, double shape) {
    // The step to the next point is split into its part along the axis, which is mirrored, and its
    // level part, which is scaled by the shape. From (0, 0, 0) to (1, 0, 2), shape 0 gives (0, 0,
    // -2), shape 1 gives (1, 0, -2), and -1 gives the plain mirror image (-1, 0, -2).
    const vec3d way = next - end, along = axis * dot(way, axis);
    return end - along + (way - along) * shape;
}

}  // namespace

std::optional<double> GumHeight(xPolyData* scan, const Frame& frame, const vec3d& place, double below) {
    constexpr double Above = 15;
    const vec3f from = frame.Out({place.x, place.y, Above}), to = frame.Out({place.x, place.y, -below});
    const auto points = scan->Points();
    const auto triangles = scan->Triangles();
    std::optional<double> height;
    // The direction is the whole way from 15 above to `below` under the platform, so 0 to 1 covers
    // just that piece.
    for (const ml::rtree::ray_hit& hit : scan->polygon_tree()->hits({vec3d(from), vec3d(to) - vec3d(from)}, 0, 1)) {
        const auto& [a, b, c] = triangles[hit.id];
        const vec3d normal = cross(vec3d(points[b] - points[a]), vec3d(points[c] - points[a]));
        // Only triangles that face up count, which relies on the scan's winding. A later hit
        // replaces an earlier one, so the last in the list decides; without one the result is
        // empty.
        if (dot(normal, vec3d(from) - vec3d(to)) > 0) height = frame.In(vec3f(hit.point)).z;
    }
    return height;
}

std::optional<vec3d> FindPassing(std::span<const vec3d> curve, const vec3d& way) {
    const auto aside = [&](const vec3d& p) { return way.x * p.y - way.y * p.x; };
    double farthest = 0, height = 0;
    for (std::size_t i = 0; i < curve.size(); ++i) {
        const vec3d &a = curve[i], &b = curve[(i + 1) % curve.size()];
        // A point right on the line counts as not negative, so a curve through a corner is met
        // once, and the divisor below can't be 0.
        if ((aside(a) < 0) == (aside(b) < 0)) continue;
        // The crossing is interpolated, height included: with -1 and 3 beside the line it lies a
        // quarter of the way from a to b. Crossings behind the middle have a negative reach and
        // drop out.
        const vec3d p = a + (b - a) * (aside(a) / (aside(a) - aside(b)));
        if (const double reach = p.x * way.x + p.y * way.y; reach > farthest) farthest = reach, height = p.z;
    }
    if (farthest == 0) return {};
    return vec3d(way.x * farthest, way.y * farthest, height);
}

Result<Ring> FindMargin(xPolyData* scan, const Seat& seat, float radius, float depth) {
    if (!scan) return Fail(Failure::Kind::NotFound, NoScan);
    constexpr double Neighbour = 1;   // what rises more than this above the gum isn't gum
    constexpr double Narrowing = .2;  // steps in which it is avoided
    constexpr int Around = 6 * ControlPoints;
    const Frame frame(seat.platform, seat.axis);
    const auto angle = [](int i) { return 2 * std::numbers::pi * i / Around; };
    const auto height = [&](int i, double r) { return GumHeight(scan, frame, At(angle(i), r)); };
    std::vector<double> known;
    for (int i = 0; i < Around; ++i)
        if (const auto h = height(i, radius)) known.push_back(*h);
    // At least 30 of the 60 directions have to meet gum, so that the median isn't left to a few
    // strays.
    if (known.size() < Around / 2) return Fail(Failure::Kind::NoResult, "The scan has no gum around the implant.");
    const double gum = ml::median(known);

    // Where the ridge falls off, a wide margin would stand out of the gum; where gum is thin, it lies less deep. A wide
    // one has to be high, or else it would end in a wafer.
    constexpr double Hidden = 0.2, Slack = 0.25, Rise = 0.4;
    const double least = seat.radius + Wider;
    std::vector<double> radii(Around, radius), heights(Around), depths(Around, depth);
    for (int i = 0; i < Around; ++i) {
        // Depth shrinks where gum is thin at the narrowest allowed radius: gum 1.05 high leaves
        // 1.05 - 0.2 - 0.25 = 0.6 of a wanted depth of 1. The lower limit is at most `depth`, as
        // std::clamp needs its limits in order.
        if (const auto near = height(i, least))
            depths[i] = std::clamp(*near - Least - Slack, std::min<double>(Hidden, depth), depths[i]);
        const auto isGum = [&](const std::optional<double>& h) {
            // A hole in the scan is no reason to narrow. Otherwise the margin must end up high
            // enough for its width: 1.5 beyond the platform needs a height of at least 0.4 * 1.5 =
            // 0.6.
            return !h || (*h <= gum + Neighbour && *h - depths[i] >= std::max(Least, Rise * (radii[i] - seat.radius)));
        };
        while (radii[i] > least && !isGum(height(i, radii[i]))) radii[i] = std::max(least, radii[i] - Narrowing);
    }
    // The radii are both the aim and the upper limit, so rounding doesn't push the margin back
    // into a neighbour that was just avoided.
    radii = RoundedWithin(radii, least, radii);
    std::vector<double> highest(Around);
    for (int i = 0; i < Around; ++i) {
        // The radii have changed since, so the gum is looked up again. Holes get the median, and
        // neighbours are capped.
        const double h = std::min(height(i, radii[i]).value_or(gum), gum + Neighbour);
        heights[i] = h - depths[i];
        highest[i] = h - std::min<double>(Hidden, depth);
    }
    heights = RoundedWithin(heights, Least, highest);
    Ring margin;
    for (int point = 0; point < ControlPoints; ++point) {
        // Every sixth of the 60 directions becomes a control point.
        const int i = Around / ControlPoints * point;
        vec3d place = At(angle(i), std::max(least, radii[i]));
        place.z = std::max(Least, heights[i]);
        margin.push_back(frame.Out(place));
    }
    return margin;
}

Result<Ring> TakeMargin(std::span<const vec3f> line, const Seat& seat) {
    constexpr int Points = 16;  // gum rises and falls between its teeth
    const Frame frame(seat.platform, seat.axis);
    std::vector<vec3d> curve;
    for (const vec3f& p : line) curve.push_back(frame.In(p));
    Ring margin;
    for (int point = 0; point < Points; ++point) {
        const vec3d way = At(2 * std::numbers::pi * point / Points, 1);
        const auto passing = FindPassing(curve, way);
        if (!passing) return Fail(Failure::Kind::BadInput, "The margin has to run around the implant.");
        // The traced line is sampled at even angles, where its outermost crossing counts, and is
        // kept 0.3 wider than the platform and 0.2 above it.
        vec3d place = way * std::max<double>(std::hypot(passing->x, passing->y), seat.radius + Wider);
        place.z = std::max(Least, passing->z);
        margin.push_back(frame.Out(place));
    }
    return margin;
}

double FindBareMargin(xPolyData* scan, const Seat& seat, const Ring& margin) {
    const Frame frame(seat.platform, seat.axis);
    double most = 0;
    for (const vec3f& p : Sample(margin)) {
        const vec3d place = frame.In(p);
        // Places without gum are skipped, and starting from 0 hides those where the margin lies
        // under it.
        if (const auto gum = GumHeight(scan, frame, place)) most = std::max(most, place.z - *gum);
    }
    return most;
}

Profile StartProfile(const Seat& seat, const Ring& margin) {
    const Frame frame(seat.platform, seat.axis);
    Ring between;
    for (const vec3f& p : margin) {
        const vec3d top = frame.In(p);
        // The ring between has the mean radius and half the height: a margin at radius 4 and
        // height 2 over a platform of radius 2 gives radius 3 and height 1. No margin point may
        // lie on the axis, as r divides.
        const double r = std::hypot(top.x, top.y), middle = (r + seat.radius) / 2;
        between.push_back(frame.Out({top.x * middle / r, top.y * middle / r, top.z * 0.5}));
    }
    return {{between, margin}, {}};
}

Rings SampleProfile(const Seat& seat, const Profile& profile) {
    // The empty first ring is the platform's. It is filled last, from the directions of the
    // sampled margin, so that each column keeps its angle from bottom to top.
    Rings controls{{}};
    for (const Ring& ring : profile.controls) controls.push_back(Sample(ring));
    const Frame frame(seat.platform, seat.axis);
    for (const vec3f& p : controls.back()) {
        vec3d out = frame.In(p);
        out.z = 0;
        controls.front().push_back(frame.Out(normalized(out) * seat.radius));
    }
    return Connect(controls, seat.axis, profile.shape);
}

Rings Connect(const Rings& controls, const vec3f& up, const TEmergencyProfileParams& shape) {
    // At least two rings are needed, each with as many points as the first, since a column takes
    // the same index from each.
    const std::size_t spans = controls.size() - 1, columns = controls.front().size();
    Rings rings(spans * Steps + 1, Ring(columns));
    const vec3d axis(up);
    for (std::size_t column = 0; column < columns; ++column) {
        std::vector<vec3d> curve{{}};
        for (const Ring& ring : controls) curve.emplace_back(ring[column]);
        // Each span needs a neighbour on both sides, so the curve gets an extra point at either
        // end; the empty one in front only held the place.
        curve[0] = Before(curve[1], curve[2], axis, shape.BottomShape);
        curve.push_back(Before(curve[spans + 1], curve[spans], axis, shape.TopShape));
        for (std::size_t row = 0; row < rings.size(); ++row) {
            // The last row belongs to the last span: with three controls there are 25 rows, and
            // row 24 gets span 1 with t = 12 / 12 = 1, not a span 2 that doesn't exist.
            const std::size_t span = std::min(row / Steps, spans - 1);
            const double t = static_cast<double>(row - span * Steps) / Steps;
            rings[row][column] = vec3f(ml::between(curve[span], curve[span + 1], curve[span + 2], curve[span + 3], t));
        }
    }
    return rings;
}

Result<xPolyDataPtr> OpenGum(xPolyData* scan, const Seat& seat, const Ring& margin) {
    if (!scan) return Fail(Failure::Kind::NotFound, NoScan);
    const Frame frame(seat.platform, seat.axis);
    std::vector<vec3d> outline;
    for (const vec3f& p : Sample(margin)) outline.push_back(frame.In(p));
    constexpr double Around = 15;
    const auto points = scan->Points();
    std::vector<float> distances(points.size());
    ml::alg::parallel_for(static_cast<long>(points.size()), [&](long i) {
        const vec3d p = frame.In(points[i]);
        // What lies far aside or more than 1 below the platform gets a positive distance, so the
        // cut leaves it even under the margin's outline.
        const bool isNear = p.z > -1 && std::hypot(p.x, p.y) < Around;
        // Inside the outline the distance is negative, and the cut keeps what is above 0. Each
        // pass writes its own entry only, so the threads need no lock.
        distances[i] = static_cast<float>(isNear ? -ml::geom::room_inside(outline, p) : Around);
    });
    xPolyDataPtr open = MakePolyData();
    if (Status cut =
            ml::cut::cut<float>(scan, distances, 0, ml::csg::classification::above, open.get(), nullptr, false);
        !cut)
        return tl::unexpected(cut.error());
    if (!open->HasPointsPolys()) return Fail(Failure::Kind::NoResult, "Nothing is left of the scan.");
    return open;
}

xPolyDataPtr LeadToMargin(xPolyData* open, const Seat& seat, const Ring& margin) {
    constexpr double Edge = 0.05, Apart = 0.02;  // mm beside the margin, and above it
    const Frame frame(seat.platform, seat.axis);
    std::vector<vec3d> outline;
    for (const vec3f& p : Sample(margin)) outline.push_back(frame.In(p));
    const auto footOf = [&](const vec3f& p) -> std::optional<vec3f> {
        const vec3d own = frame.In(p);
        // Only the edge that was cut along the margin is led down; other borders of the scan lie
        // farther from it and stay as they are.
        if (std::abs(ml::geom::room_inside(outline, own)) > Edge) return {};
        const auto foot = FindPassing(outline, normalized(vec3d(own.x, own.y, 0)));
        if (!foot) return {};
        // A point that is hardly above the margin, or below it, is its own foot, so no wall grows
        // there.
        return own.z - foot->z > Apart ? frame.Out(*foot) : p;
    };
    std::vector<xPolyDataPtr> loops;
    xMeshLibrary::BoundaryEdges(open, loops);
    std::vector<vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    const auto add = [&](const vec3f& a, const vec3f& b, const vec3f& c) {
        // Where a foot is the point itself, corners coincide. With one such end a single triangle
        // is left of the two, with both none.
        if (a == b || b == c || a == c) return;
        const auto first = static_cast<long long>(points.size());
        points.insert(points.end(), {a, b, c});
        triangles.push_back({first, first + 1, first + 2});
    };
    for (const xPolyDataPtr& loop : loops) {
        const auto line = loop->Lines()[0];
        for (std::size_t i = 0; i + 1 < line.size(); ++i) {
            const vec3f &a = loop->Points()[line[i]], &b = loop->Points()[line[i + 1]];
            const auto footA = footOf(a), footB = footOf(b);
            if (!footA || !footB) continue;
            // The edge is taken against the loop's direction in both triangles; swapping a and b
            // would turn the wall's faces over.
            add(b, a, *footA);
            add(b, *footA, *footB);
        }
    }
    xPolyDataPtr led = MakePolyData();
    const xPolyDataPtr wall = MakeMesh(points, triangles);
    xMeshLibrary::MergePolys({open, wall.get()}, led.get(), false, true);
    return led;
}

}  // namespace abutments
