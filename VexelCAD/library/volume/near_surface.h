#pragma once

#include <atomic>
#include <cmath>
#include <span>

#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/rtree.h"
#include "VexelCAD/library/volume/grid.h"

namespace ml::voxel {

/// The triangle nearest to a point, and the squared distance, if that is below `reach2`; else -1. A good guess makes it
/// much faster; -1 is none.
inline std::pair<int, float> nearest_triangle(const rtree::triangles& tree, std::span<const vec3f> points,
                                              std::span<const triangle_ids> triangles, const vec3f& p, float reach2,
                                              int guess) {
    float guessed2 = reach2;
    if (guess >= 0) {
        const auto& [a, b, c] = triangles[guess];
        guessed2 = distance2(p, geom::closest_point_on_triangle(p, points[a], points[b], points[c]).point);
    }
    if (const auto better = tree.closest(p, std::min(guessed2, reach2))) return {better.id, better.distance2};
    return {guessed2 < reach2 ? guess : -1, guessed2};
}

/// Measures the distances of voxels to a surface. It asks for the middle of a block first and divides only the blocks
/// that the surface comes near to. What is nearest to a block's middle is a good first guess for its parts.
class near_blocks {
public:
    static constexpr int Side = 16;

    near_blocks(const rtree::triangles& tree, std::span<const vec3f> points, std::span<const triangle_ids> triangles,
                const grid& g, float reach)
        : m_tree(tree), m_points(points), m_triangles(triangles), m_grid(g), m_reach(reach) {}

    /// Calls found(x, y, z, distance, triangle) for each voxel of the block within reach.
    template <class Found>
    void visit(int x, int y, int z, int side, int guess, Found&& found) const {
        const double half = (side - 1) / 2.0;
        const vec3d &o = m_grid.origin, &s = m_grid.spacing;
        const vec3f middle(vec3d(o.x + (x + half) * s.x, o.y + (y + half) * s.y, o.z + (z + half) * s.z));
        const float reach = m_reach + static_cast<float>(half * length(s) * 1.00001);
        const auto [triangle, distance2] =
            nearest_triangle(m_tree, m_points, m_triangles, middle, reach * reach, guess);
        if (triangle < 0) return;
        if (side == 1) {
            found(x, y, z, std::sqrt(distance2), triangle);
            return;
        }
        const int part = side / 2;
        for (int k = z; k < std::min(z + side, m_grid.size[2]); k += part)
            for (int j = y; j < std::min(y + side, m_grid.size[1]); j += part)
                for (int i = x; i < std::min(x + side, m_grid.size[0]); i += part)
                    visit(i, j, k, part, triangle, found);
    }

private:
    const rtree::triangles& m_tree;
    std::span<const vec3f> m_points;
    std::span<const triangle_ids> m_triangles;
    grid m_grid;
    float m_reach;
};

/// Calls found(x, y, z, distance, triangle) for every voxel nearer than `reach` to the surface, from several threads.
/// The tree is that of the triangles. go_on(fraction) hears of the progress and stops the work with false; then this
/// returns false.
template <class Found, class GoOn>
bool near_surface(const rtree::triangles& tree, std::span<const vec3f> points, std::span<const triangle_ids> triangles,
                  const grid& g, float reach, Found&& found, GoOn&& go_on) {
    constexpr int Side = near_blocks::Side;
    const auto blocks = [&](int axis) { return (g.size[axis] + Side - 1) / Side; };
    const int nx = blocks(0), ny = blocks(1);
    const long count = 1L * nx * ny * blocks(2);
    const near_blocks measure(tree, points, triangles, g, reach);
    std::atomic<long> done{0};
    std::atomic<bool> stopped{false};
    alg::parallel_for(
        count,
        [&](long i) {
            if (stopped.load(std::memory_order_relaxed)) return;
            measure.visit(static_cast<int>(i % nx) * Side, static_cast<int>(i / nx % ny) * Side,
                          static_cast<int>(i / nx / ny) * Side, Side, -1, found);
            if (!go_on(static_cast<double>(++done) / static_cast<double>(count))) stopped = true;
        },
        2);
    return !stopped;
}

}  // namespace ml::voxel
