#pragma once

#include "VexelCAD/io/presets/PreSetDatabase.h"
#include "VexelCAD/library/cutback/CutBack.h"

/// Amounts by which crowns are cut back, as the user keeps them. Whether a crown is cut back at all isn't among them.
struct TCrownShrinkPreSetParams {
    QString Name;
    float Shrink = 0.8f, CustomShrink = 0.4f;
    float TubeThickness = 0.2f, TubeTopOffset = 0;  ///< around the way to a screw

    const QString& GetName() const { return Name; }
    bool Fits(const TCrownShrinkParams& params) const {
        return params == TCrownShrinkParams{false, Shrink, CustomShrink, TubeThickness, TubeTopOffset};
    }
    static void Fields(auto&& field) {
        field("Name", &TCrownShrinkPreSetParams::Name);
        field("Shrink", &TCrownShrinkPreSetParams::Shrink);
        field("CustomShrink", &TCrownShrinkPreSetParams::CustomShrink);
        field("TubeThickness", &TCrownShrinkPreSetParams::TubeThickness);
        field("TubeTopOffset", &TCrownShrinkPreSetParams::TubeTopOffset);
    }
};

using xCrownShrinkPreSetDatabase = PreSetDatabase<TCrownShrinkPreSetParams>;
