/*
 * Computes the pixels of a curved section through a volume: each column follows one section, each
 * row a height on it, and each pixel condenses the samples along a line through the slab. `Clip`
 * first limits the line to the volume, `Sampler` interpolates between voxels, and `CPRProjection`
 * turns the samples into one value. `SampleSections` picks between a general path and a faster one
 * for upright sections, which reuses whole slices from row to row. Blocks of rows run in parallel,
 * and each writes just its own rows.
 */
#include "VexelView/panorama/CPRSampler.h"

#undef emit  // Qt's word, which TBB uses as a name
#include <tbb/blocked_range.h>
#include <tbb/parallel_for.h>

#include <algorithm>
#include <cmath>

// `values[0]` belongs to step `first`, not to the start of the slab, so a clipped line still knows
// its true depth. A range with `last` below `first` reads nothing.
short CPRProjection::operator()(const float* values, int first, int last) const {
    // In a slab, samples at or below the outside value do not count: with -1000 outside the limit
    // is -999.5, so -999 still counts. A single layer accepts every short value.
    const float least = Half > 0 ? float(Outside) + 0.5f : -32768;
    float sum = 0;
    int count = 0;
    if (Mode == TFilterMode::MIP || Mode == TFilterMode::MIN || Half == 0) {
        for (int s = first; s <= last; ++s) {
            const float v = values[s - first];
            if (v < least) continue;
            // The first accepted sample sets the start value, so no artificial extreme can win.
            if (count++ == 0 || (Mode == TFilterMode::MIN ? v < sum : v > sum)) sum = v;
        }
    } else if (Weights.empty() && Inner == 1 && Outer == 1) {
        // The general loop below would give the same result here with every weight at 1; this one
        // needs no table or depth.
        for (int s = first; s <= last; ++s) {
            const float v = values[s - first];
            sum += v < least ? 0 : v;
            count += v >= least;
        }
    } else {
        for (int s = first; s <= last; ++s) {
            const float v = values[s - first];
            // Values from -32768 to 32767 map to indexes 0 to 65535, so a table that is not empty
            // needs all 65536 entries.
            const float weight = Weights.empty() ? 1 : Weights[std::size_t(std::lrintf(v) + 32768)];
            if (v < least || weight <= 0) continue;
            // Runs from 0 at the inner face to 1 at the outer. With `Half` 10, step -10 takes
            // `Inner` alone, step 0 an even mix and step 10 `Outer` alone. `Half` is not 0 in this
            // branch, so the division holds.
            const float depth = float(s + Half) / float(2 * Half);
            sum += v * weight * ((1 - depth) * Inner + depth * Outer);
            // The mean divides by the number of samples, not by the sum of weights, so weights
            // below 1 darken the result.
            ++count;
        }
    }
    if (count == 0) return Outside;
    const bool mean = Half > 0 && Mode != TFilterMode::MIP && Mode != TFilterMode::MIN;
    // Weights can push the mean past the range of a short, so it is clamped before the cast.
    return short(std::lrintf(std::clamp(mean ? sum / float(count) : sum, -32768.0f, 32767.0f)));
}

namespace {

/// The steps for which a line stays between the outermost voxels. None: `last` is less than `first`.
void Clip(const std::array<int, 3>& dims, const std::array<float, 3>& at, const std::array<float, 3>& step, int& first,
          int& last) {
    constexpr float snap = 1e-3f;  // of a surface that lies on the last voxels
    for (int a = 0; a < 3; ++a) {
        const float top = float(dims[a] - 1) + snap;
        // A line that runs along the other axes never crosses these two faces; it is either within
        // them for its whole length or misses the volume.
        if (std::abs(step[a]) < 1e-6f) {
            if (at[a] < -snap || at[a] > top) last = first - 1;
            continue;
        }
        // On an axis of 100 voxels, a line at 95 with step 1 leaves at 4.001, so the last step of
        // a slab from -10 to 10 becomes 4.
        float enter = (-snap - at[a]) / step[a], leave = (top - at[a]) / step[a];
        if (enter > leave) std::swap(enter, leave);
        // Comparing as floats before the cast keeps a huge quotient, from a tiny step, out of the
        // integer conversion. A range that is empty after one axis stays empty after the next.
        if (enter > float(first)) first = enter > float(last) ? last + 1 : int(std::ceil(enter));
        if (leave < float(last)) last = leave < float(first) ? first - 1 : int(std::floor(leave));
    }
}

/// The voxel before a position on an axis of n voxels, and the weight of the next one.
struct Cell {
    int Low;
    float Weight;
    // The cell stops at n - 2 so that the next voxel exists: on 100 voxels, position 99 gives
    // voxel 98 with weight 1. A single voxel gets weight 0.
    Cell(float p, int n) : Low(std::clamp(int(p), 0, std::max(0, n - 2))), Weight(n > 1 ? p - float(Low) : 0) {}
};

/// The four voxels around a place within a slice.
struct Corner {
    std::ptrdiff_t Offset;
    float U, V;
};

// Interpolates linearly along all three axes. It keeps a pointer to the voxels, so the volume must
// outlive it, and it checks no bounds: positions have to come from a clipped line.
class Sampler {
public:
    explicit Sampler(const xCPR::Input& volume)
        : m_voxels(volume.Voxels.data()),
          m_dims(volume.Dims),
          m_right(m_dims[0] > 1),
          m_down(m_dims[1] > 1 ? m_dims[0] : 0),
          m_slice(std::ptrdiff_t(m_dims[0]) * m_dims[1]) {}

    Corner In(float x, float y) const {
        const Cell i(x, m_dims[0]), j(y, m_dims[1]);
        return {i.Low + std::ptrdiff_t(j.Low) * m_dims[0], i.Weight, j.Weight};
    }
    float At(const Corner& c, int slice) const {
        const short* const p = m_voxels + slice * m_slice + c.Offset;
        const float a = float(p[0]) + c.U * float(p[m_right] - p[0]);
        const float b = float(p[m_down]) + c.U * float(p[m_down + m_right] - p[m_down]);
        return a + c.V * (b - a);
    }
    float At(float x, float y, float z) const {
        const Corner c = In(x, y);
        const Cell k(z, m_dims[2]);
        const float near = At(c, k.Low);
        // The shortcut is also needed for a volume of one slice, where slice `Low + 1` does not
        // exist.
        return k.Weight == 0 ? near : near + k.Weight * (At(c, k.Low + 1) - near);
    }

private:
    const short* m_voxels;
    std::array<int, 3> m_dims;
    // Distances to the next voxel, row and slice. The first two are 0 on an axis of one voxel, so
    // the neighbour read there is the voxel itself.
    std::ptrdiff_t m_right, m_down, m_slice;
};

/// An arch that was drawn on a slice, with upright rows: then each row lies in one slice or between two.
bool IsUpright(const std::vector<CPRSection>& sections) {
    return std::all_of(sections.begin(), sections.end(), [&](const CPRSection& s) {
        // Absolute values are added so that opposite deviations cannot cancel each other.
        const float bend = std::abs(s.Up[0]) + std::abs(s.Up[1]) + std::abs(s.Through[2]) +
                           std::abs(s.Up[2] - sections[0].Up[2]) + std::abs(s.Middle[2] - sections[0].Middle[2]);
        return bend < 1e-4f;
    });
}

void SampleUpright(const xCPR::Input& volume, const std::vector<CPRSection>& sections, const CPRProjection& project,
                   CPRImage& image) {
    // The steps of one column that lie in the volume, and where its samples begin in the list
    // shared by all columns.
    struct Run {
        int First, Last;
        std::size_t Start;
    };
    const Sampler sampler(volume);
    std::vector<Run> runs;
    std::vector<Corner> corners;
    for (const CPRSection& s : sections) {
        Run run{-project.Half, project.Half, corners.size()};
        // Height is checked later for each row, so the third axis gets a place and a step of 0,
        // which pass the clip.
        Clip(volume.Dims, {s.Middle[0], s.Middle[1], 0}, {s.Through[0], s.Through[1], 0}, run.First, run.Last);
        for (int i = run.First; i <= run.Last; ++i) {
            corners.push_back(sampler.In(s.Middle[0] + float(i) * s.Through[0], s.Middle[1] + float(i) * s.Through[1]));
        }
        runs.push_back(run);
    }
    // `IsUpright` has established that all sections agree on these two, so the first speaks for
    // all.
    const float middle = sections[0].Middle[2], up = sections[0].Up[2];
    tbb::parallel_for(tbb::blocked_range<int>(0, image.Rows, 8), [&](const tbb::blocked_range<int>& rows) {
        // Rows that follow one another share a slice.
        std::vector<float> low(corners.size()), high(corners.size()), values(corners.size());
        // -1 matches no slice, so the first row that lies in the volume cuts both.
        int lowSlice = -1, highSlice = -1;
        const auto cut = [&](int slice, std::vector<float>& out) {
            for (std::size_t i = 0; i < corners.size(); ++i) out[i] = sampler.At(corners[i], slice);
        };
        for (int r = rows.begin(); r != rows.end(); ++r) {
            short* const out = image.Values.data() + std::size_t(r) * image.Columns;
            const float z = middle + float(r - image.Rows / 2) * up, top = float(volume.Dims[2] - 1);
            if (z < -1e-3f || z > top + 1e-3f) {
                std::fill(out, out + image.Columns, project.Outside);
                continue;
            }
            const Cell k(std::clamp(z, 0.0f, top), volume.Dims[2]);
            const int next = std::min(k.Low + 1, volume.Dims[2] - 1);
            // Moving from slices 10 and 11 to 11 and 12, the swap makes 11 the low one and only 12
            // is cut. Moving down to 9 and 10 works the same way with 10.
            if (k.Low == highSlice || next == lowSlice) std::swap(low, high), std::swap(lowSlice, highSlice);
            if (k.Low != lowSlice) cut(lowSlice = k.Low, low);
            if (next != highSlice) cut(highSlice = next, high);
            for (std::size_t i = 0; i < corners.size(); ++i) values[i] = low[i] + k.Weight * (high[i] - low[i]);
            for (int j = 0; j < image.Columns; ++j) {
                // A column whose line misses the volume has an empty run and gets the outside
                // value.
                out[j] = project(values.data() + runs[j].Start, runs[j].First, runs[j].Last);
            }
        }
    });
}

}  // namespace

// Needs a section for each image column, and `Values` already sized to rows times columns. Row
// `Rows / 2` lies at the middle of the section.
void SampleSections(const xCPR::Input& volume, const std::vector<CPRSection>& sections, const CPRProjection& project,
                    CPRImage& image) {
    if (IsUpright(sections)) return SampleUpright(volume, sections, project, image);
    const Sampler sampler(volume);
    tbb::parallel_for(tbb::blocked_range<int>(0, image.Rows, 4), [&](const tbb::blocked_range<int>& rows) {
        // One buffer serves a whole block of rows. It fits an unclipped line, and clipping only
        // shortens it.
        std::vector<float> values(std::size_t(2 * project.Half + 1));
        for (int r = rows.begin(); r != rows.end(); ++r) {
            for (int j = 0; j < image.Columns; ++j) {
                const CPRSection& section = sections[j];
                std::array<float, 3> at;
                for (int a = 0; a < 3; ++a) at[a] = section.Middle[a] + float(r - image.Rows / 2) * section.Up[a];
                int first = -project.Half, last = project.Half;
                Clip(volume.Dims, at, section.Through, first, last);
                for (int s = first; s <= last; ++s) {
                    const auto f = float(s);
                    values[std::size_t(s - first)] = sampler.At(
                        at[0] + f * section.Through[0], at[1] + f * section.Through[1], at[2] + f * section.Through[2]);
                }
                image.Values[std::size_t(r) * image.Columns + j] = project(values.data(), first, last);
            }
        }
    });
}
