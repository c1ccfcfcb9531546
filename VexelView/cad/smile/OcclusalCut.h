#pragma once

#include "VexelCAD/tools/teeth/xTeethOcclusionCutWidget.h"
#include "VexelView/cad/teeth/SetupPanels.h"

class QToolButton;

/// Cuts a mock-up where it reaches into the scan of the other jaw, at a distance that the user sets. Hidden without
/// such a scan.
class OcclusalCut : public QWidget, public qv::enable_dispatch_t {
public:
    OcclusalCut(SetupReconstruction& workflow, TMainForm& form, QWidget* parent);
    ~OcclusalCut() override;

private:
    void Cut();

    SetupReconstruction& m_workflow;
    TMainForm& m_form;
    xTeethOcclusionCutParams m_params;
    QWidget* m_controls;
};
