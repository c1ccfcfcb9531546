#pragma once

#include "VexelView/cad/workflows/WorkflowPanels.h"

/// Asks before the usual way out of that step whether what goes over a bar shall grow where it is too thin, for each
/// jaw that has such a bar.
WorkflowPanels::Question AskForThickness(int step, const Role& bar);
