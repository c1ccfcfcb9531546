/*
 * Smooths a volume in rounds, each reading from a copy taken just before, so that no voxel sees a
 * neighbour's new value and the threads can work in any order.
 */
#include "VexelCAD/library/volume/SmoothVolume.h"

#include "VexelCAD/library/ml/buffer.h"
#include "VexelCAD/library/volume/ArrayKernels.h"
#include "VexelCAD/library/volume/grid.h"
#include "VexelCAD/library/volume/xUtil.h"

namespace xVolumeLibrary {
namespace {

template <class T>
void SmoothOnce(const ml::voxel::grid& grid, const T* from, T* to, const float* weights, bool onlyLower) {
    const long dy = grid.size[0], dz = dy * grid.size[1];
    ml::alg::parallel_for(
        1L * (grid.size[1] - 4) * (grid.size[2] - 4),
        [&](long row) {
            // In a grid of 10 by 10 by 10 there are 6 rows a layer, so row 7 is y = 3, z = 3.
            const int y = 2 + static_cast<int>(row % (grid.size[1] - 4)),
                      z = 2 + static_cast<int>(row / (grid.size[1] - 4));
            for (long i = grid.index(2, y, z), end = i + grid.size[0] - 4; i < end; ++i) {
                const auto pair = [&](long step) { return static_cast<double>(from[i - step]) + from[i + step]; };
                // The factors add up to 30 (6 + 6 * 3 + 6 * 1), so even areas keep their value.
                double smooth =
                    (6.0 * from[i] + 3 * (pair(1) + pair(dy) + pair(dz)) + pair(2) + pair(2 * dy) + pair(2 * dz)) / 30;
                // `to[i]` still holds the old value here.
                if (weights) smooth = weights[i] * smooth + (1 - weights[i]) * static_cast<double>(to[i]);
                const T value = xArrayLibrary::Saturate<T>(smooth);
                if (!onlyLower || value < to[i]) to[i] = value;
            }
        },
        16);
}

}  // namespace

void SmoothVolume(vtkImageData* volume, int iterations, const float* weights, bool onlyLower) {
    xUtil::ExecuteOnCastScalarPointer(
        [&]<class T>(T* voxels) {
            const ml::voxel::grid grid(volume);
            // Below 5 voxels along an axis none has two neighbours on both sides, and the row
            // counts could drop to 0 or less.
            if (!voxels || iterations <= 0 || *std::min_element(grid.size.begin(), grid.size.end()) < 5) return;
            ml::buffer<T> before(grid.count());
            for (int i = 0; i < iterations; ++i) {
                ml::alg::parallel_copy(voxels, grid.count(), before.data());
                SmoothOnce(grid, before.data(), voxels, weights, onlyLower);
            }
        },
        volume);
}

}  // namespace xVolumeLibrary
