/*
 * Declares the page for drawing a border on a plane, and the controls beside the drawing. The
 * panel fills the controls from the design when it opens, and hands the border and tolerance back
 * when the user goes on.
 */
#pragma once

#include "VexelCAD/tools/params/declare.h"
#include "VexelView/cad/stackedguides/StackedPanel.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"

class xDrawSurgicalGuideWidget;

class StackedOutlineParams : public QObject {
    Q_OBJECT
    PARAM_LABEL(Help, QObject::tr("Draw the border of the plate around the ridge, on the plane."), 0)
    PARAM_BUTTON(ResetCurve, QObject::tr("Reset Curve"), 1)
    PARAM_NUMBER(float, ToleranceOffset, QObject::tr("Tolerance Offset"), "mm", 1.5f, 0.01f, 5, 0.01f, 2)
    PARAM_SWITCH(SubtractPillars, QObject::tr("Subtract Pillars"), true, 3)
};

/// The plate that joins the guide across the ridge.
class OutlinePanel : public StackedPanel, public AsksBeforeNext {
public:
    OutlinePanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent);
    ~OutlinePanel() override;

    bool MayGoOn() override;

private:
    // Null while no drawing tool runs, so check it before use.
    xDrawSurgicalGuideWidget* Tool() const;

    StackedOutlineParams m_params;
};
