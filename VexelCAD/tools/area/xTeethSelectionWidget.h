#pragma once

#include <functional>

#include "VexelCAD/tools/base/ToolLabels.h"
#include "VexelCAD/views/xToolInput.h"

/// Names beside places in space, such as teeth and sleeves. A click on one takes it in or out. A part for tools.
class xTeethSelectionWidget : public xToolInput {
public:
    struct Tooth {
        QString name;
        ml::vec3d place;
        bool selected = true;
    };
    void SetTeeth(std::vector<Tooth> teeth);
    /// After the click, which changes nothing by itself.
    std::function<void(const QString& name)> Clicked;

    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    void OnViewWidgetEvent(xView* view, TViewEvent event) { m_labels.OnViewWidgetEvent(view, event); }

private:
    int Find(int x, int y, const xViewWidget* view) const;

    std::vector<Tooth> m_teeth;
    int m_pressed = -1;
    ToolLabels m_labels;
};
