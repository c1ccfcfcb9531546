/*
 * Shared measures that hold a result mesh against its original, and the open bowl that several
 * tests start from. Places and RimPlaces turn points into sorted sets of coordinates, so meshes
 * can be compared although their points are numbered differently.
 */
#pragma once

#include <set>

#include "VexelCAD/library/tests/shapes.h"

inline bool IsClosed(xPolyData& mesh) {
    return ml::topology::is_closed(mesh.Triangles(), *mesh.point_poly_connectivity()) &&
           ml::topology::is_manifold(mesh.Triangles(), *mesh.point_poly_connectivity());
}

/// The largest distance of a point of either mesh from the other.
inline float Deviation(xPolyData& a, xPolyData& b) {
    float most = 0;
    // Compares squares and takes the root once at the end. Both directions are needed: a mesh that
    // lacks a part is still close to the whole one, but not the other way round.
    for (const vec3f& p : a.Points()) most = std::max(most, b.polygon_tree()->closest(p).distance2);
    for (const vec3f& p : b.Points()) most = std::max(most, a.polygon_tree()->closest(p).distance2);
    return std::sqrt(most);
}

/// Triangles that face away from the surface next to them.
inline int CountFlipped(xPolyData& mesh, xPolyData& original) {
    const auto normal = [](xPolyData& m, const ml::triangle_ids& t) {
        return cross(m.Points()[t[1]] - m.Points()[t[0]], m.Points()[t[2]] - m.Points()[t[0]]);
    };
    int flipped = 0;
    for (const auto& t : mesh.Triangles()) {
        const vec3f middle = (mesh.Points()[t[0]] + mesh.Points()[t[1]] + mesh.Points()[t[2]]) / 3.f;
        const int nearest = original.polygon_tree()->closest(middle).id;
        // Only the sign matters, so the normals aren't scaled to length 1. A triangle without area
        // gives 0 and counts as flipped.
        flipped += dot(normal(mesh, t), normal(original, original.Triangles()[nearest])) <= 0;
    }
    return flipped;
}

using PointSet = std::multiset<std::array<float, 3>>;
/// The places of the points that the test is true for.
PointSet Places(xPolyData& mesh, auto&& test) {
    PointSet places;
    for (int i = 0; i < mesh.GetNumberOfPoints(); ++i)
        if (const vec3f& p = mesh.Points()[i]; test(i)) places.insert({p.x, p.y, p.z});
    return places;
}
inline PointSet RimPlaces(xPolyData& mesh) {
    // A rim point ends more than one border edge; the set makes it count once.
    std::set<int> rim;
    for (const auto& [a, b] : ml::topology::compute_boundary_edges(mesh.Triangles(), *mesh.point_poly_connectivity()))
        rim.insert({a, b});
    return Places(mesh, [&](int i) { return rim.count(i) > 0; });
}

/// A wavy ball without its top.
inline xPolyDataPtr MakeBowl(int rings) {
    const xPolyDataPtr ball = MakeBall(rings, 10, {}, 0.5f);
    std::vector<ml::triangle_ids> open;
    for (const auto& t : ball->Triangles())
        if (ball->Points()[t[0]].z < 5) open.push_back(t);
    return MakeMesh({ball->Points().begin(), ball->Points().end()}, open);
}
