#pragma once

#include <vtkSmartPointer.h>

class vtkImageData;

/// Keeps a body of voxels within a reference shape while it is worked on. Values are above 0 inside the body, or with
/// `flipped` below 0.
namespace xVolumeLibrary {

/// The shape that the volume has now, `offset` smaller: for a volume with the same size and type of values.
vtkSmartPointer<vtkImageData> MakeVolumeMask(vtkImageData* volume, double offset);

/// Cuts the body back to the mask's shape where it reaches beyond. What lies deeper inside the mask than two voxels
/// stays as it is. A mask of another size changes nothing.
void ApplyVolumeMask(vtkImageData* volume, vtkImageData* mask, bool flipped = false);

}  // namespace xVolumeLibrary
