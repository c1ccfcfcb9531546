#include "VexelCAD/library/shells/mesh_walls.h"

#include <algorithm>
#include <atomic>
#include <cmath>

#include "VexelCAD/library/ml/parallel.h"

namespace ml::voxel {
namespace {

/// Places nearer to a voxel's centre than this part of a step count as in it.
constexpr double Touch = 1e-5;

struct flat {
    double u, v;
    bool operator<(const flat& b) const { return u != b.u ? u < b.u : v < b.v; }
};

/// On which side of the line from a to b a place lies. Gives exactly the opposite for the line from b to a, so that of
/// two triangles at an edge at least one holds a place on it.
double side(const flat& a, const flat& b, const flat& p) {
    const auto area = [&p](const flat& x, const flat& y) {
        return (y.u - x.u) * (p.v - x.v) - (y.v - x.v) * (p.u - x.u);
    };
    return b < a ? -area(b, a) : area(a, b);
}

}  // namespace

mesh_walls::mesh_walls(const grid& g, std::span<const vec3f> points, std::span<const triangle_ids> triangles)
    : m_bars(g.count()) {
    alg::parallel_fill(m_bars, static_cast<unsigned char>(0));
    alg::parallel_for(
        static_cast<long>(triangles.size()),
        [&](long t) {
            std::array<vec3d, 3> corners;  // in voxels
            for (int c = 0; c < 3; ++c)
                for (int k = 0; k < 3; ++k)
                    corners[c][k] = (double{points[triangles[t][c]][k]} - g.origin[k]) / g.spacing[k];
            for (int axis = 0; axis < 3; ++axis) add(g, corners, axis);
        },
        64);
}

void mesh_walls::add(const grid& g, const std::array<vec3d, 3>& corners, int axis) {
    const int u = (axis + 1) % 3, v = (axis + 2) % 3;
    std::array<flat, 3> p;
    for (int c = 0; c < 3; ++c) p[c] = {corners[c][u], corners[c][v]};
    const double area = side(p[0], p[1], p[2]);
    if (area == 0) return;
    const auto range = [&](double a, double b, double c, int k) {
        const double low = std::ceil(std::min({a, b, c})), high = std::floor(std::max({a, b, c}));
        return std::pair(static_cast<int>(std::clamp(low, 0., double(g.size[k]))),
                         static_cast<int>(std::clamp(high, -1., g.size[k] - 1.)));
    };
    const auto [firstU, lastU] = range(p[0].u, p[1].u, p[2].u, u);
    const auto [firstV, lastV] = range(p[0].v, p[1].v, p[2].v, v);
    const long steps[3]{1, g.size[0], 1L * g.size[0] * g.size[1]};
    const auto bar = [&](int i, int j, double k) {
        if (k < 0 || k > g.size[axis] - 2) return;
        std::atomic_ref(m_bars[i * steps[u] + j * steps[v] + static_cast<long>(k) * steps[axis]])
            .fetch_or(static_cast<unsigned char>(1 << axis), std::memory_order_relaxed);
    };
    for (int j = firstV; j <= lastV; ++j)
        for (int i = firstU; i <= lastU; ++i) {
            const flat q{double(i), double(j)};
            const double a = side(p[1], p[2], q), b = side(p[2], p[0], q), c = side(p[0], p[1], q);
            if (area > 0 ? a < 0 || b < 0 || c < 0 : a > 0 || b > 0 || c > 0) continue;
            const double sum = a + b + c;
            if (sum == 0) continue;
            const double at = (a * corners[0][axis] + b * corners[1][axis] + c * corners[2][axis]) / sum;
            bar(i, j, std::floor(at - Touch));
            bar(i, j, std::floor(at + Touch));
        }
}

}  // namespace ml::voxel
