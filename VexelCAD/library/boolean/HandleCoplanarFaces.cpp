/*
 * Pushes those points of one mesh that lie near another along smoothed normals. The normals are
 * computed on a helper mesh before any point moves, so the order in which threads move points
 * doesn't matter.
 */
#include "VexelCAD/library/boolean/HandleCoplanarFaces.h"

#include "VexelCAD/library/deform/SmoothMesh.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xMeshLibrary {

void HandleCoplanarFaces(xPolyData* reference, xPolyData* mesh,
                         const std::unique_ptr<std::optional<std::array<float, 3>>[]>& before, float distance) {
    if (!reference || !reference->HasPointsPolys() || !mesh || !mesh->HasPointsPolys()) return;
    const xPolyDataPtr smoothed = MakePolyData();  // the mesh keeps its own normals
    smoothed->SetPoints(mesh->GetPoints());
    smoothed->SetPolys(mesh->GetPolys());
    SmoothWeightedNormals(smoothed.get(), 10);
    const auto* const normals = reinterpret_cast<const ml::vec3f*>(smoothed->GetPointNormalsPointer());
    const auto tree = reference->polygon_tree();
    const auto points = mesh->Points();
    ml::alg::parallel_for(
        static_cast<long>(points.size()),
        [&](long i) {
            // The limit is a squared distance, so the sign drops out here but not below: with
            // -0.1, points within 0.1 move against their normals.
            if (!tree->closest(points[i], distance * distance)) return;
            if (before) before[i] = {points[i].x, points[i].y, points[i].z};
            points[i] += normals[i] * distance;
        },
        256);
    // The points were changed in place, which VTK doesn't notice by itself.
    mesh->PointsModified();
}

}  // namespace xMeshLibrary
