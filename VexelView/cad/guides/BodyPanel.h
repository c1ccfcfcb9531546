#pragma once

#include "VexelView/cad/guides/GuidePanel.h"
#include "VexelView/cad/guides/GuideTools.h"

enum class TAreaSelectionMode : int;
class xDrawSurgicalGuideWidget;

/// The second step: the region that the guide covers, its body, and what is worked into it.
class BodyPanel : public GuidePanel {
    Q_OBJECT

public:
    BodyPanel(Reconstruction<GuideDesign>& workflow, TMainForm& form, QWidget* parent);
    ~BodyPanel() override;

private:
    void ShowProsthesis();
    void ShowSleeves();
    /// Their names in the view do the same as those in the list.
    void ShowNames();
    void LeaveOut(int sleeve);
    void StartTool(TAreaSelectionMode mode);
    void FollowTool();
    /// Proposes it.
    bool DrawRegion();
    void CreateGuide();
    GuideRecipe Recipe();
    void ShowGuide();
    xDrawSurgicalGuideWidget* Tool() const;

    TGuideWidgetParams m_params;
    GuideTools m_tools;
};
