#pragma once

#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"

struct ShellDesign : CrownDesign {
    float shellThickness = 0.5f;
    float shellMargin = 0.05f;  ///< between the shell and its tooth

    static void Fields(auto&& field) {
        CrownDesign::Fields(field);
        field("ShellThickness", &ShellDesign::shellThickness);
        field("ShellMargin", &ShellDesign::shellMargin);
    }
};

/// Thin crowns and bridges that are lined in the mouth, with shapes from the library or from a waxup. Pontics stay
/// solid.
namespace ShellWorkflow {

/// Crowns of that table come out hollow. Its designs are ShellDesigns, and finished crowns follow on that step.
void MakeHollow(WorkflowTable& table, int modelled);

Act<CrownDesign> SetShell(float thickness, float margin);

}  // namespace ShellWorkflow
