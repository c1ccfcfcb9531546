#pragma once

class vtkImageData;
class xPolyData;

namespace xVolumeLibrary {

/// Writes 1 for each voxel of the grid whose centre lies inside the mesh, else 0; `table` has one byte a voxel. An open
/// mesh counts as closed by flat lids. Without points or triangles the table stays as it was.
void VolumeSignLUT(vtkImageData* grid, xPolyData* mesh, unsigned char* table);

}  // namespace xVolumeLibrary
