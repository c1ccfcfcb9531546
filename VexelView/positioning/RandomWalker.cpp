/*
 * Splits the points of a mesh between two groups of seeds by solving one sparse linear system
 * instead of simulating walks. Smoothness rates the points by their normals, label_points weighs
 * the steps between neighbours with these ratings, and the solved chances decide the labels. The
 * normals must exist before Smoothness reads them, so they are computed on the caller's mesh if
 * need be.
 */
#include "VexelView/positioning/RandomWalker.h"

#include <Eigen/SparseLU>

namespace ml::random_walker {
namespace {

/// How smooth the surface is around each point, from 1 down to 0 in hollow folds.
std::vector<double> Smoothness(xPolyData* mesh, const topology::point_point_connectivity& around) {
    const auto points = mesh->Points();
    const auto normal = [normals = mesh->GetPointNormalsPointer()](int i) { return vec3d(normals + 3 * i); };
    std::vector<double> folds(points.size());
    double mean = 0;
    for (int i = 0; i < static_cast<int>(points.size()); ++i) {
        const auto neighbours = around[i];
        // Only neighbours above the tangent plane count, so ridges stay smooth. For unit normals,
        // half the squared distance is 1 minus the cosine of their angle: 0 when parallel, 1 at a
        // right angle.
        for (const int j : neighbours)
            if (dot(vec3d(points[j] - points[i]), normal(i)) > 0)
                folds[i] += 0.5 * distance2(normal(i), normal(j)) / static_cast<double>(neighbours.size());
        mean += folds[i] / static_cast<double>(points.size());
    }
    // A fold of mean strength becomes exp(-1), about 0.37. A mesh without hollows has mean 0,
    // which must not be divided by.
    for (double& fold : folds) fold = mean > 0 ? std::exp(-fold / mean) : 1;
    return folds;
}

}  // namespace

std::vector<int> label_points(xPolyData* mesh, std::span<const int> first, std::span<const int> second) {
    const int count = static_cast<int>(mesh->GetNumberOfPoints());
    const auto around = mesh->point_point_connectivity();
    if (!mesh->HasPointNormals()) mesh->ComputeNormals(false);
    const std::vector<double> smooth = Smoothness(mesh, *around);

    // The chance to end in the second group is the mean of the neighbours' chances, by how likely each step is.
    std::vector<char> isSeed(count);
    for (const int i : first) isSeed[i] = 1;
    for (const int i : second) isSeed[i] = 1;
    Eigen::VectorXd known = Eigen::VectorXd::Zero(count);
    // A point in both groups counts for the second.
    for (const int i : second) known[i] = 1;
    std::vector<Eigen::Triplet<double>> entries;
    for (int i = 0; i < count; ++i) {
        constexpr double Lost = 1e-9;  // keeps pieces without seeds solvable
        entries.emplace_back(i, i, 1 + Lost);
        if (isSeed[i]) continue;
        // Stepping from 0.2 to 0.9 weighs 0.7, stepping back only 0.01. The floor keeps the sum
        // above 0 on even ground.
        const auto step = [&](int j) { return std::max(smooth[j] - smooth[i], 0.01); };
        double all = 0;
        for (const int j : (*around)[i]) all += step(j);
        for (const int j : (*around)[i]) entries.emplace_back(i, j, -step(j) / all);
    }
    Eigen::SparseMatrix<double> steps(count, count);
    steps.setFromTriplets(entries.begin(), entries.end());
    // Steps there and back weigh differently, so the matrix isn't symmetric and needs LU.
    const Eigen::SparseLU<Eigen::SparseMatrix<double>> solver(steps);
    std::vector<int> labels(count);
    if (solver.info() != Eigen::Success) return labels;
    const Eigen::VectorXd chances = solver.solve(known);
    for (int i = 0; i < count; ++i) labels[i] = chances[i] > 0.5;
    return labels;
}

}  // namespace ml::random_walker
