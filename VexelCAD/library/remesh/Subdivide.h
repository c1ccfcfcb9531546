#pragma once

#include <vector>

#include "foundation/Result.h"

class vtkPolyData;
class vtkTransform;
class xPolyData;

namespace xMeshLibrary {

/// Halves every edge longer than `length`, `passes` times. Edges between two points that are both protected (one byte a
/// point, non-zero) stay whole; the bytes are extended with 0 for new points. With a transform, lengths are those of
/// the transformed mesh. The mesh keeps points and triangles only.
void Subdivide(xPolyData* mesh, std::vector<unsigned char>& protection, vtkTransform* transform, float length,
               int passes);

/// Halves edges until none is longer than `length`.
Status AdaptiveSubdivide(xPolyData* in, xPolyData* out, float length);
/// Halves the edges that are longer than `length` once, but none on the boundary.
Status AdaptiveSubdivideBoundaryProtection(xPolyData* in, xPolyData* out, float length);

}  // namespace xMeshLibrary

namespace ml::vtk::poly {
/// One pass of xMeshLibrary::Subdivide into another mesh, or the same.
void subdivide(vtkPolyData* input, vtkPolyData* output, std::vector<unsigned char>& mask, float length);
}  // namespace ml::vtk::poly
