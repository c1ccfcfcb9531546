#pragma once

#include "foundation/Result.h"

class vtkImageData;

namespace xVolumeLibrary {

/// Smooths a float volume of one component with a Gaussian of `sigma` millimetres on all axes; beyond its border a
/// volume goes on as it ends. The output, which may be the input, is replaced. A sigma of 0 or less only copies. Other
/// volumes fail and leave the output as it was.
Status RecursiveGaussianFilter(vtkImageData* input, float sigma, vtkImageData* output);

}  // namespace xVolumeLibrary
