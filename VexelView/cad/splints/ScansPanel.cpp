#include "VexelView/cad/splints/ScansPanel.h"

#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/reconstructions/splints/TryInGuide.h"
#include "VexelCAD/tools/handles/xTransformSelectionWidget.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/entry/PlannerEntry.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/window/PlannerParts.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/dispatch/dispatch.h"

namespace {

class ScansPanel : public QWidget, private qv::enable_dispatch_t {
public:
    ScansPanel(const xReconstruction& workflow, QWidget* parent) : QWidget(parent) {
        for (const xVisualObject* const object : workflow.GetStepObjects()) m_scans.push_back(object->GetId());
        auto* const column = new QVBoxLayout(this);
        column->setContentsMargins(0, 0, 0, 0);
        for (const auto& [name, text, together] :
             {std::tuple("btnScanOrientering", QObject::tr("Scan Oreintering"), true),
              std::tuple("btnObjectPlacement", QObject::tr("Object Placement"), false)}) {
            m_buttons[together] = page::Button(column, name, text, true);
            connect(
                m_buttons[together], &QToolButton::clicked, this, [this, all = together](bool on) { Move(on, all); },
                Qt::QueuedConnection);
        }
        auto* const controls = new TActiveToolWidget(this);
        controls->SetEnabledFor({xTransformSelectionWidget::Kind});
        column->addWidget(controls);
        column->addStretch();
        dispatch([this] { Move(true, true); });
    }
    ~ScansPanel() override { EndStepTool<xTransformSelectionWidget>(); }

private:
    void Move(bool on, bool together) {
        EndStepTool<xTransformSelectionWidget>();
        for (const auto& [all, button] : m_buttons) button->setChecked(on && all == together);
        if (!on || m_scans.empty()) return;
        auto parameters = std::make_unique<xObject>();
        parameters->SetProperty("MeshLabel", m_scans.front());
        if (together) {
            QVariantList all;
            for (const int scan : m_scans) all << scan;
            parameters->SetProperty("Objects", all);
            parameters->SetProperty("OfWorkflow", true);
        }
        xDocument::GetInputMode()->SetTool(xTransformSelectionWidget::Kind, std::move(parameters), TToolLayer::Default,
                                           true, nullptr, true);
        if (auto* const tool = FindStepTool<xTransformSelectionWidget>(); tool && !together)
            tool->ChooseByHovering(m_scans);
    }

    std::vector<int> m_scans;
    std::map<bool, QToolButton*> m_buttons;  ///< for all as one, and for each
};

}  // namespace

void RegisterScansPanel() {
    WorkflowPanels::Register("TryInPlacement", [](xReconstruction& workflow, TMainForm&, QWidget* parent) -> QWidget* {
        return new ScansPanel(workflow, parent);
    });
    RegisterPlannerPart("try-in guides", 63, [](TMainForm& form) {
        TryInGuide::BeginsWithPlacement() = form.Services.Extra.task == PlannerTask::TryInGuide;
    });
}
