/*
 * Handles triangles that have two edges on the border of a mesh. SplitTwoEdgesBoundaryFace walks
 * along a loop of point ids, finds such corners and halves both the triangle and its neighbour
 * across the third edge, gathering the changes in a split_surface that builds the result at the
 * end. Its overloads turn points into ids and supply the connectivity. RemoveBoundaryFaces instead
 * passes the points of the longest border on for removal.
 */
#include <vtkIdList.h>

#include <algorithm>

#include "VexelCAD/library/curves/meshes/ExtractCurves.h"
#include "VexelCAD/library/cut/BoundaryFaces.h"
#include "VexelCAD/library/cut/ExtractMesh.h"
#include "VexelCAD/library/cut/edge_polygons.h"
#include "VexelCAD/library/cut/split_surface.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/PointOnMesh.h"

namespace xMeshLibrary {
namespace {

using Around = ml::topology::point_poly_connectivity;
using ml::topology::edge_polygons;

}  // namespace

void SplitTwoEdgesBoundaryFace(xPolyData* mesh, const Around* around, vtkIdList* loop, xPolyData* output,
                               bool outputReady) {
    using ml::csg::classification;
    const vtkIdType count = loop->GetNumberOfIds();
    const auto triangles = mesh->Triangles();
    ml::csg::split_surface split;
    split.mesh = mesh;
    split.sides.assign(triangles.size(), classification::below);
    for (vtkIdType k = 1; count >= 3 && k < count; ++k) {
        const long long p = loop->GetId(k - 1), c = loop->GetId(k), s = loop->GetId((k + 1) % count);
        const auto before = edge_polygons(*around, p, c), after = edge_polygons(*around, c, s),
                   across = edge_polygons(*around, p, s);
        // Both border edges must belong to the same single triangle, and its third edge must have
        // exactly one other triangle behind it.
        if (before.size() != 1 || before != after || across.size() != 2) continue;
        // A triangle can be divided just once, as its pieces replace the original.
        if (split.sides[across[0]] == classification::none || split.sides[across[1]] == classification::none) continue;
        const long long middle = static_cast<long long>(mesh->Points().size() + split.fresh.size());
        // The new point is p + 0.5 (s - p). Its id follows the mesh's points and the fresh ones
        // before it.
        split.fresh.push_back({static_cast<int>(p), static_cast<int>(s), static_cast<int>(p), 0.5, 0});
        for (const int triangle : across) {
            split.sides[triangle] = classification::none;
            for (const long long gone : {p, s}) {
                ml::triangle_ids half = triangles[triangle];
                // Replacing in place keeps the turning direction. With middle 100, triangle (7, 8,
                // 9) becomes (100, 8, 9) and (7, 8, 100).
                std::replace(half.begin(), half.end(), gone, middle);
                split.pieces.push_back({half, triangle, classification::below});
            }
        }
        // Passes over s, whose edge back to c lies on the triangle just divided.
        ++k;
    }
    if (!split.fresh.empty())
        output->ShallowCopy(split.take(classification::both, true).mesh);
    else if (!outputReady)
        CopyMesh(mesh, output, false, true);
}

void SplitTwoEdgesBoundaryFace(xPolyData* mesh, vtkIdList* loop, xPolyData* output, bool outputReady) {
    SplitTwoEdgesBoundaryFace(mesh, mesh->point_poly_connectivity().get(), loop, output, outputReady);
}

void SplitTwoEdgesBoundaryFace(xPolyData* mesh, vtkPoints* loop, xPolyData* output, bool outputReady) {
    if (!loop) return;
    vtkNew<vtkIdList> ids;
    PointOnMeshIds(mesh, loop, ids);
    SplitTwoEdgesBoundaryFace(mesh, ids.GetPointer(), output, outputReady);
}

void SplitTwoEdgesBoundaryFace(xPolyData* mesh, vtkPoints* loop) {
    // The mesh is its own output and so already complete if nothing gets divided.
    SplitTwoEdgesBoundaryFace(mesh, loop, mesh, true);
}

void RemoveBoundaryFaces(xPolyData* mesh, xPolyData* removed) {
    if (!mesh->HasPointsPolys()) return;
    vtkNew<xPolyData> border;
    BoundaryEdges(mesh, border.GetPointer());
    // A closed mesh has no border, and both arguments then stay as they were.
    if (!border->HasPoints()) return;
    ExtractLongestCurve(border, false);
    RemoveToPointConnectedFaces(mesh, border->GetPoints(), removed);
}

}  // namespace xMeshLibrary
