#include "VexelCAD/reconstructions/steps/StepTeeth.h"

static std::map<const DesignKind*, StepTeeth::IsAbout>& Known() {
    static std::map<const DesignKind*, StepTeeth::IsAbout> known;
    return known;
}

void StepTeeth::Register(const DesignKind& kind, IsAbout isAbout) {
    Known()[&kind] = isAbout;
}

bool StepTeeth::Has(const xReconstruction& workflow, const Design& design, int tooth) {
    const auto known = Known().find(workflow.GetTable().kind);
    return known == Known().end() ||
           known->second(design, workflow.GetTable().steps.at(workflow.GetWizardStep()).panel, tooth);
}
