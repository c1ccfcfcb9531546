#pragma once

#include "VexelCAD/reconstructions/stackedguides/StackedGuideWorkflow.h"

class xToolBase;

/// The bar tool shows a bar of the design as it is, and each edit becomes a step.
void StartLaying(xReconstruction& workflow, xToolBase& tool,
                 const std::function<BarPath(const StackedGuideDesign&)>& path,
                 const std::function<Act<StackedGuideDesign>(const BarPath&)>& lay);
