/*
 * Samples a plane or a slab of a voxel grid into rows of shorts, and turns such values into 32-bit
 * pixels through a table of colours. SampleSlice shares out the rows among TBB threads. For each
 * row and layer, Inside finds the pixels that hit the grid, then AlongAxis or Oblique interpolates
 * them, depending on whether rows run along a grid axis. Layers of a slab are merged pixel by
 * pixel, and pixels that no layer hits become OutsideVolume. PaintGrey and PaintScreen work later
 * on the stored values alone, so a new window needs no new sampling.
 */
#include "VexelView/views/SliceSampler.h"

#undef emit  // Qt's word, which TBB uses as a name
#include <tbb/blocked_range.h>
#include <tbb/parallel_for.h>

#include <algorithm>
#include <bit>
#include <cmath>

// Every step through a slice waits for these loops.
#pragma GCC optimize("O3")

namespace {

constexpr float Air = -1000;

constexpr double Snap = 1e-6;  // rounding of a plane that lies on the last voxels must not lose them

/// The pixels of one row that lie between the centres of the outermost voxels.
struct Span {
    int First, Last;  // Last is exclusive
};

// Narrows the row axis by axis to the pixels whose position lies between 0 and the last voxel.
// With start -2, step 0.5 and a last voxel of 10, the row enters at pixel 4 and leaves at 24,
// which gives {4, 25}. First may equal Last when no pixel centre falls inside, so callers test for
// First >= Last.
Span Inside(const VoxelGrid& grid, const std::array<double, 3>& start, const std::array<double, 3>& step, int width) {
    double lo = 0, hi = width - 1;
    for (int a = 0; a < 3; ++a) {
        const double top = grid.Dims[a] - 1;
        // The row does not move along this axis, so it is inside or outside as a whole, and
        // dividing by the step would fail.
        if (std::abs(step[a]) < 1e-12) {
            if (start[a] < -Snap || start[a] > top + Snap) return {0, 0};
            continue;
        }
        // A negative step enters at the top and leaves at the bottom.
        const double enter = ((step[a] > 0 ? -Snap : top + Snap) - start[a]) / step[a];
        const double leave = ((step[a] > 0 ? top + Snap : -Snap) - start[a]) / step[a];
        lo = std::max(lo, enter);
        hi = std::min(hi, leave);
    }
    return hi < lo ? Span{0, 0} : Span{int(std::ceil(lo)), int(std::floor(hi)) + 1};
}

/// Voxel index and weight of the next one, held inside an axis of n voxels.
struct Cell {
    int Low;
    float Weight;
};
// Low stops at n - 2 so that the next voxel exists: at p = 9 of 10 voxels the cell is {8, 1}. An
// axis of one voxel gives {0, 0}, and the zero weight tells AlongAxis not to reach for a
// neighbour.
Cell CellAt(double p, int n) {
    const int low = std::clamp(int(p), 0, std::max(0, n - 2));
    return {low, float(std::clamp(p - low, 0.0, n > 1 ? 1.0 : 0.0))};
}

/// Where the pixels of a row lie on a line of n voxels. Most pictures have the same places in all their rows.
class Places {
public:
    void Set(double start, double step, int n, int count) {
        // Only the start and the count are compared, so step and n must stay the same for the life
        // of the object. SampleSlice ensures this with an object of its own for each block of
        // rows.
        if (start == m_start && m_cells.size() == std::size_t(count)) return;
        m_start = start;
        m_cells.resize(count);
        const float first = float(start), advance = float(step), top = float(n - 1);
        for (int i = 0; i < count; ++i) {
            // At the last voxel Low is n - 1 with weight 0, unlike in CellAt. AlongAxis still
            // reads the entry after it and keeps one spare for that.
            const float p = std::clamp(first + float(i) * advance, 0.0f, top);
            const int low = int(p);
            m_cells[i] = {low, p - float(low)};
        }
    }
    const Cell* Cells() const { return m_cells.data(); }

private:
    double m_start = 0;
    std::vector<Cell> m_cells;
};

/// To the nearest whole number, as the lowest bits of a sum that has no room for fractions.
short Rounded(float value) {
    // Floats between 2^23 and 2^24 are whole numbers, and the constant is 1.5 * 2^23, so the
    // addition itself rounds. For -3.4 the low 16 bits become 0xFFFD, which is -3. Only these bits
    // are kept, so the value must fit a short.
    return short(std::bit_cast<std::int32_t>(value + 12582912.0f));
}

template <class Voxel>
void Blend(const short* base, std::ptrdiff_t stride, int lo, int hi, float* line, const Voxel& voxel) {
    // Neighbouring voxels get a loop with a fixed stride, which the compiler can turn into vector
    // code. In both loops `line` is indexed by voxel number, as Places expects.
    if (stride == 1) {
        for (int k = lo; k <= hi; ++k) line[k] = voxel(base + k);
    } else {
        for (int k = lo; k <= hi; ++k) line[k] = voxel(base + k * stride);
    }
}

/// A row that runs along one axis of the grid: its four neighbouring voxel lines blend into one first.
void AlongAxis(const VoxelGrid& grid, const std::array<double, 3>& start, double step, int axis, Span span,
               const Cell* places, std::vector<float>& line, float* out) {
    const std::ptrdiff_t stride[3] = {1, grid.Dims[0], std::ptrdiff_t(grid.Dims[0]) * grid.Dims[1]};
    const int b = (axis + 1) % 3, c = (axis + 2) % 3, n = grid.Dims[axis];
    const Cell cb = CellAt(start[b], grid.Dims[b]), cc = CellAt(start[c], grid.Dims[c]);
    const short* const base = grid.Voxels + cb.Low * stride[b] + cc.Low * stride[c];
    // Without weight the neighbour is the voxel itself, which keeps reads inside the grid where an
    // axis has a single voxel.
    const std::ptrdiff_t nextB = cb.Weight > 0 ? stride[b] : 0, nextC = cc.Weight > 0 ? stride[c] : 0;
    // The four weights add up to 1. For weights 0.25 and 0.5, w11 is 0.125, w10 0.125, w01 0.375
    // and w00 0.375.
    const float w11 = cb.Weight * cc.Weight, w10 = cb.Weight - w11, w01 = cc.Weight - w11,
                w00 = 1 - cb.Weight - cc.Weight + w11;

    const double from = start[axis] + span.First * step, to = start[axis] + (span.Last - 1) * step;
    // Only the voxels under the span are blended: positions 2.3 to 7.6 need voxels 2 to 8. The
    // step may be negative, hence the min and max.
    const int lo = std::clamp(int(std::min(from, to)), 0, n - 1), hi = std::min(int(std::max(from, to)) + 1, n - 1);
    line.resize(n + 1);
    if (nextB == 0 && nextC == 0) {
        Blend(base, stride[axis], lo, hi, line.data(), [](const short* v) { return float(*v); });
    } else {
        Blend(base, stride[axis], lo, hi, line.data(),
              [=](const short* v) { return w00 * v[0] + w10 * v[nextB] + w01 * v[nextC] + w11 * v[nextB + nextC]; });
    }
    // The interpolation below reads one entry past the cell's own, even for a pixel exactly on the
    // last voxel.
    line[hi + 1] = line[hi];
    for (int i = span.First; i < span.Last; ++i) {
        const float* const at = line.data() + places[i].Low;
        out[i] = at[0] + places[i].Weight * (at[1] - at[0]);
    }
}

void Oblique(const VoxelGrid& grid, const std::array<double, 3>& start, const std::array<double, 3>& step, Span span,
             float* out) {
    const std::ptrdiff_t row = grid.Dims[0], slice = row * grid.Dims[1];
    const float top[3] = {float(grid.Dims[0] - 1), float(grid.Dims[1] - 1), float(grid.Dims[2] - 1)};
    for (int i = span.First; i < span.Last; ++i) {
        // Positions are worked out in double and clamped, since Inside lets them stray past the
        // grid by Snap.
        const float x = std::clamp(float(start[0] + i * step[0]), 0.0f, top[0]);
        const float y = std::clamp(float(start[1] + i * step[1]), 0.0f, top[1]);
        const float z = std::clamp(float(start[2] + i * step[2]), 0.0f, top[2]);
        const int ix = int(x), iy = int(y), iz = int(z);
        const float fx = x - float(ix), fy = y - float(iy), fz = z - float(iz);
        const short* const v = grid.Voxels + ix + iy * row + iz * slice;
        // On the last voxel of an axis the fraction is 0, so the offset is 0 too and nothing past
        // the grid is read.
        const std::ptrdiff_t dx = fx > 0, dy = fy > 0 ? row : 0, dz = fz > 0 ? slice : 0;
        const auto edge = [&](const short* p) { return float(p[0]) + fx * float(p[dx] - p[0]); };
        const float a = edge(v), b = edge(v + dy), c = edge(v + dz), d = edge(v + dy + dz);
        const float near = a + fy * (b - a), far = c + fy * (d - c);
        out[i] = near + fz * (far - near);
    }
}

}  // namespace

void SampleSlice(const VoxelGrid& grid, const SliceFrame& frame, std::vector<short>& out) {
    const int width = frame.Width, height = frame.Height;
    out.resize(std::size_t(width) * height);
    // A plane without a place, such as one turned about a vector of no length, shows nothing.
    double sum = 0;
    // A NaN or infinity in any of the twelve components carries over into the sum, so one test
    // covers them all.
    for (const auto& vector : {frame.Corner, frame.Right, frame.Up, frame.Through}) {
        for (const double value : vector) sum += value;
    }
    if (!grid.Voxels || width <= 0 || height <= 0 || !std::isfinite(sum)) {
        std::fill(out.begin(), out.end(), OutsideVolume);
        return;
    }
    int axis = -1;  // the one grid axis along which the rows run, if there is one
    for (int a = 0; a < 3; ++a) {
        // Such rows can use AlongAxis, where the other two coordinates hold still along the whole
        // row.
        if (std::abs(frame.Right[(a + 1) % 3]) < 1e-9 && std::abs(frame.Right[(a + 2) % 3]) < 1e-9) axis = a;
    }
    const int samples = std::max(1, frame.Samples);
    const bool radiograph = frame.Kind == SliceFrame::Slab::Radiograph;
    // Slope of the radiograph's ramp from Clear to Dense. The lower bound of 1 avoids dividing by
    // zero when both are equal.
    const float rise = 1 / std::max(1.0f, frame.Dense - frame.Clear);
    tbb::parallel_for(tbb::blocked_range<int>(0, height, 8), [&](const tbb::blocked_range<int>& rows) {
        // Buffers belong to one block of rows, so threads share only `out`, where each writes rows
        // of its own.
        std::vector<float> line, values(width), sum(width), count(width);
        Places places;
        // Interpolates row j of layer s into `values` and returns the pixels it filled. Entries
        // outside that span are left over from earlier calls and must not be read.
        const auto sample = [&](int j, int s) {
            std::array<double, 3> start;
            for (int a = 0; a < 3; ++a) start[a] = frame.Corner[a] + j * frame.Up[a] + s * frame.Through[a];
            const Span span = Inside(grid, start, frame.Right, width);
            if (span.First >= span.Last) return Span{0, 0};
            if (axis >= 0) {
                places.Set(start[axis], frame.Right[axis], grid.Dims[axis], width);
                AlongAxis(grid, start, frame.Right[axis], axis, span, places.Cells(), line, values.data());
            } else {
                Oblique(grid, start, frame.Right, span, values.data());
            }
            return span;
        };
        for (int j = rows.begin(); j != rows.end(); ++j) {
            short* const row = out.data() + std::size_t(j) * width;
            // A single plane needs no merging. A radiograph does even with one sample, because its
            // values are weighted first.
            if (samples == 1 && !radiograph) {
                const Span span = sample(j, 0);
                std::fill(row, row + span.First, OutsideVolume);
                for (int i = span.First; i < span.Last; ++i) row[i] = Rounded(values[i]);
                std::fill(row + span.Last, row + width, OutsideVolume);
                continue;
            }
            // `count` holds how many layers hit each pixel. The other kinds overwrite `sum` at
            // their first hit, but a radiograph only adds, so it needs zeros to start from.
            std::fill(count.begin(), count.end(), 0.0f);
            if (radiograph) std::fill(sum.begin(), sum.end(), 0.0f);
            for (int s = 0; s < samples; ++s) {
                const Span span = sample(j, s);
                for (int i = span.First; i < span.Last; ++i) {
                    const float v = values[i];
                    const bool fresh = count[i] == 0;
                    switch (frame.Kind) {
                        case SliceFrame::Slab::Maximum:
                            sum[i] = fresh ? v : std::max(sum[i], v);
                            break;
                        case SliceFrame::Slab::Minimum:
                            sum[i] = fresh ? v : std::min(sum[i], v);
                            break;
                        case SliceFrame::Slab::Mean:
                            sum[i] = fresh ? v : sum[i] + v;
                            break;
                        case SliceFrame::Slab::Radiograph:
                            // Voxels count by their height above air, faded in by the ramp. With
                            // Clear 0 and Dense 500, a value of 250 adds 0.5 * 1250 = 625.
                            sum[i] += std::clamp((v - frame.Clear) * rise, 0.0f, 1.0f) * std::max(0.0f, v - Air);
                            break;
                    }
                    count[i] += 1;
                }
            }
            const bool mean = frame.Kind == SliceFrame::Slab::Mean;
            for (int i = 0; i < width; ++i) {
                // A mean divides by the layers that hit, so it stays level at the volume's edge. A
                // radiograph divides by all layers: four hits of 625 among ten give 250, as missed
                // layers absorb nothing.
                const float v = mean && count[i] > 1 ? sum[i] / count[i] : radiograph ? sum[i] / samples : sum[i];
                row[i] = count[i] > 0 ? Rounded(v) : OutsideVolume;
            }
        }
    });
}

namespace {

/// A colour for each of the 65536 values is cheaper than arithmetic for each pixel, and the tint costs nothing.
struct Colours {
    // The width of -1 keeps an ordinary first window from matching, as the table is not filled
    // yet.
    GreyWindow Window{-1, 0};
    std::vector<std::uint32_t> Table = std::vector<std::uint32_t>(65536);

    /// `red` and `blue` are the places of their bits.
    const std::uint32_t* In(const GreyWindow& window, int red, int blue) {
        // Only the window is compared, not `red` and `blue`, so each object must be used with one
        // bit order. PaintGrey and PaintScreen have separate ones for this reason.
        if (window != Window) {
            Window = window;
            // Width 4000 and level 1000 put black at -1000, and a value of 0 becomes 1000 *
            // 0.06375 + 0.5, cut to 64. A width of 0 turns into a hard step at the level.
            const double low = window.Level - window.Width / 2, scale = 255 / std::max(window.Width, 1e-9);
            for (int v = -32768; v < 32768; ++v) {
                const auto grey = std::uint32_t(std::clamp((v - low) * scale + 0.5, 0.0, 255.0));
                const bool tint = window.Tint && v > window.Above;
                // The tint moves red a quarter of the way to 255 and takes a quarter off green and
                // blue: grey 200 becomes 213, 150, 150.
                const std::uint32_t other = tint ? grey * 3 / 4 : grey;
                Table[v + 32768] =
                    0xff000000u | other << blue | other << 8 | (tint ? (grey * 3 + 255) / 4 : grey) << red;
            }
            // The lowest value stays opaque black whatever the window.
            Table[0] = 0xff000000u;
        }
        // Points at the entry for 0, so that negative values can index it directly.
        return Table.data() + 32768;
    }
};

}  // namespace

void PaintGrey(const std::vector<short>& values, const GreyWindow& window, std::vector<std::uint32_t>& rgba) {
    static thread_local Colours colours;
    // Looked up before the loop, in the calling thread: the workers share this table through the
    // pointer, whereas `colours` named inside the loop would be each worker's own. Red in the
    // lowest byte gives RGBA in memory on little-endian machines.
    const std::uint32_t* const colour = colours.In(window, 0, 16);
    rgba.resize(values.size());
    tbb::parallel_for(tbb::blocked_range<std::size_t>(0, values.size(), 1 << 15), [&](const auto& range) {
        for (std::size_t i = range.begin(); i != range.end(); ++i) rgba[i] = colour[values[i]];
    });
}

void PaintScreen(const std::vector<short>& values, const GreyWindow& window, int width, std::uint32_t* pixels) {
    static thread_local Colours colours;
    // Here blue is in the lowest byte, as in a 0xAARRGGBB pixel.
    const std::uint32_t* const colour = colours.In(window, 16, 0);
    const int height = int(values.size() / width);
    tbb::parallel_for(tbb::blocked_range<int>(0, height, 48), [&](const auto& rows) {
        for (int j = rows.begin(); j != rows.end(); ++j) {
            // Values start with the lowest row and the screen with the top one, so rows are taken
            // in reverse: with 100 rows, screen row 0 shows row 99.
            const short* const from = values.data() + std::size_t(height - 1 - j) * width;
            std::uint32_t* const to = pixels + std::size_t(j) * width;
            for (int i = 0; i < width; ++i) to[i] = colour[from[i]];
        }
    });
}
