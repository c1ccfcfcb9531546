#pragma once

/// How dies look that come out of a printed model. Lengths in mm, angles in degrees.
struct TStumpDieParams {
    // Below the margin, without a concavity: upright, then slanting inwards.
    float ReductionHeight = 1, ReductionAngle = 15, ReductionOffset = 0;
    // With one: upright, a groove, and a shaft that tapers at its end.
    float MarginExtrusion = 0.1f, DitchWidth = 0.1f, DitchDeepness = 0.1f;
    float ShaftTaper = 7, TaperHeight = 2;
    float PinHeight = 1, SittingWidth = 1;  ///< of the pin on which a die with one stands: its height and radius
    /// What is cut away around the die, so that a saw gets in.
    float ConeHorizontalOffset = 0, ConeVerticalOffset = 0, ConeAngle = 0, ConeExtrusion = 0;
    float SocketOffset = 1, SocketHeight = 10;  ///< of the ring on a replica, which carries the name
    float TextSize = 1, TextDepth = 1, TextSpacing = 0.25f;
    int FixationShape = 1;  ///< xStumpFixation::TShape
    float FixationHeight = 2, FixationOffset = 0, FixationMinThickness = 0, FixationProtection = 1;
    bool WithConcavity = false, WithDiePin = false, WithCuttingCone = false, ShowReplica = false, WithFixation = false;
    bool operator==(const TStumpDieParams&) const = default;

    /// The members under the names that files know.
    static void Fields(auto&& field) {
        field("ReductionHeight", &TStumpDieParams::ReductionHeight);
        field("ReductionAngle", &TStumpDieParams::ReductionAngle);
        field("ReductionOffset", &TStumpDieParams::ReductionOffset);
        field("MarginExtrusion", &TStumpDieParams::MarginExtrusion);
        field("DitchWidth", &TStumpDieParams::DitchWidth);
        field("DitchDeepness", &TStumpDieParams::DitchDeepness);
        field("ShaftTaper", &TStumpDieParams::ShaftTaper);
        field("TaperHeight", &TStumpDieParams::TaperHeight);
        field("PinHeight", &TStumpDieParams::PinHeight);
        field("SittingWidth", &TStumpDieParams::SittingWidth);
        field("ConeVerticalOffset", &TStumpDieParams::ConeVerticalOffset);
        field("ConeHorizontalOffset", &TStumpDieParams::ConeHorizontalOffset);
        field("ConeAngle", &TStumpDieParams::ConeAngle);
        field("ConeExtrusion", &TStumpDieParams::ConeExtrusion);
        field("SocketOffset", &TStumpDieParams::SocketOffset);
        field("SocketHeight", &TStumpDieParams::SocketHeight);
        field("TextSize", &TStumpDieParams::TextSize);
        field("TextDepth", &TStumpDieParams::TextDepth);
        field("TextSpacing", &TStumpDieParams::TextSpacing);
        field("FixationShape", &TStumpDieParams::FixationShape);
        field("FixationHeight", &TStumpDieParams::FixationHeight);
        field("FixationOffset", &TStumpDieParams::FixationOffset);
        field("FixationMinThickness", &TStumpDieParams::FixationMinThickness);
        field("FixationProtection", &TStumpDieParams::FixationProtection);
        field("WithConcavity", &TStumpDieParams::WithConcavity);
        field("WithDiePin", &TStumpDieParams::WithDiePin);
        field("WithCuttingCone", &TStumpDieParams::WithCuttingCone);
        field("ShowReplica", &TStumpDieParams::ShowReplica);
        field("WithFixation", &TStumpDieParams::WithFixation);
    }
};
