#pragma once

#include <vector>

class vtkImageData;

/// The empty regions that a body of voxels encloses within one slice. Voxels above 0 are the body. What reaches a
/// corner of the slice lies outside.
struct SliceHoles {
    /// `axis` is the one across the slice. A slice beside the volume has no pixels.
    SliceHoles(vtkImageData* volume, int axis, int index);

    int At(int x, int y) const { return x < 0 || x >= width || y < 0 || y >= height ? 0 : numbers[x + y * width]; }

    int width = 0, height = 0;
    std::vector<int> numbers;  ///< for each pixel its hole, from 1, or 0. The lower axis runs fastest.
    int count = 0;
};

namespace xVolumeLibrary {

/// Raises the voxels of the chosen holes (a flag for each number) and those beside them in the slice to `value` at
/// least.
void FillSliceHoles(vtkImageData* volume, int axis, int index, const SliceHoles& holes, const std::vector<char>& chosen,
                    double value);

}  // namespace xVolumeLibrary
