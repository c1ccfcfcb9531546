/*
 * Lets the mouse draw and edit an open or closed spline on a mesh. A left press looks for what is
 * under the mouse and chooses a kind of drag, moves act on the control points or gather a stroke,
 * and the release records one undo step by comparing with the state saved at the press. A right
 * press during the drag puts that saved state back. After an edit of the control points Changed
 * has to run, as it derives the path and the shapes from them; hit tests and redrawing rely on
 * that path. Control points and path are in world coordinates, while spline and projection work in
 * the mesh's own.
 */
#include "VexelCAD/tools/area/xCurveOnSurfaceWidget.h"

#include <vtkPoints.h>
#include <vtkProperty.h>

#include <algorithm>

#include "VexelCAD/document/drawing/xGlobalSettings.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/library/curves/points/ResamplePolyLine.h"
#include "VexelCAD/library/curves/splines/SampleSpline.h"
#include "VexelCAD/library/cut/xProjectCurveToMesh.h"
#include "VexelCAD/library/ml/graph.h"
#include "VexelCAD/views/DisplayDistance.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;
using ml::vec3f;

namespace {

constexpr double pointRadius = 0.5, curveRadius = 0.25;
/// How far from a point or the curve the mouse may be, in pixels before scaling.
constexpr double reach = 7;
constexpr int samplesPerPiece = 12;
/// How near to a closed curve a stroke has to begin, and the length from which on it is one, in mm.
constexpr double beside = 3, shortestStroke = 1;
const xColor curveColor(1, 0, 0), hoverColor = xGlobalSettings::CurveEditHoverColor;

double LengthOf(const std::vector<vec3d>& line) {
    double sum = 0;
    for (std::size_t i = 1; i < line.size(); ++i) sum += length(line[i] - line[i - 1]);
    return sum;
}

}  // namespace

// Exchanges the stored state with the curve's present one, so a further call goes the other way.
// The copy comes first because SetControlPoints overwrites the state.
void xCurveOnSurfaceUndo::OnUndo() {
    const xCurveOnSurfaceWidget::State now = m_curve->m_state;
    m_curve->SetControlPoints(std::move(m_state.points), m_state.closed);
    m_state = now;
}

xCurveOnSurfaceWidget::xCurveOnSurfaceWidget(xMeshLabel* surface, xUndo* owner)
    : xWidget(false), m_surface(surface), m_owner(owner) {
    // The order counts: Highlight fetches the tube by its index, 2, to recolour it.
    m_actors.Add(m_balls, curveColor);
    m_actors.Add(m_activeBall, hoverColor);
    m_actors.Add(m_tube, curveColor);
    m_actors.Add(m_strokeTube, hoverColor);
}

// Records nothing itself, which is why undo and the right button can use it; Edit is the way in
// that leaves an undo step.
void xCurveOnSurfaceWidget::SetControlPoints(std::vector<vec3d> points, bool closed) {
    m_state = {std::move(points), closed};
    m_active = -1;
    m_drag = Drag::None;  // the hand may hold a point that is gone
    m_strokeTube->Initialize();
    Changed();
}

void xCurveOnSurfaceWidget::Edit(std::vector<vec3d> points, bool closed) {
    m_before = m_state;
    SetControlPoints(std::move(points), closed);
    Record();
}

// The flag changes before Edit runs, so the path is already built by the new rule. Going back to
// the surface, the points are put down on it first.
void xCurveOnSurfaceWidget::SetFree(bool free) {
    if (std::exchange(m_free, free) == free) return;
    std::vector<vec3d> points = m_state.points;
    if (!free) std::ranges::transform(points, points.begin(), [this](const vec3d& p) { return PutDown(p); });
    Edit(std::move(points), m_state.closed);
}

// `closed` lets a caller see an open curve as if it were closed, without changing the state. It
// takes at least three points to close and two to give a path at all.
std::vector<vec3f> xCurveOnSurfaceWidget::GetPath(bool closed) const {
    const std::size_t count = m_state.points.size();
    if (count < 2) return {};
    closed = (closed || m_state.closed) && count > 2;
    vtkNew<vtkPoints> control, smooth, path;
    for (const vec3d& p : m_state.points) {
        vec3d own;
        m_surface->GetInverseTransform()->TransformPoint(p.data(), own.data());
        control->InsertNextPoint(own.data());
    }
    // An open curve has one piece less than it has points: four points ask for 3 * 12 = 36
    // samples, or 48 when closed.
    xMeshLibrary::SampleSpline(control, samplesPerPiece * static_cast<int>(count - !closed), smooth, closed,
                               SplineKochanek, false, false);
    // A closed line gets its first sample again at the end, so that the closing piece is projected
    // too. An open one ends exactly at its last control point.
    smooth->InsertNextPoint(closed ? smooth->GetPoint(0) : control->GetPoint(count - 1));
    // No line on the surface can join pieces of the mesh that aren't connected. With gaps allowed,
    // one point on another piece is enough to leave the whole spline unprojected.
    const auto isApart = [&](const vec3d& p) { return FindPiece(p) != FindPiece(m_state.points.front()); };
    if (m_free || (m_enableGaps && std::ranges::any_of(m_state.points, isApart)))
        path->DeepCopy(smooth);
    else
        xMeshLibrary::xProjectCurveToMesh().Project(m_surface->GetMesh(), smooth, path);
    std::vector<vec3f> world(path->GetNumberOfPoints());
    for (std::size_t i = 0; i < world.size(); ++i) {
        double p[3];
        m_surface->GetTransform()->TransformPoint(path->GetPoint(i), p);
        world[i] = vec3f(vec3d(p));
    }
    return world;
}

// Control points take precedence over the curve: pieces are tried only when no point is within
// reach. Unless the curve is free, a miss of the surface ends the search at once.
xCurveOnSurfaceWidget::Under xCurveOnSurfaceWidget::Find(int x, int y, xViewWidget* view) const {
    Under under;
    under.surface = view->Pick(x, y, {m_surface->GetActor()}, under.place) != nullptr;
    if (!under.surface && !m_free) return under;
    // What lies behind the surface can't be meant.
    const vec3d ahead(view->GetCamera()->GetDirectionOfProjection());
    // Nearness in pixels isn't enough. On the surface a candidate must be within 4 * 0.5 = 2 mm of
    // the picked place. A free curve may be anywhere in front of it, but less than 2 mm behind it
    // along the view; where no surface was hit, depth doesn't matter.
    const auto isNear = [&](const vec3d& p) {
        const vec3d way = p - under.place;
        return m_free ? !under.surface || dot(way, ahead) < 4 * pointRadius : length(way) < 4 * pointRadius;
    };
    double nearest = reach * view->GetPixelRatio();
    for (std::size_t i = 0; i < m_state.points.size(); ++i) {
        const vec3d at = view->WorldToDisplay(m_state.points[i]);
        const double distance = std::hypot(at.x - x, at.y - y);
        if (distance > nearest || !isNear(m_state.points[i])) continue;
        nearest = distance;
        under.point = static_cast<int>(i);
    }
    if (under.point >= 0 || m_path.size() < 2) return under;
    std::size_t place = m_path.size();
    // Open, n samples make n - 1 segments; closed, there is one more, from the last back to the
    // first.
    for (std::size_t i = 0; i + !m_state.closed < m_path.size(); ++i) {
        const vec3d a(m_path[i]), b(m_path[(i + 1) % m_path.size()]);
        if (!isNear(a)) continue;
        const double distance = DisplayDistance(view->WorldToDisplay(a), view->WorldToDisplay(b), x, y);
        if (distance > nearest) continue;
        nearest = distance;
        place = i;
    }
    if (place == m_path.size()) return under;
    // The picked place may lie far behind a free curve, or there may be none, so a drag starts
    // from the curve itself.
    if (m_free) under.place = vec3d(m_path[place]);
    // The last control point at or before the place begins the piece.
    const std::vector<std::size_t> places = PlacesOnPath();
    // With places 0, 12 and 24, a hit at sample 15 gives upper bound 2 and thus piece 1, between
    // points 1 and 2. As the first place is 0, the result can't be negative.
    under.piece = static_cast<int>(std::ranges::upper_bound(places, place) - places.begin()) - 1;
    return under;
}

bool xCurveOnSurfaceWidget::IsAt(int x, int y, xViewWidget* view) const {
    const Under under = Find(x, y, view);
    return under.point >= 0 || under.piece >= 0;
}

// Finds the nearest path sample for each control point, searching from the previous one's sample
// onwards. So the places never decrease, even where the curve comes near itself, and the binary
// searches over them work.
std::vector<std::size_t> xCurveOnSurfaceWidget::PlacesOnPath() const {
    std::vector<std::size_t> places{0};  // they come along the path in their order
    for (std::size_t i = 1; i < m_state.points.size(); ++i) {
        const auto closest = std::min_element(m_path.begin() + places.back(), m_path.end(), [&](vec3f a, vec3f b) {
            return length(vec3d(a) - m_state.points[i]) < length(vec3d(b) - m_state.points[i]);
        });
        places.push_back(closest - m_path.begin());
    }
    return places;
}

// An empty path gives 0, which is no valid index then, so IsBeside tests for that first.
std::size_t xCurveOnSurfaceWidget::NearestOnPath(const vec3d& place) const {
    return std::ranges::min_element(m_path, {}, [&](const vec3f& p) { return length(vec3d(p) - place); }) -
           m_path.begin();
}

bool xCurveOnSurfaceWidget::OnMouseMove(int x, int y, int, int, TModifierKeys, xViewWidget* view) {
    if (!view->IsViewMode3D()) return false;
    const Under under = Find(x, y, view);
    if (m_drag == Drag::None) {
        Highlight(under.point, under.piece >= 0);
        return under.surface || under.point >= 0 || under.piece >= 0;
    }
    if (m_free) {
        DragFreely(x, y, *view);
        return true;
    }
    if (m_drag == Drag::Redraws && under.surface && MayHold(under.place)) DrawOn(under.place);
    // The way is measured from the press, not from the last move, because MoveAll starts from the
    // saved points each time.
    if (m_drag == Drag::MovesAll && under.surface) MoveAll(under.place - m_from);
    // Off the surface or on a forbidden place the drag goes on, but the point waits where it last
    // was.
    if (m_drag != Drag::Moves || !under.surface || !MayHold(under.place)) return true;
    MoveTo(under.place);
    return true;
}

void xCurveOnSurfaceWidget::MoveTo(const vec3d& place) {
    std::vector<vec3d>& points = m_state.points;
    const int last = static_cast<int>(points.size()) - 1;
    // Dropping one end of an open curve on the other closes it. Since one of the two points goes,
    // there must be at least four, which leaves three for the closed curve.
    const bool atEnd = !m_state.closed && last >= 3 && (m_active == last || m_active == 0);
    if (atEnd && length(place - points[m_active == 0 ? last : 0]) <= pointRadius) {
        points.pop_back();
        m_state.closed = true;
        m_active = 0;
    } else if (m_state.closed && Pull) {
        // Pull gets the points as they were at the press, so that successive moves don't add up.
        // The held point is taken to be the first of its result: it stays as returned while the
        // others are put down on the surface.
        points = Pull(m_pulled, m_held, place);
        for (std::size_t i = 1; i < points.size(); ++i) points[i] = PutDown(points[i]);
        m_active = 0;
    } else {
        // Merging comes first, as it can remove points and change m_active; the place is then
        // written to the point that is active afterwards.
        if (m_enableMerge) Merge(place);
        points[m_active] = place;
    }
    Changed();
}

/// As far away from the viewer as the point or the curve was.
void xCurveOnSurfaceWidget::DragFreely(int x, int y, const xViewWidget& view) {
    const vec3d at = view.DisplayToWorld(x, y), ahead(view.GetCamera()->GetDirectionOfProjection());
    // Shifts the mouse's place along the view until it is as deep as `p`. If `p` lies 30 mm
    // farther along the view, the result is 30 mm ahead of the mouse's place.
    const auto besides = [&](const vec3d& p) { return at + ahead * dot(p - at, ahead); };
    if (m_drag == Drag::Moves) MoveTo(besides(m_state.points[m_active]));
    if (m_drag != Drag::MovesAll) return;
    const vec3d way = besides(m_from) - m_from;
    for (std::size_t i = 0; i < m_state.points.size(); ++i) m_state.points[i] = m_before.points[i] + way;
    Changed();
}

// The tests go from the most specific to the least: a control point, the curve with Control, a
// stroke beside a closed curve, and last a new point. False means that the press was not used
// here.
bool xCurveOnSurfaceWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (!view->IsViewMode3D()) return false;
    const Under under = Find(x, y, view);
    m_before = m_state;
    if (under.point >= 0) {
        m_active = under.point;
        // The point goes only at the release, so a right press can still call it off.
        m_drag = keys == TModifierKeys::Control ? Drag::Removes : Drag::Moves;
        m_pulled = m_state.points;
        m_held = m_active;
        return true;
    }
    if (under.piece >= 0 && keys == TModifierKeys::Control) {
        m_drag = Drag::MovesAll;
        m_from = under.place;
        return true;
    }
    // A closed curve isn't extended by a press away from it. Such a press can only begin a stroke,
    // for which it must be on the surface and within 3 mm of the curve.
    const bool redraws = under.piece < 0 && m_state.closed, holds = under.surface || under.piece >= 0;
    if (!holds || keys != TModifierKeys::None || (redraws && (m_free || !IsBeside(under.place)))) return false;
    if (!m_free && !MayHold(under.place)) return true;
    if (redraws) {
        m_drag = Drag::Redraws;
        m_stroke = {under.place};
        return true;
    }
    // A press on piece 1 inserts the new point at index 2, between its neighbours; elsewhere it is
    // appended to the open curve.
    m_active = under.piece >= 0 ? under.piece + 1 : static_cast<int>(m_state.points.size());
    m_state.points.insert(m_state.points.begin() + m_active, under.place);
    m_drag = Drag::Moves;
    // Taken after the insertion, so that Pull knows the new point as well.
    m_pulled = m_state.points;
    m_held = m_active;
    Changed();
    return true;
}

bool xCurveOnSurfaceWidget::OnMouseLeftEndDrag(int, int, TModifierKeys, xViewWidget*) {
    const Drag drag = std::exchange(m_drag, Drag::None);
    if (drag == Drag::None) return false;
    // m_active is still the point of the press, because neither moving nor leaving highlights
    // anything during a drag.
    if (drag == Drag::Removes) Remove(m_active);
    if (drag == Drag::Redraws) Redraw();
    Record();
    return true;
}

bool xCurveOnSurfaceWidget::OnMouseRightBeginDrag(int, int, TModifierKeys, xViewWidget*) {
    if (m_drag == Drag::None) return false;
    // This also ends the drag, so the left release that follows finds none and records nothing.
    SetControlPoints(std::move(m_before.points), m_before.closed);
    return true;
}

void xCurveOnSurfaceWidget::OnLeave(xViewWidget*) {
    if (m_drag == Drag::None) Highlight(-1, false);
}

bool xCurveOnSurfaceWidget::IsBeside(const vec3d& place) const {
    return !m_path.empty() && length(vec3d(m_path[NearestOnPath(place)]) - place) < beside;
}

void xCurveOnSurfaceWidget::DrawOn(const vec3d& place) {
    constexpr double Step = 0.2;
    // Moves of less than 0.2 mm are dropped. The stroke has its first point from the press, so
    // there is one to compare with.
    if (length(place - m_stroke.back()) < Step) return;
    m_stroke.push_back(place);
    shapes::SetTube(m_strokeTube, std::vector<vec3f>(m_stroke.begin(), m_stroke.end()), false, curveRadius);
    xDocument::GetDocumentState()->SceneRefresh();
}

void xCurveOnSurfaceWidget::Redraw() {
    std::vector<vec3d> stroke = std::exchange(m_stroke, {});
    m_strokeTube->Initialize();
    const double way = LengthOf(stroke);
    // Less than 1 mm counts as a click, which pulls the curve to the place instead of replacing a
    // part of it.
    if (way < shortestStroke) return PullTo(stroke.front());
    const std::size_t count = m_path.size();
    std::size_t from = NearestOnPath(stroke.front()), to = NearestOnPath(stroke.back());
    // Of the two ways between its ends the stroke replaces the one that is more like it.
    const auto difference = [&](std::size_t first, std::size_t steps) {
        // Scores a way by its sample farthest from the stroke plus a quarter of the difference in
        // length. For a stroke of 22 mm, a way of 20 mm at most 2 mm off scores 2.5, one of 80 mm
        // up to 25 mm off scores 39.5; the lower one is replaced.
        double farthest = 0, along = 0;
        for (std::size_t i = 0; i < steps; ++i) {
            const vec3d here(m_path[(first + i) % count]);
            double nearest = HUGE_VAL;
            for (const vec3d& p : stroke) nearest = std::min(nearest, length(p - here));
            farthest = std::max(farthest, nearest);
            along += length(vec3d(m_path[(first + i + 1) % count]) - here);
        }
        return farthest + std::abs(along - way) / 4;
    };
    // Counts steps forwards around the curve: with 100 samples, from 90 to 10 is 20 steps, and the
    // other way has 80. Adding `count` first keeps the unsigned difference from wrapping.
    std::size_t replaced = (to + count - from) % count;
    if (difference(to, count - replaced) < difference(from, replaced)) {
        // From here on the stroke runs in the path's direction, from `from` to `to`, so it has to
        // be turned around together with its ends.
        std::swap(from, to);
        replaced = count - replaced;
        std::ranges::reverse(stroke);
    }
    // It bends towards the curve at both ends, so that they meet without a corner.
    const vec3d first = vec3d(m_path[from]) - stroke.front(), last = vec3d(m_path[to]) - stroke.back();
    const auto share = [](double away, const vec3d& gap) {
        // The end itself is shifted by the whole gap, and the shift fades over a length equal to
        // the gap, but at least 2 mm. With a gap of 3 mm, a point 3 mm along still gets exp(-1),
        // about 37% of it.
        const double part = away / std::max(2., length(gap));
        return gap * std::exp(-part * part);
    };
    double along = 0;
    vec3d before = stroke.front();
    for (vec3d& p : stroke) {
        along += length(p - before);
        // The unshifted point is kept, so that distances along the stroke are those that were
        // drawn.
        before = p;
        p += share(along, first) + share(way - along, last);
    }
    // As close together as the others are, but not so far apart that the stroke's shape is lost.
    const double spacing = std::clamp(
        LengthOf({m_path.begin(), m_path.end()}) / static_cast<double>(m_state.points.size()), shortestStroke, 2.5);
    vtkNew<vtkPoints> drawn, even;
    for (const vec3d& p : stroke) drawn->InsertNextPoint(p.data());
    // A stroke of 10 mm at a spacing of 2.5 mm gives 10 / 2.5 + 1 = 5 points, both ends included.
    xMeshLibrary::SamplePolyLine(drawn, std::max(2, static_cast<int>(std::lround(way / spacing)) + 1), even, false);

    const std::vector<std::size_t> places = PlacesOnPath();
    std::vector<std::pair<std::size_t, vec3d>> kept;  // by how far behind the stroke's end
    for (std::size_t i = 0; i < places.size(); ++i) {
        // With 100 samples, `to` at 40 and 20 steps replaced, a point at 70 is 30 behind and
        // stays, while one at 30 is 90 behind, more than the 80 that remain, and goes.
        const std::size_t behind = (places[i] + count - to) % count;
        const vec3d& p = m_state.points[i];
        // Right beside the joints they would make corners.
        if (behind <= count - replaced && length(p - stroke.front()) > spacing && length(p - stroke.back()) > spacing)
            kept.emplace_back(behind, p);
    }
    std::ranges::sort(kept, {}, &std::pair<std::size_t, vec3d>::first);
    std::vector<vec3d> points;
    for (vtkIdType i = 0; i < even->GetNumberOfPoints(); ++i) points.push_back(PutDown(vec3d(even->GetPoint(i))));
    for (const auto& [behind, p] : kept) points.push_back(p);
    // Too few for a closed curve: the state is left as it was, so nothing gets recorded.
    if (points.size() < 3) return;
    m_state.points = std::move(points);
    m_active = -1;
    Changed();
}

/// Its neighbours come along, the less the farther away they are.
void xCurveOnSurfaceWidget::PullTo(const vec3d& place) {
    constexpr double Reach = 4;  // mm
    const std::size_t at = NearestOnPath(place), count = m_path.size();
    const vec3d way = place - vec3d(m_path[at]);
    std::vector<double> along{0};
    // Has one entry more than the path; the last is the length all the way round, which the loop
    // below needs.
    for (std::size_t i = 0; i < count; ++i) along.push_back(along.back() + length(m_path[(i + 1) % count] - m_path[i]));
    const std::vector<std::size_t> places = PlacesOnPath();
    std::vector<vec3d>& points = m_state.points;
    std::size_t nearest = 0;
    double least = HUGE_VAL;
    for (std::size_t i = 0; i < points.size(); ++i) {
        // Takes the shorter way round: on a curve of 100 mm, places at 5 and 95 are 10 mm apart,
        // not 90. At 4 mm a neighbour follows by about 61% of the way, at 10 mm by about 4%.
        const double ahead = std::abs(along[places[i]] - along[at]), far = std::min(ahead, along.back() - ahead);
        points[i] = PutDown(points[i] + way * std::exp(-far * far / (2 * Reach * Reach)));
        if (far >= least) continue;
        least = far;
        nearest = i;
    }
    // A control point less than 1 mm along the curve from there takes the place exactly; otherwise
    // a new one is inserted in order. The places found before the pull still fit, as no index has
    // changed yet.
    if (least < shortestStroke)
        points[nearest] = place;
    else
        points.insert(points.begin() + (std::ranges::upper_bound(places, at) - places.begin()), place);
    m_active = -1;
    Changed();
}

vec3d xCurveOnSurfaceWidget::PutDown(const vec3d& place) const {
    vec3d own, there;
    // Where no closest point is found, the place comes back unchanged.
    if (m_surface->FindClosestPointOnMesh(place.data(), own.data(), true) < 0) return place;
    m_surface->GetTransform()->TransformPoint(own.data(), there.data());
    return there;
}

void xCurveOnSurfaceWidget::Record() {
    // The sizes are compared first, since std::equal reads as many points from the second list as
    // the first one has. The saved state is moved away here, so each edit must save its own
    // beforehand.
    if (m_before.closed != m_state.closed || m_before.points.size() != m_state.points.size() ||
        !std::equal(m_before.points.begin(), m_before.points.end(), m_state.points.begin()))
        xDocument::GetUndoManager()->PushPop(m_owner, std::make_unique<xCurveOnSurfaceUndo>(this, std::move(m_before)),
                                             GetLabel(), TUndoEvent::Refresh);
}

void xCurveOnSurfaceWidget::Remove(int point) {
    // Removing the first point of a closed curve opens it there and keeps all points. With three
    // points, removing another one opens it too and leaves two.
    const bool opens = m_state.closed && (point == 0 || m_state.points.size() == 3);
    if (opens) m_state.closed = false;
    if (!opens || point != 0) m_state.points.erase(m_state.points.begin() + point);
    m_active = -1;
    Changed();
}

void xCurveOnSurfaceWidget::MoveAll(const vec3d& way) {
    for (std::size_t i = 0; i < m_state.points.size(); ++i) m_state.points[i] = PutDown(m_before.points[i] + way);
    Changed();
}

bool xCurveOnSurfaceWidget::MayHold(const vec3d& place) {
    const long long other = m_surface->FindClosestPoint(place.data(), true);
    const std::vector<unsigned char>& mask = m_surface->GetProtectionMask();
    // The mask may be shorter than the mesh; points beyond its end count as unprotected.
    if (other < 0 || (other < std::ssize(mask) && mask[other])) return false;
    // The first point may go on any piece, and a single one may be dragged to another, as there
    // are no others to stay with.
    if (m_state.points.empty() || (m_state.points.size() == 1 && m_drag == Drag::Moves)) return true;
    // The first point may be the one that is dragged; it stands on the same piece as the others.
    return m_enableGaps || FindPiece(m_state.points.front()) == FindPiece(place);
}

int xCurveOnSurfaceWidget::FindPiece(const vec3d& place) const {
    const std::size_t count = m_surface->GetMesh()->GetNumberOfPoints();
    // The pieces are numbered on first use and kept as long as the mesh has the same number of
    // points.
    if (m_pieces.size() != count) {
        const auto around = m_surface->GetMesh()->point_point_connectivity();
        m_pieces.resize(count);
        ml::graph::find_connected_components(m_pieces, [&](int i, auto&& push) {
            for (const int other : (*around)[i]) push(other);
        });
    }
    const long long point = m_surface->FindClosestPoint(place.data(), true);
    return point < 0 ? -1 : m_pieces[point];
}

// Dragging a point onto another within 0.5 mm cuts out the part between them. This happens during
// the drag, so moving on doesn't bring the lost points back; a right press does.
void xCurveOnSurfaceWidget::Merge(const vec3d& place) {
    std::vector<vec3d>& points = m_state.points;
    const int count = static_cast<int>(points.size());
    int other = -1;
    double nearest = pointRadius;
    for (int i = 0; i < count; ++i)
        if (const double away = length(points[i] - place); i != m_active && away <= nearest) {
            nearest = away;
            other = i;
        }
    // The ends of an open curve are left out, as they are meant to close it in MoveTo.
    if (other < 0 || (!m_state.closed && (m_active == 0 || m_active == count - 1))) return;
    const auto walk = [&](int from, int to) {
        double sum = 0;
        for (int i = from; i != to; i = (i + 1) % count) sum += length(points[(i + 1) % count] - points[i]);
        return sum;
    };
    // An open curve has only one way between them.
    int from = std::min(m_active, other), to = std::max(m_active, other);
    // Of a closed curve the shorter way is cut out.
    if (m_state.closed && walk(to, from) < walk(from, to)) std::swap(from, to);
    std::vector<vec3d> left;
    // Of 8 points with `from` 2 and `to` 5, `gone` is 3: points 2, 3 and 4 go, and 5, 6, 7, 0, 1
    // are left, beginning with the merged one.
    for (int i = to, k = 0, gone = (to - from + count) % count; k < count - gone; ++k, i = (i + 1) % count)
        left.push_back(points[i]);
    if (left.size() < 3) return;
    // They begin with the merged point; open curves keep their first one in front.
    const int before = m_state.closed ? 0 : from;
    // For an open curve the last two of 5, 6, 7, 0, 1 come to the front: 0, 1, 5, 6, 7, with the
    // merged point at index 2. A closed one isn't rotated.
    std::ranges::rotate(left, left.end() - before);
    points = std::move(left);
    m_active = before;
}

void xCurveOnSurfaceWidget::Highlight(int point, bool curve) {
    if (m_active == point && m_curveHovered == curve) return;
    m_active = point;
    m_curveHovered = curve;
    ShowPoints();
    const xColor& color = curve ? hoverColor : curveColor;
    m_actors.Get(2)->GetProperty()->SetColor(color.red, color.green, color.blue);
    xDocument::GetDocumentState()->SceneRefresh();
}

void xCurveOnSurfaceWidget::SetShowControlPointsWhenClosed(bool show) {
    m_showPoints = show;
    ShowPoints();
}

void xCurveOnSurfaceWidget::ShowPoints() {
    // A closed curve hides its points until the mouse is on it, unless they are to be shown
    // throughout.
    const bool shown = !m_state.closed || m_showPoints || m_active >= 0 || m_curveHovered;
    shapes::SetBalls(m_balls, shown ? m_state.points : std::vector<vec3d>(), pointRadius);
    // A little larger than the ordinary ball, so that it covers the one at the same place.
    // m_active must be a valid index or negative here, so edits set it before they call Changed.
    shapes::SetBalls(m_activeBall, m_active < 0 ? std::vector<vec3d>() : std::vector{m_state.points[m_active]},
                     pointRadius * 1.1);
}

// The path comes first, because the tube and whoever listens to CurveChanged need the new one.
// During drags this runs with the moves, not just at the release.
void xCurveOnSurfaceWidget::Changed() {
    m_path = GetPath(false);
    ShowPoints();
    shapes::SetTube(m_tube, m_path, m_state.closed, curveRadius);
    if (CurveChanged) CurveChanged();
    xDocument::GetDocumentState()->SceneRefresh();
}
