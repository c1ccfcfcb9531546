#pragma once

#include "ai/head/FindTeeth.h"

namespace ai {

/// Whether a part of a row can be such a tooth. Metal and large voxels hide roots, and let neighbours run together.
bool LooksWhole(int number, const ToothPart& part);

}  // namespace ai
