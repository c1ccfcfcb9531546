#pragma once

#include <optional>
#include <vector>

namespace xReg2D3D {

/// The search space of one optimisation: a value, two bounds and a scale for each parameter, and which of them may
/// change. Bounds are given in natural units; everything that is stored or returned is in scaled ones, natural times
/// scale, except the values, which are taken as they are.
/// The optimiser sees packed copies of the free parameters: after a change of values or bounds, set the flags again.
class xOptimizationParameters {
public:
    using Values = std::vector<double>;

    /// All values start at 0. Throws std::runtime_error for lists of different lengths.
    xOptimizationParameters(Values lower, Values upper, std::optional<Values> scales);
    xOptimizationParameters(Values values, Values lower, Values upper, std::optional<Values> scales);

    Values& getParameters() { return mParameters; }
    /// All values, with the packed ones written back.
    Values& getScaledParameters();
    /// The same in natural units; only those of free parameters count.
    Values& getUnscaledParameters();
    Values& getOptimizableParameters() { return mOptimizableParameters; }
    Values& getLower() { return mLower; }
    Values& getUpper() { return mUpper; }
    Values& getOptimizableLower() { return mOptimizableLower; }
    Values& getOptimizableUpper() { return mOptimizableUpper; }
    Values& getOptimizableScales() { return mOptimizableScales; }
    std::vector<bool>& getOptimizableFlags() { return mOptimizableFlags; }

    /// Packs the parameters whose flag is set. Throws std::out_of_range for more flags than parameters.
    void setOptimizableParameters(std::vector<bool> flags);
    void updateAllParameters();

private:
    Values mParameters, mUnscaledParameters, mOptimizableParameters;
    Values mLower, mOptimizableLower, mUpper, mOptimizableUpper, mScales, mOptimizableScales;
    std::vector<bool> mOptimizableFlags;
};

}  // namespace xReg2D3D
