/*
 * Answers ray queries on triangles and nearest-point queries on segments. For triangles,
 * box_entries gives the t at which the ray enters each box of a node and triangle_test decides the
 * crossing, so the tree's search runs on t instead of squared distance. For segments it runs on
 * squared distances, with a lower bound per box when the query is a ray. Queries with a single
 * result keep a place in `id` while they search, and exchange it for the real id at the end.
 */
#include <algorithm>
#include <array>
#include <cmath>

#include "VexelCAD/library/ml/rtree_leaf.h"

namespace ml::rtree {
namespace {

/// Where a ray enters the four boxes of a node; infinity for those it misses.
class box_entries {
public:
    // tmax is held by reference: first_hit lowers its limit during the search, and later boxes are
    // cut off by the new value. The variable must outlive this object.
    box_entries(const ray& r, double tmin, const double& tmax) : m_tmin(static_cast<float>(tmin)), m_tmax(tmax) {
        for (int axis = 0; axis < 3; ++axis) {
            m_origin[axis] = r.origin[axis];
            const double d = r.direction[axis];
            // A direction of 0 gets a huge finite inverse, not infinity, because 0 * infinity
            // would be NaN for an origin in the plane of a box's side.
            m_inverse[axis] = std::abs(d) < 1e-300 ? std::copysign(1e300, d) : 1 / d;
        }
    }
    float4 operator()(const bvh::node& n) const {
        float4 result;
        for (int k = 0; k < 4; ++k) {
            double enter = m_tmin, leave = m_tmax;
            for (int axis = 0; axis < 3; ++axis) {
                // Sides at 2 and 4, with origin 0 and direction 2, give t from 1 to 2. With a
                // negative direction a and b change places, hence min and max below.
                const double a = (n.min[axis][k] - m_origin[axis]) * m_inverse[axis];
                const double b = (n.max[axis][k] - m_origin[axis]) * m_inverse[axis];
                enter = std::max(enter, std::min(a, b));
                leave = std::min(leave, std::max(a, b));
            }
            // A little slack, so that rounding never loses a flat box.
            result[k] = enter <= leave + 1e-12 * std::abs(leave) ? static_cast<float>(enter)
                                                                 : std::numeric_limits<float>::infinity();
        }
        return result;
    }

private:
    double m_origin[3], m_inverse[3];
    double m_tmin;
    const double& m_tmax;
};

/// Watertight: neighbours decide alike about the edge they share, so no ray slips through.
class triangle_test {
public:
    explicit triangle_test(const ray& r) : m_ray(r) {
        const vec3d size(std::abs(r.direction.x), std::abs(r.direction.y), std::abs(r.direction.z));
        // The longest axis becomes the divisor, so the shears stay within -1 and 1. Direction (1,
        // 2, 4) gives m_z = 2, m_x = 0, m_y = 1 and shears 0.25 and 0.5, which slide the ray onto
        // the m_z axis. A zero direction gives 0 / 0, so valid() must be asked before a test.
        m_z = size.z > size.x && size.z > size.y ? 2 : size.y > size.x ? 1 : 0;
        m_x = (m_z + 1) % 3;
        m_y = (m_z + 2) % 3;
        m_shearX = r.direction[m_x] / r.direction[m_z];
        m_shearY = r.direction[m_y] / r.direction[m_z];
    }

    bool valid() const { return m_ray.direction[m_z] != 0; }

    ray_hit operator()(int id, const vec3f& a, const vec3f& b, const vec3f& c) const {
        const vec3d pa = vec3d(a) - m_ray.origin, pb = vec3d(b) - m_ray.origin, pc = vec3d(c) - m_ray.origin;
        const double ax = pa[m_x] - m_shearX * pa[m_z], ay = pa[m_y] - m_shearY * pa[m_z];
        const double bx = pb[m_x] - m_shearX * pb[m_z], by = pb[m_y] - m_shearY * pb[m_z];
        const double cx = pc[m_x] - m_shearX * pc[m_z], cy = pc[m_y] - m_shearY * pc[m_z];
        // Each value is twice the signed area that the ray's point spans with one side: u with bc,
        // v with ca, w with ab. Swapping a side's ends only flips the sign, which is how
        // neighbours agree. Mixed signs mean outside; a zero goes with either sign, and both
        // facings count.
        const double u = cx * by - cy * bx, v = ax * cy - ay * cx, w = bx * ay - by * ax;
        if ((u < 0 || v < 0 || w < 0) && (u > 0 || v > 0 || w > 0)) return {};
        const double sum = u + v + w;
        // Without mixed signs, 0 means that all three are 0: the triangle is seen edge-on or has
        // no area.
        if (sum == 0) return {};
        const double t = (u * pa[m_z] + v * pb[m_z] + w * pc[m_z]) / (sum * m_ray.direction[m_z]);
        const double near = 1.4901161193847656e-8 * std::abs(sum);
        const bool onA = std::abs(u) <= near, onB = std::abs(v) <= near, onC = std::abs(w) <= near;
        using geom::feature;
        // A corner lies on two sides, so corners are tested before edges.
        const feature where = onB && onC   ? feature::corner_a
                              : onA && onC ? feature::corner_b
                              : onA && onB ? feature::corner_c
                              : onC        ? feature::edge_ab
                              : onA        ? feature::edge_bc
                              : onB        ? feature::edge_ca
                                           : feature::inside;
        return {id, t, m_ray.origin + m_ray.direction * t, where};
    }

private:
    ray m_ray;
    int m_x, m_y, m_z;
    double m_shearX, m_shearY;
};

}  // namespace

ray_hit triangles::first_hit(const ray& r, double tmin, double tmax) const {
    ray_hit best;
    const triangle_test test(r);
    if (!test.valid()) return best;
    double limit = tmax;
    m_tree.search_nearest(Anywhere, box_entries(r, tmin, limit), [&](int first, int count) {
        for (int i = first; i < first + count; ++i) {
            const auto [a, b, c] = at(i);
            const ray_hit hit = test(i, a, b, c);
            if (hit && hit.t >= tmin && hit.t <= limit && hit.t < best.t) {
                best = hit;
                limit = hit.t;
            }
        }
        // Clamped because the default limit doesn't fit a float, then raised by one step so that
        // rounding down can't cut off boxes that start at the limit: 1.000000001 becomes 1, then
        // about 1.00000012.
        return std::nextafter(static_cast<float>(std::min<double>(limit, Anywhere)), Anywhere);
    });
    if (best) best.id = m_tree.items()[best.id];
    return best;
}

std::vector<ray_hit> triangles::hits(const ray& r, double tmin, double tmax) const {
    std::vector<ray_hit> found;
    const triangle_test test(r);
    if (!test.valid()) return found;
    m_tree.search_nearest(Anywhere, box_entries(r, tmin, tmax), [&](int first, int count) {
        for (int i = first; i < first + count; ++i) {
            const auto [a, b, c] = at(i);
            const ray_hit hit = test(m_tree.items()[i], a, b, c);
            if (hit && hit.t >= tmin && hit.t <= tmax) found.push_back(hit);
        }
        // What was found must not narrow the search, as all crossings are wanted; tmax already
        // bounds it in box_entries.
        return Anywhere;
    });
    std::sort(found.begin(), found.end(),
              [](const ray_hit& a, const ray_hit& b) { return a.t != b.t ? a.t < b.t : a.id < b.id; });
    return found;
}

namespace {

closest_point ClosestOnSegment(const vec3d& q, int id, const vec3f& a, const vec3f& b) {
    const vec3d start(a), way = vec3d(b) - start;
    const double size2 = length2(way);
    // From (0, 0, 0) to (4, 0, 0) with q = (1, 2, 0), u is 4 / 16 = 0.25 and the squared distance
    // 4. A segment of no length counts as its start.
    const double u = size2 == 0 ? 0 : std::clamp(dot(q - start, way) / size2, 0., 1.);
    constexpr double Near = 1.4901161193847656e-8;
    const vec3d p = start + way * u;
    return {id, vec3f(p), static_cast<float>(distance2(q, p)),
            u <= Near       ? geom::feature::corner_a
            : u >= 1 - Near ? geom::feature::corner_b
                            : geom::feature::edge_ab};
}

}  // namespace

closest_point segments::closest(const vec3f& query, float limit2) const {
    closest_point best{-1, {}, limit2};
    m_tree.search_nearest(limit2, box_distances{query}, [&](int first, int count) {
        for (int i = first; i < first + count; ++i)
            if (const auto near = ClosestOnSegment(vec3d(query), i, m_ends[i][0], m_ends[i][1]);
                near.distance2 < best.distance2)
                best = near;
        return best.distance2;
    });
    if (best) best.id = m_tree.items()[best.id];
    return best;
}

closest_point segments::closest(const ray& r, float limit2) const {
    closest_point best{-1, {}, limit2};
    const double size2 = length2(r.direction);
    if (size2 == 0) return closest(vec3f(r.origin), limit2);
    // The ball around a box is at least this far from the ray.
    const auto distances = [&](const bvh::node& n) {
        float4 d;
        for (int k = 0; k < 4; ++k) {
            const box3f box = n.box(k);
            const vec3d v = vec3d(box.center()) - r.origin;
            const double along = std::max(0., dot(v, r.direction) / size2);
            // Half the diagonal is the ball's radius: a centre 5 from the ray with radius 2 gives
            // 3, squared 9. The result is reduced slightly so that rounding doesn't skip the
            // nearest segment.
            const double gap = length(v - r.direction * along) - 0.5 * length(vec3d(box.max) - vec3d(box.min));
            d[k] = gap > 0 ? static_cast<float>(gap * gap * (1 - 1e-6)) : 0;
        }
        return d;
    };
    m_tree.search_nearest(limit2, distances, [&](int first, int count) {
        for (int i = first; i < first + count; ++i) {
            // The closest pair of two lines, held within the segment and then within the ray.
            const vec3d a(m_ends[i][0]), e = vec3d(m_ends[i][1]) - a, w = r.origin - a;
            const double ee = length2(e), ed = dot(e, r.direction), den = size2 * ee - ed * ed;
            // Nearly parallel lines make `den` vanish, so they start from s = 0 and leave the rest
            // to the passes.
            double s = den > 1e-12 * size2 * ee ? (dot(e, w) * ed - dot(w, r.direction) * ee) / den : 0;
            s = std::max(s, 0.);
            closest_point near;
            for (int pass = 0; pass < 2; ++pass) {
                // Each pass takes the segment's nearest point to the ray's point, then moves s to
                // the ray's nearest point to that, never behind the origin.
                near = ClosestOnSegment(r.origin + r.direction * s, i, m_ends[i][0], m_ends[i][1]);
                s = std::max(0., dot(vec3d(near.point) - r.origin, r.direction) / size2);
            }
            // s has moved since `near` was computed, so the distance is measured again from the
            // final ray point.
            near.distance2 = static_cast<float>(distance2(vec3d(near.point), r.origin + r.direction * s));
            if (near.distance2 < best.distance2) best = near;
        }
        return best.distance2;
    });
    if (best) best.id = m_tree.items()[best.id];
    return best;
}

}  // namespace ml::rtree
