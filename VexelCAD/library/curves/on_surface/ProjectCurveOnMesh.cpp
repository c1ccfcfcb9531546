/*
 * Shoots one ray per curve point at the mesh, keeps the hits, and smooths them together with a
 * copy of the mesh. Each further pass pulls the points halfway back to their sources along the
 * surface and smooths again. The search tree belongs to the given mesh, the normals to the
 * smoothed copy, so both must number their polygons alike.
 */
#include "VexelCAD/library/curves/on_surface/ProjectCurveOnMesh.h"

#include "VexelCAD/library/curves/points/write.h"
#include "VexelCAD/library/deform/SmoothMesh.h"
#include "VexelCAD/library/deform/SmoothPoints.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xMeshLibrary {

using ml::vec3d;
using ml::vec3f;

void ProjectCurveOnMeshViaCenter(vtkPoints* curve, xPolyData* mesh, vtkPoints* projected, int passes,
                                 const double* center, const double* axis) {
    constexpr double Reach = 1000;
    const auto given = ml::vtk::range::points(curve);
    if (given.empty() || !projected || !mesh->HasPointsPolys()) return;
    const vec3d middle(center ? center : mesh->GetCenter());
    const vec3d up = axis ? normalized(vec3d(axis)) : vec3d();
    const auto tree = mesh->polygon_tree();
    std::vector<ml::rtree::ray_hit> hits(given.size());
    ml::alg::parallel_for(
        static_cast<long>(hits.size()),
        [&](long i) {
            // Without an axis `up` is zero, so all rays start at the centre. With one, each starts
            // on the axis at its point's own height.
            const vec3d out = vec3d(given[i]) - middle, along = dot(out, up) * up;
            hits[i] = tree->first_hit({middle + along, normalized(out - along)}, 0, Reach);
        },
        64);
    std::vector<vec3f> sources, places;
    for (std::size_t i = 0; i < hits.size(); ++i) {
        // A miss is dropped from both lists, which keeps sources[i] the partner of projected point
        // i in the passes below.
        if (!hits[i]) continue;
        sources.push_back(given[i]);
        places.emplace_back(hits[i].point);
    }
    if (places.empty()) return;
    ml::write_points(places, projected);

    vtkNew<xPolyData> smoothed;  // its triangle normals say which way the surface runs, on the whole
    CopyMesh(mesh, smoothed, false, false);
    smoothed->ComputeNormals(false);
    const auto smooth = [&] { SmoothPoints(*tree, smoothed, nullptr, projected, 1, 5, false); };
    smooth();
    if (passes < 1) return;
    SmoothMesh(smoothed, false, false, true, 10, 3);
    const auto* const normals = reinterpret_cast<const vec3f*>(smoothed->GetPolyNormalsPointer());
    for (int pass = 0; pass < passes; ++pass) {
        const auto all = ml::vtk::range::points(projected);
        ml::alg::parallel_for(
            static_cast<long>(all.size()),
            [&](long i) {
                const vec3f q = all[i], n = normals[tree->closest(q).id];
                // The middle between q and its source moved into the tangent plane at q. For q =
                // (0,0,10), n = (0,0,1) and source (3,0,4) that is (1.5,0,10).
                all[i] = (q + sources[i] - n * dot(sources[i] - q, n)) * 0.5f;
            },
            64);
        smooth();
    }
}

}  // namespace xMeshLibrary
