/*
 * Builds points, circles and line meshes for the curve tests and reads points back as vectors, so
 * that input and results can be written as plain values.
 */
#pragma once

#include <gmock/gmock.h>

#include "VexelCAD/library/curves/meshes/line_cells.h"
#include "VexelCAD/library/mesh/Points.h"
#include "VexelCAD/library/tests/shapes.h"

using ml::vec3d;

inline vtkSmartPointer<vtkPoints> MakePoints(const std::vector<vec3f>& all) {
    // New points hold floats by default, so Read() returns the same vec3f values.
    const auto points = vtkSmartPointer<vtkPoints>::New();
    for (const vec3f& p : all) points->InsertNextPoint(p.x, p.y, p.z);
    return points;
}

inline std::vector<vec3f> Read(vtkPoints* points) {
    const auto all = ml::vtk::range::points(points);
    return {all.begin(), all.end()};
}

/// From angle 0 counter-clockwise, without repeating the first point.
inline std::vector<vec3f> Circle(int count, float radius, vec3f center = {}) {
    std::vector<vec3f> all;
    for (int i = 0; i < count; ++i) {
        // The product is taken in double before rounding; a count of 4 gives 0, 90, 180 and 270
        // degrees.
        const float angle = static_cast<float>(2 * M_PI * i / count);
        all.push_back(center + vec3f(radius * std::cos(angle), radius * std::sin(angle), 0));
    }
    return all;
}

inline xPolyDataPtr MakeLines(const std::vector<ml::vtk::line_cells::curve>& curves) {
    xPolyDataPtr mesh = MakePolyData();
    ml::vtk::line_cells::write(curves, mesh.get());
    return mesh;
}

// Both sides are turned into vec3f, and a distance equal to the tolerance passes.
MATCHER_P2(IsNear, point, tolerance, "") {
    return distance(vec3f(arg), vec3f(point)) <= tolerance;
}
