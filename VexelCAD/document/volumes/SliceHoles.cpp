/*
 * Finds the empty regions of a slice by flood filling and raises chosen ones to body values. The
 * constructor marks body pixels with 0 and empty ones with -1, floods from the four corners with
 * 0, then gives each region still at -1 the next number. FillSliceHoles reads these numbers back
 * through At, so it needs holes made from the same axis and index. Both reach the voxels through
 * Layout, which turns a pixel number into a voxel index.
 */
#include "VexelCAD/document/volumes/SliceHoles.h"

#include <vtkImageData.h>

#include <array>

#include "VexelCAD/library/volume/ArrayKernels.h"
#include "VexelCAD/library/volume/xUtil.h"

namespace {

/// Where the pixels of a slice are in the volume.
struct Layout {
    // With 4 x 5 x 6 voxels, axis 1 and index 2 give width 4, height 6, first 8, across 1 and down
    // 20, so pixel 5 is voxel 8 + 1 + 20 = 29. An index out of range leaves both sizes at 0.
    Layout(vtkImageData* volume, int axis, int index) {
        const int* const size = volume->GetDimensions();
        const std::array<long, 3> steps{1, size[0], 1L * size[0] * size[1]};
        const int u = axis == 0 ? 1 : 0, v = axis == 2 ? 1 : 2;
        if (index < 0 || index >= size[axis]) return;
        width = size[u];
        height = size[v];
        first = index * steps[axis];
        across = steps[u];
        down = steps[v];
    }
    long At(int pixel) const { return first + pixel % width * across + pixel / width * down; }

    int width = 0, height = 0;
    long first = 0, across = 0, down = 0;
};

}  // namespace

SliceHoles::SliceHoles(vtkImageData* volume, int axis, int index) {
    const Layout layout(volume, axis, index);
    xUtil::ExecuteOnCastScalarPointer(
        [&](const auto* voxels) {
            width = layout.width;
            height = layout.height;
            constexpr int Empty = -1;
            numbers.resize(static_cast<std::size_t>(width) * height);
            for (std::size_t i = 0; i < numbers.size(); ++i)
                numbers[i] = voxels[layout.At(static_cast<int>(i))] > 0 ? 0 : Empty;
        },
        volume);
    if (numbers.empty()) return;
    std::vector<int> open;
    // Spreads through pixel edges only, so a diagonal line of body pixels is enough to close a
    // hole. A pixel gets its number before it is pushed, so none is pushed twice.
    const auto spread = [&](int start, int number) {
        constexpr int Empty = -1;
        if (numbers[start] != Empty) return false;
        open.assign(1, start);
        numbers[start] = number;
        while (!open.empty()) {
            const int pixel = open.back(), x = pixel % width, y = pixel / width;
            open.pop_back();
            const auto visit = [&](bool inside, int next) {
                if (!inside || numbers[next] != Empty) return;
                numbers[next] = number;
                open.push_back(next);
            };
            visit(x > 0, pixel - 1);
            visit(x < width - 1, pixel + 1);
            visit(y > 0, pixel - width);
            visit(y < height - 1, pixel + width);
        }
        return true;
    };
    const int last = width * height - 1;
    for (const int corner : {0, width - 1, last - width + 1, last}) spread(corner, 0);
    for (int pixel = 0; pixel <= last; ++pixel)
        if (spread(pixel, count + 1)) ++count;
}

namespace xVolumeLibrary {

// The flags are indexed by hole number, so `chosen` needs count + 1 entries. Entry 0 stands for
// body, outside and places beside the slice alike.
void FillSliceHoles(vtkImageData* volume, int axis, int index, const SliceHoles& holes, const std::vector<char>& chosen,
                    double value) {
    const Layout layout(volume, axis, index);
    if (layout.width != holes.width || layout.height != holes.height) return;
    const auto fills = [&](int x, int y) { return chosen[holes.At(x, y)] != 0; };
    xUtil::ExecuteOnCastScalarPointer(
        [&]<class T>(T* voxels) {
            // Integers have nothing between the surface and 1.
            const T inside =
                std::is_floating_point_v<T> ? static_cast<T>(value) : xArrayLibrary::Saturate<T>(std::max(value, 1.));
            for (int y = 0; y < holes.height; ++y)
                for (int x = 0; x < holes.width; ++x) {
                    if (!fills(x, y) && !fills(x - 1, y) && !fills(x + 1, y) && !fills(x, y - 1) && !fills(x, y + 1))
                        continue;
                    T& voxel = voxels[layout.At(x + y * holes.width)];
                    voxel = std::max(voxel, inside);
                }
        },
        volume);
}

}  // namespace xVolumeLibrary
