/*
 * Meshes the zero level of a signed distance. Mesher lays a grid over the field's box, in blocks,
 * and gives each crossed cell one point for each sheet of surface in it; the points of the four
 * cells around a crossed grid edge become two triangles. Surface runs a coarse Mesher to count
 * triangles, then a second one with a cell size that suits the wanted number. Find must come
 * before Build, which uses its points and blocks. Last, crumbs go and the creases are followed.
 */
#include "testing/phantom/surface.h"

#include <tbb/parallel_for.h>

#include <cstring>
#include <numeric>
#include <set>

namespace phantom {
namespace {

// Blocks are the unit of work for the threads, and one without surface can be skipped as a whole.
constexpr int kBlock = 12;  // cells a side
// Neighbouring blocks share their outer corners and each computes them anew; they have to agree on
// the sign, or the surface would tear between them.
constexpr int kCorners = kBlock + 1;

// Corner n of a cell lies at (n & 1, n >> 1 & 1, n >> 2). An edge joins two of them.
constexpr int kEdges[12][2] = {{0, 1}, {2, 3}, {4, 5}, {6, 7}, {0, 2}, {1, 3},
                               {4, 6}, {5, 7}, {0, 4}, {1, 5}, {2, 6}, {3, 7}};
// The corners go round each face, so that neighbours in a row, and the last with the first, share
// an edge.
constexpr int kFaces[6][4] = {{0, 1, 3, 2}, {4, 5, 7, 6}, {0, 1, 5, 4}, {2, 3, 7, 6}, {0, 2, 6, 4}, {1, 3, 7, 5}};

/// For each pattern of inside corners: the sheet of surface that crosses each edge. A cell has one
/// point for each sheet, so that the surface never touches itself.
struct Sheets {
    std::array<std::array<std::int8_t, 12>, 256> of;
    std::array<std::uint8_t, 256> count;

    // Edges start as sets of their own, and each face joins those that a line of surface on it
    // connects. What is joined in the end is one sheet. With corners 0 and 3 inside (pattern 9)
    // this gives two: edges 0, 4, 8 and edges 1, 5, 11.
    Sheets() {
        for (int pattern = 0; pattern < 256; ++pattern) {
            auto inside = [&](int corner) { return pattern >> corner & 1; };
            std::array<int, 12> root;
            std::iota(root.begin(), root.end(), 0);
            auto find = [&](int e) {
                while (root[e] != e) e = root[e];
                return e;
            };
            auto edge = [&](int a, int b) {
                for (int e = 0; e < 12; ++e)
                    if ((kEdges[e][0] == a && kEdges[e][1] == b) || (kEdges[e][0] == b && kEdges[e][1] == a)) return e;
                return -1;
            };
            for (const auto& face : kFaces) {
                std::vector<int> crossed;
                for (int i = 0; i < 4; ++i)
                    if (inside(face[i]) != inside(face[(i + 1) % 4]))
                        crossed.push_back(edge(face[i], face[(i + 1) % 4]));
                // Two crossings are the ends of a single line over the face.
                if (crossed.size() == 2) root[find(crossed[0])] = find(crossed[1]);
                // Four crossings mean that the inside corners lie diagonally. The choice below
                // looks at this face alone, so both cells beside it join the edges alike.
                if (crossed.size() != 4) continue;
                for (int i = 0; i < 4; ++i)  // each inside corner for itself
                    if (inside(face[i]))
                        root[find(edge(face[(i + 3) % 4], face[i]))] = find(edge(face[i], face[(i + 1) % 4]));
            }
            std::array<int, 12> name;
            name.fill(-1);
            count[pattern] = 0;
            for (int e = 0; e < 12; ++e) {
                of[pattern][e] = -1;
                if (inside(kEdges[e][0]) == inside(kEdges[e][1])) continue;
                // Sheets are numbered from 0 in the order of their lowest edge. AddPoints stores
                // the points in that order and PointOf relies on it.
                int& n = name[find(e)];
                if (n < 0) n = count[pattern]++;
                of[pattern][e] = static_cast<std::int8_t>(n);
            }
        }
    }
};

const Sheets& TheSheets() {
    // Built at the first call. C++ runs this once even if several threads of Find arrive together.
    static const Sheets sheets;
    return sheets;
}

// One cube of cells that the surface crosses; where it doesn't, the grid holds a null pointer
// instead.
struct Block {
    std::array<int, 3> cell;  // its first one
    // Bit c is set when corner c of the cell is inside.
    std::vector<std::uint8_t> pattern;
    // Counted within this block, and only meaningful for crossed cells after a run with points.
    // PointOf adds the offset and the sheet to it.
    std::vector<std::uint32_t> first;  // point of each cell
    std::vector<Vec> points;
    // Place of the block's points in the whole list, which Find sets after mending. Until then it
    // is 0, which is enough for JoinedTwice, as that compares points of one cell only.
    std::uint32_t offset = 0;
};

/// Moves a point onto the surface, at most `reach` away.
Vec Project(const Distance& distance, Vec start, double reach) {
    // Newton steps along the gradient, at most eight. The best point met so far is kept, since a
    // step may lead away from the surface.
    Vec p = start, best = start;
    double least = 1e9;
    const double e = 1e-3;
    for (int n = 0; n < 8; ++n) {
        const double d = distance(p);
        if (std::abs(d) < least) {
            least = std::abs(d);
            best = p;
        }
        if (least < 5e-4) break;
        const Vec g{(distance(p + Vec{e, 0, 0}) - d) / e, (distance(p + Vec{0, e, 0}) - d) / e,
                    (distance(p + Vec{0, 0, e}) - d) / e};
        // A full step is -d / |g|² times g. The floor of .05 tames flat places: with d = .2 and a
        // slope of .1 the point moves .4 instead of 2.
        Vec step = g * (-d / std::max(Dot(g, g), .05));
        // Beside a sharp edge full steps can swing from side to side; from the fifth on they are
        // shorter so that they settle.
        if (n > 3) step = step * .6;
        p = p + step;
        const Vec off = p - start;
        // Pulls the point back onto the ball around the start, so that it can't wander off to
        // another part of the surface.
        if (Dot(off, off) > reach * reach) p = start + off * (reach / Length(off));
    }
    return best;
}

// Find is meant to be called once for each object, because it appends to m_points without clearing
// them. The field is held by reference and must live as long.
class Mesher {
public:
    Mesher(const Field& field, double cell) : m_field(field), m_cell(cell) {
        const Vec size = field.high - field.low;
        m_blocks = {Count(size.x), Count(size.y), Count(size.z)};
        m_grid.resize(static_cast<std::size_t>(m_blocks[0]) * m_blocks[1] * m_blocks[2]);
    }

    /// Finds the cells that the surface crosses, and how many triangles they will give.
    std::size_t Find(bool withPoints) {
        // Each call writes only its own entry of m_grid and just reads m_flipped, so no lock is
        // needed.
        tbb::parallel_for(std::size_t{0}, m_grid.size(), [&](std::size_t n) { Fill(n, withPoints); });
        // A changed corner can make a new double joint elsewhere, so mending repeats, but at most
        // six times.
        for (int pass = 0; withPoints && pass < 6 && Mend(); ++pass) {
        }
        std::size_t quads = 0;
        for (const auto& block : m_grid) {
            if (!block) continue;
            // The offset has to be noted before the block's points are appended.
            block->offset = static_cast<std::uint32_t>(m_points.size());
            m_points.insert(m_points.end(), block->points.begin(), block->points.end());
            // Counts only the three edges that start at a cell's corner 0, since the others belong
            // to neighbouring cells. Pattern 1 gives 3 quads, pattern 3 gives 2, because there the
            // edge from corner 0 to 1 isn't crossed.
            for (std::uint8_t p : block->pattern) quads += ((p ^ p >> 1) & 1) + ((p ^ p >> 2) & 1) + ((p ^ p >> 4) & 1);
        }
        return quads * 2;
    }

    Mesh Build() const {
        Mesh mesh;
        for (Vec p : m_points)
            mesh.points.push_back({static_cast<float>(p.x), static_cast<float>(p.y), static_cast<float>(p.z)});
        // Each block fills a list of its own. Joining them in block order makes the result
        // independent of the threads' timing.
        std::vector<std::vector<std::array<std::uint32_t, 3>>> parts(m_grid.size());
        tbb::parallel_for(std::size_t{0}, m_grid.size(), [&](std::size_t n) {
            if (m_grid[n]) Connect(*m_grid[n], parts[n]);
        });
        for (const auto& part : parts) mesh.triangles.insert(mesh.triangles.end(), part.begin(), part.end());
        return mesh;
    }

private:
    // Two more cells leave a margin on both sides of the box. A size of 24 with cells of 1 needs
    // 26 cells, so 3 blocks or 36 cells.
    int Count(double size) const { return static_cast<int>(std::ceil((size / m_cell + 2) / kBlock)); }
    // Corner 0 lies one cell before the box.
    Vec Corner(int i, int j, int k) const { return m_field.low + Vec(i - 1, j - 1, k - 1) * m_cell; }
    static int Index(int i, int j, int k) { return (k * kBlock + j) * kBlock + i; }

    // Builds one block from scratch, or leaves it null if the surface doesn't cross it. Mend calls
    // it again after corners have changed sides.
    void Fill(std::size_t n, bool withPoints) {
        m_grid[n].reset();
        const int bx = static_cast<int>(n % m_blocks[0]), by = static_cast<int>(n / m_blocks[0] % m_blocks[1]),
                  bz = static_cast<int>(n / m_blocks[0] / m_blocks[1]);
        const std::array<int, 3> from{bx * kBlock, by * kBlock, bz * kBlock};
        // Half the diagonal of a block, from its middle to a corner: √3 / 2 of the side, rounded
        // up.
        const double reach = m_cell * kBlock * .8661;
        const Vec middle = Corner(from[0], from[1], from[2]) + Vec(1, 1, 1) * (m_cell * kBlock / 2);
        const Distance distance = m_field.near(middle, reach * 1.2 + 1);
        // One call rules out most empty space. The slack beyond `reach` allows for distances that
        // aren't exact; with cells of 1 the limit is about 18.2 instead of 10.4.
        if (std::abs(distance(middle)) > reach * 1.7 + .5) return;

        std::array<double, kCorners * kCorners * kCorners> values;
        bool in = false, out = false;
        for (int k = 0, c = 0; k < kCorners; ++k)
            for (int j = 0; j < kCorners; ++j)
                for (int i = 0; i < kCorners; ++i, ++c) {
                    values[c] = distance(Corner(from[0] + i, from[1] + j, from[2] + k));
                    // Each block that holds a flipped corner turns its sign here, so neighbours
                    // still agree. A value of 0 counts as outside.
                    if (!m_flipped.empty() && m_flipped.contains({from[0] + i, from[1] + j, from[2] + k}))
                        values[c] = -values[c];
                    (values[c] < 0 ? in : out) = true;
                }
        if (!in || !out) return;

        auto block = std::make_unique<Block>();
        block->cell = from;
        block->pattern.assign(kBlock * kBlock * kBlock, 0);
        block->first.assign(kBlock * kBlock * kBlock, 0);
        for (int k = 0; k < kBlock; ++k)
            for (int j = 0; j < kBlock; ++j)
                for (int i = 0; i < kBlock; ++i) {
                    std::array<double, 8> v;
                    int pattern = 0;
                    for (int c = 0; c < 8; ++c) {
                        // Reads the eight corners of the cell from the table, which is kCorners
                        // wide, not kBlock.
                        v[c] = values[((k + (c >> 2)) * kCorners + j + (c >> 1 & 1)) * kCorners + i + (c & 1)];
                        pattern |= (v[c] < 0) << c;
                    }
                    const int index = Index(i, j, k);
                    block->pattern[index] = static_cast<std::uint8_t>(pattern);
                    if (!withPoints || pattern == 0 || pattern == 255) continue;
                    // Must be noted before AddPoints appends the cell's points, one for each
                    // sheet.
                    block->first[index] = static_cast<std::uint32_t>(block->points.size());
                    AddPoints(*block, pattern, v, Corner(from[0] + i, from[1] + j, from[2] + k), distance);
                }
        m_grid[n] = std::move(block);
    }

    void AddPoints(Block& block, int pattern, const std::array<double, 8>& v, Vec corner,
                   const Distance& distance) const {
        const Sheets& sheets = TheSheets();
        for (int sheet = 0; sheet < sheets.count[pattern]; ++sheet) {
            Vec sum;
            int crossings = 0;
            for (int e = 0; e < 12; ++e) {
                if (sheets.of[pattern][e] != sheet) continue;
                const int a = kEdges[e][0], b = kEdges[e][1];
                // Where the value would be 0 if it ran straight along the edge: -1 and 3 give .25.
                // The signs differ on a crossed edge, so the divisor isn't 0.
                const double t = v[a] / (v[a] - v[b]);
                sum = sum + Vec(Mix(a & 1, b & 1, t), Mix(a >> 1 & 1, b >> 1 & 1, t), Mix(a >> 2, b >> 2, t));
                ++crossings;
            }
            // Starts from the mean of the sheet's crossings, which has at least one. The short
            // reach keeps the point close to its cell, and so the triangles from folding over.
            const Vec p = Project(distance, corner + sum * (m_cell / crossings), m_cell * .6);
            block.points.push_back(p);
        }
    }

    /// Where sheets nearly touch, two cells can be joined twice, and four faces would share an edge.
    /// There the grid's corner that is nearest to the surface changes sides. False if there was nothing to do.
    bool Mend() {
        // Corners are gathered first and changed afterwards. A set makes sure that a corner named
        // by several cells changes sides just once in a pass.
        std::set<std::array<int, 3>> corners;
        for (const auto& block : m_grid) {
            if (!block) continue;
            for (int n = 0; n < kBlock * kBlock * kBlock; ++n) {
                const int pattern = block->pattern[n];
                if (pattern == 0 || pattern == 255) continue;
                const std::array<int, 3> cell{block->cell[0] + n % kBlock, block->cell[1] + n / kBlock % kBlock,
                                              block->cell[2] + n / kBlock / kBlock};
                for (int axis = 0; axis < 3; ++axis)
                    if (JoinedTwice(cell, pattern, axis)) corners.insert(Nearest(cell, axis));
            }
        }
        std::set<std::size_t> blocks;
        for (const std::array<int, 3>& c : corners) {
            // A corner that was flipped in an earlier pass goes back to its own side.
            if (!m_flipped.insert(c).second) m_flipped.erase(c);
            // Up to eight cells in as many blocks share the corner. Each of those blocks is filled
            // again, or they would disagree about its side.
            for (int n = 0; n < 8; ++n) {
                const int i = c[0] - (n & 1), j = c[1] - (n >> 1 & 1), k = c[2] - (n >> 2);
                if (i >= 0 && j >= 0 && k >= 0) blocks.insert(BlockOf(i, j, k));
            }
        }
        for (std::size_t n : blocks)
            if (n < m_grid.size()) Fill(n, true);
        return !corners.empty();
    }

    /// Looks at the face towards the next cell along an axis.
    bool JoinedTwice(std::array<int, 3> cell, int pattern, int axis) const {
        // The face's corners in turn, then its four edges as this cell numbers them and as the
        // next cell does. Along axis 0, edge 5 here is edge 4 there.
        constexpr int faces[3][4] = {{1, 3, 7, 5}, {2, 3, 7, 6}, {4, 5, 7, 6}};
        constexpr int edges[3][4] = {{5, 11, 7, 9}, {1, 11, 3, 10}, {2, 7, 3, 6}};
        constexpr int beyond[3][4] = {{4, 10, 6, 8}, {0, 9, 2, 8}, {0, 5, 1, 4}};
        const auto& f = faces[axis];
        const bool a = pattern >> f[0] & 1;
        // Goes on only if diagonal corners match and neighbouring ones differ, so that all four
        // edges are crossed.
        if (a != ((pattern >> f[2] & 1) != 0) || a == ((pattern >> f[1] & 1) != 0) || a == ((pattern >> f[3] & 1) != 0))
            return false;
        std::array<int, 3> next = cell;
        ++next[axis];
        // If one sheet owns all four edges on both sides, the same two points are joined by two
        // lines at once.
        for (int i = 1; i < 4; ++i)
            if (PointOf(cell[0], cell[1], cell[2], edges[axis][i]) !=
                    PointOf(cell[0], cell[1], cell[2], edges[axis][0]) ||
                PointOf(next[0], next[1], next[2], beyond[axis][i]) !=
                    PointOf(next[0], next[1], next[2], beyond[axis][0]))
                return false;
        return true;
    }

    std::array<int, 3> Nearest(std::array<int, 3> cell, int axis) const {
        std::array<int, 3> best = cell;
        double least = 1e9;
        for (int n = 0; n < 8; ++n) {
            // Leaves the four corners on the face between the two cells. The nearest to the
            // surface is the one whose change of side alters the shape least.
            if (!(n >> axis & 1)) continue;
            const std::array<int, 3> c{cell[0] + (n & 1), cell[1] + (n >> 1 & 1), cell[2] + (n >> 2)};
            const Vec p = Corner(c[0], c[1], c[2]);
            const double d = std::abs(m_field.near(p, m_cell + 1)(p));
            if (d < least) least = d, best = c;
        }
        return best;
    }

    std::size_t BlockOf(int i, int j, int k) const {
        // The reverse of how Fill takes n apart. It checks nothing, so callers keep the numbers
        // from going below 0.
        return (static_cast<std::size_t>(k / kBlock) * m_blocks[1] + j / kBlock) * m_blocks[0] + i / kBlock;
    }

    /// The point of the sheet that crosses edge `e` of a cell.
    std::uint32_t PointOf(int i, int j, int k, int e) const {
        const std::size_t n = BlockOf(i, j, k);
        // UINT32_MAX stands for no point, here for a missing block and below for an edge that
        // isn't crossed.
        if (n >= m_grid.size() || !m_grid[n]) return UINT32_MAX;
        const int index = Index(i % kBlock, j % kBlock, k % kBlock);
        const int sheet = TheSheets().of[m_grid[n]->pattern[index]][e];
        return sheet < 0 ? UINT32_MAX : m_grid[n]->offset + m_grid[n]->first[index] + sheet;
    }

    /// Four cells meet at each edge that the surface crosses; their points make two triangles.
    void Connect(const Block& block, std::vector<std::array<std::uint32_t, 3>>& triangles) const {
        // Each cell sees only to the edges from its corner 0, so each grid edge is handled once.
        for (int n = 0; n < kBlock * kBlock * kBlock; ++n) {
            const int pattern = block.pattern[n];
            const int i = block.cell[0] + n % kBlock, j = block.cell[1] + n / kBlock % kBlock,
                      k = block.cell[2] + n / kBlock / kBlock;
            for (int axis = 0; axis < 3; ++axis) {
                const bool inside = pattern & 1;
                if (inside == ((pattern >> (1 << axis) & 1) != 0)) continue;
                std::array<std::uint32_t, 4> q;
                // The other three cells lie one step back along the two other axes, and each knows
                // the edge by its own number. At the grid's first cells they don't exist, so the
                // edge is left out.
                if (axis == 0 && j && k)
                    q = {PointOf(i, j, k, 0), PointOf(i, j - 1, k, 1), PointOf(i, j - 1, k - 1, 3),
                         PointOf(i, j, k - 1, 2)};
                else if (axis == 1 && i && k)
                    q = {PointOf(i, j, k, 4), PointOf(i, j, k - 1, 6), PointOf(i - 1, j, k - 1, 7),
                         PointOf(i - 1, j, k, 5)};
                else if (axis == 2 && i && j)
                    q = {PointOf(i, j, k, 8), PointOf(i - 1, j, k, 9), PointOf(i - 1, j - 1, k, 11),
                         PointOf(i, j - 1, k, 10)};
                else
                    continue;
                if (std::find(q.begin(), q.end(), UINT32_MAX) != q.end()) continue;
                // The points go round so that the triangles face along the axis, which is outwards
                // if the edge starts inside. Otherwise the swap turns them round.
                if (!inside) std::swap(q[1], q[3]);
                // Splits along the shorter diagonal, which avoids slivers. Shifting all four by
                // one place keeps the direction of turning.
                const bool other = Apart(q[1], q[3]) < Apart(q[0], q[2]);
                if (other) q = {q[1], q[2], q[3], q[0]};
                triangles.push_back({q[0], q[1], q[2]});
                triangles.push_back({q[0], q[2], q[3]});
            }
        }
    }

    double Apart(std::uint32_t a, std::uint32_t b) const { return Length(m_points[a] - m_points[b]); }

    const Field& m_field;
    double m_cell;
    std::array<int, 3> m_blocks;
    std::vector<std::unique_ptr<Block>> m_grid;
    std::vector<Vec> m_points;
    std::set<std::array<int, 3>> m_flipped;  // corners that count for the other side
};

/// Thin edges can leave crumbs beside the grid's corners.
void DropCrumbs(Mesh& mesh) {
    // Points joined by triangles end in one set, whose root stands for the piece.
    std::vector<std::uint32_t> root(mesh.points.size());
    std::iota(root.begin(), root.end(), 0u);
    auto find = [&](std::uint32_t p) {
        while (root[p] != p) p = root[p] = root[root[p]];
        return p;
    };
    for (const auto& t : mesh.triangles) root[find(t[0])] = root[find(t[1])] = find(t[2]);
    std::vector<std::size_t> size(mesh.points.size());
    for (std::uint32_t p = 0; p < root.size(); ++p) root[p] = find(p);
    for (const auto& t : mesh.triangles) ++size[root[t[0]]];
    // A piece goes if it has less than 1/200 of the largest one's triangles: with 60'000 there,
    // less than 300. The mesh must have points, which Surface makes sure of.
    const std::size_t least = *std::max_element(size.begin(), size.end()) / 200;
    RemovePoints(mesh, [&](std::uint32_t p) { return size[root[p]] < least; });
}

}  // namespace

Mesh Surface(const Field& field, int triangles) {
    const Vec size = field.high - field.low;
    const double guess = std::max({size.x, size.y, size.z}) / 36;
    const std::size_t found = Mesher(field, guess).Find(false);
    if (!found) return {};
    // The number of triangles grows with the inverse square of the cell size. If the coarse grid
    // finds 5'000 and 20'000 are wanted, the cells get half as wide. The wanted number must be
    // above 0.
    Mesher mesher(field, guess * std::sqrt(static_cast<double>(found) / triangles));
    mesher.Find(true);
    Mesh mesh = mesher.Build();
    if (mesh.triangles.empty()) return {};
    DropCrumbs(mesh);
    for (const Crease& crease : field.creases) Follow(mesh, crease);
    return mesh;
}

}  // namespace phantom
