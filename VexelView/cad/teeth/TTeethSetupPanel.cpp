/*
 * Lets the user arrange the teeth of a jaw, and carries their shapes between the setup, the plan
 * and a mock-up. The chart's selection is the state that the methods share: Tooth derives from it
 * the one that the handles hold, and Start fits out the tool from the workflow's teeth as they are
 * at that moment. Edits such as deleting end the running tool, go through Change and then let
 * OnToothChosen pick a tool anew. In the setup itself, differences with the plan and the mock-up
 * are asked about once the panel is built, and the teeth are given back before the project is
 * saved.
 */
#include <QCursor>
#include <QMenu>
#include <QPointer>
#include <QToolButton>
#include <QUuid>
#include <QVBoxLayout>

#include "VexelCAD/document/OfStudy.h"
#include "VexelCAD/document/PlanLink.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/objects/xVisualObjectUndo.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/io/teeth/xTeethDatabase.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/engine/PatientMesh.h"
#include "VexelCAD/reconstructions/teeth/Standing.h"
#include "VexelCAD/tools/handles/xTransformReferencePlanesWidget.h"
#include "VexelCAD/tools/sculpt/TFreeformToolsPalette.h"
#include "VexelCAD/tools/teeth/xAddReferencePlaneWidget.h"
#include "VexelCAD/tools/teeth/xFreeTransformObjectsByTypeWidget.h"
#include "VexelCAD/tools/teeth/xLaplacianLandmarkWidget.h"
#include "VexelCAD/tools/teeth/xTeethChainsWidget.h"
#include "VexelCAD/tools/teeth/xTeethLibraryGingivalAttachmentsWidget.h"
#include "VexelCAD/tools/teeth/xTeethLibraryPlacementWidget.h"
#include "VexelCAD/tools/teeth/xTeethOcclusionCutWidget.h"
#include "VexelCAD/views/colors/SurfaceColors.h"
#include "VexelView/cad/PlanContext.h"
#include "VexelView/cad/teeth/SetupPanels.h"
#include "VexelView/cad/teeth/choice/TSelectTeethWidget.h"
#include "VexelView/cad/teeth/choice/TTeethReplaceWidget.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/cad/workflows/TSelectActiveReconstructionWidget.h"
#include "VexelView/cad/workflows/TWorkflowPage.h"
#include "VexelView/cad/workflows/ToPlan.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/items/TSurface.h"
#include "VexelView/items/ToothNames.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/window/PlannerProject.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/MessageDialogs.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

using namespace SetupWorkflow;

namespace {

/// Nerves, implants and pins of the plan, to be looked at beside the teeth.
void ShowPlanned(const TMainForm& form) {
    // Auxiliary objects that aren't saved go first. They are gathered before the deletion, as that
    // changes the list that is walked here.
    xDocument& document = *xDocument::GetInstance();
    std::vector<xVisualObject*> before;
    for (const auto& object : document.GetVisualObjects())
        if (object->GetAuxiliary() && object->GetDisableSave()) before.push_back(object.get());
    document.DeleteVisualObjects(before, false);
    // What AddPlanContext adds is told by its place, so it has to be appended behind the objects
    // that were there. With 5 before and 8 after, those at 5, 6 and 7 are marked as not to be
    // saved.
    const std::size_t own = document.GetVisualObjects().size();
    AddPlanContext(form, document);
    for (std::size_t i = own; i < document.GetVisualObjects().size(); ++i) {
        xVisualObject& object = *document.GetVisualObjects()[i];
        object.SetDisableSave(true);
        object.SetVisibility(true, false);
    }
}

/// Whether a surface lies where the other one does.
bool IsSame(xPolyData& a, xPolyData& b) {
    // True makes the callers pass over the surface: nothing is asked about it, and GiveToPlan
    // counts it as already given.
    return HaveSamePoints(a, b, 0.05f);
}

// Declared ahead, as GiveToPlan calls it before its body comes.
void TeethToPlan(xReconstruction& workflow, TMainForm& form);

/// The teeth that the plan had when a design was last given to it or compared with it, by the design's number there.
OfStudy<std::map<int, std::set<int>>> inPlan;

/// What the user has refused once isn't asked again for this patient.
bool AskOnce(const xReconstruction& workflow, TMainForm& form, const QString& title, const QString& question) {
    // The key holds the whole question with the teeth that it names, so a no for "11, 12" doesn't
    // silence a later question for "11, 12, 13". A yes isn't remembered: the same question may
    // come again. The set is shared by all panels of the patient.
    static OfStudy<std::set<std::pair<int, QString>>> refused;
    const std::pair asked(PlanNumber(workflow), question);
    if (refused->count(asked)) return false;
    if (form.Ask(title, question)) return true;
    refused->insert(asked);
    return false;
}

QString Names(const std::vector<int>& teeth) {
    QStringList names;
    for (const int tooth : teeth) names << ToothText(tooth);
    return names.join(", ");
}

/// The last one of the project that is stored under that name; null: there is none.
SetupReconstruction* FindLast(const char* element) {
    // There is no break in the loop, since the walk has to reach the end for the last match to
    // win.
    SetupReconstruction* last = nullptr;
    for (const auto& any : xDocument::GetInstance()->GetReconstructions())
        if (auto* const own = dynamic_cast<SetupReconstruction*>(any.get()); own && own->GetElementName() == element)
            last = own;
    return last;
}

// FindLast gets this name alone, so teeth are taken back only from such a mock-up, while the
// button's menu accepts a second kind through IsFollower.
constexpr const char* Waxup = "DSDMockupReconstruction";

/// Whether it is one that a setup leads to by the same button.
bool IsFollower(const xReconstructionBase& workflow, const QString& element) {
    // With Waxup as the element, two names match: its own and DigitalWaxupReconstruction. With
    // another element, only the same name does.
    const QString own = workflow.GetElementName();
    return own == element || (element == Waxup && own == "DigitalWaxupReconstruction");
}

/// The user chooses when there are several; null: there is none, or he has cancelled.
xReconstructionBase* ChooseFollower(const QString& element, const QString& title, QWidget* parent) {
    const xDocument& document = *xDocument::GetInstance();
    std::vector<xReconstructionBase*> all;
    for (const auto& known : document.GetReconstructions())
        if (IsFollower(*known, element)) all.push_back(known.get());
    // No dialog for none or one: null or the only match is returned at once.
    if (all.size() < 2) return all.empty() ? nullptr : all.front();
    return TSelectActiveReconstructionWidget::Ask(
        document, title, parent, [&](const xReconstructionBase& one) { return IsFollower(one, element); });
}

}  // namespace

TTeethSetupPanel::TTeethSetupPanel(SetupReconstruction& workflow, TMainForm& form, QWidget* parent)
    : SetupPanel(workflow, parent), m_form(form) {
    m_chart->SelectionChanged = [this] { OnToothChosen(); };
    m_chart->ToothMenu = [this](int tooth) { ShowMenu(tooth); };
    m_chart->ToothPointed = [this](int tooth) { OnToothPointed(tooth); };
    // Other workflows may use this panel with a table of their own. Only the setup itself gets the
    // buttons that lead to further workflows, the plan's objects, the hook before saving and the
    // questions about differences.
    const bool isSetup = &workflow.GetTable() == &Table;
    // Queued, so that the click has been dealt with before the action runs, as actions end tools,
    // open dialogs and change the teeth.
    const auto button = [&](QHBoxLayout* row, const char* name, const QString& text, const std::function<void()>& act) {
        connect(page::Button(row, name, text), &QToolButton::clicked, this, act, Qt::QueuedConnection);
    };
    auto* const teeth = new QHBoxLayout;
    m_items->addLayout(teeth);
    button(teeth, "btnReplace", tr("Replace"), [this] { Replace(); });
    button(teeth, "btnDeleteTooth", tr("Delete Tooth"), [this] { Delete(m_chart->GetSelection()); });
    auto* const mirrored = new QHBoxLayout;
    m_items->addLayout(mirrored);
    button(mirrored, "btnMirrorTeeth", tr("Mirror Teeth"), [this] { Mirror(); });
    auto* const necks = new QHBoxLayout;
    m_items->addLayout(necks);
    button(necks, "btnGingivalAttachments", tr("Gingival Attachments"), [this] { EditNecks(); });
    auto* const references = new QHBoxLayout;
    m_items->addLayout(references);
    for (const Role& kind : {ReferencePlane, ReferenceLine}) AddReferenceButton(references, kind);
    if (isSetup) {
        AddFollower(necks, "btnWaxup", tr("Waxup"), Waxup, "RD_DIGITAL_SMILE_DESIGN");
        auto* const followers = new QHBoxLayout;
        m_items->addLayout(followers);
        AddFollower(followers, "btnTMJ", tr("TMJ Diagnosis"), "TMJDiagnosisReconstruction", "RD_TMJ_DIAGNOSIS");
        AddFollower(followers, "btnTryInRxGuide", tr("Try-in/Rx GUIDE"), "TryInRxGuideReconstruction", "RD_PRE_OP");
    }
    // Each inner vector makes one row of buttons. The kind of the tool is the key in m_modes:
    // Start checks the buttons by it, and OnToothChosen and ChangeTeeth tell by it whether the
    // running tool is one of the modes.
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
    auto* const parted = new QHBoxLayout;
    m_items->addLayout(parted);
    button(parted, "btnInterdentalCut", tr("Cut Interdental Intersections"), [this] { CutInterdental(); });
    // Occlusion needs teeth of two jaws, so a workflow with a single design doesn't get this
    // button.
    if (m_workflow.Take().size() > 1)
        button(parted, "btnOcclusionCut", tr("Cut Occlusion Intersections"), [this] { CutOcclusion(); });
    m_items->addWidget(new TActiveToolWidget(this));
    m_items->addStretch();
    auto* const last = new QHBoxLayout;
    m_items->addLayout(last);
    button(last, "btnExportTeethLibrary", tr("Export Teeth Library"),
           [this] { ExportTeethLibrary(m_workflow, m_form); });
    // Has to come after the buttons and the chart's callbacks: OnJawShown may start a tool, and
    // Start goes through m_modes. As long as this constructor runs, an override of a virtual
    // method in a derived panel isn't reached.
    ShowJaw(Jaw());
    // Undo and redo can hide or show a tooth without passing through ShowTeeth, so the chart's
    // hidden teeth are read again here. The destructor takes this out by the same key, `this`.
    xDocument::GetUndoManager()->RegisterLambda(this, [this] { dispatch([this] { ShowHidden(); }); });
    if (!isSetup) return;
    ShowPlanned(form);
    // The callback stays with the project and may be called when the panel has gone. The QPointer
    // is null by then, and nothing is given.
    if (form.Project)
        form.Project->BeforeSave = [panel = QPointer(this)] {
            if (panel) panel->GiveToPlan();
        };
    // All three in one call, one after the other, so that each compares the teeth as the answers
    // before it have left them.
    dispatch([this] {
        AskForPlannedPlanes();
        AskForPlannedTeeth();
        AskForWaxedTeeth();
    });
}

TTeethSetupPanel::~TTeethSetupPanel() {
    // The undo manager and the input mode may be gone already when the panel goes, hence the tests
    // for null.
    if (auto& history = xDocument::GetUndoManager()) history->UnregisterLambda(this);
    if (const auto& input = xDocument::GetInputMode()) input->UnregisterLambda(this);
    // The callbacks of these two tools hold `this`, and a tool may go on after the panel. Keep is
    // emptied before the teeth are taken from the neck tool, so that nothing which happens in
    // SetTeeth can reach the panel through it.
    if (auto* const tool = FindStepTool<xTeethSetupWidget>()) tool->ToothChosen = {};
    if (auto* const tool = FindStepTool<xTeethLibraryGingivalAttachmentsWidget>()) tool->Keep = {}, tool->SetTeeth({});
}

int TTeethSetupPanel::Tooth() const {
    // Searched from the end, so the tooth that was put last into the selection wins, if it is of
    // the shown jaw and has a body. With the upper jaw shown and {11, 12, 36} chosen, 36 is of the
    // other jaw and 12 is returned. If 12 has no body, it is 11; if none fits, 0.
    const std::vector<int>& chosen = m_chart->GetSelection();
    const bool upper = Jaw() == xDocument::Maxilla;
    const auto last = std::find_if(chosen.rbegin(), chosen.rend(), [&](int tooth) {
        return teeth::IsUpper(tooth) == upper && m_workflow.Find({Body, tooth});
    });
    return last == chosen.rend() ? 0 : *last;
}

void TTeethSetupPanel::ShowTeeth() {
    // Take covers the whole workflow, so the chart learns the teeth of both jaws, whereas
    // ShowHidden looks at the shown jaw only.
    std::vector<int> present;
    for (const SetupDesign& design : m_workflow.Take())
        for (const auto& [part, mesh] : design.meshes)
            if (part.first == Body) present.push_back(part.second);
    m_chart->SetPresent(present);
    ShowHidden();
}

/// Those of the other jaw aren't shown anyway.
void TTeethSetupPanel::ShowHidden() {
    // Goes through the 32 places of the chart and turns each into its tooth number. The list is
    // built anew each time, so a tooth that is visible again drops out by itself.
    std::vector<int> hidden;
    for (int order = 0; order < 32; ++order)
        if (const xMeshLabel* const label = m_workflow.Find({Body, teeth::NumberOf(order)}, Jaw());
            label && !label->GetVisibility())
            hidden.push_back(teeth::NumberOf(order));
    m_chart->SetHidden(hidden);
}

void TTeethSetupPanel::OnJawShown() {
    ShowTeeth();
    // After undo and redo the user chooses a tooth himself: a new tool would keep him from going on with them.
    const xUndoManager& history = *xDocument::GetUndoManager();
    if (xDocument::GetInputMode()->GetTool() == TTool::None && (history.CanUndo() || history.CanRedo())) return;
    // When no chosen tooth can be held, the first body among the jaw's meshes becomes the choice.
    // In a jaw without teeth the selection stays as it is, Tooth gives 0, and Start ends the tool
    // instead of starting one.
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
    // Editing the necks outlasts the choice of a tooth: the running tool is filled anew and isn't
    // replaced by a mode.
    if (FindStepTool<xTeethLibraryGingivalAttachmentsWidget>()) return EditNecks();
    auto* const row = FindStepTool<xTeethSetupWidget>();
    // A tool that Start has fitted out takes the new tooth without being started again. A filled
    // ToothChosen is the sign of that. A tool without it, or one whose Choose declines the tooth,
    // is started anew below.
    if (row && row->ToothChosen && Tooth() && row->Choose(Tooth())) return row->SetSelected(m_chart->GetSelection());
    // A running mode is kept. Whatever else is active, be it a cutting tool or none, gives way to
    // the chain mode.
    const TTool tool = xDocument::GetInputMode()->GetTool();
    Start(m_modes.count(tool) ? tool : xTeethChainsWidget::Kind);
}

void TTeethSetupPanel::OnToothPointed(int tooth) {
    // The old look is given back first, in a step of its own. Assigning alone would build the new
    // one while the old one still exists, and both would hold the same object when a tooth is
    // pointed at twice. For 0 no new look is made, so the highlight just ends.
    m_pointed.reset();
    if (xMeshLabel* const label = tooth ? m_workflow.Find({Body, tooth}) : nullptr)
        m_pointed = std::make_unique<BorrowedLook>(
            label, [](xVisualObject& object) { object.SetColor(xColor(1, 0.85f, 0.35f), false); });
    xDocument::GetDocumentState()->SceneRefresh();
}

void TTeethSetupPanel::Start(TTool tool) {
    auto& input = *xDocument::GetInputMode();
    // Without a tooth to hold there is no object for a tool, so the running one is ended. The
    // steps below then find no tool to fit out, and the mode buttons are unchecked.
    if (Tooth())
        input.SetTool(tool, ToolFor(m_workflow.Find({Body, Tooth()})), TToolLayer::Default, true, nullptr, true);
    else
        input.ResetTool(TToolLayer::Default);
    // Compared with the tool that is active now rather than with the one asked for, so a mode that
    // couldn't be started doesn't leave its button checked.
    for (const auto& [kind, button] : m_modes) button->setChecked(kind == input.GetTool());
    auto* const row = FindStepTool<xTeethSetupWidget>();
    if (!row) return;
    // The tool gets the teeth of all designs, not only those of the shown jaw, each with the `up`
    // of the design that it belongs to.
    std::vector<xTeethSetupWidget::Tooth> all;
    for (const SetupDesign& design : m_workflow.Take())
        for (const auto& [part, mesh] : design.meshes)
            if (part.first == Body) all.push_back({part.second, m_workflow.Find(part)->GetId(), design.up});
    row->SetTeeth(std::move(all));
    const auto scans = ScansOfJaws(m_workflow, Gum, OtherJaw);
    row->SetScans(scans[0], scans[1]);
    row->SetSelected(m_chart->GetSelection());
    // With `added` the tooth is toggled: one that was chosen is erased, another one goes to the
    // front. {11, 12} and 13 give {13, 11, 12}, so Tooth still returns 12. Without `added` the
    // tooth becomes the whole selection.
    row->ToothChosen = [this](int tooth, bool added) {
        std::vector<int> chosen = m_chart->GetSelection();
        // The handles stay with the last one.
        if (added && !std::erase(chosen, tooth)) chosen.insert(chosen.begin(), tooth);
        m_chart->SetSelection(added ? chosen : std::vector{tooth});
        OnToothChosen();
    };
}

void TTeethSetupPanel::HideButtons(std::initializer_list<const char*> names) {
    // A name without a button is passed over, such as btnOcclusionCut when the workflow has one
    // jaw.
    for (const char* const name : names)
        if (auto* const button = findChild<QToolButton*>(name)) button->hide();
}

void TTeethSetupPanel::AddSculpting() {
    // Called whenever the sculpting tools ask for their object, so it follows the choice and the
    // jaw of that moment. A tooth whose library isn't known may be sculpted; one from a
    // prefabricated library, or no tooth at all, gives null and a message that tells why.
    const auto find = [this]() -> const xVisualObject* {
        const xTeethDatabase known(xTeethDatabase::Folders());
        const xTeethLibrary* const library = LibraryOf(known, m_workflow.TakeJaw(Jaw()).sources, Tooth());
        if (Tooth() && (!library || !library->prefabricated)) return m_workflow.Find({Body, Tooth()});
        m_form.ShowInfo(Tooth() ? tr("Bought teeth keep their shapes.") : tr("Choose a tooth first."));
        return nullptr;
    };
    // Their controls stand where those of other tools do.
    auto* const tools = new TFreeformToolsPalette(nullptr, this);
    m_items->insertWidget(m_items->indexOf(findChild<TActiveToolWidget*>()), tools);
    xDocument::GetInputMode()->EnableFreeformTools(TToolLayer::Default, false, TFreeformTools{},
                                                   [find] { return ToolFor(find()); });
    // The palette is a child of the panel and goes with it, which switches the sculpting off. That
    // happens while the panel is being destroyed, so the lambda captures nothing of it. The input
    // mode may be gone by then, too.
    connect(tools, &QObject::destroyed, [] {
        if (const auto& input = xDocument::GetInputMode()) input->DisableFreeformTools(TToolLayer::Default);
    });
    // Sculpting tools don't pass through Start, so the mode buttons have to follow the input mode
    // itself. A tool that is no mode matches none of them and unchecks them all. The panel's
    // destructor unregisters this.
    xDocument::GetInputMode()->RegisterLambda(this, [this](TTool now, TTool, TToolLayer, xInputMode::TToolEndChange) {
        for (const auto& [kind, button] : m_modes) button->setChecked(kind == now);
    });
}

void TTeethSetupPanel::ChangeTeeth(const QString& what, const Act<SetupDesign>& act, const std::vector<int>& then) {
    // The tool has to learn the new shapes. It begins in the same step, or it would keep that from being undone.
    xUndoManager& history = *xDocument::GetUndoManager();
    // Everything up to Pop belongs to this step: the change, which Change records as a step inside
    // it, and the start of the tool. Each way through has to reach Pop.
    history.Push(what, TUndoEvent::Refresh, true);
    // An empty `then` leaves the choice as it was, and so does a change that fails. The tool is
    // started anew in either case.
    if (Change(what, act) && !then.empty()) m_chart->SetSelection(then);
    const TTool tool = xDocument::GetInputMode()->GetTool();
    Start(m_modes.count(tool) ? tool : xTeethChainsWidget::Kind);
    history.Pop(true);
    ShowTeeth();
}

void TTeethSetupPanel::Delete(const std::vector<int>& teeth) {
    // The tool goes first, as it may hold the very teeth that are deleted.
    xDocument::GetInputMode()->ResetTools(false);
    Change(tr("Delete Tooth"), DeleteTeeth(teeth));
    // Only after the change, as `teeth` may refer to the chart's own selection. With nothing
    // chosen no mode starts, and the user picks the next tooth himself.
    m_chart->SetSelection({});
    OnToothChosen();
}

void TTeethSetupPanel::ShowMenu(int tooth) {
    xMeshLabel* const label = m_workflow.Find({Body, tooth});
    if (!label) return;
    QMenu menu(this);
    const bool visible = label->GetVisibility();
    const QAction* const show = menu.addAction(visible ? tr("Hide Tooth") : tr("Show Tooth"));
    const QAction* const remove = menu.addAction(tr("Delete Tooth"));
    // Null when the menu is closed without a choice; neither branch is taken then.
    const QAction* const chosen = menu.exec(QCursor::pos());
    if (chosen == show) {
        xDocument::GetUndoManager()->PushPop(
            label, std::make_unique<xVisualObjectVisibleUndo>(label, !visible, nullptr), tr("Tooth Visibility"));
        xDocument::GetDocumentState()->SceneRepaint();
    } else if (chosen == remove) {
        Delete({tooth});
    }
}

/// From the side of the chosen tooth to the other one.
void TTeethSetupPanel::Mirror() {
    // Without a held tooth 11 stands in for it, so the right side is mirrored to the left.
    const bool fromRight = teeth::IsRight(Tooth() ? Tooth() : 11);
    const SetupDesign design = m_workflow.TakeJaw(Jaw());
    const auto midline = FindMidline(design);
    if (!Succeeded(midline, tr("Mirror Teeth"))) return;
    std::vector<xPolyData*> side;
    for (const auto& [part, mesh] : design.meshes)
        if (part.first == Body && teeth::IsRight(part.second) == fromRight) side.push_back(mesh.get());
    // Nothing on that side means nothing to mirror, and no tool is started. The tool works on the
    // gum of the shown jaw, so a jaw without one doesn't get it either.
    auto* const tool = side.empty() ? nullptr : StartOther<xTeethLibraryPlacementWidget>({Gum, 0});
    if (!tool) return;
    tool->SetTeeth(side, *midline);
    // The side was fixed when the tool started, so choosing another tooth meanwhile doesn't turn
    // the direction round. The tool ends before the teeth change; as no mode is active then,
    // ChangeTeeth goes on with the chain mode, and its empty list keeps the choice.
    tool->OnPlaced = [this, fromRight](const teeth::Midline& plane) {
        xDocument::GetInputMode()->ResetTools(false);
        ChangeTeeth(tr("Mirror Teeth"), MirrorTeeth(Jaw(), fromRight, plane), {});
    };
}

void TTeethSetupPanel::CutOcclusion() {
    auto* const tool = StartOther<xTeethOcclusionCutWidget>({Gum, 0});
    if (!tool) return;
    // Teeth of both jaws, since the contacts between them are what is coloured while the tool is
    // open.
    std::vector<xMeshLabel*> bodies;
    for (const SetupDesign& design : m_workflow.Take())
        for (const auto& [part, mesh] : design.meshes)
            if (part.first == Body) bodies.push_back(m_workflow.Find(part));
    if (SurfaceColors::Get())
        SurfaceColors::Get()->Show(bodies, SurfaceColors::By::Contacts, {bodies.begin(), bodies.end()});
    // Points to nothing; only its deleter matters, which runs when the last copy is gone. Once
    // this method has returned, the copy inside OnCut is the one that is left, so the colours last
    // as long as that callback.
    const std::shared_ptr<void> colors(nullptr, [](void*) {  // go with the tool
        if (SurfaceColors::Get()) SurfaceColors::Get()->Hide();
    });
    tool->OnCut = [this, colors, title = tool->GetLabel()](float offset, float roundness) {
        xDocument::GetInputMode()->ResetTools(false);
        // The act writes the names of the cut teeth here while Change runs it, so the list is read
        // only afterwards. When Change fails it has told the reason itself, and no second message
        // follows.
        const auto cut = std::make_shared<QStringList>();
        if (Change(title, SetupWorkflow::CutOcclusion(m_workflow.Take(), offset, roundness, cut)))
            m_form.ShowInfo(cut->isEmpty() ? tr("No teeth cut into each other.")
                                           : tr("These teeth were cut: %1.").arg(cut->join(' ')));
        ShowTeeth();  // no tool yet: it would keep the cut from being undone
    };
}

void TTeethSetupPanel::CutInterdental() {
    auto* const tool = StartOther<xTeethInterdentalCutWidget>({Gum, 0});
    if (!tool) return;
    tool->OnCut = [this, title = tool->GetLabel()](float offset, float roundness) {
        xDocument::GetInputMode()->ResetTools(false);
        // Two lists, as one run may cut some teeth and refuse others. The refused ones are
        // reported outside the test of Change, so the user hears of them even if the change as a
        // whole didn't succeed.
        const auto cut = std::make_shared<QStringList>(), refused = std::make_shared<QStringList>();
        if (Change(title, SetupWorkflow::CutInterdental(Jaw(), offset, roundness, cut, refused)))
            m_form.ShowInfo(cut->isEmpty() ? tr("No teeth cut into each other.")
                                           : tr("These teeth were cut: %1.").arg(cut->join(' ')));
        if (!refused->isEmpty())
            xError::ShowError(
                tr("These teeth weren't cut, as no plane parts them: %1. Move them apart.").arg(refused->join(' ')),
                title);
        ShowTeeth();
    };
}

void TTeethSetupPanel::EditNecks() {
    using Tool = xTeethLibraryGingivalAttachmentsWidget;
    // Also called while the tool is open, from OnToothChosen and after each kept line. The running
    // tool is then filled anew; another start would end what the user is doing.
    auto* tool = FindStepTool<Tool>();
    if (!tool) tool = StartOther<Tool>({Gum, 0});
    if (!tool) return;
    const SetupDesign design = m_workflow.TakeJaw(Jaw());
    std::vector<Tool::Tooth> teeth;
    // Only teeth that FindNeckLines has a line for are handed over. `at` relies on each of them
    // having a body in this same design.
    for (NeckLine& neck : FindNeckLines(design))
        teeth.push_back({neck.tooth, m_workflow.Find({Body, neck.tooth}), design.meshes.at({Body, neck.tooth}),
                         neck.stands, std::move(neck.points)});
    tool->SetTeeth(std::move(teeth));
    // The lines are read back from the design after each change, so the tool goes on with what was
    // really stored. After a failed change that is the earlier line.
    tool->Keep = [this](const auto& lines) {
        Change(tr("Edit Margin Line"), SetNeckLines(Jaw(), lines));
        EditNecks();
    };
}

void TTeethSetupPanel::AddReferenceButton(QHBoxLayout* row, const Role& kind) {
    const bool isPlane = kind == ReferencePlane;
    QToolButton* const button = page::Button(row, isPlane ? "btnReferencePlanes" : "btnReferenceLines",
                                             isPlane ? tr("Reference Planes") : tr("Reference Lines"));
    button->setPopupMode(QToolButton::InstantPopup);
    auto* const menu = new QMenu(button);
    button->setMenu(menu);
    // Captures by reference, which is enough as it is used only while this method runs. The acts
    // given to it run later from the menu and have to hold copies.
    const auto add = [&](const QString& text, const std::function<void()>& act) {
        QAction* const action = menu->addAction(text);
        connect(action, &QAction::triggered, this, act, Qt::QueuedConnection);
        return action;
    };
    // Copied into the menu's actions, which outlive this method, so it captures `this` alone. The
    // tool ends before the references change, and OnToothChosen brings a mode back afterwards.
    const auto change = [this](const QString& what, const Act<SetupDesign>& act) {
        xDocument::GetInputMode()->ResetTools(false);
        Change(what, act);
        OnToothChosen();
    };
    add(tr("Add"), [=, this] {
        auto* const tool =
            isPlane ? StartOther<xAddReferencePlaneWidget>({Gum, 0}) : StartOther<xAddReferenceLineWidget>({Gum, 0});
        if (!tool) return;
        // The label is read now, because `change` ends the tool before the title is used as the
        // name of the step.
        tool->OnFinished = [=, this, title = tool->GetLabel()](const std::vector<ml::vec3d>& places) {
            change(title, isPlane ? AddReferencePlane(Jaw(), places) : AddReferenceLine(Jaw(), places));
        };
    });
    // These need a reference that exists already, unlike Add.
    std::vector<QAction*> forSome;
    // Each entry has the menu's text, the name of the undo step for planes, the one for lines, and
    // the function that makes the act. Jaw is asked when the action is chosen, so the menu follows
    // the jaw that is shown then.
    for (const auto& [text, plane, line, act] : {std::tuple(tr("Duplicate Last"), tr("Duplicate Reference Plane"),
                                                            tr("Duplicate Reference Line"), &DuplicateLastReference),
                                                 {tr("Remove Last"), tr("Remove Last Reference Plane"),
                                                  tr("Remove Last Reference Line"), &RemoveLastReference},
                                                 {tr("Remove All"), tr("Remove All Reference Planes"),
                                                  tr("Remove All Reference Lines"), &RemoveAllReferences}})
        forSome.push_back(
            add(text, [=, this, step = isPlane ? plane : line, act = act] { change(step, act(Jaw(), kind)); }));
    forSome.push_back(add(tr("Custom Transform"), [=, this] {
        StartOther<xTransformReferencePlanesWidget>({kind, LastReference(m_workflow.TakeJaw(Jaw()), kind)});
    }));
    // Decided each time the menu opens, as undo, another jaw or the removal of the last reference
    // changes the answer. LastReference gives a number above 0 when there is one.
    connect(menu, &QMenu::aboutToShow, this, [=, this] {
        for (QAction* const action : forSome) action->setEnabled(LastReference(m_workflow.TakeJaw(Jaw()), kind) > 0);
    });
}

void TTeethSetupPanel::AskForPlannedPlanes() {
    using Places = std::map<std::pair<int, int>, std::vector<ml::vec3f>>;  // by jaw and number
    // The places themselves are remembered, not just the refusal. The question stays away while
    // the planes in the plan stand exactly as they did when the user said no, and returns once one
    // of them is moved again.
    static OfStudy<Places> refused;
    Places moved;
    const auto given = FindGiven(m_workflow, m_form, static_cast<int>(ReferencePlane.type));
    for (const SetupDesign& design : m_workflow.Take())
        for (const auto& [part, mesh] : design.meshes) {
            const xMeshLabel* const label = part.first == ReferencePlane ? m_workflow.Find(part, design.jaw) : nullptr;
            for (const TObject3D* const object : given) {
                const auto* const item = dynamic_cast<const TItem3D*>(object);
                // Matched by name: TeethToPlan gives a plane the display text of its label.
                if (!label || !item || item->GetName() != label->GetDisplayText()) continue;
                const xPolyDataPtr planned = planmesh::InCad(*item, *m_form.Volume());
                // The points are later written over those of the setup's own plane, one for one,
                // so a surface with another number of points can't be used.
                if (!planned || planned->Points().size() != mesh->Points().size() || IsSame(*mesh, *planned)) continue;
                const auto there = planned->Points();
                moved[{design.jaw, part.second}].assign(there.begin(), there.end());
            }
        }
    if (moved.empty() || moved == *refused) return;
    const QString title = tr("Reference Planes");
    if (!m_form.Ask(title,
                    tr("Reference planes stand elsewhere in the plan. Do you want to take their places from there?")))
        return (void)(*refused = moved);
    xDocument::GetInputMode()->ResetTools(false);
    Change(title, [moved](SetupDesign& design, Job&) -> Status {
        for (const auto& [place, points] : moved) {
            xPolyData* const before = design.Mesh(ReferencePlane, place.second);
            // The act may be handed either jaw, and the same number can occur in both, so the jaw
            // is compared as well. A plane that is no longer there is left out.
            if (place.first != design.jaw || !before) continue;
            // A copy is moved, not the mesh itself, which other holders of the design may share.
            // Its normals still belong to the old place and are computed again after the points
            // are in.
            xPolyDataPtr plane = MakePolyData();
            plane->DeepCopy(before);
            std::ranges::copy(points, plane->Points().begin());
            plane->PointsModified();
            plane->ComputeNormals(false);
            design.Set(ReferencePlane, place.second, std::move(plane));
        }
        return {};
    });
    OnToothChosen();
}

void TTeethSetupPanel::GiveToPlan() {
    // TeethToPlan would show an error without images, which would come up at each saving.
    if (!m_form.Volume()->HasImages()) return;
    std::map<QString, xPolyDataPtr> given;
    // Surfaces from the plan go through InPatient and those of the setup through InPlan, so that
    // both are compared in the same space. The name of the tooth is the key.
    for (const TObject3D* const object : FindGiven(m_workflow, m_form, static_cast<int>(Body.type)))
        if (const auto* const item = dynamic_cast<const TItem3D*>(object))
            given[item->GetName()] = planmesh::InPatient(*item, *m_form.Volume());
    // The plan is up to date only if each tooth has its equal there and nothing is left over. With
    // 14 teeth here, 14 of them known, but 15 in the plan, one was deleted here, and all are given
    // again. A setup without teeth gives nothing, so what the plan has stays.
    std::size_t count = 0, known = 0;
    for (const SetupDesign& design : m_workflow.Take())
        for (const auto& [part, mesh] : design.meshes) {
            if (!(part.first == Body)) continue;
            const auto there = given.find(ToothText(part.second));
            known += there != given.end() && there->second && IsSame(*InPlan(m_workflow, mesh), *there->second);
            ++count;
        }
    if (count == 0 || (known == count && given.size() == count)) return;
    TeethToPlan(m_workflow, m_form);
    xDocument::GetUndoManager()->OnDataRemoved();  // the plan has shown its own undo
    // TeethToPlan has ended the tools; this takes the user back to a mode.
    OnToothChosen();
}

void TTeethSetupPanel::AskForPlannedTeeth() {
    std::map<int, ml::vec3f> marked;
    for (const TObject3D* const item : m_form.Item3DCollection->AllItems()) {
        const auto* const marker = dynamic_cast<const TToothMarker*>(item);
        // Deleted markers, and names that yield no tooth number, come out as 0 and are passed
        // over.
        const int tooth = marker && !marker->IsDeleted() ? TTeethUtil::ToFdi(marker->GetName()) : 0;
        if (tooth) marked[tooth] = ml::vec3f(planmesh::InCad(marker->GetOrigin(), *m_form.Volume()));
    }
    std::vector<int> fresh, gone;
    std::set<int> present;
    // Looked up before the entry is written anew below: the loop still needs the old set, and
    // afterwards there would be an entry in any case.
    const auto before = inPlan->find(PlanNumber(m_workflow));
    const bool isKnown = before != inPlan->end();
    const bool wasGiven = !FindGiven(m_workflow, m_form, static_cast<int>(Body.type)).isEmpty();
    for (const SetupDesign& design : m_workflow.Take()) {
        for (const auto& [tooth, place] : marked)
            if (teeth::IsUpper(tooth) == (design.jaw == xDocument::Maxilla) && !design.Mesh(Body, tooth))
                fresh.push_back(tooth);
        // Say the setup has 11, 12 and 13, the plan has only 11 now, and {11, 12} was recorded. 12
        // was taken out of the plan and goes into `gone`; 13 was never there and is left alone.
        // Without a record the two can't be told apart, so both are asked about, provided that the
        // plan was given teeth at all.
        for (const auto& [part, mesh] : design.meshes) {
            if (!(part.first == Body)) continue;
            const int tooth = part.second;
            if (marked.count(tooth) || m_form.Item3DCollection->FindItem(ToothText(tooth), _TOOTH_OBJECT))
                present.insert(tooth);
            else if (isKnown ? before->second.count(tooth) > 0 : wasGiven)  // else it is new here
                gone.push_back(tooth);
        }
    }
    (*inPlan)[PlanNumber(m_workflow)] = present;
    const QString title = tr("Teeth Setup");
    if (!fresh.empty() &&
        AskOnce(m_workflow, m_form, title,
                tr("The plan marks further teeth: %1. Do you want to place them?").arg(Names(fresh)))) {
        xDocument::GetInputMode()->ResetTools(false);
        // A tooth that has a surface in the plan keeps that shape. For the others there is only
        // the marker, and StandMarked gets them below.
        std::map<int, MeshPtr> shaped;
        for (const int tooth : fresh)
            if (const auto* const body =
                    dynamic_cast<const TItem3D*>(m_form.Item3DCollection->FindItem(ToothText(tooth), _TOOTH_OBJECT)))
                shaped[tooth] = planmesh::InCad(*body, *m_form.Volume());
        const Act<SetupDesign> place = [marked, fresh, shaped](SetupDesign& design, Job& job) -> Status {
            for (const auto& [tooth, mesh] : shaped)
                if (teeth::IsUpper(tooth) == (design.jaw == xDocument::Maxilla)) {
                    design.meshes[{Body, tooth}] = mesh;
                    // Makes an entry with default values if the tooth has none, and leaves an
                    // existing one as it is.
                    design.teeth[tooth];
                }
            // A tooth that has a marker in the design already keeps it, so none gets two. The
            // markers have to be in place before StandMarked is called.
            for (const int tooth : fresh)
                if (teeth::IsUpper(tooth) == (design.jaw == xDocument::Maxilla) &&
                    !std::ranges::count(design.markers, tooth, &ToothMarker::tooth))
                    design.markers.push_back({tooth, marked.at(tooth)});
            return StandMarked(design, job);
        };
        Change(title, place);
        OnToothChosen();
    }
    const QString question =
        isKnown
            ? tr("These teeth were taken out of the plan: %1. Do you want to delete them here, too?")
            : tr("The plan doesn't have these teeth: %1. They were taken out of it, or added here since it was last "
                 "given the teeth. Do you want to delete them here, too?");
    if (!gone.empty() && AskOnce(m_workflow, m_form, title, question.arg(Names(gone)))) Delete(gone);
}

void TTeethSetupPanel::AskForWaxedTeeth() {
    const SetupReconstruction* const waxup = FindLast(Waxup);
    if (!waxup) return;
    std::vector<int> changed;
    std::map<int, MeshPtr> made;
    for (const SetupDesign& own : waxup->Take())
        for (const auto& [part, mesh] : own.meshes) {
            if (!(part.first == Body)) continue;
            const SetupDesign design = m_workflow.TakeJaw(own.jaw);
            xPolyData* const here = design.Mesh(Body, part.second);
            // A tooth that the setup doesn't have counts as changed too, not only one that lies
            // elsewhere.
            if (here && IsSame(*here, *mesh)) continue;
            changed.push_back(part.second);
            made[part.second] = mesh;
        }
    const QString title = tr("Waxup");
    if (changed.empty() || !AskOnce(m_workflow, m_form, title,
                                    tr("These teeth were changed in %1: %2. Do you want to take them from there?")
                                        .arg(waxup->GetName(), Names(changed))))
        return;
    xDocument::GetInputMode()->ResetTools(false);
    Change(title, [made](SetupDesign& design, Job&) -> Status {
        for (const auto& [tooth, mesh] : made) {
            // The list holds teeth of both jaws, and each design takes only its own. Each gets a
            // copy, so that the setup and the mock-up don't share a mesh that either may reshape.
            if (teeth::IsUpper(tooth) != (design.jaw == xDocument::Maxilla)) continue;
            xPolyDataPtr copy = MakePolyData();
            copy->DeepCopy(mesh.get());
            design.Set(Body, tooth, std::move(copy));
            design.teeth[tooth];
        }
        return {};
    });
    OnToothChosen();
}

void TTeethSetupPanel::AddFollower(QHBoxLayout* row, const char* name, const QString& title, const char* element,
                                   const char* design) {
    // The menu's actions keep `element` and `design` as bare pointers, so these have to live as
    // long as the button. The callers pass literals.
    QToolButton* const button = page::Button(row, name, title);
    button->setPopupMode(QToolButton::InstantPopup);
    auto* const menu = new QMenu(button);
    button->setMenu(menu);
    const auto add = [&](const QString& text, const std::function<void(TWorkflowPage&)>& act) {
        QAction* const action = menu->addAction(text);
        // The page is looked up when the action runs. If none is open, nothing happens.
        const auto run = [this, act] {
            if (TWorkflowPage* const page = TWorkflowPage::FindOpen(m_form)) act(*page);
        };
        connect(action, &QAction::triggered, this, run, Qt::QueuedConnection);
        return action;
    };
    add(tr("Create"), [design](TWorkflowPage& page) { page.AddReconstruction(design); });
    const QString choice = tr("Select %1").arg(title);
    QAction* const edit = add(tr("Edit"), [=, this](TWorkflowPage& page) {
        if (const xReconstructionBase* const chosen = ChooseFollower(element, choice, &m_form))
            page.OpenWorkflow(chosen->GetId());
    });
    QAction* const remove = add(tr("Delete"), [=, this](TWorkflowPage&) {
        xReconstructionBase* const chosen = ChooseFollower(element, choice, &m_form);
        // Null stands for none or a cancelled choice; the question isn't asked then.
        if (chosen && m_form.Ask(tr("Delete") + ' ' + title, tr("Do you want to delete %1?").arg(chosen->GetName())))
            xDocument::GetInstance()->DeleteReconstruction(chosen, true, true, true);
    });
    // Looked up whenever the menu opens, as such workflows come and go while the panel stays.
    // Create is always possible.
    connect(menu, &QMenu::aboutToShow, this, [=] {
        const bool any = std::ranges::any_of(xDocument::GetInstance()->GetReconstructions(),
                                             [&](const auto& known) { return IsFollower(*known, element); });
        for (QAction* const action : {edit, remove}) action->setEnabled(any);
    });
}

void TTeethSetupPanel::Replace() {
    const std::vector<int>& chosen = m_chart->GetSelection();
    const ToothSources sources = m_workflow.TakeJaw(Jaw()).sources;
    // The dialog starts with the library that the first chosen tooth came from. Only the sources
    // of the shown jaw are searched, so for a tooth of the other jaw, or one without a source, the
    // suggestion is empty.
    const auto source = chosen.empty() ? sources.end() : sources.find(chosen.front());
    const auto choice =
        TTeethReplaceWidget::Ask(chosen, false, &m_form, source == sources.end() ? QString() : source->second);
    if (!choice || choice->teeth.empty()) return;
    LibraryTeeth found;
    // All teeth are loaded before the first one is replaced. If one can't be found, the setup
    // stays as it was.
    const Status loaded = RunWithProgress(tr("Teeth Replace"), [&](Job&) -> Status {
        for (const int number : choice->teeth) {
            const auto tooth = xTeethDatabase::FindTooth(choice->guid, number);
            if (!tooth) return tl::unexpected(tooth.error());
            found[number] = *tooth;
        }
        return {};
    });
    if (Succeeded(loaded, tr("Teeth Replace")))
        ChangeTeeth(tr("Teeth Replace"), PlaceTeeth(found, choice->guid), choice->teeth);
}

void ExportTeethLibrary(SetupReconstruction& workflow, TMainForm& form) {
    // A free function has no `tr` of its own, so the panel's is used.
    const auto tr = [](const char* text) { return TTeethSetupPanel::tr(text); };
    const QString title = tr("Teeth Library Export");
    QString name = workflow.GetName();
    // The name goes in as the suggestion and comes back as the user's text. Cancelling and a name
    // of nothing but spaces both end the export.
    if (!GetInputText(title, tr("Teeth Library"), name, name, &form) || name.trimmed().isEmpty()) return;
    const xTeethDatabase known(xTeethDatabase::Folders());
    const xTeethLibrary* const same = known.GetTeethLibrary(name.trimmed(), true);
    if (same && !xTeethDatabase::IsOwn(*same))
        return (void)xError::ShowError(tr("The program's own libraries can't be replaced. Choose another name."),
                                       title);
    if (same && !form.Ask(title, tr("Local teeth library already exists.") + '\n' + tr("Do you want to replace it?")))
        return;
    // Taken beforehand, so that the job works on these designs and doesn't have to reach into the
    // workflow.
    const std::vector<SetupDesign> designs = workflow.Take();
    const Status done = RunWithProgress(tr("Export Teeth Library"), [&](Job& job) -> Status {
        auto own = MakeTeethLibrary(designs, job);
        if (!own) return tl::unexpected(own.error());
        own->library.name = name.trimmed();
        // A library that is replaced keeps its guid, as teeth are looked up by guid and number; a
        // new guid would cut off setups that were made with the old one.
        own->library.guid = same ? same->guid : QUuid::createUuid().toString(QUuid::WithoutBraces);
        // The teeth are fetched by number from those just made. `at` throws for an unknown number,
        // so the library must not list a tooth that MakeTeethLibrary didn't make.
        return xTeethDatabase::AddTeethLibrary(
            own->library,
            [&](int number) -> Result<std::shared_ptr<const teeth::LibraryTooth>> { return own->teeth.at(number); });
    });
    if (Succeeded(done, title)) form.ShowInfo(tr("The teeth library %1 was saved.").arg(name.trimmed()));
}

namespace {

/// A surface and a marker for each tooth, and the reference planes, in place of those of an earlier time.
void TeethToPlan(xReconstruction& workflow, TMainForm& form) {
    // Tools end first, so that the designs are taken without one still at work on them.
    xDocument::GetInputMode()->ResetTools(false);
    std::vector<std::pair<int, MeshPtr>> teeth;
    std::vector<std::pair<QString, MeshPtr>> planes;
    for (const SetupDesign& design : dynamic_cast<SetupReconstruction&>(workflow).Take())
        for (const auto& [part, mesh] : design.meshes) {
            if (part.first == Body) teeth.emplace_back(part.second, mesh);
            if (part.first == ReferencePlane)
                planes.emplace_back(workflow.Find(part, design.jaw)->GetDisplayText(), mesh);
        }
    // Tested before anything is deleted, so the plan keeps what it was given earlier when there is
    // nothing new. Reference planes alone aren't enough.
    if (teeth.empty() || !form.Volume()->HasImages())
        return (void)xError::ShowError(QObject::tr("There is nothing to put into the plan."), workflow.GetName());
    const auto give = [&](const MeshPtr& mesh, const QString& name, const QColor& color, const Role& role,
                          TObjectType type) {
        planmesh::Add(form, *InPlan(workflow, mesh), name, color, [&](TSurface& given) {
            given.SetType(type);
            if (type == _REFERENCE_PLANE_OBJECT) given.SetTransparency(40);
            // The role's type and the plan number mark the object as coming from this design;
            // FindGiven is asked by the same type when the plan is compared or given the teeth
            // again.
            given.SetCADItem(static_cast<int>(role.type), PlanNumber(workflow), false);
            given.Record.Sources = PlanLink::Of(workflow).sources;
        });
    };
    // The earlier objects go before the new ones are added, as the new ones carry the same marks
    // and would be deleted along with them.
    for (const Role& role : {Body, ReferencePlane})
        for (TObject3D* const before : FindGiven(workflow, form, static_cast<int>(role.type)))
            form.Item3DCollection->DeleteItem(before);
    for (const auto& [name, mesh] : planes)
        give(mesh, name, QColor(76, 76, 76), ReferencePlane, _REFERENCE_PLANE_OBJECT);
    // The record begins anew with exactly the teeth that are given now. AskForPlannedTeeth later
    // tells by it a tooth that was taken out of the plan from one that was added in the setup.
    std::set<int>& given = (*inPlan)[PlanNumber(workflow)];
    given.clear();
    const QColor own = ReadColorSetting("Implant", "Teeth_Color", Qt::white);
    for (const auto& [tooth, mesh] : teeth) {
        given.insert(tooth);
        const QString name = ToothText(tooth);
        give(mesh, name, own, Body, _TOOTH_OBJECT);
        // The centre is taken from the mesh in the plan's space, where the surface was added too,
        // and is then converted from millimetres for the marker.
        const ml::vec3d middle(InPlan(workflow, mesh)->GetPointsCenter());
        dynamic_cast<TItem3DCollection&>(*form.Item3DCollection)
            .AddToothMarker(form.Volume()->Convertmm_3D({{middle.x, middle.y, middle.z}}), name);
    }
    form.OnChangeItemCount();
    xDocument::GetDocumentState()->SceneRefresh();  // without the handles
    form.ShowInfo(QObject::tr("The teeth are in the plan."));
}

/// Who separated teeth on the way leaves that behind here.
bool AskToSave(xReconstruction& workflow, TMainForm& form, int choice) {
    // True lets the user's choice go on. Only finalizing a workflow that has passed the
    // segmentation asks, and then the answer decides.
    return choice != WorkflowPanels::Finalize || !workflow.HasPassed(Segmentation) || AskToSaveSegmentation(form);
}

}  // namespace

// The names given here have to be those that the steps' tables use. TeethToPlan and AskToSave are
// tied to the setup's own element, so other workflows that use these panels don't get them from
// here.
void RegisterTeethPanels() {
    RegisterTeethTools();
    RegisterSetupPanel<TSetTeethMarkersPanel>("TeethMarkers");
    RegisterSetupPanel<TTeethSetupPanel>("TeethSetup");
    RegisterTeethLibraryPanels();
    WorkflowPanels::RegisterEnd(Table.element, TeethToPlan);
    WorkflowPanels::RegisterQuestion(Table.element, AskToSave);
}
