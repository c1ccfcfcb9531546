/*
 * Runs the provisional workflow as a guest inside a stacked guide design, to lay the screws' ways
 * through the prosthesis. Open makes a provisional design from each host, standing on one of the
 * host's pieces. When the step is left, Take brings the channels back and merges them into one
 * mesh, and FinishProsthesis then extends and opens the prosthesis.
 */
#include "VexelCAD/reconstructions/stackedguides/StackedPillars.h"

#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/stackedguides/CarriedProsthesis.h"
#include "VexelCAD/reconstructions/engine/Guests.h"
#include "VexelCAD/reconstructions/provisionals/ProvisionalWorkflow.h"
#include "VexelCAD/reconstructions/stackedguides/Wells.h"

using namespace StackedGuideWorkflow;

namespace {

const WorkflowTable& GuestTable() {
    static const WorkflowTable table = [] {
        using namespace ProvisionalWorkflow;
        WorkflowTable own = ProvisionalWorkflow::Table().Renumbered({{MarginLines, 0}, {SlotConstruction, 1}});
        own.element = "PillarsReconstruction";
        own.jaws = "PillarsOpposingReconstructionsMap";
        own.waxup = false;
        return own;
    }();
    return table;
}

/// Where no abutment tells it, the screw's way begins on the implant: there is no gum here on which it could.
void StartOnImplants(CrownDesign& design) {
    // The radius that was found stays, only the second value becomes 0. Teeth with an abutment or
    // without a margin are left as they are.
    for (const int tooth : design.Crowned())
        if (const auto circle = ProvisionalWorkflow::FindMargin(design, tooth);
            circle && !design.Mesh(ProvisionalWorkflow::Abutment, tooth))
            (void)ProvisionalWorkflow::SetMargin(tooth, {circle->radius, 0})(design, Job::Silent());
}

ProvisionalDesign Made(const StackedGuideDesign& design) {
    // The cast holds because Open starts the guest with ProvisionalDesign objects only. The result
    // is a copy, since the list taken from the guest ends here.
    const auto designs = design.guest->Take();
    return static_cast<const ProvisionalDesign&>(*designs.front());
}

}  // namespace

std::unique_ptr<xReconstruction> StackedPillars::Open(const std::vector<StackedGuideDesign>& hosts) {
    WorkflowTable::Designs start;
    for (const StackedGuideDesign& host : hosts) {
        const auto own = std::make_shared<ProvisionalDesign>();
        own->jaw = host.jaw;
        for (const auto& [tooth, implant] : host.implants) own->teeth[tooth] = {};
        // A combined set or one with pillarsOnly has no prosthesis to go through: the reduced jaw
        // takes its place for bone reduction, the carrier guide otherwise.
        const Role& stands = host.TakesProsthesis() ? Prosthesis : host.isReduction ? ReducedModel : Carrier;
        own->meshes[{Roles::Model, 0}] = host.Shared(stands);
        ProvisionalWorkflow::StandOn(*own, host.implants);
        StartOnImplants(*own);
        start.push_back(own);
    }
    return Guests::Open<CrownDesign>(GuestTable(), start);
}

Status StackedPillars::Take(StackedGuideDesign& design, Job&) {
    std::vector<xPolyData*> channels;
    const ProvisionalDesign made = Made(design);
    design.channels = made.channels;
    // The raw pointers belong to made, which has to outlive the merge.
    for (const auto& [part, mesh] : made.meshes)
        if (part.first == CrownWorkflow::ScrewAccess) channels.push_back(mesh.get());
    xPolyDataPtr all = MakePolyData();
    xMeshLibrary::MergePolys(channels, all.get(), true, false);
    design.Set(Pillars, 0, std::move(all));
    return {};
}

Status StackedPillars::FinishProsthesis(StackedGuideDesign& design, Job& job) {
    if (!design.TakesProsthesis() || design.kind == StackedGuideDesign::Kind::Natural) return {};
    // Nothing is set until both meshes exist, so a failure leaves the prosthesis as it was.
    auto whole = stacked::StandOnCarrier(design.Mesh(Prosthesis), LevelsOf(design), job);
    if (!whole) return tl::unexpected(whole.error());
    auto open = OpenForScrews(design, whole->get(), false, job);
    if (!open) return tl::unexpected(open.error());
    // hasWells is already decided here, because the answer's act stands before those for leaving
    // the step.
    if (design.hasWells) design.Set(UnopenedProsthesis, 0, std::move(*whole));
    design.Set(Prosthesis, 0, std::move(*open));
    return {};
}

void StackedPillars::Register() {
    Guests::Register<CrownDesign>(GuestTable());
}
