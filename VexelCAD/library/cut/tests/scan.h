/*
 * Turns a generated phantom head scan into a mesh for the cut tests, copying points, colours,
 * texture coordinates and triangles one by one in their order, so that point data keep matching
 * the points.
 */
#pragma once

#include <vtkFloatArray.h>
#include <vtkPointData.h>
#include <vtkUnsignedCharArray.h>

#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "testing/phantom/head.h"

/// A scan of a jaw with its colours and texture coordinates.
inline xPolyDataPtr MakeScan(int triangleCount) {
    const phantom::Mesh made = phantom::Head().Scan({.triangles = triangleCount});
    vtkNew<vtkPoints> points;
    vtkNew<vtkUnsignedCharArray> colours;
    colours->SetName("colours");
    colours->SetNumberOfComponents(3);
    vtkNew<vtkFloatArray> texture;
    texture->SetName("texture");
    texture->SetNumberOfComponents(2);
    std::vector<ml::triangle_ids> triangles;
    for (const auto& p : made.points) points->InsertNextPoint(p[0], p[1], p[2]);
    for (const auto& c : made.colours) colours->InsertNextTypedTuple(c.data());
    for (const auto& t : made.texture) texture->InsertNextTypedTuple(t.data());
    for (const auto& [a, b, c] : made.triangles) triangles.push_back({a, b, c});
    xPolyDataPtr mesh = MakePolyData();
    mesh->SetPoints(points);
    mesh->SetPolys(ml::vtk::memory::make_polys(triangles));
    // A scan may come without colours or texture; an empty array stays off the mesh, as its length
    // wouldn't match the number of points.
    if (colours->GetNumberOfTuples() > 0) mesh->GetPointData()->SetScalars(colours);
    if (texture->GetNumberOfTuples() > 0) mesh->GetPointData()->SetTCoords(texture);
    return mesh;
}
