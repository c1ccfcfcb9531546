#pragma once

#include "VexelCAD/tools/params/declare.h"
#include "VexelView/cad/stackedguides/StackedPanel.h"

class PlacedList;
class xVadoraPluginConnectingConesWidget;

class xVadoraPluginConnectingConesParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, TopRadius, QObject::tr("Top Radius"), "mm", 1.5f, 0.1f, 20, 0.1f, 1)
    PARAM_NUMBER(float, BottomRadius, QObject::tr("Bottom Radius"), "mm", 2, 0.1f, 20, 0.1f, 2)
    PARAM_NUMBER(float, Height, QObject::tr("Height"), "mm", 6, 0.1f, 20, 0.1f, 3)
    PARAM_BUTTON(ApplyToAll, QObject::tr("Apply To All"), 4)
    PARAM_NUMBER(float, ConesTolerance, QObject::tr("Cones Tolerance"), "mm", 0.2f, 0.01f, 5, 0.01f, 5)
    PARAM_BUTTON(AddConnectingCone, QObject::tr("Add Connecting Cone"), 6)
    PARAM_BUTTON(RemoveLastConnectingCone, QObject::tr("Remove Last Connecting Cone"), 7)
    PARAM_BUTTON(RemoveSelectedConnectingCone, QObject::tr("Remove Selected Connecting Cone"), 8)
    PARAM_BUTTON(RemoveAllConnectingCones, QObject::tr("Remove All Connecting Cones"), 9)
};

/// The cones by which the carrier guide holds the prosthesis.
class ConesPanel : public StackedPanel {
public:
    ConesPanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent);
    ~ConesPanel() override;

private:
    /// Lets the user drag the cones, unless he sculpts.
    void StartTool();
    /// Lets a cone follow the mouse until it is put down: a new one, or that in the list's row, taken `aside` of its
    /// middle.
    void Place(xVadoraPluginConnectingConesWidget& tool, int row, const ml::vec3d& aside = {});
    void Put(int row, const ml::vec3d& place);
    void Resize(bool all);
    void Apply(const QString& what, const std::vector<StackedCone>& cones);
    void Follow();
    stacked::TVadoraPluginConnectingConeParams Sizes() const {
        return {m_params.Height.Value, m_params.BottomRadius.Value, m_params.TopRadius.Value};
    }

    xVadoraPluginConnectingConesParams m_params;
    PlacedList* m_list = nullptr;
};
