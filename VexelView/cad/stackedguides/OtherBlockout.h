#pragma once

#include "VexelCAD/reconstructions/stackedguides/StackedGuideWorkflow.h"
#include "VexelView/cad/workflows/BlockoutPanel.h"

/// Blocks out another surface of a set than its scan. `run`: does that to it which is usually done to the scan.
QWidget* MakeOtherBlockout(xReconstruction& workflow, TBlockoutParams StackedGuideDesign::*params, const Role& scan,
                           const Role& surface,
                           Status (*run)(StackedGuideDesign&, const Act<StackedGuideDesign>&, Job&),
                           const std::optional<BlockoutPanel::Thickness>& thickness, QWidget* parent);
