#pragma once

#include "VexelCAD/reconstructions/crowns/CutSteps.h"
#include "VexelCAD/tools/area/xAreaSelectionWidget.h"
#include "VexelView/cad/crowns/xCrownBridgeCutIntersectionsPlaneController.h"

class xCrownBridgeCutIntersectionsParams : public QObject {
    Q_OBJECT
    PARAM_SWITCH(DefineArea, QObject::tr("Define Cutting Area"), false, 1)
    PARAM_NUMBER(float, ToolSize, QObject::tr("Tool Size"), "mm", 10, 1, 15, 0.5f, 2)
    PARAM_SWITCH(FromView, QObject::tr("From View"), false, 3)
    PARAM_BUTTON(ResetArea, QObject::tr("Reset Area"), 4)
    PARAM_BUTTON(SelectAll, QObject::tr("Select All"), 4)
    PARAM_SWITCH(ProtectCutSurface, QObject::tr("Protect Cut Surface"), false, 5)
    PARAM_NUMBER(float, Offset, QObject::tr("Offset"), "mm", 0, -2, 2, 0.01f, 6)
    PARAM_NUMBER(float, Roundness, QObject::tr("Cut Roundness"), "mm", 0.1f, 0, 1, 0.01f, 7)
    PARAM_BUTTON(FlipDirection, QObject::tr("Flip Direction"), 8)
    PARAM_BUTTON(Cut, QObject::tr("Cut"), 9)
};

/// Where and how crowns are cut, with the part of a scan that counts painted on it. The panel that starts it says for
/// which cut, and does the rest.
class xCrownBridgeSelectAreaCutIntersectionsWidget : public xWidget {
public:
    static constexpr TTool Kind{54};

    explicit xCrownBridgeSelectAreaCutIntersectionsWidget(xMeshLabel* scan);

    void Begin(TCutIntersections kind, const std::vector<float>& area, float offset);
    /// Begins the cut with a plane through these crowns, whose teeth point to `up`.
    void BeginPlane(std::vector<vtkActor*> crowns, const ml::vec3d& up);
    TCutIntersections GetCut() const { return m_kind; }
    /// Nothing when it is as it was.
    std::optional<std::vector<float>> TakeArea();
    std::function<void(bool)> Painting;  ///< begins and ends
    std::function<void(const CrownWorkflow::CutParams&)> Cut;

    QString GetLabel() const override;
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool OnKeyPress(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseWheel(double steps, TModifierKeys keys, xViewWidget* view) override;

private:
    void ShowArea();

    xCrownBridgeCutIntersectionsParams m_params;
    xAreaSelectionWidget m_brush;
    xCrownBridgeCutIntersectionsPlaneController* m_plane = nullptr;  ///< one of the parts
    std::vector<float> m_before;
    TCutIntersections m_kind = TCutIntersections::Approximal;
};
