/*
 * Gives the panel tests a parameter object that is declared with macros and has some fields preset
 * in its constructor. Angle is put into group 1, which More names as the group of its children, so
 * a parser that starts at the top level finds Angle only inside More. Apply and Cancel share the
 * order 110, which places them side by side.
 */
#pragma once

#include "VexelCAD/tools/params/declare.h"

/// One element of each kind.
class SampleParams : public QObject {
    Q_OBJECT
    PARAM_LABEL(Title, "Remove Isolated Components", 0)
    PARAM_NUMBER(float, SizeRatio, "Size Ratio", "%", 25, 0, 100, 0.5f, 1)
    PARAM_NUMBER(int, Steps, "Steps", "", 3, 1, 10, 1, 2)
    PARAM_SWITCH(Closed, "Close the border", true, 3)
    PARAM_COMBOBOX(Kind, "Kind", {10, 20, 30}, {"Crown", "Bridge", "Guide"}, 1, 4)
    PARAM_LIST(Pieces, "Pieces", {1, 2}, {"Upper jaw", "Lower jaw"}, 0, 5)
    PARAM_LINE(Border, 6, true, 1)
    PARAM_LINE_EDIT(Comment, "Comment", 7)
    PARAM_COLLAPSIBLE(More, "More", TParamsGroup(1), 8)
    PARAM_LABEL(Tip, "Click on the pieces that you want to keep, then press Apply. Clicking again takes them back.", 9)
    PARAM_BUTTON(Apply, "Apply", 110)
    PARAM_BUTTON(Cancel, "Cancel", 110)
    PARAM_NUMBER(double, Angle, "Angle", "°", 12.5, 0, 90, 0.1, 0)

public:
    SampleParams() {
        Title.Title = true;
        Angle.Group = TParamsGroup(1);
        More.Expanded = true;
        Pieces.RowRemoveControls = true;
        Pieces.RemoveIconPath = "ik_removeSelected";
    }
};
