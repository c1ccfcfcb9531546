/*
 * Grows or shrinks each selected volume by a radius, and builds opening and closing from two such
 * passes in opposite directions. Grow picks the method by voxel type: float volumes are rewritten
 * as distances from their moved surface, others have their extreme values spread over neighbouring
 * voxels. In both cases values above 0 count as the object.
 */
#include "VexelCAD/tools/voxels/xVolumeMorphologyOperationsWidget.h"

#include <array>
#include <cmath>

#include "VexelCAD/library/envelopes/CloseUndercutVolume.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/volume/AllocateVolume.h"
#include "VexelCAD/library/volume/MeshReconstruct.h"
#include "VexelCAD/library/volume/MeshVolumeOffset.h"
#include "VexelCAD/library/volume/VolumeExtremes.h"
#include "VexelCAD/tools/voxels/ApplyToVolumes.h"

xVolumeMorphologyOperationsWidget::xVolumeMorphologyOperationsWidget(std::optional<TCADObjectType> type)
    : m_type(type) {
    m_remembered.Keep(m_params.Operation, "Operation");
    m_remembered.Keep(m_params.PixelDistance, "PixelDistance");
    m_remembered.Keep(m_params.Distance, "Distance");
    m_remembered.Keep(m_params.RadiusSwitch, "RadiusSwitch");
    m_params.RadiusSwitch.ChangedCallback = [this](bool, bool) { ShowRadius(); };
    Bind(m_params.Apply, [this] { Apply(); });
    SetHint(QObject::tr("Opening removes thin parts, closing fills gaps."));
    ShowRadius();
}

void xVolumeMorphologyOperationsWidget::ShowRadius() {
    m_params.SetPixelDistanceVisible(m_params.RadiusSwitch.Value);
    m_params.SetDistanceVisible(!m_params.RadiusSwitch.Value);
}

/// Moves the surface by distances from it, which are the values of such volumes.
static Status MoveSurface(vtkImageData& volume, double distance, Job& job) {
    const xPolyDataPtr surface = MakePolyData();
    xVolumeLibrary::MeshReconstruct(&volume, 0, surface.get(), xVolumeLibrary::Inside::Above);
    // Without a surface there is nothing to move, and the volume stays as it is.
    if (!surface->HasPolys()) return {};
    vtkNew<vtkImageData> distances;
    xVolumeLibrary::AllocateImageData(&volume, distances, VTK_FLOAT, 1);
    const auto offset = static_cast<float>(distance);
    const auto made = xVolumeLibrary::MeshVolumeOffset(distances, nullptr, surface.get(), offset, true, {}, job);
    if (!made) return tl::unexpected(made.error());
    const auto* const from = static_cast<const float*>(distances->GetScalarPointer());
    auto* const voxels = static_cast<float*>(volume.GetScalarPointer());
    // Distances are positive outside, while voxels are positive inside. Moving out by 1 mm, a
    // voxel 0.4 mm outside becomes 1 - 0.4 = 0.6 and now belongs to the object.
    ml::alg::parallel_for(static_cast<long>(volume.GetNumberOfPoints()), [&](long i) { voxels[i] = offset - from[i]; });
    return {};
}

Status xVolumeMorphologyOperationsWidget::Grow(vtkImageData& volume, double distance, Job& job) {
    if (volume.GetScalarType() == VTK_FLOAT) {
        if (const Status moved = MoveSurface(volume, distance, job); !moved) return moved;
    } else {
        // Thresholded volumes hold what the scanner measured, and keep it.
        std::array<int, 3> radius;
        // Each axis has its own spacing, so its own count of voxels, rounded up: 0.5 mm at 0.2 mm
        // gives 3. The small term keeps a quotient a hair above 3 from becoming 4.
        for (int axis = 0; axis < 3; ++axis)
            radius[axis] = static_cast<int>(std::ceil(std::abs(distance) / volume.GetSpacing()[axis] - 1e-6));
        xVolumeLibrary::SpreadExtremes(&volume, radius, distance > 0, job);
        if (job.IsCancelled()) return Cancelled();
    }
    // VTK caches the scalar range, so without this the check below could see the values from
    // before.
    volume.Modified();
    if (!(volume.GetScalarRange()[1] > 0))
        return Fail(Failure::Kind::NoResult, QObject::tr("Nothing of the object would be left.").toStdString());
    xVolumeLibrary::CloseUndercutVolume(&volume, volume.GetScalarRange()[0], true, true);
    volume.Modified();
    return {};
}

void xVolumeMorphologyOperationsWidget::Apply() {
    const std::vector<xVolumeLabel*> labels = GetSelectedVolumes(m_type);
    if (labels.empty()) return Finish();
    // The order follows the choices of the combo box, and the two operations with a second pass
    // must come last for the comparison below.
    enum { Dilate, Erode, Opening, Closing };
    const int operation = m_params.Operation.Selected;
    ApplyToVolumes(labels, GetLabel(), [&](vtkImageData& volume, Job& job) -> Status {
        // Pixels are measured along x: 2 pixels at a spacing of 0.2 mm make 0.4 mm.
        const double radius = m_params.RadiusSwitch.Value ? m_params.PixelDistance.Value * volume.GetSpacing()[0]
                                                          : m_params.Distance.Value;
        const double first = operation == Dilate || operation == Closing ? radius : -radius;
        const Status done = Grow(volume, first, job);
        // Opening shrinks and then grows back, closing does the reverse. A failed first pass is
        // returned at once, so an opening that leaves nothing ends there.
        return done && operation >= Opening ? Grow(volume, -first, job) : done;
    });
}
