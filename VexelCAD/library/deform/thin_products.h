#pragma once

namespace ml::sparse {

/// Products of a tall matrix with three columns, each read once: packing it first, as products of large matrices do,
/// would take longer than the work. `a` has `rows` x `columns` values, columns `stride` apart; b and c have columns
/// `stride_b` and `stride_c` apart.

/// c -= a * b
void subtract_product(const double* a, long stride, int rows, int columns, const double* b, long stride_b, double* c,
                      long stride_c);
/// c -= a' * b
void subtract_transposed_product(const double* a, long stride, int rows, int columns, const double* b, long stride_b,
                                 double* c, long stride_c);

/// Replaces b by the solution x of a * x = b, or of a' * x = b, where a is the lower triangle of `size` columns.
void solve_lower(const double* a, long stride, int size, double* b, long stride_b);
void solve_lower_transposed(const double* a, long stride, int size, double* b, long stride_b);

}  // namespace ml::sparse
