#include "VexelCAD/library/dentures/ReferenceWall.h"

#include <algorithm>
#include <cmath>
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
    double width;
};

/// Along the ridge, with round ends.
std::vector<Station> Follow(std::span<const vec3d> ridge, const vec3d& up, double half) {
    constexpr int Samples = 120, Rounds = 8;
    const std::vector<vec3d> line = xMeshLibrary::SampleSpline(ridge, Samples, false, SplineKochanek, true);
    const auto ahead = [&](std::size_t i) {
        const vec3d way = line[std::min(i + 1, line.size() - 1)] - line[i > 0 ? i - 1 : 0];
        return normalized(way - up * dot(way, up));
    };
    std::vector<Station> stations;
    const auto round = [&](std::size_t at, double sign) {
        for (int i = 1; i <= Rounds; ++i) {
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

}  // namespace

Result<xPolyDataPtr> dentures::MakeReferenceWall(xPolyData* plate, std::span<const vec3d> ridge, const vec3d& way,
                                                 const vec3d& top, const vec3d& normal, double half) {
    constexpr double High = 100, Sunk = 0.3, Inset = 0.6, Lean = 0.026, Least = 1;
    const vec3d up = normalized(way);
    const auto ground = plate->polygon_tree();
    const auto lay = [&](const vec3d& p) -> std::optional<vec3d> {
        const auto hit = ground->first_hit({p + up * High, -up});
        return hit ? std::optional(hit.point - up * Sunk) : std::nullopt;
    };
    const auto raise = [&](const vec3d& p) { return p + up * (dot(top - p, normal) / dot(up, normal)); };

    bridges::rings wall;
    std::vector<vec3f> ring;
    const auto middle = [&] {
        vec3f sum;
        for (const vec3f& p : ring) sum += p;
        return sum / static_cast<float>(ring.size());
    };
    for (const Station& station : Follow(ridge, up, half)) {
        const vec3d side = station.across * (half * station.width);
        const auto centre = lay(station.place);
        if (!centre) continue;  // the plate ends before the ridge does
        // Where only a side of the wall stands beyond the plate, it begins as high as its middle.
        const auto beside = [&](const vec3d& p) { return lay(p).value_or(p + up * dot(*centre - p, up)); };
        const vec3d left = beside(station.place - side), right = beside(station.place + side);
        const double height = dot(raise(*centre) - *centre, up);
        if (height < Least + Sunk)
            return Fail(Failure::Kind::BadInput, "The top of the wall isn't above the base everywhere. Move it.");
        const vec3d narrow = side * (std::max(half / 3, half - Inset - Lean * height) / half);
        const bool first = ring.empty();
        ring.clear();
        for (const vec3d& p : {left, *centre, right, raise(*centre + narrow), raise(*centre), raise(*centre - narrow)})
            ring.emplace_back(p);
        wall.Add(ring);
        if (first) wall.Close(middle(), true);
    }
    if (ring.empty()) return Fail(Failure::Kind::BadInput, "The ridge doesn't lead over the base.");
    wall.Close(middle(), false);
    return wall.Solid();
}
