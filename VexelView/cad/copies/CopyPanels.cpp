#include "VexelView/cad/copies/CopyPanels.h"

#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/reconstructions/copies/CopyScans.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"
#include "VexelCAD/reconstructions/steps/Roles.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"
#include "VexelCAD/tools/handles/xTransformSelectionWidget.h"
#include "VexelCAD/tools/registration/TMatchingWidgetParams.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/xError.h"

namespace {

/// The jaws' scans are brought onto others. Those that match surely need no hand.
class MatchingPanel : public QWidget {
public:
    MatchingPanel(const xReconstruction& workflow, const Role& still, const QString& help, QWidget* parent)
        : QWidget(parent) {
        auto* const column = new QVBoxLayout(this);
        column->setContentsMargins(0, 0, 0, 0);
        page::Text(column, "lblMatchingHelp", help)->setWordWrap(true);
        std::vector<std::array<const xMeshLabel*, 2>> pairs;
        for (const int jaw : {xDocument::Mandible, xDocument::Maxilla}) {
            const xMeshLabel *const from = workflow.Find({Roles::Model, 0}, jaw), *const to =
                                                                                      workflow.Find({still, 0}, jaw);
            if (from && to) pairs.push_back({from, to});
        }
        if (!pairs.empty()) {
            auto* const params = new TMatchingWidgetParams;
            params->FillPairs(pairs);
            auto* const tools = new TActiveToolWidget(params, this);
            params->setParent(tools);
            column->addWidget(tools);
        }
        column->addStretch();
        if (TurnsTo(0)) LookFromFront();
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

}  // namespace

void RegisterCopyPanels() {
    WorkflowPanels::Register("MatchingWaxup", [](xReconstruction& workflow, TMainForm&, QWidget* parent) -> QWidget* {
        return new MatchingPanel(workflow, WaxupWorkflow::Waxup,
                                 QObject::tr("The scan with the scan bodies has to lie on the waxup. Next Step matches "
                                             "them. Where that fails, match them here."),
                                 parent);
    });
    WorkflowPanels::Register("MatchingModel", [](xReconstruction& workflow, TMainForm&, QWidget* parent) -> QWidget* {
        return new MatchingPanel(workflow, CopyScans::HeldMarkers,
                                 QObject::tr("The scan bodies of the jaw have to lie where the old prosthesis holds "
                                             "them. If they don't, match them here, or register new ones: the jaw then "
                                             "goes to its place by them."),
                                 parent);
    });
    WorkflowPanels::Register("CopyOrientation", [](xReconstruction& workflow, TMainForm&, QWidget* parent) -> QWidget* {
        return new OrientationPanel(workflow, parent);
    });
}
