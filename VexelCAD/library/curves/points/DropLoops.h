#pragma once

#include <vector>

#include "VexelCAD/library/ml/vec3.h"

/// Where a closed line crosses itself, as seen along `up`, the loop goes, unless that is a quarter of it or more.
void DropLoops(std::vector<ml::vec3f>& line, const ml::vec3d& up);
