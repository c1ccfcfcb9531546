#pragma once

#include "VexelView/cad/stackedguides/StackedPanel.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"

class TSurface;

/// The scan on which all guides are made, or for one step the surface of its own, above what the step does with it.
class ScanPanel : public StackedPanel, public AsksBeforeNext {
public:
    /// `tools`: the panel for that.
    ScanPanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent, const char* tools);
    ~ScanPanel() override;

    bool MayGoOn() override;

private:
    void OpenTools();
    bool Take(const MeshPtr& scan, const std::vector<TSurface*>& originals);

    const char* const m_name;
    QWidget* m_tools = nullptr;
};
