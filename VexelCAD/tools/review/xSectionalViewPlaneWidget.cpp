/*
 * Shows the sectional plane as a square with handles in a 3D view, and turns mouse input there
 * into updates of the plane. The plane notifies this widget in return, and Draw rebuilds the
 * shapes from it. Beginning a drag fixes the handle and the anchor, moves go to Drag, Place or
 * DrawStroke depending on the mode, and ending it clears the handle. In redraw mode the plane
 * changes only at the end of the stroke.
 */
#include "VexelCAD/tools/review/xSectionalViewPlaneWidget.h"

#include <vtkCellArray.h>
#include <vtkPoints.h>
#include <vtkProperty.h>

#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/ml/on_ball.h"
#include "VexelCAD/library/ml/turned.h"
#include "VexelCAD/views/DisplayDistance.h"
#include "VexelCAD/views/ViewInput.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;
using ml::vec3f;

namespace {

constexpr double Half = xSectionalViewPlane::HalfSize, Inset = 1.75, ArrowLength = 4;  // mm
constexpr double Near = 9;                                                             // pixels
// Start and end of the four edges in half sizes, right before up, going round counterclockwise as
// seen from the normal's side. The start of edge i is also corner i, so one number serves both
// kinds of handle.
constexpr int Edges[4][4] = {{-1, -1, 1, -1}, {1, -1, 1, 1}, {1, 1, -1, 1}, {-1, 1, -1, -1}};

}  // namespace

xSectionalViewPlaneWidget::xSectionalViewPlaneWidget(xSectionalViewPlane& plane, xViewWidget& space)
    : m_plane(plane), m_space(space) {
    const xColor dark(64 / 255.f, 25 / 255.f, 81 / 255.f);
    m_actors.Add(m_square, xColor(153 / 255.f, 65 / 255.f, 242 / 255.f, 0.35f))->GetProperty()->LightingOff();
    m_actors.Add(m_outline, dark);
    m_actors.Add(m_corners, dark);
    m_actors.Add(m_arrow, dark);
    m_actors.Add(m_hovered, xColor(1, 1, 1));
    m_strokeActor.Add(m_stroke, xColor(1, 0.9f, 0.1f));
    m_plane.RegisterLambda(this, [this] { Draw(); });
}

xSectionalViewPlaneWidget::~xSectionalViewPlaneWidget() {
    // Unregistering comes first, and hiding then takes the widget off the list of companions, so
    // that neither keeps a pointer to it.
    m_plane.UnregisterLambda(this);
    SetVisibility(false);
}

void xSectionalViewPlaneWidget::SetVisibility(bool visible) {
    // Asking twice for the same state must not enter the widget among the companions again. A real
    // change always falls back to the handles.
    if (std::exchange(m_visible, visible) == visible) return;
    m_mode = Mode::Handles;
    if (visible) {
        ViewInput::Companions.push_back(this);
        m_actors.OnViewWidgetEvent(&m_space, TViewEvent::Repaint);
        m_strokeActor.OnViewWidgetEvent(&m_space, TViewEvent::Repaint);
        return Draw();
    }
    std::erase(ViewInput::Companions, this);
    m_actors.OnViewWidgetEvent(&m_space, TViewEvent::Closed);
    m_strokeActor.OnViewWidgetEvent(&m_space, TViewEvent::Closed);
    m_space.Refresh();
}

void xSectionalViewPlaneWidget::SetPlacementMode(bool on) {
    m_mode = on ? Mode::Placement : Mode::Handles;
    m_handle = {};
    Draw();
}

void xSectionalViewPlaneWidget::SetRedrawMode(bool on) {
    m_mode = on ? Mode::Redraw : Mode::Handles;
    m_handle = {};
    // Dots of an unfinished stroke would otherwise stay in view.
    m_stroke->Initialize();
    Draw();
}

void xSectionalViewPlaneWidget::Draw() {
    if (!m_visible) return;
    vtkNew<vtkPoints> corners;
    vtkNew<vtkCellArray> face;
    face->InsertNextCell(4);
    std::vector<vec3f> outline;
    std::vector<vec3d> balls;
    // Corners, outline and balls are filled in the same order, so that the handle's number finds
    // its shape below.
    for (const auto& edge : Edges) {
        const vec3d corner = m_plane.At(edge[0] * Half, edge[1] * Half);
        face->InsertCellPoint(corners->InsertNextPoint(corner.data()));
        outline.emplace_back(corner);
        balls.push_back(m_plane.At(edge[0] * (Half - Inset), edge[1] * (Half - Inset)));
    }
    m_square->SetPoints(corners);
    m_square->SetPolys(face);
    m_square->Modified();
    constexpr double Thin = 0.08, Ball = 0.5;
    shapes::SetTube(m_outline, outline, true, Thin);
    shapes::SetBalls(m_corners, balls, Ball);
    const vec3d root = m_plane.At(Half, Half), tip = root + m_plane.GetNormal() * ArrowLength;
    shapes::SetTube(m_arrow, {vec3f(root), vec3f(tip)}, false, 0.25);
    // Emptied first, so that nothing stays highlighted without a handle. Edge 3 runs from corner 3
    // back to corner 0, hence the remainder.
    m_hovered->Initialize();
    const int i = m_handle.number;
    if (m_handle.kind == Held::Edge)
        shapes::SetTube(m_hovered, {outline[i], outline[(i + 1) % 4]}, false, 2.5 * Thin);
    else if (m_handle.kind == Held::Corner)
        shapes::SetBalls(m_hovered, {balls[i]}, 1.3 * Ball);
    else if (m_handle.kind == Held::Arrow)
        shapes::SetTube(m_hovered, {vec3f(root), vec3f(tip)}, false, 0.4);
    m_space.Refresh();
}

vec3d xSectionalViewPlaneWidget::Looking() const {
    return normalized(vec3d(m_space.GetCamera()->GetDirectionOfProjection()));
}

vec3d xSectionalViewPlaneWidget::AtOrigin(int x, int y) const {
    // The mouse has no depth of its own, so it gets that of the plane's origin. Differences
    // between two such places are the moves that Drag works with.
    const vec3d origin = m_plane.GetOrigin();
    return m_space.DisplayToWorld(x, y, &origin);
}

xSectionalViewPlaneWidget::Handle xSectionalViewPlaneWidget::Find(int x, int y) const {
    // The reach grows with the screen's pixel ratio: 9 pixels become 18 at a ratio of 2.
    const double reach = Near * m_space.devicePixelRatioF();
    const auto seen = [&](double right, double up) { return m_space.WorldToDisplay(m_plane.At(right, up)); };
    // Corners are asked first and edges last, because a ball lies close enough to two edges that
    // they would often win. The first corner within reach is taken, whereas among the edges the
    // nearest one is.
    for (int i = 0; i < 4; ++i) {
        const vec3d ball = seen(Edges[i][0] * (Half - Inset), Edges[i][1] * (Half - Inset));
        if (DisplayDistance(ball, ball, x, y) < reach) return {Held::Corner, i};
    }
    const vec3d root = m_plane.At(Half, Half);
    if (DisplayDistance(m_space.WorldToDisplay(root), m_space.WorldToDisplay(root + m_plane.GetNormal() * ArrowLength),
                        x, y) < reach)
        return {Held::Arrow, 0};
    Handle found;
    double nearest = reach;
    for (int i = 0; i < 4; ++i) {
        const auto& e = Edges[i];
        const double away = DisplayDistance(seen(e[0] * Half, e[1] * Half), seen(e[2] * Half, e[3] * Half), x, y);
        if (away < nearest) nearest = away, found = {Held::Edge, i};
    }
    return found;
}

/// The ball that the mouse turns stands around the plane's origin.
void xSectionalViewPlaneWidget::Turn(const vec3d& to, bool spin) {
    const vec3d looking = Looking(), origin = m_plane.GetOrigin(), normal = m_plane.GetNormal();
    // The ball passes through the corners of the square, and places are scaled so that its radius
    // is 1.
    const double radius = std::sqrt(2) * Half;
    const vec3d before = (m_anchor - origin) / radius, now = (to - origin) / radius;
    // Gives the signed angle between two places on the ball, positive when their axis agrees with
    // the wanted one. A zero up drops that direction, so just the movement along right counts.
    const auto turn = [&](const vec3d& right, const vec3d& up, const vec3d& about) {
        const vec3d a = ml::on_ball(dot(before, right), up == vec3d() ? 0 : dot(before, up)),
                    b = ml::on_ball(dot(now, right), up == vec3d() ? 0 : dot(now, up));
        const vec3d across = cross(a, b);
        const vec3d axis = right * across.x + cross(looking, right) * across.y + looking * across.z;
        return std::copysign(std::atan2(ml::length(across), dot(a, b)), dot(axis, about));
    };
    if (spin) {
        // Any right angle to the view will do here, as both places are measured in the same frame.
        // X replaces Z when looking nearly along Z, where the cross product would vanish.
        const vec3d right = normalized(cross(std::abs(looking.z) < 0.9 ? vec3d(0, 0, 1) : vec3d(1, 0, 0), looking));
        const double angle = turn(right, cross(looking, right), normal);
        return m_plane.Update(origin, normal, turned(m_plane.GetViewUp(), normal, angle));
    }
    const auto& e = Edges[m_handle.number];
    const vec3d edge = normalized(m_plane.At(e[2], e[3]) - m_plane.At(e[0], e[1]));
    const vec3d across = cross(edge, looking);
    // An edge seen end-on has no direction across it on the screen to measure by.
    if (ml::length(across) < 1e-6) return;
    const double angle = turn(normalized(across), {}, edge);
    // The origin stays, so the plane tilts about the line through its middle parallel to the edge
    // that was taken, not about that edge itself.
    m_plane.Update(origin, turned(normal, edge, angle), turned(m_plane.GetViewUp(), edge, angle));
}

void xSectionalViewPlaneWidget::Drag(const vec3d& to, TModifierKeys keys) {
    const vec3d normal = m_plane.GetNormal(), looking = Looking();
    if (m_handle.kind == Held::Corner) {
        m_plane.Update(m_plane.GetOrigin() + to - m_anchor, normal, m_plane.GetViewUp());
    } else if (m_handle.kind == Held::Arrow) {
        // As far along the normal as the mouse has gone along what is seen of it.
        const vec3d seen = normal - looking * dot(normal, looking);
        // With a visible part of length 0.5, a move of 1 mm along it gives 0.5 / 0.25 = 2 mm along
        // the normal, which again looks like 1 mm. A normal pointing almost straight at or away
        // from the viewer is left alone, as the division would blow up.
        if (ml::length2(seen) > 1e-4)
            m_plane.Update(m_plane.GetOrigin() + normal * (dot(to - m_anchor, seen) / ml::length2(seen)), normal,
                           m_plane.GetViewUp());
    } else if (keys == TModifierKeys::None || keys == TModifierKeys::ShiftControl) {
        Turn(to, keys == TModifierKeys::ShiftControl);
    }
    // Moves are applied bit by bit, so the anchor follows even when the keys allow no turn;
    // otherwise the plane would jump once they are released.
    m_anchor = to;
}

// Finds the place of the rows nearest to the mouse on the screen and sets the plane across its row
// there. Without any place it returns false, and Place goes on with picking.
bool xSectionalViewPlaneWidget::PlaceAcrossTeeth(int x, int y) {
    const vec3d looking = Looking();
    constexpr double SamePlace = 3;  // pixels: then the row in front counts
    double nearest = std::numeric_limits<double>::max(), depth = 0;
    const Row* row = nullptr;
    int at = 0;
    for (const Row& one : m_rows)
        for (std::size_t i = 0; i < one.places.size(); ++i) {
            const vec3d seen = m_space.WorldToDisplay(one.places[i]);
            const double away = std::hypot(seen.x - x, seen.y - y), deep = dot(one.places[i], looking);
            // Rows can cover each other on the screen. If the best place is 10 pixels away at
            // depth 50, one of another row at 12 pixels and depth 40 still wins, being in front.
            // Within one row the screen distance alone decides.
            const bool other = row && row != &one && std::abs(away - nearest) < SamePlace;
            if (other ? deep >= depth : away >= nearest) continue;
            nearest = away, depth = deep, row = &one, at = static_cast<int>(i);
        }
    if (!row) return false;
    const int last = static_cast<int>(row->places.size()) - 1;
    // The row becomes the plane's spline, so that pushing the plane continues along it from this
    // place.
    m_plane.SetSpline(row->places, at);
    // The normal follows the row from the neighbour before to the one after; at the ends the place
    // itself stands in for the one that is lacking.
    m_plane.Update(row->places[at], row->places[std::min(at + 1, last)] - row->places[std::max(at - 1, 0)], row->up);
    return true;
}

bool xSectionalViewPlaneWidget::Place(int x, int y, TModifierKeys keys) {
    if (keys == TModifierKeys::Control && PlaceAcrossTeeth(x, y)) return true;
    vec3d place, normal = m_plane.GetNormal(), up = m_plane.GetViewUp();
    vtkActor* const actor = m_space.Pick(x, y, {}, place);
    // A miss leaves the plane where it is but still counts as handled, so the drag goes on.
    if (!actor) return true;
    const auto& objects = xDocument::GetInstance()->GetVisualObjects();
    const auto picked = std::ranges::find_if(objects, [&](const auto& object) { return object->Picked(actor); });
    if (keys == TModifierKeys::Shift && picked != objects.end()) {
        // With Shift the object's own X axis becomes the normal and its Z axis the up, at its
        // centre; otherwise the plane keeps its directions and moves to the picked point.
        const vec3d across(1, 0, 0), upwards(0, 0, 1);
        (*picked)->GetTransform()->TransformVector(across.data(), normal.data());
        (*picked)->GetTransform()->TransformVector(upwards.data(), up.data());
        (*picked)->GetCenter(place.data(), true);
    }
    // A spline from an earlier placement would pull later pushes along a row that the plane has
    // left.
    m_plane.SetSpline();
    m_plane.Update(place, normal, up);
    return true;
}

bool xSectionalViewPlaneWidget::OnMouseMove(int x, int y, int, int, TModifierKeys keys, xViewWidget* view) {
    if (!m_visible || view != &m_space) return false;
    if (m_mode == Mode::Redraw) {
        if (m_dragging) DrawStroke(x, y);
        return true;
    }
    if (m_dragging) {
        // A drag without a handle can only have begun in placement mode, so the plane keeps
        // following the mouse.
        if (m_handle.kind == Held::None) return Place(x, y, keys);
        Drag(AtOrigin(x, y), keys);
        return true;
    }
    const Handle found = Find(x, y);
    // Redraws just when the handle under the mouse has changed, not at every move.
    if (!(std::exchange(m_handle, found) == found)) Draw();
    return found.kind != Held::None || m_mode == Mode::Placement;
}

bool xSectionalViewPlaneWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (!m_visible || view != &m_space) return false;
    if (m_mode == Mode::Redraw) {
        m_from = {static_cast<double>(x), static_cast<double>(y), 0};
        m_passed.clear();
        return m_dragging = true;
    }
    m_handle = Find(x, y);
    // Taken before any move, as Drag measures its first step from here.
    m_anchor = AtOrigin(x, y);
    Draw();
    if (m_handle.kind == Held::None) {
        if (m_mode != Mode::Placement) return false;
        // The rows are fetched once a drag, and the moves that follow search this copy.
        m_rows = GetRows ? GetRows() : std::vector<Row>();
        Place(x, y, keys);
    }
    return m_dragging = true;
}

bool xSectionalViewPlaneWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys, xViewWidget*) {
    // A drag that this widget did not begin is not its to end.
    if (!std::exchange(m_dragging, false)) return false;
    if (m_mode == Mode::Redraw) Redraw(x, y);
    m_handle = {};
    m_stroke->Initialize();
    Draw();
    return true;
}

void xSectionalViewPlaneWidget::OnLeave(xViewWidget* view) {
    // While dragging, the handle has to outlast the mouse leaving the view.
    if (m_dragging || view != &m_space) return;
    if (!(std::exchange(m_handle, {}) == Handle())) Draw();
}

void xSectionalViewPlaneWidget::DrawStroke(int x, int y) {
    vec3d place;
    // Collects what lies under the stroke; Redraw takes its depth from there.
    if (m_space.Pick(x, y, {}, place)) m_passed.push_back(place);
    // Millimetres per pixel: a parallel scale of 10 and a height of 800 give 0.025, so dots 8
    // pixels apart are 0.2 mm apart, and a stroke of 1 mm gets 5 besides the first.
    const double pixel = m_space.GetCamera()->GetParallelScale() * 2 / m_space.FrameSize().height();
    const vec3d from = AtOrigin(static_cast<int>(m_from.x), static_cast<int>(m_from.y)), way = AtOrigin(x, y) - from;
    constexpr double Spacing = 8;  // pixels
    const int dots = static_cast<int>(ml::length(way) / (Spacing * pixel));
    std::vector<vec3d> places{from};
    // Runs straight from the start to the mouse, whatever way it took. With a stroke too short for
    // a dot the loop is skipped, and with it the division by zero.
    for (int i = 1; i <= dots; ++i) places.push_back(from + way * (static_cast<double>(i) / dots));
    shapes::SetBalls(m_stroke, places, 2 * pixel);
    m_space.Refresh();
}

/// At the mean depth of what was under the stroke. World up stays up where it can, and the front side in front.
bool xSectionalViewPlaneWidget::Redraw(int x, int y) {
    constexpr double Least = 4;  // pixels
    // So short a stroke counts as a click and gives no reliable direction; the plane stays.
    if (std::hypot(x - m_from.x, y - m_from.y) < Least) return false;
    // Serves when nothing was hit under the stroke.
    vec3d depth = m_plane.GetOrigin();
    if (!m_passed.empty()) {
        depth = {};
        for (const vec3d& place : m_passed) depth += place / static_cast<double>(m_passed.size());
    }
    const vec3d start = m_space.DisplayToWorld(m_from.x, m_from.y, &depth), end = m_space.DisplayToWorld(x, y, &depth);
    // At right angles to both the stroke and the view, so the new plane is seen edge-on along the
    // stroke.
    vec3d normal = normalized(cross(end - start, Looking()));
    if (dot(normal, m_plane.GetNormal()) < 0) normal = -normal;
    m_plane.SetSpline();
    const vec3d world(0, 0, 1), camera(m_space.GetCamera()->GetViewUp());
    // World up has hardly any part in a plane whose normal is nearly vertical, so the camera's up
    // takes over there.
    m_plane.Update((start + end) * 0.5, normal, ml::length(cross(world, normal)) > 1e-3 ? world : camera);
    return true;
}
