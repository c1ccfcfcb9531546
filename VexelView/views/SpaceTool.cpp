/*
 * Draws handles over the 2-D slices and lets the mouse drag them to steer one 3-D view. View
 * events create a drawing per slice, camera events rebuild it through Update, and the mouse
 * methods search the handles that the last Update stored. A derived tool supplies the handles
 * through Show and gets places in the volume back through Drag or Point. A drag runs from
 * OnMouseLeftBeginDrag over OnMouseMove to OnMouseLeftEndDrag, and m_leftDrag, m_kind and m_last
 * carry its state between the calls.
 */
#include "VexelView/views/SpaceTool.h"

#include "VexelView/views/ViewDrawing.h"
#include "VexelView/views/ViewHost.h"
#include "VexelView/views/ViewSprite.h"
#include "VexelView/views/cursors.h"
#include "VexelView/views/xViewWidget2D.h"
#include "VexelView/views/xViewWidget3D.h"

static constexpr int HandleSize = 20;  // pixels of the design

struct SpaceTool::Drawing {
    explicit Drawing(xViewWidgetBase& view) : Lines(view) {}
    ViewDrawing Lines;
    std::vector<Handle> Handles;
    std::vector<std::unique_ptr<ViewSprite>> Pictures;
};

SpaceTool::SpaceTool(xViewWidget3D& space) : m_space(space) {
    m_space.Host().Events.Cameras.Register(this);
}

SpaceTool::~SpaceTool() {
    m_space.Host().Events.Cameras.Unregister(this);
    for (const auto& [view, drawing] : m_drawings) view->Render(0);
}

void SpaceTool::OnViewWidgetEvent(xViewWidgetBase* view, TViewEvent event) {
    if (event == TViewEvent::Destroyed) {
        // The map is keyed by the view's address, so the entry has to go with the view, or later
        // loops would call a dead one.
        m_drawings.erase(view);
    } else if (event != TViewEvent::Hidden && dynamic_cast<xViewWidget2D*>(view) && !view->IsReportPage()) {
        std::unique_ptr<Drawing>& drawing = m_drawings[view];
        if (!drawing) drawing = std::make_unique<Drawing>(*view);
        Update(view);
    }
}

void SpaceTool::OnCameraChanged(IxViewWidgetCameraEvent*, xViewWidgetBase* view) {
    // A slice's own camera moves only its own handles. When the 3-D view turns, the handles of
    // every slice are out of date, so all are rebuilt and rendered.
    if (view != &m_space) return Update(view);
    for (const auto& [slice, drawing] : m_drawings) {
        Update(slice);
        slice->Render(0);
    }
}

void SpaceTool::Update(xViewWidgetBase* view) {
    const auto found = m_drawings.find(view);
    if (found == m_drawings.end()) return;
    Drawing& drawing = *found->second;
    drawing.Lines.Clear();
    drawing.Pictures.clear();
    drawing.Handles = Show(*view, drawing.Lines);
    const int pixels = int(HandleSize * xViewWidgetParams::sPixelRatio);
    for (const Handle& handle : drawing.Handles) {
        auto picture = std::make_unique<ViewSprite>(*view);
        picture->SetImage(handle.Turns ? RotationPicture(pixels, handle.Color) : HandlePicture(pixels, handle.Color));
        // Centres the picture on the handle: at a pixel ratio of 1.5 it is 30 pixels wide and
        // starts 15 before the handle's place.
        picture->SetPosition(handle.At.v[0] - pixels / 2., handle.At.v[1] - pixels / 2.);
        picture->SetVisible(true);
        drawing.Pictures.push_back(std::move(picture));
    }
}

// Mouse.

const SpaceTool::Handle* SpaceTool::Find(int x, int y, xViewWidgetBase* view) const {
    const auto found = m_drawings.find(view);
    if (found == m_drawings.end()) return nullptr;
    const Handle* best = nullptr;
    // Half a handle is the reach, 20 pixels at a ratio of 2. Where handles overlap the nearest
    // wins, and at equal distance the first.
    double nearest = HandleSize * xViewWidgetParams::sPixelRatio / 2;
    for (const Handle& handle : found->second->Handles) {
        const double distance = std::hypot(handle.At.v[0] - x, handle.At.v[1] - y);
        if (distance < nearest) nearest = distance, best = &handle;
    }
    return best;
}

bool SpaceTool::OnMouseMove(int x, int y, int, int, TToolModifierKeys, xViewWidgetBase* view) {
    if (!m_drawings.contains(view)) return false;
    if (!m_leftDrag) {
        const Handle* const handle = Find(x, y, view);
        if (!handle) return false;
        m_space.Host().ShowInfo(Hint(handle->Kind));
        view->setCursor(Qt::PointingHandCursor);
        return true;
    }
    const VolumePoint place = view->DisplayToWorld(x, y);
    // Each move hands Drag only the step since the previous one, and leaves m_last ready for the
    // next.
    const VolumePoint from = std::exchange(m_last, place);
    m_kind < 0 ? Point(place, *view) : Drag(m_kind, from, place, *view);
    m_space.Render3DLow();
    return m_kind >= 0;
}

bool SpaceTool::OnMouseLeftBeginDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) {
    if (keys != 0 || !m_drawings.contains(view)) return false;
    const Handle* const handle = Find(x, y, view);
    m_leftDrag = true;
    // The number is copied because an Update during the drag replaces the handles. As -1 stands
    // for a press beside them, a tool's own kinds must not be negative.
    m_kind = handle ? handle->Kind : -1;
    m_last = view->DisplayToWorld(x, y);
    m_space.SetRenderInteracive(true);
    if (!handle) Point(m_last, *view);
    return handle != nullptr;
}

bool SpaceTool::OnMouseLeftEndDrag(int, int, TToolModifierKeys, xViewWidgetBase*) {
    // A release without a drag begun here is left to others.
    if (!std::exchange(m_leftDrag, false)) return false;
    m_space.SetRenderInteracive(false);
    m_space.Render3DHigh();
    return m_kind >= 0;
}
