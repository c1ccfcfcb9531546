#pragma once

#include "VexelCAD/reconstructions/restorations/HybridTeeth.h"
#include "VexelView/cad/crowns/CrownPanel.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"

/// What each tooth gets. Several can be marked and set at once.
class TeethAssignmentPanel : public CrownPanel, public AsksBeforeNext {
public:
    TeethAssignmentPanel(CrownReconstruction& workflow, QWidget* parent);
    bool MayGoOn() override;

private:
    bool IsDone(const CrownDesign&, int) const override { return true; }
    void AddKinds(QMenu& menu);
    void Follow();

    QLabel* m_legend;
};
