/*
 * Carries an abutment's plan into the controls that a panel shows, and reads the shape back out of
 * them. Values go in first through ShowShape; ShowWhatCounts then decides what is visible, partly
 * from the plan and partly from the controls just filled, so the order matters. GetShape is the
 * way back. The texts of limits, the materials and the names of buttons come through calls of
 * their own, which neither read nor change the shape.
 */
#include "VexelView/cad/abutments/AbutmentParams.h"

#include "VexelCAD/io/implants/xAbutmentMaterials.h"

using AbutmentWorkflow::Limit;

// Millimetres get one decimal and other units none: 0.5 to 3 mm reads "[0.5, 3.0] mm", 0 to 30
// degrees reads "[0, 30]" and the unit. The title is translated here, when it is shown.
static QString TextOf(const Limit& limit) {
    const int decimals = limit.unit == QString("mm") ? 1 : 0;
    return QString("%1 = [%2, %3] %4")
        .arg(QObject::tr(limit.title))
        .arg(limit.range[0], 0, 'f', decimals)
        .arg(limit.range[1], 0, 'f', decimals)
        .arg(limit.unit);
}

// The fold is declared in this class but the fields of the channel in its base, so they can be put
// under it only here. It starts unfolded.
xCrownBridgeAbutmentsParams::xCrownBridgeAbutmentsParams() {
    for (params::Element* const number : Numbers()) number->Group = ScrewAccess.ChildrenGroup;
    HelpAside.Group = Type.Group = ScrewAccess.ChildrenGroup;
    ScrewAccess.Expanded = true;
}

// The range of the angle depends on the kind, and is set before the angle itself: up to 3 in steps
// of 0.5 for Telescopic, up to 30 in steps of 1 for the others. No control holds the kind, which
// is why GetShape has to be told it.
void xCrownBridgeAbutmentsParams::ShowShape(const TAbutmentParams& shape) {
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
}

// ShowWhatCounts comes last because it reads Shape, FlatTop and ExtendTube from the controls that
// ShowShape fills.
void xCrownBridgeAbutmentsParams::Show(const abutments::Plan& plan, const xImplantLibraryEntry* implant) {
    ShowShape(plan.params);
    ShowChannel(plan.channel, implant);
    ShowWhatCounts(plan);
}

void xCrownBridgeAbutmentsParams::ShowWhatCounts(const abutments::Plan& plan) {
    const TAbutmentKind kind = plan.params.Kind;
    const bool anatomical = kind == TAbutmentKind::Anatomical;
    // Help5 is left out on purpose: it depends on the number of abutments, and NameButtons decides
    // it.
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
    // Hidden on each call, whatever the plan says, so whoever wants to show the list has to do it
    // after this.
    SetFlatTopsVisible(false);
    SetRedrawSelectedFlatTopVisible(false);
    SetShapeRotationVisible(Shape.Selected == static_cast<int>(TAbutmentShape::Angular));
    const bool open = plan.type == 0;
    SetScrewAccessVisible(open);
    SetTubeThicknessVisible(open);
    SetExtendTubeVisible(open);
    // The base's method has to be named in full, since the one of the same name in this class
    // hides it.
    xScrewChannelParams::ShowWhatCounts(plan.channel, open);
    SetToleranceOffsetVisible(open && ExtendTube.Value);
}

TAbutmentParams xCrownBridgeAbutmentsParams::GetShape(TAbutmentKind kind) const {
    TAbutmentParams shape;
    shape.Kind = kind;
    shape.ShrinkValue = ShrinkValue.Value;
    // Kinds other than Anatomical count as flat whatever the switch says, as it is hidden for
    // them. Anatomical with the switch off gives false, Telescopic with it off still gives true.
    shape.FlatTop = kind != TAbutmentKind::Anatomical || FlatTop.Value;
    shape.Diameter = Diameter.Value;
    shape.Angle = Angle.Value;
    shape.BottomRadius = BottomRadius.Value;
    shape.TopRadius = TopRadius.Value;
    // Holds because the items of Shape are 0, 1 and 2 in that order, so place and value are the
    // same number. They have to stay in step with TAbutmentShape.
    shape.Shape = static_cast<TAbutmentShape>(Shape.Selected);
    shape.ShapeRotation = ShapeRotation.Value;
    shape.TubeThickness = TubeThickness.Value;
    shape.ExtendTube = ExtendTube.Value;
    return shape;
}

// The switch for the tube takes isOpen here, while the plan's own ExtendTube decides whether it is
// visible at all. The visibility set after ShowWhatCounts overrides what that has just shown for
// an open channel, so these lines can't move above it.
void xCrownBridgeAbutmentsParams::ShowUnderCrown(const abutments::Plan& plan, bool isOpen) {
    ShowShape(plan.params);
    SetExtendTubeEmit(isOpen, false);
    ShowWhatCounts(plan);
    SetScrewAccessVisible(false);
    xScrewChannelParams::ShowWhatCounts(plan.channel, false);
    SetToleranceOffsetVisible(false);
    SetTubeThicknessVisible(plan.params.ExtendTube);
    SetExtendTubeVisible(plan.params.ExtendTube);
    SetSetInsertDirectionFromViewVisible(false);
}

// Items and texts run in parallel, one pair for each material offered. Without an implant both
// stay empty, which hides the title and the choice.
void xCrownBridgeAbutmentsParams::ShowMaterials(const xAbutmentMaterials& known, const xImplantLibraryEntry* implant) {
    std::vector<int> items;
    std::vector<QString> texts;
    if (implant)
        for (const TAbutmentMaterial material : known.GetOffered(*implant)) {
            items.push_back(static_cast<int>(material));
            texts.push_back(GetAbutmentMaterialText(material));
        }
    SetMaterialTitleVisible(!items.empty());
    SetMaterialVisible(!items.empty());
    SetMaterialItems(items, texts);
    Material.Selected = 0;
    // Find searches the items, so they have to be set before. A negative result becomes 0, the
    // first material offered.
    if (implant && implant->material) Material.Selected = std::max(0, Material.Find(*implant->material));
    NotifyMaterialAllChanged();
}

void xCrownBridgeAbutmentsParams::NameButtons(bool anatomical, bool several) {
    ApplyToSelected.Label = anatomical ? several ? tr("Shrink Selected") : tr("Shrink")
                            : several ? tr("Apply To Selected")
                                       : tr("Apply");
    // The comma keeps both labels under the one condition; for other kinds they stay as declared.
    if (anatomical) ApplyToAll.Label = tr("Shrink All"), Angle.Label = tr("Shrink Angle");
    SetApplyToAllVisible(several);
    SetHelp5Visible(several);
}

void xEditEmergencyProfilesParams::ShowLimits(const std::vector<Limit>& limits) {
    // Limits are told apart by place alone: the diameter first, then the height. Any other number
    // of them hides the labels and returns before either is read.
    const bool known = limits.size() == 2;
    SetAbutmentConstraintsVisible(known);
    SetGingivalMarginDiameterLimitVisible(known);
    SetGingivalMarginHeightLimitVisible(known);
    if (!known) return;
    SetGingivalMarginDiameterLimitText(TextOf(limits[0]));
    SetGingivalMarginHeightLimitText(TextOf(limits[1]));
}

void xCrownBridgeAbutmentsParams::ShowLimits(const std::vector<AbutmentWorkflow::Limit>& limits) {
    // Labels are filled from the front, and those beyond the last limit are hidden with their old
    // text. Four limits fill Limit0 to Limit3 and hide the other two; a seventh would not be
    // shown.
    const auto show = [&](std::size_t i, auto visible, auto text) {
        (this->*visible)(i < limits.size());
        if (i < limits.size()) (this->*text)(TextOf(limits[i]));
    };
    using Params = xCrownBridgeAbutmentsParams;
    SetAbutmentConstraintsVisible(!limits.empty());
    show(0, &Params::SetLimit0Visible, &Params::SetLimit0Text);
    show(1, &Params::SetLimit1Visible, &Params::SetLimit1Text);
    show(2, &Params::SetLimit2Visible, &Params::SetLimit2Text);
    show(3, &Params::SetLimit3Visible, &Params::SetLimit3Text);
    show(4, &Params::SetLimit4Visible, &Params::SetLimit4Text);
    show(5, &Params::SetLimit5Visible, &Params::SetLimit5Text);
}
