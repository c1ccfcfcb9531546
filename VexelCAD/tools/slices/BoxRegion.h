#pragma once

#include <functional>
#include <optional>

#include "VexelCAD/tools/voxels/SliceLines.h"
#include "VexelCAD/views/xToolInput.h"

class x2DViewWidget;

/// A box along the axes of the world that the user draws in the slices, moves, and resizes by its sides and corners. It
/// reaches through all of the space it may be in, or lies in one slice and goes with that. A part for tools.
class BoxRegion : public xToolInput {
public:
    struct Box {
        ml::vec3d low, high;
        /// How far a place lies outside; below 0 inside.
        double GetDistance(const ml::vec3d& place) const;
    };

    explicit BoxRegion(const Box& space) : m_space(space) {}
    ~BoxRegion() override;
    BoxRegion(const BoxRegion&) = delete;
    BoxRegion& operator=(const BoxRegion&) = delete;

    std::function<void()> Changed;  ///< also while the mouse is down

    const std::optional<Box>& Get() const { return m_box; }
    void Clear();
    /// All there is, in the slice or in space; drawn as no box.
    void SelectAll();
    bool IsAll() const { return m_all; }
    void SetInSlice(bool inSlice);
    /// The view whose slice the box lies in; null for one in space.
    x2DViewWidget* GetSlice() const { return m_inSlice ? m_view : nullptr; }

    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    void OnLeave(xViewWidget* view) override;
    void OnViewWidgetEvent(xView* view, TViewEvent event);

private:
    /// What the mouse has of the box: for each axis its low side, its high one, or neither.
    struct Grip {
        int side[3]{};
        bool inside = false;
        bool IsBorder() const { return side[0] || side[1] || side[2]; }
    };
    Grip Find(const ml::vec3d& place, xViewWidget& view) const;
    /// `across`: the axis of the slice in which the mouse pulls.
    void Resize(const ml::vec3d& place, int across, TModifierKeys keys);
    void Fit();
    void Update();

    const Box m_space;
    std::optional<Box> m_box, m_before;
    bool m_all = false, m_inSlice = false, m_dragging = false;
    x2DViewWidget* m_view = nullptr;  ///< where the box was drawn
    Grip m_grip;
    ml::vec3d m_pressed;
    std::map<xView*, int> m_views;  ///< with the axis across each
    SliceLines m_lines;
};
