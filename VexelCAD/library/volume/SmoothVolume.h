#pragma once

class vtkImageData;

namespace xVolumeLibrary {

/// Smooths in place, each voxel with those up to two steps away along the axes. The two outermost layers keep their
/// values. `weights`, one a voxel, blend between the old value (0) and the smooth one (1). With `onlyLower` no voxel
/// grows.
void SmoothVolume(vtkImageData* volume, int iterations, const float* weights = nullptr, bool onlyLower = false);

}  // namespace xVolumeLibrary
