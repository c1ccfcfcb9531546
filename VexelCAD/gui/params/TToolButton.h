#pragma once

#include "VexelCAD/gui/params/ElementBinding.h"
#include "foundation/widgets/TButton.h"

/// An action of a parameter object. It looks pressed as long as the object says so.
class TToolButton : public TButton, public ToolElement {
public:
    TToolButton(QObject* params, const TToolMethods& methods, QWidget* parent);
};
