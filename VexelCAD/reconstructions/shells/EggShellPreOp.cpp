/*
 * Makes hollow crowns before the teeth are prepared. The steps shared through PreOpSteps separate
 * the teeth, choose their shapes and find their directions; the table here adds what follows. On
 * the way to modelling, the settings for the necks come first, then the prepared teeth, the gum
 * without teeth and the crowns cut at their necks. Later acts there use what earlier ones left in
 * the design.
 */
#include "VexelCAD/reconstructions/shells/EggShellPreOp.h"

#include "VexelCAD/library/thimbles/Preparation.h"
#include "VexelCAD/reconstructions/crowns/InsideParts.h"
#include "VexelCAD/reconstructions/restorations/Row.h"
#include "VexelCAD/reconstructions/shells/PreOpSteps.h"
#include "VexelCAD/reconstructions/steps/ToothFailure.h"
#include "VexelCAD/reconstructions/waxups/OfferCrowns.h"

using namespace CrownWorkflow;
using Roles::Model;

namespace {

/// They sit on nothing yet, so nothing is left free around it and no wall grows.
Status StandOnNecks(CrownDesign& design, Job&) {
    // Old entries go first, so that no tooth keeps settings of its own. Entry 0 is the pattern
    // that CutAtNecks copies to each crowned tooth.
    design.bottoms.clear();
    design.bottoms[0] = PreOpSteps::FlushBottom;
    design.bottoms[0].ApplyTool = false;
    design.anticipatesThickness = false;
    PreOpSteps::Own(design).shellMargin = 0;
    return {};
}

/// The crowns stand in their places now.
Status TakeTeethOff(CrownDesign& design, Job& job) {
    // The scan is replaced only if the gum could be made; after a failure it is still there.
    return PreOpSteps::MakeGum(design, job).map([&](xPolyDataPtr&& gum) { design.Set(Model, 0, std::move(gum)); });
}

/// Their outsides stay as they are.
Status CutAtNecks(CrownDesign& design, Job& job) {
    // Stops at the first tooth that can't be cut and names it. Teeth before it already have their
    // new parts.
    for (const int tooth : design.Crowned()) {
        const xMarginLine& neck = design.margins.at(tooth);
        auto cut = thimbles::CutAtNeck(design.Mesh(Crown, tooth), neck.points, neck.direction, job);
        if (!cut) return OfTooth(tooth, cut.error());
        design.Set(Merged, tooth, std::move(cut->outside));
        design.Set(Bottom, tooth, std::move(cut->bottom));
        // Entry 0 must exist by now, or this throws; StandOnNecks has put it there.
        design.bottoms[tooth] = design.bottoms.at(0);
    }
    return {};
}

}  // namespace

const WorkflowTable& EggShellPreOp::Table() {
    // These go on from the shared steps, which have the numbers 0 to 3.
    enum Own : int { Modelled = 4, Anatomical = 5, Joined = 6, JoinedShells = 7 };
    static const WorkflowTable table = [] {
        const auto any = &Workflow<CrownDesign>::Any;
        WorkflowTable own = MakeTable({28,
                                       "EggShellPreOpReconstruction",
                                       QT_TR_NOOP("Egg Shell Pre-Op"),
                                       "ESPOOpposingReconstructionsMap",
                                       &DesignKind::Of<PreOpDesign>(),
                                       Row::Hollow,
                                       {{&Steps::Modelation, Modelled},
                                        {&Steps::Anatomical, Anatomical},
                                        {&Steps::Connectors, Joined},
                                        {&Steps::ConnectedBridge, JoinedShells}},
                                       {{&Steps::Anatomical, QT_TR_NOOP("Anatomical Crowns")}}});
        // Must come before the next statement, which looks up a step that this adds and would
        // throw without it.
        PreOpSteps::Add(own);
        // The shared steps leave this way open. CutPreparedTeeth runs while the scan still has its
        // teeth, since TakeTeethOff replaces it.
        own.steps.at(PreOpSteps::InsertDirections).ways = {
            {0,
             Modelled,
             QT_TR_NOOP("Next Step"),
             {any(StandOnNecks), any(CutPreparedTeeth), any(TakeTeethOff), any(CutAtNecks), any(NeedMerged)},
             {}}};
        auto& modelled = own.steps.at(Modelled);
        modelled.makes = {Bottom, MinimalThickness, Merged};
        modelled.shows = {{Model, 0.5}, {Antagonist, 1}, {Merged, 1}};
        modelled.panel = "PreOpShells";
        return own;
    }();
    return table;
}

// The user sets the thickness alone; the other value of SetShell is fixed at 0.
Act<CrownDesign> EggShellPreOp::SetThickness(float thickness) {
    return ShellWorkflow::SetShell(thickness, 0);
}

void EggShellPreOp::Register() {
    OfferCrowns<PreOpDesign>(Table(), PreOpSteps::CrownSegmentation, "EggShellPreOp",
                             QT_TR_NOOP("<b>TEETH LIBRARY AND SEGMENTATION BASED</b> workflow that includes:<ul>"
                                        "<li>Egg-shell pre-op based on teeth library and/or segmented crowns & "
                                        "bridges</ul>"),
                             CrownWorkflow::Begin);
}
