/*
 * Offers a single button that takes the insert direction from the current view. The button's
 * callback first lets the base widget set the direction and then calls Dragged, so whoever listens
 * for a dragged arrow hears of this change too.
 */
#pragma once

#include "VexelCAD/tools/area/xVolumeUndercutWidget.h"

class xOverdentureDirectionParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(FromView, QObject::tr("From View"), 0)
};

/// The way in which an overdenture comes off its bar, as an arrow.
class xOverdentureDirectionWidget : public xVolumeUndercutWidget {
public:
    static constexpr TTool Kind{48};

    explicit xOverdentureDirectionWidget(xMeshLabel* jaw) : xVolumeUndercutWidget(jaw) {
        // Dragged comes after the new direction is set, since a listener may read it; it may also
        // be empty, hence the test.
        m_params.FromView.InvokeCallback = [this] {
            SetInsertDirectionFromView();
            if (Dragged) Dragged();
        };
    }

    QString GetLabel() const override { return QObject::tr("Overdenture Direction"); }
    TWidgetParams GetParams() override { return {{{}, &m_params, false, false}}; }

private:
    xOverdentureDirectionParams m_params;
};
