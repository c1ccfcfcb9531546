#include <QToolButton>
#include <QUuid>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/io/teeth/xTeethDatabase.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/tools/teeth/xFreeTransformObjectsByTypeWidget.h"
#include "VexelCAD/tools/teeth/xLaplacianLandmarkWidget.h"
#include "VexelCAD/tools/teeth/xTeethChainsWidget.h"
#include "VexelView/cad/teeth/SetupPanels.h"
#include "VexelView/cad/teeth/choice/TSelectTeethWidget.h"
#include "VexelView/cad/teeth/choice/TTeethReplaceWidget.h"
#include "VexelView/cad/workflows/ToPlan.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/TImplant.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/items/ToothNames.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/MessageDialogs.h"
#include "foundation/widgets/Succeeded.h"

using namespace SetupWorkflow;

TTeethSetupPanel::TTeethSetupPanel(SetupReconstruction& workflow, TMainForm& form, QWidget* parent)
    : SetupPanel(workflow, parent), m_form(form) {
    m_chart->SelectionChanged = [this] { OnToothChosen(); };
    const auto button = [&](QHBoxLayout* row, const char* name, const QString& text, const std::function<void()>& act) {
        connect(page::Button(row, name, text), &QToolButton::clicked, this, act, Qt::QueuedConnection);
    };
    auto* const teeth = new QHBoxLayout;
    m_items->addLayout(teeth);
    button(teeth, "btnReplace", tr("Replace"), [this] { Replace(); });
    button(teeth, "btnDeleteTooth", tr("Delete Tooth"), [this] {
        xDocument::GetInputMode()->ResetTools(false);
        Change(tr("Delete Tooth"), DeleteTeeth(m_chart->GetSelection()));
        m_chart->SetSelection({});
        OnToothChosen();
    });
    auto* const mirrored = new QHBoxLayout;
    m_items->addLayout(mirrored);
    button(mirrored, "btnMirrorTeeth", tr("Mirror Teeth"), [this] {
        // From the side of the chosen tooth.
        const int quadrant = teeth::QuadrantOf(Tooth() ? Tooth() : 11);
        const bool fromRight = quadrant == 1 || quadrant == 4;
        const Act<SetupDesign> mirror = [jaw = Jaw(), act = MirrorTeeth(fromRight)](SetupDesign& design, Job& job) {
            return design.jaw == jaw ? act(design, job) : Status();
        };
        Change(tr("Mirror Teeth"), mirror);
        OnToothChosen();
    });
    for (const auto& modes :
         {std::vector{std::tuple("btnManualMode", tr("Manual Mode"), xFreeTransformObjectsByTypeWidget::Kind),
                      std::tuple("btnChainMode", tr("Chain Mode"), xTeethChainsWidget::Kind)},
          std::vector{std::tuple("btnAnatomicalMode", tr("Anatomical Mode"), xLaplacianLandmarkWidget::Kind),
                      std::tuple("btnReorientate", tr("Reorientate Teeth"), xReorientateTeethChainWidget::Kind)}}) {
        auto* const row = new QHBoxLayout;
        m_items->addLayout(row);
        for (const auto& [name, text, tool] : modes) {
            m_modes[tool] = page::Button(row, name, text, true);
            connect(
                m_modes[tool], &QToolButton::clicked, this, [this, tool = tool] { Start(tool); }, Qt::QueuedConnection);
        }
    }
    m_items->addWidget(new TActiveToolWidget(this));
    m_items->addStretch();
    auto* const last = new QHBoxLayout;
    m_items->addLayout(last);
    button(last, "btnExportTeethLibrary", tr("Export Teeth Library"), [this] { Export(); });
    ShowJaw(Jaw());
}

TTeethSetupPanel::~TTeethSetupPanel() {
    if (auto* const tool = dynamic_cast<xTeethSetupWidget*>(xDocument::GetInputMode()->GetToolWidget()))
        tool->ToothChosen = {};
}

int TTeethSetupPanel::Tooth() const {
    const std::vector<int>& chosen = m_chart->GetSelection();
    const bool upper = Jaw() == xDocument::Maxilla;
    const auto last = std::find_if(chosen.rbegin(), chosen.rend(), [&](int tooth) {
        return teeth::IsUpper(tooth) == upper && m_workflow.Find({Body, tooth});
    });
    return last == chosen.rend() ? 0 : *last;
}

void TTeethSetupPanel::ShowTeeth() {
    std::vector<int> present;
    for (const SetupDesign& design : m_workflow.Take())
        for (const auto& [part, mesh] : design.meshes)
            if (part.first == Body) present.push_back(part.second);
    m_chart->SetPresent(present);
}

void TTeethSetupPanel::OnJawShown() {
    ShowTeeth();
    if (!Tooth())
        for (const auto& [part, mesh] : m_workflow.TakeJaw(Jaw()).meshes)
            if (part.first == Body) {
                m_chart->SetSelection({part.second});
                break;
            }
    OnToothChosen();
}

void TTeethSetupPanel::OnToothChosen() {
    ShowTeeth();
    const TTool tool = xDocument::GetInputMode()->GetTool();
    Start(m_modes.count(tool) ? tool : xTeethChainsWidget::Kind);
}

void TTeethSetupPanel::Start(TTool tool) {
    auto& input = *xDocument::GetInputMode();
    if (Tooth())
        input.SetTool(tool, ToolFor(m_workflow.Find({Body, Tooth()})), TToolLayer::Default, true, nullptr, true);
    else
        input.ResetTool(TToolLayer::Default);
    for (const auto& [kind, button] : m_modes) button->setChecked(kind == input.GetTool());
    auto* const row = dynamic_cast<xTeethSetupWidget*>(input.GetToolWidget());
    if (!row) return;
    std::vector<xTeethSetupWidget::Tooth> all;
    for (const SetupDesign& design : m_workflow.Take())
        for (const auto& [part, mesh] : design.meshes)
            if (part.first == Body) all.push_back({part.second, m_workflow.Find(part)->GetId(), design.up});
    row->SetTeeth(std::move(all));
    row->ToothChosen = [this](int tooth) {
        m_chart->SetSelection({tooth});
        OnToothChosen();
    };
}

void TTeethSetupPanel::Replace() {
    const auto choice = TTeethReplaceWidget::Ask(m_chart->GetSelection(), false, &m_form);
    if (!choice || choice->teeth.empty()) return;
    LibraryTeeth found;
    const Status loaded = RunWithProgress(tr("Teeth Replace"), [&](Job&) -> Status {
        for (const int number : choice->teeth) {
            const auto tooth = xTeethDatabase::FindTooth(choice->guid, number);
            if (!tooth) return tl::unexpected(tooth.error());
            found[number] = *tooth;
        }
        return {};
    });
    if (!Succeeded(loaded, tr("Teeth Replace")) || !Change(tr("Teeth Replace"), PlaceTeeth(found))) return;
    m_chart->SetSelection(choice->teeth);
    OnToothChosen();
}

/// As one of the user's own libraries, under a name that he can change when it is taken.
void TTeethSetupPanel::Export() {
    const QString title = tr("Teeth Library Export");
    QString name = m_workflow.GetName();
    if (!GetInputText(title, tr("Teeth Library"), name, name, &m_form) || name.trimmed().isEmpty()) return;
    const xTeethDatabase known(xTeethDatabase::Folders());
    const xTeethLibrary* const same = known.GetTeethLibrary(name.trimmed(), true);
    if (same && !xTeethDatabase::IsOwn(*same))
        return (void)xError::ShowError(tr("The program's own libraries can't be replaced. Choose another name."),
                                       title);
    if (same && !m_form.Ask(title, tr("Local teeth library already exists.") + '\n' + tr("Do you want to replace it?")))
        return;
    const std::vector<SetupDesign> designs = m_workflow.Take();
    const Status done = RunWithProgress(tr("Export Teeth Library"), [&](Job& job) -> Status {
        auto own = MakeTeethLibrary(designs, job);
        if (!own) return tl::unexpected(own.error());
        own->library.name = name.trimmed();
        own->library.guid = same ? same->guid : QUuid::createUuid().toString(QUuid::WithoutBraces);
        return xTeethDatabase::AddTeethLibrary(
            own->library,
            [&](int number) -> Result<std::shared_ptr<const teeth::LibraryTooth>> { return own->teeth.at(number); });
    });
    if (Succeeded(done, title)) m_form.ShowInfo(tr("The teeth library %1 was saved.").arg(name.trimmed()));
}

namespace {

/// A surface and a marker for each tooth, in place of those of an earlier time.
void TeethToPlan(xReconstruction& workflow, TMainForm& form) {
    xDocument::GetInputMode()->ResetTools(false);
    constexpr int type = static_cast<int>(Body.type);
    std::vector<std::pair<int, MeshPtr>> teeth;
    std::map<int, ml::vec3d> ups;
    for (const SetupDesign& design : dynamic_cast<SetupReconstruction&>(workflow).Take())
        for (const auto& [part, mesh] : design.meshes)
            if (part.first == Body) teeth.emplace_back(part.second, mesh), ups[part.second] = design.up;
    if (teeth.empty() || !form.Volume()->HasImages())
        return (void)xError::ShowError(QObject::tr("There is nothing to put into the plan."), workflow.GetName());
    for (TObject3D* const before : FindGiven(workflow, form, type)) form.Item3DCollection->DeleteItem(before);
    for (const auto& [tooth, mesh] : teeth) {
        const QString name = ToothText(tooth);
        if (TImplant* const given =
                planmesh::Add(form, *mesh, QObject::tr("Tooth %1").arg(name), QColor(238, 228, 205)))
            given->SetCADItem(type, PlanNumber(workflow), false);
        const ml::vec3d middle(mesh->GetPointsCenter());
        dynamic_cast<TItem3DCollection&>(*form.Item3DCollection)
            .AddToothMarker(form.Volume()->Convertmm_3D({{middle.x, middle.y, middle.z}}), name);
    }
    form.OnChangeItemCount();
    form.ShowInfo(QObject::tr("The teeth are in the plan."));
}

template <class Panel>
void RegisterPanel(const char* name) {
    WorkflowPanels::Register(name, [](xReconstruction& workflow, TMainForm& form, QWidget* parent) -> QWidget* {
        return new Panel(dynamic_cast<SetupReconstruction&>(workflow), form, parent);
    });
}

}  // namespace

void RegisterTeethPanels() {
    RegisterTeethTools();
    RegisterPanel<TSetTeethMarkersPanel>("TeethMarkers");
    RegisterPanel<TTeethSetupPanel>("TeethSetup");
    WorkflowPanels::RegisterEnd(Table.element, TeethToPlan);
}
