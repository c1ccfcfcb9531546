/*
 * Cuts a triangle mesh with a plane and writes the cut as curves. Each point gets a signed value
 * for its side of the plane, and each crossed triangle yields a step from one of its edges to
 * another. The crossed edges, sorted and without duplicates, number the points of the cut, so
 * steps of neighbouring triangles meet in the same point and can be chained.
 */
#include "VexelCAD/library/curves/meshes/ExtractContour.h"

#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/ml/graph.h"
#include "VexelCAD/library/ml/ranges.h"
#include "VexelCAD/library/ml/sort.h"

namespace xMeshLibrary {
namespace {

using ml::vec3f;
using edge = std::pair<int, int>;

/// Where the plane enters a triangle and where it leaves it, each by the mesh edge that it crosses.
struct Piece {
    // The smaller point number comes first, so both triangles at an edge name it alike.
    edge from, to;
};

}  // namespace

void ExtractContour(xPolyData* mesh, xPolyData* output, const std::variant<const double*, const float*>& origin,
                    const std::variant<const double*, const float*>& normal) {
    if (!mesh || !mesh->HasPointsPolys()) return;
    const auto read = [](const auto* p) { return vec3f(p); };
    const vec3f n = std::visit(read, normal);
    // The normal needs no unit length: a factor in it cancels out where the crossing points are
    // computed.
    const float level = dot(n, std::visit(read, origin));
    const auto points = mesh->Points();
    const auto triangles = mesh->Triangles();
    std::vector<float> sides(points.size());
    ml::alg::parallel_for(static_cast<long>(sides.size()), [&](long i) {
        // No point lies in the plane, so that each triangle is crossed in two edges or not at all.
        constexpr float Beside = 3.4526698e-4f;
        const float side = dot(n, points[i]) - level;
        sides[i] = side == 0 ? Beside : side;
    });
    const auto pieces =
        ml::alg::parallel_collect<Piece>(static_cast<long>(triangles.size()), [&](long i, std::vector<Piece>& found) {
            Piece piece;
            int crossed = 0;
            for (int k = 0; k < 3; ++k) {
                const int a = static_cast<int>(triangles[i][k]), b = static_cast<int>(triangles[i][(k + 1) % 3]);
                // Going round a triangle, the side changes once from above to below (`from`) and
                // once back (`to`). Neighbours with the same winding pass their shared edge in
                // opposite directions, so one's `to` is the other's `from`.
                if ((sides[a] > 0) == (sides[b] > 0)) continue;
                (sides[a] > 0 ? piece.from : piece.to) = std::minmax(a, b);
                ++crossed;
            }
            if (crossed == 2) found.push_back(piece);
        });

    std::vector<edge> crossed;
    for (const Piece& piece : pieces) crossed.insert(crossed.end(), {piece.from, piece.to});
    ml::alg::parallel_sort(crossed.begin(), crossed.end());
    crossed.erase(std::unique(crossed.begin(), crossed.end()), crossed.end());
    std::vector<vec3f> places;
    // Side values of 1 and -3 put the point at 1 / 4 of the way from a to b. The signs differ, so
    // the divisor is never 0.
    for (const auto& [a, b] : crossed)
        places.push_back(points[a] + (points[b] - points[a]) * (sides[a] / (sides[a] - sides[b])));
    const auto place = [&](const edge& e) {
        // The list has to be sorted, and it contains each edge asked for, so the search ends
        // exactly on it.
        return static_cast<int>(std::lower_bound(crossed.begin(), crossed.end(), e) - crossed.begin());
    };
    std::vector<edge> steps;
    for (const Piece& piece : pieces) steps.emplace_back(place(piece.from), place(piece.to));

    // The input is no longer read from here on. A plane that misses the mesh leaves an empty
    // output, while an input without triangles leaves the output as it was.
    output->InitializeMesh();
    if (steps.empty()) return;
    const ml::graph::vertex_edge_connectivity from(static_cast<int>(places.size()), steps);
    MergeCurves(places, ml::graph::connect_contiguous_simple_paths(steps, from), output);
    CleanMesh(output, output, true, false);
}

}  // namespace xMeshLibrary
