// What keys, and the buttons around its middle, do to the selected implant or pin.
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/items/xImplantPinSelectedTool.h"
#include "VexelView/items/xImplantPinTool.h"
#include "VexelView/views/ViewHost.h"
#include "VexelView/views/ViewPlane.h"
#include "VexelView/views/xViewWidgetBase.h"
#include "foundation/settings/xIni.h"

using namespace views;

/// To the right on the screen. The panorama is bent, so that it depends on the place.
static VolumeVector ToTheRight(const xViewWidgetBase& view, const VolumePoint& from) {
    // Outside the panorama the view's one tangent is the answer, and `from` plays no part.
    if (view.GetImageType() != TImageType::CPR) return view.GetWidgetTangent();
    const DisplayPoint at = view.WorldToDisplay(from);
    // Takes two points four pixels apart, two to either side of the place, and lets their
    // difference in the volume tell the local direction.
    const VolumeVector way = view.DisplayToWorld(at.v[0] + 2, at.v[1]) - view.DisplayToWorld(at.v[0] - 2, at.v[1]);
    // Where both points fall together there is no direction to normalise, and the view's tangent
    // stands in.
    return Length(way) > 1e-6 ? Unit(way) : view.GetWidgetTangent();
}

static double StepWidth() {
    return ReadFloatSetting("ImplantStepTool", "StepValue", 0.25);
}

// The step has to exist before `change` runs and lasts until it has returned, so callers hand the
// change over instead of making it first.
void xImplantPinSelectedTool::Finish(const char* undoName, const std::function<void()>& change) {
    const PlanStep step(m_item, Text(undoName));
    change();
}

bool xImplantPinSelectedTool::OnKeyPress(const QString& name, TToolModifierKeys keys, xViewWidgetBase* view) {
    if (!view || keys > 1 || !m_item.IsEnabled()) return false;
    const QString key = name.toLower();
    const double step = StepWidth();
    // The setting is in degrees, the turn in radians: the default 0.2 becomes about 0.0035.
    const double angle = ReadFloatSetting("ImplantStepTool", "StepRotationValue", 0.2) * M_PI / 180;
    // Up on the screen, along the item's axis.
    VolumeVector up = m_item.Pose().Axis;
    // An axis may point either way along z. It is turned so that z isn't positive, and the keys
    // act alike for both: (0, 0, 1) becomes (0, 0, -1).
    if (up.v[2] > 0) up = -up;
    const VolumeVector right = ToTheRight(*view, m_item.GetOrigin());
    const auto move = [&](const VolumeVector& direction, double mm) {
        // The buttons were placed for the item as it stood, so a step by key closes them before it
        // moves.
        CloseButtons();
        Finish("Move Object", [&] { m_item.MoveDelta(direction, mm); });
    };
    const auto turn = [&](double radians, TurnAbout end) {
        CloseButtons();
        Finish("Rotate Object", [&] { m_item.RotateImplantFi(radians, view->GetWidgetNormal(), end); });
    };
    if (key == "w" || key == "up") return move(up, step), true;
    if (key == "s" || key == "down") return move(up, -step), true;
    // Left is the positive and right the negative distance along `right`, with the same signs as
    // in ButtonPressed. Change both together.
    if (key == "a" || key == "left") return move(right, step), true;
    if (key == "d" || key == "right") return move(right, -step), true;
    if (key == "q" || key == "plus") return turn(-angle, TurnAbout::Top), true;
    if (key == "e" || key == "minus") return turn(angle, TurnAbout::Top), true;
    if (key == "c") return turn(-angle, TurnAbout::Bottom), true;
    if (key == "z") return turn(angle, TurnAbout::Bottom), true;
    return false;
}

// The buttons.

void xImplantPinSelectedTool::ConnectButtons() {
    const auto on = [this](auto signal, auto&& does) { QObject::connect(&m_buttons, signal, &m_buttons, does); };
    on(&TNaviButtons::naviButtonSignal, [this](int button) { ButtonPressed(button); });
    on(&TNaviButtons::naviRotationSignal, [this](int degrees) { TurnTo(degrees); });
    // One step stays open from press to release, so that the angles TurnTo sets in between are
    // undone together.
    on(&TNaviButtons::naviRotatePressed, [this] {
        m_turning = true;
        m_step.emplace(m_item, Text("Rotate Object"));
    });
    on(&TNaviButtons::naviRotateReleased, [this] {
        // A release without a press before it does nothing.
        if (!std::exchange(m_turning, false)) return;
        if (IxPresenterWindow* const space = m_host.FindPresenterWindow(TImageType::View3D, false)) {
            space->SetInteractive(false);
        }
        m_step.reset();
    });
}

QPointF xImplantPinSelectedTool::MiddleOn(const xViewWidgetBase& view) const {
    const DisplayPoint at = view.WorldToDisplay(m_item.GetOrigin());
    return InWidget(view, at.v[0], at.v[1]);
}

void xImplantPinSelectedTool::FollowButtons(int x, int y, xViewWidgetBase* view) {
    const bool wanted = m_item.IsEnabled() && m_item.IsVisible() && m_item.IsVisibleOnView(view) &&
                        !Is3DLike(view->GetImageType()) && ReadIntegerSetting("ImplantStepTool", "ShowSteps", 1) != 0;
    if (!wanted) return CloseButtons();
    const auto* const plan = dynamic_cast<const TItem3DCollection*>(m_host.Items3D());
    const bool implant = dynamic_cast<const TImplant*>(&m_item);
    // The second flag repeats the condition under which ButtonPressed can resize. The angle is
    // brought to between -180 and 180: 270 becomes -90.
    m_buttons.Follow(*view, InWidget(*view, x, y).toPoint(), MiddleOn(*view),
                     {implant, implant && plan && plan->ResizeImplant}, std::remainder(m_item.GetRotation(), 360));
    // Follow may leave them closed. The view is kept only while they are open, which ButtonPressed
    // and TurnTo rely on.
    m_buttonView = m_buttons.IsOpen() ? view : nullptr;
}

void xImplantPinSelectedTool::CloseButtons() {
    m_buttons.hideNaviButtons();
    m_buttonView = nullptr;
}

void xImplantPinSelectedTool::ButtonPressed(int button) {
    if (!m_buttonView) return;
    const xViewWidgetBase& view = *m_buttonView;
    const auto move = [&](const char* undoName, const VolumeVector& against, double mm) {
        // Unlike a key, this leaves the buttons open, so their icons are brought up to date after
        // the step.
        Finish(undoName, [&] { m_item.MoveDelta(against, mm); });
        UpdateIcons(m_buttonView);
    };
    switch (button) {
        case TNaviButtons::Up:
            return move("Move Object Up", view.GetWidgetViewUp(), StepWidth());
        case TNaviButtons::Down:
            return move("Move Object Down", view.GetWidgetViewUp(), -StepWidth());
        case TNaviButtons::Left:
            return move("Move Object Left", ToTheRight(view, m_item.GetOrigin()), StepWidth());
        case TNaviButtons::Right:
            return move("Move Object Right", ToTheRight(view, m_item.GetOrigin()), -StepWidth());
        default:
            break;
    }
    // What is left is about size: Enlarge passes true, another button false.
    CloseButtons();
    auto* const plan = dynamic_cast<TItem3DCollection*>(m_host.Items3D());
    auto* const implant = dynamic_cast<TImplant*>(&m_item);
    if (plan && implant && plan->ResizeImplant) plan->ResizeImplant(*implant, button == TNaviButtons::Enlarge);
}

void xImplantPinSelectedTool::TurnTo(int degrees) {
    // During a drag the step opened on the press is still running, so just a turn outside a drag
    // gets a step of its own.
    if (!m_turning) return Finish("Rotate Object", [&] { m_item.SetRotation(degrees); });
    m_item.SetRotation(degrees);
    if (m_buttonView) DrawMoving(m_host, *m_buttonView);
}
