#pragma once

#include "VexelCAD/document/volumes/xVolumeLabel.h"
#include "VexelCAD/tools/area/xAreaSelectionWidget.h"
#include "VexelCAD/tools/cutting/xMeshCutByBrushWidget.h"

/// Pushes out what a brush painted on the surface of a volume, or in. With Shift the wheel changes the brush.
class xVolumeOffsetByBrushWidget : public xWidget, private IxObjectsChangeEvent {
public:
    static constexpr TTool Kind{318};

    explicit xVolumeOffsetByBrushWidget(xVolumeLabel* label);
    ~xVolumeOffsetByBrushWidget() override;

    QString GetLabel() const override { return QObject::tr("Offset By Brush"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool OnMouseWheel(double steps, TModifierKeys keys, xViewWidget* view) override;

private:
    void OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent event, int id) override;
    void OnObjectsPropertyChange(IxObjectsChangeEvent*, xVisualObject* object, TVisualObjectProperty property) override;
    /// The surface is the volume's as it is now, and nothing is painted on it.
    void Begin();
    void Offset();

    const int m_id;
    xMeshCutByBrushParams m_params;
    Remembered m_remembered{"MeshCutByBrush"};
    std::unique_ptr<xMeshLabel> m_surface;
    std::unique_ptr<xAreaSelectionWidget> m_area;
};
