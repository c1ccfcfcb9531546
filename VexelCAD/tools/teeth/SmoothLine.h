#pragma once

#include <vector>

#include "VexelCAD/library/ml/vec3.h"

/// A curve through the places, two at least, from the first to the last.
std::vector<ml::vec3f> SmoothLine(const std::vector<ml::vec3d>& places);
