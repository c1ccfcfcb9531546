/*
 * Solves for one weight per point that runs from 1 on the moving points to 0 on the fixed ones
 * with the least squared bending between them. The Laplacian rows of the whole active region form
 * a least-squares problem whose normal equations are factored and solved once. Any failure returns
 * early with a status and no weights.
 */
#include <algorithm>
#include <cmath>

#include "VexelCAD/library/deform/cholesky.h"
#include "VexelCAD/library/deform/harmonic.h"
#include "VexelCAD/library/deform/ridge_unknowns.h"

namespace xMeshLibrary {

TRidgeBiharmonicWeightResult RidgeBiharmonicWeights(xPolyData* mesh, const TRidgeRoles& roles, int maxUnknowns,
                                                    const double* matrix,
                                                    const TWeightedPointConnectivity* connectivity) {
    constexpr double Shift = 1e-10, Slack = 1e-5;
    TRidgeBiharmonicWeightResult result;
    const ridge_unknowns unknowns = FindRidgeUnknowns(mesh, roles, maxUnknowns, matrix, connectivity);
    // Both counts are set before the first return, so a refused problem still reports its size.
    result.fixedCount = static_cast<int>(roles.fixedVertices.size());
    result.unknownCount = unknowns.count;
    result.status = unknowns.problem;
    if (result.status != TRidgeFallback::None) return result;

    // The unknowns come first, then the other points of the region, whose bending counts as well.
    std::vector<int> points = unknowns.points, place(roles.activeMask.size(), -1);
    const int free = static_cast<int>(points.size());
    for (int i = 0; i < free; ++i) place[points[i]] = i;
    for (const int id : roles.activeVertices)
        if (place[id] < 0) {
            place[id] = static_cast<int>(points.size());
            points.push_back(id);
        }
    auto rows = ml::sparse::laplacian_between(unknowns.connectivity(), points, place);
    std::vector<double> bends(points.size()), diagonal(points.size(), 1);  // what the moving points do to each row
    for (std::size_t i = 0; i < points.size(); ++i) {
        // Moving points have the known weight 1, so their part of each row is a constant: the
        // row's own entry if the point itself moves, less the weight of each moving neighbour.
        // Fixed points have weight 0 and add nothing.
        if (roles.movingMask[points[i]]) bends[i] += rows[static_cast<int>(i)][0];
        for (int k = unknowns.connectivity().Offsets[points[i]]; k < unknowns.connectivity().Offsets[points[i] + 1];
             ++k)
            if (const auto& [id, weight] = unknowns.connectivity().Neighbors[k]; roles.movingMask[id])
                bends[i] -= weight;
    }
    // Columns past the unknowns are emptied below. Their diagonal of 1 keeps the matrix regular
    // and makes their solution 0; the unknowns get only a tiny shift.
    std::fill_n(diagonal.begin(), free, Shift);
    Eigen::MatrixXd x = Eigen::MatrixXd::Zero(static_cast<long>(points.size()), 1);
    // Builds minus the transposed rows times the constants. An entry has to be cleared before it
    // is used, or known points would get a right-hand side.
    for (std::size_t i = 0; i < points.size(); ++i)
        for (int k = rows.rings.offsets[i]; k < rows.rings.offsets[i + 1]; ++k) {
            if (rows.rings.ids[k] >= free) rows.blocks[k] = 0;
            x(rows.rings.ids[k]) -= rows.blocks[k] * bends[i];
        }
    ml::sparse::cholesky solver;
    if (!solver.factor(ml::sparse::normal_matrix(rows, diagonal))) {
        result.status = TRidgeFallback::FactorFailed;
        return result;
    }
    solver.solve(x);
    if (!x.allFinite()) {
        result.status = TRidgeFallback::NotFinite;
        return result;
    }
    result.weights.assign(place.size(), 0);
    for (const int id : roles.movingVertices) result.weights[id] = 1;
    for (int i = 0; i < free; ++i) {
        // Such a solution can overshoot. All values are cut to 0 to 1, but only those off by more
        // than the slack are counted: -0.00002 is, 1.000005 isn't.
        result.outOfRangeCount += x(i) < -Slack || x(i) > 1 + Slack;
        result.weights[points[i]] = static_cast<float>(std::clamp(x(i), 0., 1.));
    }
    return result;
}

}  // namespace xMeshLibrary
