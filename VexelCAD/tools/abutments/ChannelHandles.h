#pragma once

#include <array>
#include <functional>
#include <optional>

#include "VexelCAD/library/abutments/ScrewChannel.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/views/xToolInput.h"

/// The way to an abutment's screw where it bends: the ball in the bend moves it along the implant, with Shift also
/// aside, and the one at the arrow's tip tilts it.
class ChannelHandles : public xToolInput {
public:
    ChannelHandles();

    /// How far each value may go; angles in degrees.
    struct Limits {
        std::array<float, 2> offset, inclination, rotation;
        float aside = 0;
    };
    std::function<void(const TPillarParams&)> Released;  ///< after a drag

    /// A straight channel has none but the one that moves it aside, if it may go there.
    void SetChannel(const abutments::Seat& seat, const TPillarParams& params, const Limits& limits);
    void Hide();

    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    void OnLeave(xViewWidget* view) override;
    void OnViewWidgetEvent(xView* view, TViewEvent event) const { m_actors.OnViewWidgetEvent(view, event); }

private:
    enum class Part { None, Bend, Tip };
    std::vector<Part> Parts() const;
    ml::vec3d PlaceOf(Part part) const;
    Part Find(int x, int y, const xViewWidget* view) const;
    void Tilt(const ml::vec3d& direction);
    void Move(const ml::vec3d& way, bool aside);
    void Show();

    struct Shown {
        abutments::Seat seat;
        TPillarParams params;
        Limits limits;
    };
    std::optional<Shown> m_shown;
    TPillarParams m_before;
    ml::vec3d m_start;
    Part m_under = Part::None;
    bool m_dragging = false;
    vtkNew<vtkPolyData> m_line, m_balls, m_active;
    ToolActors m_actors{TRenderingLayer::Overlay};
};
