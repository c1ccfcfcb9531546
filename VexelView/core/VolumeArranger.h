#pragma once

#include <vtkSmartPointer.h>

#include <QStringList>
#include <array>
#include <memory>

#include "VexelView/core/Coordinates.h"
#include "VexelView/core/VolumeSource.h"

class vtkImageData;

/// A volume in the patient's axes with evenly spaced slices.
struct ArrangedVolume {
    std::shared_ptr<short[]> Voxels;
    std::array<int, 3> Dims{};
    std::array<double, 3> Spacing{};
    MmPoint Origin;
    bool Altered = false;  ///< slices were moved, or the grid was turned
    QStringList Notices;   ///< what the user should know about the result
};

/// Brings the slices into ascending order, leaves room for missing ones and turns a tilted or mirrored acquisition
/// into the patient's axes. What can't be had for lack of memory is left out, with a notice.
/// The source must be checked: positions for every slice, as many voxels as the dimensions say.
ArrangedVolume ArrangeVolume(const VolumeSource& source, const VolumeSettings& settings);

/// An image of voxels that it doesn't own, in volume units.
vtkSmartPointer<vtkImageData> WrapVoxels(short* voxels, const std::array<int, 3>& dims,
                                         const std::array<double, 3>& spacing);
