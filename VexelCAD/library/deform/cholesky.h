#pragma once

#include <Eigen/SparseCore>
#include <memory>

namespace ml::sparse {

/// Solves symmetric, positive definite systems that come from surfaces: factors once, on all cores, and then solves
/// quickly for any number of right-hand sides. Results don't depend on the number of threads.
class cholesky {
public:
    cholesky();
    ~cholesky();
    cholesky(cholesky&&) noexcept;
    cholesky& operator=(cholesky&&) noexcept;

    /// Reads the lower triangle. `block` rows after another belong to one point of the surface. False, and nothing to
    /// solve with, when the matrix isn't positive definite.
    bool factor(const Eigen::SparseMatrix<double>& lower, int block = 1);
    /// Replaces each column by its solution. Needs a factor.
    void solve(Eigen::MatrixXd& columns) const;

    explicit operator bool() const { return m_factor != nullptr; }
    int rows() const;

private:
    struct factor_type;
    std::unique_ptr<const factor_type> m_factor;
};

}  // namespace ml::sparse
