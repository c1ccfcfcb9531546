#pragma once

#include "VexelView/views/SpaceTool.h"

/// Where the camera stands that flies through the volume, and where it looks, in the slices and the panorama.
class xFlyCameraTool : public SpaceTool {
public:
    using SpaceTool::SpaceTool;

protected:
    std::vector<Handle> Show(const xViewWidgetBase& view, ViewDrawing& lines) const override;
    void Drag(int kind, const VolumePoint& from, const VolumePoint& to, const xViewWidgetBase& view) override;
    QString Hint(int kind) const override;

private:
    enum Kind { Eye, Target };
};
