#pragma once

#include <Eigen/Core>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"

namespace ml::geom {

/// The boundary loop with the most points, each once; empty for a closed mesh.
std::vector<int> longest_loop(xPolyData* mesh);

/// A patch and where its points lie when it is flattened: a row of x, y, 0 for each. Empty when there is no solution.
/// Harmonic: the loop becomes a circle about the origin, and the rest spreads evenly inside.
Eigen::MatrixXd flatten_harmonic(xPolyData* patch, const std::vector<int>& loop, double radius);
/// Conformal: angles are kept as well as possible; two points of the loop, across from each other, end at 0, 0 and 1,
/// 0.
Eigen::MatrixXd flatten_conformal(xPolyData* patch, const std::vector<int>& loop);
/// Rigid: lengths are kept as well as possible. Starts from another flattening and improves it step by step.
bool flatten_rigid(xPolyData* patch, int iterations, Eigen::MatrixXd& flat);

/// The same without any triangle turning over, at the price of slower steps. With `apart`, no part of the boundary
/// comes to lie over another either. The flattening to start from must be free of both.
bool flatten_injective(xPolyData* patch, const std::vector<int>& loop, int iterations, bool apart,
                       Eigen::MatrixXd& flat);

}  // namespace ml::geom
