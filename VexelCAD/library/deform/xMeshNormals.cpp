/*
 * Computes normals of triangles into a plain float buffer, or those of triangles and points into
 * the mesh itself; without a mesh, or with an empty one, nothing is written.
 */
#include "VexelCAD/library/deform/xMeshNormals.h"

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xMeshNormals {

void ComputeFaceNormals(xPolyData* mesh, float* out) {
    if (!mesh || !mesh->HasPointsPolys()) return;
    const auto points = mesh->Points();
    const auto triangles = mesh->Triangles();
    auto* const normals = reinterpret_cast<ml::vec3f*>(out);
    // Each triangle writes only its own three floats, so the threads need no lock.
    ml::alg::parallel_for(static_cast<long>(triangles.size()), [&](long t) {
        const auto [a, b, c] = triangles[t];
        normals[t] = ml::normalized(ml::cross(points[b] - points[a], points[c] - points[a]));
    });
}

void ComputeMeshNormals(xPolyData* mesh) {
    if (mesh && mesh->HasPointsPolys()) ComputeMeshNormals(mesh, *mesh->point_poly_connectivity(), false);
}

void ComputeMeshNormals(xPolyData* mesh, const ml::topology::point_poly_connectivity& around, bool weighted) {
    if (!mesh || !mesh->HasPointsPolys()) return;
    // Triangles go first, since the normals of the points are made from theirs.
    mesh->ComputePolyNormals();
    mesh->ComputePointNormals(around, weighted);
}

}  // namespace xMeshNormals
