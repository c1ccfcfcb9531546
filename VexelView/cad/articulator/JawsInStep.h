#pragma once

#include "VexelCAD/tools/articulator/xArticulatorSimulationWidget.h"

class xReconstruction;

/// What the present step shows of both jaws, and the workflow's articulator.
ArticulatedJaws FindArticulatedJaws(const xReconstruction& workflow);
/// Whether it shows scans of both, and something that was made for them.
bool HasBothJaws(const ArticulatedJaws& jaws);
