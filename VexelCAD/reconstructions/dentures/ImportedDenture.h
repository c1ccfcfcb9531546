#pragma once

#include "VexelCAD/reconstructions/engine/Workflows.h"

/// The denture that another program has written into a folder: for each jaw a solid base, and its teeth apart. It lies
/// upright around the origin, as nothing tells where it belongs in the patient. Fails when there is nothing whole.
Result<WorkflowCase> ImportDenture(const QString& folder, Job& job);
