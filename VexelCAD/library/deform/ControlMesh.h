#pragma once

class vtkPoints;
class xPolyData;

/// Simple closed bodies, which replace the output's points and triangles.
namespace xMeshLibrary {

/// A cage between a closed curve and the rectangle at the box's last z, which may be its lowest. Rings of `columns`
/// points lie between them; `reduced` keeps the first `innerRings` + 1 and the one on the box. Points 0 and 1 are the
/// centres of both ends; the columns follow, ring by ring. The curve is turned and started to fit the rectangle.
/// Nothing is made when the curve or the rectangle, of 4 x `divisions` points, has fewer points than columns.
bool ControlMesh(const double* bounds, vtkPoints* curve, const float* axis, int columns, int divisions, int rings,
                 int innerRings, bool reduced, xPolyData* output);

/// The box as a mesh that faces outward, with edges no longer than `edgeLength` if that is above 0.
void BoundsMesh(xPolyData* output, const double* bounds, double edgeLength);

}  // namespace xMeshLibrary
