#pragma once

#include "VexelCAD/tools/teeth/xTeethOcclusionCutWidget.h"
#include "VexelView/cad/teeth/SetupPanels.h"

class QToolButton;

/// Cuts what is made for a jaw where it reaches into another body, at a distance that the user sets. Usually that is
/// the other jaw, without whose scan it is hidden.
class OcclusalCut : public QWidget, public qv::enable_dispatch_t {
public:
    /// `cut` counts the bodies that changed.
    using Cut = std::function<Act<SetupDesign>(float offset, float roundness, std::shared_ptr<int> cut)>;
    OcclusalCut(SetupReconstruction& workflow, TMainForm& form, Cut cut, QWidget* parent);
    struct Texts {
        const char* button;
        QString title, nothing;  ///< told when nothing had to be cut
        float offset = 0.1f;     ///< in mm, to begin with
    };
    OcclusalCut(SetupReconstruction& workflow, TMainForm& form, Cut cut, QWidget* parent, Texts texts);
    /// For other workflows: `run` changes them.
    using Run = std::function<Status(float offset, float roundness, std::shared_ptr<int> cut)>;
    OcclusalCut(Run run, TMainForm& form, QWidget* parent, Texts texts);
    ~OcclusalCut() override;
    std::function<void()> Refused;  ///< after the user has read why

private:
    void Start();

    const Run m_run;
    const Texts m_texts;
    TMainForm& m_form;
    xTeethOcclusionCutParams m_params;
    QWidget* m_controls;
};
