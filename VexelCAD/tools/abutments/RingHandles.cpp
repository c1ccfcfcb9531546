/*
 * Lets the user reshape closed rings of control points with the mouse, by their points or by the
 * smooth curve through them. The keys held at the start of a drag decide what it takes: one point,
 * its neighbours, a ring, several rings, or a turn. Each move starts again from m_before and calls
 * Changed, and the end calls Released if anything is different. Find gives what is under the
 * mouse; its ring is negative if there is nothing, its point if it is on the curve.
 */
#include "VexelCAD/tools/abutments/RingHandles.h"

#include <cmath>

#include "VexelCAD/document/drawing/xGlobalSettings.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/ml/turned.h"
#include "VexelCAD/tools/base/Tubes.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;
using ml::vec3f;

namespace {

constexpr double pointRadius = 0.16, curveRadius = 0.04;
/// How far from the mouse a handle may be, in pixels before scaling.
constexpr double reach = 8;
constexpr int samplesPerPiece = 20;
constexpr std::size_t fewestPoints = 7;  ///< that still make a smooth ring
const xColor pointColor = xGlobalSettings::CurveEditColor,
             curveColor(0.05f, 0.05f, 0.05f), hoverColor = xGlobalSettings::CurveEditHoverColor;

// A fixed number of samples for each point lets Find turn an index back into a position along the
// ring: sample 50 is 2.5, halfway between points 2 and 3.
abutments::Ring Line(const abutments::Ring& ring) {
    return abutments::Sample(ring, samplesPerPiece * static_cast<int>(ring.size()));
}

}  // namespace

RingHandles::RingHandles() {
    m_actors.Add(m_tubes, curveColor);
    m_actors.Add(m_activeTube, hoverColor);
    m_actors.Add(m_balls, pointColor);
    m_actors.Add(m_activeBall, hoverColor);
}

void RingHandles::SetRings(abutments::Rings rings, const vec3f& axis, std::size_t first, std::size_t count) {
    m_rings = std::move(rings);
    m_first = first;
    // Only the rings from m_first up to here are shown and can be seized. The others are kept and
    // go to the callbacks with them.
    m_end = std::min(first + count, m_rings.size());
    m_axis = vec3d(axis);
    m_under = {};
    m_dragging = false;
    Show();
}

RingHandles::Under RingHandles::Find(int x, int y, const xViewWidget* view) const {
    Under under;
    double nearest = reach * view->GetPixelRatio();
    const auto isNearer = [&](const vec3f& p) {
        const vec3d at = view->WorldToDisplay(vec3d(p));
        const double distance = std::hypot(at.x - x, at.y - y);
        if (distance >= nearest) return false;
        nearest = distance;
        return true;
    };
    for (std::size_t ring = m_first; ring < m_end; ++ring)
        for (std::size_t i = 0; i < m_rings[ring].size(); ++i)
            if (const vec3f& p = m_rings[ring][i]; isNearer(p))
                under = {static_cast<int>(ring), static_cast<int>(i), static_cast<double>(i), vec3d(p)};
    // A point in reach wins even where the curve is nearer; otherwise it could hardly be seized,
    // as the curve runs through it.
    if (under.point >= 0) return under;
    for (std::size_t ring = m_first; ring < m_end; ++ring) {
        const abutments::Ring line = Line(m_rings[ring]);
        for (std::size_t i = 0; i < line.size(); ++i)
            if (isNearer(line[i]))
                under = {static_cast<int>(ring), -1, static_cast<double>(i) / samplesPerPiece, vec3d(line[i])};
    }
    return under;
}

double RingHandles::GetCameraDistance(int x, int y, const xViewWidget* view) const {
    const Under under = view->IsViewMode3D() ? Find(x, y, view) : Under();
    // Infinite without a handle in reach, so that one that is hit is nearer than none.
    return under.ring < 0 ? HUGE_VAL : distance(under.place, vec3d(view->GetCamera()->GetPosition()));
}

bool RingHandles::OnMouseMove(int x, int y, int, int, TModifierKeys keys, xViewWidget* view) {
    if (!view->IsViewMode3D() || m_rings.empty()) return false;
    if (!m_dragging) {
        const Under under = Find(x, y, view);
        if (!(under == m_under)) {
            m_under = under;
            Show();
        }
        return false;
    }
    vec3d way = view->DisplayToWorld(x, y, &m_start) - m_start;
    const vec3d look = normalized(vec3d(view->GetCamera()->GetDirectionOfProjection()));
    // The cosine between the line of sight and the axis; 0.7 is about 45 degrees. Seen more from
    // above than that, the way is shifted along the line of sight until its height is zero, which
    // keeps it under the mouse. The limit also keeps the division away from zero.
    const double across = dot(look, m_axis);
    const bool free = keys == TModifierKeys::Shift && m_takes == Takes::Point;
    // From above heights can't be seen, so they stay.
    if (!free && m_way != Way::Along && std::abs(across) > 0.7) way -= look * (dot(way, m_axis) / across);
    m_moved = m_moved || length(way) > 0.02;
    if (!m_moved) return true;
    // With heights taken out, a single point may also go sideways when seen from above. From the
    // side it moves only outwards and along the axis, unless Shift is held.
    Drag(way, m_way == Way::Any && (free || std::abs(across) > 0.7));
    Show();
    if (Changed) Changed(m_rings);
    return true;
}

vec3d RingHandles::Outwards(std::size_t ring, double along, const vec3d& place) const {
    const abutments::Ring& line = m_before[ring];
    // On a point the direction of the line comes from the points on either side, between two from
    // these: 2 gives points 1 and 3, 2.5 gives 2 and 3. Indices wrap around, so -1 is the last
    // point.
    const auto count = static_cast<int>(line.size()), low = static_cast<int>(std::floor(along)),
               high = static_cast<int>(std::ceil(along));
    const auto at = [&](int i) { return vec3d(line[(i + count) % count]); };
    // The cross product points outwards where the ring runs counterclockwise, seen from the tip of
    // the axis. Its points come from m_before, so the direction doesn't change during a drag.
    const vec3d out = m_followsLine ? cross(at(low == high ? high + 1 : high) - at(low == high ? low - 1 : low), m_axis)
                                    : place - m_middle;
    return normalized(out - m_axis * dot(out, m_axis));
}

void RingHandles::Drag(const vec3d& way, bool free) {
    m_rings = m_before;
    const auto outwards = [&](std::size_t ring, std::size_t i) {
        return Outwards(ring, static_cast<double>(i), vec3d(m_before[ring][i]));
    };
    const vec3d out = Outwards(static_cast<std::size_t>(m_under.ring),
                               m_under.point < 0 ? m_under.along : m_under.point, m_under.place),
                side = cross(m_axis, out);
    // Both are measured at the seized place. Each point then goes by the same amount in its own
    // outward direction, so a ring grows instead of shifting.
    const double wider = m_way == Way::Along ? 0 : dot(way, out), higher = m_way == Way::Out ? 0 : dot(way, m_axis);
    const auto ring = static_cast<std::size_t>(m_under.ring);
    if (m_takes == Takes::Point) {
        vec3f& p = m_rings[ring][m_under.point];
        p = vec3f(vec3d(p) + (free ? way : out * wider + m_axis * higher));
        return;
    }
    if (m_takes == Takes::Neighbours) {
        const auto count = static_cast<int>(m_rings[ring].size());
        for (int i = 0; i < count; ++i) {
            // The shorter way round: in a ring of 10, points 0 and 9 are one step apart.
            const int apart = std::abs(i - m_under.point), steps = std::min(apart, count - apart);
            // The seized point moves all the way, the next ones 0.61 of it, those after them 0.14,
            // and further ones hardly.
            const double part = std::exp(-0.5 * steps * steps);
            vec3f& p = m_rings[ring][i];
            p = vec3f(vec3d(p) + (outwards(ring, static_cast<std::size_t>(i)) * wider + m_axis * higher) * part);
        }
        return;
    }
    const vec3d radius = m_under.place - m_middle;
    // The way along the circle divided by its radius, in radians: 1 at a radius of 4 turns by
    // 0.25. The least radius keeps a place close to the axis from spinning the rings.
    const double angle = dot(way, side) / std::max(0.1, length(radius - m_axis * dot(radius, m_axis)));
    // A turn also takes the rings from the seized one up to m_end; those before it stay.
    for (std::size_t i = ring; i < (m_takes == Takes::Ring ? ring + 1 : m_end); ++i)
        for (std::size_t k = 0; k < m_rings[i].size(); ++k) {
            vec3f& p = m_rings[i][k];
            p = vec3f(m_takes == Takes::Turn ? m_middle + ml::turned(vec3d(p) - m_middle, m_axis, angle)
                                             : vec3d(p) + outwards(i, k) * wider + m_axis * higher);
        }
}

bool RingHandles::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (!view->IsViewMode3D() || m_rings.empty()) return false;
    m_under = Find(x, y, view);
    if (m_under.ring < 0) return false;
    const bool onPoint = m_under.point >= 0;
    m_takes = Takes::Point;
    if (keys == TModifierKeys::Control) m_takes = onPoint ? Takes::Neighbours : Takes::Ring;
    if (keys == TModifierKeys::ShiftControl) m_takes = Takes::RingsAbove;
    // Relies on the order of the enum's values, and overrides the choices before it.
    if (keys >= TModifierKeys::Alt) m_takes = Takes::Turn;
    if (m_way != Way::Any && !onPoint && m_takes == Takes::Point) return false;
    // A plain drag on the curve makes a new point there and moves it. At 2.5 it goes in after
    // point 2 with a fraction of 0.5, and becomes point 3. All rings are passed on for this, not
    // just the seized one.
    m_changed = !onPoint && m_takes == Takes::Point;
    if (m_changed) {
        const auto after = static_cast<std::size_t>(m_under.along);
        abutments::InsertPoint(m_rings, after, m_under.along - static_cast<double>(after));
        m_under.point = static_cast<int>(after) + 1;
    }
    // Has to follow the insertion; otherwise the first move would bring back rings without the new
    // point, and its index would be wrong.
    m_before = m_rings;
    m_middle = vec3d(abutments::Middle(abutments::Sample(m_rings[m_under.ring])));
    m_start = m_under.place;
    m_dragging = true;
    m_moved = false;
    Show();
    return true;
}

bool RingHandles::OnMouseLeftEndDrag(int, int, TModifierKeys, xViewWidget*) {
    if (!std::exchange(m_dragging, false)) return false;
    // Control and a click on a point removes it, as long as more than the fewest are there: 8
    // become 7, and 7 are refused.
    if (!m_moved && m_takes == Takes::Neighbours && m_way == Way::Any) {
        m_changed = m_rings.front().size() > fewestPoints;
        if (m_changed)
            abutments::RemovePoint(m_rings, static_cast<std::size_t>(m_under.point));
        else if (Refused)
            Refused(QObject::tr("Minimum number of control points has been reached!"));
    }
    m_under = {};
    Show();
    // A point that was added or removed is reported even if the mouse never moved. A plain click
    // on a point isn't.
    if ((m_moved || m_changed) && Released) Released(m_rings);
    return true;
}

void RingHandles::OnLeave(xViewWidget*) {
    if (m_dragging || m_under.ring < 0) return;
    m_under = {};
    Show();
}

void RingHandles::Show() {
    std::vector<vec3d> balls, active;
    std::vector<abutments::Ring> lines;
    m_activeTube->Initialize();
    for (std::size_t ring = m_first; ring < m_end; ++ring) {
        const bool here = m_under.ring == static_cast<int>(ring);
        for (std::size_t i = 0; i < m_rings[ring].size(); ++i)
            (here && m_under.point == static_cast<int>(i) ? active : balls).emplace_back(m_rings[ring][i]);
        // The ring whose curve is under the mouse is drawn thicker in the other actor and left out
        // of the rest, so that it isn't drawn twice.
        if (here && m_under.point < 0)
            shapes::SetTube(m_activeTube, Line(m_rings[ring]), true, 1.5 * curveRadius);
        else
            lines.push_back(Line(m_rings[ring]));
    }
    shapes::SetTubes(m_tubes, lines, true, curveRadius);
    shapes::SetBalls(m_balls, balls, pointRadius);
    shapes::SetBalls(m_activeBall, active, 1.25 * pointRadius);
    xDocument::GetDocumentState()->SceneRefresh();
}
