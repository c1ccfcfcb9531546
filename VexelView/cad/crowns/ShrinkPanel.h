#pragma once

#include "VexelCAD/library/cutback/CutBack.h"
#include "VexelCAD/tools/base/PreSetLibrary.h"
#include "VexelView/cad/crowns/ShapePanels.h"
#include "VexelView/cad/crowns/xCrownBridgeShrinkAreaWidget2.h"

class QLabel;

class xCrownBridgeShrinkingParams : public QObject {
    Q_OBJECT
    PARAM_SWITCH(SkipShrink, QObject::tr("Skip Shrink"), false, 0)
    PARAM_NUMBER(float, ShrinkValue, QObject::tr("Shrink Value"), "mm", 0.8f, 0, 5, 0.1f, 1)
    PARAM_NUMBER(float, CustomShrinkValue, QObject::tr("Custom Shrink Value"), "mm", 0.4f, 0, 5, 0.1f, 2)
    PARAM_NUMBER(float, TubeThickness, QObject::tr("Tube Thickness"), "mm", 0.2f, 0, 0.5f, 0.01f, 3)
    PARAM_NUMBER(float, TubeTopOffset, QObject::tr("Tube Offset"), "mm", 0, 0, 2, 0.1f, 4)
    PARAM_BUTTON(NoShrinkArea, QObject::tr("Define No Shrink Area"), 5)
    PARAM_BUTTON(CustomShrinkArea, QObject::tr("Define Custom Shrink Area"), 6)
    PARAM_BUTTON(PartialShrink, QObject::tr("Define Shrink Boundary"), 7)
    PARAM_BUTTON(SegmentationArea, QObject::tr("Segmentation Based Area"), 8)
    PARAM_BUTTON(ShrinkSelected, QObject::tr("Shrink Selected"), 9)
    PARAM_BUTTON(ShrinkAll, QObject::tr("Shrink All"), 9)

public:
    xCrownBridgeShrinkingParams();

    TCrownShrinkParams Get() const {
        return {SkipShrink.Value, ShrinkValue.Value, CustomShrinkValue.Value, TubeThickness.Value, TubeTopOffset.Value};
    }
    void Show(const TCrownShrinkParams& values);
};

/// Amounts by which crowns are cut back, as the user keeps them. Whether a crown is cut back at all isn't among them.
struct TCrownShrinkPreSetParams {
    QString Name;
    float Shrink = 0.8f, CustomShrink = 0.4f;
    float TubeThickness = 0.2f, TubeTopOffset = 0;  ///< around the way to a screw

    const QString& GetName() const { return Name; }
    static void Fields(auto&& field) {
        field("Name", &TCrownShrinkPreSetParams::Name);
        field("Shrink", &TCrownShrinkPreSetParams::Shrink);
        field("CustomShrink", &TCrownShrinkPreSetParams::CustomShrink);
        field("TubeThickness", &TCrownShrinkPreSetParams::TubeThickness);
        field("TubeTopOffset", &TCrownShrinkPreSetParams::TubeTopOffset);
    }
};

/// The step in which the crowns are cut back. What is left of them can be worked on by hand.
class ShrinkPanel : public ShapePanel {
public:
    ShrinkPanel(CrownReconstruction& workflow, QWidget* parent);
    ~ShrinkPanel() override;

private:
    using Area = xCrownBridgeShrinkAreaWidget2::Area;

    void OnToothChosen() override;
    void Shrink(std::optional<int> tooth);
    /// Lets the user paint, or ends that when it is on already.
    void Paint(Area area, bool boundary = false);
    /// Finds a part of a waxup by a click on it: what surrounds it stays.
    void Segment();
    /// Takes over what was painted, and ends the tool.
    void EndPainting();
    /// As thick as the panel says, before the crowns are cut back.
    void ShowProtections();
    /// Shows what is left of the crowns, and how far they were cut back.
    void Follow();

    xCrownBridgeShrinkingParams m_params;
    PreSetLibrary<TCrownShrinkPreSetParams> m_preSets;
    QLabel* m_result;
};
