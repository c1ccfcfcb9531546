/*
 * Takes a workflow from a recorder's marker and movement file to a simulation of the jaw, with
 * buttons for the tools needed on the way. Marker and movements are stored in the workflow through
 * Set; once the place of the recorder is known, FindHinge derives the hinge axis and OpenTool
 * shows the recording. Changes of mode go through Open, which saves the run of the simulation,
 * ends the tools, checks what the new mode needs and starts its tool. The saved run and the mode
 * lie in a variable outside the panel, so a panel made anew for the same workflow goes on from
 * there.
 */
#include "VexelView/cad/articulator/FaceBowPanel.h"

#include <QFileDialog>
#include <QLabel>
#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/catalogues/xMovementMarkerLibrary.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/library/remesh/Subdivide.h"
#include "VexelCAD/reconstructions/engine/PatientMesh.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"
#include "VexelCAD/tools/handles/xTransformReferencePlanesWidget.h"
#include "VexelCAD/tools/registration/xSTLRegistrationWidget.h"
#include "VexelCAD/tools/sculpt/TFreeformToolsPalette.h"
#include "VexelCAD/tools/teeth/xAddReferencePlaneWidget.h"
#include "VexelCAD/tools/teeth/xFreeTransformObjectsByTypeWidget.h"
#include "VexelView/cad/articulator/CutByMovements.h"
#include "VexelView/cad/articulator/JawMotionPanel.h"
#include "VexelView/cad/articulator/KeepPlace.h"
#include "VexelView/cad/articulator/RecorderPlace.h"
#include "VexelView/cad/articulator/ReferencePlanes.h"
#include "VexelView/cad/libraries/ArticulatorCatalogue.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/cad/workflows/TWorkflowPage.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Succeeded.h"

namespace {

using Showing = xArticulatorMovementWidget;
using Matching = xSTLRegistrationWidget;
using TeethPlacement = xFreeTransformObjectsByTypeWidget;
using AddingPlane = xAddReferencePlaneWidget;
using MovingPlanes = xTransformReferencePlanesWidget;

/// Undo makes the panel anew, and it goes on there.
enum class Mode { Default, RegisterMarker, Simulation, TeethPlacement, AddPlane, MovePlanes, Freeform };
// Shared by the panels of this file and tied to one workflow by its hash. The mode also tells
// KeepRun whether the showing tool holds a run of the user's.
struct {
    unsigned long long workflow = 0;
    Mode mode = Mode::Default;
    std::vector<teeth::ToothPose> places;  ///< of the last run
    Showing::Individual individual = {};   ///< that the user wants to keep
    teeth::ToothPose lower = {};           ///< where it brings the jaw
} last;

/// The scan of the marker; null when the project has none that is called so.
const xMeshLabel* FindMovementScanMarker() {
    // Goes by the type of the objects, not by a name. The first one of either type is taken.
    const xDocument& document = *xDocument::GetInstance();
    constexpr TCADObjectType Scanned{141}, FromPlan{188};
    for (const auto& object : document.GetVisualObjects())
        if (object->GetType() == Scanned || object->GetType() == FromPlan)
            return document.GetMeshLabelById(object->GetId());
    return nullptr;
}

/// Projects round them.
bool IsSame(const std::optional<articulator::HingeAxis>& a, const std::optional<articulator::HingeAxis>& b) {
    // Two missing axes are the same, one missing axis is a difference. Points 0.0004 apart still
    // count as one place, points 0.002 apart don't.
    constexpr double Rounding = 1e-3;
    if (!a || !b) return !a && !b;
    return distance(a->point, b->point) < Rounding && distance(a->direction, b->direction) < Rounding;
}

/// As scans are: surfaces are matched by their points.
std::shared_ptr<xPolyData> Refine(xPolyData& mesh) {
    constexpr float Longest = 2;  // mm
    constexpr int Passes = 5;
    // The points are added to a copy, so the mesh that was passed in keeps its own.
    std::shared_ptr<xPolyData> fine = MakePolyData();
    fine->DeepCopy(&mesh);
    std::vector<unsigned char> nothing(mesh.Points().size());
    xMeshLibrary::Subdivide(fine.get(), nothing, nullptr, Longest, Passes);
    return fine;
}

/// The patient's own jaw movements, from the recorder's file to crowns that are cut along them.
class FaceBowPanel : public JawMotionPanel, public AsksBeforeNext {
public:
    FaceBowPanel(xReconstruction& workflow, TMainForm& form, QWidget* parent);
    ~FaceBowPanel() override;

    /// A movement that was applied is kept, or not, before the step is seen again.
    bool MayGoOn() override;

private:
    // Open takes the mode by value. This matters, because it sets last.mode to Default before it
    // has started the new tool.
    void Reopen() override { Open(last.mode); }
    void ImportFromReconstruction();
    void SelectMarker();
    // The movements are passed on, so that choosing another marker doesn't call for a new import.
    void ClearMarker() { Set(nullptr, m_workflow.GetMovements(), tr("Clear Selected Marker/System")); }
    void ImportMovements();
    void ClearMovements() { Set(m_workflow.GetMovementMarker(), nullptr, tr("Clear Movements")); }
    bool Set(std::shared_ptr<const xMovementMarkerLibrary> marker, std::shared_ptr<const xMovements> movements,
             const QString& what);
    /// What the recording tells about the head, once it is known where it belongs.
    void FindHinge();
    void AddPlanes();
    void AddPlane();
    /// What stands in the jaws' ways.
    std::vector<int> FindRestorations() const;
    void Open(Mode mode);
    void OpenTool(Mode mode);
    void ShowState();
    // Const in spite of what it stores, since that lies outside the panel.
    void KeepRun() const;

    QLabel* m_state;
    QWidget* m_planes = nullptr;  ///< with their buttons
    std::map<Mode, QToolButton*> m_modes;
};

// Builds the buttons, then takes up the saved state. The first Open is dispatched rather than
// called, so it comes after the constructor has set up its widgets and observers.
FaceBowPanel::FaceBowPanel(xReconstruction& workflow, TMainForm& form, QWidget* parent)
    : JawMotionPanel(workflow, form, parent), m_state(page::Text(m_items, "lblMovements", {})) {
    m_state->setWordWrap(true);
    // Makes a button that can be switched on and off. The last argument is the mode that follows
    // when the user switches it off. The connection is queued, so the click has been dealt with
    // before the tools change.
    const auto mode = [this](const char* name, const QString& text, Mode kind, Mode after = Mode::Default) {
        m_modes[kind] = page::Button(m_items, name, text, true);
        connect(
            m_modes[kind], &QToolButton::clicked, this, [=, this](bool on) { Open(on ? kind : after); },
            Qt::QueuedConnection);
    };
    AddAction("btnImportFromReconstruction", tr("Import From Reconstruction"), [this] { ImportFromReconstruction(); });
    AddAction("btnSelectMarker", tr("Select Marker/System"), [this] { SelectMarker(); });
    mode("btnRegisterMarker", tr("Register Marker"), Mode::RegisterMarker);
    AddAction("btnClearSelectedMarker", tr("Clear Selected Marker/System"), [this] { ClearMarker(); });
    AddAction("btnImportMovements", tr("Import Movements"), [this] { ImportMovements(); });
    AddAction("btnClearMovements", tr("Clear Movements"), [this] { ClearMovements(); });
    mode("btnSimulation", tr("Simulation"), Mode::Simulation);
    // Switched off, it leads back to the simulation, from which the teeth are placed, and not to
    // the plain recording.
    mode("btnGeneralTeethPlacement", tr("General Teeth Placement"), Mode::TeethPlacement, Mode::Simulation);
    mode("btnFreeform", tr("Freeform"), Mode::Freeform);
    AddPlanes();
    auto* const controls = new TActiveToolWidget(this);
    controls->SetEnabledFor(
        {Showing::Kind, Matching::Kind, TeethPlacement::Kind, AddingPlane::Kind, MovingPlanes::Kind});
    m_items->addWidget(controls);
    m_items->addWidget(new TFreeformToolsPalette(new TActiveToolWidget(nullptr), this));
    m_items->addStretch();
    // A run of another workflow has nothing to do with this one. For the same workflow the state
    // stays, which is what lets the panel go on after an undo.
    if (last.workflow != workflow.GetHash()) last = {workflow.GetHash(), Mode::Default, {}};
    // Undo and redo can take away the marker, the movements or the planes, so the buttons are
    // checked again.
    xDocument::GetUndoManager()->RegisterLambda(this, [this] { dispatch([this] { ShowState(); }); });
    // Matching ends by itself.
    xDocument::GetInputMode()->RegisterLambda(
        this, [this](TTool now, TTool before, TToolLayer, xInputMode::TToolEndChange) {
            // When Open ends the matching itself, it has set last.mode to Default before, so the
            // condition fails and the mode that the user chose isn't replaced.
            if (before == Matching::Kind && now == TTool::None && last.mode == Mode::RegisterMarker)
                dispatch([this] { Open(Mode::Default); });
        });
    dispatch([this] { Open(last.mode); });
}

// The planes get a widget of their own, so that Open can hide the heading and the buttons
// together.
void FaceBowPanel::AddPlanes() {
    m_items->addWidget(m_planes = new QWidget(this));
    auto* const column = new QVBoxLayout(m_planes);
    column->setContentsMargins(0, 0, 0, 0);
    page::Section(column, "lblReferencePlanes", tr("Reference Planes"));
    QHBoxLayout *first = new QHBoxLayout, *second = new QHBoxLayout;
    column->addLayout(first);
    column->addLayout(second);
    const auto add = [this](QHBoxLayout* row, const char* name, const QString& text, const std::function<void()>& act) {
        connect(page::Button(row, name, text), &QToolButton::clicked, this, act, Qt::QueuedConnection);
    };
    // Wraps a change of the planes. The first Open ends the tool that may be holding the last
    // plane before that plane is removed; the second one shows the new state and updates the
    // buttons.
    const auto change = [this](void (*act)()) {
        return [this, act] {
            Open(Mode::Default);
            act();
            Open(Mode::Default);
        };
    };
    add(first, "btnAddPlane", tr("Add Plane"), [this] { AddPlane(); });
    add(first, "btnDuplicateLastPlane", tr("Duplicate Last"), change(referenceplanes::DuplicateLast));
    add(second, "btnRemoveLastPlane", tr("Remove Last"), change(referenceplanes::RemoveLast));
    add(second, "btnRemoveAllPlanes", tr("Remove All"), change(referenceplanes::RemoveAll));
    // It is entered among the modes like the others, so Open checks and unchecks it with them.
    QToolButton* const moves = m_modes[Mode::MovePlanes] =
        page::Button(column, "btnMovePlanes", tr("Custom Transform"), true);
    connect(
        moves, &QToolButton::clicked, this, [this](bool on) { Open(on ? Mode::MovePlanes : Mode::Default); },
        Qt::QueuedConnection);
}

// The order counts. The observers go first, so that ending the tools doesn't call back into a
// panel that is being destroyed; the run is saved while its tool is still there. Either observer
// list may already be gone, hence the tests. Planes and marker are hidden because they belong to
// this panel's view.
FaceBowPanel::~FaceBowPanel() {
    if (const auto& input = xDocument::GetInputMode()) input->UnregisterLambda(this);
    if (const auto& history = xDocument::GetUndoManager()) history->UnregisterLambda(this);
    KeepRun();
    EndTools();
    referenceplanes::Show(false);
    if (xMeshLabel* const marker = m_workflow.GetMovementMarkerLabel()) marker->SetVisibility(false, false);
}

// The same tool also shows the plain recording in the Default mode. Without the test for the mode,
// the places of that showing would replace the user's run.
void FaceBowPanel::KeepRun() const {
    const auto* const tool = FindStepTool<Showing>();
    if (!tool || last.mode != Mode::Simulation) return;
    last.places = tool->GetPlaces();
    last.individual = tool->GetIndividual();
    last.lower = tool->GetLowerPlace();
}

// There is nothing to ask unless an individual movement is switched on with a value above 0. After
// the question the run is forgotten, whatever the answer was, and the answer is handed back.
bool FaceBowPanel::MayGoOn() {
    KeepRun();
    if (!last.individual.on || last.individual.value <= 0) return true;
    const bool kept = AskToKeepPlace(m_workflow, last.lower);
    last.individual = {};
    last.places.clear();
    last.mode = Mode::Default;  // so that it isn't applied again
    return kept;
}

// Reads everything anew from the workflow and the document and keeps nothing, so it can be called
// after any change.
void FaceBowPanel::ShowState() {
    const auto marker = m_workflow.GetMovementMarker();
    const auto movements = m_workflow.GetMovements();
    const bool isPlaced = FindRecorderPlace(m_workflow).has_value();
    QStringList told(marker ? marker->name : tr("No marker or system was chosen."));
    if (marker && !isPlaced) told << tr("The marker isn't registered.");
    if (marker)
        told << (movements ? tr("Movements: %1").arg(movements->movements.size()) : tr("No movements were imported."));
    m_state->setText(told.join('\n'));
    // The buttons are found by their object names and used without a test, so a name here must
    // match the one given when the button was made.
    const auto enable = [this](const char* name, bool on) { findChild<QToolButton*>(name)->setEnabled(on); };
    // Registering needs the marker's object in the scene; a chosen marker alone isn't enough.
    enable("btnRegisterMarker", m_workflow.GetMovementMarkerLabel());
    enable("btnClearSelectedMarker", marker != nullptr);
    enable("btnImportMovements", marker != nullptr);
    enable("btnClearMovements", movements != nullptr);
    // Movements without a place of the recorder can't be related to the jaws, so both are needed.
    enable("btnSimulation", movements && isPlaced);
    const bool hasPlanes = !referenceplanes::Find().empty();
    for (const char* const name :
         {"btnDuplicateLastPlane", "btnRemoveLastPlane", "btnRemoveAllPlanes", "btnMovePlanes"})
        enable(name, hasPlanes);
    m_modes.at(Mode::Freeform)->setVisible(!FindRestorations().empty());
    // Hidden rather than disabled: many cases have no loose teeth, and there the button would be
    // of no use.
    m_modes.at(Mode::TeethPlacement)->setVisible(movements && isPlaced && !FindLooseTeeth().empty());
}

// The lower restorations come first, then the upper ones.
std::vector<int> FaceBowPanel::FindRestorations() const {
    const ArticulatedJaws jaws = FindArticulatedJaws(m_workflow);
    std::vector<int> all = jaws.lower.restorations;
    all.insert(all.end(), jaws.upper.restorations.begin(), jaws.upper.restorations.end());
    return all;
}

// Replaces marker and movements together; null takes one away. Returns whether the workflow took
// them, and opens the Default mode in either case.
bool FaceBowPanel::Set(std::shared_ptr<const xMovementMarkerLibrary> marker,
                       std::shared_ptr<const xMovements> movements, const QString& what) {
    Open(Mode::Default);
    // Open has just started the showing tool again if there is a recording, and that one has to
    // go, too, before its movements are replaced.
    EndTools();
    // These must be cleared after Open, which saves the run of a simulation that was still on. The
    // places belong to the old movements.
    last.places.clear();
    last.individual = {};
    const bool done = Succeeded(m_workflow.SetMovements(std::move(marker), std::move(movements), what), what);
    Open(Mode::Default);
    return done;
}

void FaceBowPanel::ImportFromReconstruction() {
    const auto* const other = AskForOther([](const xReconstruction& known) { return known.GetMovements() != nullptr; },
                                          tr("No other reconstruction has jaw movements."));
    if (!other) return;
    const QString title = tr("Import From Reconstruction");
    // Keeps the choice of the marker and the matrix set further down together as one step of undo.
    const xUndoStep step(xDocument::GetUndoManager().get(), title);
    const xMeshLabel* const registered = other->GetMovementMarkerLabel();
    // Without a marker object in the other reconstruction there is no place to take over, and what
    // Set has done is enough.
    if (!Set(other->GetMovementMarker(), other->GetMovements(), title) || !registered) return;
    // The marker was in one place in the patient.
    xMeshLabel* const marker = m_workflow.GetMovementMarkerLabel();
    marker->SetMatrix(registered->GetTransform()->GetMatrix());
    marker->SetMatched(registered->GetMatched());
    // Set opened the panel before the marker had its place. Opening it again finds the hinge and
    // shows the recording with the marker where it belongs.
    Open(Mode::Default);
}

void FaceBowPanel::SelectMarker() {
    const QString title = tr("Select Marker/System");
    const auto present = m_workflow.GetMovementMarker();
    const auto chosen = ChooseMovementMarker(present.get(), window());
    // A cancelled dialog changes nothing, nor does choosing the same marker with the same
    // coordinate system, so a registration isn't lost by that.
    if (!chosen || (present && present->name == chosen->name && present->coordinateSystem == chosen->coordinateSystem))
        return;
    // A system from 0 up has its own coordinates and needs no matching: its place follows from
    // where the upper scan lay in its file. If that can't be found, the present marker stays, as
    // Set hasn't been called yet.
    if (chosen->system >= 0) {
        const xMeshLabel* const scan =
            xDocument::GetInstance()->GetMeshLabelById(FindArticulatedJaws(m_workflow).upper.scan);
        if (scan) chosen->transform = FindFilePlace(m_form, *PatientMesh(*scan));
        if (!chosen->transform)
            return (void)Succeeded(
                Status(Fail(Failure::Kind::NotFound,
                            tr("Recordings of this system lie as the upper scan does in its file, but where that was "
                               "isn't known. Import the scan of the upper jaw that belongs to the recording.")
                                .toStdString())),
                title);
    } else {
        // A marker without such a system is matched by its surface, so its mesh needs points that
        // lie close.
        chosen->mesh = Refine(*chosen->mesh);
    }
    // The user is led straight on to matching when the place is still open.
    if (Set(chosen, m_workflow.GetMovements(), title) && chosen->system < 0) Open(Mode::RegisterMarker);
}

void FaceBowPanel::ImportMovements() {
    const QString title = tr("Import Movements");
    const QString file =
        QFileDialog::getOpenFileName(window(), title, ReadStringSetting("ArticulatorMovements", "LastUsed", ""),
                                     tr("Movements") + " (*.xml *.json *.jawMotion)");
    if (file.isEmpty()) return;
    // Stored before the file is read, so the folder is remembered even if the import fails.
    WriteStringSetting("ArticulatorMovements", "LastUsed", QFileInfo(file).absolutePath());
    const auto read = RunWithProgress(tr("Reduce And Refine Tracks"), [&](Job& job) -> Result<xMovements> {
        constexpr float Apart = 0.25f;        // mm
        constexpr std::size_t Most = 100000;  // jumps of a recorder that lost its marks have no end
        auto recording = xMovements::Import(file);
        if (!recording) return recording;
        // Tracks are first reduced and then refined until a pass has nothing more to do. The limit
        // is tested before a pass, so a track with 99999 moments gets one more and can end above
        // 100000. Cancelling is noticed between the passes.
        for (xMovement& one : recording->movements) {
            one.ReduceTracks();
            while (one.Moments() < Most && one.RefineTracks(Apart))
                if (job.IsCancelled()) return Cancelled();
        }
        return recording;
    });
    // The workflow's present movements are replaced after the whole file was read; a failed or
    // cancelled import leaves them.
    if (Succeeded(read, title)) Set(m_workflow.GetMovementMarker(), std::make_shared<xMovements>(*read), title);
}

void FaceBowPanel::AddPlane() {
    // Ends the tool before the dialog, so a cancelled name leaves the panel in the Default mode.
    Open(Mode::Default);
    const auto name = referenceplanes::AskForName(window());
    if (!name) return;
    Open(Mode::AddPlane);
    // The tool can be missing if it couldn't be started; then no plane is added.
    if (auto* const tool = FindStepTool<AddingPlane>())
        tool->OnFinished = [this, name = *name](const std::vector<ml::vec3d>& places) {
            // The tool is still in its own callback here, and Open will end it. So the work is
            // dispatched, with copies of the name and the places that don't depend on the tool.
            dispatch([=, this] {
                Open(Mode::Default);
                referenceplanes::Add(name, places);
                Open(Mode::Default);
            });
        };
}

// Needs both scans, because the axis is found in relation to the bite. Without them, or without a
// recording, the axis stays as it is.
void FaceBowPanel::FindHinge() {
    const auto recording = FindRecording(m_workflow);
    const ArticulatedJaws jaws = FindArticulatedJaws(m_workflow);
    if (!recording || jaws.lower.scan < 0 || jaws.upper.scan < 0) return;
    // The workflow shares its movements as const, so the axis is set in a copy.
    auto known = std::make_shared<xMovements>(*recording->movements);
    known->hinge = articulator::FindHingeAxis(known->movements, recording->place,
                                              m_workflow.GetMovementMarker()->system, FindBite(jaws));
    // This runs when a tool is opened, so an axis that differs by rounding alone must not be
    // written back again and again.
    if (!IsSame(known->hinge, recording->movements->hinge)) m_workflow.KeepMovements(std::move(known));
}

// The one way from mode to mode. The run has to be saved first, while the tool and the old mode
// are both still there. The new mode is stored before its tool starts.
void FaceBowPanel::Open(Mode mode) {
    KeepRun();
    last.mode = Mode::Default;  // until the tool before has ended
    EndTools();
    xDocument::GetInputMode()->DisableFreeformTools(TToolLayer::Default);
    // A saved mode may have lost its ground, for example when undo took back the marker. It then
    // falls back to Default.
    if (mode == Mode::RegisterMarker && !m_workflow.GetMovementMarkerLabel()) mode = Mode::Default;
    if (mode == Mode::Simulation && !FindRecorderPlace(m_workflow)) mode = Mode::Default;
    last.mode = mode;
    for (const auto& [kind, button] : m_modes) button->setChecked(kind == mode);
    ShowState();
    TWorkflowPage::ScrollToTop(*this);
    // In the simulation the marker is hidden; in the other modes it is shown.
    if (xMeshLabel* const marker = m_workflow.GetMovementMarkerLabel())
        marker->SetVisibility(mode != Mode::Simulation, false);
    referenceplanes::Show(true);
    m_planes->setVisible(mode != Mode::Simulation);  // whose controls need the room
    xDocument::GetDocumentState()->SceneRepaint();
    OpenTool(mode);
}

// Expects that Open has ended the tools before. Modes with a tool of their own return early; the
// rest of the method is for showing the recording or running the simulation.
void FaceBowPanel::OpenTool(Mode mode) {
    const ArticulatedJaws jaws = FindArticulatedJaws(m_workflow);
    if (mode == Mode::RegisterMarker) {
        auto* const tool = StartStepTool<Matching>(m_workflow.GetMovementMarkerLabel());
        const xMeshLabel* const scan = FindMovementScanMarker();
        // A scan of the marker that the project already has is offered as the other side of the
        // matching.
        if (tool && scan) tool->SetOther(*scan);
        return;
    }
    if (mode == Mode::TeethPlacement) return PlaceTeeth();
    if (mode == Mode::Freeform) return Sculpt(FindRestorations());
    const auto planes = referenceplanes::Find();
    // The tool starts at the plane that was added last.
    if (mode == Mode::MovePlanes && !planes.empty()) return (void)StartStepTool<MovingPlanes>(planes.back());
    if (mode == Mode::AddPlane)
        return (void)StartStepTool<AddingPlane>(
            xDocument::GetInstance()->GetMeshLabelById(jaws.upper.scan >= 0 ? jaws.upper.scan : jaws.lower.scan));
    // Has to come before the recording is fetched, so that the recording already carries the axis.
    FindHinge();
    const auto recording = FindRecording(m_workflow);
    // Without a recording the panel stays open with its buttons and no tool.
    if (!recording) return;
    xDocument::GetInputMode()->SetTool(Showing::Kind, nullptr, TToolLayer::Default, true, nullptr, true);
    auto* const tool = FindStepTool<Showing>();
    if (!tool) return;
    if (mode == Mode::Default) return tool->ShowRecording(*recording);
    // Saves the run first, so the cut uses the places the tool has now and not those of the last
    // change of mode.
    tool->Cut = [this] {
        KeepRun();
        Sweep(last.places, true);
    };
    // A diagnosis has jaws without restorations, so its tool also gets the individual movement and
    // the surfaces over the bare scans.
    if (IsJointDiagnosis(m_workflow)) {
        tool->OfferIndividual(last.individual);
        tool->Sweep = [this](const std::vector<teeth::ToothPose>& places) { return SweepJaws(m_workflow, places); };
    }
    // Passes the places of the last run, so that it goes on after an undo or a change of mode.
    // After Set the list is empty.
    tool->Begin(*recording, jaws, last.places);
}

}  // namespace

// A joint diagnosis is admitted with its two scans alone, and both must be there because CutJaws
// relies on them. The panel gets the parent given by the page, which owns it as a Qt child.
void OfferFaceBowPanel() {
    WorkflowPanels::OfferAside({"btnDigitalFaceBow", QObject::tr("Digital Face Bow"),
                                [](const xReconstruction& workflow) {
                                    const ArticulatedJaws jaws = FindArticulatedJaws(workflow);
                                    return HasBothJaws(jaws) ||
                                           (IsJointDiagnosis(workflow) && jaws.lower.scan >= 0 && jaws.upper.scan >= 0);
                                },
                                [](xReconstruction& workflow, TMainForm& form, QWidget* parent) -> QWidget* {
                                    return new FaceBowPanel(workflow, form, parent);
                                }});
}
