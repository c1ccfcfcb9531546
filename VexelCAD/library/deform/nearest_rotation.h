#pragma once

#include <Eigen/Dense>

namespace ml::geom {

/// The rotation R that makes the trace of Rᵀ M largest: for M = Σ x pᵀ the one that carries the vectors p best onto x.
/// The identity when M says nothing.
Eigen::Matrix3d nearest_rotation(const Eigen::Matrix3d& m);

}  // namespace ml::geom
