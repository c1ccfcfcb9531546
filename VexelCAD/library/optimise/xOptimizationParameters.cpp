/*
 * Holds the parameters of a search and packs the free ones into lists of their own. The
 * constructors scale the bounds and end by making every parameter free; setOptimizableParameters
 * then chooses again. Results come back the other way: the search changes the packed list, and the
 * two getters at the end write it into the full lists before they return them.
 */
#include "VexelCAD/library/optimise/xOptimizationParameters.h"

#include <stdexcept>

namespace xReg2D3D {

// lower is copied, not moved: its size is read in the same call, and arguments are evaluated in no
// fixed order.
xOptimizationParameters::xOptimizationParameters(Values lower, Values upper, std::optional<Values> scales)
    : xOptimizationParameters(Values(lower.size()), lower, std::move(upper), std::move(scales)) {}

// The members are initialised in the order of their declaration, so mUnscaledParameters reads the
// size of lower before mLower takes its contents.
xOptimizationParameters::xOptimizationParameters(Values values, Values lower, Values upper,
                                                 std::optional<Values> scales)
    : mParameters(std::move(values)),
      mUnscaledParameters(lower.size()),
      mLower(std::move(lower)),
      mUpper(std::move(upper)),
      mScales(scales ? std::move(*scales) : Values(mLower.size(), 1.0)) {
    if (mUpper.size() != mLower.size() || mScales.size() != mLower.size())
        throw std::runtime_error("Inputs are of different size!");
    // A bound of 2 with a scale of 10 is stored as 20.
    for (std::size_t i = 0; i < mLower.size(); ++i) {
        mLower[i] *= mScales[i];
        mUpper[i] *= mScales[i];
    }
    setOptimizableParameters(std::vector<bool>(mParameters.size(), true));
}

// Copies from mParameters, so packed results that updateAllParameters has not yet written back are
// lost here.
void xOptimizationParameters::setOptimizableParameters(std::vector<bool> flags) {
    mOptimizableFlags = std::move(flags);
    for (Values* packed : {&mOptimizableParameters, &mOptimizableLower, &mOptimizableUpper, &mOptimizableScales})
        packed->clear();
    for (std::size_t i = 0; i < mOptimizableFlags.size(); ++i) {
        if (!mOptimizableFlags[i]) continue;
        mOptimizableParameters.push_back(mParameters.at(i));
        mOptimizableLower.push_back(mLower.at(i));
        mOptimizableUpper.push_back(mUpper.at(i));
        mOptimizableScales.push_back(mScales.at(i));
    }
}

void xOptimizationParameters::updateAllParameters() {
    std::size_t k = 0;
    for (std::size_t i = 0; i < mParameters.size(); ++i) {
        // k counts the free parameters alone. With flags 1, 0, 1 the packed entry 1 goes to
        // parameter 2, and parameter 1 keeps its value.
        if (!mOptimizableFlags.at(i)) continue;
        mParameters[i] = mOptimizableParameters.at(k);
        mUnscaledParameters.at(i) = mOptimizableParameters[k] / mOptimizableScales.at(k);
        ++k;
    }
}

auto xOptimizationParameters::getScaledParameters() -> Values& {
    updateAllParameters();
    return mParameters;
}

auto xOptimizationParameters::getUnscaledParameters() -> Values& {
    updateAllParameters();
    return mUnscaledParameters;
}

}  // namespace xReg2D3D
