#pragma once

#include "VexelCAD/reconstructions/waxups/ShellWorkflow.h"

/// The crowns and bridges that stand in for a step where everything is prepared. They are neither cut back nor milled
/// there.
WorkflowTable MakePlainCrowns(const char* element, const char* jaws, const DesignKind& kind);
/// The same, but hollow.
WorkflowTable MakeShellCrowns(const char* element, const char* jaws, const DesignKind& kind);
