#pragma once

#include "VexelCAD/reconstructions/waxups/GumSteps.h"
#include "VexelView/cad/abutments/AbutmentPanels.h"
#include "VexelView/cad/crowns/CrownPanel.h"

/// The way of each crown through the gum: its rings are moved, or its end is traced on the gum.
class GumPanel : public CrownPanel {
public:
    GumPanel(CrownReconstruction& workflow, QWidget* parent);
    ~GumPanel() override;

private:
    bool IsDone(const CrownDesign& design, int tooth) const override { return design.Mesh(GumSteps::Profile, tooth); }
    void OnToothChosen() override { Follow(); }
    void Follow();
    void Trace();
    void ShowLimits(bool tell);
    void SetShape(const std::vector<int>& teeth);

    xEditEmergencyProfilesParams m_params;
    QLabel* m_ends;
    QWidget* m_shape;
    GumLines* m_lines;
    QToolButton* m_trace;
};
