#pragma once

#include "VexelView/entry/PlannerEntry.h"

/// A window with the size, spacing and middle slice of a study, behind the planner's entry points.
const PlannerEntry& StandInPlanner();
