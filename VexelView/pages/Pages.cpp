#include "VexelView/pages/Pages.h"

#include "VexelView/pages/TImplantPlanningWizard.h"
#include "VexelView/pages/TNerveWizard.h"
#include "VexelView/pages/TSettingsCPR.h"
#include "VexelView/window/PlannerParts.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "foundation/widgets/Icons.h"

static void AddPages(TMainForm& form) {
    TMainTabWidget& tabs = *form.MainTabWidget;
    tabs.addPage(TMainTabWidget::tr("Pano"), TabWidgetTab::PanoramicCurve, Icon("panorama"), {_WIZARD_DRAW_CPR_LAYOUT},
                 new TSettingsCPR(form));
    tabs.addPage(TMainTabWidget::tr("Nerve"), TabWidgetTab::Nerve, Icon("nerve"), {_WIZARD_DRAW_NERVE_LAYOUT},
                 new TNerveWizard(form));
    tabs.addPage(TMainTabWidget::tr("Implants"), TabWidgetTab::ImplantPlanning, Icon("implant"), {_IMPLANT_LAYOUT},
                 new TImplantPlanningWizard(form));
}

void RegisterPages() {
    RegisterPlannerPart("pages", 10, AddPages);
}
