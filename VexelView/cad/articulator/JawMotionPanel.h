#pragma once

#include <QWidget>
#include <map>

#include "VexelView/cad/articulator/JawsInStep.h"
#include "foundation/dispatch/dispatch.h"

class QVBoxLayout;
class TMainForm;
class xMeshLabel;
class xReconstruction;

/// What the panels have in common that let a workflow's jaws move. They open again after an undo.
class JawMotionPanel : public QWidget, public qv::enable_dispatch_t {
public:
    ~JawMotionPanel() override;

protected:
    JawMotionPanel(xReconstruction& workflow, TMainForm& form, QWidget* parent);

    /// What the workflow has may have changed.
    virtual void Reopen() = 0;
    void AddAction(const char* name, const QString& text, const std::function<void()>& action);
    /// Another workflow that has something to lend; null when the user takes none. `nothing` is told when none has.
    xReconstruction* AskForOther(const std::function<bool(const xReconstruction&)>& has, const QString& nothing) const;
    /// Where the other jaw comes to over restorations; `cut`: what it passes through is taken off.
    bool Sweep(const std::vector<teeth::ToothPose>& places, bool cut) const;
    /// Those that the step places, and that nothing is joined with yet, by their numbers.
    std::map<int, xMeshLabel*> FindLooseTeeth() const;
    /// The user moves them, beginning with this one, while he sees what else moves the jaws.
    void PlaceTeeth(int tooth = 0);
    /// The user works on these by hand: on that of the tooth that he clicked last.
    void Sculpt(const std::vector<int>& objects);
    static void LookAtAll();
    static void EndTools();

    xReconstruction& m_workflow;
    TMainForm& m_form;
    QVBoxLayout* m_items;
};
