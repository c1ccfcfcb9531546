#pragma once

#include <QTimer>

#include "VexelCAD/tools/base/Remembered.h"
#include "VexelCAD/tools/params/SharedValue.h"
#include "VexelCAD/tools/sculpt/xReshapeWidget.h"

class xMeshLocalReshapeParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, ToolSize, QObject::tr("Tool size"), "mm", xReshapeWidget::DefaultSize,
                 xReshapeWidget::SmallestSize, xReshapeWidget::LargestSize, xReshapeWidget::SizeStep, -1)
    PARAM_NUMBER(float, ToolStrength, QObject::tr("Tool strength"), "", 60, 1, 100, 1, -1)
};

enum class TLocalReshape : int { Smooth = 0, RobustSmooth = 1, Fill = 2, Add = 3, Remove = 4, Scrape = 5 };

/// The free-hand brush. It works the surface under the mouse for as long as the button is held; one stroke is one step
/// of the history. Shift turns adding round and smooths in most other modes, Control leaves the triangles' size alone,
/// both together always smooth.
class xMeshLocalReshapeWidget : public xReshapeWidget {
public:
    /// The first of six, in the order of the modes.
    static constexpr int FirstKind = 8;

    xMeshLocalReshapeWidget(TLocalReshape mode, xMeshLabel* object);

    QString GetLabel() const override;
    TWidgetParams GetParams() override { return WithMirror(m_params); }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseWheel(double steps, TModifierKeys keys, xViewWidget* view) override;
    bool OnKeyPress(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) override;
    bool OnKeyRelease(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) override;

private:
    struct Held {
        int x = 0, y = 0;
        TModifierKeys keys = TModifierKeys::None;
        xViewWidget* view = nullptr;
    };
    float Radius() const { return m_params.ToolSize.Value / 2; }
    void Dab(const Held& at);
    /// False when the keys and the mode ask for nothing, or the object doesn't allow it.
    bool Apply(Place& place, TModifierKeys keys);
    bool Smooth(Place& place, int iterations, bool fill, bool coarsen, bool adapt);
    bool AddRemove(Place& place, float amount, bool adapt);
    /// Raises a bump without a rim, which takes longer.
    void RaiseRound(const Place& place, float amount);
    bool Scrape(const Place& place);
    void Hover(const Held& at);
    void UpdateColor();
    void UpdateDashes(TModifierKeys keys);

    const TLocalReshape m_mode;
    xMeshLocalReshapeParams m_params;
    SharedValue m_size{m_params.ToolSize, TProperty::ToolSize},
        m_strength{m_params.ToolStrength, TProperty::ToolStrength};
    Remembered m_remembered;
    Held m_last;
    Place m_place;
    QTimer m_hold;
    const bool m_round;
    bool m_dragging = false;
    long m_dabs = 0;
};
