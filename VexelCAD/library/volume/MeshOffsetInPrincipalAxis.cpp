#include "VexelCAD/library/volume/MeshOffsetInPrincipalAxis.h"

#include <cmath>

#include "VexelCAD/library/volume/ArrayKernels.h"
#include "VexelCAD/library/volume/lines.h"
#include "VexelCAD/library/volume/xUtil.h"

namespace xVolumeLibrary {
namespace {

using ml::voxel::Together;

template <class T>
T Larger(T a, T b) {
    return b > a ? b : a;
}

/// Gives each voxel the largest value among itself, the `reach` voxels before it and the place `part` of a voxel
/// further on. The line's first voxel is repeated before it as often as this looks back.
template <class T>
void Spread(const T* line, long length, long reach, double part, ml::buffer<T>& work, T* out) {
    // Running maxima from the start of each block forwards, and from its end backwards: two of them cover any window.
    const long window = reach + 1, all = length + reach;
    const T* from = line - reach * Together;
    work.resize(2 * all * Together);
    T *forwards = work.data(), *backwards = forwards + all * Together;
    for (long i = 0; i < all; ++i) {
        const bool begins = i % window == 0;
        for (long n = i * Together; n < (i + 1) * Together; ++n)
            forwards[n] = begins ? from[n] : Larger(from[n], forwards[n - Together]);
    }
    for (long i = all - 1; i >= 0; --i) {
        const bool ends = i == all - 1 || (i + 1) % window == 0;
        for (long n = i * Together; n < (i + 1) * Together; ++n)
            backwards[n] = ends ? from[n] : Larger(from[n], backwards[n + Together]);
    }
    for (long n = 0; n < length * Together; ++n) out[n] = Larger(backwards[n], forwards[n + reach * Together]);
    if (part <= 0) return;
    for (long n = 0; n < length * Together; ++n) {
        const double between =
            (1 - part) * static_cast<double>(from[n]) + part * static_cast<double>(from[n - Together]);
        out[n] = Larger(out[n], xArrayLibrary::Saturate<T>(between));
    }
}

}  // namespace

void MeshOffsetInPrincipalAxis(vtkImageData* volume, float highX, float lowX, float highY, float lowY, float highZ,
                               float lowZ) {
    const float distances[6]{highX, -lowX, highY, -lowY, highZ, -lowZ};
    xUtil::ExecuteOnCastScalarPointer(
        [&]<class T>(T* voxels) {
            if (!voxels || volume->GetNumberOfScalarComponents() != 1) return;
            const ml::voxel::grid grid(volume);
            for (int i = 0; i < 6; ++i) {
                const int axis = i / 2;
                if (!(distances[i] > 0)) continue;
                const double steps = std::min<double>(distances[i] / grid.spacing[axis], grid.size[axis]);
                const long reach = static_cast<long>(steps), length = grid.size[axis];
                ml::voxel::change_lines(grid, axis, i % 2 == 1, reach + 1, 0, voxels,
                                        [&](const T* line, ml::buffer<T>& work, T* out) {
                                            Spread(line, length, reach, steps - static_cast<double>(reach), work, out);
                                        });
            }
        },
        volume);
}

}  // namespace xVolumeLibrary
