#pragma once

class vtkImageData;

/// Changes of voxel values in place. They don't mark the volume as modified.
namespace xVolumeLibrary {

/// Limits the values of the slice across an axis, or with -1 of the whole volume, to [low, high]; first what is too
/// low. Without a range only infinite values change.
void ClampValuesToMaxSpacing(vtkImageData* volume, const int* index, int axis, const double* range);

/// Adds to every value. Integers drop the fraction of the shift and stay within their type's limits.
void Shift(vtkImageData* volume, double shift);

/// Negates every value, which exchanges inside and outside. Unsigned values count as in arithmetic modulo their range.
void FlipIntensities(vtkImageData* volume);
inline void Invert(vtkImageData* volume) {
    FlipIntensities(volume);
}

/// Lets low values, which mean material, cast a shadow along x, from the first voxel to the last or `backwards`: what
/// lies behind is lowered to the lowest value before it plus the tolerance. A negative tolerance changes nothing.
void Undercut(vtkImageData* volume, double tolerance, bool backwards);

/// Makes `output` a volume of bytes with the reference's layout: 255 on both sides of each face between inside and
/// outside, else 0. `table` has 1 for each voxel inside and 0 outside.
void DilateErodeLUT(vtkImageData* reference, vtkImageData* output, const unsigned char* table);

}  // namespace xVolumeLibrary
