/*
 * Carries pillar and spacer sizes between the library structures, which hold radii, and the
 * controls, which hold diameters. Show doubles the radii and Get halves the diameters, so an outer
 * radius of 2.95 appears as 5.9 and returns as 2.95.
 */
#include "VexelView/cad/provisionals/PostParams.h"

void xILProvisionalPillarSetupParams::Show(const TPillarTubeParams& pillar) {
    SetOffsetEmit(pillar.PillarOffset, false);
    SetHeightEmit(pillar.PillarHeight, false);
    SetInnerDiameterEmit(2 * pillar.PillarInnerRadii, false);
    SetOuterDiameterEmit(2 * pillar.PillarOuterRadii, false);
    SetTopRoundnessEmit(pillar.PillarTopRoundness, false);
}

TPillarTubeParams xILProvisionalPillarSetupParams::Get() const {
    // Filled by position, so the order has to follow that of TPillarTubeParams.
    return {Offset.Value, Height.Value, InnerDiameter.Value / 2, OuterDiameter.Value / 2, TopRoundness.Value};
}

void xILProvisionalSpacerSetupParams::Show(const TSpacerParams& spacer) {
    SetHeightEmit(spacer.Height, false);
    SetTopDiameterEmit(2 * spacer.TopRadii, false);
    SetTopRoundnessEmit(spacer.TopRoundness, false);
    SetBottomOffsetEmit(spacer.BottomOffset, false);
    SetBottomIntDiameterEmit(2 * spacer.BottomIntRadii, false);
    SetBottomExtDiameterEmit(2 * spacer.BottomExtRadii, false);
}

TSpacerParams xILProvisionalSpacerSetupParams::Get() const {
    TSpacerParams spacer;
    spacer.Height = Height.Value;
    spacer.TopRadii = TopDiameter.Value / 2;
    spacer.TopRoundness = TopRoundness.Value;
    spacer.BottomOffset = BottomOffset.Value;
    spacer.BottomIntRadii = BottomIntDiameter.Value / 2;
    spacer.BottomExtRadii = BottomExtDiameter.Value / 2;
    return spacer;
}

// The number the user has just changed wins. With a wall of 6 over a flange of 5.5, a changed
// flange brings the wall down to 5.5, and otherwise the flange grows to 6. Equal diameters are
// left alone.
void xILProvisionalSpacerSetupParams::KeepOrder(bool flangeChanged) {
    if (BottomIntDiameter.Value <= BottomExtDiameter.Value) return;
    if (flangeChanged)
        SetBottomIntDiameterEmit(BottomExtDiameter.Value, false);
    else
        SetBottomExtDiameterEmit(BottomIntDiameter.Value, false);
}
