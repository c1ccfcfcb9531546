#pragma once

#include "VexelCAD/tools/repair/SplineHandles.h"
#include "VexelCAD/tools/voxels/xSliceDrawWidget.h"

class xSplineContouringWidgetParams : public xSliceDrawParams {
    Q_OBJECT
    PARAM_SWITCH(HardConstraints, QObject::tr("Hard Constraints"), false, 1)
    PARAM_SWITCH(Closed, QObject::tr("Closed"), true, 2)
    PARAM_BUTTON(Clear, QObject::tr("Clear"), 3)
    PARAM_BUTTON(Apply, QObject::tr("Apply"), 4)
    PARAM_BUTTON(Duplicate, QObject::tr("Duplicate Last"), 5)
};

/// A smooth curve through points in a slice, which the user moves until it fits. The last one can be used again in the
/// next slice.
class xSplineContouringWidget : public xSliceDrawWidget {
public:
    static constexpr TTool Kind{145};

    explicit xSplineContouringWidget(const xVolumeLabel* label);
    ~xSplineContouringWidget() override;

    QString GetLabel() const override { return QObject::tr("Spline On A Plane"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnKeyPress(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) override;

private:
    bool HasDrawing() const override { return !m_handles.GetPoints().empty(); }
    void Accept() override;
    void Reject() override;
    /// Lays the points into the slice that the view shows.
    void Redraw() override;
    void Duplicate();
    void UpdateButtons();

    xSplineContouringWidgetParams m_params;
    SplineHandles m_handles{this, true, xColor(0, 1, 0)};
    std::vector<ml::vec3d> m_last;
};
