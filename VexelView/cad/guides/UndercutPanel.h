#pragma once

#include "VexelView/cad/guides/GuidePanel.h"
#include "VexelView/cad/guides/GuideParams.h"

class xVolumeUndercutWidget;

/// The first step: from where the guide is put on, and how the scan's undercuts are filled.
class UndercutPanel : public GuidePanel {
    Q_OBJECT

public:
    UndercutPanel(Reconstruction<GuideDesign>& workflow, TMainForm& form, QWidget* parent);
    ~UndercutPanel() override;

private:
    /// The design takes what the panel and the tool say.
    Act<GuideDesign> Take() const;
    void TakeScan();
    void ShowDifference(bool on);
    void ChooseScan(const QString& name);
    void Follow();
    xVolumeUndercutWidget* Tool() const;

    TGuideUndercutWidgetParams m_params;
};
