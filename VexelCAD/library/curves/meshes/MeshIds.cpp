/*
 * Edits triangle connectivity by point ids: building it from records, shifting it, turning
 * polygons round and joining two rings.
 */
#include "VexelCAD/library/curves/meshes/MeshIds.h"

#include <vtkIdTypeArray.h>

#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/mesh/xPolyData.h"

namespace xMeshLibrary {

void SetMeshPolysPoints(vtkPoints* points, vtkIdTypeArray* triangles, xPolyData* mesh) {
    if (!points || !triangles || triangles->GetNumberOfTuples() == 0 || triangles->GetNumberOfComponents() != 4) return;
    std::vector<ml::triangle_ids> all(triangles->GetNumberOfTuples());
    for (std::size_t i = 0; i < all.size(); ++i) {
        // The + 1 skips the leading count: from 3, 5, 6, 7 come the ids 5, 6, 7. All records are
        // checked before the mesh is touched, so a bad id leaves it whole.
        std::copy_n(triangles->GetPointer(4 * static_cast<vtkIdType>(i)) + 1, 3, all[i].begin());
        for (const long long id : all[i])
            if (id < 0 || id >= points->GetNumberOfPoints()) return;
    }
    mesh->ResetPointCellData();
    mesh->SetPoints(points);
    mesh->SetPolys(ml::vtk::memory::make_polys(all));
}

void ShiftPointIds(xPolyData* mesh, long long shift) {
    if (!mesh->HasPointsPolys()) return;
    for (auto& ids : mesh->Triangles())
        for (long long& id : ids) id += shift;
}

void ReverseIdsSameBeginning(long long* ids, long long count) {
    // With a count of 0 the range would run backwards, and with 2 there is nothing to swap. 4, 5,
    // 6, 7 becomes 4, 7, 6, 5.
    if (count > 2) std::reverse(ids + 1, ids + count);
}

void ReverseIds(long long* ids, long long count) {
    ReverseIdsSameBeginning(ids, count);
}

void StripPolys(xPolyData* mesh, long long count) {
    std::vector<ml::triangle_ids> band;
    for (long long i = 0; i < count; ++i) {
        // The first point's predecessor is the last, which closes the band. With count 3, i = 0
        // gives the triangles 0, 3, 5 and 0, 5, 2.
        const long long before = i > 0 ? i - 1 : count - 1;
        band.push_back({i, count + i, count + before});
        band.push_back({i, count + before, before});
    }
    mesh->SetPolys(ml::vtk::memory::make_polys(band));
}

}  // namespace xMeshLibrary
