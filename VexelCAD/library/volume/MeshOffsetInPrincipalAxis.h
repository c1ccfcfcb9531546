#pragma once

class vtkImageData;

namespace xVolumeLibrary {

/// Grows what has high values along the axes of the grid, by a distance in each direction, one after the other. The
/// distances in the low directions are negative; others, like 0, leave their direction out. Values only rise.
void MeshOffsetInPrincipalAxis(vtkImageData* volume, float highX, float lowX, float highY, float lowY, float highZ,
                               float lowZ);

}  // namespace xVolumeLibrary
