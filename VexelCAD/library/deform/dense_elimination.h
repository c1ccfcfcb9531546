#pragma once

namespace ml::sparse {

/// Eliminates the first columns of a symmetric matrix, of which only the lower triangle is read. `panel` holds them,
/// `height` values each, and gets the factor; `rest` holds the square matrix of the other `height` - `columns` ones,
/// and gets what remains of it. False when a pivot isn't positive. Large ones are worked on by all threads.
bool eliminate(double* panel, int height, int columns, double* rest);

}  // namespace ml::sparse
