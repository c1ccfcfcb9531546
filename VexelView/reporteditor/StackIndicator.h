#pragma once

#include "VexelView/views/ViewItem.h"

class xViewWidgetBase;

/// The slices of a stack that is about to be made. Other views show them as lines.
struct PlannedStack {
    const xViewWidgetBase* Owner = nullptr;
    int Count = 0;
    double Step = 1;  ///< mm
    double UnitsPerMm = 1;
};

/// Those lines in one view. They follow its camera.
class StackIndicator : public ViewItem {
public:
    StackIndicator(const PlannedStack& stack, xViewWidgetBase& view) : ViewItem(view), m_stack(stack), m_view(view) {}
    void Paint(QPainter& painter, int height) const override;

private:
    const PlannedStack& m_stack;
    const xViewWidgetBase& m_view;
};
