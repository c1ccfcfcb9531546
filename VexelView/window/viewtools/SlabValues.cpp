/*
 * Builds ascending steps below a quarter of the extent, then adds the quarter, half and whole.
 */
#include "VexelView/window/viewtools/SlabValues.h"

#include <initializer_list>

static std::vector<double> Values(double first, double extent, double factor, std::initializer_list<int> steps) {
    const double quarter = extent / 4;
    std::vector<double> values;
    if (first < quarter) values.push_back(first);
    for (const int step : steps) {
        // Strictly below, so the quarter isn't listed twice: slices of 0.5 over 20 give spacings
        // 0.5, 1.5, 2.5, 3.5, 4.5, 5, 10, 20.
        if (quarter > step * factor) values.push_back(step * factor);
    }
    values.insert(values.end(), {quarter, extent / 2, extent});
    return values;
}

std::vector<double> ThicknessValues(double sliceSpacing, double extent) {
    return Values(sliceSpacing, extent, 1, {2, 4, 6, 8, 10, 12, 14, 16, 18, 20});
}

std::vector<double> SpacingValues(double sliceSpacing, double extent) {
    return Values(sliceSpacing, extent, sliceSpacing, {3, 5, 7, 9, 19, 33, 51, 73, 99, 129});
}
