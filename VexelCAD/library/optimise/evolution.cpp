/*
 * Holds a normal distribution and adapts it to ranked samples. Sampling uses the covariance split
 * into axes and lengths; learning moves the mean towards the best candidates, updates two decaying
 * paths, and from them the covariance and the step, then splits the covariance again. Calls must
 * alternate: learn needs the candidates of the latest sample, since it measures them against the
 * mean and step they were drawn with.
 */
#include "VexelCAD/library/optimise/evolution.h"

#include <Eigen/Eigenvalues>
#include <cmath>

namespace ml::optimise {

// The identity is its own set of axes with lengths 1, so no decomposition is needed yet. m_axes
// copies m_covariance, which must therefore stay declared before it.
evolution::evolution(const vector& mean, double step, int population, covariance shape, bool active)
    : m_dimensions(static_cast<int>(mean.size())),
      m_population(population),
      m_diagonal(shape == covariance::diagonal),
      m_mean(mean),
      m_path(vector::Zero(m_dimensions)),
      m_stepPath(vector::Zero(m_dimensions)),
      m_step(step),
      m_covariance(matrix::Identity(m_dimensions, m_dimensions)),
      m_axes(m_covariance),
      m_lengths(vector::Ones(m_dimensions)) {
    set_weights(active);
}

// The rates are those that Hansen's tutorial on the method recommends.
void evolution::set_weights(bool active) {
    const double n = m_dimensions;
    m_parents = m_population / 2;
    m_weights.resize(m_population);
    // Positive for the better half, negative for the rest: with 7 candidates ln 4 - ln rank is
    // above zero for ranks 1 to 3 and zero for rank 4.
    for (int i = 0; i < m_population; ++i) m_weights[i] = std::log((m_population + 1) / 2.0) - std::log(i + 1.0);
    // These are views, so scaling them below changes m_weights itself.
    auto good = m_weights.head(m_parents);
    auto bad = m_weights.tail(m_population - m_parents);
    // How many equally weighted parents the weights amount to: about 2.26 for the 3 parents of 7
    // candidates.
    m_effective = good.sum() * good.sum() / good.squaredNorm();
    const double effectiveBad = bad.sum() * bad.sum() / bad.squaredNorm();

    m_pathRate = (4 + m_effective / n) / (n + 4 + 2 * m_effective / n);
    m_stepRate = (m_effective + 2) / (n + m_effective + 5);
    m_damping = 1 + 2 * std::max(0.0, std::sqrt((m_effective - 1) / (n + 1)) - 1) + m_stepRate;
    m_rankOne = 2 / ((n + 1.3) * (n + 1.3) + m_effective);
    m_rankMany = 2 * (0.25 + m_effective + 1 / m_effective - 2) / ((n + 2) * (n + 2) + m_effective);
    if (m_diagonal) {  // so few numbers are learnt faster
        m_rankOne *= (n + 2) / 3;
        m_rankMany *= (n + 2) / 3;
    }
    m_rankOne = std::min(m_rankOne, 0.5);
    // Limited after m_rankOne, so that the two rates together never exceed 1.
    m_rankMany = std::min(1 - m_rankOne, m_rankMany);
    // Approximates the expected length of a standard normal vector, about 1.6 for n = 3.
    m_length = std::sqrt(n) * (1 - 1 / (4 * n) + 1 / (21 * n * n));

    good /= good.sum();
    // The last of the three limits keeps the negative weights from making the covariance
    // indefinite.
    const double most = std::min({1 + m_rankOne / m_rankMany, 1 + 2 * effectiveBad / (m_effective + 2),
                                  (1 - m_rankOne - m_rankMany) / (n * m_rankMany)});
    bad *= active ? most / -bad.sum() : 0.0;
}

auto evolution::sample(std::mt19937_64& random) const -> matrix {
    std::normal_distribution<double> normal;
    matrix candidates(m_dimensions, m_population);
    for (double& x : candidates.reshaped()) x = normal(random);
    candidates = m_lengths.asDiagonal() * candidates;
    if (!m_diagonal) candidates = (m_axes * candidates).eval();
    return (candidates * m_step).colwise() + m_mean;
}

// Undoes the covariance, so that a vector drawn from it becomes standard normal and its length
// comparable with m_length. The floor in decompose keeps the divisors above zero.
auto evolution::whiten(const vector& v) const -> vector {
    if (m_diagonal) return v.cwiseQuotient(m_lengths);
    return m_axes * (m_axes.transpose() * v).cwiseQuotient(m_lengths);
}

void evolution::learn(const matrix& candidates, std::span<const int> order) {
    ++m_generation;
    const vector old = m_mean;
    m_mean.setZero();
    for (int i = 0; i < m_parents; ++i) m_mean += m_weights[i] * candidates.col(order[i]);
    const vector shift = (m_mean - old) / m_step;

    // The factor keeps the path's variance steady when ranking is random, so a longer path means
    // steps in a common direction.
    m_stepPath = (1 - m_stepRate) * m_stepPath + std::sqrt(m_stepRate * (2 - m_stepRate) * m_effective) * whiten(shift);
    const double length = m_stepPath.norm() / m_length;
    // The root corrects for a path that began at zero. For n = 3 the limit is 1.9 times the
    // expected length.
    const bool stalled =
        length / std::sqrt(1 - std::pow(1 - m_stepRate, 2.0 * m_generation)) >= 1.4 + 2.0 / (m_dimensions + 1);
    m_path *= 1 - m_pathRate;
    if (!stalled) m_path += std::sqrt(m_pathRate * (2 - m_pathRate) * m_effective) * shift;

    // Makes up for the variance that the path lacks when the shift is left out.
    const double lost = stalled ? m_rankOne * m_pathRate * (2 - m_pathRate) : 0;
    m_covariance *= 1 + lost - m_rankOne - m_rankMany * m_weights.sum();
    m_covariance += m_rankOne * m_path * m_path.transpose();
    for (int i = 0; i < m_population; ++i) {
        double weight = m_weights[i];
        if (weight == 0) continue;
        const vector way = (candidates.col(order[i]) - old) / m_step;
        // Bounds what a far candidate can take away: with n = 3 and a whitened squared length of
        // 12 the weight is quartered.
        if (weight < 0) weight *= m_dimensions / std::max(whiten(way).squaredNorm(), 1e-300);
        m_covariance += m_rankMany * weight * way * way.transpose();
    }
    // Comes after all uses of the old step. An expected path length leaves the step as it is, and
    // one generation multiplies it by e at most.
    m_step *= std::exp(std::min(1.0, m_stepRate / m_damping * (length - 1)));
    decompose();
}

void evolution::decompose() {
    if (m_diagonal) {
        // Drops the off-diagonal terms that the outer products added.
        m_covariance = matrix(m_covariance.diagonal().cwiseMax(1e-300).asDiagonal());
        m_lengths = m_covariance.diagonal().cwiseSqrt();
        return;
    }
    m_covariance = (m_covariance + m_covariance.transpose()).eval() / 2;
    const Eigen::SelfAdjointEigenSolver<matrix> solver(m_covariance);
    m_axes = solver.eigenvectors();
    // Rounding can make tiny eigenvalues negative, and their roots NaN.
    m_lengths = solver.eigenvalues().cwiseMax(1e-300).cwiseSqrt();
}

double evolution::spread() const {
    // Counts the path too, so that a narrow distribution whose mean still travels isn't taken as
    // settled.
    return m_step * std::sqrt(std::max(m_covariance.diagonal().maxCoeff(), m_path.cwiseAbs2().maxCoeff()));
}

bool evolution::degenerate() const {
    // A ratio of 1e7 in lengths is 1e14 in variances, close to the precision of a double.
    return !std::isfinite(m_step) || !m_covariance.allFinite() || m_lengths.maxCoeff() > 1e7 * m_lengths.minCoeff();
}

}  // namespace ml::optimise
