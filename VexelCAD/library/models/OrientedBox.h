/*
 * Measures a mesh along three axes and builds closed box meshes from corners in the same
 * coordinates. For perpendicular axes of unit length the two fit together, so a box made from
 * measured bounds lies tightly around the body.
 */
#pragma once

#include <vtkPoints.h>

#include <array>
#include <vector>

#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/box.h"

/// Between two corners, measured along three axes across each other.
struct Box {
    ml::vec3d min, max;
};

inline ml::box3f BoundsAlong(xPolyData* body, const std::array<ml::vec3d, 3>& axes) {
    ml::box3f bounds;
    for (const ml::vec3f& p : body->Points())
        bounds.add(
            ml::vec3f(ml::vec3d(dot(ml::vec3d(p), axes[0]), dot(ml::vec3d(p), axes[1]), dot(ml::vec3d(p), axes[2]))));
    return bounds;
}

/// Facing outwards for axes that turn like x, y and z. They mustn't touch each other.
inline xPolyDataPtr MakeBoxes(const std::vector<Box>& boxes, const std::array<ml::vec3d, 3>& axes) {
    // The bits of a corner's number choose its side: 1 for the first axis, 2 for the second, 4 for
    // the third. Corner 5 thus has max.x, min.y and max.z. Swapping min and max along one axis
    // would turn the faces inwards.
    constexpr ml::triangle_ids Sides[]{{0, 2, 3}, {0, 3, 1}, {4, 5, 7}, {4, 7, 6}, {0, 1, 5}, {0, 5, 4},
                                       {2, 6, 7}, {2, 7, 3}, {0, 4, 6}, {0, 6, 2}, {1, 3, 7}, {1, 7, 5}};
    vtkNew<vtkPoints> corners;
    std::vector<ml::triangle_ids> triangles;
    for (const Box& box : boxes) {
        // Read before this box's corners go in, so the second box counts from 8.
        const long long first = corners->GetNumberOfPoints();
        for (const auto& [a, b, c] : Sides) triangles.push_back({first + a, first + b, first + c});
        for (int i = 0; i < 8; ++i)
            corners->InsertNextPoint((axes[0] * (i & 1 ? box.max.x : box.min.x) +
                                      axes[1] * (i & 2 ? box.max.y : box.min.y) +
                                      axes[2] * (i & 4 ? box.max.z : box.min.z))
                                         .data());
    }
    xPolyDataPtr mesh = MakePolyData();
    mesh->SetPoints(corners);
    mesh->SetPolys(ml::vtk::memory::make_polys(triangles));
    return mesh;
}
