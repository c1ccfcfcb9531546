#include "VexelCAD/tools/voxels/xVolumeCutByAreaWidget.h"

#include <vtkLinearTransform.h>
#include <vtkMatrix4x4.h>
#include <vtkPoints.h>

#include <algorithm>
#include <limits>

#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/library/cut/BiLinear2DInterpolation.h"
#include "VexelCAD/library/cut/xPolygonOnPlaneFunction.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/tools/voxels/ApplyToVolumes.h"
#include "foundation/jobs/RunWithProgress.h"

using ml::vec3d;

namespace {

/// How a volume's values follow from the distance to the polygon.
struct Field {
    vtkNew<vtkMatrix4x4> toPlane;  ///< from the volume
    vtkImageData* distances;       ///< below zero within the polygon
    const float* samples;
    int size[3];
    long long steps[3];
    double side;    ///< 1 removes what is within, -1 the rest
    double offset;  ///< mm by which that is larger
    double slope;   ///< of the values, for a millimetre into the body

    Field(const xVolumeLabel& label, xPolygonOnPlaneFunction& area, double removed, double grown)
        : distances(area.GetPolygonSDF()),
          samples(static_cast<const float*>(distances->GetScalarPointer())),
          side(removed),
          offset(grown),
          slope(label.GetValuesPerMm() * (label.GetFlipIntensities() ? -1 : 1)) {
        distances->GetDimensions(size);
        std::copy_n(distances->GetIncrements(), 3, steps);
        vtkMatrix4x4::Multiply4x4(vtkLinearTransform::SafeDownCast(area.GetTransform())->GetMatrix(),
                                  label.GetTransform()->GetMatrix(), toPlane);
    }
    double At(const vec3d& place) const {
        const double from[4] = {place.x, place.y, place.z, 1};
        double to[4];
        toPlane->MultiplyPoint(from, to);
        const float at[] = {static_cast<float>(to[0]), static_cast<float>(to[1])};
        const float s = xMathLibrary::BiLinear2DInterpolation(at, samples, distances->GetOrigin(),
                                                              distances->GetSpacing(), size, steps);
        return (s * side - offset) * slope;
    }
};

template <class T>
void Lower(T* voxels, vtkImageData& volume, const Field& field, Job& job) {
    int size[3];
    volume.GetDimensions(size);
    const vec3d origin(volume.GetOrigin()), spacing(volume.GetSpacing());
    ml::alg::parallel_for(size[2], [&](long z) {
        if (job.IsCancelled()) return;
        T* voxel = voxels + z * size[0] * size[1];
        for (int y = 0; y < size[1]; ++y)
            for (int x = 0; x < size[0]; ++x, ++voxel) {
                if (field.slope > 0 ? !(*voxel > 0) : !(*voxel < 0)) continue;  // nothing is there
                const vec3d place(origin.x + x * spacing.x, origin.y + y * spacing.y,
                                  origin.z + static_cast<double>(z) * spacing.z);
                const double value = std::clamp(field.At(place), static_cast<double>(std::numeric_limits<T>::lowest()),
                                                static_cast<double>(std::numeric_limits<T>::max()));
                const T cut = static_cast<T>(value);
                *voxel = field.slope > 0 ? std::min(*voxel, cut) : std::max(*voxel, cut);
            }
    });
}

Status CutVolume(vtkImageData& volume, const Field& field, Job& job) {
    switch (volume.GetScalarType()) {
        vtkTemplateMacro(Lower(static_cast<VTK_TT*>(volume.GetScalarPointer()), volume, field, job));
    }
    volume.Modified();
    if (job.IsCancelled()) return Cancelled();
    double range[2];
    volume.GetScalarRange(range);
    if (field.slope > 0 ? range[1] > 0 : range[0] < 0) return {};
    return Fail(Failure::Kind::NoResult, QObject::tr("Nothing of the object would be left.").toStdString());
}

}  // namespace

xVolumeCutByAreaWidget::xVolumeCutByAreaWidget(bool keepPart) {
    m_parts.Add(m_polygon);
    m_params.SetRoundnessVisible(false);
    m_params.SetDepthVisible(false);
    m_params.SetMaterialCutOutVisible(false);
    m_params.SetSaveCutPartVisible(keepPart);
    m_params.SetCutEnable(false);
    m_params.Invert.ChangedCallback = [this](bool now, bool) { m_polygon.SetInverted(now); };
    m_params.Deselect.InvokeCallback = [this] { m_polygon.Clear(); };
    m_polygon.Changed = [this] { m_params.SetCutEnable(m_polygon.GetPoints().size() > 2); };
    SetHint(QObject::tr("Click corners around what goes. The right button takes back the last one."));
    Bind(m_params.Cut, [this] { Cut(); });
}

void xVolumeCutByAreaWidget::Cut() {
    const std::vector<xVolumeLabel*> labels = GetSelectedVolumes();
    if (labels.empty() || m_polygon.GetPoints().size() < 3) return;
    double diagonal = 0, finest = 1e30;
    for (const xVolumeLabel* const label : labels) {
        diagonal = std::max(diagonal, length(vec3d(label->GetVolume()->GetSpacing())));
        finest = std::min(finest, label->GetMinSpacing());
    }
    vtkNew<vtkPoints> corners;
    for (const vec3d& p : m_polygon.GetPoints()) corners->InsertNextPoint(p.data());
    vec3d origin = m_polygon.GetPlaneOrigin(), normal = m_polygon.GetPlaneNormal();
    vtkNew<xPolygonOnPlaneFunction> area;
    area->SetPolygon(corners, origin.data(), normal.data(), false, 0.);
    area->GeneratePolygonSDF(2 * diagonal + m_params.Offset.Max, finest);

    const bool savePart = m_params.SaveCutPart.Visible && m_params.SaveCutPart.Value;
    const double side = m_params.Invert.Value ? -1 : 1, offset = m_params.Offset.Value * (savePart ? 0.5 : 1);
    const xUndoStep step(xDocument::GetUndoManager().get(), GetLabel());
    for (xVolumeLabel* const label : labels) {
        const auto whole = savePart ? std::make_shared<xVolumeLabel>(label, -1) : nullptr;
        const Field field(*label, *area, side, offset);
        if (!ApplyToVolumes({label}, GetLabel(),
                            [&](vtkImageData& volume, Job& job) { return CutVolume(volume, field, job); }))
            return;
        if (!whole) continue;
        const Field rest(*label, *area, -side, offset);
        if (!CutVolume(*whole->GetVolume(), rest, Job::Silent())) continue;  // the polygon misses it
        whole->SetId(m_document->GetFirstAvailableObjectId());
        const QString& text = label->GetRawDisplayText();
        text.isEmpty() ? whole->SetName(label->GetName() + " " + QObject::tr("Cut"))
                       : whole->SetDisplayText(text + " " + QObject::tr("Cut"));
        whole->Reconstruct();
        m_document->AddVisualObject(whole, true);
    }
    Finish();
}
