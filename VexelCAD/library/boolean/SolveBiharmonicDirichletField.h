#pragma once

#include <Eigen/SparseCore>

namespace xMeshLibrary {

/// The smoothest field Z on a mesh that has the values `bc` at the vertices `b`: the biharmonic equation with the
/// mesh's Laplacian L and the area M of each vertex. False, with an empty Z, when the input doesn't fit together or
/// the values don't determine the field.
bool SolveBiharmonicDirichletField(const Eigen::SparseMatrix<double>& L, const Eigen::VectorXd& M,
                                   const Eigen::VectorXi& b, const Eigen::VectorXd& bc, Eigen::VectorXd& Z);

}  // namespace xMeshLibrary
