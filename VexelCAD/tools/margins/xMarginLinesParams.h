#pragma once

#include "VexelCAD/tools/params/declare.h"

/// The panel of the margin lines.
class xMarginLinesParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(RidgesConvex, QObject::tr("Convex"), 1)
    PARAM_BUTTON(RidgesConcave, QObject::tr("Concave"), 1)
    PARAM_BUTTON(RidgesManual, QObject::tr("Landmark Design"), 2)
    PARAM_BUTTON(EditMarginLine, QObject::tr("Edit Margin Line"), 3)
    PARAM_BUTTON(Delete, QObject::tr("Delete"), 3)
    PARAM_BUTTON(SectionEdit, QObject::tr("Section Edit"), 4)
    PARAM_BUTTON(EditAllMarginLines, QObject::tr("Edit All Margins"), 4)
    PARAM_IMAGE(Section, 5)
    PARAM_BUTTON(NextIntersection, QObject::tr("Detect From Intersection"), 6)
    PARAM_BUTTON(Import, QObject::tr("Import Margin Lines"), 7)
    PARAM_LINE(Line1, 8, true, 1)
    PARAM_LABEL(Help1, QObject::tr("Add seed: Click on Model with Left Mouse Button (LMB)"), 9)
    PARAM_LABEL(Help2, QObject::tr("Remove seed: Hover seed + CTRL + LMB"), 10)
};
