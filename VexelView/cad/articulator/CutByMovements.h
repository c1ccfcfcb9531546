#pragma once

#include "VexelCAD/tools/articulator/JawSimulationWidget.h"
#include "VexelView/cad/articulator/JawsInStep.h"
#include "foundation/Result.h"

/// Where the jaws come to over each other's restorations becomes objects, as one step of undo: the lower jaw was at
/// these places, from where it lies. `cut`: what it passes through is taken off. Tells which were cut, and why others
/// weren't.
Result<QString> SweepRestorations(xReconstruction& workflow, const std::vector<teeth::ToothPose>& places, bool cut);
/// For JawSimulationWidget::Sweep.
JawSimulationWidget::Covered SweepJaws(const xReconstruction& diagnosis, const std::vector<teeth::ToothPose>& places);
