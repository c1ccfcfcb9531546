#include "VexelCAD/tools/models/xSupportPinsWidget.h"

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/views/DisplayDistance.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;
using ml::vec3f;

namespace {

constexpr double HalfHeight = 8;  ///< of what stands for a pin while it is dragged

// Runs along the world's z, 16 mm in all, whatever the pin's real height.
std::vector<vec3f> AxisOf(const SupportPin& pin) {
    const vec3f up(0, 0, HalfHeight);
    return {pin.middle - up, pin.middle + up};
}

}  // namespace

xSupportPinsWidget::xSupportPinsWidget(xMeshLabel*) : xWidget(false) {
    m_actors.Add(m_dragged, xColor(0.22f, 0.87f, 0.13f));
    m_parts.Add(m_actors);
    // Ties a number on the page to one member of all pins: a change sets it in each of them as one
    // step. Without pins no step is made, and the value waits in m_params until GetShape reads it
    // for the next pin.
    const auto bind = [this](auto& number, float SupportPin::*member) {
        number.ChangedCallback = [this, &number, member](float now, float) {
            std::vector<SupportPin> pins = m_pins;
            for (SupportPin& pin : pins) pin.*member = now;
            if (!pins.empty()) Change(std::move(pins), number.Label);
        };
    };
    bind(m_params.PinDiameter, &SupportPin::radius);
    bind(m_params.PinLedgeHeight, &SupportPin::ledgeHeight);
    bind(m_params.PinBulgeHeight, &SupportPin::bulgeHeight);
    bind(m_params.PinBulgeOffset, &SupportPin::bulgeOffset);
    bind(m_params.PinBulgeConeOffset, &SupportPin::coneOffset);
}

// The transformed meshes are fetched once here, so call this again after a model has moved.
// Neither model may be null.
void xSupportPinsWidget::SetModels(xMeshLabel* lower, xMeshLabel* upper) {
    m_models = {lower, upper};
    m_lower = MakePolyData();
    m_upper = MakePolyData();
    lower->GetTransformedMesh(m_lower.get());
    upper->GetTransformedMesh(m_upper.get());
}

void xSupportPinsWidget::SetPins(std::vector<SupportPin> pins) {
    m_pins = std::move(pins);
    m_held = -1;
    m_dragged->Initialize();
    xDocument::GetDocumentState()->SceneRefresh();
    if (m_pins.empty()) return;
    // The page shows the last pin's values. With radii 1 and 2 it shows 2, and an edit there then
    // levels both pins. The false goes with each value because the bound callbacks call Change,
    // which would lead back here.
    const SupportPin& last = m_pins.back();
    m_params.SetPinDiameterEmit(last.radius, false);
    m_params.SetPinLedgeHeightEmit(last.ledgeHeight, false);
    m_params.SetPinBulgeHeightEmit(last.bulgeHeight, false);
    m_params.SetPinBulgeOffsetEmit(last.bulgeOffset, false);
    m_params.SetPinBulgeConeOffsetEmit(last.coneOffset, false);
}

// Gives the shape only; the place is left at its defaults, for PlaceSupportPin to work out.
SupportPin xSupportPinsWidget::GetShape() const {
    return {.radius = m_params.PinDiameter.Value,
            .ledgeHeight = m_params.PinLedgeHeight.Value,
            .bulgeHeight = m_params.PinBulgeHeight.Value,
            .bulgeOffset = m_params.PinBulgeOffset.Value,
            .coneOffset = m_params.PinBulgeConeOffset.Value};
}

void xSupportPinsWidget::Change(std::vector<SupportPin> pins, const QString& step) {
    SetPins(std::move(pins));
    // Passes m_pins, as the parameter has been moved from.
    if (Keep) Keep(m_pins, step);
}

int xSupportPinsWidget::Find(int x, int y, const xViewWidget* view) const {
    for (std::size_t i = 0; i < m_pins.size(); ++i) {
        const auto axis = AxisOf(m_pins[i]);
        const vec3d middle(m_pins[i].middle), side(view->GetCamera()->GetViewUp());
        // The radius as seen on screen, measured along the camera's up direction, so that the area
        // to hit grows with the zoom. If 1 mm covers 20 pixels, a radius of 1.5 reaches 30 pixels
        // from the axis. The first pin hit wins.
        const double width =
            distance(view->WorldToDisplay(middle), view->WorldToDisplay(middle + side * m_pins[i].radius));
        if (DisplayDistance(view->WorldToDisplay(vec3d(axis[0])), view->WorldToDisplay(vec3d(axis[1])), x, y) < width)
            return static_cast<int>(i);
    }
    return -1;
}

bool xSupportPinsWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (!view->IsViewMode3D() || m_models.empty()) return false;
    m_held = Find(x, y, view);
    m_moved = false;
    std::vector<SupportPin> pins = m_pins;
    if (keys == TModifierKeys::Control) {
        // Nothing may stay held, as erasing shifts the indices behind the pin. With CTRL the press
        // is used up even beside all pins, so it never adds one.
        if (const int removed = std::exchange(m_held, -1); removed >= 0) {
            pins.erase(pins.begin() + removed);
            Change(std::move(pins), QObject::tr("Remove Support Pin"));
        }
        return true;
    }
    if (m_held >= 0) return true;
    vec3d place;
    if (!view->Pick(x, y, {m_models[0]->GetActor(), m_models[1]->GetActor()}, place)) return false;
    // Only the way from the models' middle to the picked place is handed on, not the place itself.
    // Change then leaves nothing held, so the same press doesn't drag the new pin.
    const vec3d way = place - MiddleOfModels(m_lower.get(), m_upper.get());
    pins.push_back(PlaceSupportPin(m_lower.get(), m_upper.get(), way, GetShape()));
    Change(std::move(pins), QObject::tr("Add Support Pin"));
    return true;
}

bool xSupportPinsWidget::OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) {
    if (m_held < 0) return xWidget::OnMouseMove(x, y, lastX, lastY, keys, view);
    SupportPin& pin = m_pins[m_held];
    // With SHIFT the pin is placed anew in the direction of the mouse, with itself as the shape.
    // Otherwise it slides along out only: for out = (1, 0, 0), a mouse way of (2, 3, 0) moves it
    // by 2.
    const vec3d middle(pin.middle), out(-pin.inward), to = view->DisplayToWorld(x, y, &middle);
    if (keys == TModifierKeys::Shift)
        pin = PlaceSupportPin(m_lower.get(), m_upper.get(), to - MiddleOfModels(m_lower.get(), m_upper.get()), pin);
    else
        pin.middle = vec3f(middle + out * dot(to - view->DisplayToWorld(lastX, lastY, &middle), out));
    m_moved = true;
    shapes::SetTube(m_dragged, AxisOf(pin), false, pin.radius);
    xDocument::GetDocumentState()->SceneRefresh();
    return true;
}

bool xSupportPinsWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (std::exchange(m_held, -1) < 0) return xWidget::OnMouseLeftEndDrag(x, y, keys, view);
    if (m_moved) Change(m_pins, QObject::tr("Move Support Pin"));
    return true;
}
