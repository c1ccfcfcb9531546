#pragma once

#include "VexelCAD/library/mesh/xPolyData.h"

/// What a printed model leaves free above an implant, so that an abutment finds room there: a cone that widens from a
/// circle on the platform, and a cylinder on it. Lengths in mm.
struct TMarginLineExtrusionParams {
    static constexpr auto Element = "MarginLineExtrusion";
    float Diameter = 4.4f;     ///< of the circle
    float VerticalOffset = 0;  ///< how far below the platform it begins
    float CylinderOffset = 0.5f, CylinderHeight = 7;
    float ConeOffset = 0.5f, ConeHeight = 2;
    bool operator==(const TMarginLineExtrusionParams&) const = default;

    /// The members under the names that files know.
    static void Fields(auto&& field) {
        field("Diameter", &TMarginLineExtrusionParams::Diameter);
        field("VerticalOffset", &TMarginLineExtrusionParams::VerticalOffset);
        field("CylinderOffset", &TMarginLineExtrusionParams::CylinderOffset);
        field("CylinderHeight", &TMarginLineExtrusionParams::CylinderHeight);
        field("ConeOffset", &TMarginLineExtrusionParams::ConeOffset);
        field("ConeHeight", &TMarginLineExtrusionParams::ConeHeight);
    }
};

/// In the implant's frame, with its platform at 0 and +Z out of the bone.
xPolyDataPtr MakeMarginLineExtrusion(const TMarginLineExtrusionParams& params);
