/*
 * Looks for two pieces of a closed line that cross in the view along `up`, and rebuilds the line
 * from the crossing and the points on its longer side. DropOne makes one such cut, and DropLoops
 * starts it afresh until it finds none, since a cut renumbers the points.
 */
#include "VexelCAD/library/curves/points/DropLoops.h"

#include <algorithm>
#include <optional>

using ml::vec3d;
using ml::vec3f;

namespace {

/// Where the first of two pieces is when it passes over or under the second.
std::optional<vec3f> FindCrossing(const vec3f& a, const vec3f& b, const vec3f& c, const vec3f& d, const vec3d& up) {
    const vec3d way(b - a), other(d - c), between(c - a);
    const double turn = dot(cross(way, other), up);
    if (turn == 0) return {};
    // Both are fractions of a piece: from (0, 0) to (4, 0), crossed by (1, -1) to (1, 1), `at` is
    // 2 / 8 and `there` 4 / 8.
    const double at = dot(cross(between, other), up) / turn, there = dot(cross(between, way), up) / turn;
    if (at <= 0 || at >= 1 || there <= 0 || there >= 1) return {};
    return vec3f(vec3d(a) + way * at);
}

bool DropOne(std::vector<vec3f>& line, const vec3d& up) {
    const std::size_t count = line.size();
    for (std::size_t i = 0; i + 2 < count; ++i)
        for (std::size_t j = i + 2; j < count; ++j) {
            const std::size_t inner = j - i;
            // With 40 points a loop of 9 goes, as 36 < 40, but one of 10 stays.
            if (4 * std::min(inner, count - inner) >= count) continue;
            const auto place = FindCrossing(line[i], line[i + 1], line[j], line[(j + 1) % count], up);
            if (!place) continue;
            const auto from = line.begin() + static_cast<long>(i) + 1, to = line.begin() + static_cast<long>(j) + 1;
            std::vector<vec3f> rest{*place};
            if (2 * inner > count) {
                rest.insert(rest.end(), from, to);
            } else {
                rest.insert(rest.end(), to, line.end());
                rest.insert(rest.end(), line.begin(), from);
            }
            line = std::move(rest);
            return true;
        }
    return false;
}

}  // namespace

void DropLoops(std::vector<vec3f>& line, const vec3d& up) {
    while (DropOne(line, up)) {
    }
}
