#include "VexelCAD/tools/voxels/xVolumeMorphologyOperationsWidget.h"

#include <algorithm>

#include "VexelCAD/library/envelopes/CloseUndercutVolume.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/volume/AllocateVolume.h"
#include "VexelCAD/library/volume/ArrayKernels.h"
#include "VexelCAD/library/volume/MeshReconstruct.h"
#include "VexelCAD/library/volume/MeshVolumeOffset.h"
#include "VexelCAD/library/volume/xUtil.h"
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

Status xVolumeMorphologyOperationsWidget::Grow(vtkImageData& volume, double distance, Job& job) {
    const xPolyDataPtr surface = MakePolyData();
    xVolumeLibrary::MeshReconstruct(&volume, 0, surface.get(), xVolumeLibrary::Inside::Above);
    vtkNew<vtkImageData> distances;
    xVolumeLibrary::AllocateImageData(&volume, distances, VTK_FLOAT, 1);
    const auto offset = static_cast<float>(distance);
    if (surface->HasPolys())
        if (const auto made =
                xVolumeLibrary::MeshVolumeOffset(distances, nullptr, surface.get(), offset, true, {}, job);
            !made)
            return tl::unexpected(made.error());
    const auto* const from = static_cast<const float*>(distances->GetScalarPointer());
    // Thresholded volumes hold what the scanner measured.
    const float valuesPerMm = volume.GetScalarType() == VTK_FLOAT ? 1 : 500;
    bool any = false;
    xUtil::ExecuteOnCastScalarPointer(
        [&]<class T>(T* voxels) {
            const long count = static_cast<long>(volume.GetNumberOfPoints());
            if (surface->HasPolys())
                ml::alg::parallel_for(
                    count, [&](long i) { voxels[i] = xArrayLibrary::Saturate<T>(valuesPerMm * (offset - from[i])); });
            any = std::any_of(voxels, voxels + count, [](T value) { return value > 0; });
        },
        &volume);
    if (!any) return Fail(Failure::Kind::NoResult, QObject::tr("Nothing of the object would be left.").toStdString());
    volume.Modified();
    xVolumeLibrary::CloseUndercutVolume(&volume, volume.GetScalarRange()[0], true, true);
    volume.Modified();
    return {};
}

void xVolumeMorphologyOperationsWidget::Apply() {
    const std::vector<xVolumeLabel*> labels = GetSelectedVolumes(m_type);
    if (labels.empty()) return Finish();
    enum { Dilate, Erode, Opening, Closing };
    const int operation = m_params.Operation.Selected;
    ApplyToVolumes(labels, GetLabel(), [&](vtkImageData& volume, Job& job) -> Status {
        const double radius = m_params.RadiusSwitch.Value ? m_params.PixelDistance.Value * volume.GetSpacing()[0]
                                                          : m_params.Distance.Value;
        const double first = operation == Dilate || operation == Closing ? radius : -radius;
        const Status done = Grow(volume, first, job);
        return done && operation >= Opening ? Grow(volume, -first, job) : done;
    });
}
