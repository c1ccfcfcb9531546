#include "VexelCAD/library/volume/inside_rows.h"

#include <atomic>
#include <cmath>

#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/volume/lids.h"

namespace ml::voxel {
namespace {

/// The side of an edge on which a row passes, seen along x. On the edge itself it is decided as if the row were moved
/// a little to +y, and less to +z: then neighbours never both take or both leave it. 0 for an edge along x.
int Side(double value, double py, double pz, double qy, double qz) {
    if (value != 0) return value > 0 ? 1 : -1;
    if (qz != pz) return qz > pz ? 1 : -1;
    if (py != qy) return py > qy ? 1 : -1;
    return 0;
}

/// Calls cross(row, crossing) for each row through the triangle.
template <class Cross>
void VisitRows(const grid& g, const std::array<vec3d, 3>& p, Cross&& cross) {
    if (!std::isfinite(length2(p[0]) + length2(p[1]) + length2(p[2]))) return;
    const auto window = [&](int axis, double a, double b, double c) {
        const double most = g.size[axis] - 1;
        return std::pair(static_cast<int>(std::clamp(std::ceil(std::min({a, b, c})), 0.0, most)),
                         static_cast<int>(std::clamp(std::floor(std::max({a, b, c})), 0.0, most)));
    };
    const auto [ylow, yhigh] = window(1, p[0].y, p[1].y, p[2].y);
    const auto [zlow, zhigh] = window(2, p[0].z, p[1].z, p[2].z);
    for (int z = zlow; z <= zhigh; ++z) {
        for (int y = ylow; y <= yhigh; ++y) {
            double value[3];
            int side[3];
            for (int k = 0; k < 3; ++k) {  // the edge opposite corner k
                const vec3d &a = p[(k + 1) % 3], &b = p[(k + 2) % 3];
                const double ay = a.y - y, az = a.z - z, by = b.y - y, bz = b.z - z;
                value[k] = az * by - bz * ay;
                side[k] = Side(value[k], ay, az, by, bz);
            }
            if (side[0] == 0 || side[0] != side[1] || side[0] != side[2]) continue;
            const double sum = value[0] + value[1] + value[2];
            const double x = value[0] / sum * p[0].x + value[1] / sum * p[1].x + value[2] / sum * p[2].x;
            // What lies below the grid counts at its first voxel, what lies beyond it not at all.
            if (x <= g.size[0] - 1)
                cross(y + 1L * g.size[1] * z, 2 * std::max(0, static_cast<int>(std::ceil(x))) + (side[0] > 0));
        }
    }
}

}  // namespace

inside_rows::inside_rows(const grid& g, std::span<const vec3f> points, std::span<const triangle_ids> triangles)
    : m_width(g.size[0]), m_oriented(is_oriented(points, triangles)), m_offsets(1L * g.size[1] * g.size[2] + 1) {
    const auto visit = [&](long i, auto&& cross) {
        std::array<vec3d, 3> p;
        for (int k = 0; k < 3; ++k) {
            const vec3d q = vec3d(points[triangles[i][k]]) - g.origin;
            p[k] = {q.x / g.spacing.x, q.y / g.spacing.y, q.z / g.spacing.z};
        }
        VisitRows(g, p, cross);
    };
    const long count = static_cast<long>(triangles.size());
    alg::parallel_fill(m_offsets, 0);
    alg::parallel_for(count, [&](long i) {
        visit(i, [&](long row, int) { std::atomic_ref(m_offsets[row]).fetch_add(1, std::memory_order_relaxed); });
    });
    m_crossings.resize(alg::exclusive_sum(m_offsets.data(), static_cast<long>(m_offsets.size())));

    buffer<int> next(m_offsets.size());
    alg::parallel_copy(m_offsets.data(), static_cast<long>(m_offsets.size()), next.data());
    alg::parallel_for(count, [&](long i) {
        visit(i, [&](long row, int x) {
            m_crossings[std::atomic_ref(next[row]).fetch_add(1, std::memory_order_relaxed)] = x;
        });
    });
    alg::parallel_for(size(), [&](long row) {
        std::sort(m_crossings.begin() + m_offsets[row], m_crossings.begin() + m_offsets[row + 1]);
    });
}

}  // namespace ml::voxel
