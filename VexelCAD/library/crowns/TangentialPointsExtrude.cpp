/*
 * Moves a border curve outwards or inwards along the surface and can build the band between the
 * old place and the new one. The first function computes the moved points from tangent and normal
 * at the border, then smooths them. The second calls it, triangulates between both curves and
 * gives back either the band by itself or the mesh joined with it, sharing the border points.
 */
#include <vtkIdList.h>

#include "VexelCAD/library/crowns/xMeshExtrude.h"
#include "VexelCAD/library/deform/SmoothPoints.h"
#include "VexelCAD/library/holes/TaubinSmoothing.h"
#include "VexelCAD/library/holes/TriangulateCurves.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/PointOnMesh.h"
#include "VexelCAD/library/mesh/Points.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/ml/parallel.h"

using ml::vec3f;

void xMeshExtrude::TangentialPointsExtrude(xPolyData* mesh, vtkPoints* curve, vtkPoints* out, float offset,
                                           const float* direction, bool force, bool flip, int halfWidth, int iterations,
                                           bool smooth) {
    if (!mesh || !mesh->HasPointsPolys() || !curve || !out || curve == out || curve->GetNumberOfPoints() < 3) return;
    vtkNew<vtkIdList> ids;
    xMeshLibrary::PointOnMeshIds(mesh, curve, ids.Get());
    std::vector<float> tangents, normals;
    xMeshLibrary::TangentsAndNormalsAtMeshBoundary(mesh, curve, ids, tangents, normals, smooth);
    out->SetNumberOfPoints(curve->GetNumberOfPoints());
    const std::span<const vec3f> from = ml::vtk::range::points(curve);
    const std::span<vec3f> to = ml::vtk::range::points(out);
    const float side = flip ? -1.f : 1.f;
    ml::alg::parallel_for(
        static_cast<long>(from.size()),
        [&](long j) {
            const vec3f tangent(&tangents[3 * j]), normal(&normals[3 * j]);
            // Square to both, so it lies in the surface and leads across the border: normal (0, 0,
            // 1) and tangent (1, 0, 0) give (0, 1, 0).
            vec3f away = normalized(cross(normal, tangent));
            if (direction) {
                const vec3f wanted(direction);
                // Takes out the share that runs along the border: a wanted (1, 0, 1) on tangent
                // (1, 0, 0) leaves (0, 0, 1).
                const vec3f across = normalized(wanted - tangent * dot(wanted, tangent)) * side;
                const float cosine = dot(across, away);
                // Unless forced, this steps in just where the two point apart: a cosine of -0.3
                // replaces the direction, 0.3 keeps it.
                if (force || (cosine < 0 && cosine > -1)) away = normalized(cross(across, tangent)) * side;
            }
            to[j] = from[j] + away * offset;
        },
        256);
    out->Modified();
    // Going inwards the points have to stay on the surface, so the smoothing gets the mesh as
    // well; outwards there is no surface to hold them.
    if (offset < 0)
        xMeshLibrary::SmoothPoints(*mesh->polygon_tree(), mesh, nullptr, out, halfWidth, iterations, false);
    else
        xMeshLibrary::SmoothPoints(out, halfWidth, iterations, false);
}

void xMeshExtrude::TangentialPointsExtrude(xPolyData* mesh, vtkPoints* curve, xPolyData* result, float offset,
                                           bool merge, const float* direction, bool force, bool flip, int halfWidth,
                                           int iterations, bool smooth) {
    if (!mesh || !mesh->HasPointsPolys() || !curve || curve->GetNumberOfPoints() < 3) return;
    vtkNew<vtkPoints> moved;
    TangentialPointsExtrude(mesh, curve, moved, offset, direction, force, flip, halfWidth, iterations, smooth);
    const xPolyDataPtr band = MakePolyData();
    xMeshLibrary::TriangulateContours(curve, moved, band.get(), true, nullptr);
    // Makes the band's triangles run the same way round as those of the mesh it continues.
    band->ReversePolys();
    // Without merging, or with no band to merge, the result holds the band alone and not the mesh.
    if (!merge || !band->HasPointsPolys()) {
        xMeshLibrary::CopyMesh(band.get(), result, false, false);
        return;
    }
    std::vector<long long> ids;
    xMeshLibrary::PointOnMeshIds(mesh, curve, ids);
    const long long count = curve->GetNumberOfPoints(), first = mesh->GetNumberOfPoints();
    std::vector<ml::triangle_ids> triangles(mesh->Triangles().begin(), mesh->Triangles().end());
    for (ml::triangle_ids t : band->Triangles()) {
        // The band numbers the curve's points first and the moved ones after them. With 40 curve
        // points and 1000 in the mesh, 5 becomes the mesh's own ids[5] and 43 becomes 1003.
        for (long long& id : t) id = id < count ? ids[id] : first + id - count;
        triangles.push_back(t);
    }
    vtkNew<vtkPoints> points;
    points->SetNumberOfPoints(first + count);
    const std::span<vec3f> all = ml::vtk::range::points(points.Get());
    std::ranges::copy(mesh->Points(), all.begin());
    std::ranges::copy(ml::vtk::range::points(moved.Get()), all.begin() + first);
    // All that is needed from the mesh has been copied by now, so emptying the result does no harm
    // even if it is the same object.
    result->InitializeMesh();
    result->SetPoints(points);
    result->SetPolys(ml::vtk::memory::make_polys(triangles));
}
