/*
 * Declares what a user can set for the emergence profile and for the abutment itself, each as a
 * set of parameters with its default and range. The second set extends the parameters of the screw
 * channel and serves several kinds of abutment at once, so much of its work is hiding what doesn't
 * apply. A caller shows a plan, lets the user change the controls, and asks GetShape for the
 * result. Limits and materials are handed in from outside; nothing here works them out.
 */
#pragma once

#include "VexelCAD/reconstructions/abutments/AbutmentWorkflow.h"
#include "VexelView/cad/abutments/xScrewChannelParams.h"

// Passed by reference alone, so its name is enough here; the source file includes the definition.
class xAbutmentMaterials;

// The labels of the two limits have no text of their own until ShowLimits gets exactly two limits,
// the diameter before the height.
class xEditEmergencyProfilesParams : public QObject {
    Q_OBJECT
    PARAM_LABEL(Help0, QObject::tr("Move in view plane: SHIFT + Left Mouse Button (LMB)"), 0)
    PARAM_LABEL(Help1, QObject::tr("Move adjacent: CTRL + LMB"), 1)
    PARAM_LABEL(Help2, QObject::tr("Move all: CTRL + Hover Curve + LMB"), 2)
    PARAM_NUMBER(float, TopShape, QObject::tr("Top Shape"), "", 0, -3, 3, 0.25f, 3)
    PARAM_NUMBER(float, BottomShape, QObject::tr("Bottom Shape"), "", 0, -3, 3, 0.25f, 4)
    PARAM_BUTTON(ApplyToAll, QObject::tr("Apply To All"), 5)
    PARAM_LABEL(AbutmentConstraints, QObject::tr("Abutment Constraints"), 6)
    PARAM_LABEL(GingivalMarginDiameterLimit, "", 7)
    PARAM_LABEL(GingivalMarginHeightLimit, "", 8)

public:
    /// Those that the profile decides; without any they are hidden.
    void ShowLimits(const std::vector<AbutmentWorkflow::Limit>& limits);
};

/// Of both kinds of abutment: each shows what it knows.
class xCrownBridgeAbutmentsParams : public xScrewChannelParams {
    Q_OBJECT
    PARAM_LABEL(Help0, QObject::tr("Move adjacent: CTRL + Left Mouse Button (LMB)"), 0)
    PARAM_LABEL(Help1, QObject::tr("Move all: Hover Curve + CTRL + LMB"), 1)
    PARAM_LABEL(Help2, QObject::tr("Move all upward levels: Hover Curve + CTRL + SHIFT + LMB"), 2)
    PARAM_LABEL(Help3, QObject::tr("Insert point: Hover Curve + LMB"), 3)
    PARAM_LABEL(Help4, QObject::tr("Remove point: CTRL + LMB"), 4)
    PARAM_LABEL(HelpPlanes0, QObject::tr("Move in view plane: SHIFT + Left Mouse Button"), 4)
    PARAM_LABEL(HelpPlanes1, QObject::tr("Remove: CTRL + Left Mouse Button"), 5)
    PARAM_LABEL(Help5, QObject::tr("Change active: Hover Abutment/Annotation + LMB"), 5)
    PARAM_LABEL(Help6, QObject::tr("Rotate all upward levels: Hover Curve + ALT + SHIFT + LMB"), 6)
    PARAM_LABEL(Constraints, QObject::tr("Movement Constraints"), 6)
    PARAM_BUTTON(Vertical, QObject::tr("Vertical"), 6)
    PARAM_BUTTON(Horizontal, QObject::tr("Horizontal"), 6)
    PARAM_COMBOBOX(Shape, QObject::tr("Abutment Shape"), {0, 1, 2},
                   {QObject::tr("Standard"), QObject::tr("Cylindrical"), QObject::tr("Angular")}, 0, 11)
    PARAM_NUMBER(float, ShapeRotation, QObject::tr("Shape Rotation"), QString(QChar(0xb0)), 0, -180, 180, 1, 12)
    PARAM_NUMBER(float, Diameter, QObject::tr("Diameter"), "mm", 0.8f, 0, 2, 0.1f, 13)
    PARAM_NUMBER(float, ShrinkValue, QObject::tr("Shrink Value"), "mm", 0.8f, 0, 5, 0.1f, 13)
    PARAM_NUMBER(float, Angle, QObject::tr("Angle"), QString(QChar(0xb0)), 0, 0, 30, 1, 14)
    PARAM_NUMBER(float, TubeThickness, QObject::tr("Tube Thickness"), "mm", 0.2f, 0, 0.5f, 0.01f, 17)
    PARAM_NUMBER(float, BottomRadius, QObject::tr("Bottom Radius"), "mm", 0.5f, 0.05f, 2, 0.05f, 15)
    PARAM_NUMBER(float, TopRadius, QObject::tr("Top Radius"), "mm", 0.5f, 0.05f, 1, 0.05f, 16)
    PARAM_SWITCH(FlatTop, QObject::tr("Flat Top"), false, 7)
    PARAM_LIST(FlatTops, QObject::tr("Flat Tops"), {}, {}, -1, 8)
    PARAM_BUTTON(Add, QObject::tr("Add"), 9)
    PARAM_BUTTON(RedrawSelectedFlatTop, QObject::tr("Redraw Selected"), 10)
    PARAM_BUTTON(RemoveAll, QObject::tr("Remove All"), 9)
    PARAM_SWITCH(ExtendTube, QObject::tr("Extend Tube"), true, 18)
    PARAM_BUTTON(ApplyToSelected, QObject::tr("Apply To Selected"), 19)
    PARAM_BUTTON(ApplyToAll, QObject::tr("Apply To All"), 20)
    PARAM_BUTTON(SetInsertDirectionFromView, QObject::tr("Set Insert Direction From View"), 21)
    PARAM_BUTTON(ModifyEmergenceProfiles, QObject::tr("Modify Emergence Profiles"), 22)
    PARAM_LABEL(MaterialTitle, QObject::tr("Material"), 23)
    PARAM_COMBOBOX(Material, "", {}, {}, 0, 24)
    PARAM_COLLAPSIBLE(ScrewAccess, QObject::tr("Screw Access"), TParamsGroup(1), 25)
    PARAM_LABEL(AbutmentConstraints, QObject::tr("Abutment Constraints"), 37)
    PARAM_LABEL(Limit0, "", 38)
    PARAM_LABEL(Limit1, "", 39)
    PARAM_LABEL(Limit2, "", 40)
    PARAM_LABEL(Limit3, "", 41)
    PARAM_LABEL(Limit4, "", 42)
    PARAM_LABEL(Limit5, "", 43)

public:
    // Sets up the fold of the screw access and leaves values at the defaults declared above, such
    // as 0.8 mm for ShrinkValue, until a plan is shown.
    xCrownBridgeAbutmentsParams();
    /// Within what the implant's library allows.
    void Show(const abutments::Plan& plan, const xImplantLibraryEntry* implant);
    /// Of an abutment under a crown whose channel has a step of its own.
    void ShowUnderCrown(const abutments::Plan& plan, bool isOpen);
    // Has room for six, in the order given; with none, the heading is hidden too. The texts are
    // fixed when this is called, so it has to be called again once the limits change.
    void ShowLimits(const std::vector<AbutmentWorkflow::Limit>& limits);
    /// Those that the implant's maker offers; null: no implant, and nothing to choose.
    void ShowMaterials(const xAbutmentMaterials& known, const xImplantLibraryEntry* implant);
    /// The buttons are named after what they do, and after whether there is more than one abutment.
    void NameButtons(bool anatomical, bool several);
    // What the controls say now, as the counterpart of ShowShape. The kind has to be the one of
    // the plan that was shown, because it decides whether the FlatTop switch is heeded.
    TAbutmentParams GetShape(TAbutmentKind kind) const;

private:
    // Sets values and the range of the angle, but no visibility, so ShowWhatCounts has to follow.
    // The range declared for Angle, 0 to 30, is narrowed here for telescopic abutments.
    void ShowShape(const TAbutmentParams& shape);
    // Diameter and ShrinkValue share one number above, and this shows just one of them: Diameter
    // for Telescopic, ShrinkValue otherwise. It hides the base's method of the same name, which
    // takes a channel instead of a plan.
    void ShowWhatCounts(const abutments::Plan& plan);
};
