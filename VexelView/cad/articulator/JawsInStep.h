#pragma once

#include "VexelCAD/library/articulator/Placement.h"
#include "VexelCAD/tools/articulator/JawSimulationWidget.h"

class xReconstruction;

/// What the present step shows of both jaws, and the workflow's articulator.
ArticulatedJaws FindArticulatedJaws(const xReconstruction& workflow);
/// Whether it shows scans of both, and something that was made for them.
bool HasBothJaws(const ArticulatedJaws& jaws);
/// As the scans lie; needs both.
articulator::Bite FindBite(const ArticulatedJaws& jaws);
