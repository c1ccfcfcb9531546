#pragma once

#include <array>

namespace positioning {

/// How much each wish counts. A number more or less for each can be tried without another program: a text file of ten
/// numbers in the working directory replaces a set.
using CostFactors = std::array<double, 10>;

inline constexpr CostFactors DefaultCostFactors{1, 0.25, 0.125, 2, 1.75, 1.5, 0.25, 0.05, 1, 1.5};
inline constexpr CostFactors DefaultAbutmentCostFactors{1.5, 2, 0.5, 10, 0.5, 1.5, 0.5, 0.05, 0.5, 1.5};

/// The file's numbers, or `defaults` when there aren't ten.
CostFactors readCostFactors(const char* fileName, const CostFactors& defaults);

}  // namespace positioning
