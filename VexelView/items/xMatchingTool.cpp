/*
 * Drags, turns and steps the objects that the plan holds together, and draws its handles in each
 * view that it has an entry for. View events make and drop those drawings, and Update lays them
 * out anew. Find tells which part lies under the mouse; a press fixes that part, each move then
 * applies the change since the last point, and the release closes the step. Keys and on-screen
 * buttons share one path, OnKeyPress. The centre of rotation is kept as an offset from the
 * objects' mean origin, so a turn that shifts the mean must set it again.
 */
#include "VexelView/items/xMatchingTool.h"

#include <QCoreApplication>
#include <QImage>

#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/items/xImplantPinTool.h"
#include "VexelView/views/ViewDrawing.h"
#include "VexelView/views/ViewHost.h"
#include "VexelView/views/ViewPlane.h"
#include "VexelView/views/ViewSprite.h"
#include "VexelView/views/cursors.h"
#include "VexelView/views/xViewWidgetBase.h"
#include "foundation/settings/xIni.h"

using namespace views;

static constexpr double Grip = 26;  // pixels of the design

/// Of the ring. Small views have a small one.
static double OuterRadius(const xViewWidgetBase& view) {
    const QSize size = view.DisplaySize();
    // A view of 200 by 400 pixels gets 0.3 * 200 = 60; at a ratio of 1 the cap of 95 takes over
    // once the shorter side passes about 317.
    return std::min(95 * xViewWidgetParams::sPixelRatio, 0.3 * std::min(size.width(), size.height()));
}

static double InnerRadius(const xViewWidgetBase& view) {
    return 0.8 * OuterRadius(view);
}

static QString Text(const char* text) {
    return QCoreApplication::translate("xMatchingTool", text);
}

struct xMatchingTool::Drawing {
    explicit Drawing(xViewWidgetBase& view) : Ring(view), Middle(view), Centre(view), Angle(view) {
        const double ratio = xViewWidgetParams::sPixelRatio;
        Middle.SetImage(GripPicture(int(Grip * ratio), Qt::white));
        Centre.SetImage(HandlePicture(int(14 * ratio), QColor(90, 150, 255)));
    }
    ViewDrawing Ring;
    ViewSprite Middle, Centre, Angle;
};

xMatchingTool::xMatchingTool(ViewHost& host, TItem3DCollection& plan) : m_host(host), m_plan(plan) {
    m_host.Events.Cameras.Register(this);
    QObject::connect(&m_buttons, &TNaviButtons::naviButtonSignal, &m_buttons,
                     [this](int button) { ButtonPressed(button); });
}

xMatchingTool::~xMatchingTool() {
    m_host.Events.Cameras.Unregister(this);
    m_plan.ClearFromSelection();
    m_host.SetIsSceneChanged();
    for (const auto& [view, drawing] : m_drawings) view->Render(0);
}

// Mean of the origins, reckoned anew at each call: origins at x = 10 and x = 30 give 20. Whatever
// GetTogether returns must be a TItem3D, since the cast is unchecked.
VolumePoint xMatchingTool::Middle() const {
    VolumeVector sum;
    const QList<TObject3D*> items = m_plan.GetTogether();
    for (const TObject3D* const item : items)
        sum = sum + (static_cast<const TItem3D*>(item)->GetOrigin() - VolumePoint{});
    // The divisor of at least 1 lets an empty list through without a division by zero.
    return VolumePoint{} + sum * (1. / std::max(1, int(items.size())));
}

// Drawing.

void xMatchingTool::OnViewWidgetEvent(xViewWidgetBase* view, TViewEvent event) {
    const TImageType type = view->GetImageType();
    // No entry is made for these views, and the mouse and key handlers turn away a view without
    // one.
    if (type == TImageType::CPR || type == TImageType::STLSurface || type == TImageType::Preview3D) return;
    if (event == TViewEvent::Destroyed) {
        m_drawings.erase(view);
        // ButtonPressed would otherwise hand on a pointer to a view that is gone.
        if (m_buttonView == view) m_buttonView = nullptr;
    } else if (event != TViewEvent::Hidden && !view->IsReportPage()) {
        std::unique_ptr<Drawing>& drawing = m_drawings[view];
        if (!drawing) drawing = std::make_unique<Drawing>(*view);
        Update(view);
    }
}

void xMatchingTool::Update(xViewWidgetBase* view) {
    const auto found = m_drawings.find(view);
    if (found == m_drawings.end()) return;
    Drawing& drawing = *found->second;
    drawing.Ring.Clear();
    const bool shown = !m_plan.GetTogether().isEmpty();
    const DisplayPoint middle = view->WorldToDisplay(Middle()), centre = view->WorldToDisplay(Centre());
    const auto put = [&](ViewSprite& sprite, const DisplayPoint& at, bool on) {
        // Sprites are placed by a corner: one 26 wide whose middle belongs at 100 goes to 87.
        sprite.SetPosition(at.v[0] - sprite.Width() / 2.0, at.v[1] - sprite.Height() / 2.0);
        sprite.SetVisible(on);
    };
    put(drawing.Middle, middle, shown);
    m_buttons.MoveTo(*view, InWidget(*view, middle.v[0], middle.v[1]));
    // Without an offset this handle would lie on the middle one, so it stays hidden; Find still
    // reports it there under Ctrl.
    put(drawing.Centre, centre, shown && Length(m_aside) > 0);
    const bool turning = m_leftDrag && m_part == Part::Ring;
    drawing.Angle.SetVisible(shown && turning);
    if (!shown) return;
    const double ratio = xViewWidgetParams::sPixelRatio;
    const double outer = OuterRadius(*view);
    drawing.Ring.Ring(centre, InnerRadius(*view), outer, QColor(90, 150, 255, m_part == Part::Ring ? 150 : 70));
    if (!turning) return;
    // m_turned is in radians: 0.5236 reads 30.0°. The text is set before put, which centres the
    // sprite by its new width and height.
    drawing.Angle.SetText(QStringLiteral("%1°").arg(m_turned * 180 / M_PI, 0, 'f', 1), ViewFont(20, true), Qt::white);
    put(drawing.Angle, {{centre.v[0], centre.v[1] + outer + 14 * ratio, 0}}, true);
}

// Mouse.

xMatchingTool::Part xMatchingTool::Find(int x, int y, TToolModifierKeys keys, const xViewWidgetBase* view) const {
    if (m_plan.GetTogether().isEmpty()) return Part::Nothing;
    const double grip = Grip / 2 * xViewWidgetParams::sPixelRatio;
    const auto distance = [&](const VolumePoint& place) {
        const DisplayPoint at = view->WorldToDisplay(place);
        return std::hypot(at.v[0] - x, at.v[1] - y);
    };
    const double away = distance(Centre());
    // Ctrl alone reaches the centre and nothing else. The compare is exact, so Ctrl with another
    // modifier finds no part.
    if (keys == 2) return away < grip ? Part::Centre : Part::Nothing;
    if (keys != 0) return Part::Nothing;
    // Asked before the ring, because a centre moved aside can bring the ring's band over the
    // middle handle.
    if (distance(Middle()) < grip) return Part::Middle;
    return away > InnerRadius(*view) && away < OuterRadius(*view) ? Part::Ring : Part::Nothing;
}

void xMatchingTool::Move(const VolumeVector& by) {
    // m_aside stays as it is, so the centre of rotation travels with the objects.
    for (TObject3D* const item : m_plan.GetTogether()) item->Move(by);
}

void xMatchingTool::Turn(double radians, const VolumeVector& axis) {
    // Taken once before the loop: Centre() follows the mean origin, which can shift with each
    // object that is turned.
    const VolumePoint centre = Centre();
    for (TObject3D* const item : m_plan.GetTogether()) {
        ItemPose pose = static_cast<TItem3D*>(item)->Pose();
        pose.Turn(radians, axis, centre);
        static_cast<TItem3D*>(item)->SetPose(pose);
    }
    // Keeps the centre in place. With the centre at (0, 0) and the middle at (10, 0), a quarter
    // turn may bring the middle to (0, 10); the offset then goes from (-10, 0) to (0, -10).
    m_aside = centre - Middle();  // their middle went round it too
}

bool xMatchingTool::OnMouseMove(int x, int y, int, int, TToolModifierKeys keys, xViewWidgetBase* view) {
    if (!m_drawings.contains(view)) return false;
    if (!m_leftDrag) {
        FollowButtons(x, y, view);
        const Part before = std::exchange(m_part, Find(x, y, keys, view));
        if (before != m_part) {
            Update(view);
            m_host.SetIsSceneChanged();
            view->Render(0);
        }
        if (m_part == Part::Nothing) return false;
        m_host.ShowInfo(m_part == Part::Middle
                            ? Text("Translate object") + ". " + Text("Hold CTRL to move center of rotation")
                        : m_part == Part::Ring ? Text("Rotate object")
                                               : Text("Move Rotation Center"));
        view->setCursor(m_part == Part::Middle ? Qt::PointingHandCursor : Qt::SizeAllCursor);
        return true;
    }
    // The new point replaces m_last and the old one becomes from, so each move applies only what
    // came since the one before.
    const VolumePoint place = PointUnder(x, y, *view, Centre()), from = std::exchange(m_last, place);
    if (m_part == Part::Centre) {
        m_aside = m_aside + (place - from);
        m_host.Draw();
        return true;
    }
    // Opened by the first move that changes objects and kept until the release, so a whole drag is
    // one step and a mere click makes none.
    if (!m_step)
        m_step.emplace(m_host, m_plan.GetTogether(),
                       m_part == Part::Middle ? Text("Move Object") : Text("Rotate Object"));
    if (m_part == Part::Middle) {
        Move(place - from);
    } else {
        const VolumeVector a = from - Centre(), b = place - Centre(), axis = view->GetWidgetNormal();
        // Signed angle from a to b about the view's normal: a = (1, 0, 0), b = (0, 1, 0) and axis
        // = (0, 0, 1) give atan2(1, 0), a quarter turn. With a normal of length 1 the lengths of a
        // and b cancel.
        const double angle = std::atan2(Dot(Cross(a, b), axis), Dot(a, b));
        // A sum of small angles, so the reading runs on past 180° instead of jumping to the
        // negative side.
        m_turned += angle;
        Turn(angle, axis);
    }
    DrawMoving(m_host, *view);
    return true;
}

bool xMatchingTool::OnMouseLeftBeginDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) {
    if (!m_drawings.contains(view)) return false;
    m_part = Find(x, y, keys, view);
    m_leftDrag = m_part != Part::Nothing;
    m_turned = 0;
    if (m_leftDrag) m_last = PointUnder(x, y, *view, Centre()), m_buttons.hideNaviButtons();
    return m_leftDrag;
}

bool xMatchingTool::OnMouseLeftEndDrag(int, int, TToolModifierKeys, xViewWidgetBase*) {
    // A release without a drag of this tool's own is left to others.
    if (!std::exchange(m_leftDrag, false)) return false;
    if (IxPresenterWindow* const space = m_host.FindPresenterWindow(TImageType::View3D, false))
        space->SetInteractive(false);
    m_step.reset();
    m_host.Draw();
    return true;
}

// Steps.

void xMatchingTool::FollowButtons(int x, int y, xViewWidgetBase* view) {
    const bool wanted = !m_plan.GetTogether().isEmpty() && !Is3DLike(view->GetImageType()) &&
                        ReadIntegerSetting("ImplantStepTool", "ShowSteps", 1) != 0;
    const DisplayPoint middle = view->WorldToDisplay(Middle());
    if (wanted)
        m_buttons.Follow(*view, InWidget(*view, x, y).toPoint(), InWidget(*view, middle.v[0], middle.v[1]), {}, 0);
    else
        m_buttons.hideNaviButtons();
    // Remembers whose directions a button press is to use; null while the buttons are closed.
    m_buttonView = m_buttons.IsOpen() ? view : nullptr;
}

void xMatchingTool::ButtonPressed(int button) {
    const std::map<int, QString> keys{{TNaviButtons::Up, "up"},
                                      {TNaviButtons::Down, "down"},
                                      {TNaviButtons::Left, "left"},
                                      {TNaviButtons::Right, "right"}};
    // Acts as the key of that name without modifiers; ids outside the map are ignored.
    if (m_buttonView && keys.contains(button)) OnKeyPress(keys.at(button), 0, m_buttonView);
}

bool xMatchingTool::OnKeyPress(const QString& name, TToolModifierKeys keys, xViewWidgetBase* view) {
    if (keys > 1 || !m_drawings.contains(view)) return false;
    const QString key = name.toLower();
    const double angle = ReadFloatSetting("ImplantStepTool", "StepRotationValue", 0.2) * M_PI / 180;
    const double step = ReadFloatSetting("ImplantStepTool", "StepValue", 0.25);
    const VolumeVector right = view->GetWidgetTangent(), down = view->GetWidgetViewUp();
    // Takes the direction opposite to the wanted one, hence the name: the left key passes right.
    const auto move = [&](const VolumeVector& against) {
        const PlanStep whole(m_host, m_plan.GetTogether(), Text("Move Object"));
        for (TObject3D* const item : m_plan.GetTogether()) static_cast<TItem3D*>(item)->MoveDelta(against, step);
        return true;
    };
    const auto turn = [&](double radians) {
        const PlanStep whole(m_host, m_plan.GetTogether(), Text("Rotate Object"));
        Turn(radians, view->GetWidgetNormal());
        return true;
    };
    const VolumeVector up = Is3DLike(view->GetImageType()) ? -down : down;  // a camera's points up
    if (key == "w" || key == "up") return move(up);
    if (key == "s" || key == "down") return move(-up);
    if (key == "a" || key == "left") return move(right);
    if (key == "d" || key == "right") return move(-right);
    if (key == "q" || key == "plus" || key == "c") return turn(-angle);
    if (key == "e" || key == "minus" || key == "z") return turn(angle);
    return false;
}
