#pragma once

#include <atomic>
#include <cmath>
#include <span>

#include "VexelCAD/library/ml/near_few.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/volume/grid.h"

namespace ml::voxel {

/// Finds the triangles nearest to the places of one block of voxels after the other, which is divided step by step.
class block_search {
public:
    /// Blocks of this side are worth a look around before their parts are searched.
    static constexpr int Side = 4;

    block_search(const rtree::triangles& tree, std::span<const vec3f> points, std::span<const triangle_ids> triangles)
        : m_tree(tree), m_points(points), m_triangles(triangles) {}

    float distance2_to(int triangle, const vec3f& p) const {
        const auto& [a, b, c] = m_triangles[triangle];
        return distance2(p, geom::closest_point_on_triangle(p, m_points[a], m_points[b], m_points[c]).point);
    }

    /// The triangle nearest to a point, and the squared distance, if that is below `reach2`; else -1. A good guess
    /// makes it faster; -1 is none.
    std::pair<int, float> nearest(const vec3f& p, float reach2, int guess) const {
        const float guessed2 = guess < 0 ? reach2 : distance2_to(guess, p), limit2 = std::min(guessed2, reach2);
        if (m_within) {
            const auto better = m_isSettled ? m_few.closest(p, limit2) : m_around.closest(p, limit2);
            if (better) return {better.id, better.distance2};
        } else if (const auto better = m_tree.closest(p, limit2)) {
            return {better.id, better.distance2};
        }
        return {guessed2 < reach2 ? guess : -1, guessed2};
    }

    /// Until leave() all places are within `radius` of a middle that is `distance` from the surface.
    void enter(const vec3f& middle, float radius, float distance) {
        m_around.collect(m_tree, middle, reach(radius, distance));
        m_within = true;
    }
    void leave() { m_within = false; }

    /// The same for this block or a part of it, once it is entered, where only a few triangles are left. False, and
    /// nothing to be left with spread(), when they are too many or were few already.
    bool settle(const vec3f& middle, float radius, float distance) {
        return !m_isSettled && (m_isSettled = m_few.collect(m_around, middle, reach(radius, distance)));
    }
    void spread() { m_isSettled = false; }
    /// Then a guess costs more than it saves.
    bool is_settled() const { return m_isSettled; }

private:
    static float reach(float radius, float distance) { return (distance + 2 * radius) * 1.0001f; }

    const rtree::triangles& m_tree;
    std::span<const vec3f> m_points;
    std::span<const triangle_ids> m_triangles;
    rtree::vicinity m_around;
    rtree::near_few m_few;
    bool m_within = false, m_isSettled = false;
};

/// Measures the distances of voxels to a surface. It asks for the middle of a block first and divides only the blocks
/// that the surface comes near to. What is nearest to a block's middle is a good first guess for its parts.
class near_blocks {
public:
    static constexpr int Side = 16;

    near_blocks(const grid& g, float reach) : m_grid(g), m_reach(reach) {}

    /// Calls found(x, y, z, distance, triangle) for each voxel of the block within reach.
    template <class Found>
    void visit(block_search& search, int x, int y, int z, int side, int guess, Found&& found) const {
        const double half = (side - 1) / 2.0;
        const vec3d &o = m_grid.origin, &s = m_grid.spacing;
        const vec3f middle(vec3d(o.x + (x + half) * s.x, o.y + (y + half) * s.y, o.z + (z + half) * s.z));
        const auto around = static_cast<float>(half * length(s) * 1.00001);
        const float reach = m_reach + around;
        const auto [triangle, distance2] = search.nearest(middle, reach * reach, search.is_settled() ? -1 : guess);
        if (triangle < 0) return;
        if (side == 1) {
            found(x, y, z, std::sqrt(distance2), triangle);
            return;
        }
        const float distance = std::sqrt(distance2);
        if (side == block_search::Side) search.enter(middle, around, distance);
        const bool settles = side <= block_search::Side && search.settle(middle, around, distance);
        const int part = side / 2;
        for (int k = z; k < std::min(z + side, m_grid.size[2]); k += part)
            for (int j = y; j < std::min(y + side, m_grid.size[1]); j += part)
                for (int i = x; i < std::min(x + side, m_grid.size[0]); i += part)
                    visit(search, i, j, k, part, triangle, found);
        if (settles) search.spread();
        if (side == block_search::Side) search.leave();
    }

private:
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
    const near_blocks measure(g, reach);
    std::atomic<long> done{0};
    std::atomic<bool> stopped{false};
    alg::parallel_for(
        count,
        [&](long i) {
            if (stopped.load(std::memory_order_relaxed)) return;
            block_search search(tree, points, triangles);
            measure.visit(search, static_cast<int>(i % nx) * Side, static_cast<int>(i / nx % ny) * Side,
                          static_cast<int>(i / nx / ny) * Side, Side, -1, found);
            if (!go_on(static_cast<double>(++done) / static_cast<double>(count))) stopped = true;
        },
        2);
    return !stopped;
}

}  // namespace ml::voxel
