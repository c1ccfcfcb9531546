#pragma once

#include <optional>

#include "VexelView/views/SpaceTool.h"

/// The thin slab of a 3-D view as a band across the slices. Its handles move, turn and thicken it, and it goes where
/// the user points.
class xThinslabTool : public SpaceTool {
public:
    using SpaceTool::SpaceTool;

protected:
    std::vector<Handle> Show(const xViewWidgetBase& view, ViewDrawing& lines) const override;
    void Drag(int kind, const VolumePoint& from, const VolumePoint& to, const xViewWidgetBase& view) override;
    QString Hint(int kind) const override;
    void Point(const VolumePoint& place, const xViewWidgetBase& view) override;

private:
    enum Kind { Centre, Turn, Thickness };
    /// Where a slice cuts the slab.
    struct Band {
        VolumePoint Middle;
        VolumeVector Across;  ///< from edge to edge, of length 1
        double Half = 0;
        double Steepness = 0;  ///< 1 when slice and slab are perpendicular
    };
    std::optional<Band> In(const xViewWidgetBase& view) const;
    /// The panorama is bent, and its slab goes along with the cross-section: only its thickness is changed there.
    std::vector<Handle> ShowAcrossArch(const xViewWidgetBase& panorama, ViewDrawing& lines) const;
    void SetHalfThickness(double half);
    void Move(const VolumeVector& by);
};
