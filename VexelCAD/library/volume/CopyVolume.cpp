/*
 * Copies, exchanges and fills the values of volumes. CopyImageData keeps both volumes as they are
 * laid out and converts each value, for which it needs the two types at compile time. A plain
 * CopyVolume gives the destination the layout of the source instead, so that it can copy bytes
 * without knowing the type.
 */
#include "VexelCAD/library/volume/CopyVolume.h"

#include "VexelCAD/library/volume/AllocateVolume.h"
#include "VexelCAD/library/volume/ArrayKernels.h"
#include "VexelCAD/library/volume/VolumeGeometry.h"
#include "VexelCAD/library/volume/xUtil.h"

namespace xVolumeLibrary {
namespace {

// Counts components, not voxels: 1000 voxels of 3 components make 3000 values.
long ValueCount(vtkImageData* volume) {
    return volume->GetNumberOfPoints() * volume->GetNumberOfScalarComponents();
}

}  // namespace

void CopyImageData(vtkImageData* source, vtkImageData* destination, bool swap) {
    if (!AreEqualSizes(source, destination)) return;
    const long count = ValueCount(source);
    xUtil::ExecuteOnCastScalarPointers(
        [&]<class From, class To>(From* from, To* to) {
            if (!from || !to) return;
            if (swap)
                xArrayLibrary::SwapArray(from, to, count);
            else if constexpr (std::is_same_v<From, To>)
                ml::alg::parallel_copy(from, count, to);
            else
                ml::alg::parallel_for(count, [=](long i) { to[i] = xArrayLibrary::Saturate<To>(from[i]); });
        },
        source, destination);
}

void CopyVolume(vtkImageData* source, vtkImageData* destination, bool swap) {
    if (swap) {
        CopyImageData(source, destination, true);
        destination->Modified();
        source->Modified();
        return;
    }
    if (source == destination) return;
    // This has to come before the pointers are fetched, as it may replace the destination's
    // memory.
    AllocateImageData(source, destination);
    // Equal types need no conversion, so that every type can be copied.
    const void* from = xUtil::detail::Scalars(source);
    void* to = xUtil::detail::Scalars(destination);
    if (from && to)
        ml::alg::parallel_copy(static_cast<const char*>(from), ValueCount(source) * source->GetScalarSize(),
                               static_cast<char*>(to));
    destination->Modified();
}

void MemSetImageData(vtkImageData* volume, double value) {
    xUtil::ExecuteOnCastScalarPointer(
        [&]<class T>(T* data) {
            // The value is converted once, before the fill: 300 fills an unsigned char volume with
            // 255, and -1 fills it with 0.
            if (data) xArrayLibrary::MemSetArray(data, xArrayLibrary::Saturate<T>(value), ValueCount(volume));
        },
        volume);
}

}  // namespace xVolumeLibrary
