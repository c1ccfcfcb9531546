#pragma once

#include "VexelView/cad/crowns/CrownPanel.h"

class xMarginLinesWidget;

/// The step in which the user traces the margins of the prepared teeth.
class MarginsPanel : public CrownPanel {
public:
    MarginsPanel(CrownReconstruction& workflow, QWidget* parent);
    ~MarginsPanel() override;

private:
    void OnToothChosen() override;
    bool IsDone(const CrownDesign& design, int tooth) const override;
    xMarginLinesWidget* Tool() const;
};
