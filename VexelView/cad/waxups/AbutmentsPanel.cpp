/*
 * Three panels for the abutments under a bridge's crowns: one shapes the posts, one cuts notches,
 * and the last checks and exports the bodies. They keep no plan of their own but read it from the
 * workflow for the current tooth. In the first two, an edit goes to the workflow through `Change`,
 * and `Follow` then brings parameters and handles in line with the result. Export collects parts
 * per tooth, leaving out abutments that are missing or outside their limits, and is also used for
 * abutments that lie under another reconstruction.
 */
#include "VexelView/cad/waxups/AbutmentsPanel.h"

#include <QFileInfo>
#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/abutments/AbutmentInfo.h"
#include "VexelCAD/reconstructions/bars/BarDesign.h"
#include "VexelCAD/reconstructions/steps/AbutmentMaterial.h"
#include "VexelCAD/reconstructions/steps/StepTeeth.h"
#include "VexelCAD/reconstructions/waxups/WaxupLimits.h"
#include "VexelCAD/tools/abutments/xEditEmergencyProfilesWidget.h"
#include "VexelView/cad/abutments/AbutmentRings.h"
#include "VexelView/cad/abutments/ExportAbutments.h"
#include "VexelView/cad/crowns/CrownReview.h"
#include "VexelView/cad/review/MayExport.h"
#include "VexelView/cad/waxups/Handles.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/cad/workflows/TWorkflowPage.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/files/WriteFile.h"

WaxupAbutmentsPanel::WaxupAbutmentsPanel(CrownReconstruction& workflow, TMainForm& form, QWidget* parent)
    : CrownPanel(workflow, parent),
      m_flatTops(m_params,
                 {[this] { return Plan(); },
                  [this] { return WaxupAbutments::StartFlatTop(*WaxupBridge::DesignOf(m_workflow, Tooth()), Tooth()); },
                  [this](const QString& what, const abutments::Plan& plan) { Reshape(what, plan); }}) {
    // The action is moved into the button's callback, which outlives this constructor. Actions may
    // therefore capture the panel and copies, but no locals by reference.
    const auto bind = [this](params::Button& button, std::function<void()> act) {
        button.InvokeCallback = [this, act = std::move(act)] { dispatch(act); };
    };
    bind(m_params.ApplyToSelected, [this] { Apply(Tooth()); });
    bind(m_params.ApplyToAll, [this] { Apply({}); });
    const auto constrain = [this](bool alongOnly) {
        m_alongOnly = alongOnly;
        Follow();
    };
    // The copy is needed, as `constrain` itself is a local.
    bind(m_params.Vertical, [=] { constrain(true); });
    bind(m_params.Horizontal, [=] { constrain(false); });
    m_params.Shape.ChangedCallback = [this](int selected, int) {
        m_params.SetShapeRotationVisible(selected == static_cast<int>(TAbutmentShape::Angular));
    };
    m_params.ExtendTube.ChangedCallback = [this](bool on, bool) {
        dispatch([this, on] { Change(tr("Extend Tube"), {WaxupAbutments::OpenCrown(Tooth(), on)}); });
    };
    // The list holds materials, and which ones it offers depends on the implant. The index is
    // therefore turned into the material at once, before the change is dispatched.
    m_params.Material.ChangedCallback = [this](int selected, int) {
        const int material = m_params.Material.Items[selected];
        dispatch([this, material] { Change(tr("Material"), {SetAbutmentMaterial(Tooth(), material)}); });
    };
    // The button is visible only if the workflow has this step and has passed it, and its callback
    // relies on that when it uses `profiles`.
    const auto profiles = FindStep(workflow, "GumProfiles");
    m_params.SetModifyEmergenceProfilesVisible(profiles && workflow.HasPassed(*profiles));
    bind(m_params.ModifyEmergenceProfiles, [&form, profiles] {
        if (TWorkflowPage* const page = TWorkflowPage::FindOpen(form)) page->GoBackTo(*profiles, {}, {});
    });
    // Teeth are counted over all designs, since "apply to all" makes a difference only with more
    // than one.
    std::size_t count = 0;
    for (const CrownDesign& design : workflow.Take()) count += Teeth(design).size();
    m_params.NameButtons(Plan().params.Kind == TAbutmentKind::Anatomical, count > 1);
    m_params.SetHelp5Visible(false);  // the chart is there for that
    Follow();
    AddControls(m_params);
    m_items->addStretch();
    ShowTeeth();
}

// The rings call back into this panel when points are moved, so they are released before it is
// gone.
WaxupAbutmentsPanel::~WaxupAbutmentsPanel() {
    AbutmentRings::LetGo(FindStepTool<RingsWidget>());
}

// Without a channel for the tooth this is an empty plan, which `Follow` recognises by its empty
// post.
abutments::Plan WaxupAbutmentsPanel::Plan() const {
    return WaxupBridge::FindChannel(m_workflow, Tooth()).value_or(abutments::Plan());
}

// Without a tooth the shape goes to all of them, but its kind is still that of the current one.
// `Follow` shows the limits silently, so they are shown once more to tell the user about them.
void WaxupAbutmentsPanel::Apply(std::optional<int> tooth) {
    Change(tr("Abutments"), {WaxupAbutments::Shape(m_params.GetShape(Plan().params.Kind), tooth)});
    Follow();
    ShowLimits(true);
}

// Moved points and flat tops both end here, with a complete new plan for the current tooth.
void WaxupAbutmentsPanel::Reshape(const QString& what, const abutments::Plan& plan) {
    Change(what, {WaxupAbutments::Reshape(Tooth(), plan)});
    Follow();
    ShowLimits(true);
}

void WaxupAbutmentsPanel::Follow() {
    const abutments::Plan plan = Plan();
    // Nothing is touched for a tooth without a post. Past this line its design is taken for
    // granted.
    if (plan.post.empty()) return;
    const auto design = WaxupBridge::DesignOf(m_workflow, Tooth());
    // The flag says whether the crown is open: for a tooth among the closed ones the count is 1
    // and false is passed.
    m_params.ShowUnderCrown(plan, !design->closedCrowns.count(Tooth()));
    const xMarkerRegistration* const found = design->implants.Registered(Tooth());
    m_params.ShowMaterials(m_materials, found ? found->implant.get() : nullptr);
    // Both buttons show one flag, so exactly one of them is on.
    m_params.SetVerticalState(m_alongOnly);
    m_params.SetHorizontalState(!m_alongOnly);
    ShowHandles(plan);
    ShowLimits(false);
}

// Starts or updates the rings on the post. A drag returns as a moved plan to `Reshape`, which
// comes back here through `Follow`, so the handles end up where the plan puts them.
void WaxupAbutmentsPanel::ShowHandles(const abutments::Plan& plan) {
    constexpr auto Part = AbutmentRings::Part::Post;
    RingsWidget* const tool = AbutmentRings::Start(Find(WaxupAbutments::Abutment), plan, Part);
    if (!tool) return;
    // Only anatomical posts have a choice between moving points along the post or outwards.
    if (plan.params.Kind == TAbutmentKind::Anatomical)
        tool->SetWay(m_alongOnly ? RingHandles::Way::Along : RingHandles::Way::Out);
    AbutmentRings::Show(*tool, plan, Part, {abutments::MakePostSurface, [this](const abutments::Plan& moved) {
                                                Reshape(tr("Points Modified"), moved);
                                            }});
    // With another kind of tool the cast gives null, and `m_flatTops` is told so as well.
    m_flatTops.Show(dynamic_cast<xShrinkingAbutmentsWidget*>(tool));
}

// Colours the abutments of the whole design, but gives figures and messages for the current tooth
// alone. `tell` is set after a change by the user and not when the panel merely catches up.
void WaxupAbutmentsPanel::ShowLimits(bool tell) {
    const auto design = WaxupBridge::DesignOf(m_workflow, Tooth());
    for (const int tooth : design->Crowned()) {
        xMeshLabel* const body = m_workflow.Find({WaxupAbutments::Abutment, tooth});
        const auto limits = WaxupLimits::OfAbutment(*design, tooth);
        // A deleted body can't be coloured, yet its limits are still shown.
        if (body) AbutmentRings::ColorByLimits(*body, limits);
        if (tooth != Tooth()) continue;
        m_params.ShowLimits(limits);
        if (tell) AbutmentRings::TellLimits(tooth, limits);
    }
    xDocument::GetDocumentState()->SceneRefresh();
}

WaxupNotchesPanel::WaxupNotchesPanel(CrownReconstruction& workflow, QWidget* parent) : CrownPanel(workflow, parent) {
    // `act` makes the change when it is dispatched, not when the button is bound, so tooth,
    // parameters and view direction are the current ones. The button's label also names the
    // change.
    const auto bind = [this](params::Button& button, const std::function<Act<CrownDesign>()>& act) {
        button.InvokeCallback = [this, &button, act] {
            dispatch([this, &button, act] {
                Change(button.Label, {act()});
                Follow();
            });
        };
    };
    // Turns a function on design, plans and tooth into such an act. The tooth is fixed when the
    // act is made, so the act doesn't need the panel any more.
    const auto remove = [this](auto change) {
        return [this, change] {
            return WaxupAbutments::ChangeNotches(
                [change, tooth = Tooth()](::Design& design, AbutmentPlans& plans) { change(design, plans, tooth); });
        };
    };
    bind(m_params.AddNotch, [this] { return WaxupAbutments::AddNotch(Tooth(), m_params.Get(), TowardsViewer()); });
    bind(m_params.RemoveLastNotch, remove(AbutmentNotches::RemoveLast));
    bind(m_params.RemoveAllNotches, remove(AbutmentNotches::RemoveAll));
    m_params.OnChanged([this] { dispatch([this] { Reshape(); }); });
    m_params.Notch.Expanded = true;
    AddControls(m_params);
    m_items->addStretch();
    ShowTeeth();
    Follow();
}

// Empty both without a plan for the tooth and with a plan without notches; callers treat these
// alike.
std::vector<TAbutmentNotchParams> WaxupNotchesPanel::Notches() const {
    const auto plan = WaxupBridge::FindChannel(m_workflow, Tooth());
    return plan ? plan->notches : std::vector<TAbutmentNotchParams>();
}

void WaxupNotchesPanel::Reshape() {
    const auto notches = Notches();
    // The comparison also ends the circle in which `Follow` shows a notch and thereby reports
    // changed parameters. The check for none keeps the index below from wrapping around.
    if (notches.empty() || notches.back() == m_params.Get()) return;
    // The parameters edit the last notch: of three, the one with index 2. All values are copied,
    // so the change stays the same whatever the panel shows later.
    const auto change = [tooth = Tooth(), last = notches.size() - 1, notch = m_params.Get()](::Design& design,
                                                                                             AbutmentPlans& plans) {
        AbutmentNotches::Change(design, plans, tooth, last, notch);
    };
    Change(tr("Notch"), {WaxupAbutments::ChangeNotches(change)});
    Follow();
}

// Shows the last notch, the one that `Reshape` edits, and puts the handles on its body. Without
// notches the parameters stay for the next one to be added, and there is nothing to move.
void WaxupNotchesPanel::Follow() {
    const auto notches = Notches();
    if (!notches.empty()) m_params.Show(notches.back());
    MoveByHandles(notches.empty() ? nullptr
                                  : m_workflow.Find({AbutmentNotches::Notch,
                                                     AbutmentDesign::NotchKey(Tooth(), notches.size() - 1)}));
}

WaxupAbutmentFinishPanel::WaxupAbutmentFinishPanel(CrownReconstruction& workflow, TMainForm& form, QWidget* parent)
    : ShapePanel(workflow, WaxupAbutments::Abutment, parent) {
    AddFindings([this] { return TakeBodies(); }, {}, form);
    // Without a format only the meshes are written. The queued connection lets the click end
    // before the export begins.
    const auto button = [&](const char* name, const QString& text, std::optional<ConstructionFormat> metadata = {}) {
        connect(
            page::Button(m_items, name, text), &QToolButton::clicked, this,
            [this, &form, metadata] { Export(form, metadata); }, Qt::QueuedConnection);
    };
    button("btnExportAbutments", tr("Export STL"));
    button("btnExportMetadata", tr("Export Production Metadata"), ConstructionFormat::ProductionMetadata);
    button("btnExportHyperDENT", tr("Export HyperDENT"), ConstructionFormat::HyperDENT);
    ProtectFit();
    AddTools();
}

// Marks which points of each abutment belong to its top, so that the tools know where the crown
// fits. The mask has one entry per point in the order of the design's mesh, which the shown body
// must share.
void WaxupAbutmentFinishPanel::ProtectFit() const {
    constexpr float Same = 0.01f;
    for (const CrownDesign& design : m_workflow.Take())
        for (const int tooth : design.Crowned()) {
            xMeshLabel* const body = m_workflow.Find({WaxupAbutments::Abutment, tooth});
            xPolyData* const top = design.Mesh(WaxupAbutments::Top, tooth);
            if (!body || !top) continue;
            auto& mask = body->GetProtectionMask();
            mask.clear();
            // The search takes a squared distance. A point 0.005 from the top is found and gets
            // false; one at 0.02 is not and gets true.
            for (const ml::vec3f& p : design.Mesh(WaxupAbutments::Abutment, tooth)->Points())
                mask.push_back(!top->polygon_tree()->closest(p, Same * Same));
        }
}

// The bodies are taken anew at each call, so findings and export see the latest shapes. Teeth
// without an abutment are skipped.
std::vector<FinishedBody> WaxupAbutmentFinishPanel::TakeBodies() const {
    std::vector<FinishedBody> bodies;
    for (const CrownDesign& design : m_workflow.Take()) {
        const MeshPtr other = design.Shared(CrownWorkflow::Antagonist);
        for (const int tooth : design.Crowned())
            if (xPolyData* const mesh = design.Mesh(WaxupAbutments::Abutment, tooth))
                bodies.push_back(TakeBody(tooth, design.DirectionOf(tooth), *mesh, other));
    }
    return bodies;
}

// Needs both a registered implant and a channel for the tooth; without either one the text is
// empty.
static QString VerificationOf(const CrownReconstruction& workflow, int tooth) {
    const auto design = WaxupBridge::DesignOf(workflow, tooth);
    const xMarkerRegistration* const implant = design->implants.Registered(tooth);
    const auto plan = design->channels.find(tooth);
    return implant && plan != design->channels.end()
               ? AbutmentInfo::MakeVerification(tooth, *implant, plan->second,
                                                design->Mesh(WaxupAbutments::Abutment, tooth))
               : QString();
}

/// `missing`, `outside`: teeth whose abutment can't be written, since it was deleted or is larger than its maker
/// allows.
static std::vector<ExportPart> FindParts(const CrownReconstruction& workflow,
                                         std::optional<ConstructionFormat> metadata, QStringList& missing,
                                         QStringList& outside) {
    std::vector<ExportPart> parts;
    for (const CrownDesign& design : workflow.Take())
        for (const int tooth : design.Crowned()) {
            const MeshPtr mesh = design.Shared(WaxupAbutments::Abutment, tooth);
            if (!mesh) {
                // A tooth is reported as missing only if it belongs to this step. Others have no
                // abutment by design and are passed over silently.
                if (StepTeeth::Has(workflow, tooth)) missing << ToothText(tooth);
                continue;
            }
            // Brushes may have done that.
            if (!std::ranges::all_of(WaxupLimits::OfAbutment(*WaxupBridge::DesignOf(workflow, tooth), tooth),
                                     &AbutmentWorkflow::Limit::IsKept)) {
                // One broken limit keeps both the mesh and its metadata from being written.
                outside << ToothText(tooth);
                continue;
            }
            const QString name = ToothText(tooth) + "_abutment";
            parts.push_back(ExportPart::Stl(name, mesh));
            // Writing happens after this loop, so the design is copied into the function and the
            // verification is made beforehand.
            if (metadata)
                parts.push_back(
                    {'_' + name + ".xml", [design, tooth, format = *metadata,
                                           verification = VerificationOf(workflow, tooth)](const QString& path) {
                         // The metadata names the mesh beside it by its own file name:
                         // "case_36_abutment.xml" refers to "case_36_abutment.stl". Just the last
                         // suffix is replaced, so dots in the name survive.
                         const QString file = QFileInfo(path).completeBaseName() + ".stl";
                         return WriteFile(path, MakeTelescopeInfo(design, tooth, file, format, verification));
                     }});
        }
    return parts;
}

std::vector<ExportPart> FindAbutmentsUnder(const CrownReconstruction& crowns,
                                           std::optional<ConstructionFormat> metadata, QStringList& outside) {
    if (crowns.GetTable().GetRoles().count(BarRoles::Bar)) return {};  // they are parts of the bar
    for (const auto& known : xDocument::GetInstance()->GetReconstructions()) {
        const auto* const host = dynamic_cast<const CrownReconstruction*>(known.get());
        // Looks for another reconstruction whose current one is `crowns`; `crowns` itself doesn't
        // count. The first that has abutments is used.
        if (!host || host == &crowns || &host->GetCurrent() != &crowns) continue;
        if (!host->GetTable().GetRoles().count(WaxupAbutments::Abutment)) continue;
        // Teeth without an abutment are no loss here, so this list is dropped while `outside` goes
        // to the caller.
        QStringList others;  // stand on teeth
        return FindParts(*host, metadata, others, outside);
    }
    return {};
}

void WaxupAbutmentFinishPanel::Export(TMainForm& form, std::optional<ConstructionFormat> metadata) const {
    QStringList missing, outside;
    const std::vector<ExportPart> parts = FindParts(m_workflow, metadata, missing, outside);
    // The user is asked only if there is something to write, and a refusal ends the export. With
    // no parts it still goes on, so that the teeth left out are passed along.
    if (!parts.empty() && !MayExport(TakeBodies(), {}, &form)) return;
    ExportParts(m_workflow, parts, form, AbutmentsLeftOut(missing, outside));
}
