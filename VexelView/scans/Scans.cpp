/*
 * Registers two parts that planning windows are built from: one for importing and matching scans,
 * one for the list of objects. Each part is a function that gets the window's form and adds pages
 * to its tabs, and the wizards are created by the pages' own make functions. The import wizard
 * holds on to the matching wizard, and a request to match an object from elsewhere in the window
 * is led to the import wizard too.
 */
#include "VexelView/scans/Scans.h"

#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/scans/T3DObjectImportWizard.h"
#include "VexelView/scans/T3DObjectMatchingWizard.h"
#include "VexelView/scans/TObjectList.h"
#include "VexelView/scans/TTreeListWidgetViewer.h"
#include "VexelView/window/PlannerParts.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/pagehost/PlannerPages.h"

// The reader is kept in the part and copied into each window's import page, so it must bear
// copying and serve several windows. An empty one is passed on as it is.
void RegisterScans(doublescan::SeriesReader read) {
    RegisterPlannerPart("scans", 5, [read = std::move(read)](TMainForm& form) {
        TMainTabWidget& tabs = *form.MainTabWidget;
        // Called from an object's menu, it only queues the work. The references to form and tabs
        // are kept, so both must outlive the collection's use of it.
        static_cast<TItem3DCollection&>(*form.Item3DCollection).MatchObject = [&form, &tabs](TSurface& scan) {
            // Its menu has to be gone by then.
            form.dispatch([&tabs, object = QPointer(&scan)] {
                // The scan may be deleted between the request and its turn; the QPointer is null
                // then and nothing happens.
                if (object) static_cast<T3DObjectImportWizard*>(tabs.getWizard(_WIZARD_IMPORT_DATA))->Match(*object);
            });
        };
        tabs.addPage({.layout = _WIZARD_IMPORT_DATA,
                      .tab = TabWidgetTab::DataImport,
                      .title = TMainTabWidget::tr("Import Data"),
                      .icon = "import",
                      .make =
                          [&form, &tabs, read] {
                              // Looked up when the wizard is made and not when the page is added,
                              // since the matching page is only added below. It is dereferenced at
                              // once, so that page has to exist by then.
                              auto* const matching = tabs.getWizard(_WIZARD_STL_REGISTRATION);
                              return new T3DObjectImportWizard(form, static_cast<T3DObjectMatchingWizard&>(*matching),
                                                               read);
                          },
                      .step = true,
                      .view = _3D_FULLSCREEN_VIEW,
                      .choosesView = false});
        // It has no title, icon or step of its own, unlike the import page, which it names as the
        // one to go back to.
        tabs.addPage({.layout = _WIZARD_STL_REGISTRATION,
                      .tab = TabWidgetTab::DataImport,
                      .make = [&form] { return new T3DObjectMatchingWizard(form); },
                      .back = _WIZARD_IMPORT_DATA,
                      .next = TMainTabWidget::tr("Apply"),
                      .previous = TMainTabWidget::tr("Cancel"),
                      .view = _STL_REGISTRATION_VIEW,
                      .remembersView = false,
                      .choosesView = false});
    });
    // Kept apart from the scans and needing nothing of the reader. Its page is also there without
    // images.
    RegisterPlannerPart("objects", 70, [](TMainForm& form) {
        form.MainTabWidget->addPage({.layout = _WIZARD_OBJECT_LIST,
                                     .tab = TabWidgetTab::ObjectList,
                                     .title = TMainTabWidget::tr("Objects"),
                                     .icon = "list_group",
                                     .make = [&form] { return new TObjectList(form); },
                                     .needsImages = false,
                                     .view = _MPR_3D_COMPACT_VIEW});
        TTreeListWidgetViewer::ShowOverSpace(form);
    });
}
