/*
 * Unites the boxes of voxels around a list of places; without places the extent stays as it was
 * constructed.
 */
#include "VexelCAD/tools/voxels/ExtentAround.h"

#include <vtkImageData.h>

VoxelExtent ExtentAround(vtkImageData& volume, const std::vector<ml::vec3f>& places, double around) {
    VoxelExtent extent;
    for (const ml::vec3f& place : places) {
        VoxelExtent own;
        for (int axis = 0; axis < 3; ++axis) {
            const double at = (place[axis] - volume.GetOrigin()[axis]) / volume.GetSpacing()[axis];
            // With spacing 0.5 and around 1, the reach is 4 voxels, so a place at 10 gives 6 to
            // 14. Clamping to 1 and last needs at least three voxels on each axis.
            const double reach = around / volume.GetSpacing()[axis] + 2, last = volume.GetDimensions()[axis] - 2;
            own[2 * axis] = static_cast<int>(std::clamp(at - reach, 1., last));
            own[2 * axis + 1] = static_cast<int>(std::clamp(at + reach, 1., last));
        }
        extent = extent.United(own);
    }
    return extent;
}
