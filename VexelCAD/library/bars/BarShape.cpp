/*
 * Sweeps cross-sections along a line in space to a closed mesh. MakeFreeLine lays a spline through
 * the places and MakeLine spaces it evenly and notes which point belongs to which place, its
 * knots. MakeBar then gives each point a direction and a top, blends the sections of the knots on
 * both sides and joins the rings by index. This needs one section for each knot, and rings of
 * equal size whose points correspond, as MakeRing makes them.
 */
#include "VexelCAD/library/bars/BarShape.h"

#include <vtkDoubleArray.h>

#include <cmath>
#include <numbers>

#include "VexelCAD/library/curves/splines/SampleSpline.h"
#include "VexelCAD/library/curves/splines/xParametricSpline.h"
#include "VexelCAD/library/mesh/MakeMesh.h"

using ml::vec3d;
using ml::vec3f;

namespace bars {

namespace {

constexpr float step = 0.5f;  // mm between the points of a line

/// Evenly spaced; the end of an open line stays.
std::vector<vec3f> Spaced(std::vector<vec3f> from, bool closed) {
    std::vector<vec3f> points;
    if (closed && !from.empty()) from.push_back(from.front());
    float rest = 0;
    for (std::size_t i = 1; i < from.size(); ++i) {
        const float length = distance(from[i], from[i - 1]);
        // `rest` carries what is left of a step into the next piece. After a piece of 0.7 with
        // points at 0 and 0.5, the next point lies 0.3 into the following one.
        for (; rest < length; rest += step) points.push_back(from[i - 1] + (from[i] - from[i - 1]) * (rest / length));
        rest -= length;
    }
    if (!closed && !from.empty()) points.push_back(from.back());
    return points;
}

vec3f Across(const vec3f& direction, const vec3f& along) {
    return normalized(direction - along * dot(direction, along));
}

vec3f Turned(const vec3f& direction, const vec3f& around, float angle) {
    // This short form of a rotation holds only for a direction at right angles to a unit axis, as
    // Across returns it.
    return direction * std::cos(angle) + cross(around, direction) * std::sin(angle);
}

std::vector<vec3f> GetDirections(const Line& line) {
    const int count = static_cast<int>(line.points.size());
    std::vector<vec3f> along;
    for (int i = 0; i < count; ++i) {
        // Taking both neighbours evens out the direction at a bend. A closed line wraps round, and
        // the ends of an open one have a single neighbour.
        const int before = i > 0 ? i - 1 : line.closed ? count - 1 : 0;
        const int after = i + 1 < count ? i + 1 : line.closed ? 0 : i;
        along.push_back(normalized(line.points[after] - line.points[before]));
    }
    return along;
}

/// Carries the top of the first cross-section along the line without turning it.
std::vector<vec3f> CarryUp(const std::vector<vec3f>& along, bool closed) {
    // A line that begins nearly upright would leave almost nothing of z after Across, so y serves
    // there. `along` must not be empty.
    std::vector<vec3f> up{Across(std::abs(along[0].z) < 0.95f ? vec3f(0, 0, 1) : vec3f(0, 1, 0), along[0])};
    for (std::size_t i = 1; i < along.size(); ++i) up.push_back(Across(up.back(), along[i]));
    if (!closed) return up;
    // A closed line comes back with a turn, which all of it shares.
    const vec3f back = Across(up.back(), along[0]);
    const float turn = std::atan2(dot(cross(back, up[0]), along[0]), dot(back, up[0]));
    // Each point takes its part of the turn: with 100 points and 90 degrees, point 50 turns by 45.
    // The step from the last back to the first is then no larger than the others.
    for (std::size_t i = 0; i < up.size(); ++i)
        up[i] = Turned(up[i], along[i], turn * static_cast<float>(i) / static_cast<float>(up.size()));
    return up;
}

/// Where the line runs the way that the top looks, the section before tells it.
void StandAcross(const std::vector<vec3f>& along, std::vector<vec3f>& up) {
    constexpr float Least = 0.05f;
    // For unit vectors the length of the cross product is the sine of the angle, so 0.05 is about
    // 3 degrees.
    const auto stands = [&](std::size_t i) { return length(cross(up[i], along[i])) > Least; };
    std::size_t known = 0;
    while (known < up.size() && !stands(known)) ++known;
    if (known == up.size()) return (void)(up = CarryUp(along, false));
    up[known] = Across(up[known], along[known]);
    // From the first usable top the others are filled backwards, then forwards, so each one that
    // is missing finds a finished neighbour.
    for (std::size_t i = known; i > 0; --i) up[i - 1] = Across(up[i], along[i - 1]);
    for (std::size_t i = known + 1; i < up.size(); ++i) up[i] = Across(stands(i) ? up[i] : up[i - 1], along[i]);
}

std::vector<vec3f> GetTops(const Line& line, const std::vector<vec3f>& along) {
    // Given tops need one entry for each point of the line, as they are read by its index.
    if (line.up.empty()) return CarryUp(along, line.closed);
    std::vector<vec3f> up = line.up;
    StandAcross(along, up);
    return up;
}

/// Where the line bends, a cross-section stands between both pieces and reaches as far out as they meet.
vec3f Mitred(const Line& line, int place, const vec3f& offset) {
    const int count = static_cast<int>(line.points.size());
    if (!line.closed && (place == 0 || place == count - 1)) return offset;
    const vec3f &here = line.points[place], from = normalized(here - line.points[(place + count - 1) % count]),
                to = normalized(line.points[(place + 1) % count] - here);
    const vec3f bend = to - from;
    constexpr float Straight = 1e-4f, Longest = 2;
    // Without a bend there is no inward direction to normalize.
    if (length(bend) < Straight) return offset;
    const float half = std::sqrt(std::max(0.f, (1 + dot(from, to)) / 2));  // the cosine of half the angle
    const vec3f inwards = normalized(bend);
    // Only the part of the offset in the plane of the bend grows. At a right angle `half` is 0.707
    // and the factor 1.41; from 120 degrees on it stays at 2, so sharp bends don't grow spikes.
    return offset + inwards * (dot(offset, inwards) * (std::min(Longest, 1 / std::max(half, 0.1f)) - 1));
}

}  // namespace

Outline Resampled(const Outline& outline, int count) {
    if (outline.empty()) return {};
    std::vector<double> reached{0};
    for (std::size_t i = 0; i < outline.size(); ++i) {
        const auto &a = outline[i], &b = outline[(i + 1) % outline.size()];
        reached.push_back(reached.back() + std::hypot(b[0] - a[0], b[1] - a[1]));
    }
    Outline even;
    std::size_t piece = 0;
    for (int i = 0; i < count; ++i) {
        // The first point stays first, and the spacing is the whole way round divided by `count`:
        // a square of side 1 with 8 points gets its corners and the middles of its sides.
        const double at = reached.back() * i / count;
        while (piece + 1 < outline.size() && reached[piece + 1] <= at) ++piece;
        const auto &a = outline[piece], &b = outline[(piece + 1) % outline.size()];
        const double length = reached[piece + 1] - reached[piece], t = length > 0 ? (at - reached[piece]) / length : 0;
        even.push_back({a[0] + t * (b[0] - a[0]), a[1] + t * (b[1] - a[1])});
    }
    return even;
}

Line MakeLine(const std::vector<vec3f>& path, const std::vector<vec3d>& places, bool closed) {
    Line line{Spaced(path, closed), closed};
    const int count = static_cast<int>(line.points.size()), knots = static_cast<int>(places.size());
    if (count < 2 || knots < 2 || count < knots) return {};
    // They come along the line in their order, from its beginning.
    line.knots.push_back(0);
    for (int i = 1; i < knots; ++i) {
        // `last` leaves a point for each knot still to come: of 10 points and 4 knots, knot 1 may
        // lie at 7 at most. So the knots rise strictly, and `first` never passes `last`.
        const int first = line.knots.back() + 1, last = count - (knots - i);
        int best = last;
        for (int j = first; j < last; ++j)
            if (distance2(line.points[j], vec3f(places[i])) < distance2(line.points[best], vec3f(places[i]))) best = j;
        // An open line ends at its last knot, whichever point came nearest.
        line.knots.push_back(!closed && i == knots - 1 ? count - 1 : best);
    }
    return line;
}

Place FindPlace(const Line& line, std::size_t knot) {
    const std::vector<vec3f> along = GetDirections(line), up = GetTops(line, along);
    const int at = line.knots.at(knot);
    // The side is made from top and direction just as in MakeBar, so coordinates found here fit
    // the rings there.
    return {line.points[at], along[at], cross(up[at], along[at]), up[at]};
}

std::vector<std::array<ml::plane::point, 2>> FindBeside(xPolyData& mesh, const Place& place, float reach) {
    std::vector<std::array<ml::plane::point, 2>> lines;
    const auto points = mesh.Points();
    const auto height = [&](int id) { return dot(points[id] - place.point, place.along); };
    for (const auto& triangle : mesh.Triangles()) {
        std::vector<ml::plane::point> ends;
        for (int i = 0; i < 3; ++i) {
            const auto a = static_cast<int>(triangle[i]), b = static_cast<int>(triangle[(i + 1) % 3]);
            const float from = height(a), to = height(b);
            if ((from < 0) == (to < 0)) continue;
            // The ends lie on different sides of the plane, so `from - to` isn't 0.
            const vec3f way = points[a] + (points[b] - points[a]) * (from / (from - to)) - place.point;
            if (length(way) < reach) ends.push_back({dot(way, place.side), dot(way, place.top)});
        }
        // A triangle that crosses the plane has two such edges. Where one cut lies beyond the
        // reach, the whole line is left out.
        if (ends.size() == 2) lines.push_back({ends[0], ends[1]});
    }
    return lines;
}

std::vector<Between> FindBetween(const Line& line) {
    const int count = static_cast<int>(line.points.size()), knots = static_cast<int>(line.knots.size());
    std::vector<Between> all;
    int from = 0;
    for (int i = 0; i < count; ++i) {
        while (from + 1 < knots && line.knots[from + 1] <= i) ++from;
        // Behind the last knot a closed line goes on to the first one. An open line stays at its
        // last section, with a share of 0.
        const int to = from + 1 < knots ? from + 1 : line.closed ? 0 : from;
        const int end = to > from ? line.knots[to] : count;
        // With knots at 0 and 10, point 4 has a share of 0.4. In a closed line of 30 points with
        // its last knot at 20, point 25 is halfway back to the first.
        all.push_back({from, to, to == from ? 0 : double(i - line.knots[from]) / (end - line.knots[from])});
    }
    return all;
}

Outline RingAt(const Between& place, const std::vector<Section>& sections) {
    const Section &a = sections[place.from], &b = sections[place.to];
    // Soft sections ease in and out, so a share of 0.25 becomes about 0.16 and the shape doesn't
    // kink at a knot. One hard section is enough for a straight blend.
    const double t = place.share, share = a.hard || b.hard ? t : t * t * (3 - 2 * t);
    Outline ring = a.ring;
    for (std::size_t i = 0; i < ring.size(); ++i)
        for (int axis = 0; axis < 2; ++axis) ring[i][axis] = std::lerp(ring[i][axis], b.ring[i][axis], share);
    return ring;
}

double DepthAt(const Between& place, const std::vector<Section>& sections) {
    double depth = 0;
    // Below the line y is negative. A ring that lies wholly above it gives 0.
    for (const auto& [x, y] : RingAt(place, sections)) depth = std::max(depth, -y);
    return depth;
}

Outline MakeRing(const Outline& outline, double turn) {
    constexpr int Points = 60;
    Outline ring = Resampled(outline, Points);
    const auto side = [](const ml::plane::point& p) { return p[0] / std::max(1e-9, std::hypot(p[0], p[1])); };
    // The ring starts at the point nearest to the direction of +x, so points of the same index
    // correspond in different sections and blending doesn't twist them.
    std::ranges::rotate(ring, std::ranges::max_element(ring, {}, side));
    // Turned only after the start is chosen, so that the start turns along and a difference in
    // turn between two sections becomes a gradual twist.
    const double angle = turn * std::numbers::pi / 180, c = std::cos(angle), s = std::sin(angle);
    for (auto& [x, y] : ring) std::tie(x, y) = std::pair(c * x - s * y, s * x + c * y);
    return ring;
}

Line MakeFreeLine(const std::vector<vec3d>& places, const std::vector<Section>& sections, bool closed) {
    if (places.size() < 2) return {};
    vtkNew<vtkPoints> control, samples;
    vtkNew<vtkDoubleArray> tension;
    for (std::size_t i = 0; i < places.size(); ++i) {
        control->InsertNextPoint(places[i].data());
        tension->InsertNextValue(sections[i].hard);
    }
    // A closed spline comes back to its first place, whose tension is given once more for that
    // end.
    if (closed) tension->InsertNextValue(sections.front().hard);
    vtkNew<xParametricSpline> spline;
    spline->SetSplineInterpolator(SplineCardinalPerPoint);
    spline->SetPoints(control);
    spline->SetClosed(closed);
    spline->SetSplineTension(tension);
    constexpr int PerPiece = 40;
    xMeshLibrary::SampleSpline(spline, PerPiece * static_cast<int>(places.size()), samples, false);
    std::vector<vec3f> path;
    for (vtkIdType i = 0; i < samples->GetNumberOfPoints(); ++i) path.emplace_back(vec3d(samples->GetPoint(i)));
    // The path has to end exactly at the last place. If the samples already do, the piece without
    // length adds no point in Spaced.
    if (!closed) path.emplace_back(places.back());
    return MakeLine(path, places, closed);
}

xPolyDataPtr MakeBar(const Line& line, const std::vector<Section>& sections, bool roundedEnds) {
    const int count = static_cast<int>(line.points.size());
    if (count < 2) return MakePolyData();
    const std::vector<vec3f> along = GetDirections(line);
    const std::vector<vec3f> up = GetTops(line, along);

    const int size = static_cast<int>(sections.front().ring.size());
    std::vector<vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    const auto addRing = [&](int place, const Outline& ring, float scale, float forward) {
        // Side, top and direction form a right-handed frame, so a ring that turns left winds round
        // the way the line runs, and the triangles below face outwards.
        const vec3f side = cross(up[place], along[place]) * scale, top = up[place] * scale;
        for (const auto& [x, y] : ring)
            points.push_back(line.points[place] + along[place] * forward +
                             Mitred(line, place, side * static_cast<float>(x) + top * static_cast<float>(y)));
    };
    const Outline *const first = &sections.front().ring, *const last = &sections.back().ring;
    const bool rounded = roundedEnds && !line.closed;
    constexpr int EndRings = 6;
    const auto addEnd = [&](int place, const Outline& ring, int number, float direction) {
        const End end;
        double radius = 1e9;
        for (const auto& [x, y] : ring) radius = std::min(radius, std::hypot(x, y));
        const double angle = std::numbers::pi / 2 * number / EndRings;
        // The ring shrinks along a quarter of an ellipse. With a radius of 2 and the default end,
        // the outermost ring is scaled to 0.875 and lies 0.5 beyond the line; a thin ring loses
        // half its radius at most.
        const double inset = std::min(end.inset, radius / 2) * (1 - std::cos(angle));
        addRing(place, ring, static_cast<float>(1 - inset / std::max(radius, 1e-3)),
                direction * static_cast<float>(end.height * std::sin(angle)));
    };
    // Counts down so that the outermost ring comes first and the rings follow each other along the
    // line. Number 0 would repeat the line's own first ring.
    for (int i = EndRings; i > 0 && rounded; --i) addEnd(0, *first, i, -1);
    const std::vector<Between> between = FindBetween(line);
    for (int i = 0; i < count; ++i) addRing(i, RingAt(between[i], sections), 1, 0);
    for (int i = 1; i <= EndRings && rounded; ++i) addEnd(count - 1, *last, i, 1);

    using Id = ml::triangle_ids::value_type;
    const auto add = [&](int a, int b, int c) { triangles.push_back({Id(a), Id(b), Id(c)}); };
    const int rings = static_cast<int>(points.size()) / size;
    // An open bar has one gap less than rings. In a closed one the last ring joins the first,
    // through the remainder below.
    for (int i = 0; i + !line.closed < rings; ++i)
        for (int j = 0; j < size; ++j) {
            const int next = (j + 1) % size, low = i * size, high = (i + 1) % rings * size;
            add(low + j, low + next, high + next);
            add(low + j, high + next, high + j);
        }
    if (!line.closed) {
        ml::plane::triangulation face;
        face.run_polygon(*first);
        // Scaling and turning keep the order of points, so the face of the plain section fits the
        // end ring too. Here two corners are swapped, because this face looks back along the line.
        for (const auto& [a, b, c] : face.triangles()) add(a, c, b);
        face.run_polygon(*last);
        const int end = (rings - 1) * size;
        for (const auto& [a, b, c] : face.triangles()) add(end + a, end + b, end + c);
    }
    return MakeMesh(points, triangles);
}

}  // namespace bars
