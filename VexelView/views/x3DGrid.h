#pragma once

#include "VexelCAD/views/picture/GridLines.h"
#include "VexelView/views/ViewItem.h"

/// The grid of lines over a 3-D view of the plan.
class x3DGrid : public ViewItem {
public:
    explicit x3DGrid(xViewWidgetBase& view);

    void Paint(QPainter& painter, int height) const override;

private:
    xViewWidgetBase& m_owner;
    GridLines m_lines;
};
