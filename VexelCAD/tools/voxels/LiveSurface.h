#pragma once

#include <map>

#include "VexelCAD/document/volumes/xVolumeLabel.h"

/// Shows a volume while a brush works on it. Only the surface of the cubes that the brush touches is made anew, and
/// takes the place of the object's own there. The object gets its whole surface when this ends, unless it has it then.
class LiveSurface {
public:
    explicit LiveSurface(xVolumeLabel* label) : m_label(label) {}
    ~LiveSurface();
    LiveSurface(const LiveSurface&) = delete;
    LiveSurface& operator=(const LiveSurface&) = delete;

    /// After a change of the voxels within the box. True when there are new cubes, which the views have yet to hear of.
    bool Update(const VoxelExtent& changed);
    xVolumeLabel* GetLabel() const { return m_label; }
    /// The object has its whole surface again.
    void Drop();
    void OnViewWidgetEvent(xView* view, TViewEvent event) const;

private:
    static constexpr int Side = 48;
    xVolumeLabel* const m_label;
    std::map<std::array<int, 3>, std::unique_ptr<xVolumeLabel>> m_cubes;
};
