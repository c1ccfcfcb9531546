#pragma once

#include <span>

class vtkPolyData;

namespace ml::vtk::poly {

/// Puts meshes one behind the other; points that coincide stay apart. With `attributes` the output gets the data that
/// all of them have, in the same role or under the same name. Without meshes the output stays as it was; it may be one
/// of them.
void concat(std::span<vtkPolyData* const> meshes, vtkPolyData* output, bool attributes);

}  // namespace ml::vtk::poly
