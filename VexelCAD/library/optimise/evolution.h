#pragma once

#include <Eigen/Core>
#include <random>
#include <span>

#include "VexelCAD/library/optimise/cma_es.h"

namespace ml::optimise {

/// The search distribution of one run: its mean, step and covariance, and how each generation changes them.
class evolution {
public:
    using vector = Eigen::VectorXd;
    using matrix = Eigen::MatrixXd;

    evolution(const vector& mean, double step, int population, covariance shape, bool active);

    int population() const { return m_population; }
    double step() const { return m_step; }
    /// One candidate a column.
    matrix sample(std::mt19937_64& random) const;
    /// `order`: the candidates' columns, the best one first.
    void learn(const matrix& candidates, std::span<const int> order);
    /// The largest standard deviation of a parameter.
    double spread() const;
    /// The distribution has become too flat to go on.
    bool degenerate() const;

private:
    void set_weights(bool active);
    void decompose();
    vector whiten(const vector& v) const;

    int m_dimensions, m_population, m_parents = 0, m_generation = 0;
    bool m_diagonal;
    vector m_weights;
    double m_effective = 0, m_pathRate = 0, m_stepRate = 0, m_damping = 0, m_rankOne = 0, m_rankMany = 0, m_length = 0;

    vector m_mean, m_path, m_stepPath;
    double m_step;
    matrix m_covariance, m_axes;
    vector m_lengths;  ///< of the axes
};

}  // namespace ml::optimise
