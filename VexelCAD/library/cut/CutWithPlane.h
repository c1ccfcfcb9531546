#pragma once

#include <variant>

#include "foundation/Result.h"

class vtkPlane;
class vtkTransform;
class xPolyData;

/// Cuts by planes and boxes. Crossed triangles are split exactly along the plane. Colours, texture coordinates and all
/// other attributes go with the pieces. After a failure the output is as it was; a side that holds nothing empties it.
/// The output may be the input.
namespace xMeshLibrary {

/// Keeps the side into which the normal points, or with `keepBelow` the other one. Points on the plane count as above,
/// so a body that stands on the plane stays whole. The normal needs no unit length.
Status CutWithPlane(xPolyData* mesh, const std::variant<float*, double*>& origin,
                    const std::variant<float*, double*>& normal, xPolyData* output, bool keepBelow);
Status CutWithPlane(xPolyData* mesh, vtkPlane* plane, xPolyData* output, bool keepBelow);
/// With the plane moved along its normal by `offset` times the normal's length. Points on it count as below.
Status ExtractMeshAbovePlane(xPolyData* mesh, const std::variant<double*, float*>& point,
                             const std::variant<double*, float*>& normal, xPolyData* output, bool keepBelow,
                             float offset);

/// What lies `inside` the box (xmin, xmax, ymin, ymax, zmin, zmax) or on its border, or else the rest. Attributes stay
/// behind.
Status CutWithBounds(xPolyData* mesh, xPolyData* output, const std::variant<double*, float*>& bounds, bool inside);
/// Trims `mesh` to the box around `bounding`, grown by `margin`. What reaches further towards -x stays. With a
/// transform the box is the one around the transformed meshes.
Status CutMeshWithBoundingMesh(xPolyData* bounding, xPolyData* mesh, vtkTransform* transform, const double& margin);

}  // namespace xMeshLibrary
