/*
 * Resamples the CT to the grid, runs the model on overlapping cubes of it and adds each answer
 * straight into one byte map per class. Row settles beforehand where the cubes begin along an axis
 * and how much each counts at each place. Patches combines three such rows to cut out a cube, run
 * it and blend it in. Classify goes through the cubes one by one, and the first failure ends the
 * work without a map.
 */
#include "ai/head/Classify.h"

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/ml/parallel.h"

namespace ai {
namespace {

/// Where patches begin along one axis, and what each counts for at each of its places: a bell, divided by the sum of
/// all that cover the place. So the blend needs no second pass.
struct Row {
    std::vector<int> starts;
    std::vector<std::vector<float>> share;

    Row(int size, int patch) {
        // For a patch of 128 the step is 88, so neighbours share at least 40 places. The last
        // patch ends at the edge: a size of 300 gives 0, 88 and 172. An axis shorter than a patch
        // gives 0 alone.
        const int step = patch * 11 / 16, last = std::max(0, size - patch);
        for (int at = 0; at < last; at += step) starts.push_back(at);
        starts.push_back(last);
        // On a short axis the one patch reaches beyond the end, so the sums need room for all of
        // it.
        std::vector<float> bell(patch), sum(std::max(size, patch));
        for (int i = 0; i < patch; ++i) {
            // t runs from about -2 to 2, so the bell falls from 1 in the middle to about .14 at
            // the rims. It doesn't reach 0, which keeps the sums fit to divide by.
            const float t = 4 * (i + .5f) / patch - 2;
            bell[i] = std::exp(-t * t / 2);
        }
        for (const int start : starts)
            for (int i = 0; i < patch; ++i) sum[start + i] += bell[i];
        for (const int start : starts) {
            share.push_back(bell);
            for (int i = 0; i < patch; ++i) share.back()[i] /= sum[start + i];
        }
    }
};

class Patches {
public:
    Patches(const Model& model, const Grid& grid, std::vector<float> ct)
        : m_model(model),
          m_grid(grid),
          m_ct(std::move(ct)),
          m_side(int(model.Inputs()[0].shape.back())),
          m_rows{Row(grid.size[0], m_side), Row(grid.size[1], m_side), Row(grid.size[2], m_side)} {
        m_input.shape = model.Inputs()[0].shape;
        m_input.values.resize(std::size_t(m_side) * m_side * m_side);
    }

    int Count() const { return int(m_rows[0].starts.size() * m_rows[1].starts.size() * m_rows[2].starts.size()); }

    Status Add(int number, bool mirrored, float weight, ClassMap& map, Job& job) {
        const int nx = int(m_rows[0].starts.size()), ny = int(m_rows[1].starts.size());
        // x runs fastest. With 2 starts along x and 3 along y, number 7 is {1, 0, 1}.
        const std::array<int, 3> which{number % nx, number / nx % ny, number / nx / ny};
        Read(which, mirrored);
        const auto ran = m_model.Run({&m_input, 1}, job);
        if (!ran) return tl::unexpected(ran.error());
        const std::size_t cube = m_input.values.size();
        // The answer has to be whole cubes, one for each channel. The first channel is left out of
        // the map, so three cubes give two classes and a single one is refused.
        if (ran->empty() || ran->front().values.size() < 2 * cube || ran->front().values.size() % cube)
            return Fail(Failure::Kind::BadFile, "The model's answer has another shape than it should.");
        const std::size_t classes = ran->front().values.size() / cube - 1;
        // Only the first answer tells how many classes there are. The maps begin at 0 because
        // Blend adds to them.
        if (map.likely.empty()) map.likely.assign(classes, std::vector<std::uint8_t>(m_grid.Count()));
        if (map.likely.size() != classes) return Fail(Failure::Kind::BadFile, "The model's answers differ in shape.");
        for (std::size_t i = 0; i < classes; ++i)
            Blend(which, mirrored, 255 * weight, &ran->front().values[(i + 1) * cube], map.likely[i]);
        return {};
    }

private:
    /// Calls body(row of the patch, row of the grid, j, k) for the rows that both have.
    template <class Body>
    void EachRow(const std::array<int, 3>& which, Body&& body) const {
        // The threads divide the layers k among them. Each k has its own layer in patch and grid,
        // so the bodies can write without a lock.
        const int y0 = m_rows[1].starts[which[1]], z0 = m_rows[2].starts[which[2]], x0 = m_rows[0].starts[which[0]];
        ml::alg::parallel_for(
            std::min(m_side, m_grid.size[2] - z0),
            [&](long k) {
                for (int j = 0; j < std::min(m_side, m_grid.size[1] - y0); ++j)
                    body((std::size_t(k) * m_side + j) * m_side, m_grid.At(x0, y0 + j, z0 + int(k)), j, int(k));
            },
            8);
    }
    int Width(const std::array<int, 3>& which) const {
        return std::min(m_side, m_grid.size[0] - m_rows[0].starts[which[0]]);
    }

    void Read(const std::array<int, 3>& which, bool mirrored) {
        // Needed before each run: where the CT is narrower than the patch, a mirrored run fills
        // the other end and would leave old voxels at this one. The filler is what a voxel of
        // -1024 becomes below.
        std::fill(m_input.values.begin(), m_input.values.end(), -.5f);  // beyond a small CT
        const int width = Width(which);
        EachRow(which, [&](std::size_t patch, std::size_t grid, int, int) {
            float* const to = &m_input.values[patch];
            for (int i = 0; i < width; ++i)
                to[mirrored ? m_side - 1 - i : i] = std::clamp(m_ct[grid + i] / 2048, -1.f, 1.f);
        });
    }

    void Blend(const std::array<int, 3>& which, bool mirrored, float weight, const float* values,
               std::vector<std::uint8_t>& likely) const {
        const int width = Width(which);
        const auto share = [&](int axis) { return m_rows[axis].share[which[axis]].data(); };
        const float *const x = share(0), *const y = share(1), *const z = share(2);
        EachRow(which, [&](std::size_t patch, std::size_t grid, int j, int k) {
            const float here = weight * y[j] * z[k];
            for (int i = 0; i < width; ++i) {
                // The input was turned around along x, so the answer is read backwards to match
                // the grid again.
                const float value = values[patch + (mirrored ? m_side - 1 - i : i)];
                // The half rounds each sum to the nearest byte. A value of .8 with shares of .25
                // and .75 gives 51, then 204. Results outside 0 to 255 are cut off first, since
                // converting them to a byte would be undefined.
                const float sum = likely[grid + i] + here * x[i] * value + .5f;
                likely[grid + i] = sum > 0 ? std::uint8_t(std::min(sum, 255.f)) : 0;
            }
        });
    }

    const Model& m_model;
    const Grid m_grid;
    const std::vector<float> m_ct;
    // Has to stay before m_rows, which is built from it: members are initialized in the order of
    // their declaration.
    const int m_side;
    const std::array<Row, 3> m_rows;
    Tensor m_input;
};

}  // namespace

Result<ClassMap> Classify(const Ct& ct, const Model& model, const Grid& grid, Job& job,
                          const ClassifyOptions& options) {
    auto values = Resample(ct, grid, job);
    if (!values) return tl::unexpected(values.error());
    Patches patches(model, grid, std::move(*values));
    ClassMap map{grid, {}};
    const int runs = options.mirrored ? 2 : 1, count = runs * patches.Count();
    for (int i = 0; i < count; ++i) {
        // With mirroring, 0 and 1 are the first patch, plain and mirrored, each at half weight; 2
        // and 3 are the second.
        if (const Status added = patches.Add(i / runs, i % runs, 1.f / runs, map, job); !added)
            return tl::unexpected(added.error());
        job.Report(options.from + (options.to - options.from) * (i + 1) / count);
    }
    return map;
}

}  // namespace ai
