#pragma once

#include <QWidget>

#include "VexelView/cad/workflows/SourceScans.h"
#include "foundation/dispatch/dispatch.h"

class QComboBox;
class QToolButton;
class xReconstruction;

/// A surface of the design, which the user can exchange for another one of the project or its plan, or for a file. That
/// may have to be brought to its place first.
class SourceChoice : public QWidget, public qv::enable_dispatch_t {
public:
    struct Question {
        const char* name;  ///< of the list
        QString import;    ///< what the button for files says
        SourceScans::Kind kind = SourceScans::LowerJaw;
        MeshPtr now;  ///< null: the design has none
        /// False when the design keeps what it has. `originals`: of the plan.
        std::function<bool(const MeshPtr& chosen, const std::vector<TSurface*>& originals)> take;
    };
    SourceChoice(const xReconstruction& workflow, Question question, TMainForm& form, QWidget* parent);
    ~SourceChoice() override;

private:
    void List();
    void Import();
    /// Onto the scan, with the tools that match surfaces, until the user takes it as it lies, or gives it up.
    void BringToPlace(int scan);
    void EndPlacing();
    void Take(int scan);

    const xReconstruction& m_workflow;
    const Question m_question;
    TMainForm& m_form;
    SourceScans m_scans;
    MeshPtr m_now;
    QComboBox* m_list;
    QWidget* m_placing = nullptr;
};
