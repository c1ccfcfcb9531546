#pragma once

#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/base/xMeshEditWidget.h"
#include "VexelCAD/tools/params/SharedValue.h"
#include "VexelCAD/tools/params/declare.h"

class xPolygonOnPlaneFunction;

class xMeshCutByAreaParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, Offset, QObject::tr("Offset"), "mm", 0, 0, 1, 0.05f, -1)
    PARAM_NUMBER(float, Roundness, QObject::tr("Cut Roundness"), "mm", 0.1f, 0, 0.5f, 0.01f, -1)
    PARAM_NUMBER(float, Depth, QObject::tr("Depth"), "mm", 5, 0.5f, 200, 0.1f, -1)
    PARAM_SWITCH(MaterialCutOut, QObject::tr("Material Cut-Out"), false, -1)
    PARAM_SWITCH(SaveCutPart, QObject::tr("Save Cut Part"), false, -1)
    PARAM_SWITCH(Invert, QObject::tr("Invert"), false, -1)
    PARAM_BUTTON(Deselect, QObject::tr("Deselect"), -1)
    PARAM_BUTTON(Cut, QObject::tr("Cut"), -1)
};

/// Draws a polygon across the space view: a drag draws, one that begins on a corner moves it, and the right button
/// takes back the last corner. It lies on the plane through what the camera looks at.
class PolygonOnView : public xToolInput, public IxActiveCameraEvent {
public:
    PolygonOnView();
    ~PolygonOnView() override;

    std::function<void()> Changed;

    const std::vector<ml::vec3d>& GetPoints() const { return m_points; }
    /// As it is looked at now.
    const ml::vec3d& GetPlaneOrigin() const { return m_origin; }
    const ml::vec3d& GetPlaneNormal() const { return m_normal; }
    void Clear();
    /// Tints all but the polygon.
    void SetInverted(bool inverted);

    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseRightBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseRightEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    void OnViewWidgetEvent(xView* view, TViewEvent event);
    void OnActiveCameraChange(IxActiveCameraEvent*, xView* view) override;

private:
    ml::vec3d Place(int x, int y, xViewWidget* view) const;
    int Find(int x, int y, xViewWidget* view) const;
    void Update();

    std::vector<ml::vec3d> m_points;
    ml::vec3d m_origin, m_normal{0, 0, 1}, m_right{1, 0, 0}, m_up{0, 1, 0};
    double m_pixel = 0.1, m_reach = 100;  ///< mm
    int m_active = -1;
    bool m_dragging = false, m_inverted = false;
    vtkNew<vtkPolyData> m_balls, m_activeBall, m_outline, m_fill;
    ToolActors m_actors{TRenderingLayer::Overlay};
};

/// Cuts away all that lies behind a polygon drawn on the view, or with "Invert" all but that.
class xMeshCutByAreaWidget : public xMeshEditWidget {
public:
    static constexpr TTool Kind{16};

    xMeshCutByAreaWidget(xMeshLabel* object, const xObject* parameters);
    ~xMeshCutByAreaWidget() override;

    std::function<void()> finishedCallback;  ///< in place of the tool's end
    PolygonOnView& GetPolygon() { return m_polygon; }

    QString GetLabel() const override { return QObject::tr("Cut By Area"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }

private:
    void Cut();
    /// `outside` is what goes, or else what the area holds.
    Status CutBody(xPolyData& mesh, xPolygonOnPlaneFunction& area, double depth, bool outside, Job& job) const;
    Status CutSurface(xPolyData& mesh, xPolygonOnPlaneFunction& area, double depth, bool outside) const;
    /// How high above the plane the cut ends: `depth` below the place nearest to the viewer under the polygon's border.
    double Floor(xPolyData& mesh, const xPolygonOnPlaneFunction& area, double depth) const;

    xMeshCutByAreaParams m_params;
    SharedValue m_depth{m_params.Depth, TProperty::CutDepth};
    PolygonOnView m_polygon;
};
