/*
 * Cuts the prism behind a drawn polygon out of each selected volume, or keeps just that prism when
 * inverted. Cut() builds one prism for all volumes; for each of them LimitDepth may shorten it
 * before CutVolume applies it to the voxels. To keep the cut part, the opposite edit runs on a
 * copy, which becomes a new object. One undo step spans the whole loop.
 */
#include "VexelCAD/tools/voxels/xVolumeCutByAreaWidget.h"

#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/tools/base/NewParts.h"
#include "VexelCAD/tools/voxels/ApplyToVolumes.h"
#include "VexelCAD/tools/voxels/PolygonPrism.h"

using ml::vec3d;

namespace {

// Judges from the range of values whether any body is left: it lies above 0, or below 0 with
// flipped intensities. Unflipped values from -3 to 0 therefore count as empty. The voxels have
// already been changed when this fails.
Status CutVolume(vtkImageData& volume, const xVolumeLabel& label, const PolygonPrism& prism, PolygonPrism::Edit edit,
                 double offset, Job& job) {
    const int* const size = volume.GetDimensions();
    prism.Apply(edit, label, volume, {0, size[0] - 1, 0, size[1] - 1, 0, size[2] - 1}, offset, job);
    if (job.IsCancelled()) return Cancelled();
    double range[2];
    volume.GetScalarRange(range);
    if (label.GetFlipIntensities() ? range[0] < 0 : range[1] > 0) return {};
    return Fail(Failure::Kind::NoResult, QObject::tr("Nothing of the object would be left.").toStdString());
}

/// Ends the prism so far below the highest place that it meets of the body.
void LimitDepth(PolygonPrism& prism, const xVolumeLabel& label, double depth) {
    constexpr double Endless = std::numeric_limits<double>::infinity();
    double top = -Endless;
    // The prism is shared by all volumes, so the limits set for the previous one must go before
    // this one is measured.
    prism.SetHeights(-Endless, Endless);
    for (const ml::vec3f& own : label.GetMesh()->Points()) {
        vec3d p(own);
        label.GetTransform()->TransformPoint(p.data(), p.data());
        if (prism.GetDistance(p) < 0) top = std::max(top, prism.GetHeight(p));
    }
    // With the highest vertex inside at 12 and a depth of 5 the prism ends at 7. If no vertex lies
    // inside, top stays at minus infinity and the depth is unlimited.
    prism.SetHeights(top - depth, Endless);
}

}  // namespace

xVolumeCutByAreaWidget::xVolumeCutByAreaWidget(bool keepPart) {
    m_parts.Add(m_polygon);
    m_params.SetRoundnessVisible(false);
    m_params.SetDepthEnable(m_params.MaterialCutOut.Value);
    m_params.MaterialCutOut.ChangedCallback = [this](bool now, bool) { m_params.SetDepthEnable(now); };
    m_params.SetSaveCutPartVisible(keepPart);
    m_params.SetCutEnable(false);
    m_params.Invert.ChangedCallback = [this](bool now, bool) { m_polygon.SetInverted(now); };
    m_params.Deselect.InvokeCallback = [this] { m_polygon.Clear(); };
    m_polygon.Changed = [this] { m_params.SetCutEnable(m_polygon.GetPoints().size() > 2); };
    SetHint(QObject::tr("Click corners around what goes. The right button takes back the last one."));
    Bind(m_params.Cut, [this] { Cut(); });
}

void xVolumeCutByAreaWidget::Cut() {
    if (m_polygon.GetPoints().size() < 3) return;
    const std::vector<xVolumeLabel*> labels = RequireSelectedVolumes();
    if (labels.empty()) return;
    double diagonal = 0, finest = 1e30;
    for (const xVolumeLabel* const label : labels) {
        diagonal = std::max(diagonal, length(vec3d(label->GetVolume()->GetSpacing())));
        finest = std::min(finest, label->GetMinSpacing());
    }
    PolygonPrism prism(m_polygon.GetPoints(), m_polygon.GetPlaneOrigin(), m_polygon.GetPlaneNormal(),
                       2 * diagonal + m_params.Offset.Max, finest);
    using enum PolygonPrism::Edit;
    const bool savePart = m_params.SaveCutPart.Visible && m_params.SaveCutPart.Value, invert = m_params.Invert.Value;
    // Both parts are cut with this offset, so each gets half: 1 mm becomes 0.5 on either side.
    const double offset = m_params.Offset.Value * (savePart ? 0.5 : 1);
    const xUndoStep step(xDocument::GetUndoManager().get(), GetLabel());
    for (xVolumeLabel* const label : labels) {
        // Copied before the cut, as the label's own voxels lose this part below. It gets a real
        // number only once something of it is left.
        const auto whole = savePart ? std::make_shared<xVolumeLabel>(label, -1) : nullptr;
        if (m_params.MaterialCutOut.Value) LimitDepth(prism, *label, m_params.Depth.Value);
        if (!ApplyToVolumes({label}, GetLabel(), [&](vtkImageData& volume, Job& job) {
                return CutVolume(volume, *label, prism, invert ? Keep : Remove, offset, job);
            }))
            return;
        if (!whole) continue;
        if (!CutVolume(*whole->GetVolume(), *label, prism, invert ? Remove : Keep, offset, Job::Silent()))
            continue;  // the polygon misses it
        whole->SetId(m_document->GetFirstAvailableObjectId());
        NameAfter(*whole, *label, " " + QObject::tr("Cut"));
        whole->Reconstruct();
        m_document->AddVisualObject(whole, true);
    }
    Finish();
}
