#pragma once

#include "VexelCAD/library/mesh/xPolyData.h"
#include "foundation/Result.h"

class xVisualObject;

/// An object's surface with its colours, where it belongs in the plan as that lies now.
Result<xPolyDataPtr> ObjectInPlan(const xVisualObject& object);
