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
    ManageBarPanel(xReconstruction& workflow, TMainForm& form, QWidget* parent);
    ~ManageBarPanel() override;

private:
    void Open(const QString& panel);

    xReconstruction& m_workflow;
    TMainForm& m_form;
    QVBoxLayout* m_items;
    std::map<QString, QToolButton*> m_buttons;
    QWidget* m_content = nullptr;
};
