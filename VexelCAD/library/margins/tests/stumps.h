#pragma once

#include <algorithm>

#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "testing/phantom/head.h"

/// A patient with teeth that are prepared for crowns.
inline phantom::Head MakePrepared(std::vector<int> stumps) {
    phantom::HeadOptions options;
    options.stumps = std::move(stumps);
    return phantom::Head(options);
}

inline xPolyDataPtr ToMesh(const phantom::Mesh& made) {
    vtkNew<vtkPoints> points;
    std::vector<ml::triangle_ids> triangles;
    for (const auto& p : made.points) points->InsertNextPoint(p[0], p[1], p[2]);
    for (const auto& t : made.triangles) triangles.push_back({t[0], t[1], t[2]});
    xPolyDataPtr mesh = MakePolyData();
    mesh->SetPoints(points);
    mesh->SetPolys(ml::vtk::memory::make_polys(triangles));
    return mesh;
}

/// The largest distance from the line to the true margin.
inline float MarginError(std::span<const ml::vec3f> line, const phantom::Line& truth) {
    float worst = line.empty() ? 1e9f : 0;
    for (const ml::vec3f& p : line) {
        float nearest = 1e9f;
        for (std::size_t i = 0; i < truth.size(); ++i) {
            const ml::vec3f a(truth[i].data()), way = ml::vec3f(truth[(i + 1) % truth.size()].data()) - a;
            nearest = std::min(nearest, distance(p, a + way * std::clamp(dot(p - a, way) / length2(way), 0.f, 1.f)));
        }
        worst = std::max(worst, nearest);
    }
    return worst;
}
