#include "VexelView/cad/abutments/AbutmentPanels.h"

#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/OfStudy.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/library/abutments/Notch.h"
#include "VexelCAD/library/ml/rtree.h"
#include "VexelCAD/reconstructions/abutments/AbutmentCrowns.h"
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
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/settings/xIni.h"

using namespace AbutmentWorkflow;

namespace {

/// An undo makes the panel anew, and the user goes on where he was.
OfStudy<int> chosenPlane(-1);
OfStudy<std::vector<abutments::FlatTop>> hiddenPlanes;

bool IsHidden(const abutments::FlatTop& plane) {
    return std::ranges::count(*hiddenPlanes, plane) > 0;
}

QString TextOf(const Limit& limit) {
    const int decimals = limit.unit == QString("mm") ? 1 : 0;
    return QString("%1 = [%2, %3] %4")
        .arg(QObject::tr(limit.title))
        .arg(limit.range[0], 0, 'f', decimals)
        .arg(limit.range[1], 0, 'f', decimals)
        .arg(limit.unit);
}

}  // namespace

EmergencePanel::EmergencePanel(AbutmentReconstruction& workflow, QWidget* parent) : RingsPanel(workflow, true, parent) {
    for (auto* const shape : {&m_params.TopShape, &m_params.BottomShape})
        shape->ChangedCallback = [this](float, float) { dispatch([this] { SetShape(); }); };
    Bind(m_params.ApplyToAll, [this] {
        const TEmergencyProfileParams shape{m_params.TopShape.Value, m_params.BottomShape.Value};
        Change(tr("Apply To All"), [=](AbutmentDesign& design, Job& job) -> Status {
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
    if (!on) ShowLimits(true);
}

void EmergencePanel::Trace() {
    const int jaw = Design().jaw;
    std::vector<int> teeth;
    std::vector<xMeshLabel*> covering{m_workflow.Find({Gingiva, 0}, jaw)};
    for (const auto& [tooth, plan] : Design().plans) {
        teeth.push_back(tooth);
        covering.push_back(m_workflow.Find({Profile, tooth}));
    }
    m_lines->Draw(m_workflow.Find({Roles::Model, 0}, jaw), teeth, Tooth(), covering);
}

void EmergencePanel::SetShape() {
    abutments::Plan plan = Plan();
    const TEmergencyProfileParams shape{m_params.TopShape.Value, m_params.BottomShape.Value};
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
    if (colors && profile && gum && std::ranges::all_of(Limits(), &Limit::IsKept))
        colors->Show(*profile, SurfaceColors::By::Contacts, gum);
    const TEmergencyProfileParams shape = Plan().profile.shape;
    m_params.SetTopShapeEmit(shape.TopShape, false);
    m_params.SetBottomShapeEmit(shape.BottomShape, false);
    const std::vector<Limit> limits = Limits();
    const bool known = limits.size() == 2;
    m_params.SetAbutmentConstraintsVisible(known);
    m_params.SetGingivalMarginDiameterLimitVisible(known);
    m_params.SetGingivalMarginHeightLimitVisible(known);
    if (!known) return;
    m_params.SetGingivalMarginDiameterLimitText(TextOf(limits[0]));
    m_params.SetGingivalMarginHeightLimitText(TextOf(limits[1]));
}

xCrownBridgeAbutmentsParams::xCrownBridgeAbutmentsParams() {
    for (params::Element* const number : Numbers()) number->Group = ScrewAccess.ChildrenGroup;
    HelpAside.Group = Type.Group = ScrewAccess.ChildrenGroup;
    ScrewAccess.Expanded = true;
}

void xCrownBridgeAbutmentsParams::Show(const abutments::Plan& plan, const xImplantLibraryEntry* implant) {
    const TAbutmentParams& shape = plan.params;
    Angle.Max = shape.Kind == TAbutmentKind::Telescopic ? 3.f : 30.f;
    Angle.Step = shape.Kind == TAbutmentKind::Telescopic ? 0.5f : 1.f;
    SetShapeSelectedItemEmit(shape.Shape, false);
    SetShapeRotationEmit(shape.ShapeRotation, false);
    SetDiameterEmit(shape.Diameter, false);
    SetShrinkValueEmit(shape.ShrinkValue, false);
    SetBottomRadiusEmit(shape.BottomRadius, false);
    SetTopRadiusEmit(shape.TopRadius, false);
    SetFlatTopEmit(shape.FlatTop, false);
    SetAngleEmit(shape.Angle, false);
    SetTubeThicknessEmit(shape.TubeThickness, false);
    SetExtendTubeEmit(shape.ExtendTube, false);
    ShowChannel(plan.channel, implant);
    ShowWhatCounts(plan);
}

void xCrownBridgeAbutmentsParams::ShowWhatCounts(const abutments::Plan& plan) {
    const TAbutmentKind kind = plan.params.Kind;
    const bool anatomical = kind == TAbutmentKind::Anatomical;
    for (const auto& set :
         {&xCrownBridgeAbutmentsParams::SetHelp0Visible, &xCrownBridgeAbutmentsParams::SetHelp1Visible,
          &xCrownBridgeAbutmentsParams::SetHelp2Visible, &xCrownBridgeAbutmentsParams::SetHelp3Visible,
          &xCrownBridgeAbutmentsParams::SetHelp4Visible, &xCrownBridgeAbutmentsParams::SetHelp6Visible})
        (this->*set)(!anatomical);
    SetDiameterVisible(kind == TAbutmentKind::Telescopic);
    SetShrinkValueVisible(kind != TAbutmentKind::Telescopic);
    SetFlatTopVisible(anatomical);
    SetConstraintsVisible(anatomical);
    SetVerticalVisible(anatomical);
    SetHorizontalVisible(anatomical);
    SetBottomRadiusVisible(anatomical);
    SetTopRadiusVisible(anatomical && FlatTop.Value);
    SetHelpPlanes0Visible(anatomical && FlatTop.Value);
    SetHelpPlanes1Visible(anatomical && FlatTop.Value);
    SetAddVisible(anatomical && FlatTop.Value);
    SetRemoveAllVisible(anatomical && FlatTop.Value);
    SetFlatTopsVisible(false);
    SetRedrawSelectedFlatTopVisible(false);
    SetShapeRotationVisible(Shape.Selected == static_cast<int>(TAbutmentShape::Angular));
    const bool open = plan.type == 0;
    SetScrewAccessVisible(open);
    SetTubeThicknessVisible(open);
    SetExtendTubeVisible(open);
    xScrewChannelParams::ShowWhatCounts(plan.channel, open);
    SetToleranceOffsetVisible(open && ExtendTube.Value);
}

TAbutmentParams xCrownBridgeAbutmentsParams::GetShape(TAbutmentKind kind) const {
    TAbutmentParams shape;
    shape.Kind = kind;
    shape.ShrinkValue = ShrinkValue.Value;
    shape.FlatTop = kind != TAbutmentKind::Anatomical || FlatTop.Value;
    shape.Diameter = Diameter.Value;
    shape.Angle = Angle.Value;
    shape.BottomRadius = BottomRadius.Value;
    shape.TopRadius = TopRadius.Value;
    shape.Shape = static_cast<TAbutmentShape>(Shape.Selected);
    shape.ShapeRotation = ShapeRotation.Value;
    shape.TubeThickness = TubeThickness.Value;
    shape.ExtendTube = ExtendTube.Value;
    return shape;
}

xAbutmentNotchParams::xAbutmentNotchParams() {
    for (params::Element* const element : std::initializer_list<params::Element*>{
             &Help1, &Subtract, &Height, &Width, &Thickness, &Roundness, &CutRoundness, &ApplyToAll, &AddNotch,
             &AlignedToInsertionAxis, &RemoveLastNotch, &RemoveSelectedNotch, &RemoveAllNotches})
        element->Group = Notch.ChildrenGroup;
    for (params::Element* const element :
         std::initializer_list<params::Element*>{&Help1, &ApplyToAll, &AlignedToInsertionAxis, &RemoveSelectedNotch})
        element->Visible = false;
    AddNotch.IconPath = "ik_add";
    RemoveLastNotch.IconPath = "ik_removeLast";
    RemoveSelectedNotch.IconPath = "ik_removeSelected";
    RemoveAllNotches.IconPath = "ik_removeAll";
}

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
    return {Thickness.Value, Width.Value, Height.Value, Roundness.Value, CutRoundness.Value, Subtract.Value};
}

void xAbutmentNotchParams::OnChanged(const std::function<void()>& call) {
    const auto changed = [call](auto, auto) { call(); };
    for (auto* const number : {&Height, &Width, &Thickness, &Roundness, &CutRoundness})
        number->ChangedCallback = changed;
    Subtract.ChangedCallback = changed;
}

AbutmentsPanel::AbutmentsPanel(AbutmentReconstruction& workflow, QWidget* parent)
    : RingsPanel(workflow, false, parent), m_withList(ReadIntegerSetting("Custom", "FLAT_TOPS_SELECTION_ON", 0) == 1) {
    BindNotches();
    Bind(m_params.ApplyToSelected, [this] { Apply(Tooth()); });
    Bind(m_params.ApplyToAll, [this] { Apply(std::nullopt); });
    Bind(m_params.SetInsertDirectionFromView, [this] { SetDirectionFromView(); });
    Bind(m_params.ModifyEmergenceProfiles, [this] { EditProfile(); });
    m_params.Vertical.State = m_alongOnly;
    const auto constrain = [this](bool alongOnly) {
        m_alongOnly = alongOnly;
        m_params.SetVerticalState(alongOnly);
        m_params.SetHorizontalState(!alongOnly);
        Follow();
    };
    Bind(m_params.Vertical, [=] { constrain(true); });
    Bind(m_params.Horizontal, [=] { constrain(false); });
    const bool anatomical = IsAnatomical();
    m_params.ApplyToSelected.Label = anatomical     ? HasSeveral() ? tr("Shrink Selected") : tr("Shrink")
                                         : HasSeveral() ? tr("Apply To Selected")
                                                    : tr("Apply");
    if (anatomical) m_params.ApplyToAll.Label = tr("Shrink All"), m_params.Angle.Label = tr("Shrink Angle");
    m_params.SetApplyToAllVisible(HasSeveral());
    m_params.SetHelp5Visible(HasSeveral());
    m_notch.SetHelp1Visible(HasSeveral());
    m_params.OnChannelChanged([this] { dispatch([this] { ChangeChannel(); }); });
    m_params.ExtendTube.ChangedCallback = [this](bool, bool) { dispatch([this] { ChangeChannel(); }); };
    m_params.TubeThickness.ChangedCallback = [this](float, float) { dispatch([this] { ChangeChannel(); }); };
    m_params.Shape.ChangedCallback = [this](int selected, int) {
        m_params.SetShapeRotationVisible(selected == static_cast<int>(TAbutmentShape::Angular));
    };
    m_params.Material.ChangedCallback = [this](int selected, int) {
        const int material = m_params.Material.Items[selected];
        dispatch([this, material] { Change(tr("Material"), SetMaterial(Tooth(), material)); });
    };

    // Flat tops.
    m_params.FlatTop.ChangedCallback = [this](bool on, bool) {
        dispatch([this, on] {
            abutments::Plan plan = Plan();
            plan.params.FlatTop = on;
            ChangePlan(tr("Flat Top"), plan);
        });
    };
    Bind(m_params.Add, [this] {
        std::vector<abutments::FlatTop> planes = Plan().flatTops;
        abutments::FlatTop top = StartFlatTop(Design(), Tooth());
        constexpr float Apart = 0.5f;  // so that both can be seen
        while (std::ranges::count(planes, top)) top.origin -= top.normal * Apart;
        planes.push_back(top);
        *chosenPlane = static_cast<int>(planes.size()) - 1;
        SetPlanes(tr("Flat Plane"), std::move(planes));
    });
    Bind(m_params.RemoveAll, [this] { SetPlanes(tr("Remove All Planes"), {}); });
    Bind(m_params.RedrawSelectedFlatTop, [this] {
        m_params.SetRedrawSelectedFlatTopState(!m_params.RedrawSelectedFlatTop.State);
        ShowPlanes();
    });
    m_params.FlatTops.RowVisibilityControls = m_params.FlatTops.RowRemoveControls = true;
    m_params.FlatTops.VisibleIconPath = "visibility_a";
    m_params.FlatTops.HiddenIconPath = "visibility_b";
    m_params.FlatTops.RemoveIconPath = "ik_removeSelected";
    m_params.FlatTops.ChangedCallback = [this](int row, int) { dispatch([this, row] { ChoosePlane(row); }); };
    m_params.FlatTops.VisibilityToggleCallback = [this](int row) {
        dispatch([this, row] {
            const std::vector<abutments::FlatTop> planes = Plan().flatTops;
            if (row < 0 || row >= static_cast<int>(planes.size())) return;
            if (std::erase(*hiddenPlanes, planes[row]) == 0) hiddenPlanes->push_back(planes[row]);
            ChoosePlane(row);
        });
    };
    m_params.FlatTops.RemoveCallback = [this](int row) { dispatch([this, row] { RemovePlane(row); }); };

    Follow();
    AddControls(m_params);
    AddControls(m_notch);
    m_items->addStretch();
}

void AbutmentsPanel::BindNotches() {
    Bind(m_notch.AddNotch, [this] { SetPlacing(!m_notch.AddNotch.State); });
    const auto remove = [this](params::Button& button, std::function<void(::Design&, AbutmentPlans&, int tooth)> how) {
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

void AbutmentsPanel::ChangeNotches(const QString& what, const NotchChange& change, int chosen) {
    if (!Change(what, AbutmentWorkflow::ChangeNotches(change))) return;
    Follow();
    if (chosen >= 0) OnChosen(chosen);
}

void AbutmentsPanel::SetPlacing(bool on) {
    RingsWidget* const tool = Tool();
    if (!tool) return;
    m_chosenNotch = -1;
    tool->Move(nullptr);
    m_notch.ShowWhatCounts(on, !Plan().notches.empty(), false);
    if (!on) return tool->Place({}, {});
    const TAbutmentNotchParams size = m_notch.Get();
    tool->Place(
        [=, this, plan = Plan()](const ml::vec3f& place, const ml::vec3f& normal) {
            return abutments::PlaceNotch(plan, size, place, normal, m_notch.AlignedToInsertionAxis.Value);
        },
        [=, this](const MeshPtr& notch) {
            const int number = static_cast<int>(Plan().notches.size());
            const auto change = [=, tooth = Tooth()](::Design& design, AbutmentPlans& plans) {
                AbutmentNotches::Put(design, plans, tooth, size, notch);
            };
            ChangeNotches(tr("Add Notch"), change, number);
        });
}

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
        dispatch([=, this, moved = plan]() mutable {
            moved.channel = channel;
            ChangePlan(tr("Screw Access"), moved);
        });
    };
}

void AbutmentsPanel::ShowPlanes() {
    auto* const tool = dynamic_cast<xShrinkingAbutmentsWidget*>(Tool());
    if (!tool) return;
    const abutments::Plan plan = Plan();
    const int count = plan.params.FlatTop ? static_cast<int>(plan.flatTops.size()) : 0;
    if (*chosenPlane < 0 || *chosenPlane >= count) *chosenPlane = count - 1;
    FlatTopHandles& handles = tool->GetPlanes();
    std::vector<bool> hidden;
    for (const abutments::FlatTop& plane : plan.flatTops) hidden.push_back(IsHidden(plane));
    handles.SetPlanes(count > 0 ? plan.flatTops : std::vector<abutments::FlatTop>(), plan.direction, hidden);
    if (plan.params.Shape == TAbutmentShape::Angular)
        handles.SetRotation(abutments::Sample(plan.profile.controls.back()), plan.params.ShapeRotation);
    handles.SetRedrawn(m_params.RedrawSelectedFlatTop.State ? *chosenPlane : -1);
    handles.Changed = [this](const std::vector<abutments::FlatTop>& planes) {
        dispatch([this, planes] {
            SetPlanes(m_params.RedrawSelectedFlatTop.State ? tr("Redraw Flat Plane") : tr("Flat Plane"), planes);
        });
    };
    handles.Removed = [this](int plane) { dispatch([this, plane] { RemovePlane(plane); }); };
    handles.Chosen = [this](int plane) {
        if (plane >= 0) dispatch([this, plane] { ChoosePlane(plane); });
    };
    handles.Turned = [this](float degrees) {
        dispatch([this, degrees] {
            abutments::Plan turned = Plan();
            turned.params.ShapeRotation = degrees;
            ChangePlan(tr("Shape Rotation"), turned);
        });
    };

    m_params.SetRemoveAllEnable(count > 0);
    m_params.SetFlatTopsVisible(m_withList && count > 0);
    m_params.SetRedrawSelectedFlatTopVisible(m_withList && count > 0);
    m_params.SetRedrawSelectedFlatTopEnable(*chosenPlane >= 0);
    std::vector<int> rows(count);
    std::vector<QString> names;
    std::vector<bool> shown;
    for (int i = 0; i < count; ++i) {
        rows[i] = i;
        names.push_back(tr("Flat Top") + ' ' + QString::number(i + 1));
        shown.push_back(!hidden[i]);
    }
    m_params.SetFlatTopsItems(rows, names);
    m_params.FlatTops.ItemVisibility = shown;
    m_params.FlatTops.Selected = *chosenPlane;
    m_params.NotifyFlatTopsAllChanged();
}

void AbutmentsPanel::SetPlanes(const QString& what, std::vector<abutments::FlatTop> planes) {
    abutments::Plan plan = Plan();
    plan.flatTops = std::move(planes);
    ChangePlan(what, plan);
}

void AbutmentsPanel::RemovePlane(int plane) {
    std::vector<abutments::FlatTop> planes = Plan().flatTops;
    if (plane < 0 || plane >= static_cast<int>(planes.size())) return;
    planes.erase(planes.begin() + plane);
    m_params.SetRedrawSelectedFlatTopState(false);
    SetPlanes(tr("Remove Plane"), std::move(planes));
}

void AbutmentsPanel::ChoosePlane(int plane) {
    *chosenPlane = plane;
    ShowPlanes();
}

void AbutmentsPanel::ShowMaterials(const xImplantLibraryEntry* implant) {
    std::vector<int> items;
    std::vector<QString> texts;
    if (implant)
        for (const TAbutmentMaterial material : m_materials.GetOffered(*implant)) {
            items.push_back(static_cast<int>(material));
            texts.push_back(GetAbutmentMaterialText(material));
        }
    m_params.SetMaterialTitleVisible(!items.empty());
    m_params.SetMaterialVisible(!items.empty());
    m_params.SetMaterialItems(items, texts);
    m_params.Material.Selected = 0;
    if (implant && implant->material)
        m_params.Material.Selected = std::max(0, m_params.Material.Find(*implant->material));
    m_params.NotifyMaterialAllChanged();
}

void AbutmentsPanel::Follow() {
    RingsPanel::Follow();
    const xMarkerRegistration* const found = Design().implants.Registered(Tooth());
    const xImplantLibraryEntry* const implant = found ? found->implant.get() : nullptr;
    m_params.Show(Plan(), implant);
    ShowBend();
    m_chosenNotch = -1;
    m_notch.ShowWhatCounts(false, !Plan().notches.empty(), false);
    ShowMaterials(implant);
    ShowPlanes();
    const std::vector<Limit> limits = Limits();
    const auto show = [&](std::size_t i, auto visible, auto text) {
        (m_params.*visible)(i < limits.size());
        if (i < limits.size()) (m_params.*text)(TextOf(limits[i]));
    };
    using Params = xCrownBridgeAbutmentsParams;
    m_params.SetAbutmentConstraintsVisible(!limits.empty());
    show(0, &Params::SetLimit0Visible, &Params::SetLimit0Text);
    show(1, &Params::SetLimit1Visible, &Params::SetLimit1Text);
    show(2, &Params::SetLimit2Visible, &Params::SetLimit2Text);
    show(3, &Params::SetLimit3Visible, &Params::SetLimit3Text);
    show(4, &Params::SetLimit4Visible, &Params::SetLimit4Text);
    show(5, &Params::SetLimit5Visible, &Params::SetLimit5Text);
}

void AbutmentsPanel::Apply(std::optional<int> tooth) {
    const TAbutmentParams shape = m_params.GetShape(Plan().params.Kind);
    Change(tr("Abutments"), [=](AbutmentDesign& design, Job& job) -> Status {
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
                mask.assign(points.size(), 0);
                for (std::size_t i = 0; i < points.size(); ++i) mask[i] = isFitted(points[i]);
            };
            const xPolyDataPtr fitted =
                plan.post.empty() ? AbutmentCrowns::MakeSeat(design, tooth) : abutments::MakePostSurface(plan);
            const ml::rtree::triangles surface(fitted->Points(), fitted->Triangles());
            const auto isInChannel = [&, wall = plan.params.TubeThickness + 0.01f](const ml::vec3f& p) {
                return plan.type == 0 && abutments::DistanceToChannel(plan.seat, plan.channel, p) < wall;
            };
            constexpr float Same = 0.01f, Inside = 0.2f;  // cement gap and all
            protect(Abutment, [&](const ml::vec3f& p) { return isInChannel(p) || !surface.closest(p, Same * Same); });
            protect(Crown, [&](const ml::vec3f& p) {
                return (plan.params.ExtendTube && isInChannel(p)) || surface.closest(p, Inside * Inside);
            });
        }
}

AbutmentFinishPanel::~AbutmentFinishPanel() {
    if (const auto& input = xDocument::GetInputMode()) input->DisableFreeformTools(TToolLayer::Default);
}

xMeshLabel* AbutmentFinishPanel::Shaped() const {
    xMeshLabel* const crown = Find(Crown);
    return crown ? crown : Find(Abutment);
}

/// The tool that is on goes over to the other one.
void AbutmentFinishPanel::Follow() {
    auto& input = *xDocument::GetInputMode();
    const TTool tool = input.GetTool();
    if (tool != TTool::None) input.SetTool(tool, ToolFor(Shaped()), TToolLayer::Default, true, nullptr, true);
}

void RegisterAbutmentPanels() {
    RegisterAbutmentTools();
    OfferObjectEntries(&RingsPanel::OfferEntries);
    const auto own = [](xReconstruction& workflow) -> AbutmentReconstruction& {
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
