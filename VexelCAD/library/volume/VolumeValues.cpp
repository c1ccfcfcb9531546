/*
 * Changes the scalars of a volume in place, whatever their type: ExecuteOnCastScalarPointer hands
 * a generic lambda a pointer of the volume's own voxel type. Limits and amounts that come as
 * doubles pass through Saturate to fit an integer type before they meet the voxels. DilateErodeLUT
 * differs: it reads a table of bytes and allocates its output first.
 */
#include "VexelCAD/library/volume/VolumeValues.h"

#include "VexelCAD/library/volume/AllocateVolume.h"
#include "VexelCAD/library/volume/ArrayKernels.h"
#include "VexelCAD/library/volume/slice.h"
#include "VexelCAD/library/volume/xUtil.h"

namespace xVolumeLibrary {

void ClampValuesToMaxSpacing(vtkImageData* volume, const int* index, int axis, const double* range) {
    xUtil::ExecuteOnCastScalarPointer(
        [&]<class T>(T* voxels) {
            if (!voxels) return;
            using Limits = std::numeric_limits<T>;
            // lowest() and not min(), which for floating types is the smallest positive value. NaN
            // fails both comparisons below and stays.
            const T low = range ? xArrayLibrary::Saturate<T>(range[0]) : Limits::lowest();
            const T high = range ? xArrayLibrary::Saturate<T>(range[1]) : Limits::max();
            const ml::voxel::slice slice(ml::voxel::grid(volume), index, axis);
            ml::alg::parallel_for(slice.count, [&](long n) {
                T& value = voxels[slice.voxel(n)];
                if (value < low)
                    value = low;
                else if (value > high)
                    value = high;
            });
        },
        volume);
}

void Shift(vtkImageData* volume, double shift) {
    xUtil::ExecuteOnCastScalarPointer(
        [&]<class T>(T* voxels) {
            if (!voxels) return;
            // Each component counts, not just each voxel. Integers get the shift as 128 bits, wide
            // enough for a voxel plus a shift at the limits of long.
            const long count = volume->GetNumberOfPoints() * volume->GetNumberOfScalarComponents();
            if constexpr (std::is_floating_point_v<T>)
                xArrayLibrary::ShiftArray(voxels, static_cast<T>(shift), count);
            else
                xArrayLibrary::ShiftArray(voxels, static_cast<__int128>(xArrayLibrary::Saturate<long>(shift)), count);
        },
        volume);
}

void FlipIntensities(vtkImageData* volume) {
    xUtil::ExecuteOnCastScalarPointer(
        [&]<class T>(T* voxels) {
            const long count = volume->GetNumberOfPoints() * volume->GetNumberOfScalarComponents();
            // For unsigned types -1 becomes the greatest value: with bytes, 3 * 255 = 765, which
            // is 253 modulo 256, the same as -3.
            if (voxels) xArrayLibrary::MultiplyScalarArray(voxels, voxels, static_cast<T>(-1), count);
        },
        volume);
}

void Undercut(vtkImageData* volume, double tolerance, bool backwards) {
    // Written as a negation so that NaN is turned away too.
    if (!(tolerance >= 0)) return;
    xUtil::ExecuteOnCastScalarPointer(
        [&]<class T>(T* voxels) {
            if (!voxels) return;
            const ml::voxel::grid grid(volume);
            const T most = xArrayLibrary::Saturate<T>(tolerance);
            const long width = grid.size[0], step = backwards ? -1 : 1;
            ml::alg::parallel_for(
                grid.count() / width,
                [&](long row) {
                    // Rows don't depend on each other, so they run in parallel; backwards, each
                    // starts at its last voxel.
                    T* voxel = voxels + row * width + (backwards ? width - 1 : 0);
                    T lowest = *voxel;
                    for (long i = 1; i < width; ++i) {
                        voxel += step;
                        // With a tolerance of 2, the row 5 1 9 2 becomes 5 1 3 2. A lowered voxel
                        // never falls below the lowest, so it casts no shadow of its own. The
                        // check against the maximum avoids an overflow: with bytes, 250 + 10 lies
                        // above every value, so nothing needs lowering.
                        if (*voxel < lowest)
                            lowest = *voxel;
                        else if (lowest <= std::numeric_limits<T>::max() - most && *voxel > T(lowest + most))
                            *voxel = T(lowest + most);
                    }
                },
                64);
        },
        volume);
}

void DilateErodeLUT(vtkImageData* reference, vtkImageData* output, const unsigned char* table) {
    AllocateImageData(reference, output, VTK_UNSIGNED_CHAR, 1);
    const ml::voxel::grid grid(output);
    auto* out = static_cast<unsigned char*>(xUtil::detail::Scalars(output));
    if (!out) return;
    const std::array<long, 3> steps{1, grid.size[0], 1L * grid.size[0] * grid.size[1]};
    ml::alg::parallel_for(grid.count(), [&](long i) {
        // The row 0 0 1 1 gives 0 255 255 0: a voxel counts when it and its six neighbours are not
        // all alike. Neighbours are read from the table while others write, so it must not be the
        // output's own memory.
        int eroded = table[i], dilated = table[i];
        for (int axis = 0; axis < 3; ++axis) {
            // The voxel's place along the axis: in a grid of 4 x 3 x 2, voxel 17 has 17 % 4 = 1,
            // 17 / 4 % 3 = 1 and 17 / 12 % 2 = 1.
            const long at = i / steps[axis] % grid.size[axis];
            // Beyond the border everything goes on as it is there.
            for (const long k : {at > 0 ? i - steps[axis] : i, at + 1 < grid.size[axis] ? i + steps[axis] : i}) {
                if (table[k] != 1) eroded = 0;
                if (table[k] != 0) dilated = 1;
            }
        }
        out[i] = dilated > eroded ? 255 : 0;
    });
}

}  // namespace xVolumeLibrary
