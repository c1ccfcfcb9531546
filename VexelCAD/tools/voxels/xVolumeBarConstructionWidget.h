#pragma once

#include "VexelCAD/tools/area/xCurveOnSurfaceWidget.h"
#include "VexelCAD/tools/base/Remembered.h"
#include "VexelCAD/tools/params/declare.h"
#include "VexelCAD/tools/voxels/BarShape.h"

class xVolumeBarConstructionParams : public QObject {
    Q_OBJECT
    PARAM_LABEL(Help0, QObject::tr("Add point: Click on Surface with Left Mouse Button (LMB)"), 1)
    PARAM_LABEL(Help1, QObject::tr("Insert point: Hover Curve + LMB"), 2)
    PARAM_LABEL(Help2, QObject::tr("Remove point: CTRL + LMB"), 3)
    PARAM_BUTTON(ClearLastPoint, QObject::tr("Clear Last Point"), 5)
    PARAM_BUTTON(ClearAllPoints, QObject::tr("Clear All Points"), 5)
    PARAM_SWITCH(CloseBar, QObject::tr("Closed Bar"), false, 8)
    PARAM_SWITCH(RoundedEnd, QObject::tr("Rounded Ends"), false, 9)
    PARAM_SWITCH(SubtractVisibleObjects, QObject::tr("Subtract Visible Objects"), false, 12)
    PARAM_COMBOBOX(ContactType, QObject::tr("Contact Type"), {0, 1, 2},
                   {QObject::tr("Free"), QObject::tr("Center"), QObject::tr("Tangent")}, 0, 13)
    PARAM_NUMBER(float, BarCenterOffset, QObject::tr("Center Offset"), "mm", 0, 0, 5, 0.2f, 15)
    PARAM_NUMBER(int, SmoothSplineStrength, QObject::tr("Smooth Strength"), "", 0, 0, 50, 1, 16)
    PARAM_BUTTON(CreateBar, QObject::tr("Create Bar"), 18)
    PARAM_BUTTON(MergeAllVisible, QObject::tr("Merge All Visible Bars"), 19)
    PARAM_BUTTON(MergeBarWithVolume, QObject::tr("Merge Visible Bars To Volume"), 20)
};

/// Lays round bars over the visible objects, along points that are clicked on them, and joins bars with volumes.
class xVolumeBarConstructionWidget : public xWidget, private IxObjectsChangeEvent {
public:
    static constexpr TTool Kind{132};
    static constexpr TCADObjectType BarType{166};
    enum TVolumeBarContactType : int { Free = 0, Center = 1, Tangent = 2 };

    xVolumeBarConstructionWidget();
    ~xVolumeBarConstructionWidget() override;

    QString GetLabel() const override { return QObject::tr("Bar Construction"); }
    TWidgetParams GetParams() override { return {{QString(), &m_params, false, false}}; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;

private:
    void OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent event, int id) override;
    void OnObjectsPropertyChange(IxObjectsChangeEvent*, xVisualObject* object, TVisualObjectProperty property) override;

    void UpdateSurface();
    BarLine GetLine() const;
    void Update();
    void CreateBar();
    void AddBar(xPolyData* mesh, const QString& name);
    void MergeBars();
    void MergeBarsWithVolumes();

    xVolumeBarConstructionParams m_params;
    Remembered m_remembered{"SANDBOX_VOLUME_BAR"};
    xMeshLabel m_surface;  ///< of all visible objects
    xCurveOnSurfaceWidget m_curve;
    vtkNew<vtkPolyData> m_shape;
    ToolActors m_preview;
    bool m_stale = false;
};
