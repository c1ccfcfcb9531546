/*
 * Factors a symmetric matrix into L times its transpose, in blocks of up to 48 columns. Each block
 * goes through three steps in a fixed order: factor_square handles the square on the diagonal,
 * factor_rows uses it to finish the rows below and keeps a packed copy of them, and the update
 * multiplies packed rows with each other and subtracts the products from everything further right.
 * The update covers the later columns of the panel as well as the trailing matrix, so the next
 * block finds its columns up to date.
 */
#include "VexelCAD/library/deform/dense_elimination.h"

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/ml/buffer.h"
#include "VexelCAD/library/ml/parallel.h"

namespace ml::sparse {

namespace {

// Must stay a multiple of Strip and of the lanes of each vector type below (2, 4 and 8), because a
// tile is divided into whole strips and whole vectors.
constexpr int Tile = 16;   // rows that the inner loop works on
constexpr int Strip = 4;   // and columns
constexpr int Block = 48;  // columns that are eliminated together

/// out(r, c) = the sum over k of a(r, k) b(c, k). Compiled for several processors from one text.
template <class Vector>
[[gnu::always_inline]] inline void multiply(const double* a, const double* b, int depth, double* out) {
    constexpr int Lanes = sizeof(Vector) / sizeof(double), Rows = Tile / Lanes;
    Vector sum[Strip][Rows] = {};
    for (int k = 0; k < depth; ++k, a += Tile, b += Tile)
        for (int c = 0; c < Strip; ++c)
            for (int r = 0; r < Rows; ++r) sum[c][r] += reinterpret_cast<const Vector*>(a)[r] * b[c];
    for (int c = 0; c < Strip; ++c)
        for (int r = 0; r < Rows; ++r) reinterpret_cast<Vector*>(out + c * Tile)[r] = sum[c][r];
}

using multiply_type = void (*)(const double*, const double*, int, double*);

// The vector types here and below are declared with the alignment of a double, so that they may be
// loaded from any double's address.
void multiply_plain(const double* a, const double* b, int depth, double* out) {
    using two = double __attribute__((vector_size(16), aligned(8)));
    multiply<two>(a, b, depth, out);
}

#ifdef __x86_64__
[[gnu::target("avx2,fma")]] void multiply_avx2(const double* a, const double* b, int depth, double* out) {
    using four = double __attribute__((vector_size(32), aligned(8)));
    multiply<four>(a, b, depth, out);
}
[[gnu::target("avx512f")]] void multiply_avx512(const double* a, const double* b, int depth, double* out) {
    using eight = double __attribute__((vector_size(64), aligned(8)));
    multiply<eight>(a, b, depth, out);
}
#endif

multiply_type choose_multiply() {
#ifdef __x86_64__
    if (__builtin_cpu_supports("avx512f")) return multiply_avx512;
    if (__builtin_cpu_supports("avx2") && __builtin_cpu_supports("fma")) return multiply_avx2;
#endif
    return multiply_plain;
}

// Chosen once, during static initialization. Until then the pointer is null, so eliminate must not
// run from another static initializer.
const multiply_type Multiply = choose_multiply();

/// The factor of a small square, column by column.
bool factor_square(double* a, int height, int size) {
    for (int c = 0; c < size; ++c) {
        double* column = a + static_cast<long>(c) * height;
        // Takes off the columns already finished. For the lower triangle 4, 2, 5 the first column
        // becomes 2, 1; the second starts as 5 - 1 * 1 = 4 and gets the pivot 2.
        for (int k = 0; k < c; ++k) {
            const double* before = a + static_cast<long>(k) * height;
            for (int r = c; r < size; ++r) column[r] -= before[r] * before[c];
        }
        // Written as a negation so that NaN fails too. The columns before this one are already
        // overwritten by then.
        if (!(column[c] > 0) || !std::isfinite(column[c])) return false;
        const double pivot = std::sqrt(column[c]);
        column[c] = pivot;
        for (int r = c + 1; r < size; ++r) column[r] /= pivot;
    }
    return true;
}

/// The factor of up to Tile rows below the square; also writes them to `packed`, row by row of each column.
void factor_rows(const double* square, double* rows, int height, int size, int count, double* packed) {
    // Rows past `count` start as zeros and remain so, which lets the last, shorter tile go through
    // the same full-width loops.
    double values[Block][Tile] = {};
    for (int c = 0; c < size; ++c)
        for (int r = 0; r < count; ++r) values[c][r] = rows[static_cast<long>(c) * height + r];
    for (int c = 0; c < size; ++c) {
        for (int k = 0; k < c; ++k) {
            const double factor = square[static_cast<long>(k) * height + c];
            for (int r = 0; r < Tile; ++r) values[c][r] -= values[k][r] * factor;
        }
        const double scale = 1 / square[static_cast<long>(c) * height + c];
        for (int r = 0; r < Tile; ++r) values[c][r] *= scale;
        std::copy_n(values[c], count, rows + static_cast<long>(c) * height);
        std::copy_n(values[c], Tile, packed + c * Tile);
    }
}

}  // namespace

bool eliminate(double* panel, int height, int columns, double* rest) {
    const int others = height - columns;
    ml::buffer<double> packed(static_cast<std::size_t>((height + Tile - 1) / Tile) * Tile * Block);
    for (int start = 0; start < columns; start += Block) {
        const int size = std::min(Block, columns - start), below = start + size, left = height - below;
        double* const square = panel + static_cast<long>(start) * height + start;
        if (!factor_square(square, height, size)) return false;
        const int tiles = (left + Tile - 1) / Tile;
        // Tiles lie `size` columns apart, not Block, so a short last block is packed more tightly.
        const auto strip = [&](int tile) { return packed.data() + static_cast<long>(tile) * Tile * size; };
        alg::parallel_for(
            tiles,
            [&](long t) {
                const int row = static_cast<int>(t) * Tile;
                factor_rows(square, square + size + row, height, size, std::min(Tile, left - row),
                            strip(static_cast<int>(t)));
            },
            64);

        // Takes the products of these rows off everything behind them.
        const auto column_at = [&](int c) {
            // Row 0 of the returned pointer stands for row `below` of the matrix. In `rest` that
            // can lie before the column's start, but callers only touch rows from `c` on, which
            // are inside it.
            const int column = below + c;
            return column < columns ? panel + static_cast<long>(column) * height + below
                                    : rest + static_cast<long>(column - columns) * others - (columns - below);
        };
        // Task t alone writes the columns of tile t and only reads `packed`, so tasks need no
        // locks. Later tasks have fewer tiles of rows to go through.
        const auto update = [&](long t) {
            alignas(64) double product[Strip * Tile];
            const int first = static_cast<int>(t) * Tile;
            for (int c = first; c < std::min(first + Tile, left); c += Strip) {
                const int width = std::min(Strip, left - c);
                for (int rows = static_cast<int>(t); rows < tiles; ++rows) {
                    Multiply(strip(rows), strip(static_cast<int>(t)) + (c - first), size, product);
                    const int row = rows * Tile, end = std::min(Tile, left - row);
                    for (int k = 0; k < width; ++k) {
                        double* const to = column_at(c + k) + row;
                        // Starts at the diagonal, so nothing above it is written.
                        for (int r = std::max(0, c + k - row); r < end; ++r) to[r] -= product[k * Tile + r];
                    }
                }
            }
        };
        alg::parallel_for(tiles, update, tiles > 24 ? 1 : tiles);
    }
    return true;
}

}  // namespace ml::sparse
