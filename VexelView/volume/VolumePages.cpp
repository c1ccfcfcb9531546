#include "VexelView/volume/VolumePages.h"

#include "VexelView/volume/TAdvancedToolsWizard.h"
#include "VexelView/volume/TImageWizard.h"
#include "VexelView/volume/TSegmentationWizard.h"
#include "VexelView/volume/TSettings3D.h"
#include "VexelView/window/PlannerParts.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "foundation/widgets/Icons.h"

void RegisterVolumePages() {
    RegisterPlannerPart("volume", 1, [](TMainForm& form) {
        TMainTabWidget& tabs = *form.MainTabWidget;
        const auto add = [&](const QString& text, TabWidgetTab tab, const char* icon, TLayoutType layout,
                             TBaseWizard* page) {
            tabs.addTabButton(text, tab, Icon(icon));
            tabs.addWizard(page, layout);
            tabs.showWizardOnTab(tab, layout);
        };
        add(TMainTabWidget::tr("Images"), TabWidgetTab::VolumeOfInterest, "box", _WIZARD_TRIM_LAYOUT,
            new TImageWizard(form));
        add(TMainTabWidget::tr("3D Settings"), TabWidgetTab::Settings3D, "TB_29", _WIZARD_3D_SETTINGS_LAYOUT,
            new TSettings3D(form));
    });
    RegisterPlannerPart("segmentation", 8, [](TMainForm& form) {
        TMainTabWidget& tabs = *form.MainTabWidget;
        tabs.addTabButton(TMainTabWidget::tr("Segmentation"), TabWidgetTab::Segmentation, Icon("IKD_32_05"));
        tabs.addWizard(new TSegmentationWizard(form), _WIZARD_DOUBLESCAN_LAYOUT);
        tabs.showWizardOnTab(TabWidgetTab::Segmentation, _WIZARD_DOUBLESCAN_LAYOUT);
    });
    RegisterPlannerPart("tools", 65, [](TMainForm& form) {
        TMainTabWidget& tabs = *form.MainTabWidget;
        auto* const page = new TAdvancedToolsWizard(form);
        tabs.addTabButton(TMainTabWidget::tr("Tools"), TabWidgetTab::AdvancedTools, Icon("TB_36"));
        for (const TLayoutType layout : {_WIZARD_ADVANCED_TOOLS, _TMJ_LAYOUT}) {
            tabs.addWizard(page, layout);
            tabs.showWizardOnTab(TabWidgetTab::AdvancedTools, layout);
        }
    });
}
