/*
 * Registers three planner parts, each a function that adds its pages to the tab widget of the
 * window it is given. Nothing is built at registration: a page carries a make function that
 * creates or finds its wizard when called. Fields that a page doesn't name keep the defaults of
 * PlannerPage.
 */
#include "VexelView/volume/VolumePages.h"

#include "VexelView/volume/TAdvancedToolsWizard.h"
#include "VexelView/volume/TImageWizard.h"
#include "VexelView/volume/TSegmentationWizard.h"
#include "VexelView/volume/TSettings3D.h"
#include "VexelView/window/PlannerParts.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/pagehost/PlannerPages.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"

void RegisterVolumePages() {
    RegisterPlannerPart("volume", 1, [](TMainForm& form) {
        TMainTabWidget& tabs = *form.MainTabWidget;
        tabs.addPage({.layout = _WIZARD_TRIM_LAYOUT,
                      .tab = TabWidgetTab::VolumeOfInterest,
                      .title = TMainTabWidget::tr("Images"),
                      .icon = "box",
                      .make = [&form] { return new TImageWizard(form); },
                      .step = true,
                      .starts = true,
                      .reopened = PlannerPage::Reopened::Always,
                      .view = _3D_FULLSCREEN_VIEW,
                      .showsBox = true});
        // Shares the full 3-D view with the page before, but neither starts the steps nor shows
        // the box.
        tabs.addPage({.layout = _WIZARD_3D_SETTINGS_LAYOUT,
                      .tab = TabWidgetTab::Settings3D,
                      .title = TMainTabWidget::tr("3D Settings"),
                      .icon = "TB_29",
                      .make = [&form] { return new TSettings3D(form); },
                      .step = true,
                      .reopened = PlannerPage::Reopened::Always,
                      .view = _3D_FULLSCREEN_VIEW});
    });
    RegisterPlannerPart("segmentation", 8, [](TMainForm& form) {
        form.MainTabWidget->addPage({.layout = _WIZARD_DOUBLESCAN_LAYOUT,
                                     .tab = TabWidgetTab::Segmentation,
                                     .title = TMainTabWidget::tr("Segmentation"),
                                     .icon = "IKD_32_05",
                                     .make = [&form] { return new TSegmentationWizard(form); },
                                     .back = _WIZARD_IMPORT_DATA,
                                     .next = TMainTabWidget::tr("Finish"),
                                     .view = _MPR_3D_COMPACT_VIEW,
                                     .remembersView = false});
    });
    RegisterPlannerPart("tools", 65, [](TMainForm& form) {
        TMainTabWidget& tabs = *form.MainTabWidget;
        tabs.addPage({.layout = _WIZARD_ADVANCED_TOOLS,
                      .tab = TabWidgetTab::AdvancedTools,
                      .title = TMainTabWidget::tr("Tools"),
                      .icon = "TB_36",
                      .make = [&form] { return new TAdvancedToolsWizard(form); },
                      .next = TMainTabWidget::tr("Finalize"),
                      .hasPrevious = false,
                      .view = _MPR_3D_VIEW});
        // A second layout on the same tab, with no title or icon of its own. Its make returns the
        // wizard of the tools page instead of a new one, so both layouts share one object and its
        // state; the page above has to be there for that. The capture of tabs refers to the widget
        // itself and stays valid after this function returns.
        tabs.addPage({.layout = _TMJ_LAYOUT,
                      .tab = TabWidgetTab::AdvancedTools,
                      .make = [&tabs] { return tabs.getWizard(_WIZARD_ADVANCED_TOOLS); },
                      .reopened = PlannerPage::Reopened::Always,
                      .view = _TMJ_LAYOUT_MPR});
    });
}
