#pragma once

class vtkImageData;
class vtkTransform;

/// Folds the second volume into the first, which keeps the larger or else the smaller value at each voxel. Both hold
/// the same type of values, or nothing changes.
namespace xVolumeLibrary {

/// Voxel by voxel. Volumes of different sizes leave the first as it is.
void VolumeMerge(vtkImageData* volume, vtkImageData* other, bool larger);
/// Place by place; each transform leads from its volume into a common frame. What lies outside the second volume, or
/// holds its lowest value, changes nothing.
void VolumeMerge(vtkImageData* volume, vtkTransform* place, vtkImageData* other, vtkTransform* otherPlace, bool larger);

}  // namespace xVolumeLibrary
