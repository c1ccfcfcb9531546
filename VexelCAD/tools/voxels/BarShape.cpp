#include "VexelCAD/tools/voxels/BarShape.h"

#include <vtkDoubleArray.h>

#include <cmath>
#include <numbers>
#include <optional>

#include "VexelCAD/catalogues/xParametricCrossSection.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/library/curves/splines/SampleSpline.h"
#include "VexelCAD/library/curves/splines/xParametricSpline.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/tools/voxels/BarSupports.h"
#include "VexelCAD/tools/voxels/PickSurface.h"

using ml::vec3d;
using ml::vec3f;

namespace {

constexpr float step = 0.5f;  // mm between the points of a line

/// Evenly spaced; the end of an open line stays.
std::vector<vec3f> Resampled(std::vector<vec3f> from, bool closed) {
    std::vector<vec3f> points;
    if (closed && !from.empty()) from.push_back(from.front());
    float rest = 0;
    for (std::size_t i = 1; i < from.size(); ++i) {
        const float length = distance(from[i], from[i - 1]);
        for (; rest < length; rest += step) points.push_back(from[i - 1] + (from[i] - from[i - 1]) * (rest / length));
        rest -= length;
    }
    if (!closed && !from.empty()) points.push_back(from.back());
    return points;
}

BarLine MakeLine(const std::vector<vec3f>& path, const std::vector<vec3d>& places, bool closed) {
    BarLine line{Resampled(path, closed), closed};
    const int count = static_cast<int>(line.points.size()), knots = static_cast<int>(places.size());
    if (count < 2 || knots < 2 || count < knots) return {};
    // They come along the line in their order, from its beginning.
    line.knots.push_back(0);
    for (int i = 1; i < knots; ++i) {
        const int first = line.knots.back() + 1, last = count - (knots - i);
        int best = last;
        for (int j = first; j < last; ++j)
            if (distance2(line.points[j], vec3f(places[i])) < distance2(line.points[best], vec3f(places[i]))) best = j;
        line.knots.push_back(!closed && i == knots - 1 ? count - 1 : best);
    }
    return line;
}

/// Between which two control points a point lies, and how far along.
struct Between {
    int from, to;
    double share;
};

std::vector<Between> FindBetween(const BarLine& line) {
    const int count = static_cast<int>(line.points.size()), knots = static_cast<int>(line.knots.size());
    std::vector<Between> all;
    int from = 0;
    for (int i = 0; i < count; ++i) {
        while (from + 1 < knots && line.knots[from + 1] <= i) ++from;
        const int to = from + 1 < knots ? from + 1 : line.closed ? 0 : from;
        const int end = to > from ? line.knots[to] : count;
        all.push_back({from, to, to == from ? 0 : double(i - line.knots[from]) / (end - line.knots[from])});
    }
    return all;
}

void Smooth(std::vector<vec3f>& values, bool closed, int rounds) {
    const long count = static_cast<long>(values.size());
    for (int round = 0; round < rounds && count > 2; ++round) {
        const std::vector<vec3f> before = values;
        for (long i = closed ? 0 : 1; i < count - !closed; ++i)
            values[i] = (before[(i + count - 1) % count] + before[i] * 2 + before[(i + 1) % count]) / 4;
    }
}

vec3f Across(const vec3f& direction, const vec3f& along) {
    return normalized(direction - along * dot(direction, along));
}

vec3f Turned(const vec3f& direction, const vec3f& around, float angle) {
    return direction * std::cos(angle) + cross(around, direction) * std::sin(angle);
}

std::vector<vec3f> GetDirections(const BarLine& line) {
    const int count = static_cast<int>(line.points.size());
    std::vector<vec3f> along;
    for (int i = 0; i < count; ++i) {
        const int before = i > 0 ? i - 1 : line.closed ? count - 1 : 0;
        const int after = i + 1 < count ? i + 1 : line.closed ? 0 : i;
        along.push_back(normalized(line.points[after] - line.points[before]));
    }
    return along;
}

/// Carries the top of the first cross-section along the line without turning it.
std::vector<vec3f> CarryUp(const std::vector<vec3f>& along, bool closed) {
    std::vector<vec3f> up{Across(std::abs(along[0].z) < 0.95f ? vec3f(0, 0, 1) : vec3f(0, 1, 0), along[0])};
    for (std::size_t i = 1; i < along.size(); ++i) up.push_back(Across(up.back(), along[i]));
    if (!closed) return up;
    // A closed line comes back with a turn, which all of it shares.
    const vec3f back = Across(up.back(), along[0]);
    const float turn = std::atan2(dot(cross(back, up[0]), along[0]), dot(back, up[0]));
    for (std::size_t i = 0; i < up.size(); ++i)
        up[i] = Turned(up[i], along[i], turn * static_cast<float>(i) / static_cast<float>(up.size()));
    return up;
}

/// How a place lies to the surface.
struct Height {
    vec3d on, out;  ///< the nearest place there, and the direction away from it
    double mm;      ///< below 0 inside
};

std::optional<Height> GetHeight(const xMeshLabel& surface, const vec3d& place) {
    vec3d on;
    if (surface.FindClosestPointOnMesh(place.data(), on.data(), true) < 0) return {};
    surface.GetTransform()->TransformPoint(on.data(), on.data());
    const vec3d normal = GetSurfaceNormal(surface, on), way = place - on;
    constexpr double Touching = 1e-3;
    const double length = ml::length(way);
    if (dot(way, normal) <= 0) return Height{on, normal, -length};
    return Height{on, length > Touching ? way / length : normal, length};
}

/// Pushes points out that are nearer to the surface than a share of their distance.
void KeepAway(const xMeshLabel& surface, std::vector<vec3f>& points, const std::vector<double>& distances,
              double share) {
    for (std::size_t i = 0; i < points.size(); ++i) {
        const double wanted = distances[i] * share;
        const auto height = GetHeight(surface, vec3d(points[i]));
        if (height && height->mm < wanted) points[i] = vec3f(height->on + height->out * wanted);
    }
}

/// The place on the support at that height above the surface; of several the nearest to `on`.
vec3d FindOnSupport(const xMeshLabel& surface, const BarSupport& support, double wanted, const vec3d& on) {
    constexpr double Step = 0.05, Nearer = 0.05;
    const int steps = static_cast<int>(distance(support.from, support.to) / Step) + 1;
    vec3d best = on;
    double least = HUGE_VAL;
    for (int i = 0; i <= steps; ++i) {
        const vec3d place = support.from + (support.to - support.from) * (static_cast<double>(i) / steps);
        const auto height = GetHeight(surface, place);
        const double off = height ? std::abs(height->mm - wanted) + Nearer * distance(place, on) : HUGE_VAL;
        if (off >= least) continue;
        least = off;
        best = place;
    }
    return best;
}

}  // namespace

bars::Outline MakeRing(const bars::Outline& outline, double turn) {
    constexpr int Points = 60;
    bars::Outline ring = Resampled(outline, Points);
    const auto side = [](const ml::plane::point& p) { return p[0] / std::max(1e-9, std::hypot(p[0], p[1])); };
    std::ranges::rotate(ring, std::ranges::max_element(ring, {}, side));
    const double angle = turn * std::numbers::pi / 180, c = std::cos(angle), s = std::sin(angle);
    for (auto& [x, y] : ring) std::tie(x, y) = std::pair(c * x - s * y, s * x + c * y);
    return ring;
}

BarLine MakeFreeLine(const std::vector<vec3d>& places, const std::vector<BarSection>& sections, bool closed,
                     const std::vector<BarSupport>& supports) {
    if (places.size() < 2) return {};
    vtkNew<vtkPoints> control, samples;
    vtkNew<vtkDoubleArray> tension;
    for (std::size_t i = 0; i < places.size(); ++i) {
        control->InsertNextPoint(places[i].data());
        tension->InsertNextValue(sections[i].hard);
    }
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
    if (!closed) path.emplace_back(places.back());
    BarLine line = MakeLine(path, places, closed);
    RestOnSupports(line, supports, [](const BarSupport&, std::size_t, const vec3d& on) { return on; });
    return line;
}

BarLine MakeLineAbove(const xMeshLabel& surface, const std::vector<vec3f>& path, const std::vector<vec3d>& places,
                      const std::vector<double>& heights, bool closed, int smoothing,
                      const std::vector<BarSupport>& supports) {
    BarLine line = MakeLine(path, places, closed);
    const std::vector<Between> between = FindBetween(line);
    std::vector<double> away;
    for (std::size_t i = 0; i < line.points.size(); ++i) {
        const auto& [from, to, share] = between[i];
        line.up.emplace_back(GetSurfaceNormal(surface, vec3d(line.points[i])));
        away.push_back(std::lerp(heights[from], heights[to], share));
    }
    // It rises a little at a time, so that it doesn't fold in hollows, and spans what is narrower than the bar.
    constexpr int Rise = 10, Even = 6, Between = 4;
    for (int round = 1; round <= Rise + smoothing + Even; ++round) {
        const bool evens = round <= Rise || round > Rise + smoothing;
        if (evens || round % Between == 0) KeepAway(surface, line.points, away, std::min(1., double(round) / Rise));
        Smooth(line.points, closed, 1);
    }
    KeepAway(surface, line.points, away, 1);
    RestOnSupports(line, supports, [&](const BarSupport& support, std::size_t point, const vec3d& on) {
        return FindOnSupport(surface, support, away[point], on);
    });
    Smooth(line.up, closed, 4 * Even + smoothing);
    return line;
}

xPolyDataPtr MakeBar(const BarLine& line, const std::vector<BarSection>& sections, bool roundedEnds) {
    const int count = static_cast<int>(line.points.size());
    if (count < 2) return MakePolyData();
    const std::vector<vec3f> along = GetDirections(line);
    std::vector<vec3f> up = line.up;
    for (std::size_t i = 0; i < up.size(); ++i) up[i] = Across(up[i], along[i]);
    if (up.empty()) up = CarryUp(along, line.closed);

    const int size = static_cast<int>(sections.front().ring.size());
    std::vector<vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    const auto addRing = [&](int place, const bars::Outline& ring, float scale, float forward) {
        const vec3f side = cross(up[place], along[place]) * scale, top = up[place] * scale;
        for (const auto& [x, y] : ring)
            points.push_back(line.points[place] + along[place] * forward + side * static_cast<float>(x) +
                             top * static_cast<float>(y));
    };
    const bars::Outline *const first = &sections.front().ring, *const last = &sections.back().ring;
    const bool rounded = roundedEnds && !line.closed;
    constexpr int EndRings = 6;
    const auto addEnd = [&](int place, const bars::Outline& ring, int number, float direction) {
        const bars::End end;
        double radius = 1e9;
        for (const auto& [x, y] : ring) radius = std::min(radius, std::hypot(x, y));
        const double angle = std::numbers::pi / 2 * number / EndRings;
        const double inset = std::min(end.inset, radius / 2) * (1 - std::cos(angle));
        addRing(place, ring, static_cast<float>(1 - inset / std::max(radius, 1e-3)),
                direction * static_cast<float>(end.height * std::sin(angle)));
    };
    for (int i = EndRings; i > 0 && rounded; --i) addEnd(0, *first, i, -1);
    const std::vector<Between> between = FindBetween(line);
    for (int i = 0; i < count; ++i) {
        const BarSection &a = sections[between[i].from], &b = sections[between[i].to];
        const double t = between[i].share, share = a.hard || b.hard ? t : t * t * (3 - 2 * t);
        bars::Outline ring = a.ring;
        for (int j = 0; j < size; ++j)
            for (int axis = 0; axis < 2; ++axis) ring[j][axis] = std::lerp(ring[j][axis], b.ring[j][axis], share);
        addRing(i, ring, 1, 0);
    }
    for (int i = 1; i <= EndRings && rounded; ++i) addEnd(count - 1, *last, i, 1);

    using Id = ml::triangle_ids::value_type;
    const auto add = [&](int a, int b, int c) { triangles.push_back({Id(a), Id(b), Id(c)}); };
    const int rings = static_cast<int>(points.size()) / size;
    for (int i = 0; i + !line.closed < rings; ++i)
        for (int j = 0; j < size; ++j) {
            const int next = (j + 1) % size, low = i * size, high = (i + 1) % rings * size;
            add(low + j, low + next, high + next);
            add(low + j, high + next, high + j);
        }
    if (!line.closed) {
        ml::plane::triangulation face;
        face.run_polygon(*first);
        for (const auto& [a, b, c] : face.triangles()) add(a, c, b);
        face.run_polygon(*last);
        const int end = (rings - 1) * size;
        for (const auto& [a, b, c] : face.triangles()) add(end + a, end + b, end + c);
    }
    return MakeMesh(points, triangles);
}
