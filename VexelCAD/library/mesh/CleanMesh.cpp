/*
 * Cleans triangles through clean_polys_mesh and curves through VTK's filter; CleanMesh picks the
 * route by `lines`. The curve route ends in CopyMesh, which passes on lines and, if wanted,
 * attributes.
 */
#include "VexelCAD/library/mesh/CleanMesh.h"

#include <vtkCleanPolyData.h>

#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/clean_polys.h"
#include "VexelCAD/library/mesh/xPolyData.h"

namespace xMeshLibrary {

void CleanPolys(vtkPolyData* input, vtkPolyData* output, float tolerance, bool withData) {
    if (!input || !output || input->GetNumberOfPoints() < 1 || input->GetNumberOfPolys() < 1) return;
    tolerance = tolerance > 0 ? tolerance : 0;  // undefined and negative ones count as 0
    if (dynamic_cast<xPolyData*>(input)) return ml::vtk::clean_polys_mesh(input, output, tolerance, withData);
    // Other mesh types are wrapped in an xPolyData by a shallow copy, which shares the arrays
    // instead of duplicating them.
    vtkNew<xPolyData> mesh;
    mesh->ShallowCopy(input);
    ml::vtk::clean_polys_mesh(mesh, output, tolerance, withData);
}

void CleanMesh(vtkPolyData* input, vtkPolyData* output, bool lines, bool withData, std::optional<float> tolerance) {
    if (!lines) return CleanPolys(input, output, tolerance.value_or(DefaultPolyTolerance), withData);
    if (!input || !output) return;
    vtkNew<vtkCleanPolyData> filter;
    vtkNew<vtkPolyData> source;  // the output may be the input
    source->ShallowCopy(input);
    filter->SetInputData(source);
    // A given tolerance is a length. Otherwise it is a fraction of the bounding box diagonal: a
    // diagonal of 500 gives 0.0005.
    filter->SetToleranceIsAbsolute(tolerance.has_value());
    if (tolerance)
        filter->SetAbsoluteTolerance(*tolerance);
    else
        filter->SetTolerance(1e-6);
    filter->Update();
    CopyMesh(filter->GetOutput(), output, true, withData);
}

}  // namespace xMeshLibrary
