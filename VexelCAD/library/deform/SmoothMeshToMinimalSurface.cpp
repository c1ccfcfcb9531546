/*
 * Pulls a patch taut by alternating remeshing with smoothing while its border is held. Coarsening
 * comes first, since a smoothing step reaches only direct neighbours and longer edges carry it
 * farther.
 */
#include "VexelCAD/library/curves/meshes/Protections.h"
#include "VexelCAD/library/deform/SmoothMesh.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/remesh/Decimate.h"
#include "VexelCAD/library/remesh/Subdivide.h"

void xMeshLibrary::SmoothMeshToMinimalSurface(xPolyData* mesh, int coarsening, int refinement, int iterations,
                                              float edgeLength) {
    if (!mesh || !mesh->HasPointsPolys()) return;
    std::vector<unsigned char> held;
    FillBorderProtection(mesh, held);
    const auto smooth = [&] {
        // The mask is captured by reference and read anew after each remeshing step. Negative
        // iterations become 0, as the cast would turn -1 into billions.
        SmoothMesh(mesh, true, false, false, static_cast<unsigned>(std::max(iterations, 0)), 1, held);
    };
    // A decimation that can't go on leaves a sound mesh, and the next steps work with that.
    for (int i = 0; i < coarsening; ++i) {
        (void)Decimate(mesh, mesh, held, 0.5f, 1, true);
        smooth();
    }
    for (int i = 0; i < refinement; ++i) {
        Subdivide(mesh, held, nullptr, edgeLength, 1);
        smooth();
        (void)Decimate(mesh, mesh, held, 0.1f, 1, true);
    }
    smooth();
}
