#pragma once

#include "VexelCAD/library/volume/TDrawOperation.h"

class vtkImageData;

/// Contours drawn into the slice across an axis of a label volume, whose values are positive inside. A contour comes as
/// an image of the slice: one value a pixel, the lower axis fastest, with the signed distance to the contour, positive
/// inside. Only the index along the axis counts.
namespace xVolumeLibrary {

/// Whether every voxel of the slice is negative. False for a slice that the volume doesn't have.
bool VolumeSliceEmpty(vtkImageData* volume, const int* index, int axis);

/// Whether the label reaches outside the contour.
bool VolumeContourIntersection(vtkImageData* volume, vtkImageData* slice, const int* index, int axis);

/// Draws the contour: distances up to the largest spacing become values up to the higher end of `range`, or of the
/// volume's type. `planeEmpty` and `labelOutside` are what the two functions above say; they save work where the answer
/// is the same everywhere. With `alwaysCombine` they don't count.
void VolumeContourBoolean(vtkImageData* volume, vtkImageData* slice, const int* index, int axis,
                          const TDrawOperation& operation, bool planeEmpty, bool labelOutside, bool alwaysCombine,
                          const double* range);

}  // namespace xVolumeLibrary
