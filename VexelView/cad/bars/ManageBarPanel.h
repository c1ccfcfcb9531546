#pragma once

#include <QWidget>
#include <map>

#include "foundation/dispatch/dispatch.h"

class QToolButton;
class QVBoxLayout;
class TMainForm;
class xReconstruction;

/// The step in which a bar is laid and gets what stands on it: a button for each, of which one is open.
class ManageBarPanel : public QWidget, public qv::enable_dispatch_t {
public:
    /// `shape`: the panel for the bar itself, and the name of its button.
    ManageBarPanel(xReconstruction& workflow, TMainForm& form, QWidget* parent,
                   const std::pair<QString, QString>& shape);
    ~ManageBarPanel() override;

private:
    void AddModes();
    void Open(const QString& panel);

    xReconstruction& m_workflow;
    TMainForm& m_form;
    QVBoxLayout* m_items;
    std::map<QString, QToolButton*> m_buttons;
    QWidget* m_content = nullptr;
};
