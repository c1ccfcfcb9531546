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

    /// Calls `member` with the name and value of each.
    static void Visit(auto& params, auto&& member) {
        member("ReductionHeight", params.ReductionHeight);
        member("ReductionAngle", params.ReductionAngle);
        member("ReductionOffset", params.ReductionOffset);
        member("MarginExtrusion", params.MarginExtrusion);
        member("DitchWidth", params.DitchWidth);
        member("DitchDeepness", params.DitchDeepness);
        member("ShaftTaper", params.ShaftTaper);
        member("TaperHeight", params.TaperHeight);
        member("PinHeight", params.PinHeight);
        member("SittingWidth", params.SittingWidth);
        member("ConeVerticalOffset", params.ConeVerticalOffset);
        member("ConeHorizontalOffset", params.ConeHorizontalOffset);
        member("ConeAngle", params.ConeAngle);
        member("ConeExtrusion", params.ConeExtrusion);
        member("SocketOffset", params.SocketOffset);
        member("SocketHeight", params.SocketHeight);
        member("TextSize", params.TextSize);
        member("TextDepth", params.TextDepth);
        member("TextSpacing", params.TextSpacing);
        member("FixationShape", params.FixationShape);
        member("FixationHeight", params.FixationHeight);
        member("FixationOffset", params.FixationOffset);
        member("FixationMinThickness", params.FixationMinThickness);
        member("FixationProtection", params.FixationProtection);
        member("WithConcavity", params.WithConcavity);
        member("WithDiePin", params.WithDiePin);
        member("WithCuttingCone", params.WithCuttingCone);
        member("ShowReplica", params.ShowReplica);
        member("WithFixation", params.WithFixation);
    }
};
