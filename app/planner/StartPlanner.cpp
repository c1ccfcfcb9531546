/*
 * Puts the planner together from its parts and returns its table of functions. PlannerLibrary
 * looks the function up by its plain name, which is why it has C linkage. Loading happens on
 * another thread, but the call itself comes from PlannerLibrary::Entry, on the thread that asks
 * for the planner. Entry keeps the pointer, so a successful start is not repeated there. A new
 * part of the planner needs its header and its registration here.
 */
#include "VexelView/cad/abutments/AbutmentPanels.h"
#include "VexelView/cad/articulator/ArticulatorPanel.h"
#include "VexelView/cad/barparts/BarPartPanels.h"
#include "VexelView/cad/bars/BarPanels.h"
#include "VexelView/cad/copies/CopyPanels.h"
#include "VexelView/cad/crowns/CrownPanels.h"
#include "VexelView/cad/dentures/DenturePanels.h"
#include "VexelView/cad/digitalwaxups/GingivaBasePanel.h"
#include "VexelView/cad/grafts/GraftPanels.h"
#include "VexelView/cad/guides/GuidePage.h"
#include "VexelView/cad/hybrids/HybridPanels.h"
#include "VexelView/cad/libraries/Libraries.h"
#include "VexelView/cad/models/BuilderPanels.h"
#include "VexelView/cad/provisionals/ProvisionalPanels.h"
#include "VexelView/cad/sandbox/SandboxPanels.h"
#include "VexelView/cad/scanabutments/SupportMarginsPanel.h"
#include "VexelView/cad/scanbodies/ScanBodiesPanel.h"
#include "VexelView/cad/segmentation/SegmentationPanel.h"
#include "VexelView/cad/shells/PreOpPanels.h"
#include "VexelView/cad/slotguides/SlotGuidePage.h"
#include "VexelView/cad/smile/SmilePanels.h"
#include "VexelView/cad/splints/SplintPanels.h"
#include "VexelView/cad/stackedguides/StackedGuidePage.h"
#include "VexelView/cad/teeth/SetupPanels.h"
#include "VexelView/cad/waxups/WaxupPanels.h"
#include "VexelView/cad/workflows/TWorkflowPage.h"
#include "VexelView/export/TDataExport.h"
#include "VexelView/models/TModelWizard.h"
#include "VexelView/pages/Pages.h"
#include "VexelView/project/TPlannerProject.h"
#include "VexelView/report/ImplantReport.h"
#include "VexelView/reporteditor/TCustomReportsWizard.h"
#include "VexelView/scans/Scans.h"
#include "VexelView/volume/VolumePages.h"
#include "VexelView/window/PlannerTable.h"
#include "app/planner/LibraryPreview.h"
#include "app/planner/SeriesFolder.h"

/// The whole planner behind one name, for a program that loads it while it runs.
extern "C" const PlannerEntry* StartPlanner() {
    RegisterProject();
    RegisterVolumePages();
    // The scans get the folder reader as a function, so it can be replaced here without a change
    // to them.
    RegisterScans(ReadSeriesFolder);
    RegisterPages();
    RegisterDataExport();
    RegisterCadModule();
    RegisterGuideDesign();
    RegisterStackedGuides();
    RegisterSlotGuides();
    RegisterCrownPanels();
    RegisterLibraries();
    RegisterAbutmentPanels();
    RegisterWaxupPanels();
    RegisterPreOpPanels();
    RegisterProvisionalPanels();
    RegisterScanAbutmentPanels();
    RegisterHybridPanels();
    RegisterBarPanels();
    RegisterBarPartPanels();
    RegisterScanBodyPanels();
    RegisterModelBuilderPanels();
    RegisterSegmentationPanels();
    RegisterTeethPanels();
    RegisterDigitalWaxupPanels();
    RegisterSmilePanels();
    RegisterDenturePanels();
    RegisterSplintPanels();
    RegisterArticulatorPanel();
    RegisterSandboxPanels();
    RegisterGraftPanels();
    RegisterCopyPanels();
    RegisterWorkflowPage();
    RegisterImplantReport();
    RegisterCustomReports();
    RegisterModels();
    // Taken after the registrations above. It is static because the caller keeps the pointer:
    // PlannerLibrary never unloads the library, so the table stays valid until the program ends.
    static PlannerEntry entry = GetPlannerEntry();
    // Set on this copy of the table, since the preview belongs to the app folder and is added from
    // here.
    entry.xExecSTLLibraryPreview = ExecSTLLibraryPreview;
    return &entry;
}
