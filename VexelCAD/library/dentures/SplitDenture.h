#pragma once

#include "VexelCAD/library/dentures/FinishDenture.h"

namespace dentures {

/// The surfaces of a denture that is made of several materials. None of them is closed.
struct Parts {
    xPolyDataPtr caps;                ///< what stands out of the base of its teeth
    xPolyDataPtr pockets;             ///< and what is in it, facing as the teeth do
    xPolyDataPtr top, bottom;         ///< of the base: to tongue and cheeks, and to the jaw
    std::map<int, Curve> capMargins;  ///< around each tooth, where the base ends
    Curve topMargin;                  ///< between top and bottom
};

/// The line around a tooth where the base ends on it; empty when the base doesn't hold it.
Result<Curve> FindCapMargin(xPolyData* base, const Tooth& tooth);

/// `border`: the line around the base on the jaw. The bottom reaches 2 mm beyond it.
Result<Parts> Split(xPolyData* base, xPolyData* jaw, std::span<const Tooth> teeth, const Curve& border,
                    Job& job = Job::Silent());

}  // namespace dentures
