/*
 * Answers questions about closed and manifold meshes by handing triangles and point connectivity
 * to the topology functions. A caller that already has the connectivity can pass it in, and the
 * mesh is asked for its own only otherwise.
 */
#include "VexelCAD/library/mesh/MeshQueries.h"

namespace xMeshLibrary {
namespace {

template <class Ask>
bool AskTriangles(xPolyData* mesh, const ml::topology::point_poly_connectivity* around, Ask&& ask) {
    if (!mesh->HasPointsPolys()) return false;
    const auto own = around ? nullptr : mesh->point_poly_connectivity();
    return ask(mesh->Triangles(), around ? *around : *own);
}

}  // namespace

bool IsMeshClosed(xPolyData* mesh, const ml::topology::point_poly_connectivity* around) {
    return AskTriangles(mesh, around, ml::topology::is_closed);
}

bool IsMeshManifold(xPolyData* mesh, const ml::topology::point_poly_connectivity* around) {
    return AskTriangles(mesh, around, ml::topology::is_manifold);
}

bool HasBoundaryEdges(xPolyData* mesh, const ml::topology::point_poly_connectivity* around) {
    // Also true for a mesh without points or triangles, since that doesn't count as closed.
    return !IsMeshClosed(mesh, around);
}

std::vector<int> GetNonManifoldTriangles(xPolyData* mesh) {
    if (!mesh->HasPointsPolys()) return {};
    return ml::topology::non_manifold_triangles(mesh->Triangles(), *mesh->point_poly_connectivity());
}

bool IsCurveClosed(xPolyData* mesh) {
    if (!mesh || mesh->Lines().size() != 1) return false;
    const auto line = mesh->Lines()[0];
    // A line of a single point has equal ends too, but isn't a closed curve.
    return line.size() > 1 && line.front() == line.back();
}

}  // namespace xMeshLibrary
