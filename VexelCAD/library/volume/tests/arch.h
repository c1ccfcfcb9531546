/*
 * Turns the points and triangles of a simulated head scan into the mesh type the library works
 * with, converting element by element.
 */
#pragma once

#include "VexelCAD/library/tests/shapes.h"
#include "testing/phantom/head.h"

/// A scan of a jaw.
inline xPolyDataPtr MakeArch(const phantom::Head& head, const phantom::ScanOptions& options) {
    const phantom::Mesh scan = head.Scan(options);
    std::vector<vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    for (const auto& p : scan.points) points.emplace_back(p[0], p[1], p[2]);
    for (const auto& t : scan.triangles) triangles.push_back({t[0], t[1], t[2]});
    return MakeMesh(points, triangles);
}
inline xPolyDataPtr MakeArch(const phantom::ScanOptions& options) {
    // Built at the first call and then shared by all calls that name no head.
    static const phantom::Head head;
    return MakeArch(head, options);
}
