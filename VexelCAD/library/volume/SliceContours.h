#pragma once

#include "VexelCAD/library/volume/TDrawOperation.h"
#include "VexelCAD/library/volume/TViewMode.h"

class vtkImageData;

/// Contours drawn into one slice of a label volume, whose values are positive inside. A contour comes as an image of
/// the slice: one value a pixel, the lower axis fastest, with the signed distance to the contour, positive inside. Only
/// the index across the slice counts.
namespace xVolumeLibrary {

/// Whether every voxel of the slice is negative. False for a slice that the volume doesn't have.
bool VolumeSliceEmpty(vtkImageData* volume, const int* index, const TViewMode& mode);

/// Whether the label reaches outside the contour.
bool VolumeContourIntersection(vtkImageData* volume, vtkImageData* slice, const int* index, const TViewMode& mode);

/// Draws the contour: distances up to the largest spacing become values up to the higher end of `range`, or of the
/// volume's type. `planeEmpty` and `labelOutside` are what the two functions above say; they save work where the answer
/// is the same everywhere. With `alwaysCombine` they don't count.
void VolumeContourBoolean(vtkImageData* volume, vtkImageData* slice, const int* index, const TViewMode& mode,
                          const TDrawOperation& operation, bool planeEmpty, bool labelOutside, bool alwaysCombine,
                          const double* range);

}  // namespace xVolumeLibrary
