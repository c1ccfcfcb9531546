#pragma once

#include "VexelCAD/tools/teeth/xTeethOcclusionCutWidget.h"
#include "VexelView/cad/teeth/SetupPanels.h"

class QToolButton;

/// Cuts what is made for a jaw where it reaches into the other one, at a distance that the user sets. Hidden without a
/// scan of that.
class OcclusalCut : public QWidget, public qv::enable_dispatch_t {
public:
    /// `cut` counts the bodies that changed.
    using Cut = std::function<Act<SetupDesign>(float offset, float roundness, std::shared_ptr<int> cut)>;
    OcclusalCut(SetupReconstruction& workflow, TMainForm& form, Cut cut, QWidget* parent);
    ~OcclusalCut() override;
    std::function<void()> Refused;  ///< after the user has read why

private:
    void Run();

    const Cut m_cut;
    SetupReconstruction& m_workflow;
    TMainForm& m_form;
    xTeethOcclusionCutParams m_params;
    QWidget* m_controls;
};
