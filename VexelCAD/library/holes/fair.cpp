/*
 * Moves the inner points of a patch towards the least energy while the rim and the points outside
 * are held. energy_type derives its weights once, from the positions at entry; solve and improve
 * then work on the same energy, one by a sparse factorisation, the other by a fixed number of
 * steps. Both write points back only once the results prove finite.
 */
#include "VexelCAD/library/holes/fair.h"

#include <Eigen/Sparse>
#include <algorithm>
#include <cmath>

namespace ml::holes {
namespace {

/// What a patch resists. Taut: the lengths of its edges, by the angles opposite. Curved: how far each point lies from
/// the mean of its neighbours, by the same weights and per area.
class energy_type {
public:
    energy_type(const neighbourhood& n, shape how) : m_how(how), m_end(n.end), m_weight(n.points.size(), 0) {
        m_edges.reserve(n.triangles.size() * 3);
        for (const auto& t : n.triangles)
            for (int k = 0; k < 3; ++k) {
                // The edge from a to b gets half the cotangent of the angle at c: 0.577 / 2 =
                // 0.289 in an equilateral triangle. An edge with two triangles is listed twice,
                // and its weights add up.
                const int a = t[k], b = t[(k + 1) % 3], c = t[(k + 2) % 3];
                const vec3d ca = n.points[a] - n.points[c], cb = n.points[b] - n.points[c];
                const double twice = length(cross(ca, cb));
                // A third of the triangle's area goes to each corner.
                m_weight[c] += twice / 6;
                // Slivers would get weights without bounds.
                m_edges.push_back({a, b, twice > 0 ? std::clamp(dot(ca, cb) / twice, 0.01, 10.) / 2 : 0.01});
            }
        double mean = 0;
        for (int i = 0; i < m_end; ++i) mean += m_weight[i] / m_end;
        // The areas are replaced by the mean over each area, at most 10: with a mean of 2, an area
        // of 4 gives 0.5 and one of 0.05 gives 2 / 0.2 = 10.
        for (int i = 0; i < static_cast<int>(m_weight.size()); ++i)
            m_weight[i] = i < m_end ? mean / std::max(m_weight[i], mean * 0.1) : 0;
    }

    struct edge {
        int a, b;
        double w;
    };
    const std::vector<edge>& edges() const { return m_edges; }
    double weight(int i) const { return m_weight[i]; }

    /// The force on each point.
    void apply(const std::vector<vec3d>& x, std::vector<vec3d>& out) const {
        if (m_how == shape::taut) {
            spread(x, out);
            for (vec3d& f : out) f *= -1;
            return;
        }
        // Spreading twice cancels the sign, so nothing is negated here.
        spread(x, m_between);
        for (std::size_t i = 0; i < m_between.size(); ++i) m_between[i] *= m_weight[i];
        spread(m_between, out);
    }
    // Lets improve scale the step of each point.
    std::vector<double> diagonal() const {
        std::vector<double> own(m_weight.size(), 0), out(m_weight.size(), 0);
        for (const auto& [a, b, w] : m_edges) {
            own[a] += w;
            own[b] += w;
            out[a] += w * w * m_weight[b];
            out[b] += w * w * m_weight[a];
        }
        if (m_how == shape::taut) return own;
        for (std::size_t i = 0; i < out.size(); ++i) out[i] += own[i] * own[i] * m_weight[i];
        return out;
    }

private:
    void spread(const std::vector<vec3d>& x, std::vector<vec3d>& out) const {
        // This clears out first, so x and out must be different vectors.
        out.assign(x.size(), {});
        for (const auto& [a, b, w] : m_edges) {
            const vec3d d = (x[b] - x[a]) * w;
            out[a] += d;
            out[b] -= d;
        }
    }

    shape m_how;
    int m_end;
    std::vector<double> m_weight;
    std::vector<edge> m_edges;
    // Scratch space of apply, kept to save allocations; two threads must not call apply on one
    // object at once.
    mutable std::vector<vec3d> m_between;
};

bool solve(const energy_type& energy, shape how, neighbourhood& n) {
    using matrix = Eigen::SparseMatrix<double>;
    const int count = n.end - n.rim, all = static_cast<int>(n.points.size());
    std::vector<Eigen::Triplet<double, int>> entries;
    entries.reserve(energy.edges().size() * 4);
    for (const auto& [a, b, w] : energy.edges())
        for (const auto& [from, to] : {std::pair{a, b}, {b, a}})
            if (from < n.end) {
                // A taut row gives the force itself. A curved row carries the root of the weight,
                // so that the matrix times its transpose yields the same system as apply.
                const double scaled = how == shape::taut ? -w : w * std::sqrt(energy.weight(from));
                entries.emplace_back(from, to, scaled);
                entries.emplace_back(from, from, -scaled);
            }
    matrix rows(n.end, all);
    // Entries for the same place are summed, which unites the parts of an edge and builds up the
    // diagonal.
    rows.setFromTriplets(entries.begin(), entries.end());
    const matrix free = rows.middleCols(n.rim, count), transposed = free.transpose();
    Eigen::MatrixXd held = Eigen::MatrixXd::Zero(all, 3);
    for (int i = 0; i < all; ++i)
        if (i < n.rim || i >= n.end) held.row(i) << n.points[i].x, n.points[i].y, n.points[i].z;
    // The pull of the held points with the free ones at 0, which the solution has to cancel, hence
    // the minus below. The old places of the free points count only through the weights.
    const Eigen::MatrixXd forces = rows * held;
    const bool taut = how == shape::taut;
    const matrix square = taut ? matrix(free.middleRows(n.rim, count)) : matrix(transposed * free);
    const Eigen::SimplicialLDLT<matrix> solver(square);
    if (solver.info() != Eigen::Success) return false;
    const Eigen::MatrixXd wanted =
        taut ? Eigen::MatrixXd(forces.middleRows(n.rim, count)) : Eigen::MatrixXd(transposed * forces);
    const Eigen::MatrixXd placed = solver.solve(-wanted);
    if (!placed.allFinite()) return false;
    for (int i = 0; i < count; ++i) n.points[n.rim + i] = {placed(i, 0), placed(i, 1), placed(i, 2)};
    return true;
}

/// Conjugate gradients, all three axes at once. They even out what is short in a few steps; what is long has to be
/// right already.
bool improve(const energy_type& energy, neighbourhood& n, int steps, Job& job) {
    const std::size_t all = n.points.size();
    const std::vector<double> diagonal = energy.diagonal();
    std::vector<vec3d> x = n.points, rest(all), way(all), force(all), scaled(all);
    const auto sum = [&](const std::vector<vec3d>& a, const std::vector<vec3d>& b) {
        vec3d s;
        for (int i = n.rim; i < n.end; ++i) s += {a[i].x * b[i].x, a[i].y * b[i].y, a[i].z * b[i].z};
        return s;
    };
    energy.apply(x, force);
    for (int i = n.rim; i < n.end; ++i) {
        rest[i] = -force[i];
        // way stays 0 at the held points, so apply sees them as fixed.
        way[i] = scaled[i] = rest[i] / diagonal[i];
    }
    const auto ratio = [](const vec3d& a, const vec3d& b) {
        // Each axis has its own step length. One with nothing left to do, such as z when all z are
        // equal, would give 0 / 0; here it gets 0 and stays.
        return vec3d(b.x > 0 ? a.x / b.x : 0, b.y > 0 ? a.y / b.y : 0, b.z > 0 ? a.z / b.z : 0);
    };
    const auto times = [](const vec3d& a, const vec3d& b) { return vec3d(a.x * b.x, a.y * b.y, a.z * b.z); };
    vec3d old = sum(rest, scaled);
    for (int step = 0; step < steps; ++step) {
        if (job.IsCancelled()) return false;
        energy.apply(way, force);
        const vec3d far = ratio(old, sum(way, force));
        for (int i = n.rim; i < n.end; ++i) {
            x[i] += times(way[i], far);
            rest[i] -= times(force[i], far);
            scaled[i] = rest[i] / diagonal[i];
        }
        const vec3d now = sum(rest, scaled), keep = ratio(now, old);
        for (int i = n.rim; i < n.end; ++i) way[i] = scaled[i] + times(way[i], keep);
        old = now;
    }
    for (const vec3d& p : x)
        if (!std::isfinite(p.x + p.y + p.z)) return false;
    n.points = std::move(x);
    return true;
}

}  // namespace

bool fair(neighbourhood& n, shape how, Job& job) {
    if (n.end <= n.rim) return true;
    if (job.IsCancelled()) return false;
    const energy_type energy(n, how);
    constexpr int Few = 6000, Steps = 40;
    // solve doesn't look at the job, so cancelling has no effect once it runs; improve asks at
    // each step.
    return n.end - n.rim <= Few ? solve(energy, how, n) : improve(energy, n, Steps, job);
}

}  // namespace ml::holes
