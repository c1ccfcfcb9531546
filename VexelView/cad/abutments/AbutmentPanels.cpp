#include "VexelView/cad/abutments/AbutmentPanels.h"

#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/library/ml/rtree.h"
#include "VexelCAD/tools/abutments/xEditEmergencyProfilesWidget.h"
#include "VexelCAD/tools/base/xWidget.h"
#include "VexelCAD/tools/handles/xTransformSelectionWidget.h"
#include "VexelCAD/tools/sculpt/TFreeformToolsPalette.h"
#include "VexelView/cad/abutments/ExportAbutments.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/pages/PageForm.h"

using namespace AbutmentWorkflow;

namespace {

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
    AddControls(m_params);
    m_items->addStretch();
    Follow();
}

void EmergencePanel::SetShape() {
    abutments::Plan plan = Plan();
    const TEmergencyProfileParams shape{m_params.TopShape.Value, m_params.BottomShape.Value};
    if (plan.profile.shape == shape) return;
    plan.profile.shape = shape;
    ChangePlan(tr("Shape"), plan);
}

void EmergencePanel::Follow() {
    RingsPanel::Follow();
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
    for (params::Element* const element : std::initializer_list<params::Element*>{
             &Type, &SlotDiameter, &Inclination, &Rotation, &TopDiameter, &TransitionHeight, &BottomHeight,
             &BottomDiameter, &OvalizationLength, &VerticalOffset, &ToleranceOffset})
        element->Group = ScrewAccess.ChildrenGroup;
    ScrewAccess.Expanded = true;
}

void xCrownBridgeAbutmentsParams::Show(const abutments::Plan& plan, float steepest) {
    const TAbutmentParams& shape = plan.params;
    Angle.Max = shape.Kind == TAbutmentKind::Telescopic ? 3.f : 30.f;
    Angle.Step = shape.Kind == TAbutmentKind::Telescopic ? 0.5f : 1.f;
    SetShapeSelectedItemEmit(shape.Shape, false);
    SetShapeRotationEmit(shape.ShapeRotation, false);
    SetDiameterEmit(shape.Diameter, false);
    SetShrinkValueEmit(shape.ShrinkValue, false);
    SetFlatTopEmit(shape.FlatTop, false);
    SetAngleEmit(shape.Angle, false);
    SetTubeThicknessEmit(shape.TubeThickness, false);
    SetExtendTubeEmit(shape.ExtendTube, false);
    const TPillarParams& channel = plan.channel;
    Inclination.Min = -steepest, Inclination.Max = steepest;
    SetTypeSelectedItemEmit(channel.Inclined, false);
    SetSlotDiameterEmit(2 * channel.SlotRadii, false);
    SetInclinationEmit(channel.Inclination, false);
    SetRotationEmit(channel.Rotation, false);
    SetTopDiameterEmit(2 * channel.TopRadius, false);
    SetTransitionHeightEmit(channel.TransitionHeight, false);
    SetBottomHeightEmit(channel.BottomHeight, false);
    SetBottomDiameterEmit(2 * channel.BottomRadius, false);
    SetOvalizationLengthEmit(channel.SplitWidth, false);
    SetVerticalOffsetEmit(channel.VerticalOffset, false);
    SetToleranceOffsetEmit(channel.ExtendToleranceOffset, false);
    ShowWhatCounts(shape.Kind);
}

void xCrownBridgeAbutmentsParams::ShowWhatCounts(TAbutmentKind kind) {
    SetDiameterVisible(kind == TAbutmentKind::Telescopic);
    SetShrinkValueVisible(kind != TAbutmentKind::Telescopic);
    SetFlatTopVisible(kind == TAbutmentKind::Anatomical);
    SetShapeVisible(kind != TAbutmentKind::Anatomical);
    SetShapeRotationVisible(Shape.Selected == static_cast<int>(TAbutmentShape::Angular));
    const bool inclined = Type.Selected == 1;
    SetInclinationVisible(inclined);
    SetRotationVisible(inclined);
    SetTopDiameterVisible(inclined);
    SetTransitionHeightVisible(inclined);
    SetBottomHeightVisible(inclined);
    SetBottomDiameterVisible(inclined);
    SetOvalizationLengthVisible(inclined);
    SetVerticalOffsetVisible(inclined);
    SetToleranceOffsetVisible(ExtendTube.Value);
}

TAbutmentParams xCrownBridgeAbutmentsParams::GetShape(TAbutmentKind kind) const {
    TAbutmentParams shape;
    shape.Kind = kind;
    shape.ShrinkValue = ShrinkValue.Value;
    shape.FlatTop = kind != TAbutmentKind::Anatomical || FlatTop.Value;
    shape.Diameter = Diameter.Value;
    shape.Angle = Angle.Value;
    shape.Shape = static_cast<TAbutmentShape>(Shape.Selected);
    shape.ShapeRotation = ShapeRotation.Value;
    shape.TubeThickness = TubeThickness.Value;
    shape.ExtendTube = ExtendTube.Value;
    return shape;
}

TPillarParams xCrownBridgeAbutmentsParams::GetChannel() const {
    TPillarParams channel;
    channel.Inclined = Type.Selected == 1;
    channel.SlotRadii = SlotDiameter.Value / 2;
    channel.Inclination = Inclination.Value;
    channel.Rotation = Rotation.Value;
    channel.TopRadius = TopDiameter.Value / 2;
    channel.TransitionHeight = TransitionHeight.Value;
    channel.BottomHeight = BottomHeight.Value;
    channel.BottomRadius = BottomDiameter.Value / 2;
    channel.SplitWidth = OvalizationLength.Value;
    channel.VerticalOffset = VerticalOffset.Value;
    channel.ExtendToleranceOffset = ToleranceOffset.Value;
    return channel;
}

xAbutmentNotchParams::xAbutmentNotchParams(const TAbutmentNotchParams& last) {
    for (params::Element* const element : std::initializer_list<params::Element*>{
             &Subtract, &Height, &Width, &Thickness, &Roundness, &AddNotch, &RemoveLastNotch})
        element->Group = Notch.ChildrenGroup;
    Subtract.Value = last.Subtract;
    Height.Value = last.Height;
    Width.Value = last.Width;
    Thickness.Value = last.Thickness;
    Roundness.Value = last.Roundness;
}

TAbutmentNotchParams xAbutmentNotchParams::Get() const {
    return {Thickness.Value, Width.Value, Height.Value, Roundness.Value, Subtract.Value};
}

AbutmentsPanel::AbutmentsPanel(AbutmentReconstruction& workflow, QWidget* parent)
    : RingsPanel(workflow, false, parent), m_notch(Plan().notch) {
    Bind(m_notch.AddNotch, [this] {
        if (!Change(tr("Add Notch"), AddNotch(Tooth(), m_notch.Get()))) return;
        // By its handles it goes where it is wanted.
        xDocument::GetInputMode()->SetTool(xTransformSelectionWidget::Kind, ToolFor(Find(Notch)), TToolLayer::Default,
                                           true, nullptr, true);
    });
    Bind(m_notch.RemoveLastNotch, [this] {
        Change(tr("Remove Last Notch"), RemoveNotch(Tooth()));
        Follow();
    });
    Bind(m_params.ApplyToSelected, [this] { Apply(Tooth()); });
    Bind(m_params.ApplyToAll, [this] { Apply(std::nullopt); });
    Bind(m_params.SetInsertDirectionFromView, [this] { SetDirectionFromView(); });
    if (!HasSeveral()) m_params.ApplyToSelected.Label = tr("Apply");
    m_params.SetApplyToAllVisible(HasSeveral());
    const auto changed = [this](auto, auto) { dispatch([this] { ChangeChannel(); }); };
    m_params.Type.ChangedCallback = changed;
    m_params.ExtendTube.ChangedCallback = changed;
    for (auto* const number :
         {&m_params.TubeThickness, &m_params.SlotDiameter, &m_params.Inclination, &m_params.Rotation,
          &m_params.TopDiameter, &m_params.TransitionHeight, &m_params.BottomHeight, &m_params.BottomDiameter,
          &m_params.OvalizationLength, &m_params.VerticalOffset, &m_params.ToleranceOffset})
        number->ChangedCallback = changed;
    m_params.Shape.ChangedCallback = [this](int selected, int) {
        m_params.SetShapeRotationVisible(selected == static_cast<int>(TAbutmentShape::Angular));
    };
    Follow();
    AddControls(m_params);
    AddControls(m_notch);
    m_items->addStretch();
}

void AbutmentsPanel::Follow() {
    RingsPanel::Follow();
    const xMarkerRegistration* const found = Design().implants.Registered(Tooth());
    constexpr float Steepest = 30;
    m_params.Show(Plan(), found ? found->implant->axisScrewChannelMaxUserAngle.value_or(Steepest) : Steepest);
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
    Change(tr("Abutments"), ShapePosts(m_params.GetShape(Plan().params.Kind), tooth));
    Follow();
    ShowLimits(true);
}

void AbutmentsPanel::SetDirectionFromView() {
    const xView* const space = xDocument::GetViewLayout()->GetView(TViewMode::View3D);
    if (!space) return;
    abutments::Plan plan = Plan();
    plan.direction = ml::normalized(ml::vec3f(-ml::vec3d(space->GetCamera()->GetDirectionOfProjection())));
    Change(tr("Insert Direction"), [=, tooth = Tooth()](AbutmentDesign& design, Job& job) -> Status {
        if (!design.plans.count(tooth)) return {};
        design.plans[tooth] = plan;
        return ShapePosts(plan.params, tooth)(design, job);
    });
    Follow();
    ShowLimits(true);
}

void AbutmentsPanel::ChangeChannel() {
    abutments::Plan plan = Plan();
    plan.channel = m_params.GetChannel();
    plan.params.TubeThickness = m_params.TubeThickness.Value;
    plan.params.ExtendTube = m_params.ExtendTube.Value;
    if (!(plan == Plan())) ChangePlan(tr("Screw Access"), plan);
}

AbutmentFinishPanel::AbutmentFinishPanel(AbutmentReconstruction& workflow, TMainForm& form, QWidget* parent)
    : AbutmentPanel(workflow, parent) {
    const auto button = [&](const char* name, const QString& text, bool metadata) {
        QToolButton* const save = page::Button(m_items, name, text);
        connect(
            save, &QToolButton::clicked, this, [this, &form, metadata] { ExportAbutments(m_workflow, form, metadata); },
            Qt::QueuedConnection);
    };
    button("btnExportAbutments", tr("Export STL"), false);
    button("btnExportAbutmentMetadata", tr("Export Production Metadata"), true);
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
            const xPolyDataPtr post = abutments::MakePostSurface(plan);
            const ml::rtree::triangles surface(post->Points(), post->Triangles());
            const abutments::ScrewChannel channel = abutments::FindChannel(plan.seat, plan.channel);
            const float radius = std::max(plan.channel.SlotRadii, plan.channel.BottomRadius) + 0.1f;
            const auto isInChannel = [&](const ml::vec3f& p) {
                return length(cross(p - channel.bend, channel.direction)) < radius;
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
