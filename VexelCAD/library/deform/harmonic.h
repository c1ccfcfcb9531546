#pragma once

#include <Eigen/Core>
#include <span>

#include "VexelCAD/library/deform/CotangentConnectivity.h"
#include "VexelCAD/library/deform/ring_system.h"

namespace ml::sparse {

/// Weights below this connect nothing.
inline constexpr double NoWeight = 1e-12;

/// How each of these points stands out from all its neighbours, without the terms of those that aren't among them.
/// `place` gives each point's position in the list, and -1 for the others.
ring_matrix<double> laplacian_between(const xMeshLibrary::TWeightedPointConnectivity& weights,
                                      std::span<const int> points, std::span<const int> place);

/// Fills in values at points of a surface, a row each, between those of fixed points. Power 1 makes them vary as little
/// as possible, power 2 bend as little as possible. `masses` are the areas around the points; power 1 needs none.
/// Points that no fixed one is connected with keep their values. False, and nothing changed, when there is no solution.
bool fill_in(const xMeshLibrary::TWeightedPointConnectivity& weights, std::span<const double> masses,
             std::span<const unsigned char> fixed, int power, Eigen::MatrixXd& values);

}  // namespace ml::sparse
