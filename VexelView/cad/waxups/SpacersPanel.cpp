/*
 * Sets the size of the spacers and, where there are locators, the edge at which a spacer ends.
 * Sizes go to the workflow when the user applies them. Line() starts or ends the tool for clicking
 * an edge, depending on the button and the chosen tooth, and a clicked place becomes a margin
 * step, after which Line() loads the lines again.
 */
#include "VexelView/cad/waxups/SpacersPanel.h"

#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/tools/barparts/xBarLocatorMarginLinesWidget.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/pages/PageForm.h"

namespace {

// Unchecked: holds only for workflows whose designs are SpacerBridgeDesign.
const SpacerBridgeDesign& Own(const Design& design) {
    return static_cast<const SpacerBridgeDesign&>(design);
}

}  // namespace

SpacersPanel::SpacersPanel(CrownReconstruction& workflow, QWidget* parent) : CrownPanel(workflow, parent) {
    const auto designs = static_cast<const xReconstruction&>(workflow).Take();
    const SpacerBridgeDesign& known = Own(*designs.front());
    m_params.SetHeightEmit(known.spacerHeight, false);
    // The design keeps radii while the panel shows diameters: a radius of 1.5 is shown as 3 and
    // halved again on Apply.
    m_params.SetBottomDiameterEmit(2 * known.spacerRadius, false);
    m_params.SetTopDiameterEmit(2 * known.spacerTop, false);
    m_params.Apply.InvokeCallback = [this] {
        dispatch([this] {
            Change(tr("Spacer Construction"),
                   {SpacerBridge::SetSpacers(m_params.BottomDiameter.Value / 2, m_params.TopDiameter.Value / 2,
                                             m_params.Height.Value)});
        });
    };
    AddControls(m_params);
    const auto hasLocator = [&](const auto& design) {
        return std::ranges::any_of(design->meshes,
                                   [](const auto& own) { return own.first.first == SpacerBridge::Locator; });
    };
    m_line = page::Button(m_items, "btnLocatorMarginLines", tr("Margin Lines"), true);
    m_line->setToolTip(tr("The spacer ends at the edge of its locator that you click."));
    // Decided once, when the panel is made, and for all designs: a single locator in either is
    // enough.
    m_line->setVisible(std::ranges::any_of(designs, hasLocator));
    connect(m_line, &QToolButton::toggled, this, &SpacersPanel::Line);
    m_items->addStretch();
    ShowTeeth();
}

SpacersPanel::~SpacersPanel() {
    EndStepTool<xBarLocatorMarginLinesWidget>();
}

void SpacersPanel::OnToothChosen() {
    // The tool sits on one locator, so it has to be started again for the newly chosen tooth.
    if (m_line->isChecked()) Line(true);
}

void SpacersPanel::Line(bool on) {
    const xMeshLabel* const locator = Find(SpacerBridge::Locator);
    // A tooth without a locator ends the tool but leaves the button checked, so the tool comes
    // back with the next tooth that has one.
    if (!on || !locator) return EndStepTool<xBarLocatorMarginLinesWidget>();
    auto* const tool = StartStepTool<xBarLocatorMarginLinesWidget>(locator);
    if (!tool) return;
    std::vector<std::vector<ml::vec3f>> lines;
    for (const auto& design : static_cast<const xReconstruction&>(m_workflow).Take()) {
        const SpacerBridgeDesign& own = Own(*design);
        // Only teeth listed in lineRadii count, and of those only the ones with a stored margin.
        for (const auto& [tooth, radius] : own.lineRadii)
            if (const auto line = own.margins.find(tooth); line != own.margins.end())
                lines.push_back(line->second.points);
        if (const auto foot = SpacerBridge::FindFoot(own, Tooth()))
            tool->SetLocator(*foot, {locator->GetActor()}, lines);
    }
    tool->Defined = [this, tooth = Tooth()](const ml::vec3f& place) {
        dispatch([=, this] {
            // The lines are loaded again only if the change was made; the tool then shows the new
            // one.
            if (Change(tr("Margin Line"), {SpacerBridge::SetMargin(tooth, place)})) Line(true);
        });
    };
}
