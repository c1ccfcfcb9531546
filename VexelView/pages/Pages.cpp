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
    const auto add = [&](const QString& text, TabWidgetTab tab, const char* icon, TLayoutType layout,
                         TBaseWizard* page) {
        tabs.addTabButton(text, tab, Icon(icon));
        tabs.addWizard(page, layout);
        tabs.showWizardOnTab(tab, layout);
    };
    add(TMainTabWidget::tr("Pano"), TabWidgetTab::PanoramicCurve, "panorama", _WIZARD_DRAW_CPR_LAYOUT,
        new TSettingsCPR(form));
    add(TMainTabWidget::tr("Nerve"), TabWidgetTab::Nerve, "nerve", _WIZARD_DRAW_NERVE_LAYOUT, new TNerveWizard(form));
    add(TMainTabWidget::tr("Implants"), TabWidgetTab::ImplantPlanning, "implant", _IMPLANT_LAYOUT,
        new TImplantPlanningWizard(form));
}

void RegisterPages() {
    RegisterPlannerPart("pages", 10, AddPages);
}
