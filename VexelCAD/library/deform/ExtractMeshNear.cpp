/*
 * Marks points of a mesh and cuts out the triangles whose three corners all have a mark. The marks
 * come either from a front that runs along the surface up to a limit, or from the mesh points
 * nearest to a patch, widened by rings of neighbours. The second way also rebuilds the mesh from
 * the triangles left over, so the cut-out must be taken before the mesh is overwritten.
 */
#include "VexelCAD/library/deform/ExtractMeshNear.h"

#include <vtkPoints.h>

#include "VexelCAD/library/deform/surface_front.h"
#include "VexelCAD/library/mesh/PointOnMesh.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/mesh/xPolyData.h"

namespace xMeshLibrary {

namespace {

/// The output gets the points with a mark and the triangles between them; returns the marks of those triangles.
std::vector<unsigned char> Extract(xPolyData* mesh, const std::vector<unsigned char>& marks, xPolyData* output) {
    std::vector<unsigned char> whole;
    for (const auto& [a, b, c] : mesh->Triangles()) whole.push_back(marks[a] && marks[b] && marks[c]);
    // Points are picked by their own marks, so a marked point stays even if none of its triangles
    // does.
    ml::vtk::poly::subset_polys(mesh, output, ml::alg_r::mapping_from_mask(whole), ml::alg_r::mapping_from_mask(marks),
                                false);
    return whole;
}

}  // namespace

void ExtractMeshInGeodesicDistance(xPolyData* mesh, xPolyData* output, const std::vector<int>& seeds,
                                   std::vector<int>& ids, float limit) {
    if (!mesh || !mesh->HasPointsPolys()) return;
    ml::geod::surface_front front(mesh->Points(), mesh->Triangles(), *mesh->point_poly_connectivity());
    front.run(std::vector<long long>(seeds.begin(), seeds.end()), limit);
    std::vector<unsigned char> near(mesh->Points().size());
    // Points the front didn't reach keep 0, and one at exactly the limit gets 0 too.
    for (const int id : front.reached()) near[id] = front.distance(id) < limit;
    ids.clear();
    for (int i = 0; i < static_cast<int>(near.size()); ++i)
        if (near[i]) ids.push_back(i);
    Extract(mesh, near, output);
}

void ExtractMeshInGeodesicDistance(xPolyData* mesh, xPolyData* output, const std::vector<int>& seeds, float limit) {
    std::vector<int> ids;
    ExtractMeshInGeodesicDistance(mesh, output, seeds, ids, limit);
}

void ExtractMeshPatchVicinity(xPolyData* mesh, xPolyData* patch, int rings) {
    if (!mesh || !mesh->HasPointsPolys() || !patch) return;
    std::vector<unsigned char> near(mesh->Points().size());
    std::vector<long long> front;
    if (patch->HasPoints()) PointOnMeshIds(mesh, patch->GetPoints(), front);
    const auto direct = mesh->point_point_connectivity();
    for (const long long id : front) near[id] = 1;
    for (int ring = 0; ring < std::min(rings, 2); ++ring) {
        std::vector<long long> next;
        // A point is marked on first sight, so none enters `next` twice.
        for (const long long id : front)
            for (const int other : (*direct)[static_cast<int>(id)])
                if (!std::exchange(near[other], 1)) next.push_back(other);
        front.swap(next);
    }
    const xPolyDataPtr vicinity = MakePolyData();
    std::vector<unsigned char> rest = Extract(mesh, near, vicinity.get()), used(near.size());
    const auto triangles = mesh->Triangles();
    // `rest` arrives as the marks of the cut-out and is turned round. Points on the seam belong to
    // triangles of both parts, so they stay in the mesh as well.
    for (std::size_t t = 0; t < rest.size(); ++t) {
        rest[t] = !rest[t];
        if (rest[t])
            for (const long long id : triangles[t]) used[id] = 1;
    }
    ml::vtk::poly::subset_polys(mesh, mesh, ml::alg_r::mapping_from_mask(rest), ml::alg_r::mapping_from_mask(used),
                                false);
    patch->ShallowCopy(vicinity.get());
}

}  // namespace xMeshLibrary
