/*
 * Finds the edges that outline a mesh for a viewer and writes them as segments. It first computes
 * a normal for each triangle, then gathers the edges that end, fold or turn the surface away from
 * the viewer. For each of them a ray starts a little beside its middle and runs towards the
 * viewer; if it hits the mesh, the edge is hidden. The edges that are left get their points
 * numbered anew for the output.
 */
#include "VexelCAD/document/objects/silhouette.h"

#include <cmath>

#include "VexelCAD/document/drawing/cut_edges.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

void xMeshLibrary::Silhouette(xPolyData* mesh, const ml::vec3f& towardsViewer, double featureAngle, xPolyData* output) {
    if (!mesh->HasPointsPolys()) return output->InitializeMesh();
    const auto points = mesh->Points();
    const auto triangles = mesh->Triangles();
    const auto across = mesh->polygon_half_edges();
    std::vector<ml::vec3f> normals(triangles.size());
    ml::alg::parallel_for(static_cast<long>(triangles.size()), [&](long t) {
        const auto& [a, b, c] = triangles[t];
        normals[t] = ml::normalized(ml::cross(points[b] - points[a], points[c] - points[a]));
    });
    // The dot product of two unit normals falls as the fold grows: for 60 degrees the limit is
    // 0.5, and anything below it is folded more sharply.
    const float folded = static_cast<float>(std::cos(featureAngle * M_PI / 180));
    ml::csg::cut_edges edges;
    // For each point of the mesh its number in the output, or -1 until an edge first uses it.
    // Points without a visible edge never get there.
    std::vector<int> ids(points.size(), -1);
    const auto id = [&](long long point) {
        if (ids[point] < 0) {
            ids[point] = static_cast<int>(edges.points.size());
            edges.points.push_back(points[point]);
        }
        return ids[point];
    };
    /// So far off the surface that its own unevenness doesn't hide an edge.
    constexpr float Off = 0.4f;
    struct Edge {
        long long from, to;
        ml::vec3f beside;
        bool hidden = false;
    };
    std::vector<Edge> shaping;
    for (int t = 0; t < static_cast<int>(triangles.size()); ++t)
        for (int side = 0; side < 3; ++side) {
            const int other = (*across)[t][side];
            // An inner edge is met from both of its triangles and is taken only at the one with
            // the higher number. Border edges have a negative neighbour and pass at their only
            // triangle.
            if (other > t) continue;  // its turn comes
            const bool shapes =
                other < 0 || ml::dot(normals[t], normals[other]) < folded ||
                (ml::dot(normals[t], towardsViewer) > 0) != (ml::dot(normals[other], towardsViewer) > 0);
            if (!shapes) continue;
            const long long a = triangles[t][side], b = triangles[t][(side + 1) % 3];
            shaping.push_back({a, b, (points[a] + points[b]) * 0.5f});
            ml::vec3f away;
            if (other < 0) {  // beyond the border
                const ml::vec3f way = points[b] - points[a], in = points[triangles[t][(side + 2) % 3]] - points[a];
                // Takes from the edge's direction what the third corner shares with it, which
                // leaves the way out of the triangle. For a = (0, 0, 0), b = (2, 0, 0) and a third
                // corner (1, 1, 0) that is (1, 0, 0) - (1, 1, 0) = (0, -1, 0).
                away = way * (ml::dot(in, way) / std::max(ml::length2(way), 1e-12f)) - in;
            } else {  // to the side that is looked at
                const float back = std::max(ml::dot(normals[t], towardsViewer), ml::dot(normals[other], towardsViewer));
                // If both triangles face away, the ray starts behind them, on the viewer's side.
                // In a closed body that is inside, so the ray meets the near wall and the edge
                // counts as hidden.
                away = (normals[t] + normals[other]) * (back < 0 ? -1.f : 1.f);
            }
            // Normals that cancel out give no direction; the ray then starts at the middle of the
            // edge.
            if (const float length = ml::length(away); length > 0) shaping.back().beside += away * (Off / length);
        }
    const auto tree = mesh->polygon_tree();
    ml::alg::parallel_for(
        static_cast<long>(shaping.size()),
        [&](long i) {
            // Each call writes only its own entry, so the threads need no lock.
            shaping[i].hidden = bool(tree->first_hit({ml::vec3d(shaping[i].beside), ml::vec3d(towardsViewer)}));
        },
        256);
    // Runs on one thread, because id() appends to the shared list of points.
    for (const Edge& edge : shaping)
        if (!edge.hidden) edges.edges.push_back({id(edge.from), id(edge.to)});
    ExtractEdges(edges, output);
}
