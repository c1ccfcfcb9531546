#pragma once

class vtkImageData;
class xPolyData;

/// Tables of what lies inside a mesh: 1 for each voxel of the grid whose centre does, else 0; one byte a voxel. An open
/// mesh counts as closed by flat lids, so rays through its gaps don't mislead.
namespace xVolumeLibrary {

/// Without points or triangles the table stays as it was.
void VolumeSignLUT(vtkImageData* grid, xPolyData* mesh, unsigned char* table);
/// Writes only the rows along x between two voxels, in y and z and with both ends; the others stay as they were.
void VolumeSignLUTPartial(vtkImageData* grid, xPolyData* mesh, const int* low, const int* high, unsigned char* table);

/// Writes every byte, also for an empty mesh.
void VolumeSignLUTBorders(vtkImageData* grid, xPolyData* mesh, unsigned char* table);
/// The same, and does nothing where an argument is missing.
void VolumeSignLUTRobust(vtkImageData* grid, xPolyData* mesh, unsigned char* table);

}  // namespace xVolumeLibrary
