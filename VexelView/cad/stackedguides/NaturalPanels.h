#pragma once

#include "VexelCAD/tools/params/declare.h"
#include "VexelView/cad/stackedguides/StackedPanel.h"

class xVadoraPluginProsthesisReinforcementPlaneParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, ProsthesisReinforcementThickness, QObject::tr("Prosthesis Reinforcement Thickness"), "mm", 1.2f,
                 0.1f, 50, 0.1f, 0)
};

/// The plane in which the prosthesis is strengthened, between the faces of what is put there.
class ReinforcementPlanePanel : public StackedPanel {
public:
    ReinforcementPlanePanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent);
    ~ReinforcementPlanePanel() override;

private:
    void ShowFaces() const;

    xVadoraPluginProsthesisReinforcementPlaneParams m_params;
};

/// What else only "Natural FP1" sets and prostheses with wells have.
void RegisterNaturalPanels();
