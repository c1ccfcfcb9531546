/*
 * Registers a workflow that starts from the designs of `begin` but works on the richer type D,
 * which has to derive from CrownDesign. When a case is opened, each crown design is copied into
 * the base part of a new D and set to the step `first`; a failure of `begin` passes through
 * unchanged.
 */
#pragma once

#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"

/// Offers a workflow whose designs begin like those of crowns, at its own first step, but may hold more.
template <class D>
void OfferCrowns(const WorkflowTable& table, int first, const char* picture, const char* description,
                 Result<std::vector<CrownDesign>> (*begin)(const WorkflowCase&)) {
    // Only the address is kept, so the table has to outlive the registration.
    Workflows::Register({&table,
                         [first, begin](const WorkflowCase& material) {
                             return begin(material).map([first](const std::vector<CrownDesign>& crowns) {
                                 WorkflowTable::Designs designs;
                                 for (const CrownDesign& one : crowns) {
                                     const auto design = std::make_shared<D>();
                                     // Assigns the base part alone; what D adds keeps its
                                     // defaults.
                                     static_cast<CrownDesign&>(*design) = one;
                                     // Comes after the assignment, which would overwrite the step
                                     // with that of the plain crowns.
                                     design->step = first;
                                     designs.push_back(design);
                                 }
                                 return designs;
                             });
                         },
                         picture, description,
                         [](const WorkflowTable& t) { return std::make_unique<Reconstruction<CrownDesign>>(t); }});
}
