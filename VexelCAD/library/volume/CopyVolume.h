#pragma once

class vtkImageData;

/// Values of volumes, converted between their types: fractions are cut off, and what a type can't hold becomes its
/// nearest value.
namespace xVolumeLibrary {

/// Copies, or exchanges, the values of volumes of equal size. Otherwise, and for int and long volumes, nothing changes.
void CopyImageData(vtkImageData* source, vtkImageData* destination, bool swap);
/// Makes `destination` an independent copy of any type; or exchanges the values, as CopyImageData does. Marks what
/// changes as modified.
void CopyVolume(vtkImageData* source, vtkImageData* destination, bool swap);
/// Sets every component of every voxel.
void MemSetImageData(vtkImageData* volume, double value);

}  // namespace xVolumeLibrary
