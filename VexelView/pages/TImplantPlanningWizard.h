#pragma once

#include "VexelView/window/pagehost/TBaseWizard.h"

class QStackedWidget;
class QToolButton;
class TImplantWizard;
class TMainForm;
class TPinWizard;

/// The implants' page and the pins' page under two tabs. The one in front follows what is selected in the plan.
class TImplantPlanningWizard : public TBaseWizard {
    Q_OBJECT

public:
    explicit TImplantPlanningWizard(TMainForm& form, QWidget* parent = nullptr);

    void onShow() override;
    void onUpdate() override;

    TImplantWizard* getImplantWizard() const { return implantWizard; }
    TPinWizard* getPinWizard() const { return pinWizard; }

private:
    void Bring(TBaseWizard* wizard);
    void FollowSelection();

    TMainForm& m_form;
    TImplantWizard* implantWizard;
    TPinWizard* pinWizard;
    QToolButton *btnImplantPlanning, *btnPinPlanning;
    QStackedWidget* stack;
};
