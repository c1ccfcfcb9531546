/*
 * Holds what the step panels for abutments share: the choice of a tooth, a snapshot of its jaw's
 * design, and changes as steps of undo. Choosing a tooth reads the snapshot again, turns the view
 * and calls Follow(), which the rings panel overrides to start its tool on the surface of that
 * tooth. What the user drags comes back through ChangePlan(), which changes the workflow, reads
 * the snapshot and follows again. A pointer to the rings panel that is open lets the static menu
 * function reach it.
 */
#include "VexelView/cad/abutments/AbutmentPanel.h"

#include <QMenu>
#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/tools/abutments/xEditEmergencyProfilesWidget.h"
#include "VexelCAD/views/xViewWidget.h"
#include "VexelView/cad/abutments/AbutmentReview.h"
#include "VexelView/cad/abutments/AbutmentRings.h"
#include "VexelView/cad/scanbodies/TImplantRotationWidget.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/cad/workflows/TWorkflowPage.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/Succeeded.h"

using namespace AbutmentWorkflow;

namespace {

// Set by the constructor of RingsPanel and cleared by its destructor; null means that the object
// menu gets no entries from here.
RingsPanel* open = nullptr;

}  // namespace

AbutmentPanel::AbutmentPanel(AbutmentReconstruction& workflow, QWidget* parent)
    : QWidget(parent), m_workflow(workflow), m_items(new QVBoxLayout(this)) {
    m_items->setContentsMargins(0, 0, 0, 0);
    constexpr std::size_t WithWord = 3, InRow = 6;  // so many fit beside each other
    // The abutments are counted first because the words depend on the total: three buttons say
    // "Tooth" and the number, four say just the number.
    std::size_t count = 0;
    for (const AbutmentDesign& design : workflow.Take()) count += design.plans.size();
    QHBoxLayout* row = nullptr;
    for (const AbutmentDesign& design : workflow.Take())
        for (const auto& [tooth, plan] : design.plans) {
            // The tooth isn't in the map yet, so the map's size is the place of this button: a row
            // begins at 0, 6, 12 and so on.
            if (m_teeth.size() % InRow == 0) m_items->addLayout(row = new QHBoxLayout);
            const QString name = count > WithWord ? ToothText(tooth) : QObject::tr("Tooth %1").arg(ToothText(tooth));
            QToolButton* const button = m_teeth[tooth] = page::Button(row, "btnTooth", name, true);
            connect(
                button, &QToolButton::clicked, this, [this, tooth = tooth] { Choose(tooth); }, Qt::QueuedConnection);
        }
    if (m_teeth.empty()) return;
    // A tooth that is active but has no abutment gives way to the lowest number, the first in the
    // map.
    m_tooth = m_teeth.count(workflow.GetActiveTooth()) ? workflow.GetActiveTooth() : m_teeth.begin()->first;
    workflow.SetActiveTooth(m_tooth);
    workflow.RegisterLambda(this, [this](int tooth, int) {
        if (m_teeth.count(tooth)) dispatch([this, tooth] { Choose(tooth); });
    });
    for (const auto& [tooth, button] : m_teeth) {
        button->setVisible(HasSeveral());
        button->setChecked(tooth == m_tooth);
    }
    Read();
    ShowJaw();
    // Follow() is virtual and would not reach the derived class from here, so derived panels call
    // it in their own constructors when they need it.
    LookAtTooth();
}

AbutmentPanel::~AbutmentPanel() {
    m_workflow.UnregisterLambda(this);
    for (QWidget* const controls : m_controls) delete controls;
}

// The design is a copy, so it has to be read after each change; otherwise Plan() hands out the old
// state.
void AbutmentPanel::Read() {
    m_design = m_workflow.TakeJaw(JawOf(m_tooth));
}

abutments::Plan AbutmentPanel::Plan() const {
    const auto plan = m_design.plans.find(m_tooth);
    return plan == m_design.plans.end() ? abutments::Plan() : plan->second;
}

void AbutmentPanel::Choose(int tooth) {
    // This comes before the early return because a press on the button already chosen can uncheck
    // it.
    for (const auto& [number, button] : m_teeth) button->setChecked(number == tooth);
    if (tooth == m_tooth) return;
    m_tooth = tooth;
    m_workflow.SetActiveTooth(tooth);
    // Kept before Read() replaces the design, to tell whether the other jaw has to be shown.
    const int jaw = m_design.jaw;
    Read();
    if (m_design.jaw != jaw) ShowJaw();
    LookAtTooth();
    Follow();
}

/// The other one would cover what is worked on.
void AbutmentPanel::ShowJaw() const {
    if (m_workflow.Take().size() > 1) ShowOneJaw(m_workflow, m_design.jaw);
}

/// From where its crown will come off, a little from the side.
void AbutmentPanel::LookAtTooth() const {
    auto* const view = dynamic_cast<xViewWidget*>(xDocument::GetViewLayout()->GetView(TViewMode::View3D));
    if (!view || !TurnsTo(m_tooth)) return;
    // Numbers below 30 are upper teeth, as in FDI numbering: 14 is seen from below, 36 from above.
    view->SetViewOrientation(m_tooth < 30 ? TViewOrientation::Bottom : TViewOrientation::Top);
    view->MoveCamera([](xCameraInterface& camera) { camera.Elevation(-25); });
    const ml::vec3f place = Plan().seat.platform;
    LookAt({&place, 1}, AroundTooth);
}

bool AbutmentPanel::Change(const QString& what, const Act<AbutmentDesign>& act) {
    const bool done = Succeeded(m_workflow.Change(what, {act}), what);
    // Read even after a failure, so the snapshot matches the workflow either way. Callers still
    // have to call Follow().
    Read();
    return done;
}

void AbutmentPanel::Bind(params::Button& button, std::function<void()> action) {
    button.InvokeCallback = [this, action = std::move(action)] { dispatch(action); };
}

QWidget* AbutmentPanel::AddControls(QObject& params) {
    QWidget* const controls = m_controls.emplace_back(new TActiveToolWidget(&params, this));
    m_items->addWidget(controls);
    return controls;
}

RingsPanel::RingsPanel(AbutmentReconstruction& workflow, bool profile, QWidget* parent)
    : AbutmentPanel(workflow, parent), m_profile(profile) {
    open = this;
}

RingsPanel::~RingsPanel() {
    // A new panel may have been made before this one goes, and its entry must stay.
    if (open == this) open = nullptr;
    AbutmentRings::LetGo(Tool());
}

// Finds the tooth by comparing the object with what the workflow holds for these roles and each
// tooth; the first match adds the entries and ends the search.
void RingsPanel::OfferEntries(QMenu& menu, const xVisualObject& object) {
    if (!open) return;
    for (const AbutmentDesign& design : open->m_workflow.Take())
        for (const auto& [tooth, plan] : design.plans)
            for (const Role& role : {Roles::Implant, Base, Profile, Outside, Channel, Restoration})
                if (open->m_workflow.Find({role, tooth}) == &object) return open->AddEntries(menu, tooth);
}

void RingsPanel::AddEntries(QMenu& menu, int tooth) {
    const auto add = [this](QMenu& to, const QString& text, const std::function<void()>& act) {
        // Queued, so that the act runs after the menu has handled the click. With the panel as
        // context, it is dropped when the panel is deleted first.
        connect(to.addAction(text), &QAction::triggered, this, act, Qt::QueuedConnection);
    };
    if (::ScanBodies::IsImplantReplaceEnabled(m_workflow.TakeJaw(JawOf(tooth)).implants.Registered(tooth)))
        add(menu, tr("Replace Implant Connection"), [=, this] { GoToScanBody(tooth, true); });
    QMenu& modify = *menu.addMenu(tr("Modify"));
    add(modify, tr("Marker Registration"), [=, this] { GoToScanBody(tooth, false); });
    for (const bool only : {true, false}) {
        if (!only && !HasSeveral()) continue;
        // An undo there makes this panel anew.
        add(modify, only ? tr("Implant Rotation") : tr("Implant Rotations"), [=, this] {
            // The window is the parent instead of this panel, and nothing here is used after
            // exec(), as the panel may be gone by then.
            TImplantRotationWidget(m_workflow, tooth, only, window(), {Workflow<AbutmentDesign>::Any(TurnBases)})
                .exec();
        });
    }
    if (!m_profile)
        add(modify, tr("Emergence Profile"), [=, this] {
            Choose(tooth);
            EditProfile();
        });
}

void RingsPanel::GoToScanBody(int tooth, bool replace) const {
    for (QWidget* up = parentWidget(); up; up = up->parentWidget())
        if (auto* const page = dynamic_cast<TWorkflowPage*>(up))
            return ::GoToScanBody(m_workflow, *page, tooth, replace);
}

RingsWidget* RingsPanel::Tool() const {
    return FindStepTool<RingsWidget>();
}

void RingsPanel::Follow() {
    xMeshLabel* const surface = Find(m_profile ? Profile : Outside);
    if (!surface) return;
    const abutments::Plan plan = Plan();
    const AbutmentRings::Part part = m_profile    ? AbutmentRings::Part::Profile
                                     : m_atMargin ? AbutmentRings::Part::Margin
                                                  : AbutmentRings::Part::Post;
    RingsWidget* const tool = AbutmentRings::Start(surface, plan, part);
    if (!tool) return;
    if (IsAnatomical() && !m_atMargin) tool->SetWay(m_alongOnly ? RingHandles::Way::Along : RingHandles::Way::Out);
    AbutmentRings::Show(*tool, plan, part,
                        {m_profile ? abutments::MakeProfileSurface : abutments::MakeOutside,
                         [this](const abutments::Plan& moved) { ChangePlan(tr("Points Modified"), moved); }});
    if (!m_profile) {
        const auto inner = abutments::FindScrewMargins(plan), outer = abutments::FindTubeMargins(plan);
        tool->SetCurves({inner.first, inner.second}, {outer.first, outer.second});
    }
    ShowNames(*tool);
    ShowLimits(false);
}

/// Beside each abutment, and a press on it works on that one.
void RingsPanel::ShowNames(RingsWidget& tool) {
    constexpr float Beside = 2;  // mm above the margin
    std::vector<RingsWidget::Choice> choices;
    for (const AbutmentDesign& design : m_workflow.Take())
        for (const auto& [tooth, plan] : design.plans) {
            xMeshLabel* const surface = m_workflow.Find({m_profile ? Profile : Outside, tooth});
            if (!surface) continue;
            const ml::vec3f place = abutments::Middle(plan.profile.controls.back()) + plan.direction * Beside;
            const xColor color = tooth == Tooth() ? xColor(1, 0.75f, 0.2f) : xColor(1, 1, 1);
            choices.push_back({surface, tooth, {HasSeveral() ? ToothText(tooth) : "", ml::vec3d(place), color}});
        }
    const int tooth = Tooth();
    // Notches are numbered downwards from -1 to keep clear of the teeth: notch 2 becomes -3, and
    // the callback below turns -3 back into 2.
    for (std::size_t i = 0; !m_profile && i < Plan().notches.size(); ++i)
        if (xMeshLabel* const notch = m_workflow.Find({Notch, AbutmentDesign::NotchKey(tooth, i)}))
            choices.push_back({notch, -1 - static_cast<int>(i), {}});
    tool.SetChoices(std::move(choices));
    tool.Chosen = [this](int number) { number > 0 ? Choose(number) : OnChosen(-1 - number); };
}

void RingsPanel::ChangePlan(const QString& what, const abutments::Plan& plan) {
    const int tooth = Tooth();
    // For an anatomical abutment the plan is stored and the post shaped anew from its parameters
    // within the same step of undo. A tooth that has left the design meanwhile is passed over.
    if (IsAnatomical())
        Change(what, [=](AbutmentDesign& design, Job& job) -> Status {
            if (!design.plans.count(tooth)) return {};
            design.plans[tooth] = plan;
            return ShapePosts(plan.params, tooth)(design, job);
        });
    else
        Change(what, SetPlan(tooth, plan));
    // Follow() colours without a word; the limits are shown again with tell set because the user
    // has just changed something.
    Follow();
    ShowLimits(true);
}

std::vector<Limit> RingsPanel::Limits() const {
    return FindLimits(Design(), Tooth(), m_profile);
}

// Colours each abutment of the jaw that has a surface, but speaks of the chosen one alone.
void RingsPanel::ShowLimits(bool tell) const {
    for (const auto& [tooth, plan] : Design().plans) {
        xMeshLabel* const surface = m_workflow.Find({m_profile ? Profile : Outside, tooth});
        if (!surface) continue;
        const std::vector<Limit> limits = FindLimits(Design(), tooth, m_profile);
        AbutmentRings::ColorByLimits(*surface, limits);
        if (tell && tooth == Tooth()) AbutmentRings::TellLimits(tooth, limits);
    }
    xDocument::GetDocumentState()->SceneRefresh();
}
