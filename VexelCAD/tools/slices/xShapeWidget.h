/*
 * Declares the tool that draws a rectangle or an ellipse between two corners, and its settings.
 * The tool keeps just the corners and the keys, from which GetOutline derives the shape for both
 * the preview and the final drawing.
 */
#pragma once

#include "VexelCAD/tools/voxels/xSliceDrawWidget.h"

class xShapeWidgetParams : public xSliceDrawParams {
    Q_OBJECT
    PARAM_COMBOBOX(Shapes, QObject::tr("Shape"), {0, 1}, {QObject::tr("Rectangle"), QObject::tr("Circle")}, 0, 1)
    PARAM_LABEL(Info1, QObject::tr("Hold Shift for a symmetric shape."), 2)
    PARAM_LABEL(Info2, QObject::tr("Hold Alt to draw from center."), 3)
};

/// Rectangles and ellipses in a slice, from one corner to the other by a drag or two clicks.
class xShapeWidget : public xSliceDrawWidget {
public:
    static constexpr TTool Kind{142};

    explicit xShapeWidget(const xVolumeLabel* label);
    ~xShapeWidget() override;

    QString GetLabel() const override { return QObject::tr("Shape"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;

private:
    bool HasDrawing() const override { return m_from.has_value(); }
    void Accept() override;
    void Reject() override;
    void Redraw() override;
    // Needs m_from and m_view to be set. Gives four corners for choice 0, else 180 points, without
    // repeating the first at the end.
    PlaneShape::Line GetOutline() const;

    xShapeWidgetParams m_params;
    // Holds a value exactly while a shape is being drawn, which is what HasDrawing tells.
    std::optional<ml::vec3d> m_from;
    ml::vec3d m_to;
    TModifierKeys m_keys = TModifierKeys::None;
};
