#pragma once

class vtkPoints;
class xPolyData;

namespace xMeshLibrary {

/// Carries a closed curve onto a surface, outwards from a centre, or from the line through it along an axis and at
/// right angles to that. Without a centre it is that of the mesh's box. Points that meet no surface within 1000 are
/// left out; when none does the output stays as it was. Each pass then draws the curve back along the surface towards
/// the given one. The mesh isn't changed.
void ProjectCurveOnMeshViaCenter(vtkPoints* curve, xPolyData* mesh, vtkPoints* projected, int passes,
                                 const double* center, const double* axis);

}  // namespace xMeshLibrary
