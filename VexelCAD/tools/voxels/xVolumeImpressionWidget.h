#pragma once

#include "VexelCAD/document/volumes/xVolumeLabel.h"
#include "VexelCAD/tools/base/Remembered.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/base/xWidget.h"
#include "VexelCAD/tools/params/declare.h"

class xVolumeImpressionParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, ImpressionSize, QObject::tr("Diameter"), "mm", 5, 0.5f, 30, 0.5f, -1)
    PARAM_NUMBER(float, ImpressionDepth, QObject::tr("Depth"), "mm", 20, 1, 50, 1, -1)
    PARAM_NUMBER(float, ImpressionAngle, QObject::tr("Angle"), "°", 0, 0, 90, 0.5f, -1)
    PARAM_SWITCH(NormalToSurface, QObject::tr("Normal To Surface"), false, -1)
};

/// Stamps a cylinder or a slot out of a selected volume or mesh, where the mouse is released.
class xVolumeImpressionWidget : public xWidget {
public:
    static constexpr TTool CylinderKind{37}, SlotKind{38};

    /// `parameters` may have another "Label", and the "Size" to begin with.
    xVolumeImpressionWidget(bool slot, const xObject* parameters);

    QString GetLabel() const override { return m_label; }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseWheel(double steps, TModifierKeys keys, xViewWidget* view) override;
    void OnLeave(xViewWidget* view) override;

private:
    /// Finds what lies under the mouse, and puts the shape there.
    bool Place(int x, int y, xViewWidget* view);
    void UpdatePreview();
    void Stamp(xVolumeLabel* label);
    void Stamp(xMeshLabel* label);

    const bool m_slot;
    QString m_label;
    xVolumeImpressionParams m_params;
    Remembered m_remembered{"Impression", true};
    const xPolyDataPtr m_shape;
    ToolActors m_preview;
    vtkNew<vtkTransform> m_place, m_stretched;
    int m_target = -1;
    bool m_dragging = false;
    ml::vec3d m_point, m_direction;
};
