/*
 * Declares the brush tool and its panel; marking, cutting and pushing out are left to the base
 * class, which reaches the panel through its `Connect` template.
 */
#pragma once

#include "VexelCAD/tools/base/Remembered.h"
#include "VexelCAD/tools/cutting/xMeshCutBySelectionWidget.h"
#include "VexelCAD/tools/params/declare.h"

// `Connect` uses the switches, the offset and the buttons by name, so renaming one here breaks the
// build there.
class xMeshCutByBrushParams : public QObject {
    Q_OBJECT
    PARAM_SWITCH(CloseHole, QObject::tr("Close Hole"), false, 0)
    PARAM_SWITCH(SaveCutPart, QObject::tr("Save Cut Part"), false, 1)
    PARAM_SWITCH(SaveOffsetPart, QObject::tr("Save As Separate Parts"), false, 2)
    PARAM_NUMBER(float, ToolSize, QObject::tr("Tool Size"), "mm", 10, 1, 15, 0.5f, 3)
    PARAM_NUMBER(float, Offset, QObject::tr("Offset"), "mm", 0.1f, -1, 5, 0.05f, 4)
    PARAM_NUMBER(float, OffsetTransition, QObject::tr("Offset Transition"), "mm", 1.5f, 0.01f, 5, 0.01f, 5)
    PARAM_SWITCH(FromView, QObject::tr("From View"), false, 6)
    PARAM_BUTTON(ClearArea, QObject::tr("Clear Area(s)"), 7)
    PARAM_BUTTON(Invert, QObject::tr("Invert Area(s)"), 8)
    PARAM_BUTTON(SelectAll, QObject::tr("Select All"), 9)
    PARAM_BUTTON(Cut, QObject::tr("Cut"), 10)
};

/// Cuts away what a brush painted on a surface, or pushes it out. With Shift the wheel changes the brush.
class xMeshCutByBrushWidget : public xMeshCutBySelectionWidget {
public:
    static constexpr TTool Kind{17}, OffsetKind{21};

    xMeshCutByBrushWidget(xMeshLabel* object, const xObject* parameters);

    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool OnMouseWheel(double steps, TModifierKeys keys, xViewWidget* view) override;

private:
    // Built after the base class, so it can be bound only in this class's own constructor, not in
    // the base's.
    xMeshCutByBrushParams m_params;
    // Declared after `m_params` and so destroyed before it, while the values it was given still
    // exist.
    Remembered m_remembered{"MeshCutByBrush"};
};
