#pragma once

#include "VexelCAD/tools/area/xAreaSelectionWidget.h"
#include "VexelCAD/tools/base/Remembered.h"
#include "VexelCAD/tools/params/declare.h"

class xCustomMarginLineParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(Spline, QObject::tr("Spline"), 0)
    PARAM_BUTTON(Brush, QObject::tr("Brush"), 0)
    PARAM_BUTTON(Lasso, QObject::tr("Lasso"), 0)
    PARAM_BUTTON(ClearMarginLine, QObject::tr("Clear Margin Line"), 1)
    PARAM_NUMBER(float, BrushSize, QObject::tr("Brush Size"), "mm", 5, 0.1f, 50, 0.5f, 2)
    PARAM_SWITCH(FromView, QObject::tr("From View"), false, 3)
};

/// Marks the side of a denture that lies on the gum: along a curve, by a brush, or within a lasso.
class xCustomMarginLineWidget : public xWidget {
public:
    static constexpr TTool Kind{184};

    explicit xCustomMarginLineWidget(xMeshLabel* denture);

    xAreaSelectionWidget& GetArea() { return m_area; }

    QString GetLabel() const override { return QObject::tr("Denture Margin Line"); }
    TWidgetParams GetParams() override { return {{{}, &m_params, false, false}}; }

private:
    void SetMode(TAreaSelectionMode mode);

    xAreaSelectionWidget m_area;
    xCustomMarginLineParams m_params;
    Remembered m_remembered{"CustomMarginLineWidget"};
};
