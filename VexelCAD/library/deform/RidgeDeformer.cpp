/*
 * Drags a patch of a mesh while the points between the moving and the fixed ones keep their
 * Laplacian shape. Begin finds the unknowns, factors the normal matrix once and splits the
 * right-hand side into a constant part and a part proportional to the move. ApplyTranslation then
 * only combines the two, solves and writes the places, so it must follow a successful Begin.
 * Everything is kept relative to the places at Begin, so repeated moves don't add up.
 */
#include "VexelCAD/library/deform/RidgeDeformer.h"

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/deform/cholesky.h"
#include "VexelCAD/library/deform/eigen_points.h"
#include "VexelCAD/library/deform/harmonic.h"
#include "VexelCAD/library/deform/ridge_unknowns.h"
#include "VexelCAD/library/mesh/xPolyData.h"

namespace xMeshLibrary {

struct xMeshLabelRidgeLaplacianDeformer::state {
    std::vector<int> moving, unknowns;
    std::vector<ml::vec3f> movingPlaces;
    ml::sparse::cholesky solver;
    Eigen::MatrixXd rest;     ///< the right-hand side without a move
    Eigen::VectorXd follows;  ///< and what each unit of a move adds to it
    int handleConstraints = 0;
};

// Defined here because the unique_ptr member needs the complete state type to destroy it, and the
// header only declares it.
xMeshLabelRidgeLaplacianDeformer::xMeshLabelRidgeLaplacianDeformer() = default;
xMeshLabelRidgeLaplacianDeformer::~xMeshLabelRidgeLaplacianDeformer() = default;

int xMeshLabelRidgeLaplacianDeformer::GetHandleConstraintCount() const {
    return m_state ? m_state->handleConstraints : 0;
}

void xMeshLabelRidgeLaplacianDeformer::Clear() {
    m_state.reset();
    m_deformed.clear();
    m_unknownCount = m_fixedCount = 0;
    m_fallback = TRidgeFallback::None;
}

bool xMeshLabelRidgeLaplacianDeformer::Begin(xPolyData* mesh, const TRidgeRoles& roles,
                                             const TRidgeLaplacianDeformationOptions& options,
                                             const std::vector<float>& influenceWeights, const double* matrix,
                                             const TWeightedPointConnectivity* connectivity) {
    constexpr double Shift = 1e-10;
    // Drops the former solution first, so a Begin that fails leaves the deformer inactive.
    Clear();
    const ridge_unknowns found = FindRidgeUnknowns(mesh, roles, options.maxUnknowns, matrix, connectivity);
    m_unknownCount = found.count;
    m_fixedCount = static_cast<int>(roles.fixedVertices.size());
    m_fallback = found.problem;
    if (m_fallback != TRidgeFallback::None) return false;

    auto next = std::make_unique<state>();
    next->unknowns = found.points;
    next->moving = roles.movingVertices;
    const auto points = mesh->Points();
    for (const int id : next->moving) next->movingPlaces.push_back(points[id]);
    const int count = static_cast<int>(next->unknowns.size());
    // Maps a mesh point to its row among the unknowns; -1 marks every other point.
    std::vector<int> place(points.size(), -1);
    for (int i = 0; i < count; ++i) place[next->unknowns[i]] = i;
    const auto rows = ml::sparse::laplacian_between(found.connectivity(), next->unknowns, place);

    // Each row keeps its point's way from its neighbours; those with much weight are drawn along as well.
    const auto row = [](const ml::vec3f& p) { return Eigen::RowVector3d(p.x, p.y, p.z); };
    const double threshold = std::clamp(options.softHandleThreshold, 0.f, 1.f);
    // Weights that don't match the number of points, an empty list included, turn the soft handles
    // off without an error.
    const bool soft = influenceWeights.size() == points.size() && options.softHandleWeight > 0;
    std::vector<double> diagonal(count, Shift);
    next->rest.setZero(count, 3);
    next->follows.setZero(count);
    for (int i = 0; i < count; ++i) {
        const int id = next->unknowns[i];
        // Only the unknowns' rest places enter here. Moving and fixed neighbours would add the
        // same term to both sides of the row, so they cancel, and what is left of them is the move
        // times the weight of the moving neighbours.
        Eigen::RowVector3d wanted = Eigen::RowVector3d::Zero();
        double pulled = 0;
        for (std::size_t k = 0; k < rows[i].size(); ++k)
            wanted += rows[i][k] * row(points[next->unknowns[rows.rings[i][k]]]);
        for (int k = found.connectivity().Offsets[id]; k < found.connectivity().Offsets[id + 1]; ++k)
            if (const auto& [other, weight] = found.connectivity().Neighbors[k]; roles.movingMask[other])
                pulled += weight;
        // Multiplies by the transposed rows, to match the normal matrix that is factored below.
        for (std::size_t k = 0; k < rows[i].size(); ++k) {
            next->rest.row(rows.rings[i][k]) += rows[i][k] * wanted;
            next->follows[rows.rings[i][k]] += rows[i][k] * pulled;
        }
        const double weight = soft ? std::clamp(influenceWeights[id], 0.f, 1.f) : 0;
        // Also keeps the next line from dividing by zero: at a threshold of 1 no clamped weight
        // gets past this.
        if (weight <= threshold) continue;
        // The pull starts gently above the threshold. With 0.55 and a strength of 2, a weight of
        // 0.775 gives t = 0.5, fade = 0.5 and hold = 0.5; a weight of 1 gives the full 2. The
        // point is drawn to its rest place plus its weight times the move.
        const double t = (weight - threshold) / (1 - threshold), fade = t * t * (3 - 2 * t);
        const double hold = fade * fade * options.softHandleWeight;
        diagonal[i] += hold;
        next->rest.row(i) += hold * row(points[id]);
        next->follows[i] += hold * weight;
        ++next->handleConstraints;
    }
    if (!next->solver.factor(ml::sparse::normal_matrix(rows, diagonal))) {
        m_fallback = TRidgeFallback::FactorFailed;
        return false;
    }
    m_deformed = next->moving;
    m_deformed.insert(m_deformed.end(), next->unknowns.begin(), next->unknowns.end());
    // The order is part of the getter's promise, and ApplyTranslation takes the last entry as the
    // largest id.
    std::ranges::sort(m_deformed);
    // The state is handed over only once the factorization has succeeded, as IsActive depends on
    // it.
    m_state = std::move(next);
    return true;
}

bool xMeshLabelRidgeLaplacianDeformer::ApplyTranslation(xPolyData* mesh, const std::array<float, 3>& translation) {
    const ml::vec3f move(translation.data());
    // The sum is finite only if all three parts are. A refusal here sets no reason, so a later
    // call with a good move can still work.
    if (!mesh || !IsActive() || !std::isfinite(move.x + move.y + move.z)) return false;
    const auto points = mesh->Points();
    // The mesh may have shrunk since Begin; the largest id tells whether all of them still fit.
    if (m_deformed.back() >= static_cast<int>(points.size())) {
        m_fallback = TRidgeFallback::NothingToSolve;
        return false;
    }
    Eigen::MatrixXd x = m_state->rest + m_state->follows * Eigen::RowVector3d(move.x, move.y, move.z);
    m_state->solver.solve(x);
    // Checked before the first point is written, so a failed solve leaves the mesh untouched. The
    // reason set here makes IsActive false until the next Begin.
    if (!x.allFinite()) {
        m_fallback = TRidgeFallback::NotFinite;
        return false;
    }
    for (std::size_t i = 0; i < m_state->unknowns.size(); ++i) {
        const auto row = x.row(static_cast<long>(i));
        points[m_state->unknowns[i]] = ml::vec3f(ml::to_point(row));
    }
    // Moving points are not part of the solve; they are put at their stored places plus the move,
    // so a move of zero brings them back.
    for (std::size_t i = 0; i < m_state->moving.size(); ++i)
        points[m_state->moving[i]] = m_state->movingPlaces[i] + move;
    mesh->PointsModified();
    return true;
}

}  // namespace xMeshLibrary
