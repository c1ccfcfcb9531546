/*
 * Builds a closed tetrahedron of four points and four triangles as test input; each triangle lists
 * its corners so that its normal points out of the body.
 */
#pragma once

#include "VexelCAD/library/mesh/xPolyData.h"

inline xPolyDataPtr Tetrahedron() {
    xPolyDataPtr mesh = MakePolyData();
    vtkNew<vtkPoints> points;
    for (const auto& p : {std::array{0., 0., 0.}, {10., 0., 0.}, {0., 10., 0.}, {0., 0., 10.25}})
        points->InsertNextPoint(p.data());
    vtkNew<vtkCellArray> triangles;
    for (const auto& ids : {std::array<vtkIdType, 3>{0, 2, 1}, {0, 1, 3}, {0, 3, 2}, {1, 2, 3}})
        triangles->InsertNextCell(3, ids.data());
    mesh->SetPoints(points);
    mesh->SetPolys(triangles);
    return mesh;
}
