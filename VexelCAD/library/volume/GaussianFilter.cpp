/*
 * Smooths a volume with a Gaussian, one axis after the other, which gives the same as a filter
 * over all three at once but takes far fewer products. The input is copied to the output first,
 * and each pass then works on what the one before it left there.
 */
#include "VexelCAD/library/volume/GaussianFilter.h"

#include <cmath>

#include "VexelCAD/library/volume/CopyVolume.h"
#include "VexelCAD/library/volume/lines.h"
#include "VexelCAD/library/volume/xUtil.h"

namespace xVolumeLibrary {
namespace {

/// From the middle outwards; with its mirror image the sum is 1.
std::vector<float> Kernel(double sigma) {
    // Reaches four sigmas, rounded up, plus the middle: a sigma of 0.5 voxels gives 3 weights.
    std::vector<float> half(static_cast<std::size_t>(std::ceil(4 * sigma)) + 1);
    double sum = 0;
    for (std::size_t i = 0; i < half.size(); ++i) {
        half[i] = static_cast<float>(std::exp(-0.5 * static_cast<double>(i * i) / (sigma * sigma)));
        // Weights off the middle are used on both sides, so they count twice. Without the division
        // by this sum, even areas would change their value.
        sum += i == 0 ? half[i] : 2 * half[i];
    }
    for (float& weight : half) weight = static_cast<float>(weight / sum);
    return half;
}

void SmoothAlong(const ml::voxel::grid& grid, int axis, const std::vector<float>& kernel, float* voxels) {
    using ml::voxel::Together;
    // Several lines lie interleaved, so the next voxel of the same line is `Together` floats away.
    // The reach is asked for at both ends, because the sums read that far beyond the line.
    const long reach = static_cast<long>(kernel.size()) - 1, length = grid.size[axis];
    ml::voxel::change_lines(
        grid, axis, false, reach, reach, voxels, [&](const float* line, ml::buffer<float>&, float* out) {
            for (const float* middle = line; middle < line + length * Together; middle += Together, out += Together) {
                float sums[Together];
                for (int n = 0; n < Together; ++n) sums[n] = kernel[0] * middle[n];
                for (long r = 1; r <= reach; ++r)
                    for (int n = 0; n < Together; ++n)
                        sums[n] += kernel[r] * (middle[n - r * Together] + middle[n + r * Together]);
                std::copy_n(sums, Together, out);
            }
        });
}

}  // namespace

Status RecursiveGaussianFilter(vtkImageData* input, float sigma, vtkImageData* output) {
    if (!xUtil::CastScalarPointer<float>(input) || input->GetScalarType() != VTK_FLOAT ||
        input->GetNumberOfScalarComponents() != 1)
        return Fail(Failure::Kind::BadInput, "Only volumes of single floats can be smoothed");
    CopyVolume(input, output, false);
    if (!(sigma > 0)) return {};
    const ml::voxel::grid grid(output);
    auto* voxels = xUtil::CastScalarPointer<float>(output);
    // Sigma is turned into voxels for each axis: 1 mm at a spacing of 0.5 mm is 2 voxels. An axis
    // of one voxel is left out, as its value would only be averaged with itself.
    for (int axis = 0; axis < 3; ++axis)
        if (grid.size[axis] > 1) SmoothAlong(grid, axis, Kernel(sigma / grid.spacing[axis]), voxels);
    output->Modified();
    return {};
}

}  // namespace xVolumeLibrary
