/*
 * Remeshes a patch, joins it to the mesh and then fairs it together with the triangles around. For
 * the fairing, patch and neighbours are taken out as a ring with the patch's triangles last, which
 * is how they are found again. The ring then goes back into the mesh, or its patch part alone goes
 * to the collection.
 */
#include "VexelCAD/library/remesh/patches/PatchFairing.h"

#include <vtkPoints.h>

#include <algorithm>

#include "VexelCAD/library/curves/meshes/Protections.h"
#include "VexelCAD/library/deform/ExtractMeshNear.h"
#include "VexelCAD/library/deform/HarmonicDeformation.h"
#include "VexelCAD/library/deform/SmoothMesh.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/holes/MergeMeshesByBoundary.h"
#include "VexelCAD/library/holes/TaubinSmoothing.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/remesh/IsotropicRemesher.h"

namespace xMeshLibrary {
namespace {

/// So small a patch has no points of its own worth moving.
constexpr vtkIdType SmallPatch = 6;

/// The points of the last `count` triangles, each once.
std::vector<int> PointsOfLast(xPolyData& mesh, vtkIdType count) {
    std::vector<int> ids;
    for (const auto& t : mesh.Triangles().last(count)) ids.insert(ids.end(), t.begin(), t.end());
    std::sort(ids.begin(), ids.end());
    ids.erase(std::unique(ids.begin(), ids.end()), ids.end());
    return ids;
}

void SmoothPatch(xPolyData* ring, xPolyData* patch, vtkPoints* boundary) {
    // All points start held, the patch's are freed, and the rim is held again. The other order
    // would free the rim, whose points belong to the patch too.
    std::vector<unsigned char> held(ring->GetNumberOfPoints(), 1);
    FillPointsProtection(ring, patch->GetPoints(), held, true);
    FillPointsProtection(ring, boundary, held, false);
    TaubinSmoothing(ring, held, 5);
}

/// Bends the ring with its patch; where there is no solution, a little smoothing may give one.
void Bend(xPolyData* ring, vtkPoints* fixed, vtkPoints* boundary, const std::vector<int>& free) {
    if (xLibiglLibrary::IGLHarmonic(ring, fixed, ring, free)) return;
    // Fixed points and rim stay put in the smoothing, so the second try starts from the same
    // places to meet.
    std::vector<unsigned char> held(ring->GetNumberOfPoints());
    FillPointsProtection(ring, fixed, held, false);
    FillPointsProtection(ring, boundary, held, false);
    SmoothMesh(ring, true, false, false, 1, 1, held);
    xLibiglLibrary::IGLHarmonic(ring, fixed, ring, free);
}

void Collect(xPolyData* patch, xPolyData* patches) {
    if (patches->HasPointsPolys())
        MergeMeshes(std::vector{patches, patch}, patches, false, true, false, false);
    else
        CopyMesh(patch, patches, false, false);
}

}  // namespace

void PatchFairing(xPolyData* mesh, vtkPoints* boundary, xPolyData* patch, float length, bool taubin,
                  xPolyData* patches) {
    if (!mesh || !boundary || !patch || boundary->GetNumberOfPoints() == 0 || !patch->HasPointsPolys()) return;
    vtkNew<vtkPoints> rim;  // the caller's may belong to one of the meshes
    rim->DeepCopy(boundary);
    // Taken before remeshing, so a patch handed in with 6 triangles skips the fairing however many
    // it has afterwards.
    const vtkIdType coarse = patch->GetNumberOfPolys();
    std::vector<unsigned char> held(patch->GetNumberOfPoints());
    // The remesher has to leave the rim's points alone, or the patch would no longer meet the mesh
    // when they are joined.
    FillPointsProtection(patch, rim, held, false);
    xOpenMeshLibrary::IsotropicRemesher(patch, length, held, patch, false, true, 10, false);
    // Counted after remeshing, since it picks the patch's triangles from the end of the ring.
    const vtkIdType own = patch->GetNumberOfPolys();
    MergeMeshesByBoundary(mesh, patch, rim, mesh, false);
    if (coarse <= SmallPatch) {
        if (patches) Collect(patch, patches);
        return;
    }

    const xPolyDataPtr ring = MakePolyData(), outline = MakePolyData();
    CopyMesh(patch, ring.get(), false, false);
    ExtractMeshPatchVicinity(mesh, ring.get(), 1);
    BoundaryEdges(ring.get(), outline.get());
    // A closed mesh that is all ring has no outline to hold.
    vtkPoints* const fixed = outline->HasPoints() ? outline->GetPoints() : rim.Get();
    // A patch to be collected bends with its rim fixed, so that it still fits the hole. Otherwise
    // the ring's outer outline is fixed and the rim may move, which lets the bend spread into the
    // surface around.
    if (taubin)
        SmoothPatch(ring.get(), patch, rim);
    else if (patches)
        Bend(ring.get(), rim, rim, PointsOfLast(*ring, own));
    else
        Bend(ring.get(), fixed, rim, {});

    if (!patches) {
        // When the ring took all triangles of the mesh there is nothing to join, and the ring is
        // the whole result.
        if (mesh->HasPointsPolys())
            MergeMeshesByBoundary(mesh, ring.get(), fixed, mesh, false);
        else
            CopyMesh(ring.get(), mesh, false, false);
        return;
    }
    const auto last = ring->Triangles().last(own);
    // Only the cells are replaced here; the neighbours' points are still in the ring until the
    // cleaning that follows.
    ring->SetPolys(ml::vtk::memory::make_polys(std::vector(last.begin(), last.end())));
    CleanPolysWithoutTolerance(ring.get(), ring.get(), false);
    Collect(ring.get(), patches);
}

}  // namespace xMeshLibrary
