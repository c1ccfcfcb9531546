/*
 * Runs the workflow panel on which an articulator is chosen, placed at the jaws or the head, and
 * moved. Changes of mode go through Open, which ends the running tool, starts the next and gives
 * it the callbacks by which its results reach the workflow. Edits are made on a copy of the
 * articulator that is then handed to the workflow, so the object that others hold stays as it was.
 * The mode and the last simulation run live outside the panel, so that one made anew can go on
 * from there.
 */
#include "VexelView/cad/articulator/ArticulatorPanel.h"

#include <QLabel>
#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/io/movements/xMovements.h"
#include "VexelCAD/library/articulator/Placement.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"
#include "VexelCAD/tools/articulator/xAnatomicalArticulatorPlacementWidget.h"
#include "VexelCAD/tools/articulator/xArticulatorExclusionAreasWidget.h"
#include "VexelCAD/tools/articulator/xArticulatorPlacementWidget.h"
#include "VexelCAD/tools/articulator/xArticulatorSimulationWidget.h"
#include "VexelCAD/tools/sculpt/TFreeformToolsPalette.h"
#include "VexelCAD/tools/teeth/xFreeTransformObjectsByTypeWidget.h"
#include "VexelCAD/views/colors/SurfaceColors.h"
#include "VexelCAD/views/xMementoViewLayout.h"
#include "VexelCAD/views/xViewLayout.h"
#include "VexelView/cad/PlanVolume.h"
#include "VexelView/cad/articulator/CutByMovements.h"
#include "VexelView/cad/articulator/FaceBowPanel.h"
#include "VexelView/cad/articulator/JawMotionPanel.h"
#include "VexelView/cad/articulator/KeepPlace.h"
#include "VexelView/cad/articulator/RecorderPlace.h"
#include "VexelView/cad/libraries/ArticulatorCatalogue.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/cad/workflows/TWorkflowPage.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/cad/xVexelCADPlanner.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/Succeeded.h"

namespace {

using Simulation = xArticulatorSimulationWidget;
using Placement = xArticulatorPlacementWidget;
using Anatomical = xAnatomicalArticulatorPlacementWidget;
using Excluding = xArticulatorExclusionAreasWidget;
using TeethPlacement = xFreeTransformObjectsByTypeWidget;

/// What the panel does with the views. Undo makes the panel anew, and it goes on there.
enum class Mode { None, Landmarks, Placement, ExclusionAreas, Simulation, TeethPlacement, Freeform };
// Belongs to one workflow at a time, told by its hash. The run is kept here because the tool that
// made it ends with a change of mode.
struct {
    unsigned long long workflow = 0;
    Mode mode = Mode::None;
    Simulation::Run run;
} last;

// An angle that wasn't recorded gets no entry, so it can be told from a recorded angle of 0.
std::map<TArticulatorMovement, float> FindAngles(const xMovements& movements) {
    using enum TArticulatorMovement;
    std::map<TArticulatorMovement, float> angles;
    for (const auto& [movement, angle] : {std::pair(BennettAngleLeft, movements.bennettAngleLeft),
                                          {BennettAngleRight, movements.bennettAngleRight},
                                          {CondylarAngleLeft, movements.condylarAngleLeft},
                                          {CondylarAngleRight, movements.condylarAngleRight}})
        if (angle) angles[movement] = *angle;
    return angles;
}

/// The articulator of a workflow, from its choice to the movements of the jaw in it.
class ArticulatorPanel : public JawMotionPanel {
public:
    ArticulatorPanel(xReconstruction& workflow, TMainForm& form, QWidget* parent);
    ~ArticulatorPanel() override;

private:
    void Setup();
    void ImportFromReconstruction();
    /// Stands it at the head or the jaws, there with what the user had changed of the place of the one before.
    /// `byMovements`: in a diagnosis, where the jaw's own were recorded.
    void Take(std::shared_ptr<xArticulatorLibrary> chosen, bool byMovements);
    struct Found {
        teeth::ToothPose place;
        bool byHead = false;  ///< what the user had changed of another place doesn't count there
    };
    Found FindPlace(const xArticulatorLibrary& articulator, bool byMovements = true) const;
    void Open(Mode mode);
    void Begin(Anatomical& tool);
    void Begin(Placement& tool);
    void Begin(Excluding& tool);
    void Begin(Simulation& tool);
    void BeginFreeform();
    void CutAlongRun(bool cut);
    void Reopen() override;
    void KeepRun() const;
    void ShowParts(bool on) const;
    /// Condyles and orbits are found in the CT alone.
    void ShowHead(bool on);
    std::vector<int> PartIds() const;

    QLabel* m_name;
    // Has no entry for None, so no button is checked in that mode.
    std::map<Mode, QToolButton*> m_modes;
    xMementoViewLayout m_views;
    std::optional<bool> m_hadVolume;  ///< before it was shown here
};

ArticulatorPanel::ArticulatorPanel(xReconstruction& workflow, TMainForm& form, QWidget* parent)
    : JawMotionPanel(workflow, form, parent), m_name(page::Text(m_items, "lblArticulator", {})) {
    m_name->setWordWrap(true);
    AddAction("btnSetup", tr("Setup"), [this] { Setup(); });
    AddAction("btnImportFromReconstruction", tr("Import From Reconstruction"), [this] { ImportFromReconstruction(); });
    QHBoxLayout* row = nullptr;
    // Two buttons to a row: a new row starts at sizes 0, 2 and 4, so the five modes take three
    // rows. The size is read before the button is added.
    const auto mode = [&](const char* name, const QString& text, Mode kind) {
        if (m_modes.size() % 2 == 0) m_items->addLayout(row = new QHBoxLayout);
        m_modes[kind] = page::Button(row, name, text, true);
        // Queued, so that Open, which resets tools and button states, runs after the click is
        // over. The mode is copied, as what the outer lambda refers to ends with the constructor.
        connect(
            m_modes[kind], &QToolButton::clicked, this, [this, kind](bool on) { Open(on ? kind : Mode::None); },
            Qt::QueuedConnection);
    };
    mode("btnLandmarks", tr("Landmarks"), Mode::Landmarks);
    mode("btnPlacement", tr("Placement"), Mode::Placement);
    mode("btnExclusionAreas", tr("Exclusion Areas"), Mode::ExclusionAreas);
    mode("btnSimulation", tr("Simulation"), Mode::Simulation);
    mode("btnFreeform", tr("Freeform"), Mode::Freeform);
    QToolButton* const teeth = m_modes[Mode::TeethPlacement] =
        page::Button(m_items, "btnGeneralTeethPlacement", tr("General Teeth Placement"), true);
    // Switched off, this one goes back to the simulation, not to no tool as the others do.
    connect(
        teeth, &QToolButton::clicked, this, [this](bool on) { Open(on ? Mode::TeethPlacement : Mode::Simulation); },
        Qt::QueuedConnection);
    auto* const controls = new TActiveToolWidget(this);
    controls->SetEnabledFor(
        {Anatomical::Kind, Placement::Kind, Excluding::Kind, Simulation::Kind, TeethPlacement::Kind});
    m_items->addWidget(controls);
    m_items->addWidget(new TFreeformToolsPalette(new TActiveToolWidget(nullptr), this));
    m_items->addStretch();
    // The same hash keeps mode and run; another workflow starts with neither.
    if (last.workflow != workflow.GetHash()) last = {workflow.GetHash(), Mode::None, {}};
    ShowParts(true);
    // The mode is read when the call is carried out, not here.
    dispatch([this] { Open(last.mode); });
}

// The run is read from the living simulation, so it is kept before the tools end. The stored mode
// stays for a panel that may follow, and ShowHead gives back the views and the volume's visibility
// if the landmarks were open.
ArticulatorPanel::~ArticulatorPanel() {
    KeepRun();
    EndTools();
    ShowParts(false);
    ShowHead(false);
}

// m_hadVolume has a value just while the head is shown. Without the early return, a second call to
// show it would save the visibility set here in place of the one before.
void ArticulatorPanel::ShowHead(bool on) {
    const xVexelCADPlanner* const cad = xVexelCADPlanner::Of(m_form);
    PlanVolume* const volume = cad ? cad->GetVolume() : nullptr;
    if (!volume || on == m_hadVolume.has_value()) return;
    if (on) {
        m_views.Apply(TViewLayout(xViewLayouts::Quarters), {});
        m_hadVolume = volume->GetVisibility();
        volume->SetVisibility(true);
    } else {
        volume->SetVisibility(*m_hadVolume);
        m_hadVolume.reset();
        m_views.Restore();
    }
}

void ArticulatorPanel::Reopen() {
    ShowParts(true);
    Open(last.mode);
}

// Parts without a mesh in the workflow are left out, so a position in this list need not be the
// index of the part.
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
    // Without an articulator only the landmarks can be set; Open holds to the same rule.
    for (const auto& [mode, button] : m_modes) button->setEnabled(articulator || mode == Mode::Landmarks);
    for (std::size_t i = 0; articulator && i < articulator->parts.size(); ++i) {
        xMeshLabel* const part = m_workflow.GetArticulatorPart(i);
        if (!part) continue;
        part->SetColor(ColorOfArticulator(articulator->parts[i]), false);
        part->SetVisibility(on && articulator->IsShown(articulator->parts[i]), false);
    }
    // One notice and one repaint serve all parts, after the last has its colour and visibility.
    if (const auto& state = xDocument::GetDocumentState()) {
        state->NotifyObjectsChange(nullptr, TVisualObjectEvent::Added, -1);
        state->SceneRepaint();
    }
}

// Its choice and place.

void ArticulatorPanel::Setup() {
    const auto present = m_workflow.GetArticulator();
    const auto recording = FindRecording(m_workflow);
    // Stays at its defaults without a recording. With one, its angles go to the choice, and isUsed
    // starts as whether this is a joint diagnosis; Take gets it as byMovements.
    RecordedJoints recorded;
    if (recording) recorded = {FindAngles(*recording->movements), IsJointDiagnosis(m_workflow)};
    auto chosen = ChooseArticulator(present.get(), recorded, window());
    // The workflow is still untouched here, so without a choice, or when the meshes fail to load,
    // the present articulator stays.
    if (!chosen || !Succeeded(chosen->LoadMeshes(), tr("Articulator Setup"))) return;
    Take(std::move(chosen), recorded.isUsed);
}

void ArticulatorPanel::ImportFromReconstruction() {
    const auto* const other =
        AskForOther([](const xReconstruction& known) { return known.GetArticulator() != nullptr; },
                    tr("No other reconstruction has an articulator."));
    if (!other) return;
    const QString title = tr("Import From Reconstruction");
    // Ends the tool that still works with the articulator about to be replaced.
    Open(Mode::None);
    // It stands where it stood there: the jaws are the same patient's.
    if (!Succeeded(m_workflow.SetArticulator(other->GetArticulator(), title), title)) return;
    ShowParts(true);
    Open(Mode::Placement);
}

/// By the axis about which the jaw was seen to open, by the landmarks of the head, when there are enough, or else as
/// the jaws lie.
ArticulatorPanel::Found ArticulatorPanel::FindPlace(const xArticulatorLibrary& articulator, bool byMovements) const {
    using enum ArticulatorLandmark::Kind;
    // Only a diagnosis is about the patient's own movements.
    const auto movements = byMovements && IsJointDiagnosis(m_workflow) ? m_workflow.GetMovements() : nullptr;
    // A recorded hinge outranks the landmarks: with one, the head isn't tried at all.
    const bool hasHinge = movements && movements->hinge;
    std::map<ArticulatorLandmark::Kind, ml::vec3d> marks;
    for (const auto& [kind, place] : m_workflow.GetLandmarks()) marks[kind] = place;
    const bool hasOrbits = marks.count(OrbitalLeft) && marks.count(OrbitalRight);
    // Both condyles are needed, and in front either both orbits or SNA; one orbit alone counts for
    // nothing. Of two orbits the midpoint is taken, so x of -30 and 34 give 2. When
    // StandAtCondyles finds no place, the jaws are tried next.
    if (marks.count(CondyleLeft) && marks.count(CondyleRight) && (hasOrbits || marks.count(SNA)) && !hasHinge) {
        const ml::vec3d front = hasOrbits ? (marks[OrbitalLeft] + marks[OrbitalRight]) * 0.5 : marks[SNA];
        if (const auto place = articulator::StandAtCondyles(marks[CondyleLeft], marks[CondyleRight], front))
            return {*place, true};
    }
    const ArticulatedJaws jaws = FindArticulatedJaws(m_workflow);
    // Without scans of both jaws there is no bite to go by, and the articulator keeps the place it
    // came with.
    if (jaws.lower.scan < 0 || jaws.upper.scan < 0) return {articulator.place};
    Found found{articulator::StandAt(FindBite(jaws), articulator.GetIncisalPoint())};
    // Only the origin moves to the hinge; the directions stay those found from the bite.
    if (hasHinge) found.place.origin = movements->hinge->point;
    return found;
}

void ArticulatorPanel::Take(std::shared_ptr<xArticulatorLibrary> chosen, bool byMovements) {
    Open(Mode::None);
    const auto present = m_workflow.GetArticulator();
    // Chosen again under the same name, it keeps the place it comes with; only another one is
    // placed anew.
    if (!present || present->name != chosen->name) {
        const Found found = FindPlace(*chosen, byMovements);
        chosen->initialPlace = found.place;
        // Carries over the user's own change: what led from the initial place to the present one
        // is applied to the new place. Along one axis, 10 moved to 12 and a new place of 5 give 12
        // - 10 + 5 = 7. If nothing was moved, the first two factors cancel out and the new place
        // is taken as found.
        chosen->place =
            present && !found.byHead ? present->place * present->initialPlace.Inverse() * found.place : found.place;
    }
    const QString title = tr("Articulator Setup");
    if (!Succeeded(m_workflow.SetArticulator(std::move(chosen), title), title)) return;
    ShowParts(true);
    LookAtAll();
    Open(Mode::Placement);
}

// What is done with it.

void ArticulatorPanel::KeepRun() const {
    // Without a running simulation the run kept before stays, so passing through other modes
    // doesn't lose it.
    if (const auto* const simulation = FindStepTool<Simulation>()) last.run = simulation->GetRun();
}

void ArticulatorPanel::Open(Mode mode) {
    // The exclusion areas and the callback of the placement dereference the articulator unasked,
    // so they depend on this line.
    if (!m_workflow.GetArticulator() && mode != Mode::Landmarks) mode = Mode::None;
    // Comes before ResetTools, as the run is read from the simulation that is about to end.
    KeepRun();
    // Stores the new mode and yields the one before, to tell whether the exclusion areas are being
    // left.
    const bool wasPainting = std::exchange(last.mode, mode) == Mode::ExclusionAreas;
    for (const auto& [kind, button] : m_modes) button->setChecked(kind == mode);
    TWorkflowPage::ScrollToTop(*this);
    auto& input = *xDocument::GetInputMode();
    input.DisableFreeformTools(TToolLayer::Default);
    input.ResetTools();
    if (SurfaceColors::Get()) SurfaceColors::Get()->Hide();
    m_modes.at(Mode::TeethPlacement)->setVisible(m_workflow.GetArticulator() && !FindLooseTeeth().empty());
    // For every other mode this takes the head away again.
    ShowHead(mode == Mode::Landmarks);
    const auto start = [&](TTool tool) { input.SetTool(tool, nullptr, TToolLayer::Default, true, nullptr, true); };
    if (mode == Mode::Landmarks) start(Anatomical::Kind);
    if (mode == Mode::Placement) start(Placement::Kind);
    if (mode == Mode::ExclusionAreas) start(Excluding::Kind);
    if (mode == Mode::Simulation) start(Simulation::Kind);
    if (mode == Mode::TeethPlacement) PlaceTeeth();
    if (mode == Mode::Freeform) BeginFreeform();
    if (wasPainting && mode != Mode::ExclusionAreas) LookAtAll();
    // From here on the tool that is found decides, not the mode, so one that didn't start gets no
    // Begin.
    if (auto* const landmarks = FindStepTool<Anatomical>()) Begin(*landmarks);
    if (auto* const placement = FindStepTool<Placement>()) Begin(*placement);
    if (auto* const excluding = FindStepTool<Excluding>()) Begin(*excluding);
    if (auto* const simulation = FindStepTool<Simulation>()) Begin(*simulation);
}

void ArticulatorPanel::Begin(Anatomical& tool) {
    using enum ArticulatorLandmark::Kind;
    Anatomical::Landmarks known;
    for (const auto& [kind, place] : m_workflow.GetLandmarks()) known[static_cast<int>(kind)] = place;
    tool.Changed = [this](const Anatomical::Landmarks& landmarks, const QString& what) {
        std::vector<ArticulatorLandmark> all;
        for (const auto& [kind, place] : landmarks)
            all.push_back({static_cast<ArticulatorLandmark::Kind>(kind), place});
        // One undo step spans both changes, the landmarks and the articulator that follows them,
        // so that they are taken back together.
        const xUndoStep step(xDocument::GetUndoManager().get(), what);
        if (!Succeeded(m_workflow.SetLandmarks(all, what), what)) return;
        const auto present = m_workflow.GetArticulator();
        // Landmarks may be set before an articulator is chosen; then there is nothing to move.
        if (!present) return;
        auto moved = std::make_shared<xArticulatorLibrary>(*present);
        // FindPlace reads the landmarks from the workflow, so they have to be set before. Both
        // places become the same: what the user had changed by hand is dropped, and Take later
        // finds nothing to carry over.
        moved->place = moved->initialPlace = FindPlace(*present).place;
        Succeeded(m_workflow.SetArticulator(std::move(moved), what), what);
    };
    // As whoever looks at the patient's face calls the sides.
    tool.Begin({{CondyleRight, tr("Condyle Left")},
                {CondyleLeft, tr("Condyle Right")},
                {OrbitalRight, tr("Orbital Left")},
                {OrbitalLeft, tr("Orbital Right")},
                {SNA, tr("SN-A")}},
               std::move(known));
}

void ArticulatorPanel::Begin(Placement& tool) {
    tool.Placed = [this](const teeth::ToothPose& place) {
        auto moved = std::make_shared<xArticulatorLibrary>(*m_workflow.GetArticulator());
        // initialPlace stays, as the difference between the two is what Take carries over to
        // another articulator.
        moved->place = place;
        Succeeded(m_workflow.SetArticulator(std::move(moved), tr("Transform Articulator")), tr("Placement"));
    };
    const ArticulatedJaws jaws = FindArticulatedJaws(m_workflow);
    tool.Begin(m_workflow.GetArticulator(), PartIds(), {jaws.lower.scan, jaws.upper.scan});
}

void ArticulatorPanel::Begin(Excluding& tool) {
    tool.Changed = [this](const Excluding::Areas& areas) {
        // The articulator is fetched when the areas change, not when the tool begins, so that what
        // else was changed in the meantime is kept.
        auto changed = std::make_shared<xArticulatorLibrary>(*m_workflow.GetArticulator());
        changed->excluded = areas;
        m_workflow.KeepArticulator(std::move(changed));
    };
    const ArticulatedJaws jaws = FindArticulatedJaws(m_workflow);
    tool.Begin({jaws.lower.scan, jaws.upper.scan}, m_workflow.GetArticulator()->excluded);
}

void ArticulatorPanel::Begin(Simulation& tool) {
    tool.Changed = [this](std::shared_ptr<const xArticulatorLibrary> articulator) {
        m_workflow.KeepArticulator(std::move(articulator));
        // The articulator that came back decides anew through IsShown which parts are seen.
        ShowParts(true);
    };
    tool.Cut = [this] { CutAlongRun(true); };
    tool.Freeform = [this] { CutAlongRun(false); };
    if (IsJointDiagnosis(m_workflow))
        tool.Sweep = [this](const std::vector<teeth::ToothPose>& places) { return SweepJaws(m_workflow, places); };
    // Goes on from the run kept last, which is empty for a workflow just opened.
    tool.Begin(FindArticulatedJaws(m_workflow), last.run);
}

void ArticulatorPanel::CutAlongRun(bool cut) {
    // Sweep works from the kept run, so that one has to be brought up to date first.
    KeepRun();
    // Open resets the tools, and this runs within the simulation's own callback, so the change of
    // mode is left to dispatch. After a cut the simulation stays open.
    if (Sweep(last.run.places, cut) && !cut) dispatch([this] { Open(Mode::Freeform); });
}

/// The user takes off by hand what reaches beyond the swept surfaces, and sees where that is.
void ArticulatorPanel::BeginFreeform() {
    const ArticulatedJaws jaws = FindArticulatedJaws(m_workflow);
    const xDocument& document = *xDocument::GetInstance();
    xReconstruction& current = m_workflow.GetCurrent();
    std::vector<xMeshLabel*> restorations;
    std::vector<const xMeshLabel*> surfaces;
    for (const int jaw : {xDocument::Mandible, xDocument::Maxilla}) {
        const xMeshLabel* const swept = current.Find({xReconstruction::SweptSurface, 0}, jaw);
        // A jaw without a swept surface is left out together with its restorations; one swept jaw
        // is enough to go on.
        if (!swept) continue;
        surfaces.push_back(swept);
        for (const int id : FindSpared(m_workflow, jaw == xDocument::Maxilla ? jaws.upper : jaws.lower))
            if (xMeshLabel* const one = document.GetMeshLabelById(id)) restorations.push_back(one);
    }
    if (surfaces.empty()) {
        m_form.ShowInfo(tr("Run the simulation first, and press Freeform there."));
        // Freeform is already stored as the mode by then; this call sets mode and buttons to the
        // simulation instead.
        return Open(Mode::Simulation);
    }
    if (SurfaceColors::Get()) SurfaceColors::Get()->Show(restorations, SurfaceColors::By::Contacts, surfaces);
    std::vector<int> all;
    for (const xMeshLabel* const one : restorations) all.push_back(one->GetId());
    Sculpt(all);
}

}  // namespace

// The panel is handed over as a raw pointer, to be owned by its parent as Qt widgets are.
QWidget* MakeArticulatorPanel(xReconstruction& workflow, TMainForm& form, QWidget* parent) {
    return new ArticulatorPanel(workflow, form, parent);
}

void RegisterArticulatorPanel() {
    RegisterArticulatorTools();
    // Offered only where both jaws are found, though FindPlace copes without them.
    WorkflowPanels::OfferAside(
        {"btnArticulator", QObject::tr("Average Articulator"),
         [](const xReconstruction& workflow) { return HasBothJaws(FindArticulatedJaws(workflow)); },
         MakeArticulatorPanel});
    OfferFaceBowPanel();
}
