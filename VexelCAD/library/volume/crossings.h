#pragma once

#include <bit>
#include <cstdint>
#include <span>

#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/triangle.h"
#include "VexelCAD/library/volume/tiles.h"

namespace ml::voxel {

/// One bit for each voxel of a tile, set where it lies below the value that a surface is wanted for. A word for each
/// layer, with a byte for each row.
using tile_bits = std::array<std::uint64_t, tiles::Side>;

/// Where a surface passes between the voxels of tiles. It has one point on each edge between neighbours of which one
/// lies below the value, so that its triangles share their points from the start.
class crossings {
public:
    crossings(const tiles& layout, std::span<const tile_bits> below);

    long points() const { return m_points; }
    long triangles() const { return m_triangles; }
    /// They face the lower values, or the higher ones when turned.
    void write(std::span<triangle_ids> out, bool turned) const;
    /// Calls point(id, tile, {x, y, z}, axis), from several threads, for each point: between that voxel of the tile and
    /// the next one along the axis.
    template <class Point>
    void visit(Point&& point) const {
        alg::parallel_for(
            static_cast<long>(m_crossed.size()),
            [&](long i) {
                int id = m_crossed[i].first_point;
                for (int word = 0; word < Words; ++word)
                    for (std::uint64_t rest = m_crossed[i].edges[word]; rest != 0; rest &= rest - 1) {
                        const int bit = std::countr_zero(rest);
                        point(id++, m_crossed[i].tile, std::array{bit % 8, bit / 8, word % 8}, word / 8);
                    }
            },
            16);
    }

private:
    static constexpr int Words = 3 * tiles::Side;  // for each axis the layers

    struct crossed_tile {
        int tile, first_point, first_triangle;
        std::array<std::uint64_t, Words> edges;
        std::array<std::uint16_t, Words> before;  ///< how many points the words before have
    };
    /// The bits of a tile and of the voxels just behind it: for each layer and row.
    struct rows {
        std::array<std::uint16_t, 81> bits;
        std::array<int, 3> voxels, cells;  ///< how many of the tile there are along each axis
    };

    rows rows_of(int tile) const;
    template <class Cell>
    static void visit_cells(const rows& r, Cell&& cell);

    const tiles& m_layout;
    std::span<const tile_bits> m_below;
    buffer<crossed_tile> m_crossed;
    buffer<int> m_index;  // of each tile in m_crossed
    long m_points = 0, m_triangles = 0;
};

}  // namespace ml::voxel
