/*
 * Finds the principal axes of a set of points and moves meshes into and out of the frame they
 * span. The constructor fixes centre and axes; entering projects on the axes, and leaving adds the
 * axes up again, which undoes it because they are orthogonal and of unit length.
 */
#include "VexelCAD/library/volume/box_frame.h"

#include <vtkTransform.h>

#include <Eigen/Eigenvalues>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

namespace ml::voxel {

box_frame::box_frame(std::span<const vec3f> points) {
    if (points.empty()) return;
    for (const vec3f& p : points) m_center += vec3d(p);
    m_center = m_center / static_cast<double>(points.size());
    Eigen::Matrix3d spread = Eigen::Matrix3d::Zero();
    for (const vec3f& p : points) {
        const vec3d d = vec3d(p) - m_center;
        const Eigen::Vector3d v(d.x, d.y, d.z);
        // Not divided by the number of points: that would scale the eigenvalues but leave the axes
        // as they are.
        spread += v * v.transpose();
    }
    Eigen::Matrix3d axes = Eigen::SelfAdjointEigenSolver<Eigen::Matrix3d>(spread).eigenvectors();
    // Coordinates that are not finite end up here.
    if (!axes.allFinite()) axes.setIdentity();
    // Eigen sorts eigenvalues upwards, so column 2 has the greatest spread and becomes the first
    // axis.
    for (int k = 0; k < 2; ++k) m_axes[k] = vec3d(axes.col(2 - k).data());
    // The third eigenvector might make a left-handed frame, which would mirror the mesh and turn
    // its triangles inside out.
    m_axes[2] = cross(m_axes[0], m_axes[1]);
}

void box_frame::enter(xPolyData* mesh) const {
    const auto points = mesh->Points();
    alg::parallel_for(static_cast<long>(points.size()), [&](long i) {
        const vec3d d = vec3d(points[i]) - m_center;
        points[i] = vec3f(vec3d(dot(d, m_axes[0]), dot(d, m_axes[1]), dot(d, m_axes[2])));
    });
    mesh->PointsModified();
}

void box_frame::leave(xPolyData* mesh) const {
    const auto points = mesh->Points();
    alg::parallel_for(static_cast<long>(points.size()), [&](long i) { points[i] = leave(points[i]); });
    mesh->PointsModified();
}

void box_frame::write(vtkTransform* out) const {
    vtkNew<vtkMatrix4x4> matrix;
    for (int row = 0; row < 3; ++row) {
        // The axes are the columns, as the matrix leads out of the frame.
        for (int k = 0; k < 3; ++k) matrix->SetElement(row, k, m_axes[k][row]);
        matrix->SetElement(row, 3, m_center[row]);
    }
    out->SetMatrix(matrix);
}

}  // namespace ml::voxel
