#pragma once

#include "VexelCAD/tools/base/xMeshLabelTransformWidget.h"
#include "VexelCAD/tools/base/xWidget.h"

/// Slides bodies along their axes, and turns them about these.
class xVadoraPluginDIRUDPillarsWidget : public xWidget {
public:
    static constexpr TTool Kind{173};

    explicit xVadoraPluginDIRUDPillarsWidget(xMeshLabel*) {
        SetHint(QObject::tr("Drag a cone to slide a well along its axis. Click a handle to enter a value."));
    }
    void Add(xMeshLabel* body, const ml::vec3d& axis);

    QString GetLabel() const override { return QObject::tr("DIRUD Pillars"); }
    TWidgetParams GetParams() override { return {{QString(), &m_none, false, false}}; }  ///< only its hint

private:
    QObject m_none;
};
