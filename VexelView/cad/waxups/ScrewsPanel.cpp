/*
 * Edits the screw channel of each crown through parameters, buttons and handles. Follow() loads
 * the chosen tooth's channel into the parameters and handles; their callbacks build acts from
 * WaxupBridge and send them through Change(), after which Follow() loads the result again.
 * Callbacks go through dispatch() and so capture the tooth and values they are meant for. Teeth
 * come from ScrewedTeeth() where a change concerns several, which makes one step of it.
 */
#include "VexelView/cad/waxups/ScrewsPanel.h"

#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/tools/abutments/xEditEmergencyProfilesWidget.h"
#include "VexelView/cad/waxups/Handles.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "foundation/widgets/xError.h"

void xScrewAccessParams::Show(const abutments::Plan& plan, const xImplantLibraryEntry* implant, bool several) {
    SetEnabledEmit(plan.params.ExtendTube, false);
    ShowChannel(plan.channel, implant);
    // Leaning is offered only where ShowChannel() lists it, and then only with the option switched
    // on.
    const auto inclined = std::ranges::find(Type.Items, static_cast<int>(Inclined));
    const bool mayLean = inclined != Type.Items.end();
    SetEnableInclinedOptionVisible(mayLean);
    if (mayLean && !EnableInclinedOption.Value) {
        // The label goes first: its index is worked out from `inclined`, which is no longer valid
        // once Items has been erased from. Both lists must stay the same length.
        Type.ItemLabels.erase(Type.ItemLabels.begin() + (inclined - Type.Items.begin()));
        Type.Items.erase(inclined);
        // Removing an entry shifts those after it, so the selection is looked up anew; the first
        // entry is taken if the type isn't listed.
        Type.Selected = std::max(0, Type.Find(plan.channel.Parametric ? Parametric : Slot));
        NotifyTypeAllChanged();
    }
    SetTypeVisible(Type.Items.size() > 1);
    SetSetAxisFromViewVisible(!implant);
    SetHelpAsideVisible(implant && HelpAside.Visible);
    // A parametric channel is not offered for copying to other teeth, nor is there anything to
    // copy to with a single one.
    SetApplyToAllVisible(several && GetType() != Parametric);
}

ScrewsPanel::ScrewsPanel(CrownReconstruction& workflow, QWidget* parent) : CrownPanel(workflow, parent) {
    // As they are now: until then another tooth may be shown.
    const auto changed = [this] {
        const auto now = Channel(Tooth());
        if (!now) return;
        dispatch([this, tooth = Tooth(), on = m_params.Enabled.Value, shape = m_params.GetChannel(now->channel)] {
            Apply(tooth, on, shape);
        });
    };
    m_params.OnChannelChanged(changed);
    m_params.Enabled.ChangedCallback = [changed](bool, bool) { changed(); };
    m_params.EnableInclinedOption.ChangedCallback = [this](bool on, bool) {
        dispatch([=, this] { EnableInclined(on); });
    };
    m_params.ProceedWithoutScrewAccess.ChangedCallback = [this](bool without, bool) {
        dispatch([=, this] { EnableAll(!without); });
    };
    m_params.SetAxisFromView.InvokeCallback = [this] {
        dispatch([this] {
            // The channel stays as stored and only the axis is new. Apply() lets this through
            // although shape and switch are unchanged.
            if (const auto now = Channel(Tooth()))
                Apply(Tooth(), now->params.ExtendTube, now->channel, TowardsViewer());
        });
    };
    m_params.ResetOrigin.InvokeCallback = [this] {
        dispatch([this] {
            Change(tr("Origin Reset"), {WaxupBridge::ResetOrigin(Tooth())});
            Follow();
        });
    };
    m_params.ApplyToAll.InvokeCallback = [this] { dispatch([this] { ApplyToAll(); }); };
    // Must come before Follow(): with the option off, Show() would drop the inclined type from the
    // list although a stored channel uses it.
    for (const int tooth : ScrewedTeeth())
        if (Channel(tooth)->channel.Inclined) m_params.EnableInclinedOption.Value = true;
    Follow();
    AddControls(m_params);
    m_items->addStretch();
    ShowTeeth();
}

ScrewsPanel::~ScrewsPanel() {
    // Released captures this panel, so it is cleared before the panel goes.
    if (auto* const tool = FindStepTool<xCrownBridgeAbutmentsWidget>()) tool->GetChannel().Released = {};
}

bool ScrewsPanel::IsDone(const CrownDesign&, int tooth) const {
    const auto channel = Channel(tooth);
    // A channel that exists but is switched off leaves the tooth undone.
    return channel && channel->params.ExtendTube;
}

const xImplantLibraryEntry* ScrewsPanel::ImplantOf(int tooth) const {
    const CrownDesign design = m_workflow.TakeJaw(JawOf(tooth));
    const xMarkerRegistration* const found = design.implants.Registered(tooth);
    return found ? found->implant.get() : nullptr;  // libraries live as long as the workflow's own design
}

std::vector<int> ScrewsPanel::ScrewedTeeth() const {
    std::vector<int> teeth;
    // Goes through the designs of the whole workflow, not just the chosen jaw. Teeth without a
    // channel are left out, which is why callers may dereference Channel() for the ones they get.
    for (const CrownDesign& design : m_workflow.Take())
        for (const int tooth : design.Crowned())
            if (Channel(tooth)) teeth.push_back(tooth);
    return teeth;
}

void ScrewsPanel::Apply(int tooth, bool enabled, const TPillarParams& shape, const std::optional<ml::vec3f>& axis) {
    const auto now = Channel(tooth);
    // Showing values can lead back here, so a call that alters nothing makes no step. A given axis
    // is always passed on, as it isn't compared with the present one.
    if (!now || (!axis && shape == now->channel && enabled == now->params.ExtendTube)) return;
    Change(tr("Screw Access"), {WaxupBridge::SetChannel(tooth, shape, enabled, axis)});
    Follow();
}

/// Each stays where it is, and leans no more than its own implant allows.
void ScrewsPanel::ApplyToAll() {
    std::vector<Act<CrownDesign>> acts;
    for (const int tooth : ScrewedTeeth()) {
        const TPillarParams was = Channel(tooth)->channel;
        TPillarParams shape = m_params.GetChannel(was);
        shape.VerticalOffset = was.VerticalOffset;
        // Fitting comes last, since it has to see the shape as it will be stored, with the tooth's
        // own offset already put back.
        if (const auto* const implant = ImplantOf(tooth)) shape = xScrewChannelParams::FitTo(*implant, shape);
        acts.push_back(WaxupBridge::SetChannel(tooth, shape, m_params.Enabled.Value));
    }
    Change(tr("Apply To All"), acts);
    Follow();
    ShowTeeth();
}

void ScrewsPanel::EnableAll(bool on) {
    std::vector<Act<CrownDesign>> acts;
    // Only the switch changes; each channel keeps its shape and gets it back when switched on
    // again.
    for (const int tooth : ScrewedTeeth()) acts.push_back(WaxupBridge::SetChannel(tooth, Channel(tooth)->channel, on));
    Change(tr("Screw Access"), acts);
    Follow();
    ShowTeeth();
}

/// Without that option none leans.
void ScrewsPanel::EnableInclined(bool on) {
    if (on) {
        xError::ShowError(
            tr("This is a critical feature that can cause damage to hardware parts by using invalid parameters!"),
            tr("Warning"));
        // Switching the option on changes no channel. It only makes Follow() offer the inclined
        // type.
        return Follow();
    }
    std::vector<Act<CrownDesign>> acts;
    for (const int tooth : ScrewedTeeth()) {
        const abutments::Plan plan = *Channel(tooth);
        TPillarParams upright = plan.channel;
        // Sets the flag to false and tells what it was, so channels that were upright already get
        // no act.
        if (!std::exchange(upright.Inclined, false)) continue;
        acts.push_back(WaxupBridge::SetChannel(tooth, upright, plan.params.ExtendTube));
    }
    if (!acts.empty()) Change(tr("Screw Access"), acts);
    Follow();
}

void ScrewsPanel::Follow() {
    const auto now = Channel(Tooth());
    if (!now) return;
    const std::vector<int> teeth = ScrewedTeeth();
    m_params.Show(*now, ImplantOf(Tooth()), teeth.size() > 1);
    m_params.SetProceedWithoutScrewAccessVisible(ImplantOf(Tooth()));
    // On only if no tooth has its channel enabled: with two screwed teeth, enabling either one
    // turns it off.
    m_params.SetProceedWithoutScrewAccessEmit(
        std::ranges::none_of(teeth, [this](int tooth) { return Channel(tooth)->params.ExtendTube; }), false);
    ShowHandles(*now);
}

/// Over an implant they keep to what leads to its screw.
void ScrewsPanel::ShowHandles(const abutments::Plan& plan) {
    const xMeshLabel* const access = Find(WaxupBridge::ScrewAccess);
    // With no implant to lead to, the channel is moved freely like any other object.
    if (!ImplantOf(Tooth())) return MoveByHandles(access);
    auto* const tool = StartStepTool<xCrownBridgeAbutmentsWidget>(access);
    if (!tool) return;
    if (!plan.params.ExtendTube) return tool->GetChannel().Hide();
    tool->GetChannel().SetChannel(plan.seat, plan.channel, m_params.GetLimits(plan.channel));
    tool->GetChannel().Released = [this, tooth = Tooth()](const TPillarParams& moved) {
        // Passing true is right here because the handles are shown only for an enabled channel,
        // see the return above.
        dispatch([=, this] { Apply(tooth, true, moved); });
    };
}
