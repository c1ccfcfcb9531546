#pragma once

class vtkImageData;
class xPolyData;

namespace xVolumeLibrary {

/// The lines in the slice of a volume across an axis along which its values pass 0, as curves in its plane. Only the
/// index along the axis counts. Always replaces what `out` held; a slice that the volume doesn't have gives nothing.
void VolumeContour(vtkImageData* volume, xPolyData* out, const int* index, int axis);

}  // namespace xVolumeLibrary
