#pragma once

#include <functional>
#include <optional>

#include "VexelCAD/library/abutments/MakeAbutment.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/views/xToolInput.h"

/// The planes that cut an anatomical abutment off, and the handle that turns an angular one.
///
/// The ball in a plane's middle moves it along the abutment's axis, with Shift anywhere; the one at the tip of its
/// arrow tilts it, the small one below bends it, its rim widens it. Control takes a plane away. While a plane is
/// redrawn, a line across the view replaces it.
class FlatTopHandles : public xToolInput {
public:
    FlatTopHandles();

    std::function<void(const std::vector<abutments::FlatTop>&)> Changed;  ///< after a drag
    std::function<void(int plane)> Removed, Chosen;
    std::function<void(float degrees)> Turned;  ///< after a drag

    /// Hidden planes have no handles.
    void SetPlanes(std::vector<abutments::FlatTop> planes, const ml::vec3f& axis, const std::vector<bool>& hidden);
    /// They can't be bent, and cut everything: neither has a handle.
    void StayFlat() { m_staysFlat = true; }
    /// Around the margin, for an angular abutment.
    void SetRotation(const abutments::Ring& margin, float degrees);
    /// -1: none.
    void SetRedrawn(int plane) { m_redrawn = plane; }

    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    void OnLeave(xViewWidget* view) override;
    void OnViewWidgetEvent(xView* view, TViewEvent event) const { m_actors.OnViewWidgetEvent(view, event); }

private:
    enum class Part { None, Middle, Tip, Height, Rim, Turn, Line };
    struct Under {
        Part part = Part::None;
        int plane = -1;
        ml::vec3d place{};
        bool operator==(const Under& other) const { return part == other.part && plane == other.plane; }
    };

    Under Find(int x, int y, const xViewWidget* view) const;
    ml::vec3d PlaceOf(const abutments::FlatTop& plane, Part part) const;
    abutments::Ring RimOf(const abutments::FlatTop& plane) const;
    ml::vec3d TurnPlace() const;
    void Drag(const ml::vec3d& way, TModifierKeys keys);
    bool Redraw(int x, int y, const xViewWidget* view);
    void Show();

    std::vector<abutments::FlatTop> m_planes, m_before;
    std::vector<bool> m_hidden;
    ml::vec3d m_axis;
    std::vector<ml::vec3d> m_margin;  ///< in the frame that angles are measured in
    std::optional<abutments::Frame> m_frame;
    float m_degrees = 0;
    int m_redrawn = -1;
    Under m_under;
    bool m_dragging = false, m_moved = false, m_staysFlat = false;
    int m_startX = 0, m_startY = 0;
    vtkNew<vtkPolyData> m_discs, m_rims, m_balls, m_active, m_line;
    ToolActors m_actors{TRenderingLayer::Overlay};
};
