/*
 * Improves a flat layout of a triangle patch step by step, so that each triangle comes closer to
 * its shape at rest. Each step solves a linear system for a better layout, limits the way there to
 * where no triangle has collapsed yet, and halves it until the energy falls. As the energy is
 * infinite once a triangle loses its positive area, an accepted layout has all triangles facing
 * up. On request the outline is also kept from crossing itself.
 */
#include <Eigen/Dense>
#include <limits>

#include "VexelCAD/library/deform/cholesky.h"
#include "VexelCAD/library/deform/flat_triangle.h"
#include "VexelCAD/library/deform/flattening.h"

namespace ml::geom {

namespace {

using Eigen::Matrix2d;
using Eigen::Vector2d;
using slopes_type = Eigen::Matrix<double, 2, 3>;

/// A triangle's shape at rest: how fast each corner's share changes over it.
struct shape {
    // One column per corner. For corners (0, 0), (1, 0), (0, 1) the first is (-1, -1). The columns
    // add up to zero, so shifting a triangle changes nothing.
    slopes_type slopes;
    double area;
};

// Refers to the loop instead of copying it; the loop has to outlive this object.
class improver {
public:
    improver(xPolyData* patch, const std::vector<int>& loop, bool apart)
        : m_triangles(patch->Triangles()), m_loop(loop), m_apart(apart) {
        for (const triangle_ids& ids : m_triangles) {
            const corners_type at = lay_flat(patch->Points(), ids).corners;
            // Twice the area, since the first side lies on the x axis. The floor keeps the
            // division below finite for triangles without area.
            const double twice = std::max(at(1, 0) * at(2, 1), 1e-12);
            shape s{{}, twice / 2};
            for (int k = 0; k < 3; ++k) {
                const Vector2d across = (at.row((k + 2) % 3) - at.row((k + 1) % 3)).transpose() / twice;
                s.slopes.col(k) << -across.y(), across.x();
            }
            m_shapes.push_back(s);
        }
    }

    // False only if the system can't be solved. `x` changes only when a shorter or full step is
    // accepted.
    bool step(Eigen::VectorXd& x) const {
        Eigen::VectorXd way = target(x);
        // Has to come before the subtraction: a failed solve returns a single NaN, whose size
        // doesn't match `x`.
        if (!way.allFinite()) return false;
        way -= x;
        // Stops at 80% of the way to the first collapse, and never goes beyond the target.
        double share = std::min(1., 0.8 * until_a_turn(x, way));
        const double before = energy(x);
        for (int attempt = 0; attempt < 40; ++attempt, share /= 2) {
            const Eigen::VectorXd next = x + share * way;
            if (!(energy(next) < before) || (m_apart && overlaps(next))) continue;
            x = next;
            return true;
        }
        return true;  // as good as it gets
    }

private:
    /// How a triangle is stretched where its corners lie now.
    Matrix2d stretch(const Eigen::VectorXd& x, std::size_t t) const {
        Matrix2d j = Matrix2d::Zero();
        for (int k = 0; k < 3; ++k) j += x.segment<2>(2 * m_triangles[t][k]) * m_shapes[t].slopes.col(k).transpose();
        return j;
    }

    /// Least for the shape at rest; endless for a triangle that collapses or turns over.
    double energy(const Eigen::VectorXd& x) const {
        double sum = 0;
        for (std::size_t t = 0; t < m_shapes.size(); ++t) {
            const Matrix2d j = stretch(x, t);
            const double size = j.determinant();
            if (!(size > 0)) return std::numeric_limits<double>::infinity();
            // The sum of squared stretches and of their squared inverses, times the area. A
            // triangle at rest counts 4 per area, one enlarged twofold 8 * (1 + 1 / 16) = 8.5.
            sum += m_shapes[t].area * j.squaredNorm() * (1 + 1 / (size * size));
        }
        return sum;
    }

    /// Where the points should go, by a simpler energy that is as steep here.
    Eigen::VectorXd target(const Eigen::VectorXd& x) const {
        constexpr double Slight = 1e-8;
        std::vector<Eigen::Triplet<double>> entries;
        // Without this slight pull towards the present place the layout could shift freely and the
        // matrix would be singular.
        Eigen::MatrixXd wanted = Slight * x;
        for (long i = 0; i < x.size(); ++i) entries.emplace_back(i, i, Slight);
        for (std::size_t t = 0; t < m_shapes.size(); ++t) {
            const Eigen::JacobiSVD<Matrix2d> svd(stretch(x, t), Eigen::ComputeFullU | Eigen::ComputeFullV);
            Vector2d steep;
            for (int k = 0; k < 2; ++k) {
                const double s = std::max(svd.singularValues()[k], 1e-6);
                // Makes steep * (s - 1) equal s - 1 / s^3, the energy's slope up to a factor of
                // two. Dividing by s - 1 would fail at s = 1; this form gives 4 there.
                steep[k] = (s + 1) * (s * s + 1) / (s * s * s);
            }
            const Matrix2d pull = m_shapes[t].area * svd.matrixU() * steep.asDiagonal() * svd.matrixU().transpose();
            // Aims at the rotation nearest to the present stretch, weighted like the matrix.
            const Matrix2d turn = pull * svd.matrixU() * svd.matrixV().transpose();
            for (int k = 0; k < 3; ++k) {
                // A point's x and y take neighbouring rows, hence the block of 2 for the solver.
                const long row = 2 * m_triangles[t][k];
                wanted.block<2, 1>(row, 0) += turn * m_shapes[t].slopes.col(k);
                for (int l = 0; l < 3; ++l) {
                    const long column = 2 * m_triangles[t][l];
                    const Matrix2d block = m_shapes[t].slopes.col(k).dot(m_shapes[t].slopes.col(l)) * pull;
                    for (int r = 0; r < 2; ++r)
                        for (int c = 0; c < 2; ++c)
                            if (row + r >= column + c) entries.emplace_back(row + r, column + c, block(r, c));
                }
            }
        }
        Eigen::SparseMatrix<double> lower(x.size(), x.size());
        // Entries for the same place are added up, which joins the shares of all triangles around
        // a point.
        lower.setFromTriplets(entries.begin(), entries.end());
        sparse::cholesky solver;
        if (!solver.factor(lower, 2)) return Eigen::VectorXd::Constant(1, std::numeric_limits<double>::quiet_NaN());
        solver.solve(wanted);
        return wanted;
    }

    /// The share of the way after which the first triangle has no area left.
    double until_a_turn(const Eigen::VectorXd& x, const Eigen::VectorXd& way) const {
        double least = std::numeric_limits<double>::infinity();
        for (std::size_t t = 0; t < m_shapes.size(); ++t) {
            // The stretch is linear in the positions, so `d` is its change over the whole way.
            const Matrix2d j = stretch(x, t), d = stretch(way, t);
            // The area factor after a share t is a t^2 + b t + c. If a triangle at rest is to
            // change by minus twice the identity, a = 4, b = -4, c = 1, and it vanishes at t =
            // 0.5.
            const double a = d.determinant(), c = j.determinant(), b = (j + d).determinant() - a - c;
            const double inside = b * b - 4 * a * c;
            if (inside < 0) continue;
            // Adding numbers of the same sign avoids cancellation; the second root then follows
            // from c / q. With a = 0 the first quotient isn't finite and leaves `least` as it is.
            const double q = -0.5 * (b + std::copysign(std::sqrt(inside), b));
            for (const double root : {q / a, c / q})
                if (root > 0) least = std::min(least, root);
        }
        return least;
    }

    bool overlaps(const Eigen::VectorXd& x) const {
        const auto at = [&](std::size_t i) { return Vector2d(x.segment<2>(2 * m_loop[i % m_loop.size()])); };
        const auto side = [](const Vector2d& a, const Vector2d& b, const Vector2d& c) {
            return (b.x() - a.x()) * (c.y() - a.y()) - (b.y() - a.y()) * (c.x() - a.x()) > 0;
        };
        // Compares each pair of edges that share no corner, so the time grows with the square of
        // the loop. In a loop of four these are 0 with 2 and 1 with 3; for i = 0 the last edge is
        // left out because it ends where edge 0 begins.
        for (std::size_t i = 0; i < m_loop.size(); ++i)
            for (std::size_t k = i + 2; k < m_loop.size() - (i == 0); ++k) {
                const Vector2d a = at(i), b = at(i + 1), c = at(k), d = at(k + 1);
                if (side(a, b, c) != side(a, b, d) && side(c, d, a) != side(c, d, b)) return true;
            }
        return false;
    }

    std::span<const triangle_ids> m_triangles;
    const std::vector<int>& m_loop;
    const bool m_apart;
    std::vector<shape> m_shapes;
};

}  // namespace

bool flatten_injective(xPolyData* patch, const std::vector<int>& loop, int iterations, bool apart,
                       Eigen::MatrixXd& flat) {
    // The loop may run either way round; triangles have to face up.
    const triangle_ids& first = patch->Triangles()[0];
    // Only the first triangle is looked at, so the patch can't be empty and all triangles must
    // face the same way at the start. The mirroring stays in `flat` even when a step fails later.
    const Eigen::RowVector3d ab = flat.row(first[1]) - flat.row(first[0]), ac = flat.row(first[2]) - flat.row(first[0]);
    if (ab.x() * ac.y() < ab.y() * ac.x()) flat.col(1) *= -1;
    Eigen::VectorXd x(2 * flat.rows());
    for (long i = 0; i < flat.rows(); ++i) x.segment<2>(2 * i) = flat.row(i).head<2>().transpose();
    const improver improve(patch, loop, apart);
    for (int i = 0; i < iterations; ++i)
        if (!improve.step(x)) return false;
    for (long i = 0; i < flat.rows(); ++i) flat.row(i) << x(2 * i), x(2 * i + 1), 0;
    return true;
}

}  // namespace ml::geom
