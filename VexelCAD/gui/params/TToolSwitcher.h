#pragma once

#include "VexelCAD/gui/params/ElementBinding.h"
#include "foundation/widgets/TSwitcher.h"

/// A switch of a parameter object.
class TToolSwitcher : public TSwitcher, public ToolElement {
public:
    TToolSwitcher(QObject* params, const TToolMethods& methods, QWidget* parent);
};
