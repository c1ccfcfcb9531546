#pragma once

#include "VexelCAD/library/remesh/edit_mesh.h"

namespace ml::lin_alg {

/// The weighted squared distance from one or many planes, as a function of the place: x'Ax + 2 b'x + c.
struct triangle_quadric_t {
    double xx{}, xy{}, xz{}, yy{}, yz{}, zz{};
    vec3d b;
    double c{};

    /// `normal` needs unit length.
    static triangle_quadric_t plane(const vec3d& normal, const vec3d& point, double weight) {
        const double d = -dot(normal, point);
        const vec3d n = normal * weight;
        return {n.x * normal.x, n.x * normal.y, n.x * normal.z, n.y * normal.y,
                n.y * normal.z, n.z * normal.z, n * d,          weight * d * d};
    }
    triangle_quadric_t& operator+=(const triangle_quadric_t& q) {
        xx += q.xx, xy += q.xy, xz += q.xz, yy += q.yy, yz += q.yz, zz += q.zz;
        b += q.b, c += q.c;
        return *this;
    }
    friend triangle_quadric_t operator+(triangle_quadric_t p, const triangle_quadric_t& q) { return p += q; }

    double operator()(const vec3d& x) const {
        return x.x * (xx * x.x + 2 * (xy * x.y + xz * x.z + b.x)) + x.y * (yy * x.y + 2 * (yz * x.z + b.y)) +
               x.z * (zz * x.z + 2 * b.z) + c;
    }
    double trace() const { return xx + yy + zz; }

    /// The place of least value, drawn towards `near` with a force so small that it only matters where the planes leave
    /// the place open.
    vec3d best(const vec3d& near) const {
        const double pull = 1e-4 * trace();
        const double a = xx + pull, d = yy + pull, f = zz + pull;
        const vec3d right = near * pull - b;
        const double m0 = d * f - yz * yz, m1 = xz * yz - xy * f, m2 = xy * yz - xz * d;
        const double determinant = a * m0 + xy * m1 + xz * m2;
        if (!(determinant > 0)) return near;
        const double m3 = a * f - xz * xz, m4 = xy * xz - a * yz, m5 = a * d - xy * xy;
        return vec3d(m0 * right.x + m1 * right.y + m2 * right.z, m1 * right.x + m3 * right.y + m4 * right.z,
                     m2 * right.x + m4 * right.y + m5 * right.z) /
               determinant;
    }
};

}  // namespace ml::lin_alg

namespace ml::csg {
/// For each point the distance from the planes of its triangles, weighted by their areas, and from its outline.
buffer<lin_alg::triangle_quadric_t> point_quadrics(const edit_mesh& mesh);
}  // namespace ml::csg
