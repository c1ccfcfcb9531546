#pragma once

#include <QWidget>

#include "VexelCAD/tools/dentures/xDentureWidget.h"
#include "foundation/dispatch/dispatch.h"

class JawButtons;
class xReconstruction;

/// The step "Denture Base": the border of each jaw's base is drawn on the jaw. Splints have that step, too.
class DentureBasePanel : public QWidget, public qv::enable_dispatch_t {
public:
    DentureBasePanel(xReconstruction& workflow, QWidget* parent, bool forSplints = false);
    ~DentureBasePanel() override;

protected:
    void Open(int jaw);
    static int Shown();
    /// What was drawn on the jaw that is left.
    void KeepDrawn();

    xReconstruction& m_workflow;

private:
    const bool m_forSplints;
    JawButtons* m_jaws;
};
