#pragma once

#include "VexelCAD/tools/cutting/xMeshCutByAreaWidget.h"
#include "VexelCAD/tools/repair/SplineHandles.h"
#include "VexelCAD/tools/repair/xBorderEditWidget.h"

class xBoundaryEdgesExtensionParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(AddFreeExtensionCurve, QObject::tr("Add Free Extension Curve"), 0)
    PARAM_BUTTON(AddBoundaryExtensionCurve, QObject::tr("Add Boundary Extension Curve"), 1)
    PARAM_BUTTON(AcceptExtensionCurve, QObject::tr("Accept"), 2)
    PARAM_BUTTON(RejectExtensionCurve, QObject::tr("Reject"), 2)
    PARAM_SWITCH(CardinalBasis, QObject::tr("Round Edges"), false, 3)
    PARAM_BUTTON(SelectExtensionBoundary, QObject::tr("Select Extension Boundary"), 4)
    PARAM_BUTTON(AcceptExtensionBoundary, QObject::tr("Accept"), 5)
    PARAM_BUTTON(RejectExtensionBoundary, QObject::tr("Reject"), 5)
};

/// Extends a mesh from chosen borders to a closed curve in space: one drawn on the view, or one that starts as the
/// longest border. The new surface is shown before it is accepted.
class xBoundaryEdgesExtensionWidget : public xBorderEditWidget {
public:
    static constexpr TTool Kind{146};

    explicit xBoundaryEdgesExtensionWidget(xMeshLabel* object);

    SplineHandles& GetTarget() { return m_target; }

    QString GetLabel() const override { return QObject::tr("Boundary Extension"); }
    TWidgetParams GetParams() override;

private:
    enum class Stage { Start, Drawing, Target, Choosing };
    void OnDetected() override;
    void OnSelectionChanged() override { ShowBands(); }
    void Enter(Stage stage);
    void TakePolygon();
    void TakeBorder();
    void ShowBands();
    /// From the border to the curve; in the object's frame. Without triangles where the curve lies on the border.
    xPolyDataPtr MakeBand(const Border& border) const;
    /// Whether the curve began as this border, and a part of it still lies there.
    bool IsBent(const Border& border) const;
    /// How near to the surface a place still lies on it, in the object's frame.
    float FindStill(const Border& border) const;
    /// What lies between the border and a line that was bent from it.
    xPolyDataPtr BendBorder(const Border& border) const;
    void Extension();

    xBoundaryEdgesExtensionParams m_params;
    Stage m_stage = Stage::Start;
    PolygonOnView* m_polygon = nullptr;  ///< a part, while it is drawn
    SplineHandles m_target;
    vtkNew<vtkPolyData> m_bands;
    ToolActors m_actors;
};
