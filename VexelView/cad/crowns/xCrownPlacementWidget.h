/*
 * Leaves the moving of a crown to a transform part built on the same label, so the widget needs no
 * mouse handling of its own beyond adding that part.
 */
#pragma once

#include "VexelCAD/tools/base/xMeshEditWidget.h"
#include "VexelCAD/tools/base/xMeshLabelTransformWidget.h"

/// Pushes and turns one crown. Each drag is one step.
class xCrownPlacementWidget : public xMeshEditWidget {
public:
    static constexpr TTool Kind{5};

    explicit xCrownPlacementWidget(xMeshLabel* crown) : xMeshEditWidget(crown, false), m_handles(crown) {
        m_parts.Add(m_handles);
        SetHint(QObject::tr("Drag the arrows, the rings or the ball to move the crown."));
    }
    QString GetLabel() const override { return QObject::tr("Manual Mode"); }

private:
    xMeshLabelTransformWidget m_handles;
};
