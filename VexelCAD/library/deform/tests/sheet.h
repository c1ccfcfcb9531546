/*
 * Builds a flat square grid mesh for tests, two triangles to a cell; `count` must be at least 2,
 * since the spacing divides by count - 1.
 */
#pragma once

#include "VexelCAD/library/tests/shapes.h"

/// A flat square of size 20 around the origin, `count` points a side.
inline xPolyDataPtr MakeSheet(int count) {
    std::vector<vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    for (int i = 0; i < count * count; ++i) {
        const float step = 20.f / static_cast<float>(count - 1);
        points.emplace_back(step * static_cast<float>(i % count) - 10, step * static_cast<float>(i / count) - 10, 0.f);
        // Points of the last column or row start no cell.
        if (i % count == count - 1 || i / count == count - 1) continue;
        triangles.push_back({i, i + 1, i + count + 1});
        triangles.push_back({i, i + count + 1, i + count});
    }
    return MakeMesh(points, triangles);
}
