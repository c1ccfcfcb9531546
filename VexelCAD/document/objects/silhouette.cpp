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
    for (int t = 0; t < static_cast<int>(triangles.size()); ++t)
        for (int side = 0; side < 3; ++side) {
            const int other = (*across)[t][side];
            if (other > t) continue;  // its turn comes
            const bool shapes =
                other < 0 || ml::dot(normals[t], normals[other]) < folded ||
                (ml::dot(normals[t], towardsViewer) > 0) != (ml::dot(normals[other], towardsViewer) > 0);
            if (shapes) edges.edges.push_back({id(triangles[t][side]), id(triangles[t][(side + 1) % 3])});
        }
    ExtractEdges(edges, output);
}
