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
        tabs.addPage(TMainTabWidget::tr("Images"), TabWidgetTab::VolumeOfInterest, Icon("box"), {_WIZARD_TRIM_LAYOUT},
                     new TImageWizard(form));
        tabs.addPage(TMainTabWidget::tr("3D Settings"), TabWidgetTab::Settings3D, Icon("TB_29"),
                     {_WIZARD_3D_SETTINGS_LAYOUT}, new TSettings3D(form));
    });
    RegisterPlannerPart("segmentation", 8, [](TMainForm& form) {
        form.MainTabWidget->addPage(TMainTabWidget::tr("Segmentation"), TabWidgetTab::Segmentation, Icon("IKD_32_05"),
                                    {_WIZARD_DOUBLESCAN_LAYOUT}, new TSegmentationWizard(form));
    });
    RegisterPlannerPart("tools", 65, [](TMainForm& form) {
        form.MainTabWidget->addPage(TMainTabWidget::tr("Tools"), TabWidgetTab::AdvancedTools, Icon("TB_36"),
                                    {_WIZARD_ADVANCED_TOOLS, _TMJ_LAYOUT}, new TAdvancedToolsWizard(form));
    });
}
