#pragma once

#include <vtkImageData.h>

#include <algorithm>
#include <cmath>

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

/// The voxel whose centre is nearest to the point, or for a point outside, the nearest one at the border; false then.
template <class T>
bool Point2Index(vtkImageData* volume, const T* point, int* index) {
    bool inside = true;
    for (int k = 0; k < 3; ++k) {
        const double last = volume->GetDimensions()[k] - 1;
        const double nearest = std::round((point[k] - volume->GetOrigin()[k]) / volume->GetSpacing()[k]);
        inside = inside && nearest >= 0 && nearest <= last;
        index[k] = nearest >= 0 ? static_cast<int>(std::min(nearest, last)) : 0;
    }
    return inside;
}

/// Moves a point onto the centre of its voxel, or of the nearest one at the border. False for an empty volume.
template <class T>
bool Point2Index2Point(vtkImageData* volume, T* point) {
    int index[3];
    const bool inside = Point2Index(volume, point, index);
    return Index2Point(volume, index, point) || inside;
}

}  // namespace xVolumeLibrary
