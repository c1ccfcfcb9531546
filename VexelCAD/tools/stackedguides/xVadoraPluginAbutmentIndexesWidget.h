#pragma once

#include "VexelCAD/tools/barparts/PlacingTool.h"

/// Puts notches into the carrier guide beside the ways of abutments, and moves and turns them.
class xVadoraPluginAbutmentIndexesWidget : public PlacingTool {
public:
    static constexpr TTool Kind{172};

    explicit xVadoraPluginAbutmentIndexesWidget(xMeshLabel*)
        : PlacingTool(TCADObjectType{18}, QObject::tr("Rings turn an index and cones move it.")) {}

    QString GetLabel() const override { return QObject::tr("Abutment Indexes"); }
};
