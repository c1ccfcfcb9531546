#include "VexelView/cad/stackedguides/OutlinePanel.h"

#include <QVBoxLayout>

#include "VexelCAD/tools/area/xDrawSurgicalGuideWidget.h"
#include "VexelView/cad/workflows/StepTool.h"

using namespace StackedGuideWorkflow;

OutlinePanel::OutlinePanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent)
    : StackedPanel(workflow, form, parent) {
    const StackedGuideDesign design = Design();
    m_params.SetToleranceOffsetEmit(design.outlineTolerance, false);
    m_params.ResetCurve.InvokeCallback = [this] {
        if (Tool()) Tool()->GetArea().ClearSelection();
    };
    auto* const tool = StartStepTool<xDrawSurgicalGuideWidget>(Find(CarrierPlane));
    constexpr std::size_t Handles = 24;
    if (tool && design.outline.size() > Handles) {
        std::vector<ml::vec3d> places;
        for (std::size_t i = 0; i < Handles; ++i)
            places.emplace_back(design.outline[i * design.outline.size() / Handles]);
        tool->GetArea().GetCurve().SetControlPoints(places, true);
    }
    AddControls(m_params);
    m_items->addStretch();
}

OutlinePanel::~OutlinePanel() {
    EndStepTool<xDrawSurgicalGuideWidget>();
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
    return Change(tr("Carrier Guide Outline"), {SetOutline(outline, m_params.ToleranceOffset.Value)});
}
