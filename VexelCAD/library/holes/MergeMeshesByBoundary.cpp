/*
 * Sews a second mesh onto a first along a shared curve. MergeMeshesByBoundary gives each point of
 * the second mesh an index in the joined list: that of a close point of the first mesh if it lies
 * on the curve and has one, otherwise a new one. The second mesh's triangles are then copied
 * through this table. same_direction compares the windings beforehand, because turning the second
 * mesh over has to come before its triangles are read.
 */
#include "VexelCAD/library/holes/MergeMeshesByBoundary.h"

#include <vtkPoints.h>

#include <vector>

#include "VexelCAD/library/holes/CheckPointsOrientation.h"
#include "VexelCAD/library/holes/write_mesh.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/PointOnMesh.h"
#include "VexelCAD/library/mesh/xPolyData.h"

namespace xMeshLibrary {
namespace {

/// Whether both meshes run the curve in the same direction, which neighbours don't.
bool same_direction(xPolyData* first, xPolyData* second, vtkPoints* boundary) {
    // Only the curve's first four points are looked up on each mesh, so the caller has to make
    // sure that there are that many.
    vtkNew<vtkPoints> start;
    for (int i = 0; i < 4; ++i) start->InsertNextPoint(boundary->GetPoint(i));
    const auto runs_along = [&](xPolyData* mesh) {
        std::vector<long long> ids;
        PointOnMeshIds(mesh, start, ids);
        return CheckPointsOrientation(ids, mesh->Triangles(), *mesh->point_poly_connectivity());
    };
    return runs_along(first) == runs_along(second);
}

}  // namespace

void MergeMeshesByBoundary(xPolyData* first, xPolyData* second, vtkPoints* boundary, xPolyData* output,
                           bool checkOrientation) {
    if (!output) return;
    const bool hasFirst = first && first->HasPoints(), hasSecond = second && second->HasPoints();
    // A lone mesh with points is copied as it is, without a check of its direction.
    if (!hasFirst || !hasSecond) {
        xPolyData* const only = hasFirst ? first : second;
        if ((hasFirst || hasSecond) && only != output) CopyMesh(only, output, false, false);
        return;
    }
    const bool hasBoundary = boundary && boundary->GetNumberOfPoints() > 0;
    // This turns over the caller's second mesh itself, not a copy.
    if (checkOrientation && hasBoundary && boundary->GetNumberOfPoints() >= 4 &&
        same_direction(first, second, boundary))
        second->ReversePolys();

    const auto firstPoints = first->Points(), secondPoints = second->Points();
    std::vector<int> ids(secondPoints.size(), -1);
    if (hasBoundary) {
        constexpr float Near = 0.01f;
        std::vector<long long> seam;
        PointOnMeshIds(second, boundary, seam);
        const auto tree = first->point_tree();
        // The tree gets the squared reach. An id that the curve yields twice keeps its first
        // partner, and a point without a partner is added as a new one below.
        for (const long long id : seam)
            if (id >= 0 && ids[id] < 0)
                if (const auto partner = tree->closest(secondPoints[id], Near * Near)) ids[id] = partner.id;
    }
    std::vector<ml::vec3f> points(firstPoints.begin(), firstPoints.end());
    // With 100 points in the first mesh and 3 in the second, of which point 1 met point 40, the
    // table becomes 100, 40, 101.
    for (std::size_t i = 0; i < ids.size(); ++i)
        if (ids[i] < 0) {
            ids[i] = static_cast<int>(points.size());
            points.push_back(secondPoints[i]);
        }
    const auto firstPolys = first->Triangles();
    std::vector<ml::triangle_ids> triangles(firstPolys.begin(), firstPolys.end());
    for (const auto& t : second->Triangles()) triangles.push_back({ids[t[0]], ids[t[1]], ids[t[2]]});

    ml::holes::write_mesh(points, triangles, output);
}

}  // namespace xMeshLibrary
