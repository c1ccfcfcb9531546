/*
 * Deforms a region of a mesh by least squares: each point should keep its detail, its offset from
 * the mean of its neighbours, while handles are drawn to their targets. InitializeDeformation
 * builds and factors the matrices, and ExecuteDeformation only makes right-hand sides and solves.
 * With invariance there are two solves: the first finds how the details turn, the second places
 * the points with those details at their rest length. Results go to the class's own points, not to
 * the mesh.
 */
#include "VexelCAD/library/deform/xLaplacianDeformation.h"

#include <QElapsedTimer>

#include "VexelCAD/library/deform/cholesky.h"
#include "VexelCAD/library/deform/eigen_points.h"
#include "VexelCAD/library/deform/ring_system.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "foundation/log/xLog.h"

using Eigen::Matrix3d;
using Eigen::MatrixXd;
using Eigen::Vector3d;

namespace {

/// Draws every point a little, so that a part with too few handles to fix its turn and size has a solution as well.
constexpr double Slight = 1e-10;

void Log(const QString& text) {
    logging::xGlobalLogger::GetLogger()->WriteString("LaplacianPerf " + text);
}

// The product of this matrix with b is the cross product of a and b: for a = (0, 0, 1) and b = (1,
// 0, 0) it gives (0, 1, 0).
Matrix3d CrossMatrix(const Vector3d& a) {
    Matrix3d m;
    m << 0, -a.z(), a.y(), a.z(), 0, -a.x(), -a.y(), a.x(), 0;
    return m;
}

/// For each point of the region itself and its neighbours there, as places in the region.
ml::topology::id_lists Rings(const ml::topology::id_lists& direct, std::span<const int> region) {
    // The inverse of the region: for {7, 3}, point 7 has place 0 and point 3 place 1. Points
    // outside keep -1 and are left out of the rings.
    std::vector<int> place(direct.size(), -1);
    for (std::size_t i = 0; i < region.size(); ++i) place[region[i]] = static_cast<int>(i);
    ml::topology::id_lists rings;
    ml::alg::parallel_transform_with_offsets<int>(
        static_cast<long>(region.size()),
        [&](long i, std::vector<int>& out) {
            // A point comes first in its own ring; the Laplacian's rows count on that for their
            // leading entry.
            out.push_back(static_cast<int>(i));
            for (const int next : direct[region[i]])
                if (place[next] >= 0) out.push_back(place[next]);
        },
        rings.ids, rings.offsets);
    return rings;
}

/// Which points some handle with a weight can reach.
std::vector<bool> HeldParts(const ml::topology::id_lists& rings, std::span<const double> weights) {
    std::vector<bool> held(rings.size());
    std::vector<int> front;
    for (std::size_t h = 0; h < weights.size(); ++h)
        if (weights[h] != 0) {
            held[h] = true;
            front.push_back(static_cast<int>(h));
        }
    // The list grows while it is read, so it is walked by index; an iterator could be invalidated
    // by the push.
    for (std::size_t i = 0; i < front.size(); ++i)
        for (const int next : rings[front[i]])
            if (!held[next]) {
                held[next] = true;
                front.push_back(next);
            }
    return held;
}

}  // namespace

struct xLaplacianDeformation::system {
    std::vector<int> region;
    // The first rows of the region are the handles, the rest are free points.
    int handles = 0;
    std::vector<double> holds;  ///< the squared weight that draws each point to its target
    MatrixXd rest;              ///< a row for each point of the region, about `center`
    Eigen::RowVector3d center;
    // One block for each ring entry, in the order of the ring.
    ml::sparse::ring_matrix<double> laplacian;
    MatrixXd details;  ///< how each point stands out from its neighbours at rest
    // `turning` has three unknowns a point, since a turn mixes x, y and z. `normalizing` has one
    // and solves the three coordinates as separate columns.
    ml::sparse::cholesky turning, normalizing;
    bool invariant = false;

    MatrixXd Apply(const MatrixXd& x) const {
        MatrixXd result(x.rows(), 3);
        ml::alg::parallel_for(x.rows(), [&](long i) {
            const auto ring = laplacian.rings[static_cast<int>(i)];
            const auto row = laplacian[static_cast<int>(i)];
            Eigen::RowVector3d sum = Eigen::RowVector3d::Zero();
            for (std::size_t k = 0; k < ring.size(); ++k) sum += row[k] * x.row(ring[k]);
            result.row(i) = sum;
        });
        return result;
    }

    /// The right-hand side that asks for these details and draws the points to `goals`.
    MatrixXd Wanted(const MatrixXd& wantedDetails, const MatrixXd& goals) const {
        // Multiplies the transposed Laplacian by the details and adds the weighted goals. Each row
        // gathers its own sum, so rows can run in parallel. This needs neighbourhood to be mutual:
        // when v is in the ring of i, i must be in the ring of v, or the search below finds no
        // entry.
        MatrixXd result(goals.rows(), 3);
        ml::alg::parallel_for(goals.rows(), [&](long i) {
            Eigen::RowVector3d sum = holds[i] * goals.row(i);
            for (const int v : laplacian.rings[static_cast<int>(i)]) {
                const auto ring = laplacian.rings[v];
                sum += laplacian[v][std::find(ring.begin(), ring.end(), i) - ring.begin()] * wantedDetails.row(v);
            }
            result.row(i) = sum;
        });
        return result;
    }

    /// The Laplacian without what a turn and growth of each ring, fitted to its points, explains of its detail.
    ml::sparse::ring_matrix<Matrix3d> Turning() const;
};

// The fitted growth and turn are linear in the new positions, so their effect on the detail can be
// taken off block by block. The middle term is the growth, the last one the turn. The mean of the
// new positions needs no term, as the offsets p of a ring add up to zero.
ml::sparse::ring_matrix<Matrix3d> xLaplacianDeformation::system::Turning() const {
    ml::sparse::ring_matrix<Matrix3d> result{laplacian.rings, {}};
    result.blocks.resize(laplacian.blocks.size());
    ml::alg::parallel_for(
        rest.rows(),
        [&](long v) {
            const auto ring = laplacian.rings[static_cast<int>(v)];
            Vector3d mean = Vector3d::Zero();
            for (const int j : ring) mean += rest.row(j).transpose();
            // A ring holds at least its own point, so its size is never 0.
            mean /= static_cast<double>(ring.size());
            Matrix3d spread = Matrix3d::Zero();
            for (const int j : ring) {
                const Vector3d p = rest.row(j).transpose() - mean;
                spread += p * p.transpose();
            }
            // Too little to keep a ring on one line from turning freely, and else without effect.
            const double size = spread.trace(), least = std::max(1e-10 * size, 1e-12);
            // For a ring along x the spread is diag(s, 0, 0); without `least` this would be
            // diag(0, s, s), which has no inverse.
            const Matrix3d inertia = (size + least) * Matrix3d::Identity() - spread;
            const Vector3d detail = details.row(v).transpose();
            const Matrix3d turn = CrossMatrix(detail) * inertia.inverse();
            for (std::size_t k = 0; k < ring.size(); ++k) {
                const int at = laplacian.rings.offsets[v] + static_cast<int>(k);
                const Vector3d p = rest.row(ring[k]).transpose() - mean;
                result.blocks[at] = laplacian.blocks[at] * Matrix3d::Identity() -
                                    detail * p.transpose() / (size + least) + turn * CrossMatrix(p);
            }
        },
        64);
    return result;
}

// The mesh is kept as a plain pointer and read again by InitializeDeformation, so it must outlive
// this object.
xLaplacianDeformation::xLaplacianDeformation(xPolyData* mesh) : m_mesh(mesh) {
    PrepareInputMesh();
}

// Defined here because the unique_ptr can only delete `system` where that type is complete.
xLaplacianDeformation::~xLaplacianDeformation() = default;

void xLaplacianDeformation::PrepareInputMesh() {
    const auto points = m_mesh->Points();
    m_points = std::vector<ml::vec3d>(points.begin(), points.end());
}

bool xLaplacianDeformation::InitializeDeformation(std::span<const int> region, std::span<const double> handleWeights,
                                                  bool rotationScaleInvariant) {
    QElapsedTimer total;
    total.start();
    // Dropped first, so that after a failure no drag can run on the system of an earlier region.
    m_system.reset();
    if (region.empty() || region.size() < handleWeights.size()) return false;
    auto next = std::make_unique<system>();
    next->region.assign(region.begin(), region.end());
    next->handles = static_cast<int>(handleWeights.size());
    next->invariant = rotationScaleInvariant;

    const long count = static_cast<long>(region.size());
    next->rest.resize(count, 3);
    // Rest positions come from the class's points, so after a drag a new region starts from the
    // dragged shape.
    for (long i = 0; i < count; ++i) next->rest.row(i) = ml::to_vector(m_points[region[i]]);
    // Working about the centre keeps the numbers small for a mesh far from the origin;
    // ExecuteDeformation adds the centre back.
    next->center = next->rest.colwise().mean();
    next->rest.rowwise() -= next->center;

    auto& laplacian = next->laplacian;
    laplacian.rings = Rings(*m_mesh->point_point_connectivity(), region);
    laplacian.blocks.resize(laplacian.rings.ids.size());
    for (int i = 0; i < count; ++i) {
        const std::size_t neighbours = laplacian.rings[i].size() - 1;
        double* row = &laplacian.blocks[laplacian.rings.offsets[i]];
        // A point with 4 neighbours gets the row 1, -0.25, -0.25, -0.25, -0.25. It adds up to 0,
        // so moving everything together changes no detail. A point without neighbours gets a row
        // of 0, and the fill below writes nothing.
        row[0] = neighbours > 0 ? 1 : 0;
        std::fill_n(row + 1, neighbours, -1. / static_cast<double>(neighbours));
    }
    next->details = next->Apply(next->rest);

    // What no handle holds is held where it is.
    const std::vector<bool> held = HeldParts(laplacian.rings, handleWeights);
    // The matrices hold squared weights, as least squares needs: a handle of weight 2 pulls with
    // 4. Held free points get only the slight pull.
    next->holds.assign(count, Slight);
    for (long i = 0; i < count; ++i)
        if (!held[i])
            next->holds[i] = 1;
        else if (i < next->handles)
            next->holds[i] = handleWeights[i] * handleWeights[i];
    const double preparing = static_cast<double>(total.nsecsElapsed()) / 1e6;

    bool turns = true, normalizes = true;
    // Without invariance nothing is factored here, and `turns` stays true.
    const auto factorTurning = [&] {
        if (rotationScaleInvariant)
            turns = next->turning.factor(ml::sparse::normal_matrix(next->Turning(), next->holds), 3);
    };
    const auto factorNormalizing = [&] {
        normalizes = next->normalizing.factor(ml::sparse::normal_matrix(laplacian, next->holds));
    };
    auto first = factorTurning;
    auto second = factorNormalizing;
    // The two tasks write to different factors and flags, so they don't get in each other's way
    // when run together.
    ml::thread::invoke(first, second);
    Log(QString("Initialize total_ms=%1 laplacian_ms=%2 nRoi=%3 nHandles=%4 rsi=%5")
            .arg(static_cast<double>(total.nsecsElapsed()) / 1e6, 0, 'f', 3)
            .arg(preparing, 0, 'f', 3)
            .arg(count)
            .arg(next->handles)
            .arg(rotationScaleInvariant ? 1 : 0));
    if (!turns || !normalizes) return false;
    // Stored only when all factors are ready, so a system that exists can be solved with.
    m_system = std::move(next);
    return true;
}

bool xLaplacianDeformation::ExecuteDeformation(std::span<const ml::vec3d> handleTargets) {
    if (!m_system || handleTargets.size() != static_cast<std::size_t>(m_system->handles)) return false;
    QElapsedTimer total;
    total.start();
    const system& s = *m_system;
    MatrixXd goals = s.rest;
    for (int h = 0; h < s.handles; ++h) goals.row(h) = ml::to_vector(handleTargets[h]).transpose() - s.center;
    if (s.handles > 0) {
        // Held free points get goals moved by the handles' mean shift, so that the slight pull
        // doesn't draw them back. Handles moved by (2, 0, 0) and (4, 0, 0) give (3, 0, 0). The
        // test for `Slight` is exact, as the value was assigned from that constant; parts that no
        // handle holds keep their rest goals.
        const Eigen::RowVector3d shift = (goals - s.rest).topRows(s.handles).colwise().mean();
        for (long i = s.handles; i < goals.rows(); ++i)
            if (s.holds[i] == Slight) goals.row(i) += shift;
    }

    MatrixXd details = s.details;
    if (s.invariant) {
        // The first solution turns the details; the second gives them their length back.
        MatrixXd flat(3 * goals.rows(), 1);
        // The matrix already accounts for the details, so only the pull to the goals is on the
        // right. Rows 3i to 3i + 2 are x, y and z of point i, to match the 3 by 3 blocks.
        for (long i = 0; i < goals.rows(); ++i) flat.block<3, 1>(3 * i, 0) = s.holds[i] * goals.row(i).transpose();
        s.turning.solve(flat);
        MatrixXd turned(goals.rows(), 3);
        for (long i = 0; i < goals.rows(); ++i) turned.row(i) = flat.block<3, 1>(3 * i, 0).transpose();
        details = s.Apply(turned);
        for (long i = 0; i < details.rows(); ++i) {
            const double length = details.row(i).norm();
            // Only the direction is taken from the first solution: a detail of rest length 2 that
            // came out as 0.5 is scaled by 4. One of almost no length has no direction to scale
            // and is left.
            if (length > 1e-12) details.row(i) *= s.details.row(i).norm() / length;
        }
    }
    MatrixXd x = s.Wanted(details, goals);
    s.normalizing.solve(x);
    // Tested before the first point is written, so a failed solve moves nothing.
    if (!x.allFinite()) return false;
    for (long i = 0; i < x.rows(); ++i) {
        const Eigen::RowVector3d p = x.row(i) + s.center;
        m_points[s.region[i]] = ml::to_point(p);
    }
    Log(QString("Execute total_ms=%1 nRoi=%2 nHandles=%3 rsi=%4")
            .arg(static_cast<double>(total.nsecsElapsed()) / 1e6, 0, 'f', 3)
            .arg(x.rows())
            .arg(s.handles)
            .arg(s.invariant ? 1 : 0));
    return true;
}
