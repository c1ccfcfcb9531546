/*
 * Draws a contour into one slice of a label volume and answers two questions that can shorten
 * this. Pixel n of the contour belongs to voxel `slice.voxel(n)`. As both are positive inside,
 * shapes combine by minimum, maximum and change of sign, after the distances have been scaled to
 * the range of the labels. The answers must hold for the slice as it is when drawing starts.
 */
#include "VexelCAD/library/volume/SliceContours.h"

#include "VexelCAD/library/volume/ArrayKernels.h"
#include "VexelCAD/library/volume/VolumeGeometry.h"
#include "VexelCAD/library/volume/slice.h"
#include "VexelCAD/library/volume/xUtil.h"

namespace xVolumeLibrary {
namespace {

template <class Test>
bool Any(long count, Test&& test) {
    // The flag only lets other blocks stop early, so relaxed reads are enough. The test runs on
    // several threads at once.
    std::atomic<bool> found{false};
    ml::alg::parallel_blocks(count, 8192, [&](long begin, long end) {
        for (long n = begin; n < end && !found.load(std::memory_order_relaxed); ++n)
            if (test(n)) found = true;
    });
    return found;
}

/// The other side's value; the lowest one of a signed type has none.
template <class T>
T Negated(T value) {
    // Unsigned values wrap around: with 8 bits 200 becomes 56, and 0 counts as 1, so it becomes
    // 255 instead of staying 0.
    if constexpr (std::is_unsigned_v<T>)
        return static_cast<T>(-std::max<T>(value, 1));
    else
        return static_cast<T>(-std::max<T>(value, -std::numeric_limits<T>::max()));
}

template <class T>
T Combined(TDrawOperation operation, T label, T contour) {
    switch (operation) {
        case TDrawOperation::Add:
            return std::max(label, contour);
        case TDrawOperation::Erase:
            return std::min(label, Negated(contour));
        case TDrawOperation::Intersect:
            return std::min(label, contour);
        case TDrawOperation::Xor:
            // Inside exactly one of them: label 5 and contour 3 give max(min(3, -5), min(5, -3)) =
            // -3, which is outside.
            return std::max(std::min(contour, Negated(label)), std::min(label, Negated(contour)));
        case TDrawOperation::Replace:
            break;
    }
    return contour;
}

}  // namespace

bool VolumeSliceEmpty(vtkImageData* volume, const int* index, int axis) {
    const ml::voxel::slice slice(ml::voxel::grid(volume), index, axis);
    bool empty = false;
    xUtil::ExecuteOnCastScalarPointer(
        [&](const auto* voxels) {
            // Written as not below 0 so that NaN counts as filled, like 0.
            if (voxels && slice.count > 0)
                empty = !Any(slice.count, [&](long n) { return !(voxels[slice.voxel(n)] < 0); });
        },
        volume);
    return empty;
}

bool VolumeContourIntersection(vtkImageData* volume, vtkImageData* contour, const int* index, int axis) {
    const ml::voxel::slice slice(ml::voxel::grid(volume), index, axis);
    bool outside = false;
    xUtil::ExecuteOnCastScalarPointers(
        [&](const auto* voxels, const auto* pixels) {
            if (voxels && pixels && contour->GetNumberOfPoints() >= slice.count)
                outside = Any(slice.count, [&](long n) { return pixels[n] < 0 && voxels[slice.voxel(n)] > 0; });
        },
        volume, contour);
    return outside;
}

void VolumeContourBoolean(vtkImageData* volume, vtkImageData* contour, const int* index, int axis,
                          const TDrawOperation& operation, bool planeEmpty, bool labelOutside, bool alwaysCombine,
                          const double* range) {
    const ml::voxel::slice slice(ml::voxel::grid(volume), index, axis);
    const double band = GetMaxSpacing(volume);
    TDrawOperation how = operation;
    bool clears = false;
    // On an empty slice Add, Replace and Xor leave just the contour, and the other two leave
    // nothing.
    if (!alwaysCombine && planeEmpty) {
        clears = operation == TDrawOperation::Erase || operation == TDrawOperation::Intersect;
        how = TDrawOperation::Replace;
    } else if (!alwaysCombine && !labelOutside) {
        clears = operation == TDrawOperation::Erase;  // the contour goes around all of the label
    }
    xUtil::ExecuteOnCastScalarPointers(
        [&]<class T>(T* voxels, const auto* pixels) {
            if (!voxels || !pixels || contour->GetNumberOfPoints() < slice.count) return;
            using Limits = std::numeric_limits<T>;
            const double low = range ? range[0] : static_cast<double>(Limits::lowest());
            const double high = range ? range[1] : static_cast<double>(Limits::max());
            ml::alg::parallel_for(slice.count, [&](long n) {
                T& voxel = voxels[slice.voxel(n)];
                const auto distance = static_cast<double>(pixels[n]);
                const double inside = distance > -band ? std::min(distance, band) : -band;  // undefined: outside
                // With a band of 0.5 and a high end of 100 a distance of 0.2 becomes 40, and those
                // from 0.5 on become 100. The low end only cuts off: -0.4 would be -80, but a low
                // end of -50 makes it -50.
                const T value = xArrayLibrary::Saturate<T>(std::clamp(inside * (high / band), low, high));
                voxel = clears ? Limits::lowest() : Combined(how, voxel, value);
            });
        },
        volume, contour);
}

}  // namespace xVolumeLibrary
