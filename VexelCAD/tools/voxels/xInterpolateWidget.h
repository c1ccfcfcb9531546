#pragma once

#include "VexelCAD/tools/base/xWidget.h"
#include "VexelCAD/tools/params/declare.h"

class xInterpolateWidgetParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(Apply, QObject::tr("Apply"), 0)
};

/// Fills the slices of the selected volumes that lie between those in which the user drew.
class xInterpolateWidget : public xWidget {
public:
    static constexpr TTool Kind{141};

    xInterpolateWidget();

    /// After it the user may want to undo what was drawn, too.
    bool IgnoreUndoWidget() const override { return true; }
    QString GetLabel() const override { return QObject::tr("Interpolate"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }

private:
    void Interpolate();

    xInterpolateWidgetParams m_params;
};
