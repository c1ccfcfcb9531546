/*
 * Turns mouse drags in a 3D view into new values for a bent screw channel, and draws its balls and
 * line as an overlay. SetChannel copies seat, values and limits into m_shown, and while that is
 * empty the mouse does nothing. The start of a drag keeps the values in m_before, each move works
 * out new ones from there, and the end hands them to Released if they differ. Show rebuilds the
 * shapes from m_shown after each change.
 */
#include "VexelCAD/tools/abutments/ChannelHandles.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;
using ml::vec3f;

namespace {

constexpr double arrowLength = 11, ballRadius = 0.3, lineRadius = 0.06;  // mm
constexpr double reach = 9;                                              // pixels
constexpr double degree = std::numbers::pi / 180;

float Held(double value, const std::array<float, 2>& range) {
    return std::clamp(static_cast<float>(value), range[0], range[1]);
}

}  // namespace

ChannelHandles::ChannelHandles() {
    m_actors.Add(m_line, xColor(0.1f, 0.45f, 0.9f));
    m_actors.Add(m_balls, xColor(1, 0.62f, 0.1f));
    m_actors.Add(m_active, xColor(0.22f, 0.87f, 0.13f));
}

// Drops a drag that is going on without a call to Released.
void ChannelHandles::SetChannel(const abutments::Seat& seat, const TPillarParams& params, const Limits& limits) {
    if (!params.Inclined && !params.Parametric && limits.aside <= 0) return Hide();
    m_shown = {seat, params, limits};
    m_under = Part::None;
    m_dragging = false;
    Show();
}

void ChannelHandles::Hide() {
    m_shown.reset();
    Show();
}

std::vector<ChannelHandles::Part> ChannelHandles::Parts() const {
    const TPillarParams& params = m_shown->params;
    return params.Inclined || params.Parametric ? std::vector{Part::Tip, Part::Bend} : std::vector{Part::Bend};
}

// The channel is found anew from the current values on each call, so both handles follow a drag at
// once. Needs m_shown.
vec3d ChannelHandles::PlaceOf(Part part) const {
    const abutments::ScrewChannel channel = abutments::FindChannel(m_shown->seat, m_shown->params);
    return vec3d(channel.bend) + vec3d(channel.direction) * (part == Part::Tip ? arrowLength : 0);
}

ChannelHandles::Part ChannelHandles::Find(int x, int y, const xViewWidget* view) const {
    Part found = Part::None;
    // Measured on the screen, so the zoom doesn't matter: with a pixel ratio of 2 a ball is hit
    // within 18 pixels.
    double nearest = reach * view->GetPixelRatio();
    for (const Part part : Parts()) {
        const vec3d at = view->WorldToDisplay(PlaceOf(part));
        const double distance = std::hypot(at.x - x, at.y - y);
        if (distance < nearest) nearest = distance, found = part;
    }
    return found;
}

/// In whole degrees, as the panel shows them.
void ChannelHandles::Tilt(const vec3d& direction) {
    const vec3d own = abutments::Frame({}, m_shown->seat.axis).In(vec3f(normalized(direction)));
    const double tilt = std::acos(std::clamp(own.z, -1., 1.)) / degree;
    m_shown->params.Inclination = Held(std::round(tilt), m_shown->limits.inclination);
    // Near the axis the direction around it is mostly noise, so up to 1 degree the rotation from
    // before the drag stays. Zero points along -y of the seat's frame: x = 0.5, y = 0 gives 90
    // degrees.
    if (tilt > 1)
        m_shown->params.Rotation = Held(std::round(std::atan2(own.x, -own.y) / degree), m_shown->limits.rotation);
}

void ChannelHandles::Move(const vec3d& way, bool aside) {
    constexpr double Step = 0.1;
    const vec3d axis(m_shown->seat.axis);
    const double along = dot(way, axis);
    TPillarParams& params = m_shown->params;
    // The sum is rounded, not the change, so the offset lands on tenths: 0.53 moved by 0.21 gives
    // 0.7.
    params.VerticalOffset = Held(std::round((m_before.VerticalOffset + along) / Step) * Step, m_shown->limits.offset);
    if (!aside) return;
    const vec3d moved = vec3d(m_before.Aside) + way - axis * along;
    const double far = length(moved), held = std::min<double>(far, m_shown->limits.aside);
    // Too far aside is shortened in its own direction: 2.5 with a limit of 1 is scaled by 0.4.
    // Below 0.05 it snaps to the centre, which also avoids dividing by a length of zero.
    params.Aside = held < Step / 2 ? vec3f() : vec3f(moved * (held / far));
}

bool ChannelHandles::OnMouseMove(int x, int y, int, int, TModifierKeys keys, xViewWidget* view) {
    if (!m_shown || !view->IsViewMode3D()) return false;
    if (!m_dragging) {
        const Part under = Find(x, y, view);
        if (std::exchange(m_under, under) != under) Show();
        return false;
    }
    const vec3d to = view->DisplayToWorld(x, y, &m_start);
    // Way and direction count from the start of the drag; without this reset each move would add
    // to the last.
    m_shown->params = m_before;
    if (m_under == Part::Tip)
        Tilt(to - PlaceOf(Part::Bend));
    else
        Move(to - m_start, keys == TModifierKeys::Shift);
    Show();
    return true;
}

bool ChannelHandles::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (!m_shown || (keys != TModifierKeys::None && keys != TModifierKeys::Shift) || !view->IsViewMode3D())
        return false;
    m_under = Find(x, y, view);
    if (m_under == Part::None) return false;
    m_before = m_shown->params;
    m_start = PlaceOf(m_under);
    return m_dragging = true;
}

bool ChannelHandles::OnMouseLeftEndDrag(int, int, TModifierKeys, xViewWidget*) {
    if (!std::exchange(m_dragging, false)) return false;
    m_under = Part::None;
    Show();
    // A mere click, or a drag that ends where it began, reports nothing.
    if (Released && !(m_shown->params == m_before)) Released(m_shown->params);
    return true;
}

void ChannelHandles::OnLeave(xViewWidget*) {
    if (!m_shown || m_dragging || std::exchange(m_under, Part::None) == Part::None) return;
    Show();
}

void ChannelHandles::Show() {
    std::vector<vec3d> balls, active;
    // Emptied first, so that no line stays behind when the channel is hidden or only has the ball
    // in its bend.
    m_line->Initialize();
    if (m_shown) {
        const std::vector<Part> parts = Parts();
        for (const Part part : parts) (part == m_under ? active : balls).push_back(PlaceOf(part));
        if (parts.size() > 1)
            shapes::SetTube(m_line, {vec3f(PlaceOf(Part::Bend)), vec3f(PlaceOf(Part::Tip))}, false, lineRadius);
    }
    shapes::SetBalls(m_balls, balls, ballRadius);
    shapes::SetBalls(m_active, active, 1.25 * ballRadius);
    xDocument::GetDocumentState()->SceneRefresh();
}
