#pragma once

#include "VexelCAD/tools/barparts/PlacingTool.h"

/// Puts the connectors of stacked guides onto their base.
class xVadoraPluginPinSupportsConnectorsWidget : public PlacingTool {
public:
    static constexpr TTool Kind{166};

    explicit xVadoraPluginPinSupportsConnectorsWidget(xMeshLabel*)
        : PlacingTool(TCADObjectType{128}, QObject::tr("Add a connector and click its place beside the jaw.")) {}

    QString GetLabel() const override { return QObject::tr("Pin Supports Locks"); }
};
