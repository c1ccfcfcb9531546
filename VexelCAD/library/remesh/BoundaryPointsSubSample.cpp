/*
 * Refines the mesh edges that follow a closed loop. Each loop point is matched to a mesh point id,
 * and where two successive loop points lie at least two spacings apart, a triangle that holds both
 * ids is cut into a fan with new points on that edge. The work is done on copies, because the
 * lookup of triangles around a point needs the mesh as it was. At the end the largest connected
 * piece is written back and cleaned.
 */
#include <vtkPoints.h>

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/mesh/PointOnMesh.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/graph.h"
#include "VexelCAD/library/remesh/CollapseBoundaryEdges.h"
#include "VexelCAD/library/remesh/poly_edit.h"

namespace xMeshLibrary {
namespace {

using ml::triangle_ids, ml::vec3f;

/// Puts `added` even points on the edge that runs from a to b in the triangle, and turns it into a fan.
void DivideEdge(std::vector<vec3f>& points, std::vector<triangle_ids>& triangles, int triangle, long long a,
                long long b, int added) {
    auto& corners = triangles[triangle];
    const int at = static_cast<int>(std::find(corners.begin(), corners.end(), a) - corners.begin());
    const bool forward = corners[(at + 1) % 3] == b;
    const long long apex = corners[(at + (forward ? 2 : 1)) % 3];
    // Copied by value, as push_back below can move the points.
    const vec3f from = points[a], way = points[b] - from;
    long long last = a;
    const auto next = [&](long long id) {
        // Both forms keep the way the triangle turns. {5, 7, 9} divided from 5 to 7 with new
        // points 10 and 11 becomes {5, 10, 9}, {10, 11, 9}, {11, 7, 9}; from 7 to 5 the first two
        // ids of each piece are swapped.
        const triangle_ids piece = forward ? triangle_ids{last, id, apex} : triangle_ids{id, last, apex};
        if (last == a)
            triangles[triangle] = piece;
        else
            triangles.push_back(piece);
        last = id;
    };
    for (int i = 1; i <= added; ++i) {
        points.push_back(from + way * (static_cast<float>(i) / static_cast<float>(added + 1)));
        next(static_cast<long long>(points.size()) - 1);
    }
    next(b);
}

void KeepLargestPiece(int points, std::vector<triangle_ids>& triangles) {
    std::vector<int> piece(points);
    ml::graph::detail::disjoint_sets sets(points);
    for (const auto& [a, b, c] : triangles) {
        sets.unite(static_cast<int>(a), static_cast<int>(b));
        sets.unite(static_cast<int>(b), static_cast<int>(c));
    }
    std::vector<int> sizes(ml::graph::detail::number_components(sets, piece.data()));
    // Size is counted in triangles. One corner is enough, since all three are in the same set; of
    // equal pieces the first stays.
    for (const auto& t : triangles) ++sizes[piece[t[0]]];
    const auto largest = std::max_element(sizes.begin(), sizes.end()) - sizes.begin();
    std::erase_if(triangles, [&](const triangle_ids& t) { return piece[t[0]] != largest; });
}

}  // namespace

void BoundaryPointsSubSample(vtkPoints* loop, xPolyData* mesh, float spacing) {
    if (!loop || !mesh || loop->GetNumberOfPoints() == 0 || !mesh->HasPointsPolys()) return;
    std::vector<long long> row;
    PointOnMeshIds(mesh, loop, row);
    const auto places = ml::vtk::range::points(loop);
    std::vector<vec3f> points(mesh->Points().begin(), mesh->Points().end());
    std::vector<triangle_ids> triangles(mesh->Triangles().begin(), mesh->Triangles().end());
    const std::size_t before = points.size();
    const auto uses = [&](int t, long long id) {
        return std::find(triangles[t].begin(), triangles[t].end(), id) != triangles[t].end();
    };
    const auto around = mesh->point_poly_connectivity();
    // The first triangle of a fan takes the place of the old one, so it may hold another edge of the loop no more.
    const auto find = [&](long long a, long long b) {
        for (const int t : (*around)[static_cast<int>(a)])
            if (uses(t, a) && uses(t, b)) return t;
        // Pieces appended by DivideEdge: after the cut of {5, 7, 9} above, side 7-9 belongs to
        // {11, 7, 9}, which the old connectivity doesn't list.
        for (int t = static_cast<int>(mesh->GetNumberOfPolys()); t < static_cast<int>(triangles.size()); ++t)
            if (uses(t, a) && uses(t, b)) return t;
        return -1;
    };
    for (std::size_t i = 0; i < row.size(); ++i) {
        const std::size_t last = (i + row.size() - 1) % row.size();
        const double pieces = std::floor(distance(places[last], places[i]) / spacing);
        // A distance of 1.7 at spacing 0.5 gives 3 pieces, so 2 new points. Written as a negation
        // so that NaN is skipped too; a spacing of zero gives infinity and fails the upper bound,
        // which also keeps the cast to int in range.
        if (!(pieces >= 2 && pieces < 1e6) || row[last] == row[i]) continue;
        if (const int t = find(row[last], row[i]); t >= 0)
            DivideEdge(points, triangles, t, row[last], row[i], static_cast<int>(pieces) - 1);
    }
    if (points.size() == before) return;
    KeepLargestPiece(static_cast<int>(points.size()), triangles);
    ml::csg::write(points, triangles, mesh);
    CleanPolysWithoutTolerance(mesh, mesh, false);
}

void BoundaryPointsSubSample(vtkPoints* loop, xPolyData* mesh, long long count) {
    if (!loop || loop->GetNumberOfPoints() < 3) return;
    const auto places = ml::vtk::range::points(loop);
    float length = 0;
    for (std::size_t i = 1; i < places.size(); ++i) length += distance(places[i - 1], places[i]);
    // A length of 10 and a count of 20 give a spacing of 0.5.
    BoundaryPointsSubSample(loop, mesh, length / static_cast<float>(count));
}

}  // namespace xMeshLibrary
