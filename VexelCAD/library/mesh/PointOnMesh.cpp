/*
 * Finds the nearest reference point for each query, or moves points onto a surface, with search
 * trees and in parallel. The id functions differ only in the tree they use and in the kind of
 * output, which RoomIn hides behind one call that yields a plain pointer. Projection works in the
 * mesh's own space and changes the points in place.
 */
#include "VexelCAD/library/mesh/PointOnMesh.h"

#include <vtkIdList.h>
#include <vtkTransform.h>

#include "VexelCAD/library/mesh/TransformPoints.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xMeshLibrary {
namespace {

constexpr long Grain = 256;

/// `makeRoom` returns where the ids go, once it is known that there are any.
template <class MakeRoom>
void FindIds(const ml::rtree::points& tree, vtkPoints* points, MakeRoom&& makeRoom) {
    const auto queries = ml::vtk::range::points(points);
    if (tree.empty() || queries.empty()) return;
    // Asked for only after the checks above, so a vector or id list keeps its old size and content
    // when there is nothing to find.
    long long* const ids = makeRoom(queries.size());
    ml::alg::parallel_for(
        static_cast<long>(queries.size()), [&](long i) { ids[i] = tree.closest(queries[i]).id; }, Grain);
}

// A plain array can't grow, so the count is ignored and the caller has to provide the room.
auto RoomIn(long long* ids) {
    return [ids](std::size_t) { return ids; };
}
auto RoomIn(std::vector<long long>& ids) {
    return [&ids](std::size_t count) {
        ids.resize(count);
        return ids.data();
    };
}
auto RoomIn(vtkIdList* ids) {
    return [ids](std::size_t count) {
        ids->SetNumberOfIds(static_cast<vtkIdType>(count));
        return ids->GetPointer(0);
    };
}

template <class Ids>
void FindInPoints(vtkPoints* reference, vtkPoints* points, Ids& ids) {
    // Checked before the tree is built, which would be wasted work without queries.
    if (points && points->GetNumberOfPoints() > 0)
        FindIds(ml::rtree::points(ml::vtk::range::points(reference)), points, RoomIn(ids));
}

}  // namespace

void PointOnMeshIds(vtkPoints* reference, vtkPoints* points, long long* ids) {
    FindInPoints(reference, points, ids);
}
void PointOnMeshIds(vtkPoints* reference, vtkPoints* points, std::vector<long long>& ids) {
    FindInPoints(reference, points, ids);
}
void PointOnMeshIds(vtkPoints* reference, vtkPoints* points, vtkIdList* ids) {
    FindInPoints(reference, points, ids);
}

void PointOnMeshIds(xPolyData* mesh, vtkPoints* points, long long* ids) {
    FindIds(*mesh->point_tree(), points, RoomIn(ids));
}
void PointOnMeshIds(xPolyData* mesh, vtkPoints* points, std::vector<long long>& ids) {
    FindIds(*mesh->point_tree(), points, RoomIn(ids));
}
void PointOnMeshIds(xPolyData* mesh, vtkPoints* points, vtkIdList* ids) {
    FindIds(*mesh->point_tree(), points, RoomIn(ids));
}

void ProjectPointsToMesh(const ml::rtree::triangles& tree, vtkTransform* transform, vtkPoints* points) {
    const auto all = ml::vtk::range::points(points);
    if (all.empty() || tree.empty()) return;
    // Brings the points into the mesh's space, where the tree is. With a mesh shifted by 10 along
    // x, a point at x = 12 is looked up at 2, and the result is shifted back by 10 below.
    if (transform) TransformPoints(points, transform, true);
    ml::alg::parallel_for(
        static_cast<long>(all.size()),
        [&](long i) {
            if (const auto near = tree.closest(all[i])) all[i] = near.point;
        },
        Grain);
    if (transform) TransformPoints(points, transform, false);
    // The loop writes straight to the coordinates, so VTK has to be told, also when there is no
    // transform.
    points->Modified();
}

void ProjectPointsToMesh(xPolyData* mesh, vtkTransform* transform, vtkPoints* points) {
    if (points && points->GetNumberOfPoints() > 0) ProjectPointsToMesh(*mesh->polygon_tree(), transform, points);
}

}  // namespace xMeshLibrary
