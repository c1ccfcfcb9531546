/*
 * Builds one envelope around the reference and cuts each mesh with it twice, as intersection and
 * as difference. The envelope comes from a volume of distances: the shadow is spread in it, its
 * end is closed, a surface is drawn at `offset`, and that is moved back into place, remeshed and
 * thinned. A step that fails ends the whole call with its error.
 */
#include "VexelCAD/library/envelopes/SplitClosedMeshesByReference.h"

#include <vtkImageData.h>
#include <vtkTransform.h>

#include <QCoreApplication>

#include "VexelCAD/library/boolean/Boolean.h"
#include "VexelCAD/library/envelopes/CloseUndercutVolume.h"
#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/remesh/Decimate.h"
#include "VexelCAD/library/remesh/remesh.h"
#include "VexelCAD/library/volume/AllocateVolume.h"
#include "VexelCAD/library/volume/MeshReconstruct.h"
#include "VexelCAD/library/volume/UndercutDirection.h"
#include "VexelCAD/library/volume/VolumeGeometry.h"
#include "VexelCAD/library/volume/VolumeValues.h"

namespace xMeshLibrary {
namespace {

QString Text(const char* text) {
    return QCoreApplication::translate("xMeshLibrary", text);
}

Result<xPolyDataPtr> MakeEnvelope(xPolyData* reference, const float* direction, float offset, float voxel) {
    // Half the offset limits the voxel size, so that a thin envelope still spans some voxels: an
    // offset of 0.1 asks for 0.05 instead of the usual 0.08.
    const int samples = xVolumeLibrary::EstimateVolumeSamples(reference, std::min(offset * 0.5f, voxel));
    vtkNew<vtkImageData> volume;
    vtkNew<vtkTransform> place;
    xVolumeLibrary::OffsetOptions options;
    options.title = Text("Offset Reference Mesh").toStdString();
    const auto filled = xVolumeLibrary::MeshVolumeOffsetUndercutDir(reference, volume, place, direction,
                                                                    {.offset = offset}, samples, options);
    if (!filled) return tl::unexpected(filled.error());
    xVolumeLibrary::Undercut(volume, 0, false);
    // Has to come after the shadow, which would otherwise run out of the volume and leave the
    // surface open. A voxel that holds exactly `offset` isn't below it, so it counts as outside
    // and the surface ends there.
    xVolumeLibrary::CloseUndercutVolume(volume, offset, false, false);

    xPolyDataPtr envelope = MakePolyData();
    Status done = xVolumeLibrary::MeshVolumeReconstruct(envelope.get(), volume, offset, false, nullptr, false,
                                                        xVolumeLibrary::Inside::Below);
    if (!done) return tl::unexpected(done.error());
    // Up to here the points are in the volume's own frame, but the meshes to be cut are not.
    envelope->TransformPoints(place, false);
    CleanMesh(envelope.get(), envelope.get(), false, false);
    using ml::csg::remesh_operation_t;
    constexpr remesh_operation_t Steps[]{remesh_operation_t::split_long_edges, remesh_operation_t::collapse_short_edges,
                                         remesh_operation_t::flip_edges, remesh_operation_t::relax_area_weighted};
    // Taken from the finished volume, since the sample count is only an estimate. A spacing of 0.3
    // gives edges of 0.45.
    const auto edge = static_cast<float>(1.5 * xVolumeLibrary::GetMinSpacing(volume));
    std::vector<unsigned char> free;
    done = ml::vtk::poly::remesh(envelope.get(), envelope.get(), free, Steps, {3, edge, 10, 0.2f, 7});
    if (!done) return tl::unexpected(done.error());
    if (const auto fewer = Decimate(envelope.get(), envelope.get(), 0.75f, 1, true); !fewer)
        return tl::unexpected(fewer.error());
    return envelope;
}

}  // namespace

Result<std::vector<std::pair<xPolyDataPtr, xPolyDataPtr>>> SplitClosedMeshesByReference(
    const std::vector<xPolyData*>& meshes, xPolyData* reference, const float* direction, float offset, float voxel) {
    std::vector<std::pair<xPolyDataPtr, xPolyDataPtr>> parts;
    // The offset is tested by a negation, so that NaN ends here too.
    if (!reference || !reference->HasPointsPolys() || !direction || !(offset > 0)) return parts;
    const auto envelope = MakeEnvelope(reference, direction, offset, voxel);
    if (!envelope) return tl::unexpected(envelope.error());
    for (xPolyData* const mesh : meshes) {
        // Each operation writes to a new mesh of its own, and its message becomes the text of the
        // error.
        const auto part = [&](TBoolean operation, const char* title) -> Result<xPolyDataPtr> {
            xPolyDataPtr made = MakePolyData();
            const auto [done, why] = Boolean(mesh, envelope->get(), made.get(), nullptr, operation, true, Text(title),
                                             false, false, nullptr, true, 1);
            if (!done) return Fail(Failure::Kind::NoResult, why.toStdString());
            return made;
        };
        auto inside = part(BooleanIntersection, "Split Mesh Inside");
        if (!inside) return tl::unexpected(inside.error());
        auto outside = part(BooleanDifference, "Split Mesh Outside");
        if (!outside) return tl::unexpected(outside.error());
        // The pairs keep the order of `meshes`, with the inside first. When a later mesh fails,
        // the earlier pairs are dropped as well.
        parts.emplace_back(std::move(*inside), std::move(*outside));
    }
    return parts;
}

}  // namespace xMeshLibrary
