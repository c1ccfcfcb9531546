#pragma once

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/frame.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

/// The sizes of a dovetail that joins the guides of a stack and that a pin locks. In mm.
struct TBRGPluginConnectorParams {
    enum Size : int { Small, Medium, Large, ExtraLarge };
    explicit TBRGPluginConnectorParams(Size size = Large);

    float DovetailHeight = 5;  ///< how deep the rail reaches down
    float DovetailWidth = 12;  ///< of the triangle that it is cut out of, on the side of the jaw
    float DovetailDepth = 6;
    float PinStartDiameter = 1.7f, PinEndDiameter = 2.7f;  ///< at its foot, and below its head
    float PinHeadDiameter = 3.7f, PinHeadLength = 1.5f;
    float PinDepth = 2.2f;  ///< how far it reaches beyond the rail
    float PinRoundness = 0.25f;
    float BaseThickness = 2;  ///< the wall around the rail, and the plate that carries it
    float AssemblyTolerance = 0.15f;
    float CuttingRoundness = 0.25f;

    /// From the outer face to where the jaw may begin.
    float Room() const { return DovetailDepth + PinDepth + 0.3f; }
};

/// Its parts. x leads along the arch, y into the jaw, and z out of it; at z = 0 the guides part, and at y = 0 lies the
/// outer face. Body and top go on into the jaw by `inwards`, so that what they are joined to holds them.
struct xBRGPluginConnector {
    xPolyDataPtr Body;  ///< what the pinned guide gets, without the slot
    xPolyDataPtr Slot;  ///< cut out of that
    xPolyDataPtr Top;   ///< the plate with the rail, for guides above. It slides in and out along z
    xPolyDataPtr Pin;   ///< and its way through both

    static Result<xBRGPluginConnector> Make(const TBRGPluginConnectorParams& sizes, float inwards = 0,
                                            Job& job = Job::Silent());
    void MoveTo(const ml::frame& place);
};
