#pragma once

#include "VexelCAD/document/DocumentClasses.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/engine/Reconstruction.h"

/// Workflows that only stand in for a step of another one, and aren't offered to the user.
namespace Guests {

/// `D`: as its panels know the designs. They begin at the first step, unless they name another one.
template <class D>
std::unique_ptr<xReconstruction> Open(const WorkflowTable& table, const WorkflowTable::Designs& start) {
    for (const auto& design : start)
        if (!table.steps.count(design->step)) design->step = table.steps.begin()->first;
    std::unique_ptr<xReconstruction> guest = std::make_unique<Reconstruction<D>>(table);
    guest->SetId(xDocument::GetInstance()->GetFirstAvailableReconstructionId());
    guest->Begin(start);
    return guest;
}

void Remember(const WorkflowTable& table);
const std::vector<const WorkflowTable*>& GetAll();
/// For those that are made above whoever opens them.
const WorkflowTable& Get(const QString& element);

/// So that projects can hold them. The table outlives the program's documents.
template <class D>
void Register(const WorkflowTable& table) {
    Remember(table);
    DocumentClasses::RegisterReconstruction(table.element,
                                            [&table] { return std::make_unique<Reconstruction<D>>(table); });
}

}  // namespace Guests
