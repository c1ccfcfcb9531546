/*
 * Interpolates values over a mesh from fixed points by solving a sparse system. choose picks the
 * points that take part, the free ones first, and that order numbers the rows and columns of
 * everything after it. laplacian_between writes one row for each of these points, and fill_in
 * moves the fixed values to the right side, solves, and copies the free rows back. Both helpers
 * skip weights up to NoWeight, and they must agree on this, or a row would count a neighbour that
 * was never gathered.
 */
#include "VexelCAD/library/deform/harmonic.h"

#include "VexelCAD/library/deform/cholesky.h"

namespace ml::sparse {

namespace {

// The value 0 has to be `outside`, because resizing the list of roles fills it with zeros.
enum role : unsigned char { outside, free_point, fixed_point };

/// Which points have to be solved for, and which others lie within `steps` of them.
struct region {
    std::vector<role> roles;
    std::vector<int> points;  ///< all of them, the free ones first
    int free = 0;
};

// A group of points without any link to a fixed one is left out, as nothing would determine its
// values and the matrix would be singular.
region choose(const xMeshLibrary::TWeightedPointConnectivity& weights, std::span<const unsigned char> fixed,
              int steps) {
    region r;
    r.roles.resize(fixed.size());
    const auto visit = [&](int point, auto&& use) {
        for (int k = weights.Offsets[point]; k < weights.Offsets[point + 1]; ++k)
            if (weights.Neighbors[k].Weight > NoWeight) use(weights.Neighbors[k].Id);
    };
    // From the fixed points inwards, so that what they don't reach stays out.
    for (int p = 0; p < weights.Size(); ++p) {
        if (!fixed[p]) continue;
        visit(p, [&](int next) {
            // The exchange marks the point and tells whether it was new, so a point reached from
            // several sides is listed once.
            if (!fixed[next] && std::exchange(r.roles[next], free_point) == outside) r.points.push_back(next);
        });
    }
    // The list grows while it is walked, which makes it the queue of a flood fill; the index stays
    // valid when the vector moves.
    for (std::size_t i = 0; i < r.points.size(); ++i)
        visit(r.points[i], [&](int next) {
            if (!fixed[next] && std::exchange(r.roles[next], free_point) == outside) r.points.push_back(next);
        });
    r.free = static_cast<int>(r.points.size());
    std::size_t from = 0;
    for (int step = 0; step < steps; ++step)
        for (const std::size_t end = r.points.size(); from < end; ++from)
            visit(r.points[from], [&](int next) {
                if (r.roles[next] != outside) return;
                r.roles[next] = fixed_point;
                r.points.push_back(next);
            });
    return r;
}

}  // namespace

ring_matrix<double> laplacian_between(const xMeshLibrary::TWeightedPointConnectivity& weights,
                                      std::span<const int> points, std::span<const int> place) {
    ring_matrix<double> rows;
    rows.rings.offsets.assign(1, 0);
    for (const int p : points) {
        // The diagonal comes first in its row and is remembered by index, because the vector may
        // move as it grows.
        const std::size_t own = rows.rings.ids.size();
        rows.rings.ids.push_back(place[p]);
        rows.blocks.push_back(0);
        for (int k = weights.Offsets[p]; k < weights.Offsets[p + 1]; ++k) {
            const auto& [id, weight] = weights.Neighbors[k];
            if (weight <= NoWeight) continue;
            // Neighbours outside the list still count on the diagonal. Weights 1, 2 and 0.5, with
            // the second neighbour not listed, give 3.5, -1 and -0.5.
            rows.blocks[own] += weight;
            if (place[id] < 0) continue;
            rows.rings.ids.push_back(place[id]);
            rows.blocks.push_back(-weight);
        }
        rows.rings.offsets.push_back(static_cast<int>(rows.rings.ids.size()));
    }
    return rows;
}

bool fill_in(const xMeshLibrary::TWeightedPointConnectivity& weights, std::span<const double> masses,
             std::span<const unsigned char> fixed, int power, Eigen::MatrixXd& values) {
    const region r = choose(weights, fixed, power);
    if (r.free == 0) return true;
    const int count = static_cast<int>(r.points.size());
    std::vector<int> place(fixed.size(), -1);
    for (int i = 0; i < count; ++i) place[r.points[i]] = i;

    ring_matrix<double> laplacian = laplacian_between(weights, r.points, place);

    // Free rows stay zero here, so applying the matrix yields just what the fixed values
    // contribute.
    Eigen::MatrixXd known = Eigen::MatrixXd::Zero(count, values.cols());
    for (int i = r.free; i < count; ++i) known.row(i) = values.row(r.points[i]);
    const auto apply = [&](const Eigen::MatrixXd& x) {
        Eigen::MatrixXd result = Eigen::MatrixXd::Zero(count, x.cols());
        for (int i = 0; i < count; ++i)
            for (std::size_t k = 0; k < laplacian[i].size(); ++k)
                result.row(i) += laplacian[i][k] * x.row(laplacian.rings[i][k]);
        return result;
    };

    Eigen::SparseMatrix<double> matrix;
    Eigen::MatrixXd x;
    if (power == 1) {
        std::vector<Eigen::Triplet<double>> entries;
        // As i is a free row, j <= i keeps the lower triangle and drops the fixed columns, which
        // are in the right side. A point between fixed values 0 and 4, both with weight 1, gets 2x
        // = 4 and so 2.
        for (int i = 0; i < r.free; ++i)
            for (std::size_t k = 0; k < laplacian[i].size(); ++k)
                if (const int j = laplacian.rings[i][k]; j <= i) entries.emplace_back(i, j, laplacian[i][k]);
        matrix.resize(r.free, r.free);
        matrix.setFromTriplets(entries.begin(), entries.end());
        x = -apply(known).topRows(r.free);
    } else {
        // Rows at the rim lack neighbours, and no free point is in them.
        std::vector<double> scale(count), diagonal(count);
        for (int i = 0; i < count; ++i) {
            const auto ring = laplacian.rings[i];
            const bool counts = std::any_of(ring.begin(), ring.end(), [&](int j) { return j < r.free; });
            scale[i] = counts ? 1 / std::max(masses[r.points[i]], NoWeight) : 0;
            diagonal[i] = i < r.free ? 0 : 1;
        }
        // Applies the matrix, scales each row and applies it again, which stands for the transpose
        // only if weights are equal both ways. This must come before the loop below, which
        // overwrites the blocks that `apply` reads.
        Eigen::MatrixXd bent = apply(known);
        for (int i = 0; i < count; ++i) bent.row(i) *= -scale[i];
        x = apply(bent);
        x.bottomRows(count - r.free).setZero();
        for (int i = 0; i < count; ++i)
            for (int k = laplacian.rings.offsets[i]; k < laplacian.rings.offsets[i + 1]; ++k)
                laplacian.blocks[k] *= laplacian.rings.ids[k] < r.free ? std::sqrt(scale[i]) : 0;
        matrix = normal_matrix(laplacian, diagonal);
    }
    cholesky solver;
    if (!solver.factor(matrix)) return false;
    solver.solve(x);
    // Values are written only after this test, so a failure leaves them untouched.
    if (!x.allFinite()) return false;
    for (int i = 0; i < r.free; ++i) values.row(r.points[i]) = x.row(i);
    return true;
}

}  // namespace ml::sparse
