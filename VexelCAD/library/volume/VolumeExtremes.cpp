/*
 * Spreads the highest or lowest value over a ball, one row of the ball at a time. Rows sorts the
 * ball's rows by length; Spread widens a running extreme along x and, at each length, folds the
 * rows of that length into the result, so rows of equal length share the work. The volume itself
 * is written only at the end, which is what lets a cancel leave it alone.
 */
#include "VexelCAD/library/volume/VolumeExtremes.h"

#include <vtkImageData.h>

#include <cmath>
#include <map>
#include <vector>

#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/volume/xUtil.h"

namespace {

/// The ball as rows along x, by how far each reaches to both sides: the steps across to where they lie.
std::map<int, std::vector<std::array<int, 2>>> Rows(const std::array<int, 3>& radius) {
    // The map's rising order matters, because Spread can widen its windows but not narrow them.
    std::map<int, std::vector<std::array<int, 2>>> rows;
    for (int z = -radius[2]; z <= radius[2]; ++z)
        for (int y = -radius[1]; y <= radius[1]; ++y) {
            // The half voxel also keeps a radius of 0 from dividing by 0. With radius 2 on all
            // axes, the row at y = 2, z = 0 has 0.8 here and reaches 2.5 * 0.6 = 1.5, cut to 1; y
            // = 2, z = 2 gives 1.13 and is left out.
            const double across = std::hypot(y / (radius[1] + 0.5), z / (radius[2] + 0.5));
            if (across <= 1)
                rows[static_cast<int>((radius[0] + 0.5) * std::sqrt(1 - across * across))].push_back({y, z});
        }
    return rows;
}

// The pick must not mind meeting a value twice, as highest and lowest don't, because the windows
// it joins overlap.
template <class T, class Pick>
void Spread(T* voxels, const int* size, const std::array<int, 3>& radius, Job& job, Pick pick) {
    const long width = size[0], lines = 1L * size[1] * size[2], count = width * lines;
    // What lies within reach along x, which grows from one row length to the next.
    std::vector<T> result(voxels, voxels + count), wide(result), next(wide);
    int reached = 0;
    for (const auto& [reach, rows] : Rows(radius)) {
        for (; reached < reach; ++reached) {
            ml::alg::parallel_for(
                lines,
                [&](long line) {
                    // Three neighbouring windows join into one that reaches a voxel further: for
                    // the highest, 0 0 5 0 0 becomes 0 5 5 5 0 and then 5 5 5 5 5. At the ends the
                    // voxel stands in for its missing neighbour.
                    const T* const from = wide.data() + line * width;
                    T* const to = next.data() + line * width;
                    for (long x = 0; x < width; ++x)
                        to[x] = pick(from[x], pick(from[std::max(0L, x - 1)], from[std::min(width - 1, x + 1)]));
                },
                64);
            wide.swap(next);
        }
        ml::alg::parallel_for(
            lines,
            [&](long line) {
                if (job.IsCancelled()) return;
                T* const to = result.data() + line * width;
                for (const auto& [dy, dz] : rows) {
                    const long y = line % size[1] + dy, z = line / size[1] + dz;
                    // Without this, rows past the border would be read from another slice or from
                    // outside the array.
                    if (y < 0 || y >= size[1] || z < 0 || z >= size[2]) continue;
                    const T* const from = wide.data() + (y + z * size[1]) * width;
                    for (long x = 0; x < width; ++x) to[x] = pick(to[x], from[x]);
                }
            },
            64);
        if (job.IsCancelled()) return;
    }
    std::copy(result.begin(), result.end(), voxels);
}

}  // namespace

void xVolumeLibrary::SpreadExtremes(vtkImageData* volume, const std::array<int, 3>& radius, bool highest, Job& job) {
    xUtil::ExecuteOnCastScalarPointer(
        [&]<class T>(T* voxels) {
            if (!voxels || volume->GetNumberOfScalarComponents() != 1) return;
            const int* const size = volume->GetDimensions();
            if (highest)
                Spread(voxels, size, radius, job, [](T a, T b) { return a < b ? b : a; });
            else
                Spread(voxels, size, radius, job, [](T a, T b) { return b < a ? b : a; });
        },
        volume);
    volume->Modified();
}
