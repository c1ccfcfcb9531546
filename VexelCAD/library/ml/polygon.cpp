/*
 * Splits a polygon by cutting off ears, convex corners whose triangle holds no other corner, until
 * three corners are left or a whole round finds no ear. The rest is cut as a fan, which also takes
 * polygons above MostCorners entirely.
 */
#include "VexelCAD/library/ml/polygon.h"

#include <numeric>

namespace ml::geom {
namespace {

/// Cutting ears takes quadratic time; nobody's polygon has this many corners for a good reason.
constexpr std::size_t MostCorners = 20000;

vec3d Normal(std::span<const vec3f> corners) {
    vec3d n;
    const vec3d origin(corners[0]);
    // Fan parts that turn the other way at concave corners cancel out, so the sum follows the
    // winding of the whole.
    for (std::size_t i = 1; i + 1 < corners.size(); ++i)
        n += cross(vec3d(corners[i]) - origin, vec3d(corners[i + 1]) - origin);
    return n;
}

}  // namespace

void triangulate_polygon(std::span<const vec3f> corners, std::vector<std::array<int, 3>>& out) {
    if (corners.size() < 3) return;
    std::vector<int> rest(corners.size());
    std::iota(rest.begin(), rest.end(), 0);
    const vec3d n = Normal(corners);
    const auto at = [&](std::size_t i) { return vec3d(corners[rest[i]]); };
    const auto turn = [&](const vec3d& a, const vec3d& b, const vec3d& c) { return dot(n, cross(b - a, c - a)); };
    const auto isEar = [&](std::size_t i) {
        const std::size_t size = rest.size(), before = (i + size - 1) % size, after = (i + 1) % size;
        const vec3d a = at(before), b = at(i), c = at(after);
        if (turn(a, b, c) <= 0) return false;
        for (std::size_t k = 0; k < size; ++k) {
            if (k == before || k == i || k == after) continue;
            const vec3d p = at(k);
            // Corners at the same position as one of the ear's own don't block it.
            if (p != a && p != b && p != c && turn(a, b, p) >= 0 && turn(b, c, p) >= 0 && turn(c, a, p) >= 0)
                return false;
        }
        return true;
    };

    std::size_t i = 1, tried = 0;
    while (rest.size() > 3 && corners.size() <= MostCorners && tried < rest.size()) {
        i %= rest.size();
        if (!isEar(i)) {
            ++i;
            ++tried;
            continue;
        }
        out.push_back({rest[(i + rest.size() - 1) % rest.size()], rest[i], rest[(i + 1) % rest.size()]});
        // Now i names the following corner, and the count restarts because the cut may have made
        // ears of its neighbours.
        rest.erase(rest.begin() + static_cast<std::ptrdiff_t>(i));
        tried = 0;
    }
    // Five corners give two ears and one triangle here, or three here if no ear was found.
    for (std::size_t k = 1; k + 1 < rest.size(); ++k) out.push_back({rest[0], rest[k], rest[k + 1]});
}

}  // namespace ml::geom
