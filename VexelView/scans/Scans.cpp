#include "VexelView/scans/Scans.h"

#include "VexelView/scans/T3DObjectImportWizard.h"
#include "VexelView/scans/T3DObjectMatchingWizard.h"
#include "VexelView/scans/TObjectList.h"
#include "VexelView/window/PlannerParts.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/Icons.h"

void RegisterScans(doublescan::SeriesReader read) {
    RegisterPlannerPart("scans", 5, [read = std::move(read)](TMainForm& form) {
        TMainTabWidget& tabs = *form.MainTabWidget;
        auto* const matching = new T3DObjectMatchingWizard(form);
        tabs.addTabButton(TMainTabWidget::tr("Import Data"), TabWidgetTab::DataImport, Icon("import"));
        tabs.addWizard(new T3DObjectImportWizard(form, *matching, read), _WIZARD_IMPORT_DATA);
        tabs.addWizard(matching, _WIZARD_STL_REGISTRATION);
        tabs.showWizardOnTab(TabWidgetTab::DataImport, _WIZARD_IMPORT_DATA);
        tabs.showWizardOnTab(TabWidgetTab::DataImport, _WIZARD_STL_REGISTRATION);
    });
    RegisterPlannerPart("objects", 70, [](TMainForm& form) {
        form.MainTabWidget->addPage(TMainTabWidget::tr("Objects"), TabWidgetTab::ObjectList, Icon("list_group"),
                                    {_WIZARD_OBJECT_LIST}, new TObjectList(form));
    });
}
