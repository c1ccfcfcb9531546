#pragma once

#include "VexelCAD/reconstructions/waxups/ShellWorkflow.h"
#include "VexelView/cad/crowns/ShapePanels.h"

class xShellParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, ShellThickness, QObject::tr("Shell Thickness"), "mm", 0.5f, 0.1f, 5, 0.1f, 0)
    PARAM_NUMBER(float, ShellMargin, QObject::tr("Shell Margin"), "mm", 0.05f, 0, 1, 0.01f, 1)
};

/// The modelation of crowns, of which only a shell will stay.
class ShellModelationPanel : public ModelationPanel {
public:
    ShellModelationPanel(CrownReconstruction& workflow, QWidget* parent);

private:
    xShellParams m_shell;
};
