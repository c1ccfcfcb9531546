/*
 * Estimates at mesh points the principal curvature that is larger in size, with its sign. For each
 * point a cubic height over the tangent plane is fitted to the positions and normals of its
 * neighbours by least squares, and the curvature is read from the second-degree part. One function
 * does the whole mesh with its own connectivity, the other chosen points with neighbours from the
 * caller. Both work in parallel blocks.
 */
#include "VexelCAD/document/objects/Curvature.h"

#include <Eigen/Dense>
#include <cmath>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

using ml::vec3f;

namespace {

/// Fits a height of third degree to the neighbours and their normals.
class CurvatureFit {
public:
    explicit CurvatureFit(xPolyData& mesh)
        : m_points(mesh.Points()), m_normals(reinterpret_cast<const vec3f*>(mesh.GetPointNormalsPointer())) {}

    float At(int i, std::span<const int> neighbours) {
        const vec3f p = m_points[i], n = m_normals[i];
        // Either choice is at right angles to the normal and never zero for a unit normal: along y
        // it gives (0, 0, 1), along x (0, 0, -1).
        const vec3f across = std::abs(n.y) > std::abs(n.x) ? vec3f(0, -n.z, n.y) : vec3f(n.z, 0, -n.x);
        const vec3f t1 = normalized(across), t2 = normalized(cross(n, t1));
        // Each neighbour gives three equations, so three give nine for the seven unknowns, while
        // two would give only six.
        if (neighbours.size() < 3) return 0;
        m_rows.resize(3 * static_cast<long>(neighbours.size()), 7);
        m_heights.resize(m_rows.rows());
        long row = 0;
        for (const int other : neighbours) {
            const vec3f d = m_points[other] - p, m = m_normals[other];
            const float x = dot(d, t1), y = dot(d, t2), upright = dot(m, n);
            // A neighbour that stands upright on this one tells no slope.
            const float slope = std::abs(upright) > 0.05f ? -1 / upright : 0;
            m_rows.row(row) << x * x / 2, x * y, y * y / 2, x * x * x, x * x * y, x * y * y, y * y * y;
            m_heights[row++] = dot(d, n);
            m_rows.row(row) << x, y, 0, 3 * x * x, 2 * x * y, y * y, 0;
            // A normal with 0.6 along t1 and 0.8 along n means a slope of -0.75.
            m_heights[row++] = slope * dot(m, t1);
            m_rows.row(row) << 0, x, y, 0, x * x, 2 * x * y, 3 * y * y;
            m_heights[row++] = slope * dot(m, t2);
        }
        m_solver.compute(m_rows);
        const Eigen::VectorXf shape = m_solver.solve(m_heights);
        // The eigenvalues of the second derivatives are mean plus and minus spread. With -3 and 1
        // and no mixed part, mean is -1, spread 2, and the result -3.
        const float mean = (shape[0] + shape[2]) / 2;
        const float spread = std::hypot((shape[0] - shape[2]) / 2, shape[1]);
        const float value = mean < 0 ? mean - spread : mean + spread;
        return std::isfinite(value) ? value : 0;
    }

private:
    std::span<const vec3f> m_points;
    const vec3f* m_normals;
    // Working memory that every call of At overwrites, so threads can't share a fit.
    Eigen::Matrix<float, Eigen::Dynamic, 7> m_rows;
    Eigen::VectorXf m_heights;
    Eigen::ColPivHouseholderQR<Eigen::Matrix<float, Eigen::Dynamic, 7>> m_solver;
};

}  // namespace

std::vector<float> PrincipalCurvatures(xPolyData& mesh) {
    std::vector<float> curvatures(mesh.Points().size(), 0.f);
    // Without normals all curvatures are 0.
    if (!mesh.GetPointNormalsPointer() || curvatures.empty()) return curvatures;
    const auto around = mesh.point_point_connectivity();
    ml::alg::parallel_blocks(static_cast<long>(curvatures.size()), 512, [&](long begin, long end) {
        CurvatureFit fit(mesh);
        for (long i = begin; i < end; ++i) curvatures[i] = fit.At(static_cast<int>(i), (*around)[static_cast<int>(i)]);
    });
    return curvatures;
}

// Results go to the index of the mesh point, not the place in `points`; other entries of `out`
// stay, and all do without normals. `neighbours` must bear calls from several threads.
void PrincipalCurvatures(xPolyData& mesh, std::span<const int> points,
                         const std::function<std::vector<int>(int)>& neighbours, float* out) {
    if (!mesh.GetPointNormalsPointer()) return;
    ml::alg::parallel_blocks(static_cast<long>(points.size()), 128, [&](long begin, long end) {
        CurvatureFit fit(mesh);
        for (long i = begin; i < end; ++i) out[points[i]] = fit.At(points[i], neighbours(points[i]));
    });
}
