/*
 * Declares the rows of two panels, one for marking an area on a bone and one for shaping, making
 * and deleting the graft. xBoneGraftWidget hooks its actions to them, reads their values and
 * enables or hides rows as its state changes. Lengths are in mm.
 */
#pragma once

#include "VexelCAD/tools/params/declare.h"

/* The widget hands half of ToolSize to the area tool, so a size of 10 gives 5. */
class xAreaSelectionParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(SplineArea, QObject::tr("Spline"), 0)
    PARAM_BUTTON(BrushArea, QObject::tr("Brush"), 0)
    PARAM_BUTTON(LassoArea, QObject::tr("Lasso"), 0)
    PARAM_NUMBER(float, ToolSize, QObject::tr("Tool Size"), "mm", 10, 1, 15, 0.5f, 1)
    PARAM_SWITCH(FromView, QObject::tr("From View"), false, 2)
    PARAM_BUTTON(ResetRegion, QObject::tr("Reset Region"), 3)
};

/* The items 0 and 1 of Pattern are cast to xMeshPattern::PatternType and must stay in step with
   it. */
class xBoneGraftParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, GraftOffset, QObject::tr("Graft Offset"), "mm", 0.1f, 0, 5, 0.01f, 0)
    PARAM_NUMBER(float, MaxThickiness, QObject::tr("Max. Thickness"), "mm", 3, 0.2f, 8, 0.01f, 1)
    PARAM_NUMBER(float, PerimeterThickness, QObject::tr("Perimeter Thickness"), "mm", 2, 0.2f, 8, 0.01f, 2)
    PARAM_NUMBER(float, Smoothness, QObject::tr("Smoothness"), "", 3, 0, 10, 1, 3)
    PARAM_COMBOBOX(Pattern, QObject::tr("Pattern"), {0, 1}, {QObject::tr("Circle"), QObject::tr("Square")}, 0, 4)
    PARAM_NUMBER(float, PatternSize, QObject::tr("Pattern Size"), "mm", 1, 0.1f, 5, 0.01f, 5)
    PARAM_NUMBER(float, TextureOffset, QObject::tr("Boundary Protection"), "mm", 1, 0, 5, 0.01f, 6)
    PARAM_SWITCH(InvertGraftRegion, QObject::tr("Invert Graft Region"), false, 7)
    PARAM_SWITCH(ProtectBottom, QObject::tr("Protect Graft Region"), true, 8)
    PARAM_BUTTON(EditRegion, QObject::tr("Edit Region"), 9)
    PARAM_BUTTON(DefinePattern, QObject::tr("Define Pattern"), 10)
    PARAM_BUTTON(CreateGraft, QObject::tr("Create Graft"), 11)
    PARAM_BUTTON(RestoreDefaultSettings, QObject::tr("Restore Default Settings"), 12)
    PARAM_BUTTON(DeleteGraft, QObject::tr("Delete Graft"), 13)
};
