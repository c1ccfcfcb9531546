/*
 * Stores a body's voxel values, lowered by an offset, and later uses them as a limit on what the
 * body may grow to. MakeVolumeMask has to run before the body is changed, since the mask holds the
 * values of that moment; ApplyVolumeMask then works in place on the changed volume.
 */
#include "VexelCAD/library/guides/VolumeMask.h"

#include <algorithm>

#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/volume/AllocateVolume.h"
#include "VexelCAD/library/volume/VolumeGeometry.h"
#include "VexelCAD/library/volume/xUtil.h"

namespace xVolumeLibrary {

vtkSmartPointer<vtkImageData> MakeVolumeMask(vtkImageData* volume, double offset) {
    const auto mask = vtkSmartPointer<vtkImageData>::New();
    if (!volume || volume->GetNumberOfPoints() == 0) return mask;
    AllocateImageData(volume, mask);
    xUtil::ExecuteOnCastScalarPointer(
        [&]<class V>(const V* voxels) {
            V* const out = xUtil::CastScalarPointer<V>(mask);
            if (!voxels || !out) return;
            ml::alg::parallel_for(volume->GetNumberOfPoints(),
                                  [&](long i) { out[i] = static_cast<V>(static_cast<double>(voxels[i]) - offset); });
        },
        volume);
    return mask;
}

void ApplyVolumeMask(vtkImageData* volume, vtkImageData* mask, bool flipped) {
    // The mask is read with the volume's own value type and index, so both have to agree.
    if (!volume || !mask || volume->GetNumberOfPoints() != mask->GetNumberOfPoints() ||
        volume->GetScalarType() != mask->GetScalarType())
        return;
    // Flipped values are turned by the sign on reading and back on writing, so one minimum serves
    // both kinds. With a flipped voxel of -3 and a mask of -1, min(3, 1) = 1 is written back as
    // -1.
    const double sign = flipped ? -1 : 1, band = 2 * GetMaxSpacing(volume);
    xUtil::ExecuteOnCastScalarPointer(
        [&]<class V>(V* voxels) {
            const V* const limits = xUtil::CastScalarPointer<V>(mask);
            if (!voxels || !limits) return;
            ml::alg::parallel_for(volume->GetNumberOfPoints(), [&](long i) {
                const double limit = sign * static_cast<double>(limits[i]);
                if (limit < band)
                    voxels[i] = static_cast<V>(sign * std::min(sign * static_cast<double>(voxels[i]), limit));
            });
        },
        volume);
}

}  // namespace xVolumeLibrary
