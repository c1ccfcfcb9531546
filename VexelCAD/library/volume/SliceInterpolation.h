#pragma once

#include "foundation/Job.h"
#include "foundation/Result.h"

class vtkImageData;

namespace xVolumeLibrary {

/// Completes a body that was drawn in some parallel slices only: each gap between two of them gets the shapes between
/// theirs. The body is above 0, and its values rise by `valuesPerMm` into it. Fails, and changes nothing, when it isn't
/// clear in which direction the slices lie, or when there is no gap.
Status InterpolateBetweenSlices(vtkImageData* volume, double valuesPerMm, Job& job = Job::Silent());

}  // namespace xVolumeLibrary
