#pragma once

#include "VexelCAD/library/volume/TViewMode.h"

class vtkImageData;
class xPolyData;

namespace xVolumeLibrary {

/// The lines in one slice of a volume along which its values pass 0, as curves in its plane. Only the index across the
/// slice counts. Always replaces what `out` held; a slice that the volume doesn't have gives nothing.
void VolumeContour(vtkImageData* volume, xPolyData* out, const int* index, TViewMode mode);

}  // namespace xVolumeLibrary
