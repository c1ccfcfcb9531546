/*
 * Brings a CT onto a grid of cubes by weighing its voxels along x, y and z separately. Resample
 * works out the Weights of each axis first, then fills the grid in blocks of slices that run in
 * parallel. Within a block, a CT slice that is needed is shrunk once to the grid's rows and
 * columns and then added, by its z weight, to the grid slices that use it. The blocks share only
 * `out`, and each writes just its own slices there.
 */
#include "ai/head/Resample.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "VexelCAD/library/ml/parallel.h"

namespace ai {
namespace {

constexpr float kAir = -1000;

/// What each place of one axis takes of which voxels.
struct Weights {
    struct Entry {
        int first = 0;
        std::vector<float> share;  ///< empty outside the CT
    };
    std::vector<Entry> entries;
    // An empty range to begin with, so loops over it do nothing if the grid misses the CT along
    // this axis.
    int first, last = -1;  ///< voxels that any place needs

    Weights(int places, double start, double step, int voxels, double spacing) : entries(places), first(voxels) {
        // Less than a full mean: the networks learnt from voxels as sharp and as noisy as that.
        const double reach = std::max(1.0, .6 * step / spacing);
        for (int i = 0; i < places; ++i) {
            const double at = (start + i * step) / spacing;
            // 0 is the middle of the first voxel, so the CT reaches half a voxel further on both
            // sides.
            if (at < -.5 || at > voxels - .5) continue;
            Entry& entry = entries[i];
            entry.first = std::max(0, int(std::ceil(at - reach)));
            float sum = 0;
            for (int k = entry.first; k <= std::min(voxels - 1, int(std::floor(at + reach))); ++k) {
                // With steps of 1.2 mm over voxels of .4 mm, reach is 1.8: a place at voxel 3
                // takes voxels 2, 3 and 4 by .44, 1 and .44, which become .24, .53 and .24 below.
                entry.share.push_back(float(std::max(0.0, 1 - std::abs(k - at) / reach)));
                sum += entry.share.back();
            }
            // At the rim some neighbours are missing; dividing by what is left keeps the grey
            // values at their level.
            for (float& share : entry.share) share /= sum;
            first = std::min(first, entry.first);
            last = std::max(last, entry.first + int(entry.share.size()) - 1);
        }
    }

    void Apply(const short* from, float* to) const {
        for (const Entry& entry : entries) {
            float value = entry.share.empty() ? kAir : 0;
            for (std::size_t i = 0; i < entry.share.size(); ++i) value += entry.share[i] * from[entry.first + i];
            *to++ = value;
        }
    }
};

}  // namespace

Grid Grid::Over(const Box& box, double spacing) {
    Grid grid{{}, spacing, box.lo};
    // 10 mm in steps of 4 mm give 4 cubes, with their middles at 0, 4, 8 and 12 mm.
    for (int axis = 0; axis < 3; ++axis)
        grid.size[axis] = std::max(1, int(std::ceil((box.hi[axis] - box.lo[axis]) / spacing)) + 1);
    return grid;
}

Result<std::vector<float>> Resample(const Ct& ct, const Grid& grid, Job& job) {
    const auto weights = [&](int axis) {
        return Weights(grid.size[axis], grid.origin[axis], grid.spacing, ct.size[axis], ct.spacing[axis]);
    };
    const Weights x = weights(0), y = weights(1), z = weights(2);
    const std::size_t width = grid.size[0], slice = width * grid.size[1];
    std::vector<float> out(slice * grid.size[2], kAir);

    // One slice of the CT on the grid's rows and columns.
    const auto shrink = [&](int source, std::vector<float>& rows, std::vector<float>& small) {
        const short* const voxels = ct.voxels + std::size_t(source) * ct.size[0] * ct.size[1];
        for (int j = y.first; j <= y.last; ++j) x.Apply(voxels + std::size_t(j) * ct.size[0], &rows[j * width]);
        // Rows outside the CT keep this air; the others are set to 0 before they are summed.
        std::fill(small.begin(), small.end(), kAir);
        for (std::size_t j = 0; j < y.entries.size(); ++j) {
            const Weights::Entry& entry = y.entries[j];
            if (entry.share.empty()) continue;
            float* const line = &small[j * width];
            std::fill_n(line, width, 0.f);
            for (std::size_t b = 0; b < entry.share.size(); ++b) {
                const float* const row = &rows[(entry.first + b) * width];
                for (std::size_t i = 0; i < width; ++i) line[i] += entry.share[b] * row[i];
            }
        }
    };
    // Several slices at a time: neighbours need the same ones of the CT.
    constexpr int block = 8;
    const auto fill = [&](long piece) {
        const int from = int(piece) * block, to = std::min(from + block, grid.size[2]);
        std::vector<float> rows(width * ct.size[1]), small(slice);
        for (int source = z.first; source <= z.last && !job.IsCancelled(); ++source) {
            bool shrunk = false;
            for (int k = from; k < to; ++k) {
                const Weights::Entry& entry = z.entries[k];
                const int n = source - entry.first;
                if (n < 0 || n >= int(entry.share.size())) continue;
                if (!std::exchange(shrunk, true)) shrink(source, rows, small);
                float* const to = &out[k * slice];
                // Sources come in rising order, so n is 0 at the first voxel of this slice, the
                // moment to replace air by an empty sum.
                if (n == 0) std::fill_n(to, slice, 0.f);
                for (std::size_t i = 0; i < slice; ++i) to[i] += entry.share[n] * small[i];
            }
        }
    };
    ml::alg::parallel_for((grid.size[2] + block - 1) / block, fill, 1);
    // A cancelled run leaves slices half summed, so they must not be returned.
    if (job.IsCancelled()) return Cancelled();
    return out;
}

}  // namespace ai
