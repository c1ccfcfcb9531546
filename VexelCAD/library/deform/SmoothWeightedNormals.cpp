/*
 * Gives a mesh point normals that are evened out over a number of rounds. The angles at the
 * corners are worked out once from the points, and each round then blends a point's normal with
 * those of its neighbours, reading from one buffer and writing to another. The overload without
 * connectivity fetches it from the mesh and hands on to the one that does the work.
 */
#include <numbers>

#include "VexelCAD/library/deform/SmoothMesh.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xMeshLibrary {

namespace {

/// The two other corners of a triangle at a point, and half its angle there.
struct TWeightedNormalEntry {
    int first, second;
    float weight;
};

ml::buffer<TWeightedNormalEntry> BuildSmoothWeightedNormalWeights(std::span<const ml::vec3f> points,
                                                                  std::span<const ml::triangle_ids> triangles,
                                                                  const ml::topology::point_poly_connectivity& around) {
    ml::buffer<TWeightedNormalEntry> entries(around.ids.size());
    ml::alg::parallel_for(around.size(), [&](long c) {
        for (int k = around.offsets[c]; k < around.offsets[c + 1]; ++k) {
            const ml::triangle_ids& t = triangles[around.ids[k]];
            const int at = t[0] == c ? 0 : t[1] == c ? 1 : 2;
            const int first = static_cast<int>(t[(at + 1) % 3]), second = static_cast<int>(t[(at + 2) % 3]);
            const ml::vec3f u = ml::normalized(points[first] - points[c]),
                            v = ml::normalized(points[second] - points[c]);
            // Entry k belongs to around.ids[k], so the smoothing loop can use the same index for
            // both. The atan2 form needs no clamping, as acos would; a right angle gives 0.5 *
            // 1.571 = 0.785.
            entries[k] = {first, second, 0.5f * std::atan2(ml::length(ml::cross(u, v)), ml::dot(u, v))};
        }
    });
    return entries;
}

}  // namespace

void SmoothWeightedNormals(xPolyData* mesh, int iterations) {
    if (mesh && mesh->HasPointsPolys()) SmoothWeightedNormals(mesh, *mesh->point_poly_connectivity(), iterations);
}

void SmoothWeightedNormals(xPolyData* mesh, const ml::topology::point_poly_connectivity& around, int iterations) {
    if (!mesh || !mesh->HasPointsPolys()) return;
    mesh->ComputeNormals(around, false);
    if (iterations > 0) {
        const auto entries = BuildSmoothWeightedNormalWeights(mesh->Points(), mesh->Triangles(), around);
        auto* normals = reinterpret_cast<ml::vec3f*>(mesh->GetPointNormalsPointer());
        const long count = around.size();
        ml::buffer<ml::vec3f> from(normals, normals + count), to(count);
        // The swap after each round leaves the newest normals in `from`, also after the last one.
        // No point sees a neighbour's new value, so the result doesn't depend on the order of
        // threads.
        for (int i = 0; i < iterations; ++i, from.swap(to))
            ml::alg::parallel_for(
                count,
                [&](long c) {
                    ml::vec3f sum = from[c];
                    for (int k = around.offsets[c]; k < around.offsets[c + 1]; ++k)
                        sum += (from[entries[k].first] + from[entries[k].second]) * entries[k].weight;
                    to[c] = ml::normalized(sum);
                },
                512);
        ml::alg::parallel_copy(from.data(), count, normals);
    }
    mesh->PointNormalsModified();
}

}  // namespace xMeshLibrary
