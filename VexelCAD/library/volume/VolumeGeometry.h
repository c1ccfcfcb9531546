#pragma once

#include <vtkImageData.h>

#include <algorithm>

namespace xVolumeLibrary {

/// Whether both hold as many values; their shapes may differ.
inline bool AreEqualSizes(vtkImageData* a, vtkImageData* b) {
    return a->GetNumberOfPoints() == b->GetNumberOfPoints() &&
           a->GetNumberOfScalarComponents() == b->GetNumberOfScalarComponents();
}

inline double GetMinSpacing(vtkImageData* volume) {
    return *std::min_element(volume->GetSpacing(), volume->GetSpacing() + 3);
}
inline double GetMaxSpacing(vtkImageData* volume) {
    return *std::max_element(volume->GetSpacing(), volume->GetSpacing() + 3);
}

/// Where a voxel's centre is; false when the volume has no such voxel.
template <class T>
bool Index2Point(vtkImageData* volume, const int* index, T* point) {
    bool inside = true;
    for (int k = 0; k < 3; ++k) {
        point[k] = static_cast<T>(index[k] * volume->GetSpacing()[k] + volume->GetOrigin()[k]);
        inside = inside && index[k] >= 0 && index[k] < volume->GetDimensions()[k];
    }
    return inside;
}

}  // namespace xVolumeLibrary
