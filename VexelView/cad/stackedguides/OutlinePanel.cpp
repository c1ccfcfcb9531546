/*
 * Lets the user draw a border on a plane and stores it in the design. The step decides at
 * construction which plane, outline and tolerance are used: those of the reinforcement, or else
 * the guide's outline on the scallop or carrier plane. A stored outline is put back into the
 * drawing tool as a few handles. The curve itself lives in the tool until MayGoOn reads it and
 * writes it to the design.
 */
#include "VexelView/cad/stackedguides/OutlinePanel.h"

#include <QVBoxLayout>

#include "VexelCAD/reconstructions/stackedguides/Natural.h"
#include "VexelCAD/reconstructions/stackedguides/Reinforcement.h"
#include "VexelCAD/tools/area/xDrawSurgicalGuideWidget.h"
#include "VexelView/cad/workflows/StepTool.h"

using namespace StackedGuideWorkflow;

OutlinePanel::OutlinePanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent)
    : StackedPanel(workflow, form, parent) {
    const StackedGuideDesign design = Design();
    const bool strengthens = design.step == ReinforcementOutline, isScallop = design.step == ScallopGuideOutline;
    m_params.SetToleranceOffsetEmit(strengthens ? design.reinforcementTolerance : design.outlineTolerance, false);
    m_params.SetToleranceOffsetVisible(!isScallop);
    m_params.SetSubtractPillarsVisible(design.isReduction);
    m_params.SetSubtractPillarsEmit(design.opensCarrier, false);
    m_params.SubtractPillars.ChangedCallback = [this](bool now, bool) {
        const Act<StackedGuideDesign> take = [now](StackedGuideDesign& own, Job&) -> Status {
            return own.opensCarrier = now, Status();
        };
        dispatch([this, take] { Change(tr("Subtract Pillars"), {take}); });
    };
    if (strengthens || isScallop)
        m_params.SetHelpText(strengthens ? tr("Draw the border of the slot for the reinforcement, on the plane.")
                                         : tr("Draw the border of the guide around the ridge, on the plane."));
    const std::vector<ml::vec3f>& outline = strengthens ? design.reinforcementOutline : design.outline;
    // The tool is looked up at each press, as none may be running by then.
    m_params.ResetCurve.InvokeCallback = [this] {
        if (Tool()) Tool()->GetArea().ClearSelection();
    };
    auto* const tool = StartStepTool<xDrawSurgicalGuideWidget>(Find(strengthens ? ReinforcementPlane
                                                                    : isScallop ? ScallopPlane
                                                                                : CarrierPlane));
    constexpr std::size_t Handles = 24;
    if (tool && outline.size() > Handles) {
        std::vector<ml::vec3d> places;
        // Spreads the handles evenly over the stored points: of 240 points every tenth is taken,
        // from 0 to 230, and of 100 points 0, 4, 8, 12, 16 and so on up to 95. Outlines of 24
        // points or fewer aren't put back.
        for (std::size_t i = 0; i < Handles; ++i) places.emplace_back(outline[i * outline.size() / Handles]);
        tool->GetArea().GetCurve().SetControlPoints(places, true);
    }
    AddControls(m_params);
    m_items->addStretch();
}

OutlinePanel::~OutlinePanel() {
    EndStepTool<xDrawSurgicalGuideWidget>();
    // The controls work on m_params, which is destroyed before the base class would delete its
    // child widgets, so they have to go here.
    for (QWidget* const controls : m_controls) delete controls;
}

xDrawSurgicalGuideWidget* OutlinePanel::Tool() const {
    return FindStepTool<xDrawSurgicalGuideWidget>();
}

/// Without a curve the step itself tells what is missing.
bool OutlinePanel::MayGoOn() {
    std::vector<ml::vec3f> outline;
    if (Tool() && Tool()->GetArea().IsSelectionValid())
        if (const auto borders = Tool()->GetArea().GetBorders(); !borders.empty()) outline = borders.front().front();
    // The tolerance is stored together with the outline, as changing its number alone writes
    // nothing to the design.
    return Change(tr("Prosthesis Outline"), {SetOutline(outline, m_params.ToleranceOffset.Value)});
}
