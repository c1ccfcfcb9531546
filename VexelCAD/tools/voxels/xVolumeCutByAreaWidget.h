#pragma once

#include "VexelCAD/document/volumes/xVolumeLabel.h"
#include "VexelCAD/tools/cutting/xMeshCutByAreaWidget.h"

/// Cuts away what lies behind a polygon drawn on the view from the selected volumes, or with "Invert" all but that.
class xVolumeCutByAreaWidget : public xWidget {
public:
    static constexpr TTool Kind{316};

    /// `keepPart`: the user may keep what is cut off as an object of its own.
    explicit xVolumeCutByAreaWidget(bool keepPart);

    QString GetLabel() const override { return QObject::tr("Cut By Area"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }

private:
    void Cut();

    xMeshCutByAreaParams m_params;
    PolygonOnView m_polygon;
};
