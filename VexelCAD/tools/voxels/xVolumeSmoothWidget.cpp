/*
 * Smooths the selected volumes with a Gaussian filter, one press at a time, and keeps the strength
 * in the settings between uses. Smooth turns the strength into a sigma and runs SmoothImage on
 * each volume through ApplyToVolumes.
 */
#include "VexelCAD/tools/voxels/xVolumeSmoothWidget.h"

#include <vtkImageCast.h>

#include "VexelCAD/library/envelopes/CloseUndercutVolume.h"
#include "VexelCAD/library/volume/CopyVolume.h"
#include "VexelCAD/library/volume/GaussianFilter.h"
#include "VexelCAD/tools/voxels/ApplyToVolumes.h"

xVolumeSmoothWidget::xVolumeSmoothWidget(std::optional<TCADObjectType> type) : m_type(type) {
    m_params.SetSmoothStrengthEmit(m_document->ReadContextFloatSetting("Smoothing", "Strength", 1), false);
    SetHint(QObject::tr("Press Smooth, and again for more."));
    m_params.Smooth.InvokeCallback = [this] { Smooth(); };
}

xVolumeSmoothWidget::~xVolumeSmoothWidget() {
    m_document->WriteContextFloatSetting("Smoothing", "Strength", m_params.SmoothStrength.Value);
}

Status xVolumeSmoothWidget::SmoothImage(vtkImageData& volume, double sigma) {
    // The filter runs in place on a float copy, so the volume keeps its own scalar type and is
    // left as it was if the filter fails.
    vtkNew<vtkImageCast> floats;
    floats->SetInputData(&volume);
    floats->SetOutputScalarTypeToFloat();
    floats->Update();
    vtkImageData* const smooth = floats->GetOutput();
    const Status done = xVolumeLibrary::RecursiveGaussianFilter(smooth, static_cast<float>(sigma), smooth);
    if (!done) return done;
    xVolumeLibrary::CopyImageData(smooth, &volume, false);
    volume.Modified();
    // The volume is marked as modified before this, because VTK keeps a computed scalar range
    // until the modification time moves on. The lowest value after smoothing is what gets passed.
    xVolumeLibrary::CloseUndercutVolume(&volume, volume.GetScalarRange()[0], true, true);
    volume.Modified();
    return {};
}

void xVolumeSmoothWidget::Smooth() {
    const std::vector<xVolumeLabel*> labels = GetSelectedVolumes(m_type);
    if (labels.empty()) return Finish();
    // Strength 1 gives a sigma of 0.15 mm, the greatest strength of 5 gives 0.35 mm.
    const double sigma = 0.05 * m_params.SmoothStrength.Value + 0.1;
    ApplyToVolumes(labels, GetLabel(), [=](vtkImageData& volume, Job&) { return SmoothImage(volume, sigma); });
}
