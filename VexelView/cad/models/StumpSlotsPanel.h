#pragma once

#include <QWidget>

#include "VexelCAD/reconstructions/models/ModelBuilderWorkflow.h"
#include "foundation/dispatch/dispatch.h"

class QListWidget;
class xStumpSlotsWidget;

/// The step that tells which stumps become dies, and where their margins are.
class StumpSlotsPanel : public QWidget, public qv::enable_dispatch_t {
    Q_OBJECT

public:
    StumpSlotsPanel(Reconstruction<ModelBuilderDesign>& workflow, QWidget* parent);
    ~StumpSlotsPanel() override;

private:
    int Tooth() const;
    int Jaw() const;
    void Choose(int tooth);
    /// Lets the tool trace the margin of the chosen tooth.
    void Trace();
    void ShowTeeth();
    void SetSlot(int tooth, bool on);
    xStumpSlotsWidget* Tool() const;

    Reconstruction<ModelBuilderDesign>& m_workflow;
    QListWidget* lstStumps;
};
