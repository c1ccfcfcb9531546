/*
 * Solves for a field where, at each voxel, (6 + m_hold) times the value equals m_pull plus the sum
 * of its six neighbours, with m_border standing in for those outside. solve() repeats cycle()
 * until the residual is small enough. A cycle relaxes, lets a field of half the size estimate the
 * remaining error, adds that and relaxes again. m_pull and m_hold start at 0, so they have to be
 * filled before solving.
 */
#include "VexelCAD/library/volume/smooth_field.h"

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/ml/parallel.h"

namespace ml::voxel {
namespace {

/// Calls use(index, sum of the neighbours, x) for the cubes of a row, every `step` from `first`.
template <class Use>
void EachInRow(const std::array<int, 3>& size, const float* values, float border, int y, int z, int first, int step,
               Use&& use) {
    const long nx = size[0], layer = nx * size[1], row = nx * (y + 1L * size[1] * z);
    for (int x = first; x < size[0]; x += step) {
        const long i = row + x;
        const float sum = (x > 0 ? values[i - 1] : border) + (x + 1 < size[0] ? values[i + 1] : border) +
                          (y > 0 ? values[i - nx] : border) + (y + 1 < size[1] ? values[i + nx] : border) +
                          (z > 0 ? values[i - layer] : border) + (z + 1 < size[2] ? values[i + layer] : border);
        use(i, sum);
    }
}

}  // namespace

smooth_field::smooth_field(std::array<int, 3> size, float border) : m_size(size), m_border(border) {
    for (buffer<float>* const part : {&m_values, &m_pull, &m_hold}) {
        part->resize(count());
        alg::parallel_fill(*part, 0.f);
    }
}

void smooth_field::relax(int times) {
    const long rows = 1L * m_size[1] * m_size[2];
    // Two passes make one round, like the colours of a chessboard: the first takes voxels with
    // even x + y + z, the second the odd ones. All neighbours of a voxel have the other colour, so
    // the threads can write in place without reading what another one changes, and the result
    // doesn't depend on their order.
    for (int pass = 0; pass < 2 * times; ++pass)
        alg::parallel_for(
            rows,
            [&](long row) {
                const int y = static_cast<int>(row % m_size[1]), z = static_cast<int>(row / m_size[1]);
                EachInRow(m_size, m_values.data(), m_border, y, z, (y + z + pass) % 2, 2,
                          [&](long i, float sum) { m_values[i] = (m_pull[i] + sum) / (6 + m_hold[i]); });
            },
            64);
}

// Writes what each voxel's equation lacks, 0 where it holds, and returns the root of the sum of
// squares. `out` must already have count() elements.
double smooth_field::residual(buffer<float>& out) const {
    const long rows = 1L * m_size[1] * m_size[2];
    const double sum = alg::parallel_reduce(
        rows, 0.,
        [&](long begin, long end, double total) {
            for (long row = begin; row < end; ++row)
                EachInRow(m_size, m_values.data(), m_border, static_cast<int>(row % m_size[1]),
                          static_cast<int>(row / m_size[1]), 0, 1, [&](long i, float around) {
                              out[i] = m_pull[i] + around - (6 + m_hold[i]) * m_values[i];
                              total += static_cast<double>(out[i]) * out[i];
                          });
            return total;
        },
        [](double a, double b) { return a + b; }, 256);
    return std::sqrt(sum);
}

/// Smooths, lets a grid of twice the spacing find what remains, and smooths again.
void smooth_field::cycle(const Job& job) {
    const auto [nx, ny, nz] = m_size;
    // Only even sizes can be halved. 64 goes down to 2, but 50 stops at 25, where plain relaxing
    // has to do all the work. One odd axis is enough to stop.
    if (std::min({nx, ny, nz}) < 4 || nx % 2 || ny % 2 || nz % 2) {
        relax(40);
        return;
    }
    relax(2);
    if (job.IsCancelled()) return;
    buffer<float> missing(count());
    residual(missing);
    // The coarse field holds a correction, not values. Outside the volume nothing is to be
    // corrected, hence the border 0.
    smooth_field coarse({nx / 2, ny / 2, nz / 2}, 0);
    const auto rows = [&](auto&& use) {
        alg::parallel_for(
            1L * coarse.m_size[1] * coarse.m_size[2],
            [&](long row) {
                use(static_cast<int>(row % coarse.m_size[1]), static_cast<int>(row / coarse.m_size[1]), row);
            },
            32);
    };
    rows([&](int y, int z, long row) {
        for (int x = 0; x < nx / 2; ++x) {
            float pull = 0, hold = 0;
            for (int k = 0; k < 8; ++k) {
                // Bits 0, 1 and 2 of k pick the x, y and z half among the eight voxels that make
                // up a coarse one.
                const long i = 2 * x + (k & 1) + nx * (2L * y + (k >> 1 & 1) + ny * (2L * z + (k >> 2)));
                pull += missing[i];
                hold += m_hold[i];
            }
            const long to = row * (nx / 2) + x;
            coarse.m_pull[to] = pull / 2;  // the mean, times the square of the spacing
            // Scaled like the pull, or the two would no longer fit together: eight holds of 0.5
            // sum to 4 and give 2, four times their mean.
            coarse.m_hold[to] = hold / 2;
        }
    });
    coarse.cycle(job);
    // It goes on from the values that the first call left, since m_pull is unchanged.
    coarse.cycle(job);  // once more: cheap there, and it saves most of the rounds here
    if (job.IsCancelled()) return;
    const float* const error = coarse.m_values.data();
    alg::parallel_for(
        1L * ny * nz,
        [&](long row) {
            const int y = static_cast<int>(row % ny), z = static_cast<int>(row / ny);
            const auto at = [&](int i, int j, int k) {
                const auto& s = coarse.m_size;
                const bool inside = i >= 0 && j >= 0 && k >= 0 && i < s[0] && j < s[1] && k < s[2];
                return inside ? error[i + s[0] * (j + 1L * s[1] * k)] : 0.f;
            };
            for (int x = 0; x < nx; ++x) {
                const int i = x / 2, j = y / 2, k = z / 2;
                // The second nearest coarse voxel lies on the side of the fine one: x = 5 has i =
                // 2 and a = 3, x = 4 has i = 2 and a = 1.
                const int a = x % 2 ? i + 1 : i - 1, b = y % 2 ? j + 1 : j - 1, c = z % 2 ? k + 1 : k - 1;
                // The nearer voxel weighs 3/4 and the other 1/4 along each axis, so the products
                // are 27, 9, 3 and 1 of 64, and 27 + 3 * 9 + 3 * 3 + 1 = 64.
                m_values[row * nx + x] += (27 * at(i, j, k) + 9 * (at(a, j, k) + at(i, b, k) + at(i, j, c)) +
                                           3 * (at(a, b, k) + at(a, j, c) + at(i, b, c)) + at(a, b, c)) /
                                          64;
            }
        },
        32);
    // Evens out the small-scale errors that interpolation brings in.
    relax(2);
}

// The accuracy is relative to the residual of the values found at the start, so a good first guess
// makes the target stricter. True means only that nobody cancelled: after 30 rounds it ends with
// whatever residual is left.
bool smooth_field::solve(float accuracy, Job& job) {
    buffer<float> missing(count());
    const double start = residual(missing);
    for (int round = 0; round < 30; ++round) {
        if (job.IsCancelled()) return false;
        cycle(job);
        if (residual(missing) <= accuracy * start) break;
    }
    return !job.IsCancelled();
}

}  // namespace ml::voxel
