#pragma once

#include "VexelCAD/reconstructions/shells/PreOpDesign.h"
#include "VexelView/cad/crowns/ShapePanels.h"

/// What takes the place of each tooth.
class ToothTypesPanel : public CrownPanel {
public:
    ToothTypesPanel(CrownReconstruction& workflow, QWidget* parent);

private:
    void OnToothChosen() override;
    bool IsDone(const CrownDesign& design, int tooth) const override;
    PreOpDesign Own() const;

    std::map<ShellTooth, QToolButton*> m_kinds;
};

/// In which direction each crown comes off.
class PreOpDirectionsPanel : public CrownPanel {
public:
    PreOpDirectionsPanel(CrownReconstruction& workflow, QWidget* parent);

private:
    void OnToothChosen() override { ShowDirection(); }
    bool IsDone(const CrownDesign& design, int tooth) const override;
    void Turn(const Act<CrownDesign>& turn);
    void ShowDirection();

    QLabel* m_leaning;
};

class xPreOpShellParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, Thickness, QObject::tr("Thickness"), "mm", 0.5f, 0.3f, 1, 0.1f, 0)
};

/// The shapes of crowns, of which only a shell will stay.
class PreOpShellsPanel : public ModelationPanel {
public:
    PreOpShellsPanel(CrownReconstruction& workflow, QWidget* parent);

private:
    xPreOpShellParams m_shell;
};

void RegisterPreOpPanels();
