#pragma once

#include "VexelCAD/library/articulator/Placement.h"
#include "VexelCAD/tools/articulator/JawSimulationWidget.h"

class xReconstruction;

/// What the present step shows of both jaws, and the workflow's articulator.
ArticulatedJaws FindArticulatedJaws(const xReconstruction& workflow);
/// Whether it shows scans of both, and something that was made for them.
bool HasBothJaws(const ArticulatedJaws& jaws);
/// What the other jaw is to spare: restorations, or the scan itself while the jaw joint is diagnosed.
std::vector<int> FindSpared(const xReconstruction& workflow, const ArticulatedJaws::Jaw& jaw);
/// As the scans lie; needs both.
articulator::Bite FindBite(const ArticulatedJaws& jaws);
