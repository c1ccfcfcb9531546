#include "VexelView/cad/libraries/Libraries.h"

#include "VexelCAD/views/menu/ObjectMenu.h"
#include "VexelView/cad/crowns/TMillingLibraryWidget.h"
#include "VexelView/cad/libraries/CustomObjects.h"
#include "VexelView/cad/libraries/ImplantCatalogue.h"
#include "VexelView/cad/workflows/TProjectSetupWizard.h"
#include "VexelView/window/TMainForm.h"

void RegisterLibraries() {
    using Wizard = TProjectSetupWizard;
    OfferObjectEntries(CustomObjects::AddEntries);
    Wizard::OfferLibrary({"btnMillingLibrary", QT_TRANSLATE_NOOP("TProjectSetupWizard", "Pre-Set Library"),
                          [](TMainForm& form) { TMillingLibraryWidget(&form).exec(); }});
    Wizard::OfferLibrary({"btnImplantLibrary", QT_TRANSLATE_NOOP("TProjectSetupWizard", "Implant Library"),
                          [](TMainForm& form) { ChooseImplant(nullptr, {}, &form); }});
    Wizard::OfferLibrary({"btnCustomObjects", QT_TRANSLATE_NOOP("TProjectSetupWizard", "Load Object From Library"),
                          CustomObjects::Load});
    Wizard::OfferLibrary({"btnPrimitive", QT_TRANSLATE_NOOP("TProjectSetupWizard", "Add Geometric Primitive"),
                          CustomObjects::AddPrimitive});
}
