/*
 * Finds the matrix that best carries weighted source points onto their partners. Moments reduces
 * the pairs to two centres, two spreads and two 3x3 sums about these centres. The linear part
 * comes from those sums alone, except where the quaternion method finds no single answer and the
 * first two points decide. The shift comes last, because it depends on the finished linear part.
 */
#include "VexelCAD/library/curves/registration/FitLandmarks.h"

#include <Eigen/Dense>

namespace ml::registration {
namespace {

using Eigen::Matrix3d;
using Eigen::Vector3d;

Vector3d ToEigen(const vec3f& p) {
    return {p.x, p.y, p.z};
}

/// What two sets have in common, about their weighted centres.
struct Moments {
    Vector3d source = Vector3d::Zero(), target = Vector3d::Zero();
    Matrix3d cross = Matrix3d::Zero(), within = Matrix3d::Zero();  // source by target, source by source
    double sourceSpread = 0, targetSpread = 0, weight = 0;
    int pairs = 0;

    Moments(std::span<const vec3f> from, std::span<const vec3f> to, std::span<const float> weights) {
        for (std::size_t i = 0; i < from.size(); ++i) {
            // Skipped rather than multiplied by 0, since 0 times an undefined coordinate is still
            // undefined and would spoil the sums.
            if (weights[i] == 0) continue;
            weight += weights[i];
            source += weights[i] * ToEigen(from[i]);
            target += weights[i] * ToEigen(to[i]);
            ++pairs;
        }
        // Without any weight this is 0 / 0; fit_landmarks turns that into an empty result at its
        // end.
        source /= weight;
        target /= weight;
        for (std::size_t i = 0; i < from.size(); ++i) {
            if (weights[i] == 0) continue;
            const Vector3d a = ToEigen(from[i]) - source, b = ToEigen(to[i]) - target;
            const double part = weights[i] / weight;
            cross += part * a * b.transpose();
            within += part * a * a.transpose();
            sourceSpread += part * a.squaredNorm();
            targetSpread += part * b.squaredNorm();
        }
    }
};

// With m = U S V^T the best turn is V U^T. If that is a mirroring, the last column of V is
// flipped: it belongs to the smallest singular value, so the fit loses least.
Matrix3d RotationBySvd(const Matrix3d& m) {
    const Eigen::JacobiSVD<Matrix3d> svd(m, Eigen::ComputeFullU | Eigen::ComputeFullV);
    Matrix3d v = svd.matrixV();
    if ((v * svd.matrixU().transpose()).determinant() < 0) v.col(2) *= -1;
    return v * svd.matrixU().transpose();
}

/// The shortest turn between the directions from the first to the second point.
Matrix3d RotationOfLine(std::span<const vec3f> from, std::span<const vec3f> to) {
    if (from.size() < 2 || from[0] == from[1] || to[0] == to[1]) return Matrix3d::Identity();
    return Eigen::Quaterniond::FromTwoVectors(ToEigen(from[1]) - ToEigen(from[0]), ToEigen(to[1]) - ToEigen(to[0]))
        .toRotationMatrix();
}

// The best turn, as a quaternion with w first, is the eigenvector of the largest eigenvalue of
// this matrix. For m = diag(1, 1, 1) it is diag(3, -1, -1, -1), which gives (1, 0, 0, 0), no turn.
// For the line m = diag(1, 0, 0) it is diag(1, 1, -1, -1), and the tie at the top means no single
// answer.
std::optional<Matrix3d> RotationByQuaternion(const Matrix3d& m) {
    Eigen::Matrix4d n;
    n << m(0, 0) + m(1, 1) + m(2, 2), m(1, 2) - m(2, 1), m(2, 0) - m(0, 2), m(0, 1) - m(1, 0),  //
        0, m(0, 0) - m(1, 1) - m(2, 2), m(0, 1) + m(1, 0), m(2, 0) + m(0, 2),                   //
        0, 0, -m(0, 0) + m(1, 1) - m(2, 2), m(1, 2) + m(2, 1),                                  //
        0, 0, 0, -m(0, 0) - m(1, 1) + m(2, 2);
    const Eigen::SelfAdjointEigenSolver<Eigen::Matrix4d> solver(n.transpose());  // reads the lower half
    const auto& values = solver.eigenvalues();
    // On a line of points every turn about it fits as well.
    if (values[3] - values[2] <= 1e-12 * std::abs(values[3])) return std::nullopt;
    const Eigen::Vector4d q = solver.eigenvectors().col(3);
    return Eigen::Quaterniond(q[0], q[1], q[2], q[3]).toRotationMatrix();
}

}  // namespace

std::optional<std::array<double, 16>> fit_landmarks(std::span<const vec3f> source, std::span<const vec3f> target,
                                                    std::span<const float> weights, freedom how, bool bySvd) {
    const Moments m(source, target, weights);
    Matrix3d linear = Matrix3d::Identity();
    // A single pair fixes only a shift, so the linear part stays the identity.
    if (m.pairs > 1) {
        if (how == freedom::affine)
            linear = (m.within.inverse() * m.cross).transpose();
        else if (bySvd)
            linear = RotationBySvd(m.cross);
        else
            linear = RotationByQuaternion(m.cross).value_or(RotationOfLine(source, target));
        // Spreads are mean squared distances, hence the root: a target spread of 4 times that of
        // the source gives a scale of 2.
        if (how == freedom::similarity && m.sourceSpread > 0) linear *= std::sqrt(m.targetSpread / m.sourceSpread);
    }
    Eigen::Matrix<double, 4, 4, Eigen::RowMajor> all = Eigen::Matrix4d::Identity();
    all.topLeftCorner<3, 3>() = linear;
    all.topRightCorner<3, 1>() = m.target - linear * m.source;
    // Also catches an affine fit whose `within` has no inverse, as its entries are then not
    // finite.
    if (!(m.weight > 0) || !all.allFinite()) return std::nullopt;
    std::array<double, 16> matrix;
    std::copy_n(all.data(), 16, matrix.begin());
    return matrix;
}

}  // namespace ml::registration
