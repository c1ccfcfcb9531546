/*
 * Shows a choice of surface above the tool panel of the step, and swaps the surface beneath those
 * tools. Take removes the tool panel, changes the design and opens the panel again. For the
 * natural undercut only that step's own anatomy is replaced; otherwise the scan, its jaw and the
 * plan change together.
 */
#include "VexelView/cad/stackedguides/ScanPanel.h"

#include <QVBoxLayout>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/engine/WithoutScraps.h"
#include "VexelCAD/reconstructions/stackedguides/Natural.h"
#include "VexelView/cad/guides/GuidePanel.h"
#include "VexelView/cad/guides/GuideSupports.h"
#include "VexelView/cad/stackedguides/SourceChoice.h"
#include "VexelView/cad/stackedguides/StackedMaterial.h"
#include "VexelView/cad/workflows/JawView.h"
#include "foundation/widgets/Succeeded.h"

using namespace StackedGuideWorkflow;

ScanPanel::ScanPanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent, const char* tools)
    : StackedPanel(workflow, form, parent), m_name(tools) {
    const StackedGuideDesign design = Design();
    m_items->addWidget(
        new SourceChoice(workflow,
                         {.name = "cmbScan",
                          .import = design.step == EditObject ? tr("Import Object") : tr("Import Blockout Model"),
                          .kind = design.jaw == xDocument::Maxilla ? SourceScans::UpperJaw : SourceScans::LowerJaw,
                          .now = design.Shared(design.step == NaturalUndercut ? NaturalAnatomy : Roles::Model),
                          .take = [this](const MeshPtr& scan, const auto& originals) { return Take(scan, originals); }},
                         form, this));
    OpenTools();
}

ScanPanel::~ScanPanel() {
    delete m_tools;
}

void ScanPanel::OpenTools() {
    m_items->addWidget(m_tools = WorkflowPanels::Open(m_name, m_workflow, m_form, this), 1);
}

bool ScanPanel::MayGoOn() {
    // The tool panel is known only as a widget, so this asks at run time whether it has a say. A
    // panel that hasn't, or none at all, lets the user go on.
    auto* const asks = dynamic_cast<AsksBeforeNext*>(m_tools);
    return !asks || asks->MayGoOn();
}

bool ScanPanel::Take(const MeshPtr& scan, const std::vector<TSurface*>& originals) {
    const QString what = tr("Select Object");
    if (Design().step == NaturalUndercut) {
        // The pointer is null before the panel is deleted, so nothing can reach a dead panel
        // during the change.
        delete std::exchange(m_tools, nullptr);
        const bool isTaken = Change(what, {SetNaturalAnatomy(WithoutScraps(scan))});
        OpenTools();
        return isTaken;
    }
    // A surface that isn't in the plan is for the same jaw.
    const bool isUpper =
        originals.empty() ? Design().jaw == xDocument::Maxilla : IsForUpperJaw(m_form, *originals.front());
    // The plan is taken before anything is removed, so a failure here leaves the tools and the
    // design as they were.
    const auto plan = stackedmaterial::TakePlan(m_form, isUpper);
    if (!Succeeded(plan, what)) return false;
    delete std::exchange(m_tools, nullptr);
    const bool isTaken =
        Change(what, {SetScan(WithoutScraps(scan), isUpper ? xDocument::Maxilla : xDocument::Mandible, *plan)});
    if (isTaken) {
        std::vector<TSurface*> sources = originals;
        sources.push_back(FindProsthesis(m_form));
        stackedmaterial::KeepSources(m_workflow, sources, isUpper, m_form);
        // The design is asked again, as the new scan may belong to the other jaw.
        LookAtJaw(Design().jaw);
    }
    // Also after a failed change, since the tools were removed above.
    OpenTools();
    return isTaken;
}
