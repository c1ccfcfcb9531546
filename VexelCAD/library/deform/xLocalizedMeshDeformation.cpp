/*
 * Drags moving points to targets while the surface around them bends as rigidly as it can and
 * small moves further off are shrunk away, which keeps the change local. Initialize reads the
 * mesh, sorts its points into regions and factors one matrix. Deform then repeats three steps that
 * depend on each other's results: fit a rotation to each point, solve for all coordinates, shrink
 * the moves and update the duals. Current points, offsets and duals outlast a call, so the next
 * Deform goes on from there until ResetCurrentToRest.
 */
#include "VexelCAD/library/deform/xLocalizedMeshDeformation.h"

#include <algorithm>

#include "VexelCAD/library/deform/cholesky.h"
#include "VexelCAD/library/deform/eigen_points.h"
#include "VexelCAD/library/deform/nearest_rotation.h"
#include "VexelCAD/library/deform/rings.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/ranges.h"

using Eigen::Matrix3d;
using Eigen::Vector3d;
using ml::vec3d;

namespace {

// Lengths, areas and differences up to this count as zero.
constexpr double Nothing = 1e-12;

}  // namespace

/// The state of a drag that is solved for.
struct xLocalizedMeshDeformation::solver {
    // Depends on the mesh, masks and options but not on targets, so one factorization serves all
    // iterations.
    ml::sparse::cholesky factor;
    std::vector<Matrix3d> rotations;
    Points offsets, duals;  ///< the moves that points accept, and how they disagree with those they make
    Eigen::MatrixXd x;
};

xLocalizedMeshDeformation::xLocalizedMeshDeformation() = default;
xLocalizedMeshDeformation::~xLocalizedMeshDeformation() = default;

bool xLocalizedMeshDeformation::Initialize(xPolyData* mesh, const Mask& movingMask, const Mask& fixedMask,
                                           const TOptions& options) {
    m_options = options;
    // With no iteration Deform would report success without having used the targets.
    m_options.iterations = std::max(1, options.iterations);
    // The order matters: BuildSolver needs the areas, neighbours and regions that
    // InitializeInternal finds.
    return m_initialized = InitializeInternal(mesh, movingMask, fixedMask) && BuildSolver();
}

bool xLocalizedMeshDeformation::InitializeInternal(xPolyData* mesh, const Mask& movingMask, const Mask& fixedMask) {
    // Everything from an earlier mesh goes first, so a failure below leaves no usable mix of old
    // and new.
    m_initialized = m_previewPrimed = false;
    m_bulgeAmount = m_bulgeScale = m_rho = 0;
    m_solver.reset();
    m_influence.clear();
    m_movingIds.clear();
    m_activeIds.clear();
    m_deactivatedIds.clear();
    if (!ReadMesh(mesh) || movingMask.size() != m_rest.size() || fixedMask.size() != m_rest.size()) return false;
    m_moving = movingMask;
    m_fixed = fixedMask;
    for (std::size_t i = 0; i < m_rest.size(); ++i)
        if (m_moving[i]) m_movingIds.push_back(static_cast<int>(i));
    FindRegions();
    m_current = m_rest;
    return !m_movingIds.empty();
}

bool xLocalizedMeshDeformation::ReadMesh(xPolyData* mesh) {
    if (!mesh || !mesh->HasPointsPolys()) return false;
    const auto points = mesh->Points();
    const auto triangles = mesh->Triangles();
    m_rest = Points(points.begin(), points.end());
    m_connectivity = xMeshLibrary::BuildCotangentPointConnectivity(mesh);

    const auto distinct = ml::topology::distinct_triangles(triangles, *mesh->point_poly_connectivity());
    m_areas.assign(m_rest.size(), 0);
    for (std::size_t t = 0; t < triangles.size(); ++t) {
        const auto [a, b, c] = triangles[t];
        const double area = 0.5 * length(cross(m_rest[b] - m_rest[a], m_rest[c] - m_rest[a]));
        // Repeated triangles count once; the negated test also drops an area that is NaN.
        if (!distinct[t] || !(area > Nothing)) continue;
        for (const long long id : triangles[t]) m_areas[id] += area / 3;
    }
    const auto sum = [&] {
        double total = 0;
        for (const double area : m_areas) total += area;
        return total;
    };
    const double mean = sum() / static_cast<double>(m_areas.size());
    // Points without area get the mean, or 1 if there is none, and then all are scaled to add up
    // to 1. Areas of 2, 4 and 0 have the mean 2, become 2, 4, 2 and end as 0.25, 0.5, 0.25. The
    // sparsity weight thus doesn't depend on the units of the mesh.
    for (double& area : m_areas)
        if (!(area > Nothing)) area = mean > Nothing ? mean : 1;
    const double all = sum();
    for (double& area : m_areas) area /= all;

    double edges = 0;
    long count = 0;
    // Each edge is listed at both ends; taking only the higher neighbour counts it once.
    for (int i = 0; i < m_connectivity.Size(); ++i)
        for (int k = m_connectivity.Offsets[i]; k < m_connectivity.Offsets[i + 1]; ++k)
            if (const int j = m_connectivity.Neighbors[k].Id; j > i) {
                edges += distance(m_rest[i], m_rest[j]);
                ++count;
            }
    m_meanEdgeLength = count > 0 ? edges / static_cast<double>(count) : 0;
    return true;
}

// Masks of the wrong size give an empty mask.
xLocalizedMeshDeformation::Mask xLocalizedMeshDeformation::BuildElasticMask(std::size_t count, const Mask& movingMask,
                                                                            const Mask& fixedMask) {
    if (movingMask.size() != count || fixedMask.size() != count) return {};
    Mask elastic(count);
    for (std::size_t i = 0; i < count; ++i) elastic[i] = !movingMask[i] && !fixedMask[i];
    return elastic;
}

// Walks outwards from the moving points, without passing fixed ones, and counts the hops. Only
// points 1 to 3 hops away keep a count, which later lets them move without shrinkage. Along a
// strip the counts 0, 1, 2, 3, 4, 4 end as 0, 1, 2, 3, 0, 0.
void xLocalizedMeshDeformation::FindRegions() {
    constexpr unsigned char YieldingHops = 3, Far = YieldingHops + 1, Unmet = 255;
    m_elastic = BuildElasticMask(m_rest.size(), m_moving, m_fixed);
    m_hops.assign(m_rest.size(), Unmet);
    std::vector<int> front;
    for (const int id : m_movingIds)
        if (!m_fixed[id]) {
            m_hops[id] = 0;
            front.push_back(id);
        }
    for (std::size_t i = 0; i < front.size(); ++i)
        for (int k = m_connectivity.Offsets[front[i]]; k < m_connectivity.Offsets[front[i] + 1]; ++k) {
            const int next = m_connectivity.Neighbors[k].Id;
            if (m_fixed[next] || m_hops[next] != Unmet) continue;
            // The cap also keeps a long walk from counting up to 255, which means not met.
            m_hops[next] = std::min<unsigned char>(m_hops[front[i]] + 1, Far);
            front.push_back(next);
        }
    for (std::size_t i = 0; i < m_rest.size(); ++i) {
        // Elastic points that the walk didn't meet lose that mark, so they keep the identity as
        // rotation.
        if (m_hops[i] == Unmet) m_elastic[i] = 0;
        if (m_hops[i] > YieldingHops) m_hops[i] = 0;
    }
}

bool xLocalizedMeshDeformation::BuildSolver() {
    ml::box3d box;
    for (const vec3d& p : m_rest) box.add(p);
    // Without a given threshold it is a hundredth of the box diagonal: 0.5 for a diagonal of 50.
    m_threshold = m_options.threshold > 0 ? m_options.threshold : std::max(0.001, 0.01 * distance(box.min, box.max));
    const double stiffest = m_options.sparsityWeight * *std::max_element(m_areas.begin(), m_areas.end());
    // ShrinkOffset only shrinks while rho times the threshold exceeds the stiffness times the
    // area. The factor 1.05 leaves a margin at the largest area: with `stiffest` 0.2 and a
    // threshold of 0.5, rho is 0.42 and the product 0.21.
    m_rho = m_options.rho > 0 ? m_options.rho : std::max(0.1, 1.05 * stiffest / m_threshold);

    // What is elastic but can't be reached takes part like all others; it simply stays.
    const int count = static_cast<int>(m_rest.size());
    // The matrix is symmetric, so a column stores only its diagonal and the neighbours with a
    // higher id. Counts of 3, 2, 1 and the closing 0 become the offsets 0, 3, 5, 6.
    std::vector<int> starts(count + 1);
    for (int i = 0; i < count; ++i) {
        const auto row = std::span(m_connectivity.Neighbors).subspan(m_connectivity.Offsets[i]);
        const int size = m_connectivity.Offsets[i + 1] - m_connectivity.Offsets[i];
        starts[i] =
            1 + static_cast<int>(std::count_if(row.begin(), row.begin() + size, [&](auto& n) { return n.Id > i; }));
    }
    Eigen::SparseMatrix<double> lower(count, count);
    lower.resizeNonZeros(ml::alg::exclusive_sum(starts.data(), count + 1));
    std::copy(starts.begin(), starts.end(), lower.outerIndexPtr());
    // Each column fills its own range, so columns can run in parallel.
    ml::alg::parallel_for(count, [&](long i) {
        int at = starts[i];
        double& diagonal = lower.valuePtr()[at];
        lower.innerIndexPtr()[at++] = static_cast<int>(i);
        // Must match the right-hand side in SolveCoordinates, which uses the same rho and
        // constraint weight. With rho 0.5 and edge weights 1 and 2 a free point has 3.5 here; a
        // constraint weight of 100 makes it 103.5.
        diagonal = m_rho + (m_moving[i] || m_fixed[i] ? m_options.constraintWeight : 0);
        for (int k = m_connectivity.Offsets[i]; k < m_connectivity.Offsets[i + 1]; ++k) {
            const auto& [id, weight] = m_connectivity.Neighbors[k];
            diagonal += weight;
            if (id <= i) continue;
            lower.innerIndexPtr()[at] = id;
            lower.valuePtr()[at++] = -weight;
        }
    });
    m_solver = std::make_unique<solver>();
    m_solver->rotations.assign(count, Matrix3d::Identity());
    m_solver->offsets.assign(count, {});
    m_solver->duals.assign(count, {});
    m_solver->x.resize(count, 3);
    return m_solver->factor.factor(lower);
}

bool xLocalizedMeshDeformation::Deform(const Points& targets, Points& output) {
    if (!m_initialized || targets.size() != m_movingIds.size()) return false;
    // Without a solver the stored influences answer instead of the iterations.
    if (!m_solver) return DeformWithInfluencePreview(targets, output);
    for (int i = 0; i < m_options.iterations; ++i) {
        ComputeRotations();
        if (!SolveCoordinates(targets)) return false;
        ApplyShrinkageAndDualUpdate();
    }
    // Written only after the last iteration, so a failed solve leaves the caller's output alone.
    output = m_current;
    return true;
}

// The rotations may stay, as Deform fits them anew from the current points before it uses them.
void xLocalizedMeshDeformation::ResetCurrentToRest() {
    m_current = m_rest;
    m_previewPrimed = false;
    if (!m_solver) return;
    m_solver->offsets.assign(m_rest.size(), {});
    m_solver->duals.assign(m_rest.size(), {});
}

void xLocalizedMeshDeformation::ComputeRotations() {
    ml::alg::parallel_for(
        static_cast<long>(m_rest.size()),
        [&](long i) {
            if (m_fixed[i] || !(m_moving[i] || m_elastic[i])) return;
            // Sums the products of each current edge with its rest edge, by weight; the rotation
            // nearest to that sum is the one that best carries the rest edges to the current ones.
            Matrix3d turn = Matrix3d::Zero();
            for (int k = m_connectivity.Offsets[i]; k < m_connectivity.Offsets[i + 1]; ++k) {
                const auto& [j, weight] = m_connectivity.Neighbors[k];
                turn += ml::to_vector((m_current[i] - m_current[j]) * weight) *
                        ml::to_vector(m_rest[i] - m_rest[j]).transpose();
            }
            m_solver->rotations[i] = ml::geom::nearest_rotation(turn);
        },
        256);
}

bool xLocalizedMeshDeformation::SolveCoordinates(const Points& targets) {
    solver& s = *m_solver;
    const long count = static_cast<long>(m_rest.size());
    ml::alg::parallel_for(
        count,
        [&](long i) {
            // Draws the point to its rest place plus the accepted move, less the dual that has
            // built up.
            Vector3d b = ml::to_vector((s.offsets[i] + m_rest[i] - s.duals[i]) * m_rho);
            for (int k = m_connectivity.Offsets[i]; k < m_connectivity.Offsets[i + 1]; ++k) {
                const auto& [j, weight] = m_connectivity.Neighbors[k];
                // Each rest edge is turned by the mean of the rotations at its two ends, hence the
                // 0.5.
                b += (s.rotations[i] + s.rotations[j]) * ml::to_vector((m_rest[i] - m_rest[j]) * (0.5 * weight));
            }
            if (m_fixed[i]) b += m_options.constraintWeight * ml::to_vector(m_rest[i]);
            s.x.row(i) = b;
        },
        512);
    // Targets follow the order of the moving ids, which is ascending.
    for (std::size_t k = 0; k < targets.size(); ++k)
        s.x.row(m_movingIds[k]) += m_options.constraintWeight * ml::to_vector(targets[k]).transpose();
    s.factor.solve(s.x);
    if (!s.x.allFinite()) return false;
    ml::alg::parallel_for(count, [&](long i) { m_current[i] = {s.x(i, 0), s.x(i, 1), s.x(i, 2)}; });
    // The constraint weight only brings points close to their targets; here they are set on them
    // exactly. Fixed points come after that, so a point in both masks stays at rest.
    for (std::size_t k = 0; k < targets.size(); ++k) m_current[m_movingIds[k]] = targets[k];
    for (long i = 0; i < count; ++i)
        if (m_fixed[i]) m_current[i] = m_rest[i];
    return true;
}

// Moves beyond the threshold stay whole, short ones vanish, and those between shrink by a share
// that reaches 1 at the threshold, so there is no jump. With threshold 1, rho 1 and stiffness
// times area 0.5, a move of 0.5 or less becomes 0, one of 0.75 becomes 0.5, and 1 stays 1.
vec3d xLocalizedMeshDeformation::ShrinkOffset(const vec3d& offset, double area, double stiffness, double threshold,
                                              double rho) {
    const double size = length(offset);
    if (!(size > Nothing)) return {};
    const double give = rho * threshold, resistance = stiffness * area;
    if (threshold <= Nothing || size > threshold || give - resistance <= Nothing) return offset;
    const double share = (give - resistance * threshold / size) / (give - resistance);
    return share > 0 ? offset * share : vec3d();
}

void xLocalizedMeshDeformation::ApplyShrinkageAndDualUpdate() {
    solver& s = *m_solver;
    ml::alg::parallel_for(static_cast<long>(m_rest.size()), [&](long i) {
        const vec3d move = m_current[i] - m_rest[i];
        // Moving and fixed points, those not met and those within three hops accept their moves in
        // full, so no disagreement is kept for them.
        if (!m_elastic[i] || m_hops[i] > 0) {
            s.offsets[i] = move;
            s.duals[i] = {};
            return;
        }
        // Uses the dual of the round before; only then does the dual take up what the new offset
        // leaves of the move.
        s.offsets[i] = ShrinkOffset(s.duals[i] + move, m_areas[i], m_options.sparsityWeight, m_threshold, m_rho);
        s.duals[i] += move - s.offsets[i];
    });
}
