/*
 * Answers questions about a closed outline by laying it flat on two axes of its plane. The
 * constructor makes the axes and a flat copy of the points, on which the inside test and the ray
 * cast work. The search for the nearest point uses the points in space instead.
 */
#include "VexelView/positioning/BoneContour.h"

namespace positioning {

BoneContour::BoneContour(Contour points, const Plane& plane) : m_points(std::move(points)) {
    const Vec& n = plane.normal;
    // The helper axis must not be nearly parallel to the normal, or the cross product would come
    // close to zero.
    m_x = ml::normalized(ml::cross(n, std::abs(n.x) < 0.7 ? Vec(1, 0, 0) : Vec(0, 1, 0)));
    m_y = ml::cross(n, m_x);
    for (const Vec& p : m_points) m_flat.push_back(Flatten(p));
    if (!m_flat.empty()) m_flat.push_back(m_flat.front());
}

bool BoneContour::IsInside(const Vec& point) const {
    if (size() <= 2) return false;
    const auto [x, y] = Flatten(point);
    bool inside = false;
    for (int i = 0; i < size(); ++i) {
        const auto& [ax, ay] = m_flat[i];
        const auto& [bx, by] = m_flat[i + 1];
        // With ends at heights 0 and 2 a segment counts for y = 0 but not for y = 2, so a shared
        // corner isn't counted twice. A level segment never passes, which keeps the divisor from
        // being zero.
        if ((y >= by) == (y < ay) && x < (ax - bx) * (y - by) / (ay - by) + bx) inside = !inside;
    }
    return inside;
}

std::optional<double> BoneContour::Cast(const Vec& origin, const Vec& direction, double least, double most) const {
    const auto [x, y] = Flatten(origin);
    const auto [dx, dy] = Flatten(direction);
    double best = most;
    bool found = false;
    double before = m_flat.empty() ? 0 : (m_flat[0][0] - x) * dy - (m_flat[0][1] - y) * dx;
    for (int i = 0; i < size(); ++i) {
        // The sides of the ray's line on which the segment's ends lie.
        const auto& [ax, ay] = m_flat[i];
        const auto& [bx, by] = m_flat[i + 1];
        const double after = (bx - x) * dy - (by - y) * dx;
        if ((before <= 0) != (after <= 0)) {
            // The sides differ, so the divisor isn't zero. Values of 3 and -1 put the crossing at
            // 3 / 4 of the segment.
            const double part = before / (before - after);
            const double t = (ax + (bx - ax) * part - x) * dx + (ay + (by - ay) * part - y) * dy;
            if (t >= least && t <= best) {
                best = t;
                found = true;
            }
        }
        before = after;
    }
    return found ? std::optional(best) : std::nullopt;
}

auto BoneContour::NearestTo(const Vec& point) const -> Nearest {
    Nearest best;
    for (int i = 0; i < size(); ++i) {
        const Vec &a = m_points[i], way = m_points[(i + 1) % size()] - a;
        const double length2 = ml::length2(way);
        // Repeated points would divide by zero below. A contour of a single point therefore keeps
        // segment -1.
        if (length2 == 0) continue;
        const Vec p = a + way * std::clamp(ml::dot(point - a, way) / length2, 0.0, 1.0);
        if (const double d = ml::distance2(p, point); d < best.distance2) best = {i, p, d};
    }
    return best;
}

}  // namespace positioning
