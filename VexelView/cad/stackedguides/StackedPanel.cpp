/*
 * Gives the panels of the steps their common base: access to the design, changes that report
 * failure, the list of prostheses and the colouring of a chosen body. The design is read from the
 * workflow at each call and never cached here, so a panel sees the effect of its own changes and
 * of undo. Derived panels fill the layout m_items from top to bottom.
 */
#include "VexelView/cad/stackedguides/StackedPanel.h"

#include <QVBoxLayout>

#include "VexelCAD/document/drawing/xGlobalSettings.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/reconstructions/stackedguides/OsteotomyGuides.h"
#include "VexelView/cad/stackedguides/SourceChoice.h"
#include "VexelView/cad/workflows/JawView.h"
#include "foundation/widgets/Succeeded.h"

using StackedGuideWorkflow::Prosthesis;

StackedPanel::StackedPanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent)
    : QWidget(parent), m_workflow(workflow), m_form(form), m_items(new QVBoxLayout(this)) {
    m_items->setContentsMargins(0, 0, 0, 0);
    LookAtJaw(Design().jaw);
}

StackedPanel::~StackedPanel() = default;

bool StackedPanel::Change(const QString& what, const std::vector<Act<StackedGuideDesign>>& acts) {
    return Succeeded(m_workflow.Change(what, acts), what);
}

QWidget* StackedPanel::ChooseProsthesis(const StackedGuideDesign& design,
                                        const std::function<bool(const MeshPtr&)>& take) {
    return ChooseProsthesis("cmbProsthesis", tr("Import Prosthesis"), design.Shared(Prosthesis), take);
}

QWidget* StackedPanel::ChooseProsthesis(const char* name, const QString& import, const MeshPtr& now,
                                        const std::function<bool(const MeshPtr&)>& take) {
    // The jaw of the design decides which kind of scan is listed. The list also reports the
    // original surfaces, which are dropped here because `take` needs only the mesh.
    return new SourceChoice(m_workflow,
                            {.name = name,
                             .import = import,
                             .kind = Design().jaw == xDocument::Maxilla ? SourceScans::UpperWaxup : SourceScans::Waxup,
                             .now = now,
                             .take = [take](const MeshPtr& chosen, const auto&) { return take(chosen); }},
                            m_form, this);
}

void StackedPanel::MarkChosen(const Role& role, int number) const {
    if (!xDocument::GetInstance()) return;
    // Goes through all bodies of the role, so the one marked before gets its palette colour back
    // without being remembered.
    for (const int one : StackedGuideWorkflow::BodiesOf(Design(), role))
        if (xMeshLabel* const object = Find(role, one))
            object->SetColor(one == number ? xGlobalSettings::CurveEditHoverColor : xColor::Palette(role.type), false);
    xDocument::GetDocumentState()->SceneRefresh();
}

// The widget reads `params` for as long as it exists. Left to Qt it would be deleted in the
// destructor of QWidget, after the members of the derived panel are gone, so it is also noted in
// m_controls for earlier deletion.
void StackedPanel::AddControls(QObject& params) {
    m_items->addWidget(m_controls.emplace_back(new TActiveToolWidget(&params, this)));
}
