#pragma once

#include "VexelView/cad/stackedguides/StackedPanel.h"

/// What is put onto the carrier guide: the cones or the indexes, one section at a time.
class CarrierPanel : public StackedPanel {
public:
    CarrierPanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent);

private:
    void Open(const char* panel);

    QWidget* m_open = nullptr;
};
