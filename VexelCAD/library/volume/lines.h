#pragma once

#include "VexelCAD/library/ml/buffer.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/per_thread.h"
#include "VexelCAD/library/volume/grid.h"

namespace ml::voxel {

/// So many lines of voxels are worked on side by side: memory is then read in order along every axis, and loops over
/// them fill wide registers.
inline constexpr int Together = 16;

/// Replaces the voxels of all lines along an axis. Calls body(line, work, out) for each bundle of lines: voxel i of
/// line n is line[i * Together + n], and goes to that place of `out`. Before and behind a line its first and last voxel
/// are repeated. `work` is a buffer for the body's own use. `backwards`: lines run towards the low end of the axis.
template <class T, class Body>
void change_lines(const grid& g, int axis, bool backwards, long before, long after, T* voxels, Body&& body) {
    const std::array<long, 3> steps{1, g.size[0], 1L * g.size[0] * g.size[1]};
    const long length = g.size[axis], step = backwards ? -steps[axis] : steps[axis];
    // Lines along x lie behind each other, others side by side in layers.
    const long lane = axis == 0 ? length : 1, across = axis == 0 ? g.count() / length : steps[axis];
    const long bundles = (across + Together - 1) / Together;
    struct buffers {
        buffer<T> line, out, work;
    };
    thread::per_thread<buffers> scratch;
    alg::parallel_for(
        g.count() / length / across * bundles,
        [&](long i) {
            const long first = i % bundles * Together;
            const int count = static_cast<int>(std::min<long>(Together, across - first));
            T* data = voxels + i / bundles * across * length + first * lane + (backwards ? (length - 1) * -step : 0);
            auto& [line, out, work] = scratch.local();
            line.resize((before + length + after) * Together);
            out.resize(length * Together);
            T* start = line.data() + before * Together;
            const auto move = [&](auto&& copy) {
                if (axis != 0)
                    for (long k = 0; k < length; ++k)
                        for (int n = 0; n < count; ++n) copy(data[k * step + n], k * Together + n);
                else
                    for (int n = 0; n < count; ++n)
                        for (long k = 0; k < length; ++k) copy(data[n * lane + k * step], k * Together + n);
            };
            if (count < Together) std::fill(line.begin(), line.end(), T{});
            move([&](const T& voxel, long place) { start[place] = voxel; });
            for (long k = 1; k <= before; ++k) std::copy_n(start, Together, start - k * Together);
            for (long k = 0; k < after; ++k)
                std::copy_n(start + (length - 1) * Together, Together, start + (length + k) * Together);
            body(static_cast<const T*>(start), work, out.data());
            move([&](T& voxel, long place) { voxel = out[place]; });
        },
        8);
}

}  // namespace ml::voxel
