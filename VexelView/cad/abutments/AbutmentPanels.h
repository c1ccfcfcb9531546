#pragma once

#include "VexelCAD/io/implants/xAbutmentMaterials.h"
#include "VexelView/cad/abutments/AbutmentPanel.h"
#include "VexelView/cad/abutments/AbutmentParams.h"
#include "VexelView/cad/abutments/FlatTopsList.h"

class GumLines;
class TMainForm;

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

    const xAbutmentMaterials m_materials;
    int m_chosenNotch = -1;
    xCrownBridgeAbutmentsParams m_params;
    FlatTopsList m_flatTops;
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
