/*
 * Turns mouse events into edits of a curve's points and keeps marks in the views that show the
 * curve. Hover finds what lies under the mouse, a left press lets Drag insert a point or take one
 * up, moves shift it, and the release may correct a nerve's depth. m_step spans all of this, from
 * press to release. After an edit UpdateWidgets rebuilds the spline first and then refreshes what
 * depends on it.
 */
#include "VexelView/panorama/xCurveTool.h"

#include <QCoreApplication>
#include <algorithm>
#include <cmath>
#include <utility>

#include "VexelView/core/TRawData.h"
#include "VexelView/panorama/CurveMarks.h"
#include "VexelView/panorama/FindCanal.h"
#include "VexelView/panorama/TCPRReslicer.h"
#include "VexelView/panorama/TCurve3D.h"
#include "VexelView/panorama/TCurveSource.h"
#include "VexelView/panorama/TDentalCoordinate.h"
#include "VexelView/panorama/xViewWidgetCPR.h"
#include "VexelView/scene/TControl3DCollection.h"
#include "VexelView/views/ViewHost.h"
#include "VexelView/views/xViewWidgetBase.h"

using namespace views;

// m_hover and m_insert are indices into the curve's points, so a change of the points makes them
// stale. The curve has one hook, which this tool takes over for its lifetime.
xCurveTool::xCurveTool(ViewHost& host, TCurve3D& curve) : m_host(host), m_curve(&curve) {
    m_host.Events.Cameras.Register(this);
    curve.PointsChangedHook = [this] {
        m_hover = m_insert = -1;
        UpdateMarks();
    };
}

// The hook captures this tool and must not outlive it. Marks go before their view renders, so that
// the new frame no longer has them, and a warning is withdrawn only if this tool still has one up.
xCurveTool::~xCurveTool() {
    if (m_asked) m_host.ShowWarning({});
    m_host.Events.Cameras.Unregister(this);
    if (m_curve) m_curve->PointsChangedHook = nullptr;
    for (auto& [view, marks] : m_marks) {
        marks.reset();
        view->Render(0);
    }
}

// Callers rely on this to rule out a missing curve and a null view before they use either.
bool xCurveTool::Shows(const xViewWidgetBase* view) const {
    if (!m_curve || !view || Is3DLike(view->GetImageType())) return false;
    if (m_curve->GetType() != _CPR_CURVE_OBJECT) return true;
    const bool airway = m_curve->GetSubType() == _CPR_AIRWAYS_OBJECT;
    return view->GetImageType() == (airway ? TImageType::Sagittal : TImageType::Axial);
}

// What lies under the mouse.

static double HitDistance() {
    return CurveMarks::PointSize / 2 * xViewWidgetParams::sPixelRatio;
}

// The nearest mark is chosen first and its distance tested afterwards, so where marks overlap the
// closer one wins. Without a visible point `best` stays infinite and the answer is -1.
int xCurveTool::MouseOnPoint(int x, int y, const xViewWidgetBase* view) const {
    int nearest = -1;
    double best = HUGE_VAL;
    for (int i = 0; m_curve && i < m_curve->GetPointCount(); ++i) {
        if (!CurveMarks::Shows(m_curve->GetPoint(i), *view)) continue;  // another slice's, which nobody sees here
        const DisplayPoint at = view->ProjectToPlane(m_curve->GetPoint(i));
        const double distance = std::hypot(at.v[0] - x, at.v[1] - y);
        if (distance < best) best = distance, nearest = i;
    }
    return best <= HitDistance() ? nearest : -1;
}

// The foot of the perpendicular is clamped to the segment: from (0,0) to (10,0), the point (13,4)
// gets t = 1 and distance 5. A segment without length counts as a point.
static double DistanceToSegment(const DisplayPoint& a, const DisplayPoint& b, double x, double y) {
    const double dx = b.v[0] - a.v[0], dy = b.v[1] - a.v[1], square = dx * dx + dy * dy;
    const double t = square > 0 ? std::clamp(((x - a.v[0]) * dx + (y - a.v[1]) * dy) / square, 0.0, 1.0) : 0;
    return std::hypot(a.v[0] + t * dx - x, a.v[1] + t * dy - y);
}

// The index a new point would get, or -1 when the mouse isn't on the line, when there are too few
// points to have a between, or when the curve is full.
int xCurveTool::InsertionPlace(int x, int y, const xViewWidgetBase* view) const {
    const TCurveSource* const spline = m_curve->GetSpline();
    const int count = m_curve->GetPointCount();
    if (!spline || spline->Count() < 3 || count < 3 || count >= TCurve3D::MaxInputPoints) return -1;
    const bool anyDepth = m_curve->GetType() == _CPR_CURVE_OBJECT;  // its line is drawn on every axial slice
    int hit = -1;
    double best = HitDistance();
    DisplayPoint before = view->ProjectToPlane(spline->Points()[0]);
    for (int s = 1; s < spline->Count(); ++s) {
        const DisplayPoint here = view->ProjectToPlane(spline->Points()[s]);
        const bool shown = anyDepth || CurveMarks::Shows(spline->Points()[s], *view);
        if (const double distance = DistanceToSegment(before, here, x, y); shown && distance <= best)
            best = distance, hit = s;
        // Moves on for hidden samples too, so that each segment joins neighbouring samples.
        before = here;
    }
    if (hit < 0) return -1;
    // It goes between the two input points that the curve passes before and after; either may come first.
    const bool backwards =
        spline->FindNearestPoint(m_curve->GetPoint(0)) > spline->FindNearestPoint(m_curve->GetPoint(count - 1));
    // With input points nearest to samples 0, 40 and 90, a hit at 55 gives place 2. If the same
    // points run backwards, 90, 40, 0, it gives place 1; both lie between 40 and 90.
    int place = 0;
    while (place < count && (spline->FindNearestPoint(m_curve->GetPoint(place)) < hit) != backwards) ++place;
    return place;
}

// A point takes precedence over the line beneath it, and the marks are redrawn only when the
// hovered point changes.
bool xCurveTool::Hover(int x, int y, xViewWidgetBase* view) {
    const int before = std::exchange(m_hover, MouseOnPoint(x, y, view));
    m_insert = m_hover < 0 ? InsertionPlace(x, y, view) : -1;
    if (m_hover != before) UpdateMarks();
    if (m_hover < 0 && m_insert < 0) return false;
    view->setCursor(Qt::PointingHandCursor);
    return true;
}

// Changes.

bool xCurveTool::OnMouseMove(int x, int y, int, int, TToolModifierKeys keys, xViewWidgetBase* view) {
    if (keys == 2 || !Shows(view)) return false;
    return m_leftDrag ? Drag(x, y, view) : Hover(x, y, view);
}

bool xCurveTool::OnMouseLeftBeginDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) {
    // While this is false, Drag just records m_last, so pressing on an existing point doesn't
    // shift it.
    m_moving = false;
    if (keys != 0 || !Shows(view)) return false;
    Hover(x, y, view);  // a press may come without a move before it
    m_leftDrag = true;
    if (std::exchange(m_asked, false)) m_host.ShowWarning({});
    m_before = m_hover < 0 ? std::nullopt : std::optional(m_curve->GetPoint(m_hover));
    // Opened before Drag, so that the insertion of a point falls within the step; it is dropped
    // again if Drag refuses.
    if (m_curve) m_step.emplace(*m_curve, QCoreApplication::translate("xCurveTool", "Edit Curve"));
    if (Drag(x, y, view)) return true;
    m_step.reset();
    return m_leftDrag = false;
}

// Serves the press and every move after it. With no point in the hand it inserts one and puts it
// there, so the following calls move that point.
bool xCurveTool::Drag(int x, int y, xViewWidgetBase* view) {
    if (!m_curve) return false;
    const VolumePoint point = view->DisplayToWorld(x, y);
    if (m_hover < 0) {
        const int place = m_insert >= 0 ? m_insert : m_curve->GetPointCount();
        if (m_curve->GetPointCount() >= TCurve3D::MaxInputPoints) return false;
        // The qualified call bypasses any override in a derived class.
        m_curve->TCurve3D::InsertPoint3D(point, place);
        // Set after the insertion, because the hook clears m_hover if it runs during it.
        m_hover = place;
        m_insert = -1;
        if (m_curve->GetType() == _NERVE_OBJECT && m_host.Controls()) {
            // The slices follow the canal from point to point.
            TCoordinateSystem* const cross = m_host.Controls()->GetActiveWheelControl(nullptr);
            if (cross) cross->SetCenter(point, view);
        }
        UpdateWidgets();
        m_host.UpdateToolbar();
    } else if (m_moving) {
        // The point keeps its distance from the pointer.
        m_curve->SetPoint(m_hover, m_curve->GetPoint(m_hover) + (point - m_last));
        UpdateWidgets();
    }
    // This is the pointer's place, not the point's: a point at 10 taken up at 12 goes to 13 when
    // the pointer reaches 15.
    m_last = point;
    m_moving = true;
    view->setCursor(Qt::PointingHandCursor);
    return true;
}

// The depth is corrected before the step closes, so that it belongs to the same edit as the drag.
bool xCurveTool::OnMouseLeftEndDrag(int, int, TToolModifierKeys, xViewWidgetBase* view) {
    if (!std::exchange(m_leftDrag, false)) return false;
    PutIntoCanal(view);
    m_step.reset();
    return false;
}

// Acts only on a release in the panorama. The nearest place on its surface gives the frame in
// which FindCanal searches; on success the point moves there, otherwise a moved point returns to
// m_before and a new one is deleted.
void xCurveTool::PutIntoCanal(const xViewWidgetBase* view) {
    const auto* const panorama = dynamic_cast<const xViewWidgetCPR*>(view);
    const bool canal = m_curve && m_curve->GetType() == _NERVE_OBJECT && m_curve->GetSubType() != _BASE_OBJECT;
    if (!panorama || !canal || m_hover < 0) return;
    const VolumePoint seen = m_curve->GetPoint(m_hover);
    if (m_before && Length(seen - *m_before) < 1e-6) return;  // it was only pressed
    const TCPRReslicer& surface = panorama->GetReslicer();
    const CurveFrame frame = surface.GetCrossImageVectors(surface.FindNearestPoint(seen));
    const auto found = FindCanal(*m_host.Volume(), seen, frame);
    if (found || m_before) {
        m_curve->SetPoint(m_hover, found ? *found : *m_before);
    } else {
        m_curve->DeletePoint(m_hover);
        m_hover = -1;
    }
    UpdateWidgets();
    TCoordinateSystem* const cross = m_host.Controls() ? m_host.Controls()->GetActiveWheelControl(nullptr) : nullptr;
    // Goes to the clicked place even if the point was put back or deleted, since that is where the
    // user is asked to look.
    if (cross) cross->SetCenter(found.value_or(seen), nullptr);
    const auto tr = [](const char* text) { return QCoreApplication::translate("xCurveTool", text); };
    m_asked = !found;
    if (m_asked)
        m_host.ShowWarning(
            tr("The panorama doesn't show how deep the canal lies, and it can't be told apart here. Click "
               "on it in the cross-section, which stands at this place now."));
}

bool xCurveTool::OnMouseRightBeginDrag(int x, int y, TToolModifierKeys, xViewWidgetBase*) {
    m_pressX = x, m_pressY = y;
    return false;
}

// More than one pixel of travel since the press makes it a drag, which opens no menu.
bool xCurveTool::OnMouseRightEndDrag(int x, int y, TToolModifierKeys, xViewWidgetBase* view) {
    if (!Shows(view) || std::abs(x - m_pressX) > 1 || std::abs(y - m_pressY) > 1) return false;
    const int hit = MouseOnPoint(x, y, view);
    if (hit < 0) return false;
    const double ratio = view->devicePixelRatioF();
    m_curve->SetCurrentPoint(hit);
    // Mouse positions are device pixels counted from the bottom, while Qt wants logical ones from
    // the top: at ratio 2 and height 300, y 100 becomes 250.
    m_host.ShowObjectPopup(m_curve, view->mapToGlobal(QPoint(int(x / ratio), int(view->height() - y / ratio))));
    // Tested again, since the curve may be gone when the popup returns.
    if (m_curve) m_curve->SetCurrentPoint(-1);
    return true;
}

void xCurveTool::UpdateWidgets() {
    m_curve->CreateSpline();
    UpdateMarks();
    if (m_curve->GetType() != _CPR_CURVE_OBJECT || !m_host.Controls()) return;
    if (auto* const cross = qobject_cast<TDentalCoordinate*>(m_host.Controls()->GetActiveWheelControl(nullptr))) {
        cross->FollowCurve();
    }
}

// Drawing.

void xCurveTool::UpdateMarks() {
    if (!m_curve) return;
    for (const auto& [view, marks] : m_marks) {
        marks->Update(*m_curve, m_hover);
        view->Render(0);
    }
}

void xCurveTool::OnViewWidgetEvent(xViewWidgetBase* view, TViewEvent event) {
    // Destroyed is tested first, so that a dying view isn't asked for its type. A hidden view
    // keeps its marks.
    if (event == TViewEvent::Destroyed || !Shows(view)) {
        m_marks.erase(view);
    } else if (event != TViewEvent::Hidden) {
        std::unique_ptr<CurveMarks>& marks = m_marks[view];
        if (!marks) marks = std::make_unique<CurveMarks>(*view);
        marks->Update(*m_curve, m_hover);
    }
}

void xCurveTool::OnCameraChanged(IxViewWidgetCameraEvent*, xViewWidgetBase* view) {
    const auto found = m_marks.find(view);
    if (found != m_marks.end() && m_curve) found->second->Update(*m_curve, m_hover);
}
