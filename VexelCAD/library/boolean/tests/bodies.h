/*
 * Makes and measures bodies for the tests: `Placed` and `Joined` prepare input, `Volume` and
 * `IsClosed` judge results.
 */
#pragma once

#include <algorithm>
#include <map>

#include "VexelCAD/library/tests/shapes.h"

// Scales about the origin, then shifts. It changes the mesh it's given.
inline xPolyDataPtr Placed(xPolyDataPtr mesh, const vec3f& by, float scale = 1) {
    for (vec3f& p : mesh->Points()) p = p * scale + by;
    mesh->PointsModified();
    return mesh;
}

/// Both as parts of one mesh.
inline xPolyDataPtr Joined(const xPolyDataPtr& a, const xPolyDataPtr& b) {
    std::vector<vec3f> points(a->Points().begin(), a->Points().end());
    std::vector<ml::triangle_ids> triangles(a->Triangles().begin(), a->Triangles().end());
    const auto start = static_cast<long long>(points.size());
    points.insert(points.end(), b->Points().begin(), b->Points().end());
    for (const auto& [i, j, k] : b->Triangles()) triangles.push_back({i + start, j + start, k + start});
    return MakeMesh(points, triangles);
}

// Adds up signed tetrahedra between the origin and each triangle. For a closed mesh the parts
// outside cancel, and the sum is positive if the triangles face outwards.
inline double Volume(vtkPolyData* mesh) {
    double volume = 0;
    const auto points = ml::vtk::range::points(mesh);
    for (const auto& [a, b, c] : ml::vtk::range::triangles(mesh))
        volume += dot(ml::vec3d(points[a]), cross(ml::vec3d(points[b]), ml::vec3d(points[c]))) / 6;
    return volume;
}

/// Each edge is used as often in one direction as in the other.
inline bool IsClosed(vtkPolyData* mesh) {
    std::map<std::pair<long long, long long>, int> uses;
    for (const auto& t : ml::vtk::range::triangles(mesh))
        for (int i = 0; i < 3; ++i) {
            const auto a = t[i], b = t[(i + 1) % 3];
            // Both directions share one key, so an edge used once each way ends at 1 - 1 = 0.
            uses[std::minmax(a, b)] += a < b ? 1 : -1;
        }
    return std::all_of(uses.begin(), uses.end(), [](const auto& edge) { return edge.second == 0; });
}
