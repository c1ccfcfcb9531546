/*
 * Shows cutting planes as discs with handles, finds the handle under the mouse by its distance in
 * pixels, and changes the planes or the rotation while it is dragged. Each move starts again from
 * m_before, the planes as they were when the drag began. Owners hear of the result only when the
 * button is released, except for Removed, which is called on the press. SetPlanes has to come
 * before SetRotation, whose frame is built from the axis set there.
 */
#include "VexelCAD/tools/abutments/FlatTopHandles.h"

#include <vtkAppendPolyData.h>

#include <cmath>
#include <numbers>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/tools/base/ArrowShape.h"
#include "VexelCAD/tools/base/Tubes.h"
#include "VexelCAD/views/DisplayDistance.h"
#include "VexelCAD/views/xViewWidget.h"

using abutments::FlatTop;
using ml::vec3d;
using ml::vec3f;

namespace {

// The base keeps the ball for the bend clear of the one in the middle: it is 1.25 below a flat
// plane, and 3.25 below one with a height of 2.
constexpr double arrowLength = 4, heightBase = 1.25;      // mm
constexpr double ballRadius = 0.25, lineRadius = 0.03;    // mm
constexpr double steepest = 85 * std::numbers::pi / 180;  // from the axis
constexpr double reach = 9, leastLine = 4;                // pixels
constexpr float narrowest = 0.5f;                         // mm
constexpr double degree = std::numbers::pi / 180;

/// At most so far from the axis.
vec3d Tilted(const vec3d& normal, const vec3d& axis) {
    // Takes unit vectors. A normal 120 degrees from the axis comes back at 85, leaning to the same
    // side. One that points straight against the axis has no side to lean to and is returned as it
    // is.
    const vec3d side = normal - axis * dot(normal, axis);
    if (dot(normal, axis) >= std::cos(steepest) || length(side) == 0) return normal;
    return axis * std::cos(steepest) + normalized(side) * std::sin(steepest);
}

}  // namespace

FlatTopHandles::FlatTopHandles() {
    m_actors.Add(m_discs, xColor(0.35f, 0.6f, 0.95f, 0.35f));
    m_actors.Add(m_rims, xColor(0.05f, 0.05f, 0.05f));
    m_actors.Add(m_balls, xColor(1, 0.62f, 0.1f));
    m_actors.Add(m_active, xColor(0.22f, 0.87f, 0.13f));
    m_actors.Add(m_line, xColor(1, 0.9f, 0.1f));
}

void FlatTopHandles::SetPlanes(std::vector<FlatTop> planes, const vec3f& axis, const std::vector<bool>& hidden) {
    m_planes = std::move(planes);
    m_hidden = hidden;
    // Planes without an entry count as visible, and m_hidden can be indexed like m_planes
    // everywhere.
    m_hidden.resize(m_planes.size());
    m_axis = vec3d(axis);
    m_under = {};
    m_dragging = false;
    Show();
}

void FlatTopHandles::SetRotation(const abutments::Ring& margin, float degrees) {
    m_degrees = degrees;
    m_margin.clear();
    // Its origin is the middle of the margin, so atan2 of a point in this frame is its angle
    // around the abutment.
    m_frame.emplace(abutments::Middle(margin), vec3f(m_axis));
    for (const vec3f& p : margin) m_margin.push_back(m_frame->In(p));
    Show();
}

vec3d FlatTopHandles::PlaceOf(const FlatTop& plane, Part part) const {
    const vec3d origin(plane.origin), normal(plane.normal);
    if (part == Part::Tip) return origin + normal * arrowLength;
    if (part == Part::Height) return origin - normal * (heightBase + plane.height);
    return origin;
}

abutments::Ring FlatTopHandles::RimOf(const FlatTop& plane) const {
    constexpr int Around = 72;
    const abutments::Frame frame(plane.origin, plane.normal);
    abutments::Ring rim;
    // Points 5 degrees apart. The first isn't repeated at the end, so whoever draws or searches
    // the rim has to close it.
    for (int i = 0; i < Around; ++i) {
        const double angle = 2 * std::numbers::pi * i / Around;
        rim.push_back(frame.Out({plane.radius * std::cos(angle), plane.radius * std::sin(angle), 0}));
    }
    return rim;
}

/// On the margin, where the shape's own x axis points.
vec3d FlatTopHandles::TurnPlace() const {
    vec3d nearest;
    double least = 1e9;
    for (const vec3d& p : m_margin) {
        // The remainder takes the shorter way round: 179 and -179 degrees are 2 apart, not 358.
        // Without it the ball would jump to a wrong place near the half turn.
        const double away = std::abs(std::remainder(std::atan2(p.y, p.x) - m_degrees * degree, 2 * std::numbers::pi));
        if (away < least) least = away, nearest = p;
    }
    // One of the margin's own points, not one between them, so the ball goes from point to point.
    // Callers check first that there is a margin, without which there is no frame either.
    return vec3d(m_frame->Out(nearest));
}

FlatTopHandles::Under FlatTopHandles::Find(int x, int y, const xViewWidget* view) const {
    Under under;
    double nearest = reach * view->GetPixelRatio();
    const auto offer = [&](Part part, int plane, const vec3d& place, double distance) {
        // Only a smaller distance replaces what was found, so of two handles at the same distance
        // the one offered first stays.
        if (distance < nearest) nearest = distance, under = {part, plane, place};
    };
    const auto ball = [&](Part part, int plane, const vec3d& place) {
        const vec3d at = view->WorldToDisplay(place);
        offer(part, plane, place, std::hypot(at.x - x, at.y - y));
    };
    // This handle belongs to no plane; by the -1 the other methods tell it from those that do.
    if (!m_margin.empty()) ball(Part::Turn, -1, TurnPlace());
    for (int i = 0; i < static_cast<int>(m_planes.size()); ++i)
        if (!m_hidden[i])
            for (const Part part : {Part::Middle, Part::Tip, Part::Height})
                if (part != Part::Height || !m_staysFlat) ball(part, i, PlaceOf(m_planes[i], part));
    // Rims count only where no ball is in reach. They are long, and would otherwise take the mouse
    // from balls that lie close to them.
    if (under.part != Part::None || m_staysFlat) return under;
    for (int i = 0; i < static_cast<int>(m_planes.size()); ++i) {
        if (m_hidden[i]) continue;
        const abutments::Ring rim = RimOf(m_planes[i]);
        for (std::size_t k = 0; k < rim.size(); ++k) {
            const vec3d a(rim[k]), b(rim[(k + 1) % rim.size()]);
            // The start of the piece serves as the place, not the nearest point on it; at a radius
            // of 3 mm that is up to about 0.26 mm away. Drag takes the direction for widening from
            // it.
            offer(Part::Rim, i, a, DisplayDistance(view->WorldToDisplay(a), view->WorldToDisplay(b), x, y));
        }
    }
    return under;
}

bool FlatTopHandles::OnMouseMove(int x, int y, int, int, TModifierKeys keys, xViewWidget* view) {
    if (!view->IsViewMode3D()) return false;
    if (!m_dragging) {
        const Under under = Find(x, y, view);
        // The comparison leaves out the place, so moving along one rim doesn't redraw. The stored
        // place may then be old, and a drag has to call Find again.
        if (!(under == m_under)) {
            m_under = under;
            Show();
        }
        return false;
    }
    const vec3d now = view->DisplayToWorld(x, y, &m_under.place);
    // Only the line is drawn meanwhile; the plane itself changes on release, in Redraw.
    if (m_under.part == Part::Line) {
        const vec3d from = view->DisplayToWorld(m_startX, m_startY, &m_under.place);
        shapes::SetTube(m_line, {vec3f(from), vec3f(now)}, false, lineRadius);
        xDocument::GetDocumentState()->SceneRefresh();
        return true;
    }
    const vec3d way = now - m_under.place;
    // Stays set once the way was longer than 0.02 mm, so a drag back to its start still counts as
    // one. Anything shorter ends as a click.
    m_moved = m_moved || length(way) > 0.02;
    if (m_moved) Drag(way, keys);
    Show();
    return true;
}

void FlatTopHandles::Drag(const vec3d& way, TModifierKeys keys) {
    if (m_under.part == Part::Turn) {
        // The angle is taken from where the mouse is, not added to the old one, and lies between
        // -180 and 180 degrees.
        const vec3d at = m_frame->In(vec3f(m_under.place + way));
        m_degrees = static_cast<float>(std::atan2(at.y, at.x) / degree);
        return;
    }
    // The way counts from the start of the drag, so the planes have to as well. This also undoes
    // what an earlier move did under other keys, as when Shift is let go.
    m_planes = m_before;
    FlatTop& plane = m_planes[m_under.plane];
    const vec3d normal(plane.normal), origin(plane.origin);
    switch (m_under.part) {
        case Part::Middle:
            plane.origin = vec3f(origin + (keys == TModifierKeys::Shift ? way : m_axis * dot(way, m_axis)));
            break;
        case Part::Tip:
            plane.normal = vec3f(Tilted(normalized(m_under.place + way - origin), m_axis));
            break;
        case Part::Height:
            // The ball lies against the normal, so pulling it 0.5 further away makes the height
            // 0.5 larger. Below zero the disc bends to the other side.
            plane.height -= static_cast<float>(dot(way, normal));
            break;
        case Part::Rim:
            // Only the part of the way that points out from the middle counts. A radius of 0.8
            // dragged inwards by 1 stops at 0.5.
            plane.radius =
                std::max(narrowest, plane.radius + static_cast<float>(dot(way, normalized(m_under.place - origin))));
            break;
        default:
            break;
    }
}

bool FlatTopHandles::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (!view->IsViewMode3D()) return false;
    m_moved = false;
    m_startX = x, m_startY = y;
    // While a plane is to be redrawn, a drag may start anywhere, and no handle is looked for. The
    // plane's origin gives the depth for the line.
    if (m_redrawn >= 0 && m_redrawn < static_cast<int>(m_planes.size())) {
        m_under = {Part::Line, m_redrawn, vec3d(m_planes[m_redrawn].origin)};
        return m_dragging = true;
    }
    m_under = Find(x, y, view);
    if (m_under.part == Part::None) return false;
    // Nothing is taken from m_planes here; the owner does that and calls SetPlanes. No drag
    // begins, so the release does nothing. The handle that turns is dragged as usual.
    if (keys == TModifierKeys::Control && m_under.plane >= 0) {
        if (Removed) Removed(m_under.plane);
        return true;
    }
    m_before = m_planes;
    return m_dragging = true;
}

bool FlatTopHandles::OnMouseLeftEndDrag(int x, int y, TModifierKeys, xViewWidget* view) {
    if (!std::exchange(m_dragging, false)) return false;
    const Under was = std::exchange(m_under, {});
    m_line->Initialize();
    if (was.part == Part::Line) m_moved = Redraw(x, y, view);
    Show();
    // A click goes to Chosen, and so does a line that Redraw turned down, with the plane that was
    // to be redrawn. A click on the handle that turns reports nothing.
    if (was.part == Part::Turn) {
        if (m_moved && Turned) Turned(m_degrees);
    } else if (m_moved && Changed) {
        Changed(m_planes);
    } else if (!m_moved && Chosen) {
        Chosen(was.plane);
    }
    return true;
}

/// The plane then holds the line and the way of looking.
bool FlatTopHandles::Redraw(int x, int y, const xViewWidget* view) {
    if (std::hypot(x - m_startX, y - m_startY) < leastLine) return false;
    FlatTop& plane = m_planes[m_redrawn];
    // One pixel taken at two depths gives the line of sight through it. Its cross product with the
    // drawn line is the normal of the plane that holds both, in perspective too.
    const vec3d depth(plane.origin), nearer = depth - vec3d(view->GetCamera()->GetDirectionOfProjection());
    const vec3d a = view->DisplayToWorld(m_startX, m_startY, &depth), b = view->DisplayToWorld(x, y, &depth);
    const vec3d across = cross(b - a, view->DisplayToWorld(m_startX, m_startY, &nearer) - a);
    if (length(across) < 1e-9) return false;
    vec3d normal = normalized(across);
    // The sign of the cross product depends on which way the line was drawn. Keeping to the side
    // of the old normal makes both ways give the same cut.
    if (dot(normal, vec3d(plane.normal)) < 0) normal = normal * -1.;
    // The old middle, dropped straight onto the new plane. If the tilt is then limited, the plane
    // turns about this point.
    plane.origin = vec3f(depth - normal * dot(depth - a, normal));
    plane.normal = vec3f(Tilted(normal, m_axis));
    return true;
}

void FlatTopHandles::OnLeave(xViewWidget*) {
    if (m_dragging || m_under.part == Part::None) return;
    m_under = {};
    Show();
}

void FlatTopHandles::Show() {
    vtkNew<vtkAppendPolyData> discs, lines, handles;
    std::vector<vec3d> balls, active;
    const auto add = [&](Part part, int plane, const vec3d& place) {
        (m_under == Under{part, plane} ? active : balls).push_back(place);
    };
    const auto line = [&](const std::vector<vec3f>& path, bool closed, double radius) {
        vtkNew<vtkPolyData> tube;
        shapes::SetTube(tube, path, closed, radius);
        lines->AddInputData(tube);
    };
    for (int i = 0; i < static_cast<int>(m_planes.size()); ++i) {
        if (m_hidden[i]) continue;
        const FlatTop& plane = m_planes[i];
        const abutments::Ring rim = RimOf(plane);
        // Bent, with its middle where the cut is deepest.
        abutments::Rings bent{rim};
        constexpr int Steps = 12;
        for (int step = 1; step < Steps; ++step) {
            // Rings shrink from 11/12 of the radius to 1/12, and sink along a quarter of an
            // ellipse: halfway in, the depth is already 0.87 of the height. With a height of 0
            // they all lie in the plane.
            const float out = 1 - static_cast<float>(step) / Steps;
            abutments::Ring& ring = bent.emplace_back();
            for (const vec3f& p : rim)
                ring.push_back(plane.origin + (p - plane.origin) * out -
                               plane.normal * (plane.height * std::sqrt(1 - out * out)));
        }
        const vec3f middle = plane.origin - plane.normal * plane.height;
        discs->AddInputData(abutments::MakeSurface(bent, nullptr, &middle).get());
        line(rim, true, m_under == Under{Part::Rim, i} ? 2 * lineRadius : lineRadius);
        vtkNew<vtkPolyData> arrow;
        shapes::SetArrow(arrow, PlaceOf(plane, Part::Middle), PlaceOf(plane, Part::Tip), {.unit = ballRadius / 3});
        handles->AddInputData(arrow);
        if (!m_staysFlat) add(Part::Height, i, PlaceOf(plane, Part::Height));
        // Middle and tip are shown by the arrow alone and get a ball only while they are under the
        // mouse. Height and rim are highlighted above.
        if (m_under.plane == i && m_under.part != Part::Height && m_under.part != Part::Rim)
            active.push_back(PlaceOf(plane, m_under.part));
    }
    if (!m_margin.empty()) add(Part::Turn, -1, TurnPlace());
    shapes::Join(m_discs, discs);
    shapes::Join(m_rims, lines);
    vtkNew<vtkPolyData> others;
    shapes::SetBalls(others, balls, ballRadius);
    handles->AddInputData(others);
    // Arrows and balls share one actor, and so one colour.
    shapes::Join(m_balls, handles);
    shapes::SetBalls(m_active, active, 1.25 * ballRadius);
    xDocument::GetDocumentState()->SceneRefresh();
}
