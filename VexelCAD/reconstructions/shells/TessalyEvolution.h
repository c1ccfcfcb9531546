#pragma once

#include "VexelCAD/reconstructions/shells/EggShell.h"

struct EvolutionDesign : EggShellDesign {
    float subtractionOffset = 0.3f;  ///< how far the gum stays away from the abutments, in mm

    static void Fields(auto&& field) {
        EggShellDesign::Fields(field);
        field("ToothSubtractionOffset", &EvolutionDesign::subtractionOffset);
    }
};

/// Abutments for the implants of the plan, under which the gum heals in the shape of the later teeth: what planes leave
/// of the crowns of a waxup.
namespace TessalyEvolution {

const WorkflowTable& Table();
float GetSubtractionOffset(const xReconstruction& workflow);
Act<AbutmentDesign> SetSubtractionOffset(float offset);
void Register();

}  // namespace TessalyEvolution
