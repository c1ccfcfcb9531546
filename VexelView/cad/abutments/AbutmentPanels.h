#pragma once

#include "VexelCAD/io/implants/xAbutmentMaterials.h"
#include "VexelCAD/tools/params/declare.h"
#include "VexelView/cad/abutments/AbutmentPanel.h"
#include "VexelView/cad/abutments/xScrewChannelParams.h"

class GumLines;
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

    ~EmergencePanel() override;

private:
    void Follow() override;
    void SetShape();
    /// The user draws where the abutment leaves the gum, instead of moving what was found there.
    void SetTracing(bool on);
    void Trace();

    xEditEmergencyProfilesParams m_params;
    QWidget* m_shape;
    GumLines* m_lines;
    QToolButton* m_trace;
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
    xCrownBridgeAbutmentsParams();
    /// Within what the implant's library allows.
    void Show(const abutments::Plan& plan, const xImplantLibraryEntry* implant);
    TAbutmentParams GetShape(TAbutmentKind kind) const;

private:
    void ShowWhatCounts(const abutments::Plan& plan);
};

class xAbutmentNotchParams : public QObject {
    Q_OBJECT
    PARAM_COLLAPSIBLE(Notch, QObject::tr("Abutment Notch"), TParamsGroup(1), 1)
    PARAM_LABEL(Help1, QObject::tr("Change active: Hover Abutment/Annotation + Left Mouse Button"), 1)
    PARAM_SWITCH(Subtract, QObject::tr("Subtract"), true, 2)
    PARAM_NUMBER(float, Height, QObject::tr("Height"), "mm", 4, 0.1f, 20, 0.1f, 3)
    PARAM_NUMBER(float, Width, QObject::tr("Width"), "mm", 3, 0.1f, 15, 0.1f, 4)
    PARAM_NUMBER(float, Thickness, QObject::tr("Thickness"), "mm", 1, 0, 2, 0.05f, 5)
    PARAM_NUMBER(float, Roundness, QObject::tr("Roundness"), "mm", 0.5f, 0.1f, 2, 0.05f, 6)
    PARAM_NUMBER(float, CutRoundness, QObject::tr("Cut Roundness"), "mm", 0, 0, 0.5f, 0.01f, 7)
    PARAM_BUTTON(ApplyToAll, QObject::tr("Apply To All Visible Notches"), 8)
    PARAM_BUTTON(AddNotch, QObject::tr("Add Notch"), 10)
    PARAM_SWITCH(AlignedToInsertionAxis, QObject::tr("Aligned To Insertion Axis"), true, 11)
    PARAM_BUTTON(RemoveLastNotch, QObject::tr("Remove Last Notch"), 12)
    PARAM_BUTTON(RemoveSelectedNotch, QObject::tr("Remove Selected Notch"), 13)
    PARAM_BUTTON(RemoveAllNotches, QObject::tr("Remove All Notches"), 14)

public:
    /// Without what only those need who let the user choose among notches.
    xAbutmentNotchParams();
    /// What can be done now, with several notches to choose from.
    void ShowWhatCounts(bool placing, bool any, bool chosen);
    void Show(const TAbutmentNotchParams& notch);
    TAbutmentNotchParams Get() const;
    /// The user has changed what Get returns.
    void OnChanged(const std::function<void()>& call);
};

/// The part of each abutment above its margin, and the channel of its screw.
class AbutmentsPanel : public RingsPanel {
public:
    AbutmentsPanel(AbutmentReconstruction& workflow, QWidget* parent);

private:
    void Follow() override;
    void OnChosen(int notch) override;
    void Apply(std::optional<int> tooth);
    void SetDirectionFromView();
    void ChangeChannel();
    void EditProfile() override;
    void BindNotches();
    using NotchChange = std::function<void(::Design& design, AbutmentPlans& plans)>;
    void ChangeNotches(const QString& what, const NotchChange& change, int chosen);
    /// The next press on the abutment puts a notch there.
    void SetPlacing(bool on);
    void ShowBend();
    void ShowPlanes();
    void SetPlanes(const QString& what, std::vector<abutments::FlatTop> planes);
    void RemovePlane(int plane);
    void ChoosePlane(int plane);
    void ShowMaterials(const xImplantLibraryEntry* implant);

    const xAbutmentMaterials m_materials;
    const bool m_withList;  ///< of the flat tops
    int m_chosenNotch = -1;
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
