#pragma once

#include "VexelCAD/tools/voxels/xSliceDrawWidget.h"

class xDrawParams : public xSliceDrawParams {
    Q_OBJECT
};

/// A free line around what a volume gains or loses in a slice. It may be drawn in several strokes, or clicked corner by
/// corner, and is done once it is back where it began.
class xDrawWidget : public xSliceDrawWidget {
public:
    static constexpr TTool Kind{139};

    explicit xDrawWidget(const xVolumeLabel* label);
    ~xDrawWidget() override;

    QString GetLabel() const override { return QObject::tr("Draw"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    void OnLeave(xViewWidget* view) override;

private:
    using Strokes = std::vector<PlaneShape::Line>;

    bool HasDrawing() const override { return !m_strokes.empty(); }
    void Accept() override { Reject(); }  // a line that isn't closed encloses nothing
    void Reject() override;
    void Redraw() override;
    PlaneShape::Line GetOutline() const;
    bool IsBack() const;

    xDrawParams m_params;
    Strokes m_strokes, m_before;
    std::optional<ml::vec3d> m_hovered;
    bool m_drawing = false;
    bool m_left = false;  ///< the line has been away from its start
};
