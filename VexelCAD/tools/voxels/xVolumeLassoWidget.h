#pragma once

#include "VexelCAD/tools/voxels/xSliceDrawWidget.h"

class xVolumeLassoParams : public xSliceDrawParams {
    Q_OBJECT
    PARAM_LABEL(Info, QObject::tr("Info: Hold CTRL to temporarly switch between add and remove modes."), 1)
    PARAM_LABEL(DeleteContours, QObject::tr("Delete all contours"), 2)
    PARAM_BUTTON(DeleteSagittal, QObject::tr("Sagittal"), 3)
    PARAM_BUTTON(DeleteCoronal, QObject::tr("Coronal"), 3)
    PARAM_BUTTON(DeleteAxial, QObject::tr("Axial"), 3)
};

/// Adds to a volume what the user draws a line around in a slice, or takes it out. What a view shows of the volume can
/// be taken out as a whole, to draw the slice anew or to fill it from its neighbours.
class xVolumeLassoWidget : public xSliceDrawWidget {
public:
    static constexpr TTool Kind{183};

    explicit xVolumeLassoWidget(const xVolumeLabel* label);

    QString GetLabel() const override { return QObject::tr("Lasso"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;

private:
    bool HasDrawing() const override { return !m_outline.empty(); }
    void Accept() override;
    void Reject() override;
    void Redraw() override { ShowLines({m_outline}, true); }
    void DeleteContours(TViewMode mode);

    xVolumeLassoParams m_params;
    PlaneShape::Line m_outline;
};
