/*
 * Closes the holes of a triangle mesh, either with a fan for each rim or only where the rim is
 * short. Both ways read the rims from the input before they write the output, so the two may be
 * the same mesh.
 */
#include "VexelCAD/library/remesh/patches/FillHolesByCenter.h"

#include "VexelCAD/library/holes/FillAllHoles.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/holes/TriangulateOnPlaneContour.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/CopyMesh.h"

void xMeshLibrary::FillHolesByCenterPointTriangulation(xPolyData* in, xPolyData* out) {
    if (!in || !out) return;
    std::vector<xPolyDataPtr> rims;
    BoundaryEdges(in, rims);
    CopyMesh(in, out, false, false);
    std::vector<xPolyDataPtr> lids;
    // The output is itself the first part of the merge; `lids` keeps the other parts alive behind
    // these bare pointers.
    std::vector<xPolyData*> all{out};
    for (const xPolyDataPtr& rim : rims) {
        lids.push_back(MakePolyData());
        ContourTriangulateByCenter(rim->GetPoints(), lids.back().get(), 5);
        all.push_back(lids.back().get());
    }
    if (all.size() > 1) MergeMeshes(all, out, false, false, false, false);
}

void xOpenMeshLibrary::FillSmallHoles(xPolyData* in, xPolyData* out, int maxEdges) {
    if (!in || !out || !in->HasPointsPolys()) return;
    const auto rims = ml::topology::compute_boundary_paths(in->Triangles(), *in->point_poly_connectivity());
    std::vector<unsigned char> large(in->GetNumberOfPoints());
    // A path of 61 points has 60 edges: a limit of 60 leaves it unmarked, one of 59 marks its
    // points as not to be filled.
    for (int i = 0; i < rims.size(); ++i)
        if (static_cast<int>(rims[i].size()) - 1 > maxEdges)
            for (const int id : rims[i]) large[id] = 1;
    xMeshLibrary::CopyMesh(in, out, false, false);
    xMeshLibrary::FillHoles(out, large);
}
