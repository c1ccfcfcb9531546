#pragma once

class vtkImageData;
class xPolyData;

namespace xVolumeLibrary {

/// Gives each point of a surface that was made from the volume, or from a part of it, the direction in which the values
/// fall, or with `flipped` rise. Surfaces of neighbouring parts so meet without a seam. Triangles get normals too.
void SetNormalsOfValues(vtkImageData* volume, bool flipped, xPolyData* surface);

}  // namespace xVolumeLibrary
