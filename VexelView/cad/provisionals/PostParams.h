/*
 * Declares the numbers, switches and buttons that the pages for provisionals show as controls,
 * with lengths in mm. The classes hold values only; the panels fill them from the design and set
 * the callbacks that write changes back. Pillar and spacer also convert to and from their library
 * structures with Show and Get.
 */
#pragma once

#include "VexelCAD/library/bars/Pillar.h"
#include "VexelCAD/library/bars/Spacer.h"
#include "VexelCAD/tools/params/declare.h"

// The design keeps a radius, so the panel halves the diameter on the way in and doubles it on the
// way back: 5.5 is stored as 2.75.
class xILProvisionalMarginParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, Diameter, QObject::tr("Diameter"), "mm", 5.5f, 2, 12, 0.05f, 0)
    PARAM_NUMBER(float, VerticalOffset, QObject::tr("Vertical Offset"), "mm", 0, -2, 15, 0.05f, 1)
};

// The panel sends the three values together as one choice, and enables the offset only while
// CutOcclusal is on.
class xILCutOptionsParams : public QObject {
    Q_OBJECT
    PARAM_SWITCH(CutPillars, QObject::tr("Cut Pillars With The Model"), true, 0)
    PARAM_SWITCH(CutOcclusal, QObject::tr("Cut Bar With The Waxup"), true, 1)
    PARAM_NUMBER(float, OcclusalOffset, QObject::tr("Occlusal Offset"), "mm", -0.5f, -1, 0, 0.01f, 2)
};

// The panel shows one button at a time, depending on whether the jaw already has a volume.
class xILProvisionalWaxupVolumeParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, TubeThickness, QObject::tr("Tube Thickness"), "mm", 0.2f, 0, 0.5f, 0.01f, 0)
    PARAM_BUTTON(GenerateWaxupVolume, QObject::tr("Generate Waxup Volume"), 1)
    PARAM_BUTTON(DeleteWaxupVolume, QObject::tr("Delete Waxup Volume"), 2)
};

class xILProvisionalPillarSetupParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, Offset, QObject::tr("Offset"), "mm", 0.5f, -1.5f, 1.5f, 0.01f, 0)
    PARAM_NUMBER(float, Height, QObject::tr("Height"), "mm", 4.9f, 0.5f, 10, 0.1f, 1)
    PARAM_NUMBER(float, InnerDiameter, QObject::tr("Inner Diameter"), "mm", 3.5f, 0.3f, 30, 0.1f, 2)
    PARAM_NUMBER(float, OuterDiameter, QObject::tr("Outer Diameter"), "mm", 5.9f, 0.2f, 30, 0.1f, 3)
    PARAM_NUMBER(float, TopRoundness, QObject::tr("Top Roundness"), "mm", 0, 0, 1, 0.1f, 4)
    PARAM_BUTTON(ApplyToAll, QObject::tr("Apply To All"), 5)

public:
    // Has to run when another tooth is chosen: Get returns whatever the controls hold, so the next
    // edit would otherwise give this tooth the sizes of the previous one.
    void Show(const TPillarTubeParams& pillar);
    TPillarTubeParams Get() const;
};

// After an edit, KeepOrder has to run before Get, so that the corrected pair of bottom diameters
// is what gets stored.
class xILProvisionalSpacerSetupParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, Height, QObject::tr("Height"), "mm", 6.5f, 0.5f, 10, 0.1f, 0)
    PARAM_NUMBER(float, TopDiameter, QObject::tr("Top Diameter"), "mm", 4.5f, 0.2f, 30, 0.1f, 1)
    PARAM_NUMBER(float, TopRoundness, QObject::tr("Top Roundness"), "mm", 0.5f, 0.1f, 1.5f, 0.01f, 2)
    PARAM_NUMBER(float, BottomOffset, QObject::tr("Bottom Offset"), "mm", 0.3f, 0, 10, 0.1f, 3)
    PARAM_NUMBER(float, BottomIntDiameter, QObject::tr("Bottom Int. Diameter"), "mm", 5.5f, 0.3f, 30, 0.1f, 4)
    PARAM_NUMBER(float, BottomExtDiameter, QObject::tr("Bottom Ext. Diameter"), "mm", 5.5f, 0.3f, 30, 0.1f, 5)
    PARAM_BUTTON(ApplyToAll, QObject::tr("Apply To All"), 6)

public:
    void Show(const TSpacerParams& spacer);
    TSpacerParams Get() const;
    /// The wall never stands out over its flange: the other one follows.
    void KeepOrder(bool flangeChanged);
};
