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
#include "VexelCAD/library/abutments/PostEdits.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/tools/abutments/xEditEmergencyProfilesWidget.h"
#include "VexelCAD/views/xViewWidget.h"
#include "VexelView/cad/abutments/AbutmentReview.h"
#include "VexelView/cad/scanbodies/TImplantRotationWidget.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/cad/workflows/TWorkflowPage.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/Succeeded.h"

using namespace AbutmentWorkflow;

namespace {

RingsPanel* open = nullptr;

}  // namespace

AbutmentPanel::AbutmentPanel(AbutmentReconstruction& workflow, QWidget* parent)
    : QWidget(parent), m_workflow(workflow), m_items(new QVBoxLayout(this)) {
    m_items->setContentsMargins(0, 0, 0, 0);
    constexpr std::size_t WithWord = 3, InRow = 6;  // so many fit beside each other
    std::size_t count = 0;
    for (const AbutmentDesign& design : workflow.Take()) count += design.plans.size();
    QHBoxLayout* row = nullptr;
    for (const AbutmentDesign& design : workflow.Take())
        for (const auto& [tooth, plan] : design.plans) {
            if (m_teeth.size() % InRow == 0) m_items->addLayout(row = new QHBoxLayout);
            const QString name = count > WithWord ? ToothText(tooth) : QObject::tr("Tooth %1").arg(ToothText(tooth));
            QToolButton* const button = m_teeth[tooth] = page::Button(row, "btnTooth", name, true);
            connect(
                button, &QToolButton::clicked, this, [this, tooth = tooth] { Choose(tooth); }, Qt::QueuedConnection);
        }
    if (m_teeth.empty()) return;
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
    LookAtTooth();
}

AbutmentPanel::~AbutmentPanel() {
    m_workflow.UnregisterLambda(this);
    for (QWidget* const controls : m_controls) delete controls;
}

void AbutmentPanel::Read() {
    m_design = m_workflow.TakeJaw(JawOf(m_tooth));
}

abutments::Plan AbutmentPanel::Plan() const {
    const auto plan = m_design.plans.find(m_tooth);
    return plan == m_design.plans.end() ? abutments::Plan() : plan->second;
}

void AbutmentPanel::Choose(int tooth) {
    for (const auto& [number, button] : m_teeth) button->setChecked(number == tooth);
    if (tooth == m_tooth) return;
    m_tooth = tooth;
    m_workflow.SetActiveTooth(tooth);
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
    view->SetViewOrientation(m_tooth < 30 ? TViewOrientation::Bottom : TViewOrientation::Top);
    view->MoveCamera([](xCameraInterface& camera) { camera.Elevation(-25); });
    const ml::vec3f place = Plan().seat.platform;
    LookAt({&place, 1}, AroundTooth);
}

bool AbutmentPanel::Change(const QString& what, const Act<AbutmentDesign>& act) {
    const bool done = Succeeded(m_workflow.Change(what, {act}), what);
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
    if (open == this) open = nullptr;
    RingsWidget* const tool = Tool();
    if (!tool) return;
    tool->Follow = {}, tool->Keep = {}, tool->Chosen = {};
    tool->Place({}, {});
    tool->GetChannel().Released = {};
    if (auto* const planes = dynamic_cast<xShrinkingAbutmentsWidget*>(tool)) {
        FlatTopHandles& handles = planes->GetPlanes();
        handles.Changed = {}, handles.Removed = {}, handles.Chosen = {}, handles.Turned = {};
    }
}

void RingsPanel::OfferEntries(QMenu& menu, const xVisualObject& object) {
    if (!open) return;
    for (const AbutmentDesign& design : open->m_workflow.Take())
        for (const auto& [tooth, plan] : design.plans)
            for (const Role& role : {Roles::Implant, Base, Profile, Outside, Channel, Restoration})
                if (open->m_workflow.Find({role, tooth}) == &object) return open->AddEntries(menu, tooth);
}

void RingsPanel::AddEntries(QMenu& menu, int tooth) {
    const auto add = [this](QMenu& to, const QString& text, const std::function<void()>& act) {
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

namespace {

/// `rings`: those of the profile, and above them those of the post, if they are shaped by hand; of an anatomical
/// abutment only the places by which it is pulled.
abutments::Plan With(abutments::Plan plan, const abutments::Rings& rings, bool atMargin) {
    if (!atMargin && !plan.post.empty() && plan.params.Kind == TAbutmentKind::Anatomical) {
        abutments::MoveRim(plan, rings.front());
        return plan;
    }
    const auto end = rings.begin() + static_cast<std::ptrdiff_t>(plan.profile.controls.size());
    const abutments::Ring before = plan.profile.controls.back();
    plan.profile.controls.assign(rings.begin(), end);
    if (end == rings.end()) return plan;
    const abutments::Rings old = std::exchange(plan.post, abutments::Rings(end, rings.end()));
    const abutments::Ring& margin = plan.profile.controls.back();
    if (atMargin && before.size() == margin.size()) {
        abutments::FollowMargin(before, margin, plan.direction, plan.post);
    } else if (!atMargin) {
        const auto changed = std::ranges::mismatch(old, plan.post).in1 - old.begin();
        abutments::ClearUndercuts(margin, plan.direction,
                                  std::min<std::size_t>(static_cast<std::size_t>(changed), old.size() - 1), plan.post);
    }
    return plan;
}

}  // namespace

void RingsPanel::Follow() {
    xMeshLabel* const surface = Find(m_profile ? Profile : Outside);
    if (!surface) return;
    const bool planes = IsAnatomical() && !m_atMargin;
    xDocument::GetInputMode()->SetTool(m_profile ? xEditEmergencyProfilesWidget::Kind
                                       : planes  ? xShrinkingAbutmentsWidget::Kind
                                                 : xCrownBridgeAbutmentsWidget::Kind,
                                       ToolFor(surface), TToolLayer::Default, true, nullptr, true);
    RingsWidget* const tool = Tool();
    if (!tool) return;
    const abutments::Plan plan = Plan();
    abutments::Rings rings = plan.profile.controls;
    const std::size_t own = rings.size();
    if (!m_profile && !IsAnatomical()) rings.insert(rings.end(), plan.post.begin(), plan.post.end());
    if (planes) rings = {abutments::FindRim(plan)};
    const std::size_t first = m_profile || planes ? 0 : own - m_atMargin;
    const std::size_t count = m_atMargin ? 1 : rings.size() - first;
    if (planes) tool->SetWay(m_alongOnly ? RingHandles::Way::Along : RingHandles::Way::Out);
    tool->SetRings(std::move(rings), m_profile ? plan.seat.axis : plan.direction, first, count);
    tool->Follow = [=, profile = m_profile, atMargin = m_atMargin](const abutments::Rings& moved) {
        const abutments::Plan changed = With(plan, moved, atMargin);
        return profile ? abutments::MakeProfileSurface(changed) : abutments::MakeOutside(changed);
    };
    tool->Keep = [=, this](const abutments::Rings& moved) {
        ChangePlan(tr("Points Modified"), With(plan, moved, m_atMargin));
    };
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
    for (std::size_t i = 0; !m_profile && i < Plan().notches.size(); ++i)
        if (xMeshLabel* const notch = m_workflow.Find({Notch, AbutmentDesign::NotchKey(tooth, i)}))
            choices.push_back({notch, -1 - static_cast<int>(i), {}});
    tool.SetChoices(std::move(choices));
    tool.Chosen = [this](int number) { number > 0 ? Choose(number) : OnChosen(-1 - number); };
}

void RingsPanel::ChangePlan(const QString& what, const abutments::Plan& plan) {
    const int tooth = Tooth();
    if (IsAnatomical())
        Change(what, [=](AbutmentDesign& design, Job& job) -> Status {
            if (!design.plans.count(tooth)) return {};
            design.plans[tooth] = plan;
            return ShapePosts(plan.params, tooth)(design, job);
        });
    else
        Change(what, SetPlan(tooth, plan));
    Follow();
    ShowLimits(true);
}

std::vector<Limit> RingsPanel::Limits() const {
    return FindLimits(Design(), Tooth(), m_profile);
}

void RingsPanel::ShowLimits(bool tell) const {
    for (const auto& [tooth, plan] : Design().plans) {
        xMeshLabel* const surface = m_workflow.Find({m_profile ? Profile : Outside, tooth});
        if (!surface) continue;
        std::vector<Limit> broken;
        for (const Limit& limit : FindLimits(Design(), tooth, m_profile))
            if (!limit.IsKept()) broken.push_back(limit);
        if (broken.empty())
            surface->SetPaletteColor(false);
        else
            surface->SetColor(xColor("red", 1), false);
        if (!tell || tooth != Tooth() || broken.empty()) continue;
        const QString name = tr(broken[0].name);
        const QString value = QString::number(broken[0].value, 'g', 4) + broken[0].unit;
        if (broken.size() > 1)
            xError::ShowError(tr("Multiple abutment parameters are outside constraints!"),
                              ToothText(tooth) + ": " + tr("Abutment parameters error"));
        else
            xError::ShowError(tr("%1 (%2) is outside constraints!").arg(name, value),
                              ToothText(tooth) + ": " + tr("%1 error").arg(name));
    }
    xDocument::GetDocumentState()->SceneRefresh();
}
