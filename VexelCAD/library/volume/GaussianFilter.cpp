#include "VexelCAD/library/volume/GaussianFilter.h"

#include <cmath>

#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/per_thread.h"
#include "VexelCAD/library/volume/CopyVolume.h"
#include "VexelCAD/library/volume/grid.h"
#include "VexelCAD/library/volume/xUtil.h"

namespace xVolumeLibrary {
namespace {

/// From the middle outwards; with its mirror image the sum is 1.
std::vector<float> Kernel(double sigma) {
    std::vector<float> half(static_cast<std::size_t>(std::ceil(4 * sigma)) + 1);
    double sum = 0;
    for (std::size_t i = 0; i < half.size(); ++i) {
        half[i] = static_cast<float>(std::exp(-0.5 * static_cast<double>(i * i) / (sigma * sigma)));
        sum += i == 0 ? half[i] : 2 * half[i];
    }
    for (float& weight : half) weight = static_cast<float>(weight / sum);
    return half;
}

void SmoothAlong(const ml::voxel::grid& grid, int axis, const std::vector<float>& kernel, float* voxels) {
    const std::array<long, 3> steps{1, grid.size[0], 1L * grid.size[0] * grid.size[1]};
    const long step = steps[axis], length = grid.size[axis], reach = static_cast<long>(kernel.size()) - 1;
    // Neighbouring lines go together, so that memory is read in order.
    constexpr long Together = 16;
    const long across = axis == 0 ? 1 : step, bundles = (across + Together - 1) / Together;
    ml::thread::per_thread<std::vector<float>> lines;
    ml::alg::parallel_for(
        grid.count() / length / across * bundles,
        [&](long i) {
            const long first = i % bundles * Together, count = std::min(Together, across - first);
            float* data = voxels + i / bundles * across * length + first;
            std::vector<float>& line = lines.local();
            line.resize((length + 2 * reach) * count);
            for (long k = -reach; k < length + reach; ++k)
                std::copy_n(data + std::clamp(k, 0L, length - 1) * step, count, line.begin() + (k + reach) * count);
            for (long k = 0; k < length; ++k) {
                float sums[Together]{};
                const float* middle = line.data() + (k + reach) * count;
                for (long n = 0; n < count; ++n) sums[n] = kernel[0] * middle[n];
                for (long r = 1; r <= reach; ++r)
                    for (long n = 0; n < count; ++n)
                        sums[n] += kernel[r] * (middle[n - r * count] + middle[n + r * count]);
                std::copy_n(sums, count, data + k * step);
            }
        },
        8);
}

}  // namespace

void RecursiveGaussianFilter(vtkImageData* input, float sigma, vtkImageData* output) {
    CopyVolume(input, output, false);
    auto* voxels = static_cast<float*>(xUtil::detail::Scalars(output));
    if (!voxels || output->GetScalarType() != VTK_FLOAT || output->GetNumberOfScalarComponents() != 1) return;
    if (!(sigma > 0) || output->GetNumberOfPoints() <= 0) return;
    const ml::voxel::grid grid(output);
    for (int axis = 0; axis < 3; ++axis)
        if (grid.size[axis] > 1) SmoothAlong(grid, axis, Kernel(sigma / grid.spacing[axis]), voxels);
    output->Modified();
}

}  // namespace xVolumeLibrary
