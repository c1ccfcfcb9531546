#pragma once

#include "VexelCAD/tools/barparts/PlacingTool.h"

/// Puts cones onto the carrier guide, which hold the prosthesis.
class xVadoraPluginConnectingConesWidget : public PlacingTool {
public:
    static constexpr TTool Kind{170};

    explicit xVadoraPluginConnectingConesWidget(xMeshLabel*)
        : PlacingTool(TCADObjectType{18}, QObject::tr("Add a cone and click its place on the guide.")) {}

    QString GetLabel() const override { return QObject::tr("Connecting Cones"); }
};
