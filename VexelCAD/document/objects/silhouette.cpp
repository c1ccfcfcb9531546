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
    const float folded = static_cast<float>(std::cos(featureAngle * M_PI / 180));
    ml::csg::cut_edges edges;
    std::vector<int> ids(points.size(), -1);
    const auto id = [&](long long point) {
        if (ids[point] < 0) {
            ids[point] = static_cast<int>(edges.points.size());
            edges.points.push_back(points[point]);
        }
        return ids[point];
    };
    struct Edge {
        long long from, to;
        ml::vec3f outwards;
        bool hidden = false;
    };
    std::vector<Edge> shaping;
    for (int t = 0; t < static_cast<int>(triangles.size()); ++t)
        for (int side = 0; side < 3; ++side) {
            const int other = (*across)[t][side];
            if (other > t) continue;  // its turn comes
            const bool shapes =
                other < 0 || ml::dot(normals[t], normals[other]) < folded ||
                (ml::dot(normals[t], towardsViewer) > 0) != (ml::dot(normals[other], towardsViewer) > 0);
            if (shapes)
                shaping.push_back({triangles[t][side], triangles[t][(side + 1) % 3],
                                   other < 0 ? normals[t] : normals[t] + normals[other]});
        }
    const auto tree = mesh->polygon_tree();
    ml::alg::parallel_for(
        static_cast<long>(shaping.size()),
        [&](long i) {
            Edge& edge = shaping[i];
            // So far off the surface that its own unevenness doesn't hide it.
            constexpr float Off = 0.1f;
            const float length = ml::length(edge.outwards),
                        side = ml::dot(edge.outwards, towardsViewer) < 0 ? -Off : Off;
            const ml::vec3f away = length > 0 ? edge.outwards * (side / length) : ml::vec3f();
            const ml::vec3f middle = (points[edge.from] + points[edge.to]) * 0.5f + away;
            edge.hidden = bool(tree->first_hit({ml::vec3d(middle), ml::vec3d(towardsViewer)}, Off));
        },
        256);
    for (const Edge& edge : shaping)
        if (!edge.hidden) edges.edges.push_back({id(edge.from), id(edge.to)});
    ExtractEdges(edges, output);
}
