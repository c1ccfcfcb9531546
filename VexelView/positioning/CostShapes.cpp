/*
 * Each cost here joins simple curves with steep sigmoids as weights, s for one and 1 - s for the
 * next, so that value and slope change without a jump. The curves are chosen to meet, or nearly
 * so, where the weights swap.
 */
#include "VexelView/positioning/CostShapes.h"

#include <algorithm>

namespace positioning {

double pScaleFunction(double x, bool median) {
    // The constants bring this to 0 at x = 2, where `thick` is 0 too; at x = 0 it is about 26.8.
    // `thick` and `thicker` likewise meet at x = 3, both 0.05.
    const double thin = -4 * x + 1 / (x / 2.5 + 0.05) + 7.075 - 0.25147059;
    const double thick = (0.5 * x - 1) * 0.1, thicker = (x / 1.5 - 2) * 0.125 + 0.05;
    const double past2 = Sigmoid(14, x - 2), past3 = median ? 0 : Sigmoid(14, x - 3);
    return std::max(0.0, past2 * (past3 * thicker + (1 - past3) * thick) + (1 - past2) * thin);
}

double pGetToothNumberCost(int number, double w) {
    const auto step = [](double x) { return Sigmoid(25, x); };
    const auto square = [](double x) { return x * x; };
    if (number >= 6)
        return step(w - 5) * smoothRELU(w - 5) * step(w - 4.5) +
               (1 - step(w - 4.5)) * 0.25 * smoothRELU(square(5.5 - w) - 1);
    if (number >= 4)
        return step(w - 4) * step(w - 5) * smoothRELU(square(w - 4) - 1) + (1 - step(w - 4)) * smoothRELU(4 - w);
    return step(w - 4) *
           (step(w - 4.5) * smoothRELU(square(w - 3.5) - 0.875) + (1 - step(w - 4.5)) * smoothRELU(0.25 * (w - 4)));
}

double DepthCost(double depth) {
    const double half = Sigmoid(30, depth - 0.5), whole = Sigmoid(30, depth - 1);
    // A negative depth has almost no weight here, but its power would be NaN and spoil the whole
    // sum, hence the max.
    return half * (whole * std::pow(std::max(0.0, depth), 1.5) + (1 - whole) * depth) +
           (1 - half) * (0.1 * depth + 0.45);
}

double WidthCost(double width) {
    const double wide = Sigmoid(30, width - 3);
    return (1 - wide) * ((4 - width) * (4 - width) - 1) - wide * (width - 3);
}

double HeightCost(double h, double base, double factor) {
    const double past = Sigmoid(30, h - base), slope = base > 15 ? 0.01 : 0.1;
    const double tall = -(1 - past) * factor * (h - 5.25) - past * factor * (slope * (h - base) + base - 5.25);
    const double low = factor * ((7.5 - h) * (7.5 - h) - 2.25) + 0.1 * (1 - Sigmoid(30, h - 6));
    const double usual = Sigmoid(30, h - 6.5);
    return usual * tall + (1 - usual) * low;
}

}  // namespace positioning
