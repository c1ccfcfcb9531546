/*
 * Runs the volume offset on a copy of the mesh and writes to `output` as the last step. That is
 * why both may be the same mesh, and why an early return with an error leaves the output alone.
 */
#include "VexelCAD/library/envelopes/MeshOffsetViaDistanceMap.h"

#include <QCoreApplication>

#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/volume/MeshVolumeOffset.h"

namespace xMeshLibrary {

Status MeshOffsetViaDistanceMap(xPolyData* mesh, float offset, xPolyData* output, bool showProgress, int samples,
                                Job& job) {
    // A missing mesh or output counts as done, so success alone doesn't prove that something was
    // written.
    if (!mesh || !output) return {};
    if (!mesh->HasPointsPolys()) {
        output->InitializeMesh();
        return {};
    }
    const xPolyDataPtr surface = MakePolyData();
    CopyMesh(mesh, surface.get(), false, false);
    xVolumeLibrary::OffsetOptions options;
    if (showProgress) options.title = QCoreApplication::translate("xMeshLibrary", "Mesh Offset").toStdString();
    const auto done =
        xVolumeLibrary::MeshVolumeOffset(surface.get(), offset, true, 0, false, samples, true, options, job);
    if (!done) return tl::unexpected(done.error());
    CopyMesh(surface.get(), output, false, false);
    return {};
}

}  // namespace xMeshLibrary
