#pragma once

#include <set>

#include "VexelCAD/tools/params/declare.h"
#include "VexelView/cad/stackedguides/StackedPanel.h"

class xVadoraPluginBarsParams : public QObject {
    Q_OBJECT
    PARAM_LABEL(ReducedModel, QObject::tr("Reduced Model"), 2)
    PARAM_SWITCH(SubtractAnalogHoles, QObject::tr("Subtract Analog Holes"), true, 3)
    PARAM_LABEL(Sleeves, QObject::tr("Sleeves"), 5)
    PARAM_SWITCH(DoNotCutSleeves, QObject::tr("Do Not Cut Sleeves"), false, 6)
};

/// The guides with the connectors of their sleeves' supports, and how these and the printed bone are finished. Supports
/// that run into each other are red.
class BarsPanel : public StackedPanel {
public:
    BarsPanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent);
    ~BarsPanel() override;

private:
    void MarkCrossing();

    xVadoraPluginBarsParams m_params;
    QWidget* m_guides;
    std::set<int> m_marked;  ///< sites
};
