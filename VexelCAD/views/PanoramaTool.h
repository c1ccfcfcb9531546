#pragma once

#include "VexelCAD/views/xViewWidget.h"

class xToolBase;

/// A tool that works in the panorama, too. There it leads places through xViewWidget::ToWorld.
class PanoramaTool {
public:
    virtual ~PanoramaTool() = default;

    /// Whether a tool has a part in that view.
    static bool Serves(const xViewWidget& view, const xToolBase* tool) {
        return tool && (view.ShowsWorld() ||
                        (view.GetViewMode() == TViewMode::DentalCurve && dynamic_cast<const PanoramaTool*>(tool)));
    }
};
