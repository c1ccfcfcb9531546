/*
 * Solves dense triangular systems for three right-hand sides at once, with the bulk of the work
 * done eight rows at a time. Both solvers go through the triangle in blocks of columns: a small
 * triangle on the diagonal is solved value by value, and a product handles the rectangle below it.
 * The forward solver passes a solved block on to the rows after it; the transposed one runs from
 * the end and first collects what the solved rows contribute.
 */
#include "VexelCAD/library/deform/thin_products.h"

#include <algorithm>

#include "VexelCAD/library/ml/clones.h"

#define FOR_EACH_PROCESSOR ML_CLONES("avx512f", "avx2,fma")

namespace ml::sparse {
namespace {

// Eight doubles fill one 512-bit register. The type below asks only for the alignment of a single
// double, so it can be loaded from any row.
constexpr int Wide = 8;
constexpr int Block = 16;  // columns of a triangle that are solved one by one
using wide = double __attribute__((vector_size(Wide * sizeof(double)), aligned(sizeof(double))));

}  // namespace

// Holds eight rows of the three columns of c in x, y and z while passing over all columns of a, so
// c is loaded and stored once for these rows. b and c may share columns, as in solve_lower, as
// long as their rows differ.
FOR_EACH_PROCESSOR void subtract_product(const double* a, long stride, int rows, int columns, const double* b,
                                         long stride_b, double* c, long stride_c) {
    // For 21 rows this is 16; the last five go through the plain loop.
    const int whole = rows / Wide * Wide;
    for (int r = 0; r < whole; r += Wide) {
        wide x = *reinterpret_cast<wide*>(c + r), y = *reinterpret_cast<wide*>(c + stride_c + r),
             z = *reinterpret_cast<wide*>(c + 2 * stride_c + r);
        const double* at = a + r;
        for (int k = 0; k < columns; ++k, at += stride) {
            const wide v = *reinterpret_cast<const wide*>(at);
            x -= v * b[k];
            y -= v * b[stride_b + k];
            z -= v * b[2 * stride_b + k];
        }
        *reinterpret_cast<wide*>(c + r) = x;
        *reinterpret_cast<wide*>(c + stride_c + r) = y;
        *reinterpret_cast<wide*>(c + 2 * stride_c + r) = z;
    }
    for (int r = whole; r < rows; ++r)
        for (int side = 0; side < 3; ++side) {
            double sum = 0;
            for (int k = 0; k < columns; ++k) sum += a[k * stride + r] * b[side * stride_b + k];
            c[side * stride_c + r] -= sum;
        }
}

FOR_EACH_PROCESSOR void subtract_transposed_product(const double* a, long stride, int rows, int columns,
                                                    const double* b, long stride_b, double* c, long stride_c) {
    const int whole = rows / Wide * Wide;
    // One column of a is one row of a', so each pass reads a in memory order and yields one value
    // for each side.
    for (int k = 0; k < columns; ++k) {
        const double* const at = a + k * stride;
        wide x{}, y{}, z{};
        for (int r = 0; r < whole; r += Wide) {
            const wide v = *reinterpret_cast<const wide*>(at + r);
            x += v * *reinterpret_cast<const wide*>(b + r);
            y += v * *reinterpret_cast<const wide*>(b + stride_b + r);
            z += v * *reinterpret_cast<const wide*>(b + 2 * stride_b + r);
        }
        double sums[3]{};
        // Adds up the eight partial sums before the leftover rows join them.
        for (int i = 0; i < Wide; ++i) sums[0] += x[i], sums[1] += y[i], sums[2] += z[i];
        for (int r = whole; r < rows; ++r)
            for (int side = 0; side < 3; ++side) sums[side] += at[r] * b[side * stride_b + r];
        for (int side = 0; side < 3; ++side) c[side * stride_c + k] -= sums[side];
    }
}

// Reads a on and below the diagonal only, and divides by the diagonal, which must not hold zeros.
void solve_lower(const double* a, long stride, int size, double* b, long stride_b) {
    for (int first = 0; first < size; first += Block) {
        const int end = std::min(size, first + Block);
        for (int side = 0; side < 3; ++side) {
            double* const x = b + side * stride_b;
            for (int k = first; k < end; ++k) {
                const double* const column = a + k * stride;
                x[k] /= column[k];
                // Stops at the end of the block; the rows below get their share from the product.
                for (int r = k + 1; r < end; ++r) x[r] -= column[r] * x[k];
            }
        }
        // After the last block no rows are left and this does nothing.
        subtract_product(a + first * stride + end, stride, size - end, end - first, b + first, stride_b, b + end,
                         stride_b);
    }
}

void solve_lower_transposed(const double* a, long stride, int size, double* b, long stride_b) {
    // Visits the same blocks as solve_lower in reverse: for size 40 they start at 32, 16 and 0,
    // the short one first.
    for (int end = size, first; end > 0; end = first) {
        first = (end - 1) / Block * Block;
        // Rows from `end` on are solved already, and their part has to be gone before the block
        // itself is solved.
        subtract_transposed_product(a + first * stride + end, stride, size - end, end - first, b + end, stride_b,
                                    b + first, stride_b);
        for (int side = 0; side < 3; ++side) {
            double* const x = b + side * stride_b;
            for (int k = end - 1; k >= first; --k) {
                const double* const column = a + k * stride;
                for (int r = k + 1; r < end; ++r) x[k] -= column[r] * x[r];
                x[k] /= column[k];
            }
        }
    }
}

}  // namespace ml::sparse
