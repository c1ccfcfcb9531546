#pragma once

class vtkImageData;
class xPolyData;

namespace xVolumeLibrary {

/// Fills a laid-out volume of one component with the distance to the mesh where that is below 1.1 voxels, and with 1
/// elsewhere. Where `signs`, a volume of the same size, isn't 0 or more the values are negative; so they are
/// everywhere without one.
void MeshToDistanceFieldConversion(vtkImageData* volume, vtkImageData* signs, xPolyData* mesh);

}  // namespace xVolumeLibrary
