/*
 * Moves points by copying them to the output if needed, then transforming that in place; the three
 * overloads end in the one that takes a matrix.
 */
#include "VexelCAD/vtk/xTransform.h"

#include <vtkObjectFactory.h>

#include "VexelCAD/library/mesh/Points.h"
#include "VexelCAD/library/mesh/TransformPoints.h"

vtkStandardNewMacro(xTransform);

void xTransform::TransformPoints(vtkPoints* in, vtkPoints* out) {
    if (!in || !out || in->GetNumberOfPoints() == 0) return;
    if (in != out) xMeshLibrary::CopyPoints(in, out);
    TransformPoints(out, this, false);
}

void xTransform::TransformPoints(vtkPoints* points, vtkTransform* transform, bool inverse) {
    // Pending operations enter the matrix only here, so this precedes reading it.
    transform->Update();
    TransformPoints(points, transform->GetMatrix()->GetData(), inverse);
}

void xTransform::TransformPoints(vtkPoints* points, const double* matrix, bool inverse) {
    if (!points || points->GetNumberOfPoints() == 0) return;
    xMeshLibrary::TransformPoints(points, matrix, inverse);
    points->Modified();
}
