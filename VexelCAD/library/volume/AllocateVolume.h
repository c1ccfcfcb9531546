#pragma once

#include <utility>

class vtkImageData;
class vtkPolyData;

/// New volumes. Their values are not set.
namespace xVolumeLibrary {

/// The most voxels that a volume gets along an axis by default.
inline constexpr int MaxVolumeSamples = 500;

/// Size, place and spacing of `source`, with scalars of that type, or else of the type that `source` has.
void AllocateImageData(vtkImageData* source, vtkImageData* destination, int scalarType, int components);
void AllocateImageData(vtkImageData* source, vtkImageData* destination);

/// Float voxels, as long as wide, around the mesh, or around `bounds` when given, with `samples` of them along the
/// longest side. Each side grows by its margin (x low, x high, y low...) or the absolute offset, whichever is more, and
/// by a border of two voxels. Returns the spacing and the longest side with its border; zeros, and an untouched volume,
/// when there is nothing to go around.
std::pair<double, double> AllocateMeshVolumeOffset(vtkPolyData* mesh, vtkImageData* volume, float offset,
                                                   const float* margins, int samples, const double* bounds = nullptr);
/// The same without the voxels.
std::pair<double, double> LayOutMeshVolumeOffset(vtkPolyData* mesh, vtkImageData* volume, float offset,
                                                 const float* margins, int samples, const double* bounds = nullptr);

/// How many voxels of that size the longest side of the mesh takes, `most` at most. 0 for an empty mesh.
int EstimateVolumeSamples(vtkPolyData* mesh, double spacing, int most = MaxVolumeSamples);

}  // namespace xVolumeLibrary
