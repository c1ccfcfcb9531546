/*
 * Finds how far one convex hull must move along the line of centres to touch another. Points stay
 * in the tooth's own frame, so a moved tooth needs another pose but no new hull. Each pair becomes
 * one body of differences, which is only asked for its farthest point in a direction, and a ray
 * from its centre towards the origin gives the distance.
 */
#include "VexelCAD/library/teeth/ToothHull.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "VexelCAD/library/mesh/xPolyData.h"

namespace teeth {

using ml::cross;
using ml::dot;
using ml::vec3d;
using ml::vec3f;

ToothHull::ToothHull(xPolyData* placed, const ToothPose& pose) {
    const ToothPose back = pose.Inverse();
    vec3d low, high;
    const auto points = placed->Points();
    if (!points.empty()) low = high = back(vec3d(points[0]));
    m_x.reserve(points.size()), m_y.reserve(points.size()), m_z.reserve(points.size());
    for (const vec3f& point : points) {
        const vec3d p = back(vec3d(point));
        m_x.push_back(static_cast<float>(p.x));
        m_y.push_back(static_cast<float>(p.y));
        m_z.push_back(static_cast<float>(p.z));
        low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
        high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
    }
    // The middle of the bounding box, not the mean of the points, so a densely meshed patch
    // doesn't pull it aside.
    m_centre = (low + high) / 2;
}

// Tries every point, inner ones too: the farthest is always a corner of the hull, which therefore
// needn't be built. Among equals the first wins.
vec3d ToothHull::Farthest(const vec3d& direction) const {
    const vec3f d(ml::normalized(direction));
    float most = -std::numeric_limits<float>::max();
    std::size_t best = 0;
    for (std::size_t i = 0; i < m_x.size(); ++i) {
        const float reach = m_x[i] * d.x + m_y[i] * d.y + m_z[i] * d.z;
        if (reach > most) most = reach, best = i;
    }
    return m_x.empty() ? vec3d() : vec3d(m_x[best], m_y[best], m_z[best]);
}

namespace {

/// All differences between a point of the second hull and one of the first: a convex body, too. The hulls touch when
/// the origin lies on its surface.
class Difference {
public:
    Difference(const ToothHull& first, const ToothPose& firstPose, const ToothHull& second, const ToothPose& secondPose)
        : m_first(first),
          m_second(second),
          m_firstPose(firstPose),
          m_secondPose(secondPose),
          m_centre(secondPose(second.Centre()) - firstPose(first.Centre())) {}

    const vec3d& Centre() const { return m_centre; }
    /// From the centre.
    vec3d Farthest(const vec3d& d) const {
        return Reach(m_second, m_secondPose, d) - Reach(m_first, m_firstPose, -d) - m_centre;
    }

private:
    static vec3d Reach(const ToothHull& hull, const ToothPose& pose, const vec3d& d) {
        // These dot products apply the transposed pose, not its inverse, which keeps the choice of
        // point right when the axes are scaled.
        return pose(hull.Farthest({dot(pose.x, d), dot(pose.y, d), dot(pose.z, d)}));
    }
    const ToothHull &m_first, &m_second;
    const ToothPose &m_firstPose, &m_secondPose;
    vec3d m_centre;
};

/// Where a ray from the centre leaves the body: a triangle of its points that the ray passes is pushed outwards until
/// it lies on the surface.
double Exit(const Difference& body, const vec3d& ray) {
    constexpr double tolerance = 5e-5;
    vec3d a = body.Farthest(ray);
    vec3d normal = cross(a, ray);
    // The farthest point lies on the ray itself, so its distance is the exit, and no normal could
    // be made from the two.
    if (ml::length(normal) < 1e-9 * ml::length(a)) return dot(a, ray);
    vec3d b = body.Farthest(normal);
    normal = cross(a, b);
    if (dot(normal, ray) < 0) std::swap(a, b), normal = -normal;
    vec3d c;
    // Turns the triangle about the centre until the ray passes through it: when the ray runs
    // outside the side of a and c, c replaces b, and outside that of c and b it replaces a.
    for (int n = 0; n < 100; ++n) {
        c = body.Farthest(normal);
        if (dot(cross(a, c), ray) > 1e-12) {
            b = c, normal = cross(a, c);
        } else if (dot(cross(c, b), ray) > 1e-12) {
            a = c, normal = cross(c, b);
        } else {
            break;
        }
    }
    double exit = 0;
    for (int n = 0; n < 200; ++n) {
        normal = ml::normalized(cross(b - a, c - a));
        const double slope = dot(normal, ray);
        if (slope < 1e-9) break;
        const vec3d d = body.Farthest(normal);
        // The plane through d touches the body from outside, so the ray never crosses it before
        // the surface. The triangle lies inside the body, so once the gap between both, measured
        // along the ray, is below the tolerance, the surface is enclosed.
        exit = dot(d, normal) / slope;
        if (dot(d - a, normal) < tolerance * slope) break;
        const vec3d side = cross(ray, d);
        if (dot(a, side) > 0)
            (dot(b, side) > 0 ? a : c) = d;
        else
            (dot(c, side) > 0 ? b : a) = d;
    }
    return exit;
}

}  // namespace

double WayToContact(const ToothHull& first, const ToothPose& firstPose, const ToothHull& second,
                    const ToothPose& secondPose) {
    const Difference body(first, firstPose, second, secondPose);
    const double apart = ml::length(body.Centre());
    // The origin lies `apart` from the centre on this ray. For balls of radius 4 with centres 7
    // apart, the exit is at 8 and the way is 1; with centres 10 apart it is -2.
    return Exit(body, -ml::normalized(body.Centre())) - apart;
}

}  // namespace teeth
