#pragma once

#include <QWidget>

#include "VexelCAD/reconstructions/stackedguides/StackedGuideWorkflow.h"
#include "foundation/dispatch/dispatch.h"

class QVBoxLayout;
class TMainForm;
class xMeshLabel;

/// What the panels of all steps have in common.
class StackedPanel : public QWidget, public qv::enable_dispatch_t {
protected:
    StackedPanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent);
    ~StackedPanel() override;

    StackedGuideDesign Design() const { return m_workflow.Take().front(); }
    xMeshLabel* Find(const Role& role, int number = 0) const { return m_workflow.Find({role, number}); }
    /// As one step of undo. Tells why it can't be done.
    bool Change(const QString& what, const std::vector<Act<StackedGuideDesign>>& acts);
    /// Among the objects of that role; 0: none of them.
    void MarkChosen(const Role& role, int number) const;
    /// A list of what can be the prosthesis. `take`: false when it can't.
    QWidget* ChooseProsthesis(const StackedGuideDesign& design, const std::function<bool(const MeshPtr&)>& take);
    QWidget* ChooseProsthesis(const char* name, const QString& import, const MeshPtr& now,
                              const std::function<bool(const MeshPtr&)>& take);
    /// The controls of a parameter object, which has to live as long as the panel.
    void AddControls(QObject& params);

    Reconstruction<StackedGuideDesign>& m_workflow;
    TMainForm& m_form;
    QVBoxLayout* m_items;
    std::vector<QWidget*> m_controls;  ///< they read the parameters: derived panels delete them first
};
