/*
 * Declares the parameters of finalizing and the panel that edits them for one jaw after the other.
 * The panel owns the parameters as a member; Show fills them from a design and Take writes them
 * back, and the panel decides when. Through MayGoOn it can refuse the next step.
 */
#pragma once

#include <QWidget>

#include "VexelCAD/tools/params/declare.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "foundation/dispatch/dispatch.h"

class JawButtons;
class TMainForm;
class xMeshLabel;
struct DentureDesign;

class xDentureFinalizeParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, TeethOffset, QObject::tr("Teeth Offset"), "mm", 0.2f, 0, 1, 0.01f, 0)
    PARAM_NUMBER(float, MinDentureThickness, QObject::tr("Min. Denture Thickness"), "mm", 1, 1, 3, 0.1f, 1)
    PARAM_SWITCH(ToothReductionCoping, QObject::tr("Generate Tooth Reduction Coping"), false, 2)
    PARAM_NUMBER(float, HeelProtectionThickness, QObject::tr("Heel Protection Thickness"), "mm", 0, 0, 3, 0.1f, 3)
    PARAM_SWITCH(AnticipateMilling, QObject::tr("Anticipate Milling"), true, 4)
    PARAM_SWITCH(FlatTool, QObject::tr("Flat Tool"), false, 5)
    PARAM_NUMBER(float, Diameter, QObject::tr("Diameter"), "mm", 1.04f, 0.1f, 2, 0.01f, 6)
    PARAM_NUMBER(float, FlatPercentage, QObject::tr("Flat Percentage"), "%", 80, 1, 100, 1, 7)
    PARAM_NUMBER(float, Smooth, QObject::tr("Smooth"), "", 10, 0, 20, 1, 8)
    PARAM_NUMBER(float, CutOffset, QObject::tr("Offset"), "mm", 0.1f, 0, 2, 0.01f, 9)
    PARAM_BUTTON(CutIntersection, QObject::tr("Cut"), 10)
    PARAM_BUTTON(OffsetByBrush, QObject::tr("Offset By Brush"), 11)

public:
    xDentureFinalizeParams();
    void Show(const DentureDesign& design);
    void Take(DentureDesign& design) const;

private:
    /// Only teeth that are made apart have pockets.
    void ShowWhatCounts();

    // Remembered from the design shown last, because the switches also call ShowWhatCounts, when
    // no design is at hand.
    bool m_hasBoughtTeeth = false;
};

/// The step "Finalize": how teeth and base come together, for each jaw.
class DentureFinalizePanel : public QWidget, public AsksBeforeNext, public qv::enable_dispatch_t {
public:
    DentureFinalizePanel(xReconstruction& workflow, TMainForm& form, QWidget* parent);
    ~DentureFinalizePanel() override;
    /// Not while a denture reaches into the other jaw.
    bool MayGoOn() override;

private:
    void Open(int jaw);
    // Stores the parameters in the design of the jaw shown. On false the callers stay where they
    // are.
    bool Keep();
    /// Of the jaw that is shown.
    void Cut();
    // Looked up at each call instead of being stored, as a change can replace the base. Null if
    // the jaw has none.
    xMeshLabel* FindBase() const;
    void StartBrush();

    xReconstruction& m_workflow;
    TMainForm& m_form;
    xDentureFinalizeParams m_params;
    JawButtons* m_jaws;
    // Reads m_params, so the destructor deletes it before the members go.
    QWidget* m_controls;
    // Is -1 only until the constructor opens the first jaw.
    int m_jaw = -1;
};
