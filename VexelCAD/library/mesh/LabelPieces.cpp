/*
 * Splits a triangle mesh into connected pieces in two passes. The first spreads across the edges
 * that link one triangle to one neighbour. The second looks at edges where more than two triangles
 * meet and unites the pieces that are still open there. It works on the numbers of the first pass,
 * so the labels are final only after the last loop.
 */
#include "VexelCAD/library/mesh/LabelPieces.h"

#include <algorithm>
#include <tuple>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/graph.h"

namespace {

/// A triangle's side where more than two meet.
struct side {
    long long low, high;
    int piece;
    bool up;
};

std::vector<side> FindSharedSides(xPolyData* mesh, const std::vector<int>& pieces) {
    std::vector<side> sides;
    const auto triangles = mesh->Triangles();
    const auto across = mesh->polygon_half_edges();
    for (std::size_t i = 0; i < triangles.size(); ++i)
        for (int k = 0; k < 3; ++k) {
            if ((*across)[i][k] != ml::topology::NonManifold) continue;
            const auto a = triangles[i][k], b = triangles[i][(k + 1) % 3];
            // The flag keeps the direction in which the triangle runs along the edge: side 7, 4
            // becomes low 4, high 7, up false.
            sides.push_back({std::min(a, b), std::max(a, b), pieces[i], a < b});
        }
    // Puts equal edges side by side, and within an edge the sides of one piece, as the runs in
    // LabelPieces need.
    std::ranges::sort(sides, {}, [](const side& s) { return std::tie(s.low, s.high, s.piece); });
    return sides;
}

}  // namespace

int xMeshLibrary::LabelPieces(xPolyData* mesh, std::vector<int>& labels) {
    const auto across = mesh->polygon_half_edges();
    labels.resize(across->size());
    const int count = ml::graph::find_connected_components(labels, [&](int id, auto&& push) {
        for (const int other : (*across)[id])
            if (other >= 0) push(other);
    });
    const std::vector<side> sides = FindSharedSides(mesh, labels);
    if (sides.empty()) return count;
    ml::graph::detail::disjoint_sets sets(count);
    for (std::size_t i = 0, end; i < sides.size(); i = end) {
        int open = -1;  // a piece that ends at this edge
        for (end = i; end < sides.size() && sides[end].low == sides[i].low && sides[end].high == sides[i].high;) {
            const int piece = sides[end].piece;
            int balance = 0;
            for (; end < sides.size() && sides[end].low == sides[i].low && sides[end].high == sides[i].high &&
                   sides[end].piece == piece;
                 ++end)
                balance += sides[end].up ? 1 : -1;
            // As many sides run one way as the other, so the piece closes by itself here.
            if (balance == 0) continue;
            if (open >= 0) sets.unite(open, piece);
            // Each open piece joins the one before it, which chains all of them into one set.
            open = piece;
        }
    }
    std::vector<int> whole(count);
    const int pieces = ml::graph::detail::number_components(sets, whole.data());
    for (int& label : labels) label = whole[label];
    return pieces;
}
