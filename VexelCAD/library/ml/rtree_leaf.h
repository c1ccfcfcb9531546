#pragma once

#include "VexelCAD/library/ml/float4.h"
#include "VexelCAD/library/ml/rtree.h"

namespace ml::rtree {

/// The corners of a leaf's triangles, side by side.
struct triangles::leaf {
    vec3x4 a, b, c;

    /// Squared distances from a point. Each belongs to a point that lies on its triangle, so that a sliver, whose
    /// plane is uncertain, is never taken for nearer than it is.
    float4 distances2(const vec3f& q) const {
        const vec3x4 pa = a - q, ab = b - a, ac = c - a, bc = c - b;
        const float4 abab = dot(ab, ab), abac = dot(ab, ac), acac = dot(ac, ac), bcbc = dot(bc, bc);
        const float4 ap = -dot(ab, pa), cp = -dot(ac, pa);
        const auto size2 = [](const vec3x4& v) { return dot(v, v); };
        // A side of no length gives 0 / 0, which the clamp turns into one of its ends.
        const float4 toAb = size2(pa + ab * clamp01(ap / abab));
        const float4 toAc = size2(pa + ac * clamp01(cp / acac));
        const vec3x4 pb = b - q;
        const float4 toBc = size2(pb + bc * clamp01(-dot(bc, pb) / bcbc));
        const float4 det = abab * acac - abac * abac;
        const float4 v = (acac * ap - abac * cp) / det, w = (abab * cp - abac * ap) / det;
        const float4 inside = size2(pa + ab * v + ac * w);
        const float4 edges = min4(min4(toAb, toAc), toBc);
        return (v > 0) & (w > 0) & (v + w < 1) & (inside < edges) ? inside : edges;
    }
};

inline triangles::corners_type triangles::at(int place) const {
    const leaf& l = m_leaves[place / bvh::LeafSize];
    const int lane = place % bvh::LeafSize;
    return {l.a[lane], l.b[lane], l.c[lane]};
}

inline box3f triangles::box_at(int place) const {
    const auto [a, b, c] = at(place);
    box3f box;
    box.add(a);
    box.add(b);
    box.add(c);
    return box;
}

}  // namespace ml::rtree
