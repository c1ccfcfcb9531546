#include "VexelView/cad/splints/SplintPanels.h"

#include <QFileInfo>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/reconstructions/splints/SplintWorkflow.h"
#include "VexelView/cad/dentures/BasePanel.h"
#include "VexelView/cad/dentures/ProtectFit.h"
#include "VexelView/cad/smile/ContactsBar.h"
#include "VexelView/cad/smile/OcclusalCut.h"
#include "VexelView/cad/splints/TMJPanel.h"
#include "VexelView/cad/splints/WallPanel.h"
#include "VexelView/cad/workflows/ExportParts.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/ObjectPanel.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/cad/workflows/ToPlan.h"
#include "VexelView/cad/workflows/ToolPage.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "foundation/files/WriteFile.h"

using namespace SplintWorkflow;

namespace {

class SplintBasePanel : public DentureBasePanel, public AsksBeforeNext {
public:
    SplintBasePanel(xReconstruction& workflow, QWidget* parent) : DentureBasePanel(workflow, parent, true) {}

    /// Jaws without a base get it as its border is drawn.
    bool MayGoOn() override {
        std::vector<int> jaws{Shown()};  // what was drawn there isn't kept yet
        for (const DentureDesign& design : DentureWorkflow::Take(m_workflow))
            if (design.jaw != Shown()) jaws.push_back(design.jaw);
        for (const int jaw : jaws) {
            if (IsMade(jaw)) continue;
            if (jaw != Shown()) Open(jaw);
            if (auto* const tool = FindStepTool<xDentureWidget>()) tool->Finish();
            if (!IsMade(jaw)) return false;
        }
        return true;
    }

private:
    bool IsMade(int jaw) const { return DentureWorkflow::TakeJaw(m_workflow, jaw).Mesh(DentureWorkflow::Plate); }
};

/// The other jaw would cover it.
QWidget* MakeSplintPanel(xVisualObject& splint, QWidget* parent) {
    const int jaw = splint.GetMaxilla() ? xDocument::Maxilla : xDocument::Mandible;
    if (const auto* const own = dynamic_cast<xReconstruction*>(xDocument::GetInstance()->GetActiveReconstruction())) {
        ShowOneJaw(own->GetCurrent(), jaw);
        if (auto* const other = own->GetCurrent().Find({SetupWorkflow::OtherJaw, 0}, jaw))
            other->SetVisibility(false, false);
        LookAtJaw(jaw);
    }
    return MakeEditPanel(splint, parent);
}

QWidget* MakeModelationPanel(xReconstruction& workflow, TMainForm& form, QWidget* parent) {
    auto* const panel = new QWidget(parent);
    auto* const column = new QVBoxLayout(panel);
    column->setContentsMargins(0, 0, 0, 0);
    const auto bite = [](const xReconstruction& own, int jaw) {
        return OtherJawInBite(own.GetArticulator().get(), jaw);
    };
    column->addWidget(new ContactsBar(workflow, Splint, panel, bite));
    auto& own = dynamic_cast<SetupReconstruction&>(workflow);
    const auto thinnest = std::make_shared<std::vector<ml::vec3f>>();
    const auto cut = [&own, thinnest](float offset, float roundness, std::shared_ptr<int> jaws) {
        thinnest->clear();
        return CutOcclusal(own.Take(), offset, roundness, std::move(jaws), thinnest);
    };
    const auto cutFree = [](float gap, float, std::shared_ptr<int> jaws) {
        return CutApproximal(gap, std::move(jaws));
    };
    const float gap = static_cast<const DentureDesign&>(*workflow.Take().front()).Offset;
    for (OcclusalCut* const cutting : {new OcclusalCut(own, form, cut, panel),
                                       new OcclusalCut(own, form, cutFree, panel,
                                                       {"btnCutApproximal", QObject::tr("Cut Approximal"),
                                                        QObject::tr("No splint reaches into its own jaw."), gap})}) {
        cutting->Refused = [thinnest] {
            if (!thinnest->empty()) LookAt(*thinnest, AroundTooth);
        };
        column->addWidget(cutting);
    }
    for (const auto& one : workflow.Take()) {
        const auto& design = static_cast<const DentureDesign&>(*one);
        ProtectFit(workflow.Find({Splint, 0}, design.jaw), design.Mesh(Roles::BlockoutSurface), design.Offset);
    }
    column->addWidget(WorkflowPanels::Open("SplintTools", workflow, form, panel), 1);
    return panel;
}

void ExportSplints(xReconstruction& workflow, TMainForm& form) {
    std::vector<ExportPart> parts;
    for (const SetupDesign& design : dynamic_cast<SetupReconstruction&>(workflow).Take()) {
        const MeshPtr body = design.Shared(Splint);
        if (!body) continue;
        const QString name = design.jaw == xDocument::Maxilla ? "Maxilla" : "Mandible";
        parts.push_back(ExportPart::Stl(name, body));
        if (workflow.GetElementName() == Table.element)
            parts.push_back({'_' + name + ".xml", [design](const QString& path) {
                                 return WriteFile(path, MakeInfo(design, QFileInfo(path).completeBaseName() + ".stl"));
                             }});
    }
    ExportParts(workflow, parts, form);
}

}  // namespace

void RegisterSplintPanels() {
    RegisterTMJPanel();
    RegisterTryInPanels();
    WorkflowPanels::Register("SplintBase", [](xReconstruction& workflow, TMainForm&, QWidget* parent) -> QWidget* {
        return new SplintBasePanel(workflow, parent);
    });
    RegisterToolPage("SplintTools", {.object =
                                         [](const xReconstruction& workflow, int jaw) {
                                             return workflow.Find({Splint, 0}, jaw);
                                         },
                                     .nothing = QObject::tr("Gingiva base has to be created first."),
                                     .panel = MakeSplintPanel});
    WorkflowPanels::Register("SplintModelation", MakeModelationPanel);
    for (const auto* const table : {&Table, &OrthoticTable}) {
        WorkflowPanels::RegisterExport(table->element, Splint, ExportSplints);
        WorkflowPanels::RegisterEnd(table->element, [](xReconstruction& workflow, TMainForm& form) {
            ToPlan(workflow, form, {{Splint, workflow.GetName()}},
                   QObject::tr("The splint is in the plan. Its file is written on the export page."), true);
        });
    }
}
