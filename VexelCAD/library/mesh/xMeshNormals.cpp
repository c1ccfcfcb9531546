/*
 * Computes triangle normals from the corners and point normals from the triangle normals around
 * each point, so the triangles have to come first. On request the mesh is then split along sharp
 * edges, which needs both kinds.
 */
#include <vtkFloatArray.h>

#include "VexelCAD/library/math/Vectors.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/splitter.h"
#include "VexelCAD/library/ml/parallel.h"

void xPolyData::ComputePolyNormals() {
    vtkFloatArray* const array = AllocatePolyNormals();
    if (!array) return;
    auto* const normals = reinterpret_cast<ml::vec3f*>(array->GetPointer(0));
    const auto points = Points();
    const auto triangles = Triangles();
    ml::alg::parallel_for(static_cast<long>(triangles.size()), [&](long i) {
        const auto [a, b, c] = triangles[i];
        // The order of the corners decides the side: (0,0,0), (1,0,0), (0,1,0) gives (0,0,1), and
        // the reverse order gives (0,0,-1).
        normals[i] = normalized(cross(points[b] - points[a], points[c] - points[a]));
    });
    array->Modified();
}

void xPolyData::ComputePointNormals(const ml::topology::point_poly_connectivity& around, bool weighted) {
    const auto* const faces = reinterpret_cast<const ml::vec3f*>(GetPolyNormalsPointer());
    if (!HasPointsPolys() || !faces) return;
    vtkFloatArray* const array = AllocatePointNormals();
    auto* const normals = reinterpret_cast<ml::vec3f*>(array->GetPointer(0));
    const auto points = Points();
    const auto triangles = Triangles();
    ml::alg::parallel_for(static_cast<long>(points.size()), [&](long i) {
        ml::vec3f sum;
        for (const int t : around[static_cast<int>(i)]) {
            if (!weighted) {
                sum += faces[t];
                continue;
            }
            const auto& ids = triangles[t];
            const int corner = ids[0] == i ? 0 : ids[1] == i ? 1 : 2;
            const ml::vec3f u = points[ids[(corner + 1) % 3]] - points[i],
                            v = points[ids[(corner + 2) % 3]] - points[i];
            const float twiceArea = length(cross(u, v));
            // Weighs by area times the angle at this corner. The cross product's length and the
            // dot product share the factor |u||v|, so atan2 needs no division. For u = (1,0,0) and
            // v = (0,1,0) the weight is 0.5 * 1 * 1.571 = 0.785.
            sum += faces[t] * (0.5f * twiceArea * std::atan2(twiceArea, dot(u, v)));
        }
        normals[i] = normalized(sum);
    });
    array->Modified();
}

void xPolyData::ComputeNormals(bool split) {
    if (HasPointsPolys()) ComputeNormals(*point_poly_connectivity(), split);
}

void xPolyData::ComputeNormals(const ml::topology::point_poly_connectivity& around, bool split) {
    // A split can start from normals that are already there; without one they are always computed
    // afresh.
    if (!split || !HasNormals()) {
        ComputePolyNormals();
        ComputePointNormals(around, true);
    }
    constexpr float SharpDegrees = 40;
    if (split)
        if (const xPolyDataPtr sharp = xml::ComputeSplitMesh(this, SharpDegrees))
            xMeshLibrary::CopyMesh(sharp.get(), this, false, true);
}
