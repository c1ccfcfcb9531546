/*
 * Declares the parameters of a screw channel and the panel that edits them. The panel owns the
 * parameters, fills them from the workflow by Show() and turns their changes into workflow steps,
 * keeping no channel of its own.
 */
#pragma once

#include "VexelCAD/reconstructions/waxups/WaxupBridge.h"
#include "VexelView/cad/abutments/xScrewChannelParams.h"
#include "VexelView/cad/crowns/CrownPanel.h"

class xScrewAccessParams : public xScrewChannelParams {
    Q_OBJECT
    PARAM_SWITCH(Enabled, QObject::tr("Enable"), true, 0)
    PARAM_SWITCH(ProceedWithoutScrewAccess, QObject::tr("Proceed Without Screw Access"), false, -1)
    PARAM_SWITCH(EnableInclinedOption, QObject::tr("Enable Inclined Option"), false, 1)
    PARAM_BUTTON(SetAxisFromView, QObject::tr("Set Axis From View"), 37)
    PARAM_BUTTON(ResetOrigin, QObject::tr("Reset Origin"), 38)
    PARAM_BUTTON(ApplyToAll, QObject::tr("Apply To All"), 39)

public:
    /// Without an implant the channel leads wherever the user moves it.
    void Show(const abutments::Plan& plan, const xImplantLibraryEntry* implant, bool several);
};

/// The channel through which each crown is screwed on. Its handles move it.
class ScrewsPanel : public CrownPanel {
public:
    ScrewsPanel(CrownReconstruction& workflow, QWidget* parent);
    ~ScrewsPanel() override;

protected:
    void OnToothChosen() override { Follow(); }

private:
    bool IsDone(const CrownDesign& design, int tooth) const override;
    // Empty for a tooth without a channel. Asks the workflow each time, so the answer is current
    // after a Change().
    std::optional<abutments::Plan> Channel(int tooth) const { return WaxupBridge::FindChannel(m_workflow, tooth); }
    // Null if no implant is registered for the tooth; the panel then lets the user set the axis
    // freely.
    const xImplantLibraryEntry* ImplantOf(int tooth) const;
    std::vector<int> ScrewedTeeth() const;
    // Without `axis` the direction isn't touched, and a call that changes neither shape nor switch
    // does nothing.
    void Apply(int tooth, bool enabled, const TPillarParams& shape, const std::optional<ml::vec3f>& axis = {});
    void ApplyToAll();
    void EnableInclined(bool on);
    void EnableAll(bool on);
    void Follow();
    void ShowHandles(const abutments::Plan& plan);

    xScrewAccessParams m_params;
};
