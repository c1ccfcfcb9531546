/*
 * Adds to a volume the places in a box where the CT lies between two values. The thresholds come
 * from the settings, the wheel or a picker in a slice, and each change of them or of the box leads
 * to Show, which tints what would be added. Accept then writes either into the one slice the box
 * belongs to or into the voxels of the whole box. Both preview and result ask a CtWindow, so they
 * follow the same limits.
 */
#include "VexelCAD/tools/slices/xThresholdWidget.h"

#include "VexelCAD/library/volume/VolumeGeometry.h"
#include "VexelCAD/tools/slices/CtWindow.h"
#include "VexelCAD/tools/voxels/ApplyToVolumes.h"
#include "VexelCAD/tools/voxels/DrawInSlice.h"
#include "VexelCAD/tools/voxels/EditVoxels.h"
#include "VexelCAD/tools/voxels/ExtentAround.h"
#include "VexelCAD/tools/voxels/xDatasetResampleWidget.h"
#include "VexelCAD/views/x2DViewWidget.h"
#include "foundation/settings/xIni.h"

using ml::vec3d;

static const QString settings = "CONTOURING_THRESHOLD";

xThresholdWidget::xThresholdWidget(const xVolumeLabel* label)
    : xBoxRegionWidget(label), m_ct(xDatasetResampleWidget::GetCt()), m_tint(CtWindow::GetColor()) {
    m_params.IndividualSliceMode.Order = 2;
    // Without a CT nothing below is connected and the buttons stay off. The destructor leaves
    // early too, so the stored thresholds are not touched.
    if (!m_ct) {
        m_params.ResetROI.Enable = m_params.Apply.Enable = false;
        SetHint(QObject::tr("This tool needs a CT."));
        return;
    }
    m_parts.Add(m_tint);
    params::Number<float>&lower = m_params.LowerThreshold, &upper = m_params.UpperThreshold;
    lower.Value = static_cast<float>(ReadFloatSetting(settings, "lower_threshold", lower.Value));
    upper.Value = static_cast<float>(ReadFloatSetting(settings, "upper_threshold", upper.Value));
    CtWindow::SetRange(m_ct, lower, upper);
    CtWindow::Connect(m_params, [this] { Show(); });
    // Only one picker can be on, as PickValue has to know which limit a click sets. Turning one on
    // turns the other off.
    m_params.LowerEyedropper.ChangedCallback = [this](bool on, bool) {
        if (on) m_params.SetUpperEyedropperEmit(false, false);
    };
    m_params.UpperEyedropper.ChangedCallback = [this](bool on, bool) {
        if (on) m_params.SetLowerEyedropperEmit(false, false);
    };
    m_params.ResetROI.InvokeCallback = [this] { m_box.SelectAll(); };
    Bind(m_params.Apply, [this] { Accept(); });
    m_box.Changed = [this] { Show(); };
    SetSliceSwitch(m_params, settings);
    SetHint(QObject::tr("Set the values of what you look for, and drag a box around it in a slice."));
}

xThresholdWidget::~xThresholdWidget() {
    if (!m_ct) return;
    CtWindow(m_ct, m_params.LowerThreshold, m_params.UpperThreshold).Keep(settings);
}

void xThresholdWidget::Show() {
    const auto& box = m_box.Get();
    m_params.SetApplyEnable(box.has_value());
    m_params.SetResetROIEnable(!m_box.IsAll());
    // Without a box there is nothing to tint, so what was shown is replaced by nothing.
    if (!box) return m_tint.Show({}, {}, {}, 1);
    const CtWindow window(m_ct, m_params.LowerThreshold, m_params.UpperThreshold);
    m_tint.Show([window](const vec3d& place) { return window.GetDepth(place) > 0; }, box->low, box->high,
                xVolumeLibrary::GetMinSpacing(m_ct));
}

void xThresholdWidget::Accept() {
    xVolumeLabel* const label = GetTarget();
    if (!label || !m_box.Get() || !m_ct) return;
    const CtWindow window(m_ct, m_params.LowerThreshold, m_params.UpperThreshold);
    if (m_box.GetSlice()) {
        DrawSlice(true, [&](const vec3d& place) { return window.GetDepth(place); });
    } else {
        const BoxRegion::Box box = *m_box.Get();
        std::vector<ml::vec3f> corners;
        // The three bits of i choose low or high on each axis: i = 5 takes high x, low y and high
        // z. The corners go into the label's own coordinates one by one, because a turned label
        // would not keep the box upright.
        for (int i = 0; i < 8; ++i) {
            ml::vec3f& corner = corners.emplace_back(i & 1 ? box.high.x : box.low.x, i & 2 ? box.high.y : box.low.y,
                                                     i & 4 ? box.high.z : box.low.z);
            label->GetInverseTransform()->TransformPoint(corner.data(), corner.data());
        }
        const double most = label->GetMaxSpacing();
        // Asked before the edit, since afterwards the label may have a surface.
        const bool first = !label->GetMesh()->HasPointsPolys();
        const bool done = ApplyToVolumes({label}, GetLabel(), [&](vtkImageData& volume, Job& job) -> Status {
            EditVoxels(
                *label, volume, ExtentAround(volume, corners, most),
                [&](const vec3d& place, double depth) {
                    // Positive within the box and negative outside, like the depth from the
                    // window.
                    const double inside = -box.GetDistance(place);
                    // More than one largest spacing outside the box the voxel keeps its value.
                    if (inside < -most) return depth;
                    // The smaller of the two depths is what lies in both box and window, and the
                    // larger of that and the old depth joins it to the volume, so nothing is taken
                    // away. With most 0.5, inside 3, window 0.2 and an old depth of -0.5 the voxel
                    // becomes 0.2.
                    return std::max(depth, std::clamp(std::min(inside, window.GetDepth(place)), -most, most));
                },
                job);
            return {};
        });
        // When the edit does not go through, the box stays for another try.
        if (!done) return;
        if (first) ShowInSpace();
    }
    m_box.Clear();
}

void xThresholdWidget::PickValue(int x, int y, const xViewWidget* view) {
    const auto* const slice = dynamic_cast<const x2DViewWidget*>(view);
    const auto value = slice && m_ct ? GetCtValue(m_ct, slice->PickedWorldPoint(x, y)) : std::nullopt;
    if (!value) return;
    const auto picked = static_cast<float>(std::round(*value));
    if (m_params.LowerEyedropper.Value) {
        // The other limit gives way first, so the lower one stays below the upper. Picking 1100 as
        // lower with an upper of 1024 sets the upper to 1101.
        if (picked >= m_params.UpperThreshold.Value) m_params.SetUpperThresholdEmit(picked + 1, false);
        m_params.SetLowerThresholdEmit(picked, true);
    } else {
        if (picked <= m_params.LowerThreshold.Value) m_params.SetLowerThresholdEmit(picked - 1, false);
        m_params.SetUpperThresholdEmit(picked, true);
    }
}

bool xThresholdWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (!Picks()) return xBoxRegionWidget::OnMouseLeftBeginDrag(x, y, keys, view);
    // A picker takes presses only in a slice. In the space view the press is refused, and the
    // moves after it pick nothing.
    m_picking = !view->IsViewMode3D();
    if (m_picking) PickValue(x, y, view);
    return m_picking;
}

bool xThresholdWidget::OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) {
    if (!Picks()) return xBoxRegionWidget::OnMouseMove(x, y, lastX, lastY, keys, view);
    if (m_picking) PickValue(x, y, view);
    return m_picking;
}

bool xThresholdWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    // Ends a pick even if the picker was switched off during the drag. Otherwise the release
    // belongs to the box.
    return std::exchange(m_picking, false) || xBoxRegionWidget::OnMouseLeftEndDrag(x, y, keys, view);
}

bool xThresholdWidget::OnMouseWheel(double steps, TModifierKeys keys, xViewWidget*) {
    // The upper limit's step serves for both limits, and turning back gives a negative one.
    const auto step = static_cast<float>(steps) * m_params.UpperThreshold.Step;
    if (keys == TModifierKeys::Shift) m_params.SetUpperThresholdEmit(m_params.UpperThreshold.Value + step, true);
    if (keys == TModifierKeys::Control) m_params.SetLowerThresholdEmit(m_params.LowerThreshold.Value + step, true);
    return keys == TModifierKeys::Shift || keys == TModifierKeys::Control;
}
