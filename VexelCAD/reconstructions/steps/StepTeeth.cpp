/*
 * Keeps one function per kind of design that tells whether a step is about a tooth, and asks it
 * for the step the workflow is at.
 */
#include "VexelCAD/reconstructions/steps/StepTeeth.h"

// Made at first use, so registering works during static initialization too.
static std::map<const DesignKind*, StepTeeth::IsAbout>& Known() {
    static std::map<const DesignKind*, StepTeeth::IsAbout> known;
    return known;
}

void StepTeeth::Register(const DesignKind& kind, IsAbout isAbout) {
    Known()[&kind] = isAbout;
}

bool StepTeeth::Has(const xReconstruction& workflow, int tooth) {
    const auto known = Known().find(workflow.GetTable().kind);
    if (known == Known().end()) return true;
    const QString panel = workflow.GetTable().steps.at(workflow.GetWizardStep()).panel;
    return std::ranges::any_of(workflow.Take(), [&](const auto& design) {
        return design->teeth.count(tooth) && known->second(*design, panel, tooth);
    });
}
