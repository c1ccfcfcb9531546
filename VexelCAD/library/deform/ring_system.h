#pragma once

#include <Eigen/Dense>
#include <Eigen/SparseCore>

#include "VexelCAD/library/ml/ranges.h"
#include "VexelCAD/library/ml/topology.h"

namespace ml::sparse {

/// A sparse matrix with one row of blocks for each point of a surface: for the point itself and those next to it.
/// A block is a number or a 3 x 3 matrix.
template <class Block>
struct ring_matrix {
    topology::id_lists rings;  ///< the point itself first; whoever lists another is listed by it
    buffer<Block> blocks;      ///< by the places in `rings.ids`

    std::span<const Block> operator[](int point) const {
        return {blocks.data() + rings.offsets[point], blocks.data() + rings.offsets[point + 1]};
    }
};

inline double transposed_product(double a, double b) {
    return a * b;
}
inline Eigen::Matrix3d transposed_product(const Eigen::Matrix3d& a, const Eigen::Matrix3d& b) {
    return a.transpose() * b;
}

/// The lower triangle of the matrix times itself, transposed, with `diagonal` added: one value a point.
template <class Block>
Eigen::SparseMatrix<double> normal_matrix(const ring_matrix<Block>& a, std::span<const double> diagonal) {
    constexpr int Size = std::is_same_v<Block, double> ? 1 : 3;
    struct entry {
        int point;
        Block value;
    };
    const int points = a.rings.size();
    buffer<entry> entries;
    buffer<int> offsets;
    alg::parallel_transform_with_offsets(
        points,
        [&](long i, std::vector<entry>& out) {
            const std::size_t begin = out.size();
            for (const int v : a.rings[static_cast<int>(i)]) {
                const auto ring = a.rings[v];
                const auto row = a[v];
                const Block& own = row[std::find(ring.begin(), ring.end(), i) - ring.begin()];
                for (std::size_t k = 0; k < ring.size(); ++k) {
                    if (ring[k] < i) continue;
                    const Block value = transposed_product(row[k], own);
                    const auto same = std::find_if(out.begin() + static_cast<std::ptrdiff_t>(begin), out.end(),
                                                   [&](const entry& e) { return e.point == ring[k]; });
                    if (same == out.end())
                        out.push_back({ring[k], value});
                    else
                        same->value += value;
                }
            }
            std::sort(out.begin() + static_cast<std::ptrdiff_t>(begin), out.end(),
                      [](const entry& x, const entry& y) { return x.point < y.point; });
        },
        entries, offsets);

    Eigen::SparseMatrix<double> lower(points * Size, points * Size);
    lower.resizeNonZeros(static_cast<Eigen::Index>(entries.size()) * Size * Size - points * (Size * (Size - 1) / 2));
    // Above the diagonal nothing is stored, so each point's columns lack what its first block has there.
    const auto start = [&](long i, int c) {
        const int columns = offsets[i] * Size * Size - static_cast<int>(i) * (Size * (Size - 1) / 2);
        return columns + c * (offsets[i + 1] - offsets[i]) * Size - c * (c - 1) / 2;
    };
    lower.outerIndexPtr()[points * Size] = static_cast<int>(lower.data().size());
    alg::parallel_for(points, [&](long i) {
        for (int c = 0; c < Size; ++c) {
            int at = lower.outerIndexPtr()[i * Size + c] = start(i, c);
            for (int k = offsets[i]; k < offsets[i + 1]; ++k)
                for (int r = k == offsets[i] ? c : 0; r < Size; ++r, ++at) {
                    lower.innerIndexPtr()[at] = entries[k].point * Size + r;
                    double& value = lower.valuePtr()[at];
                    if constexpr (Size == 1)
                        value = entries[k].value;
                    else
                        value = entries[k].value(r, c);
                    if (k == offsets[i] && r == c) value += diagonal[i];
                }
        }
    });
    return lower;
}

}  // namespace ml::sparse
