#pragma once

#include <QWidget>
#include <optional>

#include "VexelCAD/reconstructions/guides/GuideWorkflow.h"
#include "VexelView/cad/guides/PlanBodies.h"
#include "foundation/dispatch/dispatch.h"

class QLabel;
class QToolButton;
class QVBoxLayout;
class TActiveToolWidget;
class TSurface;
class TMainForm;
class xMeshLabel;

/// The scans that a guide can be made on, the usual one first: that of the anatomy, or else the largest.
std::vector<TSurface*> FindGuideScans(const TMainForm& form);
/// A prosthesis that can be the body of a guide; null without one.
TSurface* FindProsthesis(const TMainForm& form);
/// What the guide of the design lies on, or is made of: the usual scan until another one is chosen. Null when it is
/// gone.
TSurface* FindGuideBase(const GuideDesign& design, const TMainForm& form);
/// What changed in the plan since the guide was made, by name.
QStringList FindGuideChanges(const xReconstruction& workflow, const TMainForm& form);

/// What the panels of both steps have in common: the plan's bodies beside the design, and a line that tells when the
/// plan has moved on.
class GuidePanel : public QWidget, public qv::enable_dispatch_t {
    Q_OBJECT

protected:
    GuidePanel(Reconstruction<GuideDesign>& workflow, TMainForm& form, QWidget* parent);
    ~GuidePanel() override;

    GuideDesign Design() const { return m_workflow.Take().front(); }
    QStringList LeftOut() const { return Design().leftOut.split('\n', Qt::SkipEmptyParts); }
    bool IsUpper() const;
    xMeshLabel* Find(const Role& role) const { return m_workflow.Find({role, 0}); }
    /// As one step of undo. Tells why it can't be done.
    bool Change(const QString& what, const std::vector<Act<GuideDesign>>& acts);
    /// The plan's sleeves as they are now; tells which are missing.
    bool UpdateSleeves();
    /// The scan or the prosthesis as it is in the plan now, when the design has another one; otherwise null.
    MeshPtr FindChangedBase() const;
    /// Says that the plan has it no more; otherwise empty.
    QString FindMissingBase() const;
    void ShowOutdated();
    /// The implants of the design's jaw, and the jaw from the side of its teeth.
    void ShowPlan();
    void AddControls(QObject& params);

    Reconstruction<GuideDesign>& m_workflow;
    TMainForm& m_form;
    std::vector<PlannedSleeve> m_sleeves;
    QVBoxLayout* m_items;
    std::vector<QWidget*> m_controls;  ///< they read the parameters as long as they live

private:
    std::optional<PlanBodies> m_bodies;
    QLabel* m_notice;
    QToolButton* m_import;
    QString m_problem;  ///< why the plan's sleeves can't be had
};
