#pragma once

#include <vector>

#include "foundation/Job.h"
#include "foundation/Result.h"

class vtkImageData;
class xPolyData;

/// Moves the surface of a body of voxels out by `offset`, or in when that is below 0, where the values of its points
/// are below 0. Beside them it moves ever less, up to `transition` away. All lengths are in the body's frame.
/// `valuesPerMm`: how fast values rise into the body, below 0 where they fall.
Status OffsetArea(vtkImageData& volume, double valuesPerMm, xPolyData& surface, const std::vector<float>& values,
                  double offset, double transition, Job& job = Job::Silent());
