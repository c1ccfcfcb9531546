#pragma once

#include <QWidget>

#include "VexelCAD/reconstructions/splints/TryInGuide.h"
#include "VexelCAD/tools/params/declare.h"
#include "foundation/dispatch/dispatch.h"

class xTryInRxGuideStripsParams : public QObject {
    Q_OBJECT
    PARAM_COMBOBOX(Strips, QObject::tr("Strips"), {}, {}, 0, 0)
    PARAM_BUTTON(AddStrip, QObject::tr("Add Strip"), 1)
    PARAM_BUTTON(RemoveSelectedStrip, QObject::tr("Remove Selected Strip"), 2)
    PARAM_BUTTON(RemoveLastStrip, QObject::tr("Remove Last Strip"), 3)
    PARAM_BUTTON(RemoveAllStrips, QObject::tr("Remove All Strips"), 4)
    PARAM_NUMBER(float, Roundness, QObject::tr("Cut Roundness"), "mm", 0.1f, 0, 0.5f, 0.01f, 5)
};

/// Strips of the upper guide: the chosen one is laid by a tool for bars.
class StripsPanel : public QWidget, private qv::enable_dispatch_t {
public:
    StripsPanel(xReconstruction& workflow, QWidget* parent);
    ~StripsPanel() override;

private:
    TryInDesign Upper() const;
    /// Lists the strips, and lays the chosen one.
    void Follow();
    void Lay();
    void Change(const QString& what, const Act<TryInDesign>& act);
    void Remove(const std::vector<int>& numbers);

    xReconstruction& m_workflow;
    xTryInRxGuideStripsParams m_params;
    QWidget* m_controls;
    int m_chosen = 0;
};
