#pragma once

#include "VexelCAD/library/joints/SlotPrism.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/views/xToolInput.h"

/// The edges of a slot. Its sides, its upright edges and those of its top are dragged across its way up. A part for
/// tools, in the space view.
class SlotShape : public xToolInput {
public:
    explicit SlotShape(SlotPrism slot);

    std::function<void(const SlotPrism& slot)> Shaped;  ///< at the end of a drag that changed it

    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    void OnViewWidgetEvent(xView* view, TViewEvent event) { m_actors.OnViewWidgetEvent(view, event); }

private:
    enum class Part { None, Side, Upright, TopEdge };
    struct Grip {
        Part part = Part::None;
        std::size_t place = 0;
        ml::vec3d at;  ///< in the world, under the mouse
    };
    Grip Find(int x, int y, const xViewWidget* view) const;
    void Draw();

    SlotPrism m_slot;
    Grip m_grip;
    bool m_dragging = false, m_changed = false;
    vtkNew<vtkPolyData> m_edges, m_hovered, m_dragged;
    ToolActors m_actors{TRenderingLayer::Overlay};  ///< also what lies in the bone
};
