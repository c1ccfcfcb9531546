#pragma once

#include "VexelCAD/library/ml/rtree.h"

class vtkPoints;
class vtkTransform;
class xPolyData;

namespace xMeshLibrary {

/// Smooths a row of points: each becomes the mean of those up to `halfWindow` places away, `iterations` times. An
/// `open` row keeps its ends and cuts the windows there; a closed one wraps around. Rows shorter than one window and
/// negative numbers change nothing. With `normalize` the values are directions.
void SmoothPoints(float* points, long long count, int halfWindow, int iterations, bool open, bool normalize);
void SmoothPoints(vtkPoints* points, int halfWindow, int iterations, bool open);

/// The same along a surface, on which the points end. `transform`, which may be null, places the mesh.
void SmoothPoints(const ml::rtree::triangles& tree, xPolyData* mesh, vtkTransform* transform, vtkPoints* points,
                  int halfWindow, int iterations, bool open);

}  // namespace xMeshLibrary

namespace xArrayLibrary {
/// Gives unit length to each of `count` vectors; zero vectors stay.
void NormalizeArray3D(float* vectors, long long count);
}  // namespace xArrayLibrary
