/*
 * Computes one linearised step of point-to-plane registration. Each pair adds one equation for six
 * unknowns, three of a turn about the weighted centre and three of a shift, to the normal
 * equations a * step = b. They are solved by eigenvectors, so that directions without support can
 * be left out, and the step becomes a true rotation and a shift.
 */
#include <Eigen/Dense>

#include "VexelCAD/library/curves/registration/FitLandmarks.h"

namespace ml::registration {

using Eigen::Vector3d;
using vector6 = Eigen::Matrix<double, 6, 1>;

std::optional<std::array<double, 16>> fit_planes(std::span<const vec3f> points, std::span<const vec3f> target,
                                                 std::span<const vec3f> normals, std::span<const float> weights) {
    constexpr double Open = 1e-5;  // what the planes hardly say anything about
    const auto read = [](const vec3f& p) { return Vector3d(p.x, p.y, p.z); };
    Vector3d center = Vector3d::Zero();
    double weight = 0, spread = 0;
    for (std::size_t i = 0; i < points.size(); ++i) {
        if (weights[i] == 0) continue;
        center += weights[i] * read(points[i]);
        weight += weights[i];
    }
    if (!(weight > 0)) return std::nullopt;
    center /= weight;
    for (std::size_t i = 0; i < points.size(); ++i)
        if (weights[i] != 0) spread += weights[i] / weight * (read(points[i]) - center).squaredNorm();
    // Turns are counted by how far they move a point at this radius, so that they compare with shifts.
    const double radius = std::sqrt(spread);
    // A single pair, or points in one place, have no radius to measure turns by.
    if (!(radius > 0)) return std::nullopt;

    Eigen::Matrix<double, 6, 6> a = Eigen::Matrix<double, 6, 6>::Zero();
    vector6 b = vector6::Zero();
    for (std::size_t i = 0; i < points.size(); ++i) {
        if (weights[i] == 0) continue;
        const Vector3d p = read(points[i]) - center, n = read(normals[i]);
        vector6 effect;
        // A small turn w moves p by w x p, which along n is w . (p x n).
        effect << p.cross(n) / radius, n;
        a += weights[i] * effect * effect.transpose();
        b += weights[i] * effect * n.dot(read(target[i]) - read(points[i]));
    }
    const Eigen::SelfAdjointEigenSolver<Eigen::Matrix<double, 6, 6>> solver(a);
    // Only well supported directions contribute. On a flat target with equal normals these are the
    // shift along the normal and the two tilts; sliding and spinning in the plane stay 0.
    vector6 step = vector6::Zero();
    for (int i = 0; i < 6; ++i)
        if (solver.eigenvalues()[i] > Open * solver.eigenvalues()[5])
            step += solver.eigenvectors().col(i) * solver.eigenvectors().col(i).dot(b) / solver.eigenvalues()[i];
    if (!step.allFinite()) return std::nullopt;

    const Vector3d turn = step.head<3>() / radius;
    const double angle = turn.norm();
    Eigen::Matrix<double, 4, 4, Eigen::RowMajor> all = Eigen::Matrix4d::Identity();
    // The division by the angle needs this check; without a turn the identity stays.
    if (angle > 0) all.topLeftCorner<3, 3>() = Eigen::AngleAxisd(angle, turn / angle).toRotationMatrix();
    // The turn is about the centre, so the centre itself moves by the shift alone.
    all.topRightCorner<3, 1>() = center + step.tail<3>() - all.topLeftCorner<3, 3>() * center;
    std::array<double, 16> matrix;
    std::copy_n(all.data(), 16, matrix.begin());
    return matrix;
}

}  // namespace ml::registration
