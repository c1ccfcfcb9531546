#pragma once

#include <vector>

#include "ai/head/TissueMap.h"

namespace ai {

/// Where a tooth begins and ends along the arch, in mm.
struct ToothSpan {
    int number;
    double from, to;
};

/// Divides a row of teeth. `section` is how much of them the arch cuts every `step` mm, in mm2, from the patient's left
/// to the right; `middle` is where the middle of the jaw should be. The division has its borders where the row is thin,
/// and gives each tooth a width and a place that suit its number.
std::vector<ToothSpan> DivideRow(const std::vector<double>& section, double step, double middle, Jaw jaw);

/// How wide such a tooth usually is, in mm.
double WidthOf(int number);

}  // namespace ai
