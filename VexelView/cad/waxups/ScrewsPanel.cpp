#include "VexelView/cad/waxups/ScrewsPanel.h"

#include <QVBoxLayout>

#include "VexelView/cad/waxups/Handles.h"
#include "VexelView/cad/workflows/JawView.h"

void xScrewAccessParams::Show(const abutments::Plan& plan) {
    const TPillarParams& shape = plan.channel;
    SetEnabledEmit(plan.params.ExtendTube, false);
    SetTypeSelectedItemEmit(shape.Inclined, false);
    SetSlotDiameterEmit(2 * shape.SlotRadii, false);
    SetInclinationEmit(shape.Inclination, false);
    SetRotationEmit(shape.Rotation, false);
    SetTopDiameterEmit(2 * shape.TopRadius, false);
    SetBottomDiameterEmit(2 * shape.BottomRadius, false);
    SetToleranceOffsetEmit(shape.ExtendToleranceOffset, false);
    SetInclinationVisible(shape.Inclined);
    SetRotationVisible(shape.Inclined);
    SetTopDiameterVisible(shape.Inclined);
    SetBottomDiameterVisible(shape.Inclined);
}

TPillarParams xScrewAccessParams::Get() const {
    TPillarParams shape;
    shape.Inclined = Type.Selected == 1;
    shape.SlotRadii = SlotDiameter.Value / 2;
    shape.Inclination = Inclination.Value;
    shape.Rotation = Rotation.Value;
    shape.TopRadius = TopDiameter.Value / 2;
    shape.BottomRadius = BottomDiameter.Value / 2;
    shape.ExtendToleranceOffset = ToleranceOffset.Value;
    return shape;
}

ScrewsPanel::ScrewsPanel(CrownReconstruction& workflow, QWidget* parent) : CrownPanel(workflow, parent) {
    // As they are now: until then another tooth may be shown.
    const auto changed = [this](auto, auto) {
        dispatch(
            [this, tooth = Tooth(), on = m_params.Enabled.Value, shape = m_params.Get()] { Apply(tooth, on, shape); });
    };
    m_params.Enabled.ChangedCallback = changed;
    m_params.Type.ChangedCallback = changed;
    for (auto* const number : {&m_params.SlotDiameter, &m_params.Inclination, &m_params.Rotation, &m_params.TopDiameter,
                               &m_params.BottomDiameter, &m_params.ToleranceOffset})
        number->ChangedCallback = changed;
    m_params.SetAxisFromView.InvokeCallback = [this] {
        dispatch([this] { Apply(Tooth(), m_params.Enabled.Value, m_params.Get(), TowardsViewer()); });
    };
    Follow();
    AddControls(m_params);
    m_items->addStretch();
    ShowTeeth();
}

bool ScrewsPanel::IsDone(const CrownDesign&, int tooth) const {
    const auto channel = Channel(tooth);
    return channel && channel->params.ExtendTube;
}

void ScrewsPanel::Apply(int tooth, bool enabled, const TPillarParams& shape, const std::optional<ml::vec3f>& axis) {
    const auto now = Channel(tooth);
    if (!now || (!axis && shape == now->channel && enabled == now->params.ExtendTube)) return;
    Change(tr("Screw Access"), {WaxupBridge::SetChannel(tooth, shape, enabled, axis)});
    Follow();
}

void ScrewsPanel::Follow() {
    const auto now = Channel(Tooth());
    if (!now) return;
    m_params.Show(*now);
    MoveByHandles(Find(WaxupBridge::ScrewAccess));
}
