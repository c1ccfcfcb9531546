#pragma once

#include <functional>
#include <optional>

#include "VexelCAD/library/guides/GuideOutline.h"
#include "VexelCAD/reconstructions/guides/GuideWorkflow.h"
#include "VexelCAD/tools/area/xDrawSurgicalGuideWidget.h"

class TMainForm;

/// What the user has marked with the tool, which may be null. Tells when there is nothing.
std::optional<std::vector<GuideWorkflow::Area>> TakeMarkedAreas(xDrawSurgicalGuideWidget* tool);

/// A border around the teeth along the panoramic curve, or as the scan shows them, and around all sites. Tells why when
/// there is none. `needs`: with the direction and the sites; `addMore` may add some once the arch is known.
std::optional<std::vector<ml::vec3d>> ProposeRegion(const TMainForm& form, xPolyData* scan, xPolyData* surface,
                                                    OutlineNeeds needs,
                                                    const std::function<void(OutlineNeeds&)>& addMore = {});

/// Gives the tool the panel's size, and shows on its buttons how it marks, also when that changes.
template <class Params>
void FollowDrawing(xDrawSurgicalGuideWidget& tool, Params& params) {
    tool.GetArea().SetToolSize(params.ToolSizeSlider.Value);
    const auto show = [&params](TAreaSelectionMode mode) {
        params.SetSplineModeState(mode == TAreaSelectionMode::Spline);
        params.SetBrushModeState(mode == TAreaSelectionMode::Brush);
        params.SetLassoModeState(mode == TAreaSelectionMode::Lasso);
    };
    tool.SelectionModeChanged = show;
    show(tool.GetArea().GetMode());
}
