/*
 * Calls the Register function of one workflow after another, which fills the list that
 * Workflows::GetAll gives back. The calls pass nothing to each other here. To offer a new
 * workflow, include its header and add its call; the tests of tables and walks begin with this
 * function and go through the list, so they meet the new one at once.
 */
#include "VexelCAD/reconstructions/all/AllWorkflows.h"

#include "VexelCAD/reconstructions/abutments/AbutmentWorkflow.h"
#include "VexelCAD/reconstructions/abutments/DravikAbutment.h"
#include "VexelCAD/reconstructions/bars/BarOnCustomAbutments.h"
#include "VexelCAD/reconstructions/bars/BarOnScanAbutments.h"
#include "VexelCAD/reconstructions/copies/CopyWorkflow.h"
#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"
#include "VexelCAD/reconstructions/dentures/DentureWorkflow.h"
#include "VexelCAD/reconstructions/digitalwaxups/DigitalWaxup.h"
#include "VexelCAD/reconstructions/grafts/BoneSegmentation.h"
#include "VexelCAD/reconstructions/grafts/GraftWorkflow.h"
#include "VexelCAD/reconstructions/segmentation/ToothSegmentation.h"
#include "VexelCAD/reconstructions/guides/GuideWorkflow.h"
#include "VexelCAD/reconstructions/hybrids/Formaxa.h"
#include "VexelCAD/reconstructions/hybrids/Hybrid.h"
#include "VexelCAD/reconstructions/hybrids/HybridWaxup.h"
#include "VexelCAD/reconstructions/inlays/InlayWorkflow.h"
#include "VexelCAD/reconstructions/models/EditWorkflow.h"
#include "VexelCAD/reconstructions/models/ModelBuilderWorkflow.h"
#include "VexelCAD/reconstructions/provisionals/ProvisionalWorkflow.h"
#include "VexelCAD/reconstructions/restorations/Rows.h"
#include "VexelCAD/reconstructions/sandbox/SandboxWorkflow.h"
#include "VexelCAD/reconstructions/scanabutments/TessalyDecoding.h"
#include "VexelCAD/reconstructions/segmentation/SegmentationWorkflow.h"
#include "VexelCAD/reconstructions/shells/EggShell.h"
#include "VexelCAD/reconstructions/shells/EggShellPreOp.h"
#include "VexelCAD/reconstructions/shells/TessalyEvolution.h"
#include "VexelCAD/reconstructions/shells/ThimblePreOp.h"
#include "VexelCAD/reconstructions/slotguides/SlotGuideWorkflow.h"
#include "VexelCAD/reconstructions/smile/MockupWorkflow.h"
#include "VexelCAD/reconstructions/splints/SplintWorkflow.h"
#include "VexelCAD/reconstructions/splints/TMJDiagnosis.h"
#include "VexelCAD/reconstructions/splints/TryInGuide.h"
#include "VexelCAD/reconstructions/stackedguides/StackedGuideWorkflow.h"
#include "VexelCAD/reconstructions/teeth/SetupWorkflow.h"
#include "VexelCAD/reconstructions/teeth/TeethLibraryWorkflow.h"

void RegisterWorkflows() {
    // No include bears this name: the declaration comes in through one of the other headers, so
    // taking an include out can break this line.
    ModelWorkflow::Register();
    ModelBuilderWorkflow::Register();
    EditWorkflow::Register();
    GuideWorkflow::Register();
    StackedGuideWorkflow::Register();
    SlotGuideWorkflow::Register();
    CrownWorkflow::Register();
    // Restorations tells its tables apart by an argument, such as Crowns, Waxed or OnImplants.
    // There is one call for the namespace and not one for each of them.
    Restorations::Register();
    InlayWorkflow::Register();
    AbutmentWorkflow::Register();
    SegmentationWorkflow::Register();
    SetupWorkflow::Register();
    TeethLibraryWorkflow::Register();
    MockupWorkflow::Register();
    DigitalWaxup::Register();
    DentureWorkflow::Register();
    SplintWorkflow::Register();
    TMJDiagnosis::Register();
    TryInGuide::Register();
    BarOnCustomAbutments::Register();
    BarOnScanAbutments::Register();
    ProvisionalWorkflow::Register();
    GraftWorkflow::Register();
    BoneSegmentation::Register();
    ToothSegmentation::Register();
    // Its table is a renumbered copy of AbutmentWorkflow::Table, made when its own Table() is
    // first called. It doesn't look into the list for what the call for abutments has put there.
    DravikAbutment::Register();
    TessalyDecoding::Register();
    SandboxWorkflow::Register();
    Hybrid::Register();
    HybridWaxup::Register();
    Formaxa::Register();
    // This namespace too has more than one table, FromLibrary and FromWaxup, behind a single call.
    EggShell::Register();
    TessalyEvolution::Register();
    EggShellPreOp::Register();
    ThimblePreOp::Register();
    CopyWorkflow::Register();
}
