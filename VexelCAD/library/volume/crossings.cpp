/*
 * Turns one bit per voxel into triangles by marching cubes, tile by tile. The constructor keeps
 * the tiles in which bits differ, marks the crossed edges that begin in each, and sums the counts
 * of points and triangles into first numbers. From these, write() works out a point's number by
 * counting bits, so threads fill separate parts of the output and need no search for shared
 * points. Both passes take their cells from rows_of and visit_cells, so the counts match what is
 * written.
 */
#include "VexelCAD/library/volume/crossings.h"

#include <vtkMarchingCubesTriangleCases.h>

namespace ml::voxel {
namespace {

// Stand in for tiles that have no bits of their own because they lie wholly on one side.
constexpr tile_bits AllBelow{~0ul, ~0ul, ~0ul, ~0ul, ~0ul, ~0ul, ~0ul, ~0ul}, AllAbove{};

/// The edges of a cell in the order of the toolkit's table: where each begins, and its axis.
struct cell_edge {
    // An edge is named from its lower end, so all cells around it come to the same voxel and axis,
    // and thus to the same point.
    int x, y, z, axis;
};
constexpr cell_edge Edges[12]{{0, 0, 0, 0}, {1, 0, 0, 1}, {0, 1, 0, 0}, {0, 0, 0, 1}, {0, 0, 1, 0}, {1, 0, 1, 1},
                              {0, 1, 1, 0}, {0, 0, 1, 1}, {0, 0, 0, 2}, {1, 0, 0, 2}, {0, 1, 0, 2}, {1, 1, 0, 2}};

struct cell_case {
    int count = 0;  ///< of triangles
    std::array<signed char, 15> edges{};
};
// Built once, on the first call, which may come from several threads: a local static allows that.
// A negative entry ends a list in the toolkit's table, and three edges make a triangle.
const std::array<cell_case, 256>& Cases() {
    static const auto cases = [] {
        std::array<cell_case, 256> all;
        for (int i = 0; i < 256; ++i) {
            const int* edges = vtkMarchingCubesTriangleCases::GetCases()[i].edges;
            int n = 0;
            for (; n < 15 && edges[n] >= 0; ++n) all[i].edges[n] = static_cast<signed char>(edges[n]);
            all[i].count = n / 3;
        }
        return all;
    }();
    return cases;
}

}  // namespace

crossings::rows crossings::rows_of(int tile) const {
    const auto& [nx, ny, nz] = m_layout.blocks;
    const long place = m_layout.places[tile];
    const bool last[3]{place % nx + 1 == nx, place / nx % ny + 1 == ny, place / nx / ny + 1 == nz};
    const tile_bits* near[8];
    for (int i = 0; i < 8; ++i) {
        // Behind the last tile everything goes on as it is.
        const int x = i & 1 && !last[0], y = i & 2 && !last[1], z = i & 4 && !last[2];
        const int number = m_layout.numbers[place + m_layout.place(x, y, z)];
        near[i] = number >= 0 ? &m_below[number] : number == tiles::Below ? &AllBelow : &AllAbove;
    }
    // Where no tile follows, the ninth bit, row or layer repeats the tile's own last one (column
    // 7, the byte at bit 56, layer 7), so no crossing appears there.
    const int x8 = last[0] ? 7 : 0, y8 = last[1] ? 56 : 0, z8 = last[2] ? 7 : 0;
    rows r;
    for (int k = 0; k < 3; ++k) {
        // A cell needs a voxel on both sides, so the grid has one fewer along each axis. With 20
        // voxels, the tile at 16 has 4 voxels and 3 cells, the one at 8 has 8 of both.
        const int left = m_layout.voxels[k] - m_layout.corner(place)[k];
        r.voxels[k] = std::min(left, 8);
        r.cells[k] = std::min(left - 1, 8);
    }
    for (int z = 0; z < 9; ++z) {
        const int layer = z < 8 ? z : z8;
        const tile_bits* const* tiles = near + (z < 8 ? 0 : 4);
        const std::uint64_t here = (*tiles[0])[layer], next = (*tiles[1])[layer] >> x8;
        for (int y = 0; y < 8; ++y)
            r.bits[9 * z + y] = static_cast<std::uint16_t>((here >> 8 * y & 255) | (next >> 8 * y & 1) << 8);
        const std::uint64_t row = (*tiles[2])[layer] >> y8 & 255, corner = (*tiles[3])[layer] >> y8 >> x8 & 1;
        r.bits[9 * z + 8] = static_cast<std::uint16_t>(row | corner << 8);
    }
    return r;
}

/// Calls cell(x, y, z, case) for each cell that the surface passes through.
template <class Cell>
void crossings::visit_cells(const rows& r, Cell&& cell) {
    const unsigned within = (1u << r.cells[0]) - 1;
    for (int z = 0; z < r.cells[2]; ++z)
        for (int y = 0; y < r.cells[1]; ++y) {
            const std::uint16_t* row = &r.bits[9 * z + y];
            const int a = row[0], b = row[1], c = row[9], d = row[10];
            const int any = a | b | c | d, all = a & b & c & d;
            // Leaves a bit for each x where the cell's eight corners are not all alike. If only
            // voxel 2 of row a is below, any is 4 and all is 0, so cells 1 and 2 remain.
            for (unsigned rest = (any | any >> 1) & ~(all & all >> 1) & within; rest != 0; rest &= rest - 1) {
                const int x = std::countr_zero(rest);
                const auto corners = [&](int row) { return row >> x & 3; };
                const auto turned = [&](int row) { return (row >> x & 1) << 1 | (row >> x >> 1 & 1); };
                // The table goes around each face, so rows b and d give their two bits swapped.
                // Its bits mark corners that are not below, hence the inversion: a cell with only
                // its first corner below is case 254.
                cell(x, y, z, 255 & ~(corners(a) | turned(b) << 2 | corners(c) << 4 | turned(d) << 6));
            }
        }
}

crossings::crossings(const tiles& layout, std::span<const tile_bits> below) : m_layout(layout), m_below(below) {
    const long count = static_cast<long>(below.size());
    m_index.resize(count);
    alg::parallel_for(
        count,
        [&](long i) {
            const auto bits = rows_of(static_cast<int>(i)).bits;
            // First just a flag: set unless all 81 rows are 0 or all are 511, which is nine set
            // bits.
            m_index[i] = std::any_of(bits.begin(), bits.end(), [&](int row) { return row != bits[0]; }) ||
                         (bits[0] != 0 && bits[0] != 511);
        },
        128);
    m_crossed.resize(alg::exclusive_sum(m_index.data(), count));
    const long crossed = static_cast<long>(m_crossed.size());
    alg::parallel_for(count, [&](long i) {
        const int next = i + 1 < count ? m_index[i + 1] : static_cast<int>(crossed);
        // The sum has turned flags into indices, so a tile is crossed where the index grows after
        // it: flags 0 1 1 0 become 0 0 1 2, and only tiles 1 and 2 pass.
        if (m_index[i] < next) m_crossed[m_index[i]].tile = static_cast<int>(i);
    });

    buffer<int> points(crossed), triangles(crossed);
    alg::parallel_for(
        crossed,
        [&](long i) {
            crossed_tile& t = m_crossed[i];
            const rows r = rows_of(t.tile);
            t.edges = {};
            const int within = (1 << r.voxels[0]) - 1;
            for (int z = 0; z < r.voxels[2]; ++z)
                for (int y = 0; y < r.voxels[1]; ++y) {
                    const auto put = [&](int axis, int differs) {
                        t.edges[8 * axis + z] |= std::uint64_t(differs & within) << 8 * y;
                    };
                    const std::uint16_t* row = &r.bits[9 * z + y];
                    // Bit x is set where voxels x and x + 1 differ; for x = 7 the ninth bit
                    // decides.
                    put(0, row[0] ^ row[0] >> 1);
                    put(1, row[0] ^ row[1]);
                    put(2, row[0] ^ row[9]);
                }
            int sum = 0;
            for (int word = 0; word < Words; ++word) {
                // At most 23 words of 64 bits come before one, 1472 points, which fits 16 bits.
                t.before[word] = static_cast<std::uint16_t>(sum);
                sum += std::popcount(t.edges[word]);
            }
            points[i] = sum;
            triangles[i] = 0;
            visit_cells(r, [&](int, int, int, int code) { triangles[i] += Cases()[code].count; });
        },
        16);
    // Counts become the first number of each tile here, and the totals are returned.
    m_points = alg::exclusive_sum(points.data(), crossed);
    m_triangles = alg::exclusive_sum(triangles.data(), crossed);
    alg::parallel_for(crossed, [&](long i) {
        m_crossed[i].first_point = points[i];
        m_crossed[i].first_triangle = triangles[i];
    });
}

void crossings::write(std::span<triangle_ids> out, bool turned) const {
    alg::parallel_for(
        static_cast<long>(m_crossed.size()),
        [&](long i) {
            const crossed_tile& t = m_crossed[i];
            const long place = m_layout.places[t.tile];
            const crossed_tile* near[8];
            const auto id = [&](int x, int y, int z, int axis) {
                const int which = x / 8 | y / 8 << 1 | z / 8 << 2;
                // Looked up once per neighbour. The tile where a crossed edge begins sees both its
                // ends, so it is in m_crossed itself, but the layout must have given it a number.
                if (!near[which])
                    near[which] = &m_crossed[m_index[m_layout.numbers[place + m_layout.place(x / 8, y / 8, z / 8)]]];
                const int word = 8 * axis + z % 8, bit = x % 8 + 8 * (y % 8);
                // Counts the points before this one in its word, in the order in which visit()
                // numbers them. For (8, 3, 2) and axis 1 that is the next tile along x, word 10,
                // the bits below 24.
                const std::uint64_t earlier = near[which]->edges[word] & ((std::uint64_t{1} << bit) - 1);
                return near[which]->first_point + near[which]->before[word] + std::popcount(earlier);
            };
            std::fill_n(near, 8, nullptr);
            // The tile's own range, so `out` needs room for triangles() entries.
            triangle_ids* next = out.data() + t.first_triangle;
            visit_cells(rows_of(t.tile), [&](int x, int y, int z, int code) {
                const cell_case& c = Cases()[code];
                for (int n = 0; n < c.count; ++n, ++next)
                    for (int corner = 0; corner < 3; ++corner) {
                        const cell_edge& e = Edges[c.edges[3 * n + corner]];
                        (*next)[turned ? 2 - corner : corner] = id(x + e.x, y + e.y, z + e.z, e.axis);
                    }
            });
        },
        16);
}

}  // namespace ml::voxel
