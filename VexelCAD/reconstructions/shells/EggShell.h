#pragma once

#include "VexelCAD/reconstructions/abutments/AbutmentDesign.h"
#include "VexelCAD/reconstructions/engine/Workflows.h"
#include "VexelCAD/reconstructions/steps/Blockout.h"

/// Abutments, and the jaw on which the shells over them are made.
struct EggShellDesign : AbutmentDesign {
    ml::vec3d up;  ///< the way off the abutments
    TBlockoutParams blockout;

    static void Fields(auto&& field) {
        AbutmentDesign::Fields(field);
        field("Up", &EggShellDesign::up);
        field("BlockoutReconstruction", &EggShellDesign::blockout);
    }
};

/// Abutments for the implants of the plan, under which the gum heals, and over them hollow crowns and bridges with ways
/// to their screws. These are lined in the mouth.
namespace EggShell {

const WorkflowTable& FromLibrary();
const WorkflowTable& FromWaxup();

/// A design for each jaw in which the plan has implants for the chosen teeth, with the scan of its waxup.
Result<WorkflowTable::Designs> Begin(const WorkflowCase& material, bool fromWaxup);
void Register();

}  // namespace EggShell
