/*
 * Decides on which side of the curves each whole triangle and each piece lies. Both become nodes
 * of one graph, linked across edges where no curve runs, and each connected group gets a single
 * side from the walls of its pieces. This reads the pieces and walls that divide() left in the
 * target, so it has to come after it.
 */
#include <algorithm>

#include "VexelCAD/library/cut/curve_divider.h"
#include "VexelCAD/library/ml/graph.h"

namespace ml::vtk::poly {

bool curve_divider::classify(const topology::polygon_half_edges& neighbours) {
    using csg::classification;
    auto& surface = m_target.m_surface;
    const auto& pieces = surface.pieces;
    const auto& walls = m_target.m_walls;
    // Node numbers below `whole` are triangles, and piece i is whole + i: with 1000 triangles,
    // piece 5 is node 1005. `across` and `labels` use these numbers.
    const int whole = static_cast<int>(m_ground.triangles.size()), parts = static_cast<int>(pieces.size());
    std::vector<unsigned char> divided(whole);
    for (const auto& piece : pieces) divided[piece.source] = 1;

    // What lies across each side of a piece: another piece, or a whole triangle.
    struct side {
        long long low, high;
        int piece, number;
    };
    std::vector<side> sides;
    for (int i = 0; i < parts; ++i)
        for (int k = 0; k < 3; ++k) {
            const long long a = pieces[i].corners[k], b = pieces[i].corners[(k + 1) % 3];
            sides.push_back({std::min(a, b), std::max(a, b), i, k});
        }
    // Brings sides with the same two ends together, so the length of a run tells how many pieces
    // share the side.
    std::sort(sides.begin(), sides.end(), [](const side& x, const side& y) {
        return std::tie(x.low, x.high, x.piece) < std::tie(y.low, y.high, y.piece);
    });
    std::vector<std::array<int, 3>> across(parts, {-1, -1, -1});
    for (std::size_t i = 0, end; i < sides.size(); i = end) {
        for (end = i + 1; end < sides.size() && sides[end].low == sides[i].low && sides[end].high == sides[i].high;)
            ++end;
        const side& s = sides[i];
        // No link leads across a curve; this is what keeps the groups apart.
        if (walls[s.piece][s.number] != wall::none) continue;
        // Only the first piece of a pair holds the link, as one direction is enough to connect two
        // nodes. Whole triangles are linked likewise, from the smaller number to the greater.
        if (end == i + 2) across[s.piece][s.number] = whole + sides[i + 1].piece;
        if (end != i + 1) continue;
        // A side that no other piece has can be a full edge of the source triangle. Then the
        // neighbour across that edge is linked, if it is undivided.
        const triangle_ids& ids = m_ground.triangles[pieces[s.piece].source];
        for (int k = 0; k < 3; ++k)
            if (std::min(ids[k], ids[(k + 1) % 3]) == s.low && std::max(ids[k], ids[(k + 1) % 3]) == s.high)
                if (const int other = neighbours[pieces[s.piece].source][k]; other >= 0 && !divided[other])
                    across[s.piece][s.number] = other;
    }

    buffer<int> labels(whole + parts);
    const int groups = graph::find_connected_components(std::span<int>(labels), [&](int id, auto&& push) {
        if (id >= whole) {
            for (const int other : across[id - whole])
                if (other >= 0) push(other);
        } else if (!divided[id]) {
            for (const int other : neighbours[id])
                if (other > id && !divided[other]) push(other);
        }
    });

    std::vector<int> balance(groups);  // how much more of the curves has the group on its left than on its right
    for (int i = 0; i < parts; ++i)
        for (const wall w : walls[i]) balance[labels[whole + i]] += w == wall::along ? 1 : w == wall::against ? -1 : 0;
    const auto side_of = [&](int id) {
        // A loop of 12 stretches drawn counterclockwise gives the group inside 12 and the one
        // outside -12. A group that no curve touches has 0 and counts as above, as does one that
        // lies on both hands of an open curve.
        return balance[labels[id]] > 0 ? classification::below : classification::above;
    };
    surface.sides.resize(whole);
    alg::parallel_for(
        whole, [&](long i) { surface.sides[i] = divided[i] ? classification::none : side_of(static_cast<int>(i)); });
    bool divides = true;
    for (int i = 0; i < parts; ++i) {
        surface.pieces[i].side = side_of(whole + i);
        // The curve has to run along the sides of a piece that is below, and against those of one
        // that is above. The sides stay set even if this fails, for callers without mustDivide.
        const wall wrong = surface.pieces[i].side == classification::below ? wall::against : wall::along;
        if (std::find(walls[i].begin(), walls[i].end(), wrong) != walls[i].end()) divides = false;
    }
    return divides;
}

}  // namespace ml::vtk::poly
