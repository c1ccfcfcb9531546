/*
 * Draws the crosshair with its handles into the slice views and turns drags on them into rotation,
 * sliding, slab thickness or cross-section spacing. View events create one Drawing per view, and
 * Update lays it out again in display pixels after view and camera events. Find tests the mouse
 * against the handle positions that the last Update stored, so the two must stay in step. A press
 * fixes the spot and the view in m_spot and m_hotView; Drag applies each move to them until the
 * button is released. The coordinate system that is changed or drawn is looked up per view through
 * Steering and Cross.
 */
#include "VexelView/views/xCursorTool.h"

#include <QFont>
#include <cmath>

#include "VexelView/core/VectorMath.h"
#include "VexelView/scene/TControl3DCollection.h"
#include "VexelView/scene/TCoordinateSystem.h"
#include "VexelView/views/ViewDrawing.h"
#include "VexelView/views/ViewHost.h"
#include "VexelView/views/ViewSprite.h"
#include "VexelView/views/cursors.h"
#include "VexelView/views/xViewWidget2D.h"

using namespace views;

namespace {

// Sizes of the design, in pixels.
constexpr double EndLength = 80;  // of the pieces by which slabs and cross-sections are grabbed
// In the Small display mode each centre mark runs from half of this to one and a half times it, so
// from 20 to 60 pixels off the centre.
constexpr double CentreGap = 40;
constexpr double TurnInset = 45;  // of the arrows, from the edge of the view
constexpr int HandleSize = 20, IconSize = 26;

// The point at this distance from the first one, in the direction of the second: from (0, 0)
// towards (30, 40), a distance of 10 gives (6, 8). If the points coincide, the lower limit on the
// length avoids a division by zero and the first point comes back.
DisplayPoint Towards(const DisplayPoint& from, const DisplayPoint& to, double distance) {
    const double dx = to.v[0] - from.v[0], dy = to.v[1] - from.v[1], length = std::max(1e-9, std::hypot(dx, dy));
    return {{from.v[0] + dx / length * distance, from.v[1] + dy / length * distance, 0}};
}

/// The plane's colour, light enough for a thin line on grey.
QColor Readable(const QColor& color) {
    // Moves a channel two fifths of the way to 255: 0 becomes 102, 100 becomes 162, and 255 stays.
    const auto lift = [](int channel) { return channel + (255 - channel) * 2 / 5; };
    return QColor(lift(color.red()), lift(color.green()), lift(color.blue()), color.alpha());
}

}  // namespace

/// What the tool draws in one view. Two axes, each with a handle at either end.
struct xCursorTool::Drawing {
    // Handles are numbered (axis - 1) * 2 + side, so 0 and 1 belong to axis 1, and 2 and 3 to axis
    // 2. Index / 2 + 1 leads back to the axis.
    ViewDrawing Lines;
    ViewSprite Slide[4], Turn[4], Angle;
    // The colour each ball was last painted in, so that its picture is made again only when the
    // colour changes.
    QColor SlideColor[4];
    DisplayPoint SlideAt[4], TurnAt[4];
    // Find skips handles that aren't shown, so stale positions can't be grabbed.
    bool SlideShown[4] = {}, TurnShown[4] = {};

    explicit Drawing(xViewWidgetBase& view)
        : Lines(view),
          Slide{ViewSprite(view), ViewSprite(view), ViewSprite(view), ViewSprite(view)},
          Turn{ViewSprite(view), ViewSprite(view), ViewSprite(view), ViewSprite(view)},
          Angle(view) {}
    // Needs the picture or text to be set already, because half the sprite's size is subtracted to
    // centre it.
    static void Centre(ViewSprite& sprite, const DisplayPoint& at) {
        sprite.SetPosition(at.v[0] - sprite.Width() / 2.0, at.v[1] - sprite.Height() / 2.0);
        sprite.SetVisible(true);
    }
};

xCursorTool::xCursorTool(ViewHost& host, TCoordinateSystem& cross) : m_host(host), m_cross(cross) {
    m_host.Events.Cameras.Register(this);
}

xCursorTool::~xCursorTool() {
    // Ends the registration made in the constructor, so that no camera event reaches a destroyed
    // tool.
    m_host.Events.Cameras.Unregister(this);
    for (const auto& [view, drawing] : m_drawings) view->Render(0);
}

// Without a control collection this is the tool's own cross. With one it may be null, when no
// control is active for the view, so callers must check.
TCoordinateSystem* xCursorTool::Steering(xViewWidgetBase* view) const {
    TControl3DCollection* const controls = m_host.Controls();
    return controls ? controls->GetActiveWheelControl(view) : &m_cross;
}

// For callers that need a cross in any case: falls back on the tool's own one when nothing steers
// the view.
TCoordinateSystem& xCursorTool::Cross(xViewWidgetBase* view) const {
    TCoordinateSystem* const steering = Steering(view);
    return steering ? *steering : m_cross;
}

// Finding what lies under the mouse.

xCursorTool::Spot xCursorTool::Find(int x, int y, xViewWidgetBase* view) const {
    const auto found = m_drawings.find(view);
    if (found == m_drawings.end()) return {};
    const Drawing& drawing = *found->second;
    const double ratio = xViewWidgetParams::sPixelRatio;
    const DisplayPoint mouse{{double(x), double(y), 0}};
    Spot spot;
    // Only the two end pieces of a line can be grabbed, with the same length as they are drawn;
    // its middle part doesn't react.
    const auto onEnds = [&](const HotSpot& line) {
        const DisplayPoint first = Towards(line.First, line.Second, EndLength * ratio);
        const DisplayPoint second = Towards(line.Second, line.First, EndLength * ratio);
        return planner::PointOnLine2D(line.First, first, mouse) || planner::PointOnLine2D(line.Second, second, mouse);
    };
    // Runs through axis 1 with borders -1 and 1, then axis 2 likewise, and stops at the first hit.
    // Target is the view whose slab it is, or null if that isn't a view widget.
    for (int i = 0; i < 4 && spot.Index < 0; ++i) {
        const int axis = i / 2 + 1;
        const auto border = Cross(view).GetHotSpot(view, _THICKNESS_HOTSPOT, axis, i % 2 ? 1 : -1);
        if (!border || !onEnds(*border)) continue;
        spot = {_THICKNESS_HOTSPOT, 1,
                dynamic_cast<xViewWidgetBase*>(Cross(view).GetAxis(view, axis, _THICKNESS_HOTSPOT, -1))};
    }
    int axis = 1;
    const int count = Cross(view).GetCrossCount(view, axis);
    // Only the outermost sections can be dragged, as with 0 and 4 of five. A hit here replaces a
    // slab border found above.
    for (const int k : {0, count - 1}) {
        if (count < 2) break;
        const auto line = Cross(view).GetHotSpot(view, _CROSS_SECTION_HOTSPOT, axis, k);
        if (!line || !onEnds(*line)) continue;
        spot = {_CROSS_SECTION_HOTSPOT, 1,
                dynamic_cast<xViewWidgetBase*>(Cross(view).GetAxis(view, axis, _CROSS_SECTION_HOTSPOT, k))};
        break;
    }
    // Shared by both loops below, so the nearest of all the shown handles wins. A handle also
    // replaces any line end found above, since it sets the spot anew.
    double best = 1e99;
    const auto handle = [&](THotSpotType type, int index, const DisplayPoint& at, double radius) {
        const double distance = std::hypot(at.v[0] - x, at.v[1] - y);
        if (distance < best && distance < radius) best = distance, spot = {type, index, nullptr};
    };
    for (int i = 0; i < 4; ++i) {
        if (drawing.TurnShown[i]) handle(_ROTATE_HOTSPOT, i, drawing.TurnAt[i], IconSize * ratio / 2);
    }
    for (int i = 0; i < 4; ++i) {
        if (drawing.SlideShown[i]) handle(_SLICE_HOTSPOT, i, drawing.SlideAt[i], HandleSize * ratio / 2);
    }
    return spot;
}

bool xCursorTool::OnMouseMove(int x, int y, int, int, TToolModifierKeys keys, xViewWidgetBase* view) {
    if (!view || keys != 0 || Is3DLike(view->GetImageType())) return false;
    if (m_leftDrag) {
        // The press hit no handle. Returning false leaves the drag to others, and the hover search
        // below isn't run while the button is down.
        if (!m_dragging) return false;
        // The drag stays with the view in which it began, whatever view reports the move.
        Drag(x, y, m_hotView);
        return true;
    }
    m_spot = Find(x, y, view);
    m_hotView = view;
    // With nothing under the mouse, the centre type leads to the default case, so the move isn't
    // used and the cursor stays unchanged.
    switch (m_spot.Index < 0 ? _CENTER_HOTSPOT : m_spot.Type) {
        case _ROTATE_HOTSPOT:
            view->SetCursorPicture("ik_rotate");
            break;
        case _SLICE_HOTSPOT:
        case _CROSS_SECTION_HOTSPOT:
            view->setCursor(Qt::PointingHandCursor);
            break;
        case _THICKNESS_HOTSPOT:
            view->setCursor(Qt::SizeAllCursor);
            break;
        default:
            return false;
    }
    return true;
}

bool xCursorTool::OnMouseLeftBeginDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) {
    // Set even when the press is declined, so that OnMouseMove knows that the left button is down.
    m_leftDrag = true;
    m_dragging = m_moved = false;
    if (!view || keys != 0 || Is3DLike(view->GetImageType())) return false;
    m_spot = Find(x, y, view);  // a press may come without a move before it
    m_hotView = view;
    m_dragging = m_spot.Index >= 0;
    // All three start at the same point, so the turn is zero until the first move.
    if (m_dragging) m_last = m_turnStart = m_turnEnd = view->DisplayToWorld(x, y);
    return m_dragging;
}

void xCursorTool::Drag(int x, int y, xViewWidgetBase* view) {
    const VolumePoint p = view->DisplayToWorld(x, y);
    m_moved = true;
    switch (m_spot.Type) {
        case _ROTATE_HOTSPOT:
            // Turns step by step from the last point to this one. m_turnStart keeps the grab
            // point, from which the whole angle is measured.
            if (TCoordinateSystem* const cross = Steering(view)) cross->RotateCoord(m_last, p, view);
            m_turnEnd = p;
            break;
        case _SLICE_HOTSPOT:
            if (TCoordinateSystem* const cross = Steering(view)) {
                // Passes the mouse position itself, not a difference from the last move.
                cross->SlideCoord(DisplayPoint{{double(x), double(y), 0}}, view, m_spot.Index / 2 + 1);
            }
            break;
        case _CROSS_SECTION_HOTSPOT:
        case _THICKNESS_HOTSPOT: {
            if (!m_spot.Target) break;
            // How far the mouse is from the view's origin along the target's normal. The slab and
            // the row of sections are treated as centred there, hence the factor of 2 below: a
            // depth of 3 makes a slab of 6.
            const double depth = std::abs(Dot(p - view->GetWidgetOrigin(), m_spot.Target->GetWidgetNormal()));
            if (m_spot.Type == _THICKNESS_HOTSPOT) {
                m_spot.Target->SetThickness(2 * depth);
            } else {
                // The whole width is divided among the gaps: a depth of 6 with five sections gives
                // 12 / 4 = 3. The minimum of 1 prevents a division by zero with a single section.
                Cross(view).SetCrossSpacing(
                    m_spot.Target, 2 * depth / std::max(1, Cross(view).GetSenderCrossCount(m_spot.Target) - 1));
            }
            break;
        }
        default:
            break;
    }
    m_last = p;
    m_host.Draw();
}

bool xCursorTool::OnMouseLeftEndDrag(int, int, TToolModifierKeys, xViewWidgetBase*) {
    m_leftDrag = false;
    // Cleared before Update runs, because Update draws the fan of the turn only while dragging;
    // this is what removes it.
    if (!std::exchange(m_dragging, false)) return false;
    if (m_spot.Type == _ROTATE_HOTSPOT && m_moved) {
        // In mode 29 the whole turn, from grab to release, is passed on once at the end, in
        // addition to the steps made by Drag.
        if (Cross(m_hotView).GetMode() == 29) Cross(m_hotView).RotateData(m_turnStart, m_turnEnd, m_hotView);
        Update(m_hotView);
        m_hotView->Render(0);
    }
    return true;
}

// Drawing.

void xCursorTool::OnViewWidgetEvent(xViewWidgetBase* view, TViewEvent event) {
    if (event == TViewEvent::Destroyed) {
        const auto found = m_drawings.find(view);
        if (found == m_drawings.end()) return;
        // Goes while the view is being destroyed, as the sprites and lines were made for that
        // view.
        m_drawings.erase(found);
        if (m_hotView == view) m_hotView = nullptr, m_dragging = false;
        // Otherwise a drag in another view could still use the destroyed view as its target.
        if (m_spot.Target == view) m_spot = {};
    } else if (event != TViewEvent::Hidden && !Is3DLike(view->GetImageType()) && !view->IsReportPage()) {
        std::unique_ptr<Drawing>& drawing = m_drawings[view];
        // The subscript above adds an empty entry for a new view; it is filled here, and later
        // events reuse it.
        if (!drawing) drawing = std::make_unique<Drawing>(*view);
        Update(view);
    }
}

void xCursorTool::OnCameraChanged(IxViewWidgetCameraEvent*, xViewWidgetBase* view) {
    Update(view);
}

// Hides everything first and then shows what applies, so a view whose cross was switched off ends
// up empty. It doesn't render; that is left to the caller.
void xCursorTool::Update(xViewWidgetBase* view) {
    const auto found = m_drawings.find(view);
    if (found == m_drawings.end()) return;
    Drawing& drawing = *found->second;
    drawing.Lines.Clear();
    for (int i = 0; i < 4; ++i) {
        drawing.Slide[i].SetVisible(false), drawing.SlideShown[i] = false;
        drawing.Turn[i].SetVisible(false), drawing.TurnShown[i] = false;
    }
    drawing.Angle.SetVisible(false);
    const TCoordinateSystem* const cross = Steering(view);
    // The Draw methods called below rely on this check: DrawAxis uses the steering cross without
    // testing it for null.
    if (cross && cross->IsVisibleOnSender(view) && cross->IsVisible(view) && view->IsMainWidget()) {
        DrawCrossSections(drawing, view);
        for (const int axis : {1, 2}) {
            DrawSlab(drawing, view, axis);
            DrawAxis(drawing, view, axis);
        }
        if (m_dragging && m_spot.Type == _ROTATE_HOTSPOT && view == m_hotView && m_moved) DrawTurn(drawing, view);
    }
}

void xCursorTool::DrawAxis(Drawing& drawing, xViewWidgetBase* view, int axis) {
    const TCoordinateSystem* const cross = Steering(view);
    const auto line = cross->GetHotSpot(view, _AXIS_HOTSPOT, axis, -1);
    if (!line) return;
    const QColor color = Readable(cross->GetHotSpotColor(view, _AXIS_HOTSPOT, axis, -1));
    const double ratio = xViewWidgetParams::sPixelRatio, end = EndLength * ratio, gap = CentreGap * ratio;
    // Normal and Small draw just a piece at either end and leave the image between them free;
    // other modes draw the line right across.
    if (cross->DisplayMode == TCoordinateSystem::Display::Normal ||
        cross->DisplayMode == TCoordinateSystem::Display::Small) {
        drawing.Lines.Line(line->First, Towards(line->First, line->Second, end), color);
        drawing.Lines.Line(line->Second, Towards(line->Second, line->First, end), color);
    } else {
        drawing.Lines.Line(line->First, line->Second, color);
    }
    if (cross->DisplayMode == TCoordinateSystem::Display::Small) {
        const DisplayPoint centre = view->ProjectToPlane(view->GetWidgetOrigin());
        for (const DisplayPoint& side : {line->First, line->Second}) {
            drawing.Lines.Line(Towards(centre, side, gap / 2), Towards(centre, side, gap * 1.5), color);
        }
    }
    const auto turn = cross->GetHotSpot(view, _ROTATE_HOTSPOT, axis, -1);
    const double radius = (HandleSize / 2 + 2) * ratio;
    // Grown by the ball's radius on each side, so that testing the centre of the ball is enough to
    // find whether the ball would meet the toolbar.
    const QRectF toolbar = view->ToolbarArea().adjusted(-radius, -radius, radius, radius);
    for (int side = 0; side < 2; ++side) {
        const int i = (axis - 1) * 2 + side;
        const DisplayPoint &near = side ? line->Second : line->First, &far = side ? line->First : line->Second;
        // The whole ball stays in sight, and where the toolbar doesn't cover it.
        drawing.SlideAt[i] = Towards(near, far, radius);
        const bool covered = toolbar.contains(drawing.SlideAt[i].v[0], drawing.SlideAt[i].v[1]);
        // Taking the two radii off again leaves the toolbar's own height. With a toolbar 30 high
        // and a ratio of 1, the ball moves from 12 to 42 pixels from the end of the line.
        const double aside = covered ? toolbar.height() - 2 * radius : 0;
        if (covered) drawing.SlideAt[i] = Towards(near, far, radius + aside);
        drawing.SlideShown[i] = true;
        if (drawing.SlideColor[i] != color) {
            drawing.SlideColor[i] = color;
            drawing.Slide[i].SetImage(HandlePicture(int(HandleSize * ratio), color));
        }
        Drawing::Centre(drawing.Slide[i], drawing.SlideAt[i]);
        if (!turn) continue;
        // Behind the ball, however large the screen makes both.
        drawing.TurnAt[i] = Towards(near, far, TurnInset * ratio + aside);
        drawing.TurnShown[i] = true;
        // The arrows are white for every plane, so their picture is made once, when the sprite is
        // still empty.
        if (drawing.Turn[i].Width() == 0) drawing.Turn[i].SetImage(RotationPicture(int(IconSize * ratio), Qt::white));
        Drawing::Centre(drawing.Turn[i], drawing.TurnAt[i]);
    }
}

void xCursorTool::DrawSlab(Drawing& drawing, xViewWidgetBase* view, int axis) {
    const auto a = Cross(view).GetHotSpot(view, _THICKNESS_HOTSPOT, axis, 1),
               b = Cross(view).GetHotSpot(view, _THICKNESS_HOTSPOT, axis, -1);
    // Both borders are needed, as the shaded area lies between them.
    if (!a || !b) return;
    QColor color = Readable(Cross(view).GetHotSpotColor(view, _THICKNESS_HOTSPOT, axis, -1)), shade = color;
    shade.setAlphaF(0.3);
    const double end = EndLength * xViewWidgetParams::sPixelRatio;
    for (const bool second : {false, true}) {
        const DisplayPoint &p = second ? a->Second : a->First, &q = second ? b->Second : b->First;
        const DisplayPoint p2 = Towards(p, second ? a->First : a->Second, end),
                           q2 = Towards(q, second ? b->First : b->Second, end);
        // The corners go round the outline: along one border, across to the other and back.
        // Another order would make the area cross itself.
        drawing.Lines.Area({p, p2, q2, q}, shade);
        drawing.Lines.Line(p, p2, color);
        drawing.Lines.Line(q, q2, color);
    }
}

void xCursorTool::DrawCrossSections(Drawing& drawing, xViewWidgetBase* view) {
    if (view->GetImageType() == TImageType::CrossSection || view->GetImageType() == TImageType::Tangent) return;
    int axis = 1;
    const int count = Cross(view).GetCrossCount(view, axis);
    for (int k = 0; k < count && count > 1; ++k) {
        // Of five sections, number 2 is left out; 0 and 4 get pieces of 80 pixels, and 1 and 3 get
        // about 53. The longer ones are those that Find lets the user drag.
        if (k == count / 2) continue;  // the axis line marks the middle one
        const auto line = Cross(view).GetHotSpot(view, _CROSS_SECTION_HOTSPOT, axis, k);
        if (!line) continue;
        const QColor color = Readable(Cross(view).GetHotSpotColor(view, _CROSS_SECTION_HOTSPOT, axis, k));
        const double end = EndLength * xViewWidgetParams::sPixelRatio * (k == 0 || k == count - 1 ? 1 : 2.0 / 3);
        drawing.Lines.Line(line->First, Towards(line->First, line->Second, end), color);
        drawing.Lines.Line(line->Second, Towards(line->Second, line->First, end), color);
    }
}

void xCursorTool::DrawTurn(Drawing& drawing, xViewWidgetBase* view) {
    // A fan from where the handle was grabbed to where it is, with the angle beside it.
    const DisplayPoint centre = view->ProjectToPlane(view->GetWidgetOrigin());
    // The two points are kept in the volume and projected on each call, so the fan still fits
    // after the camera has changed.
    const DisplayPoint from = view->WorldToDisplay(m_turnStart), to = view->WorldToDisplay(m_turnEnd);
    const double start = std::atan2(from.v[1] - centre.v[1], from.v[0] - centre.v[0]);
    // Brings the difference into the range from -180 to 180 degrees: from 170 to -170 is a sweep
    // of 20, not -340. A turn of 200 degrees is therefore shown as 160 the other way.
    const double sweep = std::remainder(std::atan2(to.v[1] - centre.v[1], to.v[0] - centre.v[0]) - start, 2 * M_PI);
    const double radius = view->DisplaySize().height() / 3.0;
    QColor color = Readable(Cross(view).GetHotSpotColor(view, _ROTATE_HOTSPOT, m_spot.Index / 2 + 1, -1));
    color.setAlphaF(0.3);
    drawing.Lines.Fan(centre, radius, start, sweep, color);
    drawing.Angle.SetText(QStringLiteral("%1°").arg(std::abs(sweep) * 180 / M_PI, 0, 'f', 1), ViewFont(20, true),
                          Qt::white);
    // The label sits halfway out on the edge where the turn began, so it stays put while the other
    // edge moves. The text must be set before this, since centring uses its size.
    Drawing::Centre(drawing.Angle, Towards(centre, from, radius / 2));
}
