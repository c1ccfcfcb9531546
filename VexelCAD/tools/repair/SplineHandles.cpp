/*
 * Lets the user edit a curve through ball handles in a view: either a spline through control
 * points, or a dense line that a few handles bend. Mouse moves look up what lies below the cursor
 * with Find; a press keeps the curve in m_before and starts a drag, an insertion, a deletion or a
 * choice. Further moves turn the cursor into a place through Place or Follow and shift the points,
 * until EndEdit closes the edit with one undo entry. Update resamples m_line and redraws; Find
 * searches that same m_line, so it has to run after the points change.
 */
#include "VexelCAD/tools/repair/SplineHandles.h"

#include <vtkPoints.h>

#include <algorithm>
#include <cmath>

#include "VexelCAD/document/drawing/xGlobalSettings.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/curves/points/ResamplePolyLine.h"
#include "VexelCAD/library/curves/splines/SampleSpline.h"
#include "VexelCAD/tools/base/MoveSign.h"
#include "VexelCAD/views/ModifierKeys.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;
using ml::vec3f;

namespace {

constexpr double pointRadius = 0.4, curveRadius = 0.15;
/// How far from the mouse a handle may be, in pixels before scaling.
constexpr double reach = 8;
constexpr int samplesPerPiece = 20;
const xColor hoverColor = xGlobalSettings::CurveEditHoverColor, selectedColor(1, 1, 0);

/// Evenly spaced. A closed line doesn't repeat its first point.
std::vector<vec3f> Resample(const std::vector<vec3d>& line, int count, bool closed) {
    vtkNew<vtkPoints> points, even;
    for (const vec3d& p : line) points->InsertNextPoint(p.data());
    // Repeating the first point makes the closing piece part of the line. For a count of 4, 5
    // samples are asked for and the first 4 kept, as the fifth lies on the start again. A closed
    // line must not be empty here.
    if (closed) points->InsertNextPoint(line.front().data());
    xMeshLibrary::SamplePolyLine(points, count + closed, even, false);
    std::vector<vec3f> result;
    for (int i = 0; i < count; ++i) result.emplace_back(vec3d(even->GetPoint(i)));
    return result;
}

// On a tie the first index wins. An empty line gives 0, which is no valid index, so callers need a
// line with points.
std::size_t Nearest(const std::vector<vec3d>& line, const vec3d& place) {
    return std::ranges::min_element(line, {}, [&](const vec3d& p) { return length(p - place); }) - line.begin();
}

/// How far each point of a closed line goes along with one of the places that bend it: less and less towards the places
/// beside it, from which on the line stays.
std::vector<double> ShareWay(const std::vector<vec3d>& line, const std::vector<vec3d>& places, std::size_t moved) {
    const std::size_t count = places.size();
    // A single place has no neighbours to fade towards, so the whole line moves with it.
    if (count < 2) return std::vector<double>(line.size(), 1);
    std::vector<double> shares(line.size());
    const std::size_t middle = Nearest(line, places[moved]);
    // Adds up the length walked, so the fade follows distance along the line and not the number of
    // points. A step of size - 1 goes backwards: on 10 points, 3 leads to (3 + 9) % 10 = 2.
    const auto fade = [&](std::size_t end, std::size_t step) {
        std::vector<std::size_t> part{middle};
        std::vector<double> way{0};
        while (part.back() != end) {
            part.push_back((part.back() + step) % line.size());
            way.push_back(way.back() + length(line[part.back()] - line[part.end()[-2]]));
        }
        // The cubic is flat at both ends, so the bend sets in without a kink. A quarter of the way
        // along, left is 0.75 and the share 0.5625 * 1.5 = 0.84; halfway it is 0.5, at the
        // neighbour 0. A way of no length skips the loop, which would divide by it.
        for (std::size_t i = 1; way.back() > 0 && i < part.size(); ++i) {
            const double left = 1 - way[i] / way.back();
            shares[part[i]] = left * left * (3 - 2 * left);
        }
    };
    fade(Nearest(line, places[(moved + 1) % count]), 1);
    fade(Nearest(line, places[(moved + count - 1) % count]), line.size() - 1);
    shares[middle] = 1;
    return shares;
}

}  // namespace

// Holds the curve that is not shown at present. Undo swaps it with the shown one, so redo is the
// same swap. The handles are kept as a plain pointer and must still exist when either runs.
class SplineHandles::Undo : public xWidgetUndo {
public:
    Undo(SplineHandles* handles, Curve curve) : m_handles(handles), m_curve(std::move(curve)) {}
    void OnUndo() override {
        Curve now = m_handles->m_curve;
        m_handles->SetCurve(std::move(m_curve));
        m_curve = std::move(now);
        if (m_handles->Released) m_handles->Released();
    }
    void OnRedo() override { OnUndo(); }

private:
    SplineHandles* m_handles;
    Curve m_curve;
};

SplineHandles::SplineHandles(xUndo* owner, bool closed, const xColor& color) : m_owner(owner), m_closed(closed) {
    m_actors.Add(m_balls, color);
    m_actors.Add(m_activeBall, hoverColor);
    m_actors.Add(m_tube, color);
    m_actors.Add(m_sign, hoverColor);
    m_actors.Add(m_chosen, selectedColor);
}

void SplineHandles::SetPoints(std::vector<vec3d> points) {
    SetCurve({std::move(points), {}});
}

// Starts with four handles spread evenly over the closed line. The line itself is kept beside
// them, as bending moves its own points and no spline is laid through the handles.
void SplineHandles::SetLine(std::vector<vec3d> line) {
    constexpr int First = 4;
    std::vector<vec3d> points;
    for (const vec3f& p : Resample(line, First, true)) points.emplace_back(p);
    SetCurve({std::move(points), std::move(line)});
}

void SplineHandles::SetCurve(Curve curve) {
    // The chosen points are indices that Update reads without a check, so they can stay only while
    // the number of points does.
    if (curve.points.size() != m_curve.points.size()) m_selected.clear();
    m_curve = std::move(curve);
    m_active = -1;
    m_dragging = false;  // the hand may hold a point that is gone
    Update();
}

void SplineHandles::Deselect() {
    m_selected.clear();
    Update();
}

void SplineHandles::Restart(std::vector<vec3d> points) {
    xDocument::GetUndoManager()->Remove<Undo>(false, true);
    SetPoints(std::move(points));
}

void SplineHandles::SetSpline(TSplineInterpolation kind) {
    m_kind = kind;
    Update();
}

void SplineHandles::SetClosed(bool closed) {
    m_closed = closed;
    Update();
}

void SplineHandles::SetViewMode(TViewMode mode) {
    m_mode = mode;
    m_actors.SetViewMode(mode);
}

// Gives an empty result for fewer than two control points or samples, unless a line is being bent.
std::vector<vec3f> SplineHandles::Sample(int count) const {
    if (BendsLine()) return Resample(m_curve.line, count, m_closed);
    if (m_curve.points.size() < 2 || count < 2) return {};
    vtkNew<vtkPoints> control, fine;
    for (const vec3d& p : m_curve.points) control->InsertNextPoint(p.data());
    // Five points make 4 pieces when open and 5 when closed. For 100 samples of the open curve,
    // max(20 * 4, 2 * 100) = 200 fine ones are taken first, and Resample then spaces them evenly.
    const int pieces = static_cast<int>(m_curve.points.size()) - !m_closed;
    xMeshLibrary::SampleSpline(control, std::max(samplesPerPiece * pieces, 2 * count), fine, m_closed, m_kind, true,
                               false);
    std::vector<vec3d> line;
    for (vtkIdType i = 0; i < fine->GetNumberOfPoints(); ++i) line.emplace_back(fine->GetPoint(i));
    if (!m_closed) line.push_back(m_curve.points.back());
    return Resample(line, count, m_closed);
}

SplineHandles::Under SplineHandles::Find(int x, int y, xViewWidget* view) const {
    Under under;
    double nearest = reach * view->GetPixelRatio();
    const auto distance = [&](const vec3d& p) {
        const vec3d at = view->WorldToDisplay(p);
        return std::hypot(at.x - x, at.y - y);
    };
    // Distances are measured on the screen, so depth plays no part. Handles are tried before the
    // line and win even if the line is closer to the mouse.
    for (std::size_t i = 0; i < m_curve.points.size(); ++i)
        if (const double d = distance(m_curve.points[i]); d <= nearest) {
            nearest = d;
            under.point = static_cast<int>(i);
        }
    if (under.point >= 0) return under;
    std::size_t place = m_line.size();
    for (std::size_t i = 0; i < m_line.size(); ++i)
        if (const double d = distance(vec3d(m_line[i])); d <= nearest) {
            nearest = d;
            place = i;
        }
    if (place == m_line.size()) return under;
    under.place = vec3d(m_line[place]);
    // The control points come along the line in their order; the last one at or before the place begins the piece.
    std::size_t from = 0;
    under.piece = 0;
    for (std::size_t i = 1; i < m_curve.points.size(); ++i) {
        const auto closest = std::min_element(
            m_line.begin() + static_cast<std::ptrdiff_t>(from), m_line.end(), [&](const vec3f& a, const vec3f& b) {
                return length(vec3d(a) - m_curve.points[i]) < length(vec3d(b) - m_curve.points[i]);
            });
        // The next search begins here, so that a curve passing close to itself doesn't send a
        // later control point back to an earlier stretch.
        from = closest - m_line.begin();
        if (from <= place) under.piece = static_cast<int>(i);
    }
    // An open curve has no piece after its last point: with 5 points the last piece is 3. A closed
    // one also has piece 4, back to the start.
    if (!m_closed) under.piece = std::min(under.piece, static_cast<int>(m_curve.points.size()) - 2);
    return under;
}

// Without a normal, or when free, the point goes where the mouse is. Otherwise it keeps to the
// plane through `from` if the view is within 45 degrees of the normal, and to the normal's line if
// not.
vec3d SplineHandles::Follow(const vec3d& from, int x, int y, bool free, xViewWidget* view) const {
    const vec3d under = view->DisplayToWorld(x, y, &from);
    if (free || !m_normal) return under;
    const vec3d look = normalized(vec3d(view->GetCamera()->GetDirectionOfProjection())), n = *m_normal;
    const double across = dot(look, n);
    // Slides along the line of sight until the offset from the plane is gone. The limit keeps
    // `across` well away from zero.
    if (std::abs(across) > std::sqrt(0.5)) return under + look * (dot(from - under, n) / across);
    // The place on the normal's line that the line of sight passes most closely.
    const vec3d way = under - from;
    // Here across * across is at most 0.5, so the divisor is at least 0.5.
    return from + n * ((dot(way, n) - across * dot(way, look)) / (1 - across * across));
}

// Directions for the arrows at the active handle, split at the same angle as in Follow so that
// they show where a drag can lead.
std::vector<vec3d> SplineHandles::Ways(xViewWidget* view) const {
    const vec3d look = normalized(vec3d(view->GetCamera()->GetDirectionOfProjection()));
    const vec3d up = normalized(vec3d(view->GetCamera()->GetViewUp()));
    if (!m_normal || Place) return {up, -up, cross(look, up), cross(up, look)};
    const vec3d& n = *m_normal;
    if (std::abs(dot(look, n)) <= std::sqrt(0.5)) return {n, -n};
    const vec3d across = normalized(cross(n, up)), along = cross(n, across);
    return {across, -across, along, -along};
}

void SplineHandles::Highlight(int point, xViewWidget* view) {
    if (m_active == point) return;
    m_active = point;
    m_ways = point < 0 ? std::vector<vec3d>() : Ways(view);
    Update();
}

void SplineHandles::OnLeave(xViewWidget* view) {
    if (!m_dragging) Highlight(-1, view);
}

bool SplineHandles::OnMouseMove(int x, int y, int, int, TModifierKeys keys, xViewWidget* view) {
    if (view->GetViewMode() != m_mode || m_curve.points.empty()) return false;
    if (!m_dragging) {
        const Under under = Find(x, y, view);
        Highlight(under.point, view);
        return under.point >= 0 || under.piece >= 0;
    }
    if (m_grabbed) {
        const vec3d to = Follow(*m_grabbed, x, y, keys == TModifierKeys::Shift, view);
        for (auto* const all : {&m_curve.points, &m_curve.line})
            for (vec3d& p : *all) p += to - *m_grabbed;
        // The next move is measured from here; otherwise the way already gone would be added
        // again.
        m_grabbed = to;
        Update();
        if (Changed) Changed();
        return true;
    }
    // Place may give nothing, and then the point stays where it is.
    const auto place = Place ? Place(m_active, x, y, view)
                             : Follow(m_curve.points[m_active], x, y, keys == TModifierKeys::Shift, view);
    if (place) Drag(*place - m_curve.points[m_active]);
    Update();
    if (Changed) Changed();
    return true;
}

// Chosen points go along even if the dragged one is not among them. The shares stay fixed during a
// drag, so many small steps bend the line just as one long step would.
void SplineHandles::Drag(const vec3d& way) {
    m_curve.points[m_active] += way;
    for (std::size_t i = 0; i < m_curve.line.size(); ++i) m_curve.line[i] += way * m_shares[i];
    if (!Place)
        for (const int other : m_selected)
            if (other != m_active) m_curve.points[other] += way;
}

bool SplineHandles::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (view->GetViewMode() != m_mode || m_curve.points.empty()) return false;
    const Under under = Find(x, y, view);
    if (under.point < 0 && under.piece < 0) return false;
    // Only toggles the choice: insert fails for a point already chosen, which is then taken out.
    // No drag begins.
    if (keys == ShiftAlt) {
        if (BendsLine()) return false;
        if (under.point >= 0 && !m_selected.insert(under.point).second) m_selected.erase(under.point);
        Update();
        return true;
    }
    m_before = m_curve;
    m_active = under.point;
    m_dragging = true;
    // A place left from an earlier drag would make the next move shift the whole curve.
    m_grabbed.reset();
    if (keys == TModifierKeys::Control && under.point < 0 && !Place) {
        m_grabbed = under.place;
    } else if (keys == TModifierKeys::Control) {
        // Keeps at least 3 points on a closed spline, 2 on an open one and 1 on a bent line.
        if (under.point >= 0 && std::ssize(m_curve.points) > (BendsLine() ? 1 : m_closed ? 3 : 2)) {
            m_curve.points.erase(m_curve.points.begin() + under.point);
            m_selected.clear();
        }
        m_active = -1;
        EndEdit();
    } else if (under.point < 0) {
        // A click on piece 1 puts the new point at index 2, between the old points 1 and 2. Later
        // indices shift, so the choice is dropped.
        m_active = under.piece + 1;
        m_curve.points.insert(m_curve.points.begin() + m_active, under.place);
        m_selected.clear();
        Update();
    }
    if (BendsLine() && m_active >= 0) m_shares = ShareWay(m_curve.line, m_curve.points, m_active);
    return true;
}

// Adds the place at whichever end is nearer, by the straight distance. Setting m_dragging lets
// EndEdit treat this as a finished drag and record it.
void SplineHandles::Extend(const vec3d& place) {
    m_before = m_curve;
    m_dragging = true;
    const bool before =
        m_curve.points.size() > 1 && length(place - m_curve.points.front()) < length(place - m_curve.points.back());
    m_curve.points.insert(before ? m_curve.points.begin() : m_curve.points.end(), place);
    m_selected.clear();
    EndEdit();
}

void SplineHandles::Clear() {
    m_before = std::exchange(m_curve, {});
    m_selected.clear();
    m_active = -1;
    m_dragging = true;
    EndEdit();
}

bool SplineHandles::EndEdit() {
    if (!std::exchange(m_dragging, false)) return false;
    Update();
    // Comparing the points is enough, as the line is not moved without them. A mere click leaves
    // no undo entry and calls nobody.
    if (m_before.points == m_curve.points) return true;
    if (m_owner)
        xDocument::GetUndoManager()->PushPop(m_owner, std::make_unique<Undo>(this, std::move(m_before)),
                                             QObject::tr("Points Modified"), TUndoEvent::Refresh);
    if (Changed) Changed();
    if (Released) Released();
    return true;
}

void SplineHandles::Update() {
    // A bent line of 500 points with 4 handles gets max(80, 500) = 500 samples, so it is not drawn
    // coarser than it is.
    m_line = Sample(
        std::max(samplesPerPiece * static_cast<int>(m_curve.points.size()), static_cast<int>(m_curve.line.size())));
    shapes::SetBalls(m_balls, m_curve.points, pointRadius);
    // Slightly larger than the plain and the chosen balls at the same place, so the hover color
    // covers both.
    shapes::SetBalls(m_activeBall, m_active < 0 ? std::vector<vec3d>() : std::vector{m_curve.points[m_active]},
                     1.15 * pointRadius);
    std::vector<vec3d> chosen;
    for (const int point : m_selected) chosen.push_back(m_curve.points[point]);
    shapes::SetBalls(m_chosen, chosen, 1.1 * pointRadius);
    shapes::SetTube(m_tube, m_line, m_closed, curveRadius);
    if (m_active < 0) m_ways.clear();
    shapes::SetMoveSign(m_sign, m_active < 0 ? vec3d() : m_curve.points[m_active], m_ways, pointRadius);
    // Slices don't wait for the view in space.
    xDocument::GetDocumentState()->SceneRefresh(m_mode == TViewMode::View3D ? TViewTarget() : TViewTarget(m_mode));
}
