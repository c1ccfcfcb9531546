#include "VexelCAD/library/deform/nearest_rotation.h"

#include <algorithm>

namespace ml::geom {

namespace {

using Eigen::Matrix3d;

Matrix3d by_singular_values(const Matrix3d& m) {
    const Eigen::JacobiSVD<Matrix3d> svd(m, Eigen::ComputeFullU | Eigen::ComputeFullV);
    Matrix3d u = svd.matrixU();
    if ((u * svd.matrixV().transpose()).determinant() < 0) u.col(2) *= -1;
    return u * svd.matrixV().transpose();
}

}  // namespace

Matrix3d nearest_rotation(const Matrix3d& matrix) {
    const double size2 = matrix.squaredNorm();
    if (!(size2 > 1e-12)) return Matrix3d::Identity();
    // As a unit quaternion it is the eigenvector to the largest eigenvalue of a symmetric matrix.
    const Matrix3d m = matrix / std::sqrt(size2);
    Eigen::Matrix4d n;
    n << m(0, 0) + m(1, 1) + m(2, 2), m(2, 1) - m(1, 2), m(0, 2) - m(2, 0), m(1, 0) - m(0, 1),  //
        m(2, 1) - m(1, 2), m(0, 0) - m(1, 1) - m(2, 2), m(1, 0) + m(0, 1), m(0, 2) + m(2, 0),   //
        m(0, 2) - m(2, 0), m(1, 0) + m(0, 1), m(1, 1) - m(0, 0) - m(2, 2), m(2, 1) + m(1, 2),   //
        m(1, 0) - m(0, 1), m(0, 2) + m(2, 0), m(2, 1) + m(1, 2), m(2, 2) - m(0, 0) - m(1, 1);
    const double c1 = -8 * m.determinant(), c0 = n.determinant();
    double value = 1.7320508075688774;  // none is larger, so Newton's steps come down to the largest
    for (int step = 0; step < 50; ++step) {
        const double square = value * value;
        const double p = (square - 2) * square + c1 * value + c0, slope = 4 * (square - 1) * value + c1;
        if (!(slope > 1e-9)) return by_singular_values(matrix);
        const double next = value - p / slope;
        const double moved = value - next;
        value = next;
        if (std::abs(moved) < 1e-8) break;  // what is left is as small as its square
    }
    n.diagonal().array() -= value;
    // Every column of the adjugate is that eigenvector; one that isn't small will do.
    for (int skip = 0; skip < 4; ++skip) {
        const auto* const a = n.col((skip + 1) % 4).data();  // symmetric: columns are rows
        const auto* const b = n.col((skip + 2) % 4).data();
        const auto* const c = n.col((skip + 3) % 4).data();
        const auto pair = [&](int i, int k) { return b[i] * c[k] - b[k] * c[i]; };
        const double b01 = pair(0, 1), b02 = pair(0, 2), b03 = pair(0, 3), b12 = pair(1, 2), b13 = pair(1, 3),
                     b23 = pair(2, 3);
        const Eigen::Vector4d q(a[1] * b23 - a[2] * b13 + a[3] * b12, -a[0] * b23 + a[2] * b03 - a[3] * b02,
                                a[0] * b13 - a[1] * b03 + a[3] * b01, -a[0] * b12 + a[1] * b02 - a[2] * b01);
        if (q.squaredNorm() > 1e-6) return Eigen::Quaterniond(q[0], q[1], q[2], q[3]).normalized().toRotationMatrix();
    }
    return by_singular_values(matrix);
}

}  // namespace ml::geom
