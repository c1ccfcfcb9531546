/*
 * Turns the field problem into a sparse linear system for the vertices without a given value and
 * solves it. KnownValues spreads the given values over all vertices and rejects contradictions.
 * The main function builds the system from L and M, and Solve factors it, with Eigen's own solver
 * as the second choice. Z is filled only at the end, so a failure leaves it empty.
 */
#include "VexelCAD/library/boolean/SolveBiharmonicDirichletField.h"

#include <Eigen/SparseCholesky>
#include <optional>
#include <vector>

#include "VexelCAD/library/deform/cholesky.h"

namespace xMeshLibrary {

namespace {

constexpr double Tiny = 1e-12;

/// Nothing when a vertex doesn't exist or should have two values.
std::optional<std::vector<std::optional<double>>> KnownValues(int count, const Eigen::VectorXi& b,
                                                              const Eigen::VectorXd& bc) {
    std::vector<std::optional<double>> known(count);
    for (int i = 0; i < b.size(); ++i) {
        if (b[i] < 0 || b[i] >= count) return std::nullopt;
        // A vertex may be listed twice if its values agree to 1e-10; the later one counts.
        if (known[b[i]] && std::abs(*known[b[i]] - bc[i]) > 1e-10) return std::nullopt;
        known[b[i]] = bc[i];
    }
    return known;
}

bool Solve(const Eigen::SparseMatrix<double>& matrix, const Eigen::VectorXd& right, Eigen::VectorXd& solution) {
    ml::sparse::cholesky factor;
    if (factor.factor(matrix)) {
        Eigen::MatrixXd columns = right;
        factor.solve(columns);
        solution = columns;
        // A factorization can succeed and still give infinite or NaN values; then the other solver
        // gets its turn.
        if (solution.allFinite()) return true;
    }
    const Eigen::SimplicialLDLT<Eigen::SparseMatrix<double>> other(matrix);
    if (other.info() != Eigen::Success) return false;
    solution = other.solve(right);
    return other.info() == Eigen::Success && solution.allFinite();
}

}  // namespace

bool SolveBiharmonicDirichletField(const Eigen::SparseMatrix<double>& L, const Eigen::VectorXd& M,
                                   const Eigen::VectorXi& b, const Eigen::VectorXd& bc, Eigen::VectorXd& Z) {
    // Z must be a different vector from M and bc, which are read after this.
    Z.resize(0);
    const int count = static_cast<int>(L.rows());
    if (count == 0 || L.cols() != count || M.size() != count || b.size() != bc.size() || !bc.allFinite()) return false;
    if (!M.allFinite() || M.minCoeff() <= Tiny) return false;
    const auto known = KnownValues(count, b, bc);
    if (!known) return false;

    std::vector<int> number(count, -1);
    int unknown = 0;
    // With vertices 0 and 3 of five known, the numbers are -1, 0, 1, -1, 2.
    for (int v = 0; v < count; ++v)
        if (!(*known)[v]) number[v] = unknown++;
    Eigen::VectorXd field(count);
    for (int v = 0; v < count; ++v) field[v] = (*known)[v].value_or(0);
    if (unknown > 0) {
        // The sign of L doesn't matter here, as it enters twice.
        const Eigen::SparseMatrix<double> squared = L * M.cwiseInverse().asDiagonal() * L;
        std::vector<Eigen::Triplet<double>> entries;
        Eigen::VectorXd right = Eigen::VectorXd::Zero(unknown), solution;
        for (int u = 0; u < count; ++u) {
            if (number[u] < 0) continue;
            // Reads column u as row u, which needs a symmetric L. An entry of 2 at a known vertex
            // with the value 3 takes 6 from the right side.
            for (Eigen::SparseMatrix<double>::InnerIterator entry(squared, u); entry; ++entry) {
                const int v = static_cast<int>(entry.row());
                if (std::abs(entry.value()) <= Tiny) continue;
                if (number[v] < 0)
                    right[number[u]] -= entry.value() * field[v];
                else
                    entries.emplace_back(number[u], number[v], entry.value());
            }
        }
        if (entries.empty()) return false;
        Eigen::SparseMatrix<double> matrix(unknown, unknown);
        matrix.setFromTriplets(entries.begin(), entries.end());
        if (!Solve(matrix, right, solution)) return false;
        for (int v = 0; v < count; ++v)
            if (number[v] >= 0) field[v] = solution[number[v]];
    }
    Z = std::move(field);
    return true;
}

}  // namespace xMeshLibrary
