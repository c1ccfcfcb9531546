#pragma once

#include <QWidget>

#include "VexelCAD/document/observers/DocumentEvents.h"
#include "foundation/dispatch/dispatch.h"

class QBoxLayout;
class QToolButton;
class TMainForm;
class xReconstruction;

/// A button for each thing that can be made of the project's objects, or done to them.
class HubPanel : public QWidget, public qv::enable_dispatch_t, private IxObjectsChangeEvent {
public:
    HubPanel(xReconstruction& workflow, TMainForm& form, QWidget* parent);
    ~HubPanel() override;

private:
    /// `needs`: so many objects.
    void AddButton(QBoxLayout* column, const char* name, const QString& text, const char* icon, std::size_t needs,
                   std::function<void()> press);
    /// Leads to a tool, which may be for certain objects.
    void Open(int step, const QString& title, const std::vector<int>& objects);
    void OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent, int) override;
    void UpdateButtons();

    xReconstruction& m_workflow;
    TMainForm& m_form;
    std::vector<std::pair<QToolButton*, std::size_t>> m_buttons;
};
