/*
 * Shows the panel opened as "StackedGuides" together with two switches that are kept in the
 * design. The constructor fills the switches from the design without emitting, hangs one shared
 * callback on both and then reddens the supports that run into each other. The sites it reddened
 * stay in m_marked, from which the destructor gives them their usual colour back.
 */
#include "VexelView/cad/stackedguides/BarsPanel.h"

#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/guides/KeepOff.h"
#include "VexelCAD/reconstructions/stackedguides/Pieces.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"

using namespace StackedGuideWorkflow;

BarsPanel::BarsPanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent)
    : StackedPanel(workflow, form, parent) {
    m_items->addWidget(m_guides = WorkflowPanels::Open("StackedGuides", workflow, form, this));
    const StackedGuideDesign design = Design();
    m_params.SetSubtractAnalogHolesEmit(design.hasAnalogHoles, false);
    m_params.SetDoNotCutSleevesEmit(design.keepsSleeves, false);
    // Both switches share this callback. It ignores its arguments and reads both values, so that
    // one change writes both fields.
    const auto keep = [this](bool, bool) {
        // The values are copied when a switch is flipped, so the act doesn't need the panel when
        // it runs.
        const Act<StackedGuideDesign> take = [holes = m_params.SubtractAnalogHoles.Value,
                                              sleeves = m_params.DoNotCutSleeves.Value](StackedGuideDesign& own, Job&) {
            own.hasAnalogHoles = holes;
            own.keepsSleeves = sleeves;
            return Status();
        };
        dispatch([this, take] { Change(tr("Connectors"), {take}); });
    };
    m_params.SubtractAnalogHoles.ChangedCallback = keep;
    m_params.DoNotCutSleeves.ChangedCallback = keep;
    AddControls(m_params);
    m_items->addStretch();
    MarkCrossing();
}

BarsPanel::~BarsPanel() {
    // Members are destroyed before the QWidget base, so widgets left to their Qt parent would
    // outlive m_params.
    delete m_guides;
    for (QWidget* const controls : m_controls) delete controls;
    if (!xDocument::GetInstance()) return;
    for (const int site : m_marked)
        if (xMeshLabel* const support = Find(SleeveSupport, site))
            support->SetColor(xColor::Palette(SleeveSupport.type), false);
}

void BarsPanel::MarkCrossing() {
    const StackedGuideDesign design = Design();
    const std::vector<int> sites = SitesOf(design, false);
    // Each pair is tested once: sites 3, 5 and 8 give 3-5, 3-8 and 5-8.
    for (auto one = sites.begin(); one != sites.end(); ++one)
        for (auto other = one + 1; other != sites.end(); ++other) {
            xPolyData *const a = design.Mesh(SleeveSupport, *one), *const b = design.Mesh(SleeveSupport, *other);
            // Both partners are marked, and the set keeps a site once even if it meets several
            // others. Sites without a support mesh are passed over.
            if (a && b && Meet(a, b)) m_marked.insert({*one, *other});
        }
    for (const int site : m_marked)
        if (xMeshLabel* const support = Find(SleeveSupport, site)) support->SetColor(xColor(1, 0, 0), false);
}
