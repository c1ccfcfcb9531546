/*
 * Declares the brush with its parameters and the state of one stroke. A stroke exists as long as
 * m_way holds a point, so there is no separate flag to keep in step. The parameters, the tint and
 * the cursor circle outlast the single stroke.
 */
#pragma once

#include "VexelCAD/tools/slices/SliceTint.h"
#include "VexelCAD/tools/voxels/xSliceDrawWidget.h"

class vtkImageData;

// The threshold switches and values take effect together: the range, its tint and the connected
// pieces matter only while ThresholdEnabled is on.
class xBrushWidgetParams : public xSliceDrawParams {
    Q_OBJECT
    PARAM_NUMBER(float, BrushSize, QObject::tr("Brush Diameter"), "", 5, 0.1f, 50, 0.5f, 0)
    PARAM_SWITCH(AutoFill, QObject::tr("Auto Fill Holes"), false, 2)
    PARAM_SWITCH(ThresholdEnabled, QObject::tr("Threshold Mode"), false, 3)
    PARAM_SWITCH(ShowThreshold, QObject::tr("Show Threshold"), true, 4)
    PARAM_NUMBER(float, UpperThreshold, QObject::tr("Upper Threshold"), "", 0, -1e6f, 1e6f, 1, 5)
    PARAM_NUMBER(float, LowerThreshold, QObject::tr("Lower Threshold"), "", 0, -1e6f, 1e6f, 1, 6)
    PARAM_SWITCH(ConnectedComponents, QObject::tr("Connected Components"), false, 7)
};

/// A round brush in the slices, if wanted only for what the CT shows between two values.
class xBrushWidget : public xSliceDrawWidget {
public:
    static constexpr TTool Kind{143};

    explicit xBrushWidget(const xVolumeLabel* label);
    // Writes the settings back for the next brush.
    ~xBrushWidget() override;

    QString GetLabel() const override { return QObject::tr("Brush"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseWheel(double steps, TModifierKeys keys, xViewWidget* view) override;
    void OnLeave(xViewWidget* view) override;

private:
    bool HasDrawing() const override { return !m_way.empty(); }
    void Accept() override;
    void Reject() override;
    void Redraw() override;
    /// What the stroke covers so far.
    PlaneShape GetShape() const;
    void ShowCursor(xViewWidget* view, const ml::vec3d& place);
    // To be called after each change of a threshold or its switches, as it updates both the panel
    // and the tint.
    void ShowThreshold();

    xBrushWidgetParams m_params;
    // May be null, and then the threshold mode has to stay off.
    const vtkSmartPointer<vtkImageData> m_ct;
    SliceTint m_tint;
    SliceLines m_cursor;
    // Places in the coordinates of the slice in m_view, not in space.
    PlaneShape::Line m_way;
};
