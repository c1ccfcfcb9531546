#pragma once

#include <memory>

#include "VexelCAD/library/mesh/xPolyData.h"

class vtkImageData;

/// Transforms about the centre of a volume.
namespace xVolumeLibrary {

enum class TAxis : int { X, Y, Z };

/// Mirrors along the axis. Any other axis gives the identity, here and below.
std::unique_ptr<vtkTransform, vtkDeleter<vtkTransform>> GetFlipMatrix(vtkImageData* volume, TAxis axis);
/// Turns about the axis, by degrees, counter-clockwise when looked at from its end.
std::unique_ptr<vtkTransform, vtkDeleter<vtkTransform>> GetRotationMatrix(vtkImageData* volume, TAxis axis,
                                                                          double angle);

}  // namespace xVolumeLibrary
