/*
 * Fills the gaps between drawn slices by blending how deep each pixel lies in the shape. The
 * direction is the axis along which the fewest slices hold some of the body; the drawn slices
 * beside gaps become images of signed distances, and each slice in a gap is mixed from its two
 * neighbours. No voxel is written before all these images exist, so a cancel or failure changes
 * nothing. `problem` carries the outcome out of the lambda: a message until the work is done, then
 * null.
 */
#include "VexelCAD/library/volume/SliceInterpolation.h"

#include <vtkImageData.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/volume/ArrayKernels.h"
#include "VexelCAD/library/volume/slice.h"
#include "VexelCAD/library/volume/xUtil.h"

using ml::voxel::slice;

namespace {

// Stands for no low place found yet.
constexpr float Far = 1e20f;

slice SliceOf(vtkImageData* volume, int axis, int place) {
    const int index[]{place, place, place};
    return {ml::voxel::grid(volume), index, axis};
}

/// Squared distances along a line to the nearest low place, where `values` has the squared distances so far: the lower
/// envelope of parabolas.
void SpreadAlong(float* values, long count, long step, float spacing, std::vector<float>& line, std::vector<long>& at,
                 std::vector<float>& from) {
    line.resize(count);
    at.resize(count);
    from.resize(count + 1);
    for (long i = 0; i < count; ++i) line[i] = values[i * step];
    const float square = spacing * spacing;
    long last = -1;
    for (long i = 0; i < count; ++i) {
        if (line[i] >= Far) continue;
        // Where the parabolas of two places cross; beyond it the one of i is lower. Places 2 and
        // 6, both at 0, with a spacing of 1 give (36 - 4) / 8 = 4.
        const auto meets = [&](long k) {
            const auto a = static_cast<float>(at[k]), b = static_cast<float>(i);
            return ((line[i] + square * b * b) - (line[at[k]] + square * a * a)) / (2 * square * (b - a));
        };
        while (last >= 0 && meets(last) <= from[last]) --last;
        // `from` holds where each parabola becomes the lowest; those overtaken before that point
        // were dropped above.
        from[last + 1] = last < 0 ? -std::numeric_limits<float>::infinity() : meets(last);
        at[++last] = i;
    }
    // Without a low place the line stays as it is; after a row, the pass down the columns may
    // still reach it.
    if (last < 0) return;
    // Stops the search below at the last parabola, and is why `from` has one more entry.
    from[last + 1] = std::numeric_limits<float>::infinity();
    for (long i = 0, k = 0; i < count; ++i) {
        while (from[k + 1] < static_cast<float>(i)) ++k;
        const float away = spacing * static_cast<float>(i - at[k]);
        values[i * step] = away * away + line[at[k]];
    }
}

/// How far each pixel is from the body's border in its slice, in mm, above 0 inside.
std::vector<float> Depths(const std::vector<char>& inside, long width, float across, float down) {
    const long count = static_cast<long>(inside.size()), height = count / width;
    std::vector<float> depths(count);
    for (const char side : {char(1), char(0)}) {
        std::vector<float> away(count);
        // Pixels of this side look for the nearest one of the other, which is at 0. Rows first,
        // then columns, add up to squared distances in the plane.
        for (long i = 0; i < count; ++i) away[i] = inside[i] == side ? Far : 0;
        std::vector<float> line, from;
        std::vector<long> at;
        for (long y = 0; y < height; ++y) SpreadAlong(&away[y * width], width, 1, across, line, at, from);
        for (long x = 0; x < width; ++x) SpreadAlong(&away[x], height, width, down, line, at, from);
        // The border runs between the pixels.
        const float half = std::min(across, down) / 2;
        // At a spacing of 1, two pixels with the border between them are 1 apart and get 0.5 and
        // -0.5.
        for (long i = 0; i < count; ++i)
            if (inside[i] == side) depths[i] = (side ? 1.f : -1.f) * (std::sqrt(away[i]) - half);
    }
    // Pixels make steps, which would run through all slices between.
    for (int round = 0; round < 2; ++round) {
        const std::vector<float> before = depths;
        for (long y = 1; y < height - 1; ++y)
            for (long x = 1; x < width - 1; ++x) {
                const float* const own = &before[x + y * width];
                depths[x + y * width] = (4 * own[0] + own[-1] + own[1] + own[-width] + own[width]) / 8;
            }
    }
    return depths;
}

}  // namespace

Status xVolumeLibrary::InterpolateBetweenSlices(vtkImageData* volume, double valuesPerMm, Job& job) {
    const int* const size = volume->GetDimensions();
    const char* problem = "Draw the body in several slices of one direction first.";
    xUtil::ExecuteOnCastScalarPointer(
        [&]<class T>(T* voxels) {
            if (!voxels || std::is_unsigned_v<T>) return;
            std::array<std::vector<int>, 3> drawn;
            for (int axis = 0; axis < 3; ++axis) {
                // Not bool, whose packed bits several threads couldn't write at once.
                std::vector<char> any(size[axis]);
                ml::alg::parallel_for(
                    size[axis],
                    [&](long place) {
                        const slice own = SliceOf(volume, axis, static_cast<int>(place));
                        for (long n = 0; n < own.count && !any[place]; ++n) any[place] = voxels[own.voxel(n)] > 0;
                    },
                    1);
                for (int place = 0; place < size[axis]; ++place)
                    if (any[place]) drawn[axis].push_back(place);
            }
            // Across them a drawn slice is thin, along them it is wide.
            int axis = 0;
            for (const int other : {1, 2})
                if (drawn[other].size() < drawn[axis].size()) axis = other;
            // Slices at z = 10, 20 and 30 of a body 40 by 60 voxels wide give the counts 40, 60
            // and 3, so z is chosen. A tie for the smallest count, also when nothing is drawn,
            // leaves the direction open.
            const auto same = [&](const auto& slices) { return slices.size() == drawn[axis].size(); };
            if (std::ranges::count_if(drawn, same) != 1 || drawn[axis].size() < 2) return;

            const double* const spacing = volume->GetSpacing();
            const auto across = static_cast<float>(spacing[axis == 0 ? 1 : 0]),
                       down = static_cast<float>(spacing[axis == 2 ? 1 : 2]);
            const std::vector<int>& places = drawn[axis];
            // Whether slices are missing before entry i. Both ends give false, so that i + 1 can
            // be asked for the last one. For places 4, 5 and 9 only i = 2 is a gap.
            const auto isGap = [&](std::size_t i) {
                return i > 0 && i < places.size() && places[i] - places[i - 1] > 1;
            };
            std::vector<std::vector<float>> depths(places.size());  // beside gaps
            for (std::size_t i = 0; i < places.size(); ++i) {
                if (job.IsCancelled()) return;
                if (!isGap(i) && !isGap(i + 1)) continue;
                const slice own = SliceOf(volume, axis, places[i]);
                std::vector<char> inside(own.count);
                for (long n = 0; n < own.count; ++n) inside[n] = voxels[own.voxel(n)] > 0;
                depths[i] = Depths(inside, own.width, across, down);
            }
            if (std::ranges::all_of(depths, &std::vector<float>::empty)) {
                problem = "There is no gap between the slices that were drawn.";
                return;
            }
            for (std::size_t i = 1; i < places.size(); ++i)
                for (int place = places[i - 1] + 1; place < places[i]; ++place) {
                    const slice own = SliceOf(volume, axis, place);
                    const std::vector<float>&a = depths[i - 1], &b = depths[i];
                    // Between 4 and 9 slice 6 has the part 0.4: depths of 3 and -2 give 3 - 0.4 *
                    // 5 = 1 mm.
                    const float part =
                        static_cast<float>(place - places[i - 1]) / static_cast<float>(places[i] - places[i - 1]);
                    for (long n = 0; n < own.count; ++n)
                        voxels[own.voxel(n)] = xArrayLibrary::Saturate<T>(valuesPerMm * (a[n] + part * (b[n] - a[n])));
                }
            problem = nullptr;
        },
        volume);
    // A cancel inside leaves the message set. Once the slices are filled it is null, and a later
    // cancel no longer counts.
    if (problem && job.IsCancelled()) return Cancelled();
    if (problem) return Fail(Failure::Kind::BadInput, problem);
    volume->Modified();
    return {};
}
