#pragma once

#include <memory>
#include <optional>
#include <variant>

#include "VexelCAD/library/mesh/xPolyData.h"

class vtkImageData;

namespace xVolumeLibrary {

/// Turns a volume so that three directions, of unit length and at right angles, become its axes. It turns about the
/// centre, or about its own one. With `keepGrid` the volume keeps its box, and what leaves it is lost; else the box
/// grows. New voxels take the lowest value there was. Returns the transform from old places to new ones.
std::unique_ptr<vtkTransform, vtkDeleter<vtkTransform>> ReOrientateVolume(
    vtkImageData* volume, bool keepGrid, const std::variant<double*, float*>& x, const std::variant<double*, float*>& y,
    const std::variant<double*, float*>& z, const std::optional<std::variant<double*, float*>>& center = std::nullopt);

}  // namespace xVolumeLibrary
