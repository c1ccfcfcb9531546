/*
 * Holds the links between workflows and the plan in one table that lasts as long as the program.
 */
#include "VexelCAD/document/PlanLink.h"

#include <map>

#include "VexelCAD/document/ReconstructionOf.h"
#include "VexelCAD/document/xReconstructionBase.h"

PlanLink& PlanLink::Of(const xReconstructionBase& workflow) {
    static std::map<unsigned long long, PlanLink> all;  // by numbers that no other one ever gets
    // The first request makes the entry, with the plan's transform of that moment. References stay
    // valid while others are added.
    return all[workflow.GetHash()];
}

const studyframe::Matrix& PlanLink::TransformOf(const xVisualObject& object) {
    const xReconstructionBase* const own = GetReconstructionOf(object);
    return own ? Of(*own).transform : studyframe::GetPlan();
}
