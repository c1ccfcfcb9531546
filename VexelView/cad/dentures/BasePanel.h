#pragma once

#include <QWidget>

#include "VexelCAD/tools/dentures/xDentureWidget.h"
#include "foundation/dispatch/dispatch.h"

class JawButtons;
class xReconstruction;

/// The step "Denture Base": the border of each jaw's base is drawn on the jaw.
class DentureBasePanel : public QWidget, public qv::enable_dispatch_t {
public:
    DentureBasePanel(xReconstruction& workflow, QWidget* parent);
    ~DentureBasePanel() override;

private:
    void Open(int jaw);

    xReconstruction& m_workflow;
    JawButtons* m_jaws;
};
