#pragma once

#include "VexelCAD/tools/params/declare.h"
#include "VexelView/cad/abutments/AbutmentPanel.h"

class TMainForm;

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
};

/// The way of each abutment through the gum.
class EmergencePanel : public RingsPanel {
public:
    EmergencePanel(AbutmentReconstruction& workflow, QWidget* parent);

private:
    void Follow() override;
    void SetShape();

    xEditEmergencyProfilesParams m_params;
};

/// Of both kinds of abutment: each shows what it knows.
class xCrownBridgeAbutmentsParams : public QObject {
    Q_OBJECT
    PARAM_LABEL(Help0, QObject::tr("Move adjacent: CTRL + Left Mouse Button (LMB)"), 0)
    PARAM_LABEL(Help1, QObject::tr("Move all: Hover Curve + CTRL + LMB"), 1)
    PARAM_LABEL(Help2, QObject::tr("Move all upward levels: Hover Curve + CTRL + SHIFT + LMB"), 2)
    PARAM_LABEL(Help3, QObject::tr("Insert point: Hover Curve + LMB"), 3)
    PARAM_LABEL(Help4, QObject::tr("Remove point: CTRL + LMB"), 4)
    PARAM_LABEL(Help6, QObject::tr("Rotate all upward levels: Hover Curve + ALT + SHIFT + LMB"), 6)
    PARAM_COMBOBOX(Shape, QObject::tr("Abutment Shape"), {0, 1, 2},
                   {QObject::tr("Standard"), QObject::tr("Cylindrical"), QObject::tr("Angular")}, 0, 8)
    PARAM_NUMBER(float, ShapeRotation, QObject::tr("Shape Rotation"), QString(QChar(0xb0)), 0, -180, 180, 1, 9)
    PARAM_NUMBER(float, Diameter, QObject::tr("Diameter"), "mm", 0.8f, 0, 2, 0.1f, 10)
    PARAM_NUMBER(float, ShrinkValue, QObject::tr("Shrink Value"), "mm", 0.8f, 0, 5, 0.1f, 10)
    PARAM_NUMBER(float, Angle, QObject::tr("Angle"), QString(QChar(0xb0)), 0, 0, 30, 1, 11)
    PARAM_NUMBER(float, TubeThickness, QObject::tr("Tube Thickness"), "mm", 0.2f, 0, 0.5f, 0.01f, 12)
    PARAM_SWITCH(FlatTop, QObject::tr("Flat Top"), false, 7)
    PARAM_SWITCH(ExtendTube, QObject::tr("Extend Tube"), true, 13)
    PARAM_BUTTON(ApplyToSelected, QObject::tr("Apply To Selected"), 14)
    PARAM_BUTTON(ApplyToAll, QObject::tr("Apply To All"), 15)
    PARAM_BUTTON(SetInsertDirectionFromView, QObject::tr("Set Insert Direction From View"), 16)
    PARAM_COLLAPSIBLE(ScrewAccess, QObject::tr("Screw Access"), TParamsGroup(1), 17)
    PARAM_COMBOBOX(Type, QObject::tr("Type"), {0, 1}, {QObject::tr("Slot"), QObject::tr("Inclined")}, 0, 18)
    PARAM_NUMBER(float, SlotDiameter, QObject::tr("Diameter"), "mm", 3, 0.1f, 30, 0.01f, 19)
    PARAM_NUMBER(float, Inclination, QObject::tr("Inclination"), QString(QChar(0xb0)), 0, -30, 30, 1, 20)
    PARAM_NUMBER(float, Rotation, QObject::tr("Rotation"), QString(QChar(0xb0)), 0, -180, 180, 1, 21)
    PARAM_NUMBER(float, TopDiameter, QObject::tr("Top Diameter"), "mm", 2.55f, 0.1f, 30, 0.1f, 22)
    PARAM_NUMBER(float, TransitionHeight, QObject::tr("Transition Height"), "mm", 8, 0.1f, 10, 0.1f, 23)
    PARAM_NUMBER(float, BottomHeight, QObject::tr("Bottom Height"), "mm", 0.1f, 0.1f, 10, 0.1f, 24)
    PARAM_NUMBER(float, BottomDiameter, QObject::tr("Bottom Diameter"), "mm", 3.5f, 0.1f, 30, 0.1f, 25)
    PARAM_NUMBER(float, OvalizationLength, QObject::tr("Ovalization Length"), "mm", 0, 0, 10, 0.1f, 26)
    PARAM_NUMBER(float, VerticalOffset, QObject::tr("Vertical Offset"), "mm", 0, -1, 4, 0.1f, 26)
    PARAM_NUMBER(float, ToleranceOffset, QObject::tr("Tolerance Offset"), "mm", 0.02f, -0.5f, 0.5f, 0.01f, 27)
    PARAM_LABEL(AbutmentConstraints, QObject::tr("Abutment Constraints"), 28)
    PARAM_LABEL(Limit0, "", 29)
    PARAM_LABEL(Limit1, "", 30)
    PARAM_LABEL(Limit2, "", 31)
    PARAM_LABEL(Limit3, "", 32)
    PARAM_LABEL(Limit4, "", 33)
    PARAM_LABEL(Limit5, "", 34)

public:
    xCrownBridgeAbutmentsParams();
    void Show(const abutments::Plan& plan, float steepest);
    TAbutmentParams GetShape(TAbutmentKind kind) const;
    TPillarParams GetChannel() const;

private:
    void ShowWhatCounts(TAbutmentKind kind);
};

class xAbutmentNotchParams : public QObject {
    Q_OBJECT
    PARAM_COLLAPSIBLE(Notch, QObject::tr("Abutment Notch"), TParamsGroup(1), 1)
    PARAM_SWITCH(Subtract, QObject::tr("Subtract"), true, 2)
    PARAM_NUMBER(float, Height, QObject::tr("Height"), "mm", 4, 0.1f, 20, 0.1f, 3)
    PARAM_NUMBER(float, Width, QObject::tr("Width"), "mm", 3, 0.1f, 15, 0.1f, 4)
    PARAM_NUMBER(float, Thickness, QObject::tr("Thickness"), "mm", 1, 0.1f, 2, 0.05f, 5)
    PARAM_NUMBER(float, Roundness, QObject::tr("Roundness"), "mm", 0.5f, 0.1f, 2, 0.05f, 6)
    PARAM_BUTTON(AddNotch, QObject::tr("Add Notch"), 7)
    PARAM_BUTTON(RemoveLastNotch, QObject::tr("Remove Last Notch"), 8)

public:
    explicit xAbutmentNotchParams(const TAbutmentNotchParams& last);
    TAbutmentNotchParams Get() const;
};

/// The part of each abutment above its margin, and the channel of its screw.
class AbutmentsPanel : public RingsPanel {
public:
    AbutmentsPanel(AbutmentReconstruction& workflow, QWidget* parent);

private:
    void Follow() override;
    void Apply(std::optional<int> tooth);
    void SetDirectionFromView();
    void ChangeChannel();

    xCrownBridgeAbutmentsParams m_params;
    xAbutmentNotchParams m_notch;
};

/// The finished bodies, and their files for milling.
class AbutmentFinishPanel : public AbutmentPanel {
public:
    AbutmentFinishPanel(AbutmentReconstruction& workflow, TMainForm& form, QWidget* parent);
    ~AbutmentFinishPanel() override;

private:
    void Follow() override;
    /// The crowns, once there are any.
    xMeshLabel* Shaped() const;
    void ProtectFit() const;
};

void RegisterAbutmentPanels();
