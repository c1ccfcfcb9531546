/*
 * Ties the two curve parameters to remembered settings and to a callback: stored values are loaded
 * first, then a finished change of either writes both and proposes again.
 */
#pragma once

#include <functional>

#include "VexelCAD/document/xDocument.h"

/// Has a border proposed anew whenever the user sets its "Curve Height" or "Curve Smoothness". They stay for the next
/// one. `params` needs both.
template <class Params>
void FollowProposal(Params& params, xDocument& document, std::function<void(float height, int smoothness)> propose) {
    constexpr const char *Options = "Options", *Height = "CurveHeightValue", *Smoothness = "CurveSmoothnessValue";
    params.SetCurveHeightEmit(document.ReadContextFloatSetting(Options, Height, params.CurveHeight.Value), false);
    params.SetCurveSmoothnessEmit(document.ReadContextIntegerSetting(Options, Smoothness, params.CurveSmoothness.Value),
                                  false);
    const auto follow = [&, propose](auto& value) {
        // `params` and `document` are held by reference and must outlive these callbacks;
        // `propose` is copied.
        const auto run = [&params, &document, propose] {
            document.WriteContextFloatSetting(Options, Height, params.CurveHeight.Value);
            document.WriteContextIntegerSetting(Options, Smoothness, params.CurveSmoothness.Value);
            propose(params.CurveHeight.Value, params.CurveSmoothness.Value);
        };
        value.ReleasedCallback = run;
        // While the control is pressed the change is passed over, and the release runs the
        // proposal once; a change without a press runs it at once.
        value.ChangedCallback = [&value, run](auto, auto) {
            if (!value.Pressed) run();
        };
    };
    follow(params.CurveHeight);
    follow(params.CurveSmoothness);
}
