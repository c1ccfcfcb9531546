#include "VexelView/cad/copies/CopyPanels.h"

#include <vtkMatrix4x4.h>

#include <QComboBox>
#include <QMenu>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/reconstructions/copies/CompareWorkflow.h"
#include "VexelCAD/reconstructions/copies/CopyScans.h"
#include "VexelCAD/reconstructions/copies/CopyWorkflow.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"
#include "VexelCAD/reconstructions/steps/Roles.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"
#include "VexelCAD/tools/base/EditTools.h"
#include "VexelCAD/tools/handles/xTransformSelectionWidget.h"
#include "VexelCAD/tools/registration/RegistrationError.h"
#include "VexelCAD/tools/registration/TMatchingWidgetParams.h"
#include "VexelCAD/views/menu/ObjectMenu.h"
#include "VexelView/cad/copies/ExportOptions.h"
#include "VexelView/cad/copies/xCustomMarginLineWidget.h"
#include "VexelView/cad/crowns/CrownMenu.h"
#include "VexelView/cad/workflows/JawButtons.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/ObjectPanel.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

namespace {

/// The jaws' scans are brought onto others. Those that match surely need no hand.
class MatchingPanel : public QWidget {
public:
    using Pairs = std::vector<std::array<const xMeshLabel*, 2>>;

    /// `hollow`: each first one fits into the second one.
    MatchingPanel(const Pairs& pairs, const QString& help, QWidget* parent, bool hollow = false) : QWidget(parent) {
        auto* const column = new QVBoxLayout(this);
        column->setContentsMargins(0, 0, 0, 0);
        page::Text(column, "lblMatchingHelp", help)->setWordWrap(true);
        if (!pairs.empty()) {
            auto* const params = new TMatchingWidgetParams;
            params->FillPairs(pairs);
            if (hollow) params->OfferCoping();
            auto* const tools = new TActiveToolWidget(params, this);
            params->setParent(tools);
            column->addWidget(tools);
        }
        column->addStretch();
        if (TurnsTo(0)) LookFromFront();
    }

    static Pairs FindModels(const xReconstruction& workflow, const Role& still) {
        Pairs pairs;
        for (const int jaw : {xDocument::Mandible, xDocument::Maxilla}) {
            const xMeshLabel *const from = workflow.Find({Roles::Model, 0}, jaw), *const to =
                                                                                      workflow.Find({still, 0}, jaw);
            if (from && to) pairs.push_back({from, to});
        }
        return pairs;
    }
    static Pairs FindDentures(const xReconstruction& workflow) {
        Pairs pairs;
        for (const auto& design : workflow.Take()) {
            const xMeshLabel *const denture = workflow.Find({WaxupWorkflow::Waxup, 0}, design->jaw),
                                    *const reference = workflow.Find({CopyWorkflow::Reference, 0}, design->jaw);
            if (denture && reference) pairs.push_back({denture, reference});
        }
        return pairs;
    }
    static Pairs FindGenerics(const xReconstruction& workflow) {
        Pairs pairs;
        const xMeshLabel* const reference = workflow.Find({Roles::Model, 0});
        for (const xMeshLabel* const compared : TakeGenerics(workflow))
            if (reference) pairs.push_back({compared, reference});
        return pairs;
    }
    static std::vector<xMeshLabel*> TakeGenerics(const xReconstruction& workflow) {
        std::vector<xMeshLabel*> all;
        for (const auto& design : workflow.Take())
            for (const auto& [part, mesh] : design->meshes)
                if (xMeshLabel* const object = part.first == CompareWorkflow::Generic ? workflow.Find(part) : nullptr)
                    all.push_back(object);
        return all;
    }
};

/// All scans are moved as one.
class OrientationPanel : public QWidget, public AsksBeforeNext {
public:
    OrientationPanel(const xReconstruction& workflow, QWidget* parent) : QWidget(parent) {
        auto* const column = new QVBoxLayout(this);
        column->setContentsMargins(0, 0, 0, 0);
        auto* const controls = new TActiveToolWidget(this);
        controls->SetEnabledFor({xTransformSelectionWidget::Kind});
        column->addWidget(controls);
        column->addStretch();
        QVariantList all;
        for (const xVisualObject* const object : workflow.GetStepObjects()) all << object->GetId();
        if (all.isEmpty()) return;
        auto parameters = std::make_unique<xObject>();
        parameters->SetProperty("Objects", all);
        parameters->SetProperty("MeshLabel", all.first());  // when it is the only one
        parameters->SetProperty("OfWorkflow", true);
        xDocument::GetInputMode()->SetTool(xTransformSelectionWidget::Kind, std::move(parameters), TToolLayer::Default,
                                           true, nullptr, true);
    }
    ~OrientationPanel() override { EndStepTool<xTransformSelectionWidget>(); }

    bool MayGoOn() override {
        return xError::ShowError(tr("Is(Are) scan(s) aligned according to the annotation head?"),
                                 tr("Scan(s) alignment"), true, this, true) == 0;
    }
};

/// Works on one of the step's models at a time, which is seen alone.
class FreeformModelsPanel : public QWidget {
public:
    FreeformModelsPanel(const xReconstruction& workflow, QWidget* parent)
        : QWidget(parent), m_column(new QVBoxLayout(this)), m_list(Named(new QComboBox, "cmbObject")) {
        m_column->setContentsMargins(0, 0, 0, 0);
        m_column->addWidget(m_list);
        for (const xVisualObject* const object : workflow.GetStepObjects()) {
            m_all.push_back(object->GetId());
            m_list->addItem(object->GetDisplayText(), object->GetId());
        }
        connect(
            m_list, qOverload<int>(&QComboBox::currentIndexChanged), this, [this] { Open(); }, Qt::QueuedConnection);
        Open();
    }

private:
    void Open() {
        if (const auto& input = xDocument::GetInputMode()) input->ResetTool(TToolLayer::Default);
        delete std::exchange(m_tools, nullptr);
        const int chosen = m_list->currentData().toInt();
        for (const int id : m_all)
            if (xVisualObject* const object = xDocument::GetInstance()->GetVisualObjectById(id)) {
                object->SetVisibility(id == chosen, false);
                if (id == chosen) m_column->addWidget(m_tools = MakeEditPanel(*object, this), 1);
            }
        xDocument::GetDocumentState()->SceneRepaint();
    }

    QVBoxLayout* m_column;
    QComboBox* m_list;
    std::vector<int> m_all;
    QWidget* m_tools = nullptr;
};

/// The user draws around the side of each denture that lies on the gum.
class MarginLinePanel : public QWidget, public AsksBeforeNext {
public:
    MarginLinePanel(xReconstruction& workflow, QWidget* parent) : QWidget(parent), m_workflow(workflow) {
        auto* const column = new QVBoxLayout(this);
        column->setContentsMargins(0, 0, 0, 0);
        std::vector<int> jaws;
        for (const auto& design : workflow.Take()) jaws.push_back(design->jaw);
        column->addWidget(m_jaws = new JawButtons(
                              jaws, [this](int jaw) { MayGoOn() ? Open(jaw) : m_jaws->Check(m_jaw); }, this));
        page::Text(
            column, "lblMarginLineHelp",
            tr("Draw a closed line on the denture, around the side that lies on the gum, or paint that side. Turn the "
               "view until you see it."))
            ->setWordWrap(true);
        column->addWidget(new TActiveToolWidget(this));
        column->addStretch();
        Open(jaws.front());
    }
    ~MarginLinePanel() override { EndStepTool<xCustomMarginLineWidget>(); }

    /// What was drawn before stays when there is nothing new.
    bool MayGoOn() override {
        auto* const tool = FindStepTool<xCustomMarginLineWidget>();
        if (!tool || !tool->GetArea().IsSelectionValid()) return true;
        const std::vector<float> sides = tool->GetArea().GetScalars();
        const QString what = tr("Denture Margin Line");
        return Succeeded(m_workflow.Change(what, {Workflow<CopyDesign>::Any(CopyScans::SetInside(m_jaw, sides))}),
                         what);
    }

private:
    void Open(int jaw) {
        m_jaw = jaw;
        m_jaws->Check(jaw);
        ShowOneJaw(m_workflow, jaw);
        StartStepTool<xCustomMarginLineWidget>(m_workflow.Find({WaxupWorkflow::Waxup, 0}, jaw));
    }

    xReconstruction& m_workflow;
    JawButtons* m_jaws;
    int m_jaw = -1;
};

/// One window after the other, for each thing that is compared.
void ShowDifferences(xReconstruction& workflow, TMainForm& form) {
    const xMeshLabel* const reference = workflow.Find({Roles::Model, 0});
    const QString disclaimer = QObject::tr(
        "This function should be intended as simple comparison of values that have to be evaluated by the clinical "
        "before to proceed with any kind of operation. The result values can't be used as conformity approval to "
        "proceed.");
    if (!reference || xError::ShowError(disclaimer, QObject::tr("Compare Disclaimer"), true, &form) != 0) return;
    const vtkNew<vtkMatrix4x4> inPlace;
    for (const xMeshLabel* const compared : MatchingPanel::TakeGenerics(workflow))
        ShowRegistrationErrorDialog(*compared, *reference, inPlace);
}

/// The old prosthesis can be replaced or moved before the bar is made for it.
void AddWaxupEntries(QMenu& menu, const xVisualObject& object) {
    for (const auto& known : xDocument::GetInstance()->GetReconstructions()) {
        const auto* const workflow = dynamic_cast<const xReconstruction*>(known.get());
        if (!workflow || !IsCopy(*workflow) || !workflow->Panel().startsWith("Waxup")) continue;
        for (const auto& design : workflow->Take()) {
            const int jaw = design->jaw;
            if (workflow->Find({WaxupWorkflow::Waxup, 0}, jaw) != &object) continue;
            AddScanEntries(menu, object.GetId(), [id = workflow->GetId(), jaw](const MeshPtr& scan) {
                auto* const found = dynamic_cast<xReconstruction*>(xDocument::GetInstance()->GetReconstructionById(id));
                const QString what = QObject::tr("Replace");
                const Act<Design> replace = [=](Design& own, Job&) -> Status {
                    if (own.jaw == jaw) own.meshes[{WaxupWorkflow::Waxup, 0}] = scan;
                    return {};
                };
                if (found) Succeeded(found->Change(what, {Workflow<Design>::Any(replace)}), what);
            });
        }
    }
}

}  // namespace

void RegisterCopyPanels() {
    OfferObjectEntries(AddWaxupEntries);
    OfferExportOptions();
    RegisterMeshTool<xCustomMarginLineWidget>();
    WorkflowPanels::Register("MatchingWaxup", [](xReconstruction& workflow, TMainForm&, QWidget* parent) -> QWidget* {
        return new MatchingPanel(MatchingPanel::FindModels(workflow, WaxupWorkflow::Waxup),
                                 QObject::tr("The scan with the scan bodies has to lie on the waxup. Next Step matches "
                                             "them. Where that fails, match them here."),
                                 parent, workflow.GetElementName() == CopyWorkflow::FromDenture().element);
    });
    WorkflowPanels::Register("MatchingDenture", [](xReconstruction& workflow, TMainForm&, QWidget* parent) -> QWidget* {
        return new MatchingPanel(MatchingPanel::FindDentures(workflow),
                                 QObject::tr("Match the denture with what it is to lie on."), parent);
    });
    WorkflowPanels::Register("MatchingModel", [](xReconstruction& workflow, TMainForm&, QWidget* parent) -> QWidget* {
        return new MatchingPanel(MatchingPanel::FindModels(workflow, CopyScans::HeldMarkers),
                                 QObject::tr("The scan bodies of the jaw have to lie where the old prosthesis holds "
                                             "them. If they don't, match them here, or register new ones: the jaw then "
                                             "goes to its place by them."),
                                 parent);
    });
    WorkflowPanels::Register("ScanOrientering", [](xReconstruction& workflow, TMainForm&, QWidget* parent) -> QWidget* {
        return new OrientationPanel(workflow, parent);
    });
    WorkflowPanels::Register("MatchingGenerics",
                             [](xReconstruction& workflow, TMainForm&, QWidget* parent) -> QWidget* {
                                 return new MatchingPanel(MatchingPanel::FindGenerics(workflow),
                                                          QObject::tr("Match each object with the reference."), parent);
                             });
    WorkflowPanels::Register("FreeformModels", [](xReconstruction& workflow, TMainForm&, QWidget* parent) -> QWidget* {
        return new FreeformModelsPanel(workflow, parent);
    });
    WorkflowPanels::Register("DentureMarginLine",
                             [](xReconstruction& workflow, TMainForm&, QWidget* parent) -> QWidget* {
                                 return new MarginLinePanel(workflow, parent);
                             });
    WorkflowPanels::RegisterEnd(CompareWorkflow::Table().element, ShowDifferences);
}
