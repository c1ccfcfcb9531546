#include "VexelCAD/document/objects/Curvature.h"

#include <Eigen/Dense>
#include <cmath>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

using ml::vec3f;

/// Fits a height of third degree to the neighbours and their normals.
std::vector<float> PrincipalCurvatures(xPolyData& mesh) {
    const auto points = mesh.Points();
    std::vector<float> curvatures(points.size(), 0.f);
    const auto* const normals = reinterpret_cast<const vec3f*>(mesh.GetPointNormalsPointer());
    if (!normals || points.empty()) return curvatures;
    const auto around = mesh.point_point_connectivity();
    ml::alg::parallel_blocks(static_cast<long>(points.size()), 512, [&](long begin, long end) {
        Eigen::Matrix<float, Eigen::Dynamic, 7> rows;
        Eigen::VectorXf heights;
        Eigen::ColPivHouseholderQR<Eigen::Matrix<float, Eigen::Dynamic, 7>> solver;
        for (long i = begin; i < end; ++i) {
            const vec3f p = points[i], n = normals[i];
            const vec3f across = std::abs(n.y) > std::abs(n.x) ? vec3f(0, -n.z, n.y) : vec3f(n.z, 0, -n.x);
            const vec3f t1 = normalized(across), t2 = normalized(cross(n, t1));
            const auto neighbours = (*around)[static_cast<int>(i)];
            if (neighbours.size() < 3) continue;
            rows.resize(3 * static_cast<long>(neighbours.size()), 7);
            heights.resize(rows.rows());
            long row = 0;
            for (const int other : neighbours) {
                const vec3f d = points[other] - p, m = normals[other];
                const float x = dot(d, t1), y = dot(d, t2), upright = dot(m, n);
                // A neighbour that stands upright on this one tells no slope.
                const float slope = std::abs(upright) > 0.05f ? -1 / upright : 0;
                rows.row(row) << x * x / 2, x * y, y * y / 2, x * x * x, x * x * y, x * y * y, y * y * y;
                heights[row++] = dot(d, n);
                rows.row(row) << x, y, 0, 3 * x * x, 2 * x * y, y * y, 0;
                heights[row++] = slope * dot(m, t1);
                rows.row(row) << 0, x, y, 0, x * x, 2 * x * y, 3 * y * y;
                heights[row++] = slope * dot(m, t2);
            }
            solver.compute(rows);
            const Eigen::VectorXf shape = solver.solve(heights);
            const float mean = (shape[0] + shape[2]) / 2;
            const float spread = std::hypot((shape[0] - shape[2]) / 2, shape[1]);
            const float value = mean < 0 ? mean - spread : mean + spread;
            curvatures[i] = std::isfinite(value) ? value : 0;
        }
    });
    return curvatures;
}
