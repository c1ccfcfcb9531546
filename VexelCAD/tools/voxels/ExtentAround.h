#pragma once

#include <vector>

#include "VexelCAD/document/volumes/VoxelExtent.h"
#include "VexelCAD/library/ml/vec3.h"

class vtkImageData;

/// The voxels up to `around` beside places in the volume's frame, and two more. Never its border, which closes the
/// body.
VoxelExtent ExtentAround(vtkImageData& volume, const std::vector<ml::vec3f>& places, double around);
