#pragma once

#include <array>

#include "foundation/Job.h"

class vtkImageData;

namespace xVolumeLibrary {

/// Gives each voxel the highest value within a ball around it, or the lowest one: what is bright grows, or shrinks, and
/// keeps its values. The radius is in voxels along each axis. A cancel leaves the volume as it was.
void SpreadExtremes(vtkImageData* volume, const std::array<int, 3>& radius, bool highest, Job& job = Job::Silent());

}  // namespace xVolumeLibrary
