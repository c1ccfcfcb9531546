#pragma once

#include "VexelCAD/reconstructions/segmentation/SegmentationWorkflow.h"
#include "VexelCAD/tools/base/Preview.h"
#include "VexelCAD/tools/params/declare.h"
#include "VexelView/cad/segmentation/TSelectCrownSegmentationTeethWidget.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "foundation/dispatch/dispatch.h"

class xCrownSegmentationCurveEditWidget;
class xCrownSegmentationOneClickWidget;
class xMeshLabel;

using SegmentationReconstruction = Reconstruction<SegmentationDesign>;

/// What the steps of the crown segmentation have in common: the chart of the teeth, and the jaw that is worked on.
class SegmentationPanel : public QWidget, public qv::enable_dispatch_t {
    Q_OBJECT

protected:
    SegmentationPanel(SegmentationReconstruction& workflow,
                      TSelectCrownSegmentationTeethWidget::CrownSelectionMode mode, QWidget* parent);

    int Tooth() const;
    int Jaw() const;
    SegmentationDesign Design() const { return m_workflow.TakeJaw(Jaw()); }
    xMeshLabel* Scan() const { return m_workflow.Find({Roles::Model, 0}, Jaw()); }
    /// 0: none. The other jaw is shown when it is there.
    void Choose(int tooth);
    void ShowJaw(int jaw);
    void LookAtTooth() const;
    /// Brings the chart and the tool up to the design.
    virtual void Follow() = 0;
    /// As one step of undo. Tells why it can't be done.
    void Change(const QString& what, const Act<SegmentationDesign>& act);

    SegmentationReconstruction& m_workflow;
    QVBoxLayout* m_items;
    TSelectCrownSegmentationTeethWidget* m_chart;
};

class SegmentationOptions : public QObject {
    Q_OBJECT
    PARAM_SWITCH(ExtractGingivaSegmentation, QObject::tr("Extract Gingiva Segmentation"), false, 1)
    PARAM_SWITCH(KeepSegmentedCrowns, QObject::tr("Keep Segmented Crowns"), false, 2)
    PARAM_SWITCH(PreserveTextures, QObject::tr("Preserve Textures"), false, 3)
    PARAM_LABEL(ContinueEditingSegmentationText,
                QObject::tr("A saved segmentation exists. Resume working on the last changes made."), 4)
    PARAM_BUTTON(ContinueEditingSegmentation, QObject::tr("Resume Segmentation Editing"), 5)
};

/// One click for each tooth, and seeds where that isn't enough. What they show is found in the background, so the user
/// can go on clicking.
class ToothMarksPanel : public SegmentationPanel, public AsksBeforeNext {
public:
    ToothMarksPanel(SegmentationReconstruction& workflow, TMainForm& form, QWidget* parent);
    ~ToothMarksPanel() override;

private:
    xCrownSegmentationOneClickWidget* Tool() const;
    void Follow() override;
    void Keep(const std::vector<ToothMark>& marks, const QString& step);
    /// Marks all teeth that a network finds on the scan. Whoever hasn't asked for it doesn't read why it failed.
    void MarkTeeth(bool asked);
    void FindTeeth();
    /// For whoever needs them at once. False when that was cancelled or failed.
    bool WaitForTeeth();
    bool MayGoOn() override;
    /// Whether the borders that were redrawn may go; the user is asked when there are any.
    bool MayRedraw();
    void AddOptions();

    SegmentationOptions m_options;
    QWidget* m_controls = nullptr;
    Preview m_finding;
};

/// The borders are led to where they belong: those of the teeth, or that of the gingiva.
class ToothBordersPanel : public SegmentationPanel {
public:
    ToothBordersPanel(SegmentationReconstruction& workflow, TMainForm& form, QWidget* parent);
    ~ToothBordersPanel() override;

private:
    xCrownSegmentationCurveEditWidget* Tool() const;
    void Follow() override;

    const bool m_gingiva;
};

/// The crowns as objects, and their files.
class SegmentedCrownsPanel : public SegmentationPanel {
public:
    SegmentedCrownsPanel(SegmentationReconstruction& workflow, TMainForm& form, QWidget* parent);

private:
    void Follow() override;
    void Export(TMainForm& form) const;
};

void RegisterSegmentationPanels();
