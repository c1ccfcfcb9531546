/*
 * Computes the line of a bar in the world, either freely through control points or raised above a
 * surface. MakeLineAbove takes the normals before any point is moved, then alternates between
 * pushing points out to their wanted height and smoothing them. Supports come after that, so that
 * no later pass moves the points off them again. Points are moved but neither added nor removed on
 * the way, so heights and normals keep their indices.
 */
#include "VexelCAD/tools/voxels/BarShape.h"

#include <cmath>
#include <optional>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/tools/voxels/BarSupports.h"
#include "VexelCAD/tools/voxels/PickSurface.h"

using ml::vec3d;
using ml::vec3f;

namespace {

// A point counts twice and its neighbours once: 0, 4, 0 gives 2 in the middle. The ends of an open
// line stay, and two points or fewer are left alone.
void Smooth(std::vector<vec3f>& values, bool closed, int rounds) {
    const long count = static_cast<long>(values.size());
    for (int round = 0; round < rounds && count > 2; ++round) {
        const std::vector<vec3f> before = values;
        for (long i = closed ? 0 : 1; i < count - !closed; ++i)
            values[i] = (before[(i + count - 1) % count] + before[i] * 2 + before[(i + 1) % count]) / 4;
    }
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
    // Behind the surface the way from the nearest place leads inward, so the normal shows the way
    // out. It also serves within Touching, where the way is too short to give a direction.
    if (dot(way, normal) <= 0) return Height{on, normal, -length};
    return Height{on, length > Touching ? way / length : normal, length};
}

/// Pushes points out that are nearer to the surface than a share of their distance.
void KeepAway(const xMeshLabel& surface, std::vector<vec3f>& points, const std::vector<double>& distances,
              double share) {
    for (std::size_t i = 0; i < points.size(); ++i) {
        // With a distance of 2 and a share of 0.5, a point at height 0.4 goes to 1, and one at 1.5
        // stays.
        const double wanted = distances[i] * share;
        const auto height = GetHeight(surface, vec3d(points[i]));
        if (height && height->mm < wanted) points[i] = vec3f(height->on + height->out * wanted);
    }
}

/// The place on the support at that height above the surface; of several the nearest to `on`.
vec3d FindOnSupport(const xMeshLabel& surface, const BarSupport& support, double wanted, const vec3d& on) {
    constexpr double Step = 0.05, Nearer = 0.05;
    // At least 1, so that a support without length doesn't divide by zero. A length of 0.12 gives
    // 3 steps.
    const int steps = static_cast<int>(distance(support.from, support.to) / Step) + 1;
    vec3d best = on;
    double least = HUGE_VAL;
    for (int i = 0; i <= steps; ++i) {
        const vec3d place = support.from + (support.to - support.from) * (static_cast<double>(i) / steps);
        const auto height = GetHeight(surface, place);
        // Nearer only decides between places that fit about equally well: 1 mm and 3 mm away add
        // 0.05 and 0.15. If no height is found at all, the result is on.
        const double off = height ? std::abs(height->mm - wanted) + Nearer * distance(place, on) : HUGE_VAL;
        if (off >= least) continue;
        least = off;
        best = place;
    }
    return best;
}

}  // namespace

BarLine MakeFreeLine(const std::vector<vec3d>& places, const std::vector<BarSection>& sections, bool closed,
                     const std::vector<BarSupport>& supports) {
    BarLine line = bars::MakeFreeLine(places, sections, closed);
    RestOnSupports(line, supports, [](const BarSupport&, std::size_t, const vec3d& on) { return on; });
    return line;
}

BarLine MakeLineAbove(const xMeshLabel& surface, const std::vector<vec3f>& path, const std::vector<vec3d>& places,
                      const std::function<double(const bars::Between&)>& height, bool closed, int smoothing,
                      const std::vector<BarSupport>& supports) {
    BarLine line = bars::MakeLine(path, places, closed);
    const std::vector<bars::Between> between = bars::FindBetween(line);
    std::vector<double> away;
    for (std::size_t i = 0; i < line.points.size(); ++i) {
        line.up.emplace_back(GetSurfaceNormal(surface, vec3d(line.points[i])));
        away.push_back(height(between[i]));
    }
    // It rises a little at a time, so that it doesn't fold in hollows, and spans what is narrower than the bar.
    constexpr int Rise = 10, Even = 6, Between = 4;
    for (int round = 1; round <= Rise + smoothing + Even; ++round) {
        const bool evens = round <= Rise || round > Rise + smoothing;
        // With a smoothing of 20, rounds 1 to 10 raise the share by a tenth each, 11 to 30 push
        // out only in every fourth round, from 12 to 28, and 31 to 36 do so each time.
        if (evens || round % Between == 0) KeepAway(surface, line.points, away, std::min(1., double(round) / Rise));
        Smooth(line.points, closed, 1);
    }
    // The last smoothing may have drawn points in again.
    KeepAway(surface, line.points, away, 1);
    RestOnSupports(line, supports, [&](const BarSupport& support, std::size_t point, const vec3d& on) {
        return FindOnSupport(surface, support, away[point], on);
    });
    Smooth(line.up, closed, 4 * Even + smoothing);
    return line;
}
