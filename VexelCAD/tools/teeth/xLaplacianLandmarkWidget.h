#pragma once

#include <set>

#include "VexelCAD/tools/params/declare.h"
#include "VexelCAD/tools/teeth/xTeethSetupWidget.h"

class xLaplacianLandmarkWidgetParams : public QObject {
    Q_OBJECT
    PARAM_SWITCH(KeepInContanct, QObject::tr("Resolve Collisions"), false, 0)
    PARAM_SWITCH(Mirror, QObject::tr("Mirror"), false, 1)
    PARAM_SWITCH(RigidMode, QObject::tr("Rigid Mode"), false, 2)
    PARAM_LABEL(Help, QObject::tr("Help"), 3)
    PARAM_LABEL(HelperTemplate1, QObject::tr("SHIFT + LMB on anchor points to select/deselect"), 4)
    PARAM_LABEL(HelperTemplate2, QObject::tr("Use CTRL to move all teeth"), 5)
};

/// Drags one tooth of an arch, which follows smoothly. A ball beside each tooth shows whether it is an anchor, which
/// stays.
class xLaplacianLandmarkWidget : public xTeethSetupWidget {
public:
    static constexpr TTool Kind{181};

    explicit xLaplacianLandmarkWidget(xMeshLabel* tooth);

    QString GetLabel() const override { return QObject::tr("Anatomical Mode"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;

private:
    void OnTeethSet() override { ShowOptions(); }
    /// A rigid arch goes alone, and nothing in it can collide.
    void ShowOptions();
    /// With the anchors beside the teeth.
    void OnPlaced(std::span<const teeth::RowTooth> row) override;
    void Move(std::vector<teeth::RowTooth>& row, const teeth::ToothPose& moved) override;
    void ToggleAnchor(int tooth);

    xLaplacianLandmarkWidgetParams m_params;
    std::set<int> m_anchors;  ///< by their numbers
    bool m_all = false;       ///< the arch is dragged as a whole
    vtkNew<vtkPolyData> m_free, m_fixed;
    ToolActors m_balls;
};

class xTransformTeethChainParams : public QObject {
    Q_OBJECT
    PARAM_LABEL(WidgetOptions, QObject::tr("Widget Options"), 0)
    PARAM_SWITCH(ActivateWidget, QObject::tr("Activate Widget"), true, 1)
    PARAM_SWITCH(ReOrientateWidget, QObject::tr("Re-Orientate Widget"), false, 2)
};

/// Turns, shifts and scales all teeth of a jaw together.
class xReorientateTeethChainWidget : public xTeethSetupWidget {
public:
    static constexpr TTool Kind{3};

    explicit xReorientateTeethChainWidget(xMeshLabel* tooth);
    QString GetLabel() const override { return QObject::tr("Reorientate Teeth"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }

private:
    void ShowHandles();
    void Move(std::vector<teeth::RowTooth>& row, const teeth::ToothPose& moved) override;

    xTransformTeethChainParams m_params;
};
