#pragma once

#include <algorithm>
#include <random>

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

/// A round stump whose edge turns by little, with the gum close beside it: as sharp as `profile` says, from the top to
/// the gum, as distances from the axis and heights. `noise` is the standard deviation of its points.
inline xPolyDataPtr MakeRoundStump(const std::vector<std::array<float, 2>>& profile, float spacing, float noise) {
    const int around = static_cast<int>(6.2831853f * 4 / spacing);
    vtkNew<vtkPoints> points;
    std::vector<ml::triangle_ids> triangles;
    std::mt19937 random(1);
    std::normal_distribution<float> off;
    const auto addRow = [&](float radius, float height) {
        const long long row = points->GetNumberOfPoints();
        for (int i = 0; i < around; ++i) {
            // Rows are turned against each other.
            const float a = (static_cast<float>(i) + (row / around % 2 ? 0.5f : 0)) * 6.2831853f / around;
            const float r = radius + noise * off(random);
            points->InsertNextPoint(r * std::cos(a), r * std::sin(a), height + noise * off(random));
            const long long next = (i + 1) % around;
            if (row == 0) continue;
            triangles.push_back({row - around + i, row + i, row - around + next});
            triangles.push_back({row - around + next, row + i, row + next});
        }
    };
    for (std::size_t k = 0; k + 1 < profile.size(); ++k) {
        const auto [r0, z0] = profile[k];
        const auto [r1, z1] = profile[k + 1];
        const int steps = std::max(1, static_cast<int>(std::hypot(r1 - r0, z1 - z0) / spacing));
        for (int s = 0; s < steps; ++s) {
            const float t = static_cast<float>(s) / static_cast<float>(steps);
            addRow(r0 + t * (r1 - r0), z0 + t * (z1 - z0));
        }
    }
    xPolyDataPtr mesh = MakePolyData();
    mesh->SetPoints(points);
    mesh->SetPolys(ml::vtk::memory::make_polys(triangles));
    return mesh;
}
