/*
 * Builds the panels for three steps of an abutment workflow: the emergence profiles, the posts
 * with their notches and screw channel, and the finished result. The controls put their values
 * into a change to the workflow, and Follow() then brings tool, colours and controls back in line
 * with the plan. Callbacks compare values with the plan where showing it could otherwise become a
 * new step of undo. The last panel hands the sculpting tools the crown or abutment of the chosen
 * tooth and masks the points they must leave alone.
 */
#include "VexelView/cad/abutments/AbutmentPanels.h"

#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/library/abutments/Notch.h"
#include "VexelCAD/library/ml/rtree.h"
#include "VexelCAD/reconstructions/abutments/AbutmentCrowns.h"
#include "VexelCAD/reconstructions/steps/AbutmentMaterial.h"
#include "VexelCAD/tools/abutments/xEditEmergencyProfilesWidget.h"
#include "VexelCAD/tools/base/xWidget.h"
#include "VexelCAD/tools/sculpt/TFreeformToolsPalette.h"
#include "VexelCAD/views/colors/SurfaceColors.h"
#include "VexelCAD/views/menu/ObjectMenu.h"
#include "VexelView/cad/abutments/AbutmentReview.h"
#include "VexelView/cad/abutments/ExportAbutments.h"
#include "VexelView/cad/abutments/GumLines.h"
#include "VexelView/cad/review/AddAnalysis.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/OrderButton.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/pages/PageForm.h"

using namespace AbutmentWorkflow;

EmergencePanel::EmergencePanel(AbutmentReconstruction& workflow, QWidget* parent) : RingsPanel(workflow, true, parent) {
    for (auto* const shape : {&m_params.TopShape, &m_params.BottomShape})
        shape->ChangedCallback = [this](float, float) { dispatch([this] { SetShape(); }); };
    Bind(m_params.ApplyToAll, [this] {
        const TEmergencyProfileParams shape{m_params.TopShape.Value, m_params.BottomShape.Value};
        Change(tr("Apply To All"), [=](AbutmentDesign& design, Job& job) -> Status {
            // The loop runs over a copy of the plans because SetPlan() works on the design itself
            // meanwhile. The first failure ends it and is what Change() reports.
            for (auto& [tooth, plan] : std::map(design.plans)) {
                plan.profile.shape = shape;
                if (Status set = SetPlan(tooth, plan)(design, job); !set) return set;
            }
            return {};
        });
        Follow();
    });
    m_params.SetApplyToAllVisible(HasSeveral());
    m_trace = page::Button(m_items, "btnDetectEmergenceProfile", tr("Detect Emergence Profile"), true);
    connect(m_trace, &QToolButton::clicked, this, &EmergencePanel::SetTracing, Qt::QueuedConnection);
    m_shape = AddControls(m_params);
    m_lines = new GumLines(
        tr("Click points around the scan body where the abutment is to leave the gum. The profile follows as soon "
           "as they enclose the implant."));
    m_lines->ToothChosen = [this](int tooth) { Choose(tooth); };
    m_lines->Drawn = [this](const xMarginLine& line, const QString& step) {
        const auto plan = Design().plans.find(line.tooth);
        // A line counts once it is defined, its tooth still has a plan and TakeMargin() accepts it
        // for the seat. Until then nothing is changed and no step of undo is made.
        if (line.IsDefined() && plan != Design().plans.end() && abutments::TakeMargin(line.points, plan->second.seat))
            Change(step, TraceMargin(line.tooth, line.points));
    };
    m_lines->Skipped = [this](int tooth, const QString& step) {
        Change(step, SkipMargin(tooth));
        Follow();
    };
    m_items->addWidget(m_lines);
    m_lines->hide();
    m_items->addStretch();
    Follow();
}

void EmergencePanel::SetTracing(bool on) {
    m_shape->setVisible(!on);
    m_lines->setVisible(on);
    Follow();
    // No limits are told while points are drawn, so the user hears of them when drawing ends.
    if (!on) ShowLimits(true);
}

void EmergencePanel::Trace() {
    const int jaw = Design().jaw;
    std::vector<int> teeth;
    std::vector<xMeshLabel*> covering{m_workflow.Find({Gingiva, 0}, jaw)};
    for (const auto& [tooth, plan] : Design().plans) {
        teeth.push_back(tooth);
        // Find() can give null where a tooth has no profile yet, and the null is passed on to
        // Draw() with the others.
        covering.push_back(m_workflow.Find({Profile, tooth}));
    }
    m_lines->Draw(m_workflow.Find({Roles::Model, 0}, jaw), teeth, Tooth(), covering);
}

void EmergencePanel::SetShape() {
    abutments::Plan plan = Plan();
    const TEmergencyProfileParams shape{m_params.TopShape.Value, m_params.BottomShape.Value};
    // Without this test a callback that brings the values already in the plan would add an empty
    // step of undo.
    if (plan.profile.shape == shape) return;
    plan.profile.shape = shape;
    ChangePlan(tr("Shape"), plan);
}

EmergencePanel::~EmergencePanel() {
    if (SurfaceColors* const colors = SurfaceColors::Get()) colors->Hide();
}

void EmergencePanel::Follow() {
    SurfaceColors* const colors = SurfaceColors::Get();
    if (colors) colors->Hide();
    if (m_trace->isChecked()) return Trace();
    m_lines->End();
    RingsPanel::Follow();
    // How it presses on the gum, while it is what the implant allows.
    xMeshLabel *const profile = Find(Profile), *const gum = m_workflow.Find({Gingiva, 0}, Design().jaw);
    // The base class has just coloured the profile by its limits, so the contacts are shown there
    // only when all of them are kept. An empty list of limits passes too.
    if (colors && profile && gum && std::ranges::all_of(Limits(), &Limit::IsKept))
        colors->Show(*profile, SurfaceColors::By::Contacts, gum);
    const TEmergencyProfileParams shape = Plan().profile.shape;
    // False keeps the callback quiet; the plan's own values would otherwise come back as a change.
    m_params.SetTopShapeEmit(shape.TopShape, false);
    m_params.SetBottomShapeEmit(shape.BottomShape, false);
    m_params.ShowLimits(Limits());
}

xAbutmentNotchParams::xAbutmentNotchParams() {
    for (params::Element* const element : std::initializer_list<params::Element*>{
             &Help1, &Subtract, &Height, &Width, &Thickness, &Roundness, &CutRoundness, &ApplyToAll, &AddNotch,
             &AlignedToInsertionAxis, &RemoveLastNotch, &RemoveSelectedNotch, &RemoveAllNotches})
        element->Group = Notch.ChildrenGroup;
    // Hidden to begin with. ShowWhatCounts() shows three of them, the alignment just while a notch
    // is being placed, and the help waits for AbutmentsPanel.
    for (params::Element* const element :
         std::initializer_list<params::Element*>{&Help1, &ApplyToAll, &AlignedToInsertionAxis, &RemoveSelectedNotch})
        element->Visible = false;
    AddNotch.IconPath = "ik_add";
    RemoveLastNotch.IconPath = "ik_removeLast";
    RemoveSelectedNotch.IconPath = "ik_removeSelected";
    RemoveAllNotches.IconPath = "ik_removeAll";
}

// With placing false, any true and chosen false, the last notch or all can be removed, but the
// sizes are locked. With placing true both groups are locked, since SetPlacing() takes the sizes
// once at the start.
void xAbutmentNotchParams::ShowWhatCounts(bool placing, bool any, bool chosen) {
    using Params = xAbutmentNotchParams;
    SetAddNotchState(placing);
    SetAlignedToInsertionAxisVisible(placing);
    for (const auto show : {&Params::SetApplyToAllVisible, &Params::SetRemoveSelectedNotchVisible}) (this->*show)(true);
    for (const auto enable : {&Params::SetHeightEnable, &Params::SetWidthEnable, &Params::SetThicknessEnable,
                              &Params::SetRoundnessEnable, &Params::SetCutRoundnessEnable, &Params::SetSubtractEnable,
                              &Params::SetApplyToAllEnable, &Params::SetRemoveSelectedNotchEnable})
        (this->*enable)(chosen && !placing);
    for (const auto enable : {&Params::SetRemoveLastNotchEnable, &Params::SetRemoveAllNotchesEnable})
        (this->*enable)(any && !placing);
}

void xAbutmentNotchParams::Show(const TAbutmentNotchParams& notch) {
    SetSubtractEmit(notch.Subtract, false);
    SetHeightEmit(notch.Height, false);
    SetWidthEmit(notch.Width, false);
    SetThicknessEmit(notch.Thickness, false);
    SetRoundnessEmit(notch.Roundness, false);
    SetCutRoundnessEmit(notch.CutRoundness, false);
}

TAbutmentNotchParams xAbutmentNotchParams::Get() const {
    // The five numbers go by position, so their order has to match the fields of
    // TAbutmentNotchParams; the order of the controls is a different one.
    return {Thickness.Value, Width.Value, Height.Value, Roundness.Value, CutRoundness.Value, Subtract.Value};
}

void xAbutmentNotchParams::OnChanged(const std::function<void()>& call) {
    const auto changed = [call](auto, auto) { call(); };
    for (auto* const number : {&Height, &Width, &Thickness, &Roundness, &CutRoundness})
        number->ChangedCallback = changed;
    Subtract.ChangedCallback = changed;
}

AbutmentsPanel::AbutmentsPanel(AbutmentReconstruction& workflow, QWidget* parent)
    : RingsPanel(workflow, false, parent),
      m_flatTops(m_params, {[this] { return Plan(); },
                            [this] { return StartFlatTop(Plan(), Design().Mesh(Restoration, Tooth())); },
                            [this](const QString& what, const abutments::Plan& plan) { ChangePlan(what, plan); }}) {
    BindNotches();
    Bind(m_params.ApplyToSelected, [this] { Apply(Tooth()); });
    Bind(m_params.ApplyToAll, [this] { Apply(std::nullopt); });
    Bind(m_params.SetInsertDirectionFromView, [this] { SetDirectionFromView(); });
    Bind(m_params.ModifyEmergenceProfiles, [this] { EditProfile(); });
    m_params.Vertical.State = m_alongOnly;
    // The two buttons exclude each other, so pressing one sets the state of both. Follow() then
    // gives the tool the new way if the abutment is anatomical.
    const auto constrain = [this](bool alongOnly) {
        m_alongOnly = alongOnly;
        m_params.SetVerticalState(alongOnly);
        m_params.SetHorizontalState(!alongOnly);
        Follow();
    };
    Bind(m_params.Vertical, [=] { constrain(true); });
    Bind(m_params.Horizontal, [=] { constrain(false); });
    m_params.NameButtons(IsAnatomical(), HasSeveral());
    m_notch.SetHelp1Visible(HasSeveral());
    m_params.OnChannelChanged([this] { dispatch([this] { ChangeChannel(); }); });
    m_params.ExtendTube.ChangedCallback = [this](bool, bool) { dispatch([this] { ChangeChannel(); }); };
    m_params.TubeThickness.ChangedCallback = [this](float, float) { dispatch([this] { ChangeChannel(); }); };
    m_params.Shape.ChangedCallback = [this](int selected, int) {
        m_params.SetShapeRotationVisible(selected == static_cast<int>(TAbutmentShape::Angular));
    };
    m_params.Material.ChangedCallback = [this](int selected, int) {
        const int material = m_params.Material.Items[selected];
        dispatch([this, material] { Change(tr("Material"), SetAbutmentMaterial(Tooth(), material)); });
    };

    Follow();
    AddControls(m_params);
    AddControls(m_notch);
    m_items->addStretch();
}

void AbutmentsPanel::BindNotches() {
    Bind(m_notch.AddNotch, [this] { SetPlacing(!m_notch.AddNotch.State); });
    const auto remove = [this](params::Button& button, std::function<void(::Design&, AbutmentPlans&, int tooth)> how) {
        // Tooth() is asked when the action runs, so the notches of the tooth chosen then are
        // removed. With -1 no notch stays chosen, as the numbers of the rest may have shifted.
        Bind(button, [this, &button, how] {
            ChangeNotches(
                button.Label,
                [how, tooth = Tooth()](::Design& design, AbutmentPlans& plans) { how(design, plans, tooth); }, -1);
        });
    };
    remove(m_notch.RemoveLastNotch, AbutmentNotches::RemoveLast);
    remove(m_notch.RemoveAllNotches, AbutmentNotches::RemoveAll);
    Bind(m_notch.RemoveSelectedNotch, [this] {
        const auto change = [tooth = Tooth(), notch = m_chosenNotch](::Design& design, AbutmentPlans& plans) {
            // -1 means that none is chosen; cast to std::size_t it would be a huge index.
            if (notch >= 0) AbutmentNotches::Remove(design, plans, tooth, static_cast<std::size_t>(notch));
        };
        ChangeNotches(tr("Remove Notch"), change, -1);
    });
    Bind(m_notch.ApplyToAll, [this] {
        const auto change = [notch = m_notch.Get()](::Design& design, AbutmentPlans& plans) {
            AbutmentNotches::ChangeAll(design, plans, notch);
        };
        ChangeNotches(m_notch.ApplyToAll.Label, change, m_chosenNotch);
    });
    // The sizes are those of the notch that has the handles.
    m_notch.OnChanged([this] {
        dispatch([this] {
            const int notch = m_chosenNotch;
            // The notch may be gone by the time the dispatched call runs, and values equal to the
            // plan's need no step of undo.
            if (notch < 0 || notch >= static_cast<int>(Plan().notches.size())) return;
            if (Plan().notches[notch] == m_notch.Get()) return;
            const auto change = [=, tooth = Tooth(), size = m_notch.Get()](::Design& design, AbutmentPlans& plans) {
                AbutmentNotches::Change(design, plans, tooth, static_cast<std::size_t>(notch), size);
            };
            ChangeNotches(tr("Notch"), change, notch);
        });
    });
}

void AbutmentsPanel::OnChosen(int notch) {
    if (notch >= static_cast<int>(Plan().notches.size())) return;
    m_chosenNotch = notch;
    m_notch.Show(Plan().notches[notch]);
    m_notch.ShowWhatCounts(false, true, true);
    if (RingsWidget* const tool = Tool())
        tool->Move(m_workflow.Find({Notch, AbutmentDesign::NotchKey(Tooth(), notch)}));
}

// Follow() resets the chosen notch, so the choice has to be made again after it. With -1 none is
// chosen; with the number of a new notch its handles appear at once.
void AbutmentsPanel::ChangeNotches(const QString& what, const NotchChange& change, int chosen) {
    if (!Change(what, AbutmentWorkflow::ChangeNotches(change))) return;
    Follow();
    if (chosen >= 0) OnChosen(chosen);
}

void AbutmentsPanel::SetPlacing(bool on) {
    RingsWidget* const tool = Tool();
    if (!tool) return;
    // Choice and handles go first, so that the tool doesn't move one notch while it places
    // another.
    m_chosenNotch = -1;
    tool->Move(nullptr);
    m_notch.ShowWhatCounts(on, !Plan().notches.empty(), false);
    if (!on) return tool->Place({}, {});
    const TAbutmentNotchParams size = m_notch.Get();
    // The first callback makes a notch from a place and a normal, the second stores the one it is
    // given. Sizes and plan are those from the moment placing began, but the alignment is read at
    // each call.
    tool->Place(
        [=, this, plan = Plan()](const ml::vec3f& place, const ml::vec3f& normal) {
            return abutments::PlaceNotch(plan, size, place, normal, m_notch.AlignedToInsertionAxis.Value);
        },
        [=, this](const MeshPtr& notch) {
            // The count before adding is the index of the new notch: with two there, it is 2.
            const int number = static_cast<int>(Plan().notches.size());
            const auto change = [=, tooth = Tooth()](::Design& design, AbutmentPlans& plans) {
                AbutmentNotches::Put(design, plans, tooth, size, notch);
            };
            ChangeNotches(tr("Add Notch"), change, number);
        });
}

// Switches between moving the margin and shaping the post; a second call goes back. Follow()
// starts the tool for the part that m_atMargin selects.
void AbutmentsPanel::EditProfile() {
    m_atMargin = !m_atMargin;
    m_params.SetModifyEmergenceProfilesState(m_atMargin);
    Follow();
}

/// The channel is dragged as far as its numbers go.
void AbutmentsPanel::ShowBend() {
    RingsWidget* const tool = Tool();
    if (!tool) return;
    const abutments::Plan plan = Plan();
    if (plan.type != 0 || m_atMargin) return tool->GetChannel().Hide();
    tool->GetChannel().SetChannel(plan.seat, plan.channel, m_params.GetLimits(plan.channel));
    tool->GetChannel().Released = [this, plan](const TPillarParams& channel) {
        // ChangePlan() leads through Follow() back to this function, which sets Released anew.
        // Handing it to dispatch() keeps that out of the running callback.
        dispatch([=, this, moved = plan]() mutable {
            moved.channel = channel;
            ChangePlan(tr("Screw Access"), moved);
        });
    };
}

void AbutmentsPanel::Follow() {
    // The base class starts the tool that ShowBend() and the flat tops then ask for, so it has to
    // come first.
    RingsPanel::Follow();
    const xMarkerRegistration* const found = Design().implants.Registered(Tooth());
    const xImplantLibraryEntry* const implant = found ? found->implant.get() : nullptr;
    m_params.Show(Plan(), implant);
    ShowBend();
    // A chosen number could belong to the tooth before, so none is kept.
    m_chosenNotch = -1;
    m_notch.ShowWhatCounts(false, !Plan().notches.empty(), false);
    m_params.ShowMaterials(m_materials, implant);
    m_flatTops.Show(dynamic_cast<xShrinkingAbutmentsWidget*>(Tool()));
    m_params.ShowLimits(Limits());
}

void AbutmentsPanel::Apply(std::optional<int> tooth) {
    const TAbutmentParams shape = m_params.GetShape(Plan().params.Kind);
    Change(tr("Abutments"), [=](AbutmentDesign& design, Job& job) -> Status {
        // pulled is emptied and the post shaped in one change, so a single undo brings both back.
        // Without a tooth this goes for each plan in the design.
        for (auto& [number, plan] : design.plans)
            if (!tooth || number == *tooth) plan.pulled.clear();
        return ShapePosts(shape, tooth)(design, job);
    });
    Follow();
    ShowLimits(true);
}

void AbutmentsPanel::SetDirectionFromView() {
    Change(tr("Insert Direction"), SetDirection(Tooth(), TowardsViewer()));
    Follow();
    ShowLimits(true);
}

void AbutmentsPanel::ChangeChannel() {
    abutments::Plan plan = Plan();
    plan.channel = m_params.GetChannel(plan.channel);
    plan.params.TubeThickness = m_params.TubeThickness.Value;
    plan.params.ExtendTube = m_params.ExtendTube.Value;
    if (!(plan == Plan())) ChangePlan(tr("Screw Access"), plan);
}

AbutmentFinishPanel::AbutmentFinishPanel(AbutmentReconstruction& workflow, TMainForm& form, QWidget* parent)
    : AbutmentPanel(workflow, parent) {
    m_items->addWidget(MakeAbutmentReview(workflow, form, this));
    const auto button = [&](const char* name, const QString& text, AbutmentFiles files) {
        QToolButton* const save = page::Button(m_items, name, text);
        connect(
            save, &QToolButton::clicked, this, [this, &form, files] { ExportAbutments(m_workflow, form, files); },
            Qt::QueuedConnection);
    };
    button("btnExportAbutments", tr("Export STL"), AbutmentFiles::Meshes);
    button("btnExportAbutmentMetadata", tr("Export Production Metadata"), AbutmentFiles::Metadata);
    button("btnExportHyperDent", tr("Export HyperDENT"), AbutmentFiles::HyperDent);
    if (workflow.GetElementName() == "TessalyEvolutionReconstruction")
        AddOrderButton(m_items, tr("Send To ZazAdaz"), tr("Tessaly Evolution"), form);
    // The callback asks for the crown or abutment anew, so the analysis goes with the tooth chosen
    // at that moment.
    AddAnalysis(*m_items, *this, [this] { return ToolFor(Shaped()); });
    m_items->addWidget(new TFreeformToolsPalette(new TActiveToolWidget(nullptr), this));
    m_items->addStretch();
    xDocument::GetInputMode()->EnableFreeformTools(TToolLayer::Default, false, TFreeformTools{},
                                                   [this] { return ToolFor(Shaped()); });
    ProtectFit();
}

/// Brushes change only what was shaped by hand before: neither channels, nor what meets the implant or the crown's
/// inside.
void AbutmentFinishPanel::ProtectFit() const {
    for (const AbutmentDesign& design : m_workflow.Take())
        for (const auto& [tooth, plan] : design.plans) {
            const auto protect = [&](const Role& role, auto&& isFitted) {
                xMeshLabel* const body = m_workflow.Find({role, tooth});
                if (!body) return;
                const auto points = body->GetMesh()->Points();
                auto& mask = body->GetProtectionMask();
                // The mask has one entry per point, in the order of the points, and starts from 0,
                // so an earlier mask leaves nothing behind.
                mask.assign(points.size(), 0);
                for (std::size_t i = 0; i < points.size(); ++i) mask[i] = isFitted(points[i]);
            };
            // Both tests below measure against this surface: that of the post, or the one made
            // from the seat when the plan has no post.
            const xPolyDataPtr fitted =
                plan.post.empty() ? AbutmentCrowns::MakeSeat(design, tooth) : abutments::MakePostSurface(plan);
            const ml::rtree::triangles surface(fitted->Points(), fitted->Triangles());
            // For a tube thickness of 0.5, points whose distance is below 0.51 are protected; the
            // added 0.01 takes in those at exactly 0.5.
            const auto isInChannel = [&, wall = plan.params.TubeThickness + 0.01f](const ml::vec3f& p) {
                return plan.type == 0 && abutments::DistanceToChannel(plan.seat, plan.channel, p) < wall;
            };
            constexpr float Same = 0.01f, Inside = 0.2f;  // cement gap and all
            // closest() takes the square of the reach, here 0.0001. On the abutment a point is
            // protected when no part of the fitted surface lies within 0.01 of it.
            protect(Abutment, [&](const ml::vec3f& p) { return isInChannel(p) || !surface.closest(p, Same * Same); });
            // The opposite test: a crown's point within 0.2 of the surface belongs to its inside.
            // One 0.15 away is protected, one 0.3 away can be sculpted unless it lies in the
            // channel of an extended tube.
            protect(Crown, [&](const ml::vec3f& p) {
                return (plan.params.ExtendTube && isInChannel(p)) || surface.closest(p, Inside * Inside);
            });
        }
}

AbutmentFinishPanel::~AbutmentFinishPanel() {
    // The input mode can be gone already when the panel is deleted, hence the test.
    if (const auto& input = xDocument::GetInputMode()) input->DisableFreeformTools(TToolLayer::Default);
}

// The crown is preferred; the abutment is taken where there is none, and the result is null when
// there is neither.
xMeshLabel* AbutmentFinishPanel::Shaped() const {
    xMeshLabel* const crown = Find(Crown);
    return crown ? crown : Find(Abutment);
}

/// The tool that is on goes over to the other one.
void AbutmentFinishPanel::Follow() {
    auto& input = *xDocument::GetInputMode();
    const TTool tool = input.GetTool();
    // With no tool on there is nothing to hand over; the callback given in the constructor asks
    // for the chosen tooth's object anew.
    if (tool != TTool::None) input.SetTool(tool, ToolFor(Shaped()), TToolLayer::Default, true, nullptr, true);
}

void RegisterAbutmentPanels() {
    RegisterAbutmentTools();
    OfferObjectEntries(&RingsPanel::OfferEntries);
    const auto own = [](xReconstruction& workflow) -> AbutmentReconstruction& {
        // The cast is to a reference, so a step name used by another kind of workflow throws
        // std::bad_cast instead of giving null.
        return dynamic_cast<AbutmentReconstruction&>(workflow);
    };
    WorkflowPanels::Register("EmergenceProfiles",
                             [own](xReconstruction& workflow, TMainForm&, QWidget* parent) -> QWidget* {
                                 return new EmergencePanel(own(workflow), parent);
                             });
    WorkflowPanels::Register("Abutments", [own](xReconstruction& workflow, TMainForm&, QWidget* parent) -> QWidget* {
        return new AbutmentsPanel(own(workflow), parent);
    });
    WorkflowPanels::Register("AbutmentFinish",
                             [own](xReconstruction& workflow, TMainForm& form, QWidget* parent) -> QWidget* {
                                 return new AbutmentFinishPanel(own(workflow), form, parent);
                             });
}
