#pragma once

#include "VexelCAD/document/DocumentClasses.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/engine/Reconstruction.h"

/// Workflows that only stand in for a step of another one, and aren't offered to the user.
namespace Guests {

/// `D`: as its panels know the designs.
template <class D>
std::unique_ptr<xReconstruction> Open(const WorkflowTable& table, const WorkflowTable::Designs& start) {
    std::unique_ptr<xReconstruction> guest = std::make_unique<Reconstruction<D>>(table);
    guest->SetId(xDocument::GetInstance()->GetFirstAvailableReconstructionId());
    guest->Begin(start);
    return guest;
}

/// So that projects can hold them. The table outlives the program's documents.
template <class D>
void Register(const WorkflowTable& table) {
    DocumentClasses::RegisterReconstruction(table.element,
                                            [&table] { return std::make_unique<Reconstruction<D>>(table); });
}

}  // namespace Guests
