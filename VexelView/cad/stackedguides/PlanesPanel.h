/*
 * Declares the page for the osteotomy plane and the heights of the guides. The controls hold what
 * the user enters, while the design stays the one source: values go there first and are then read
 * back into the controls.
 */
#pragma once

#include "VexelCAD/tools/params/declare.h"
#include "VexelView/cad/stackedguides/StackedPanel.h"

class QLabel;

// The defaults and ranges here are only a start. The panel's constructor changes some of them by
// the kind of set.
class xVadoraPluginCuttingPlanesParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(ImportFromPlanner, QObject::tr("Import From Planner"), 0)
    PARAM_BUTTON(SnapToObject, QObject::tr("Snap To Object"), 1)
    PARAM_BUTTON(SetNewOsteotomyPlane, QObject::tr("Set New Osteotomy Plane"), 2)
    PARAM_ACTIVE_TOOL(ActiveTool, 3)
    PARAM_SWITCH(LowProfileCarrierGuide, QObject::tr("Low Profile Carrier Guide"), false, 4)
    PARAM_LABEL(CarrierThicknessLabel, QString(), 5)
    PARAM_NUMBER(float, CarrierThickness, QObject::tr("Carrier Guide Thickness"), "mm", 3, 0.1f, 50, 0.05f, 6)
    PARAM_NUMBER(float, PlatformThickness, QObject::tr("Occlusal of Fixation Base"), "mm", 1.25f, 0.1f, 50, 0.05f, 7)
    PARAM_NUMBER(float, OsteotomyThickness, QObject::tr("Fixation Base Thickness"), "mm", 4, 0.1f, 50, 0.05f, 8)
    PARAM_NUMBER(float, BoneModelHeight, QObject::tr("Bone Model Height"), "mm", 17, 1, 50, 0.1f, 9)
    PARAM_BUTTON(RestoreDefaultSettings, QObject::tr("Restore Default Settings"), 10)
};

/// Down to where the bone is taken away, and how far from there the guides reach.
class PlanesPanel : public StackedPanel {
public:
    PlanesPanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent);
    ~PlanesPanel() override;

private:
    void AddBone();
    void Click();
    /// Lays the level where that plane lies; null changes nothing.
    void Lay(const QString& what, const MeshPtr& plane);
    void Take();
    void Show();
    // Call it after each change of the plane, the heights or the bone.
    void Follow();

    xVadoraPluginCuttingPlanesParams m_params;
    // Made by AddBone, shown or hidden by Follow, which needs it to exist.
    QLabel* m_open = nullptr;
};
