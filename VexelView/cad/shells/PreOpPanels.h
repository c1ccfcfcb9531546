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
};

class xVirtualPreparationParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, ShrinkValue, QObject::tr("Shrink Value"), "mm", 0.8f, 0.1f, 5, 0.1f, 0)
    PARAM_NUMBER(float, ShrinkAngle, QObject::tr("Shrink Angle"), QString(QChar(0xb0)), 5, 0, 30, 1, 1)
    PARAM_NUMBER(float, BottomRadius, QObject::tr("Bottom Radius"), "mm", 0.5f, 0.05f, 2, 0.05f, 2)
    PARAM_BUTTON(ShrinkSelected, QObject::tr("Shrink Selected"), 3)
    PARAM_BUTTON(ShrinkAll, QObject::tr("Shrink All"), 4)
};

/// How much the virtual preparations take off.
class PreOpAbutmentsPanel : public CrownPanel {
public:
    PreOpAbutmentsPanel(CrownReconstruction& workflow, QWidget* parent);

private:
    void OnToothChosen() override;
    bool IsDone(const CrownDesign& design, int tooth) const override;
    void Shrink(std::optional<int> tooth);

    xVirtualPreparationParams m_params;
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
