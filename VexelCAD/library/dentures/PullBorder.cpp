#include "VexelCAD/library/dentures/PullBorder.h"

#include <algorithm>
#include <cmath>

using ml::vec3d;

namespace {

constexpr double Follows = 4;  ///< times the way of the hand, at most, on each side
constexpr double Ahead = 0.9;  ///< the cosine between the border and the way from the new place; or
constexpr double Past = 0.75;  ///< as much, where it turns back from there

/// Between two places with a direction in each, without the ends.
void AddArc(std::vector<vec3d>& line, const vec3d& from, const vec3d& leaves, const vec3d& to, const vec3d& arrives,
            double spacing) {
    const double length = distance(from, to);
    const int pieces = std::max(1, static_cast<int>(std::lround(length / spacing)));
    for (int i = 1; i < pieces; ++i) {
        const double t = static_cast<double>(i) / pieces, s = 1 - t;
        line.push_back(from * (s * s * (1 + 2 * t)) + leaves * (length * t * s * s) + to * (t * t * (3 - 2 * t)) -
                       arrives * (length * t * t * s));
    }
}

}  // namespace

std::vector<vec3d> dentures::PullBorder(const std::vector<vec3d>& border, int held, const vec3d& to) {
    const int count = static_cast<int>(border.size());
    const auto at = [&](int i) -> const vec3d& { return border[((held + i) % count + count) % count]; };
    const double reach = Follows * distance(at(0), to);
    double whole = 0;
    for (int i = 0; i < count; ++i) whole += distance(at(i), at(i + 1));
    // How many points go on each side. A border stays: two points and the new one are the least.
    int gone[2]{};
    for (const int side : {0, 1}) {
        const int step = side ? -1 : 1;
        double along = 0, before = 0;
        for (int i = 1; i <= (count - 3) / 2; ++i) {
            along += distance(at(i * step), at((i - 1) * step));
            const vec3d onwards = at((i + 1) * step) - at((i - 1) * step), away = at(i * step) - to;
            const double ahead = dot(normalized(onwards), normalized(away));
            if (along > reach || ahead > Ahead) break;
            if (ahead < before && before > Past) {
                gone[side] = std::max(i - 2, 0);
                break;
            }
            before = ahead;
            gone[side] = i;
        }
    }
    const int first = gone[0] + 1, last = gone[1] + 1;
    const vec3d &next = at(first), &before = at(-last);
    const vec3d through = normalized(next - before);
    const double spacing = whole / count;
    std::vector<vec3d> pulled{to};
    AddArc(pulled, to, through, next, normalized(at(first + 1) - next), spacing);
    for (int i = first; i <= count - last; ++i) pulled.push_back(at(i));
    AddArc(pulled, before, normalized(before - at(-last - 1)), to, through, spacing);
    return pulled;
}
