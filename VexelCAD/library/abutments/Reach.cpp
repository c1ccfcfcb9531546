/*
 * Stores a curve's outermost radius at every half degree, then answers queries by interpolating
 * between two neighbouring steps. Heights play no part, so the curve must already be in a frame
 * whose z is the axis.
 */
#include "VexelCAD/library/abutments/Reach.h"

#include <algorithm>
#include <cmath>
#include <numbers>

using ml::vec3d;

namespace abutments {

namespace {
constexpr double Turn = 2 * std::numbers::pi;
}

Reach::Reach(std::span<const vec3d> curve) {
    constexpr double Step = Turn / Steps;
    for (std::size_t i = 0; i < curve.size(); ++i) {
        const vec3d &a = curve[i], &b = curve[(i + 1) % curve.size()], way = b - a;
        // The remainder takes the shorter way round: an edge from 179 to -179 degrees runs on to
        // 181 instead of back through 0.
        const double from = std::atan2(a.y, a.x), to = from + std::remainder(std::atan2(b.y, b.x) - from, Turn);
        const int first = static_cast<int>(std::ceil(std::min(from, to) / Step)),
                  last = static_cast<int>(std::floor(std::max(from, to) / Step));
        for (int step = first; step <= last; ++step) {
            const double x = std::cos(step * Step), y = std::sin(step * Step), across = x * way.y - y * way.x;
            if (std::abs(across) < 1e-12) continue;
            double& radius = m_radii[(step % Steps + Steps) % Steps];
            // Where the step's ray crosses the edge's line. Of several crossings the farthest
            // counts.
            radius = std::max(radius, (a.x * way.y - a.y * way.x) / across);
        }
    }
}

double Reach::Towards(const vec3d& p) const {
    // Adding a whole turn keeps the index positive: -90 degrees gives 0.75 * 720 = 540.
    const double place = (std::atan2(p.y, p.x) / Turn + 1) * Steps, below = std::floor(place);
    const int step = static_cast<int>(below);
    const double a = m_radii[step % Steps], b = m_radii[(step + 1) % Steps];
    return a > 0 && b > 0 ? a + (b - a) * (place - below) : 0;
}

void Reach::Hold(vec3d& p) const {
    constexpr double Slack = 1e-3;  // between the steps
    const double radius = std::hypot(p.x, p.y), most = Towards(p);
    // A reach of 0 means unknown here, so the place stays.
    if (most <= 0 || radius <= most + Slack) return;
    p.x *= most / radius;
    p.y *= most / radius;
}

}  // namespace abutments
