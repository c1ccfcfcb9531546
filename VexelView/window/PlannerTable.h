#pragma once

#include "VexelView/entry/PlannerEntry.h"

/// The planner's entry points, for the browser.
const PlannerEntry& GetPlannerEntry();
