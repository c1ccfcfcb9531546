#pragma once

#include <cmath>

/// The bent lines that the cost is made of: steps and corners without corners, so that the search can follow them.
namespace positioning {

inline double Sigmoid(double steepness, double x) {
    return 1 / (1 + std::exp(-steepness * x));
}
/// Nearly max(x, 0).
inline double smoothRELU(double x, double softness = 0.02) {
    return 0.5 * (std::sqrt(x * x + softness * softness) + x);
}
inline double smoothAbs(double x) {
    return std::sqrt(x * x + 0.0004);
}
/// Nothing below 0, at least 1 above.
inline double negativeAnglePenalty(double x) {
    return 0.5 * smoothRELU(x) + Sigmoid(150, x);
}

/// What a thickness of the bone beside an implant costs: much below 2 mm, little above.
double pScaleFunction(double thickness, bool median);
/// What a width costs for a tooth: each kind has its usual ones.
double pGetToothNumberCost(int number, double width);
/// What the top's depth below the rim of the bone costs.
double DepthCost(double depth);
double WidthCost(double width);
/// Falls with the length up to `base`, and hardly beyond.
double HeightCost(double height, double base, double factor);

}  // namespace positioning
