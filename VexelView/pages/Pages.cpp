/*
 * Describes the pages for the curve, the nerves and the implants, and registers AddPages() to put
 * them into a window's tabs. The nerve tab also gets OpenNerves(), which leads to the curve page
 * as long as there is no usable curve. The functions handed over hold a reference to the form, so
 * they may only be called while it lives.
 */
#include "VexelView/pages/Pages.h"

#include "VexelView/pages/TImplantPlanningWizard.h"
#include "VexelView/pages/TNerveWizard.h"
#include "VexelView/pages/TSettingsCPR.h"
#include "VexelView/window/PlannerParts.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/pagehost/PlannerPages.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "foundation/widgets/xError.h"

/// Canals are followed in the panorama, and shown by its cross-sections.
static void OpenNerves(TMainForm& form) {
    TMainTabWidget& tabs = *form.MainTabWidget;
    const TObject3D* const curve = form.GetCurrentCPR();
    // A single point gives no line to follow, so at least two are needed. Otherwise the user is
    // told, and then taken to the curve page.
    if (curve && curve->GetPointCount() >= 2)
        return tabs.showLayoutAndNotify(TabWidgetTab::Nerve, _WIZARD_DRAW_NERVE_LAYOUT);
    xError::ShowError(TMainForm::tr("Please draw Pano before creating the nerve."), TMainForm::tr("Pano warning"),
                      false, &form);
    // The curve page is already open, so the layout needs no change.
    if (form.GetLayoutType() == _WIZARD_DRAW_CPR_LAYOUT) return tabs.updateTabIconLabel();
    tabs.showLayoutAndNotify(TabWidgetTab::PanoramicCurve, _WIZARD_DRAW_CPR_LAYOUT);
}

static void AddPages(TMainForm& form) {
    TMainTabWidget& tabs = *form.MainTabWidget;
    // The fields must stand in the order in which PlannerPage declares them; one left out gets its
    // default. `make` creates the widget only when it is called.
    tabs.addPage({.layout = _WIZARD_DRAW_CPR_LAYOUT,
                  .tab = TabWidgetTab::PanoramicCurve,
                  .title = TMainTabWidget::tr("Pano"),
                  .icon = "panorama",
                  .make = [&form] { return new TSettingsCPR(form); },
                  .step = true,
                  .view = _DRAW_CPR_VIEW,
                  .remembersView = false,
                  .mouse = PlannerPage::Mouse::DrawsCurve});
    tabs.addPage({.layout = _WIZARD_DRAW_NERVE_LAYOUT,
                  .tab = TabWidgetTab::Nerve,
                  .title = TMainTabWidget::tr("Nerve"),
                  .icon = "nerve",
                  .make = [&form] { return new TNerveWizard(form); },
                  .step = true,
                  .view = _DRAW_NERVE_VIEW,
                  .remembersView = false,
                  .mouse = PlannerPage::Mouse::DrawsNerves});
    tabs.executeFunctionOnTab(TabWidgetTab::Nerve, [&form] { OpenNerves(form); });
    // Unlike the two drawing pages, this one sets neither `mouse` nor `remembersView`, so the
    // defaults hold.
    tabs.addPage({.layout = _IMPLANT_LAYOUT,
                  .tab = TabWidgetTab::ImplantPlanning,
                  .title = TMainTabWidget::tr("Implants"),
                  .icon = "implant",
                  .make = [&form] { return new TImplantPlanningWizard(form); },
                  .step = true,
                  .reopened = PlannerPage::Reopened::WithCurve,
                  .view = _3D_CROSS_AXIAL,
                  .showsSlices = true});
}

void RegisterPages() {
    RegisterPlannerPart("pages", 10, AddPages);
}
