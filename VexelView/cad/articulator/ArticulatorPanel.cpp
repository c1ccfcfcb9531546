#include "VexelView/cad/articulator/ArticulatorPanel.h"

#include <QLabel>
#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/library/articulator/Placement.h"
#include "VexelCAD/reconstructions/engine/PatientMesh.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"
#include "VexelCAD/tools/articulator/xArticulatorPlacementWidget.h"
#include "VexelView/cad/articulator/CutByMovements.h"
#include "VexelView/cad/libraries/ArticulatorCatalogue.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/cad/workflows/TSelectActiveReconstructionWidget.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/Succeeded.h"

namespace {

using Simulation = xArticulatorSimulationWidget;
using Placement = xArticulatorPlacementWidget;

/// The articulator of a workflow, from its choice to the movements of the jaw in it.
class ArticulatorPanel : public QWidget, public qv::enable_dispatch_t {
public:
    ArticulatorPanel(xReconstruction& workflow, TMainForm& form, QWidget* parent);
    ~ArticulatorPanel() override;

private:
    void Setup();
    void ImportFromReconstruction();
    /// Stands it at the jaws, with what the user had changed of the place of the one before.
    void Take(std::shared_ptr<xArticulatorLibrary> chosen);
    void Start(TTool tool);
    void ShowParts(bool on) const;
    std::vector<int> PartIds() const;

    xReconstruction& m_workflow;
    TMainForm& m_form;
    QLabel* m_name;
    std::map<TTool, QToolButton*> m_tools;
    /// The tool that was on, for a panel that undo makes anew.
    static inline std::pair<unsigned long long, TTool> last{0, TTool::None};
};

ArticulatorPanel::ArticulatorPanel(xReconstruction& workflow, TMainForm& form, QWidget* parent)
    : QWidget(parent), m_workflow(workflow), m_form(form) {
    auto* const items = new QVBoxLayout(this);
    items->setContentsMargins(0, 0, 0, 0);
    m_name = page::Text(items, "lblArticulator", {});
    m_name->setWordWrap(true);
    const auto button = [&](const char* name, const QString& text, void (ArticulatorPanel::*action)()) {
        connect(page::Button(items, name, text), &QToolButton::clicked, this, action, Qt::QueuedConnection);
    };
    button("btnSetup", tr("Setup"), &ArticulatorPanel::Setup);
    button("btnImportFromReconstruction", tr("Import From Reconstruction"),
           &ArticulatorPanel::ImportFromReconstruction);
    auto* const row = new QHBoxLayout;
    items->addLayout(row);
    const auto tool = [&](const char* name, const QString& text, TTool kind) {
        m_tools[kind] = page::Button(row, name, text, true);
        connect(
            m_tools[kind], &QToolButton::clicked, this, [this, kind](bool on) { Start(on ? kind : TTool::None); },
            Qt::QueuedConnection);
    };
    tool("btnPlacement", tr("Placement"), Placement::Kind);
    tool("btnSimulation", tr("Simulation"), Simulation::Kind);
    auto* const controls = new TActiveToolWidget(this);
    controls->SetEnabledFor({Placement::Kind, Simulation::Kind});
    items->addWidget(controls);
    items->addStretch();
    ShowParts(true);
    if (m_workflow.GetArticulator() && last.first == workflow.GetHash())
        dispatch([this, kind = last.second] { Start(kind); });
}

ArticulatorPanel::~ArticulatorPanel() {
    EndStepTool<Placement>();
    EndStepTool<Simulation>();
    ShowParts(false);
}

std::vector<int> ArticulatorPanel::PartIds() const {
    std::vector<int> ids;
    const auto articulator = m_workflow.GetArticulator();
    for (std::size_t i = 0; articulator && i < articulator->parts.size(); ++i)
        if (const xMeshLabel* const part = m_workflow.GetArticulatorPart(i)) ids.push_back(part->GetId());
    return ids;
}

void ArticulatorPanel::ShowParts(bool on) const {
    const auto articulator = m_workflow.GetArticulator();
    m_name->setText(articulator ? articulator->name : tr("No articulator was chosen."));
    for (const auto& [kind, button] : m_tools) button->setEnabled(articulator != nullptr);
    for (std::size_t i = 0; articulator && i < articulator->parts.size(); ++i) {
        xMeshLabel* const part = m_workflow.GetArticulatorPart(i);
        if (!part) continue;
        part->SetColor(ColorOfArticulator(articulator->parts[i]), false);
        part->SetVisibility(on && articulator->IsShown(articulator->parts[i]), false);
    }
    if (const auto& state = xDocument::GetDocumentState()) {
        state->NotifyObjectsChange(nullptr, TVisualObjectEvent::Added, -1);
        state->SceneRepaint();
    }
}

void ArticulatorPanel::Setup() {
    const auto present = m_workflow.GetArticulator();
    auto chosen = ChooseArticulator(present.get(), window());
    if (!chosen) return;
    if (!Succeeded(chosen->LoadMeshes(), tr("Articulator Setup"))) return;
    Take(std::move(chosen));
}

void ArticulatorPanel::ImportFromReconstruction() {
    const auto* const other = dynamic_cast<xReconstruction*>(
        TSelectActiveReconstructionWidget::Ask(*xDocument::GetInstance(), tr("Import From Reconstruction"), window()));
    if (!other || other == &m_workflow) return;
    if (!other->GetArticulator()) return m_form.ShowInfo(tr("This reconstruction has no articulator."));
    Start(TTool::None);
    // It stands where it stood there: the jaws are the same patient's.
    Succeeded(m_workflow.SetArticulator(other->GetArticulator(), tr("Import From Reconstruction")), tr("Articulator"));
    ShowParts(true);
    Start(Placement::Kind);
}

void ArticulatorPanel::Take(std::shared_ptr<xArticulatorLibrary> chosen) {
    Start(TTool::None);
    const auto present = m_workflow.GetArticulator();
    if (!present || present->name != chosen->name) {
        const ArticulatedJaws jaws = FindArticulatedJaws(m_workflow);
        const xDocument& document = *xDocument::GetInstance();
        const xMeshLabel *const lower = document.GetMeshLabelById(jaws.lower.scan), *const upper =
                                                                                        document.GetMeshLabelById(
                                                                                            jaws.upper.scan);
        if (!lower || !upper) return;
        const articulator::Bite bite = articulator::FindBite(*PatientMesh(*lower), *PatientMesh(*upper));
        chosen->initialPlace = articulator::StandAt(bite, chosen->GetIncisalPoint());
        chosen->place =
            present ? present->place * present->initialPlace.Inverse() * chosen->initialPlace : chosen->initialPlace;
    }
    if (!Succeeded(m_workflow.SetArticulator(std::move(chosen), tr("Articulator Setup")), tr("Articulator Setup")))
        return;
    ShowParts(true);
    LookFromFront(40);
    std::vector<ml::vec3f> around;
    for (const int id : PartIds()) {
        const auto points = xDocument::GetInstance()->GetMeshLabelById(id)->GetMesh()->Points();
        around.insert(around.end(), points.begin(), points.end());
    }
    LookAt(around, 0);
    Start(Placement::Kind);
}

void ArticulatorPanel::Start(TTool tool) {
    last = {m_workflow.GetHash(), tool};
    for (const auto& [kind, button] : m_tools) button->setChecked(kind == tool);
    auto& input = *xDocument::GetInputMode();
    if (tool == TTool::None) {
        input.ResetTools();
        return ShowParts(true);
    }
    input.SetTool(tool, nullptr, TToolLayer::Default, true, nullptr, true);
    const ArticulatedJaws jaws = FindArticulatedJaws(m_workflow);
    if (auto* const placement = FindStepTool<Placement>()) {
        placement->Placed = [this](const teeth::ToothPose& place) {
            auto moved = std::make_shared<xArticulatorLibrary>(*m_workflow.GetArticulator());
            moved->place = place;
            Succeeded(m_workflow.SetArticulator(std::move(moved), tr("Transform Articulator")), tr("Placement"));
        };
        placement->Begin(m_workflow.GetArticulator(), PartIds(), {jaws.lower.scan, jaws.upper.scan});
    }
    if (auto* const simulation = FindStepTool<Simulation>()) {
        simulation->Changed = [this](std::shared_ptr<const xArticulatorLibrary> articulator) {
            m_workflow.KeepArticulator(std::move(articulator));
            ShowParts(true);
        };
        simulation->Cut = [this](const std::vector<teeth::ToothPose>& places) {
            const auto cut = CutByMovements(m_workflow, places);
            if (Succeeded(cut, tr("Swept Surface"))) m_form.ShowInfo(*cut);
        };
        simulation->Begin(jaws);
    }
}

}  // namespace

void RegisterArticulatorPanel() {
    RegisterArticulatorTools();
    WorkflowPanels::OfferAside(
        {"btnArticulator", QObject::tr("Average Articulator"),
         [](const xReconstruction& workflow) { return HasBothJaws(FindArticulatedJaws(workflow)); },
         [](xReconstruction& workflow, TMainForm& form, QWidget* parent) -> QWidget* {
             return new ArticulatorPanel(workflow, form, parent);
         }});
}
