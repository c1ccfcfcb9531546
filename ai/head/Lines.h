#pragma once

#include "ai/head/TissueMap.h"

namespace ai {

double Length(const Line& line);
/// `count` points at even distances along the line, its ends among them.
Line Evenly(const Line& line, int count);

}  // namespace ai
