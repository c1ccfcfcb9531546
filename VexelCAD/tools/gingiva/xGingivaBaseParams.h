#pragma once

#include "VexelCAD/tools/params/declare.h"

/// The contours within which gum is to be, and what it is to be like.
class xGingivaBaseParams : public QObject {
    Q_OBJECT
    PARAM_COMBOBOX(ActiveContour, QObject::tr("Active Contour"), {}, {}, 0, 1)
    PARAM_BUTTON(AddContour, QObject::tr("Add Contour"), 2)
    PARAM_BUTTON(RemoveLastContour, QObject::tr("Remove Last Contour"), 2)
    PARAM_BUTTON(RemoveSelectedContour, QObject::tr("Remove Selected Contour"), 2)
    PARAM_BUTTON(RemoveAllContours, QObject::tr("Remove All Contours"), 2)
    PARAM_BUTTON(ClearContour, QObject::tr("Clear Contour"), 6)
    PARAM_SWITCH(TeethProjections, QObject::tr("Teeth Projections"), false, 8)
    PARAM_NUMBER(float, Offset, QObject::tr("Offset"), "mm", 0, 0, 1, 0.01f, 9)
    PARAM_NUMBER(float, Thickness, QObject::tr("Thickness"), "mm", 3, 1, 10, 0.01f, 10)
    PARAM_NUMBER(float, GingivaExtension, QObject::tr("Gingiva Extension"), "mm", 0.5f, 0, 2.5f, 0.1f, 12)
    PARAM_NUMBER(float, GingivaThickness, QObject::tr("Gingiva Thickness"), "mm", 5, 0, 10, 0.1f, 13)
    PARAM_NUMBER(float, GingivaSmoothness, QObject::tr("Gingiva Smoothness"), "", 1.5f, 0, 5, 0.1f, 14)
    PARAM_NUMBER(int, CurveSmoothness, QObject::tr("Curve Smoothness"), "", 1, 0, 10, 1, 15)
    PARAM_NUMBER(float, CurveHeight, QObject::tr("Curve Height"), "", 0, -2, 10, 0.2f, 16)
    PARAM_BUTTON(GenerateBase, QObject::tr("Generate Base"), 17)
    PARAM_BUTTON(DeleteBase, QObject::tr("Delete Base"), 18)

public:
    xGingivaBaseParams();
    /// A finished base can only be deleted; then it is drawn and set again.
    void SetMade(bool made);
};
