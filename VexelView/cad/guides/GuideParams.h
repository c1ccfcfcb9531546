/*
 * Declares the settings and buttons of three panels as QObject classes whose members come from the
 * PARAM macros. In a PARAM_NUMBER the four numbers after the unit are start value, minimum,
 * maximum and step, and the last one is the place in the panel: Diameter starts at 1 mm, runs from
 * 0.1 to 2 in steps of 0.01 and stands at place 13. Members that share a place, such as the three
 * region modes at 0, belong side by side. The classes hold values and callbacks but no geometry;
 * GuideTools, for one, fills in the callbacks of the third panel and reads its values when a step
 * is made.
 */
#pragma once

#include "VexelCAD/tools/params/declare.h"

/// The panel of the first step: what of the scan's undercuts is filled.
class TGuideUndercutWidgetParams : public QObject {
    Q_OBJECT
    PARAM_COMBOBOX(ObjectPreviewCombobox, QObject::tr("Scan"), {}, {}, 0, 0)
    PARAM_IMAGE(ObjectPreviewImage, 1)
    PARAM_BUTTON(InsertDirectionFromView, QObject::tr("Set Insert Direction From View"), 2)
    PARAM_BUTTON(ResetInsertDirection, QObject::tr("Reset Insert Direction"), 3)
    PARAM_NUMBER(float, BottomSideOffset, QObject::tr("Surface Offset"), "mm", 0, 0, 1, 0.01f, 5)
    PARAM_NUMBER(float, BottomSideAngle, QObject::tr("Side Angle"), QString(QChar(0xb0)), 0, 0, 30, 0.5f, 6)
    PARAM_NUMBER(float, BottomSideUppercuts, QObject::tr("Minimal Undercuts"), "mm", 0, 0, 3, 0.01f, 7)
    PARAM_NUMBER(float, BiteSplintBottomSmoothing, QObject::tr("Smooth Diameter"), "mm", 0.4f, 0, 6, 0.01f, 8)
    PARAM_NUMBER(float, BiteSplintSurfaceSmoothing, QObject::tr("Repair Mesh Filter"), QString(), 0, 0, 10, 1, 9)
    PARAM_COLLAPSIBLE(MillingCollapsible, QObject::tr("Milling Parameters"), TParamsGroup(1), 10)
    PARAM_SWITCH(AnticipateMilling, QObject::tr("Anticipate Milling"), false, 11)
    PARAM_SWITCH(FlatTool, QObject::tr("Flat Tool"), false, 12)
    PARAM_NUMBER(float, Diameter, QObject::tr("Diameter"), "mm", 1, 0.1f, 2, 0.01f, 13)
    PARAM_NUMBER(float, FlatPercentage, QObject::tr("Flat Percentage"), "%", 80, 1, 100, 1, 14)
    PARAM_NUMBER(float, Smooth, QObject::tr("Smooth"), QString(), 0, 0, 20, 1, 15)
    PARAM_BUTTON(GenerateUndercut, QObject::tr("Generate Undercut"), 16)
    PARAM_BUTTON(DeleteUndercut, QObject::tr("Delete Undercut"), 17)
    PARAM_BUTTON(RestoreDefaultSettings, QObject::tr("Restore Default Settings"), 18)
    PARAM_BUTTON(ShowColorDifference, QObject::tr("Show Color Difference"), 19)
    PARAM_LABEL(Difference, QString(), 20)
    PARAM_BUTTON(OffsetByBrush, QObject::tr("Offset By Brush"), 21)
    PARAM_ACTIVE_TOOL(ActiveTool, 22)

public:
    // Of the surface values only the smooth diameter starts above its minimum, at 0.4 mm; offset,
    // angle, minimal undercuts and repair filter start at 0. Both milling switches start off,
    // while the tool's diameter and flat percentage already hold 1 mm and 80 %.
    TGuideUndercutWidgetParams();
};

/// The panel of the second step: the region, and the body that grows on it.
class TGuideWidgetParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(SplineMode, QObject::tr("Spline"), 0)
    PARAM_BUTTON(BrushMode, QObject::tr("Brush"), 0)
    PARAM_BUTTON(LassoMode, QObject::tr("Lasso"), 0)
    PARAM_NUMBER(float, ToolSizeSlider, QObject::tr("Tool Size"), "mm", 5, 0.1f, 50, 0.5f, 1)
    PARAM_BUTTON(AssistedRegionGeneration, QObject::tr("Assisted Region Generation"), 2)
    PARAM_BUTTON(ResetRegion, QObject::tr("Reset Region"), 3)
    PARAM_LIST(Sleeves, QObject::tr("Sleeves"), {}, {}, -1, 4)
    PARAM_NUMBER(float, BiteSplintOffset, QObject::tr("Guide Offset"), "mm", 0.15f, 0, 5, 0.01f, 5)
    PARAM_NUMBER(float, BiteSplintOcclThick, QObject::tr("Occlusion thickness"), "mm", 3.5f, 1, 8, 0.01f, 6)
    PARAM_NUMBER(float, BiteSplintPeriThick, QObject::tr("Perimeter thickness"), "mm", 3, 1, 8, 0.01f, 7)
    PARAM_NUMBER(float, ImplantSupportDiameter, QObject::tr("Implant Sleeve Support"), "mm", 10, 3, 30, 0.1f, 8)
    PARAM_NUMBER(float, ImplantCustomSupportOffset, QObject::tr("Implant Custom Support Offset"), "mm", 3, 1, 30, 0.1f,
                 9)
    PARAM_NUMBER(float, ImplantSupportAngle, QObject::tr("Implant Support Angle"), QString(QChar(0xb0)), 10, 0, 60, 1,
                 10)
    PARAM_NUMBER(float, PinSupportDiameter, QObject::tr("Pin Sleeve Support"), "mm", 5, 2, 20, 0.1f, 11)
    PARAM_NUMBER(float, PinSupportAngle, QObject::tr("Pin Support Angle"), QString(QChar(0xb0)), 10, 0, 60, 1, 12)
    PARAM_NUMBER(float, ExtrusionAngle, QObject::tr("Extrusion Angle"), QString(QChar(0xb0)), 20, 0, 60, 1, 13)
    PARAM_NUMBER(float, SleeveTolerance, QObject::tr("Sleeve Tolerance"), "mm", 0.12f, 0, 1, 0.01f, 14)
    PARAM_NUMBER(float, BorderSmoothness, QObject::tr("Border Smoothness"), QString(), 2, 0, 5, 1, 15)
    PARAM_SWITCH(ApplySupportTopProtection, QObject::tr("Add Sleeves Support Top Protection"), true, 16)
    PARAM_SWITCH(OptimizeGuideForPrinting, QObject::tr("Optimize Guide For 3D Printing"), false, 17)
    PARAM_BUTTON(AssistedGuideGeneration, QObject::tr("Assisted Guide Generation"), 18)
    PARAM_BUTTON(CreateGuide, QObject::tr("Create Guide"), 19)
    PARAM_BUTTON(DeleteGuide, QObject::tr("Delete Guide"), 20)
    PARAM_BUTTON(RestoreDefaultSettings, QObject::tr("Restore Default Settings"), 21)

public:
    // Two of these defaults have a twin in code that reads settings, and should change together
    // with it: FollowBores falls back to a custom support offset of 3 and goes no lower than 1,
    // like the range here, and GuideTools::FindIndexes falls back to a support angle of 10.
    // Sleeves starts with -1, so no entry is selected, whereas the comboboxes start at 0.
    TGuideWidgetParams();
};

/// The panel below it: what a finished body gets besides.
class TFreeFormToolsWidgetParams : public QObject {
    Q_OBJECT
    PARAM_LABEL(AdvancedOptionsLabel, QObject::tr("Advanced Options"), 0)
    PARAM_BUTTON(RoundWindow, QObject::tr("Round Window"), 1)
    PARAM_BUTTON(SculptTool, QObject::tr("Sculpt Tool"), 1)
    PARAM_COMBOBOX(Texts, QObject::tr("Texts"), {}, {}, 0, 2)
    PARAM_LINE_EDIT(TextEdit, QObject::tr("Text"), 3)
    PARAM_BUTTON(AddText, QObject::tr("Add Text"), 4)
    PARAM_BUTTON(MoveText, QObject::tr("Move Text"), 4)
    PARAM_BUTTON(RemoveText, QObject::tr("Remove Text"), 4)
    PARAM_ACTIVE_TOOL(ActiveTool, 5)
    PARAM_NUMBER(float, SleeveIndexPositionSlider, QObject::tr("Vertical Position"), "mm", 1, 0.5f, 3, 0.5f, 6)
    PARAM_COMBOBOX(IndexedSleeve, QObject::tr("Sleeve"), {}, {}, 0, 7)
    PARAM_BUTTON(AddSleeveIndex, QObject::tr("Add Sleeve Index"), 8)
    PARAM_BUTTON(RemoveSleeveIndex, QObject::tr("Remove Sleeve Index"), 9)

public:
    // GuideTools wraps the callback that SleeveIndexPositionSlider has after construction and
    // calls it without a check, so one must be set by then. Texts and IndexedSleeve start without
    // entries although 0 is selected; GuideTools::Follow gives both a first entry, which stands
    // for a new text and for all sleeves.
    TFreeFormToolsWidgetParams();
};
