/*
 * Changes the ways of a finished table so that teeth without implants can pass through steps meant
 * for screwed ones. Acts are limited to screwed teeth, and a jaw without any skips the screw step.
 */
#include "VexelCAD/reconstructions/hybrids/ScrewSteps.h"

#include "VexelCAD/reconstructions/hybrids/HybridTeeth.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using namespace HybridTeeth;

namespace {

// Pontics don't count here: they need no abutment, but mustn't close the way to the abutments for
// their neighbours.
bool IsNoAbutment(ToothKind kind) {
    return kind != ToothKind::Pontic && kind != ToothKind::TiBaseAbutment && kind != ToothKind::ScanBodyAbutment;
}

}  // namespace

void ScrewSteps::Adapt(WorkflowTable& table, const Steps& steps) {
    const auto any = &Workflow<CrownDesign>::Any;
    for (auto& way : table.steps.at(steps.supports).ways)
        if (way.to == steps.profiles) {
            way.acts.back() = For(IsScrewed, way.acts.back());
            if (table.waxup) way.acts.insert(way.acts.end() - 1, any(WaxupWorkflow::TakeWaxup));  // of all teeth
        }
    auto& modelled = table.steps.at(steps.modelled).ways;
    auto& screws = table.steps.at(steps.screws).ways;
    for (auto& way : modelled)
        if (way.to == steps.screws) {
            way.acts.back() = For(IsScrewed, way.acts.back());
            way.when = Any(IsScrewed);
        }
    for (auto& way : screws)
        if (way.to == steps.abutments) way.when = None(IsNoAbutment);
    for (WorkflowTable::Way way : screws) {
        if (way.to == steps.abutments) continue;
        // Both must hold: nothing is screwed, and the way's former condition, if it had one. The
        // lambda keeps copies of both.
        way.when = [none = None(IsScrewed), own = way.when](const Design& design) {
            return none(design) && (!own || own(design));
        };
        modelled.push_back(way);
    }
}
