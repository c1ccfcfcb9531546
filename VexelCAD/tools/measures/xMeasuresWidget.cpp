/*
 * Lets the user place measurements by clicks, drag them, and see them painted over the document's
 * views. A new one lives here, as `m_new` with its clicks and the place under the mouse, until
 * Finish hands it to the document or Cancel drops it. Finished ones are read from the document
 * each time, so hits and pictures hold no copies of their own. Bodies are the exception: their
 * actors are cached by id and compared with the document on each change. A drag writes straight
 * into the document and becomes one undo step on release.
 */
#include "VexelCAD/tools/measures/xMeasuresWidget.h"

#include <vtkPlane.h>

#include <QApplication>
#include <QPainter>

#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/tools/measures/MeasurePicture.h"
#include "VexelCAD/views/DisplayDistance.h"
#include "VexelCAD/views/ViewInput.h"
#include "VexelCAD/views/menu/MeasureBody.h"
#include "VexelCAD/views/menu/MeasureMenu.h"
#include "VexelCAD/views/menu/ObjectMenu.h"
#include "VexelCAD/views/xViewWidget.h"
#include "foundation/widgets/InfoLabelSize.h"
#include "foundation/widgets/xError.h"

using ml::vec3d;
using ml::vec3f;

namespace {

// Without a layout the list is empty, so IsOfDocument refuses every view and nothing is hit or
// painted.
std::vector<xView*> GetViews() {
    const auto& views = xDocument::GetViewLayout();
    return views ? views->GetViews() : std::vector<xView*>();
}

/// Previews in dialogs have nothing to do with the document.
bool IsOfDocument(const xViewWidget& view) {
    return std::ranges::count(GetViews(), static_cast<const xView*>(&view)) > 0;
}

/// On the slice, or in space on whatever lies under the mouse.
std::optional<vec3d> PlaceAt(int x, int y, const xViewWidget& view) {
    if (view.IsViewMode3D()) return ViewInput::PlaceAt({x, y}, view);
    vtkPlane* const slice = view.GetPlane();
    if (!slice) return {};
    // The projection onto the plane happens in the coordinates that the view shows. ToWorld comes
    // last, because a panorama shows the arch unrolled and its places must be bent back into the
    // world.
    vec3d at = view.DisplayToWorld(x, y);
    slice->ProjectPoint(at.data(), at.data());
    return view.ToWorld(at);
}

}  // namespace

// The paint hook and the menu hook are single static slots that a second instance would take over,
// so one instance lives at a time.
xMeasuresWidget::xMeasuresWidget(QObject* parent) : QObject(parent) {
    xViewWidget::PaintMarks = [this](QPainter& painter, const xViewWidget& view) { Paint(painter, view); };
    ViewInput::Companions.push_back(this);
    ViewInput::MeasureMenu = [](QPoint at, QPoint place, xViewWidget& view) {
        const Hit hit = HasObjectMenu() ? Find(at.x(), at.y(), view) : Hit();
        if (hit.id >= 0) ShowMeasureMenu(hit.id, place, &view);
        return hit.id >= 0;
    };
    xDocument::GetDocumentState()->RegisterLambda(this, [this](void*, xMeasures::Event) {
        UpdateBodies();
        UpdateViews();
    });
    // Any change of the tool drops a measurement that is still being placed.
    xDocument::GetInputMode()->RegisterLambda(
        this, [this](TTool, TTool, TToolLayer, xInputMode::TToolBeginChange) { Cancel(); });
    UpdateBodies();
}

xMeasuresWidget::~xMeasuresWidget() {
    // Cancel comes first, since it also takes this object out of `ViewInput::Guest`. The lines
    // below remove the other hooks and lambdas that hold `this`.
    Cancel();
    if (const auto& state = xDocument::GetDocumentState()) state->UnregisterLambda(this);
    if (const auto& input = xDocument::GetInputMode()) input->UnregisterLambda(this);
    ViewInput::MeasureMenu = nullptr;
    std::erase(ViewInput::Companions, static_cast<xToolInput*>(this));
    xViewWidget::PaintMarks = nullptr;
}

void xMeasuresWidget::UpdateViews() {
    for (xView* const view : GetViews())
        if (auto* const widget = dynamic_cast<xViewWidget*>(view)) widget->update();
}

void xMeasuresWidget::UpdateBodies() {
    // A body goes when its measurement is gone or differs from the copy it was built from; the
    // loop below then builds it anew. Those that are equal keep their actors, so dragging one body
    // does not rebuild the others.
    bool changed = std::erase_if(m_bodies, [](const auto& entry) {
        const xMeasure* const measure = xMeasures::Find(entry.first);
        return !measure || *measure != entry.second->measure;
    });
    for (const xMeasure& measure : xMeasures::GetAll()) {
        if (!measure.IsBody() || !measure.visible || m_bodies.contains(measure.id)) continue;
        auto body = std::make_unique<Body>(measure);
        const xColor& color = measure.color;
        body->actors.SetViewMode(measure.viewMode);
        // The view is fitted to what is designed.
        body->actors.Add(MakeMeasureBody(measure).get(), xColor(color.red, color.green, color.blue, 0.25f))
            ->UseBoundsOff();
        for (xView* const view : GetViews()) body->actors.OnViewWidgetEvent(view, TViewEvent::Repaint);
        m_bodies[measure.id] = std::move(body);
        changed = true;
    }
    if (changed) xDocument::GetDocumentState()->SceneRefresh();
}

// Placing.

void xMeasuresWidget::AddMeasure(TCADObjectType type) {
    // The question comes up only if something was clicked already. The answer 0 leaves the pending
    // measurement in place and starts nothing new; any other goes on to Cancel, which discards its
    // clicks.
    if (!m_clicks.empty() &&
        xError::ShowError(tr("Last measure has not been finalized!\nDo you want to finalize the last measure first "
                             "otherwise the measure will be deleted?"),
                          tr("Measure Error"), true, true) == 0)
        return;
    Cancel();
    m_new = xMeasure{.type = type};
    // Until the mouse moves over another view, the hint is shown in the space view. A layout must
    // exist here, as it is not tested.
    m_under = xDocument::GetViewLayout()->GetView(TViewMode::View3D);
    m_hovered = {};
    ViewInput::Guest = this;
    // With the focus there, Escape reaches OnKeyPress before the view was clicked.
    if (auto* const space = dynamic_cast<xViewWidget*>(m_under)) space->setFocus();
    UpdateViews();
}

void xMeasuresWidget::Cancel() {
    // Does nothing when no measurement is being placed, so Finish, the destructor and each change
    // of tool can call it without asking.
    if (!m_new) return;
    m_new.reset();
    m_clicks.clear();
    m_next.reset();
    m_pressed = false;
    ViewInput::Guest = nullptr;
    UpdateViews();
}

xMeasure xMeasuresWidget::GetNew() const {
    // Needs `m_new` to be set. With one click made and the mouse elsewhere on the object, a
    // distance already has two points here, which is what the preview draws.
    xMeasure measure = *m_new;
    std::vector<vec3f> clicks = m_clicks;
    if (m_next) clicks.push_back(*m_next);
    measure.SetClicks(clicks);
    if (!clicks.empty()) measure.annotationPoint = {clicks[0].x, clicks[0].y, clicks[0].z};
    return measure;
}

void xMeasuresWidget::Finish() {
    // The copy is taken before Cancel clears the clicks. Cancel in turn precedes Add, so that the
    // measurement is not painted both as new and as part of the document.
    xMeasure measure = GetNew();
    Cancel();
    measure.placed = measure.IsBody();
    if (measure.type == xMeasure::Polygon) measure.finalized = true;
    const bool asks = measure.type == xMeasure::Annotation || measure.type == xMeasure::Landmark;
    if (measure.type == xMeasure::Annotation) measure.annotation = '(' + tr("Empty") + ')';
    const int id = xMeasures::Add(std::move(measure));
    // The question would keep the view from hearing the end of the click.
    if (asks) dispatch([id] { AskMeasureText(id, {}, QApplication::activeWindow()); });
}

bool xMeasuresWidget::OnKeyPress(int key, bool, TModifierKeys, xViewWidget*) {
    if (!m_new || key != Qt::Key_Escape) return false;
    Cancel();
    return true;
}

// The polygon has as many corners as the user likes.

bool xMeasuresWidget::OnMouseRightBeginDrag(int x, int y, TModifierKeys, xViewWidget*) {
    m_right = {x, y};
    // The press is merely remembered, and false leaves the right button to the view. The release
    // decides whether it was a click.
    return false;
}

bool xMeasuresWidget::OnMouseRightEndDrag(int x, int y, TModifierKeys, xViewWidget* view) {
    // Positions are in device pixels: at a ratio of 2 the mouse may stray by 8 of them and still
    // have clicked.
    const bool clicked = (QPoint(x, y) - m_right).manhattanLength() <= 4 * view->devicePixelRatioF();
    if (!clicked || !m_new || m_new->type != xMeasure::Polygon || m_clicks.empty()) return false;
    // Puts the place under the mouse into `m_next`, to be the last corner.
    OnMouseMove(x, y, x, y, TModifierKeys::None, view);
    const vec3d last = view->WorldToDisplay(view->FromWorld(vec3d(m_clicks.back())));
    // A right click on the corner just made closes the polygon without doubling it: three left
    // clicks and a right click on the third give three corners, elsewhere four.
    if (DisplayDistance(last, last, x, y) < 5 * view->GetPixelRatio()) m_next.reset();  // it is there already
    if (m_clicks.size() + m_next.has_value() < 2) return false;
    Finish();
    return true;
}

// The mouse.

xMeasuresWidget::Hit xMeasuresWidget::Find(int x, int y, const xViewWidget& view) {
    if (!IsOfDocument(view)) return {};
    const double ratio = view.devicePixelRatioF();
    // Input counts device pixels from the bottom, the picture counts widget pixels from the top.
    // In a view 400 high at a ratio of 2, y = 98 becomes 400 - 1 - 49 = 350.
    const QPointF at(x / ratio, view.height() - 1 - y / ratio);
    const std::vector<xMeasure>& all = xMeasures::GetAll();
    // Paint draws from first to last, so the last lies on top and is asked first.
    for (auto measure = all.rbegin(); measure != all.rend(); ++measure) {
        if (!MeasurePicture::IsSeen(*measure, view)) continue;
        if (const int handle = MeasurePicture(*measure, view).Find(at); handle >= 0) return {measure->id, handle};
    }
    return {};
}

bool xMeasuresWidget::OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) {
    if (m_new) {
        if (!IsOfDocument(*view)) return false;
        m_under = view;
        // The first click settles the kind of view. In other kinds the mouse then gives no place,
        // and the preview ends at the last click.
        const bool elsewhere = !m_clicks.empty() && view->GetViewMode() != m_new->viewMode;
        const auto place = elsewhere ? std::nullopt : PlaceAt(x, y, *view);
        // While the button is down, the click just made follows the mouse, and where there is no
        // place it stays at its last one. The preview of a next place is for the released button.
        if (m_pressed && place) m_clicks.back() = vec3f(*place);
        m_next = place && !m_pressed && !m_clicks.empty() ? std::optional(vec3f(*place)) : std::nullopt;
        UpdateViews();
        return true;
    }
    if (m_dragged.id >= 0) {
        Drag(x, y, lastX, lastY, keys, *view);
        return true;
    }
    const Hit hit = Find(x, y, *view);
    // Repaints only when the hit has changed, not at each move of the mouse.
    if (std::exchange(m_hovered, hit) != hit) view->update();
    return hit.id >= 0;
}

void xMeasuresWidget::OnLeave(xViewWidget* view) {
    // During a drag the handle stays lit even if the mouse leaves the view.
    if (m_dragged.id < 0 && std::exchange(m_hovered, {}) != Hit()) view->update();
}

bool xMeasuresWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (!m_new) {
        m_dragged = m_hovered = Find(x, y, *view);
        // The state before the drag, which OnMouseLeftEndDrag needs for the undo step.
        if (m_dragged.id >= 0) m_before = xMeasures::GetAll();
        return m_dragged.id >= 0;
    }
    if (keys != TModifierKeys::None || !IsOfDocument(*view)) return false;
    // Set again at each press until a click has found a place, so a press beside the objects does
    // not bind the measurement to that view.
    if (m_clicks.empty()) m_new->viewMode = view->GetViewMode();
    const auto place = view->GetViewMode() == m_new->viewMode ? PlaceAt(x, y, *view) : std::nullopt;
    if (!place) return false;  // beside the objects it turns the view
    m_next.reset();
    m_clicks.emplace_back(*place);
    m_pressed = true;
    UpdateViews();
    return true;
}

bool xMeasuresWidget::OnMouseLeftEndDrag(int, int, TModifierKeys, xViewWidget*) {
    if (m_new) {
        // Finishing waits for the release, so the last click too can be shifted while the button
        // is held.
        if (std::exchange(m_pressed, false) &&
            static_cast<int>(m_clicks.size()) == xMeasure::GetNumberOfClicks(m_new->type))
            Finish();
        return true;
    }
    if (std::exchange(m_dragged, {}).id < 0) return false;
    std::vector<xMeasure> before = std::exchange(m_before, {}), moved = xMeasures::GetAll();
    // A press and release without a move changes nothing and leaves no undo step.
    if (before == moved) return true;
    // The drag has already written its moves without a step name. Putting the old state back,
    // again without a name, and then the moved one with a name makes a single step that leads from
    // before the drag to its end.
    xMeasures::Change(std::move(before), xMeasures::Event::Completed, {});
    xMeasures::Change(std::move(moved), xMeasures::Event::Completed, tr("Move Measure"));
    return true;
}

void xMeasuresWidget::Drag(int x, int y, int lastX, int lastY, TModifierKeys keys, const xViewWidget& view) const {
    const vec3d look(view.GetCamera()->GetDirectionOfProjection());
    /// Along the screen.
    const auto shifted = [&](const vec3d& place) {
        const vec3d shown = view.FromWorld(place);
        // Both mouse positions are taken at the depth of the place, and their difference is added.
        // A handle gripped off its centre therefore does not jump to the mouse.
        return view.ToWorld(shown + view.DisplayToWorld(x, y, &shown) - view.DisplayToWorld(lastX, lastY, &shown));
    };
    xMeasures::Change(m_dragged.id, xMeasures::Event::Completed, {}, [&](xMeasure& measure) {
        const std::size_t handle = m_dragged.handle;
        const vec3d first(measure.points[0]);
        // Drops a place along the sight onto the plane through the first point. With the look (0,
        // 0, -1) and the first point at z = 5, (1, 2, 9) becomes (1, 2, 5). `first` is a copy, so
        // the plane stays put even when that point itself is dragged.
        const auto flat = [&](const vec3d& place) { return place - look * dot(place - first, look); };
        const bool flattens = keys == TModifierKeys::Control && view.IsViewMode3D();
        // The number after the last handle stands for the text. It moves alone, and the return
        // skips everything that touches the points.
        if (handle >= measure.points.size()) {
            const vec3d text = shifted(vec3d(measure.annotationPoint.data()));
            const vec3f at(flattens ? flat(text) : text);
            measure.annotationPoint = {at.x, at.y, at.z};
            return;
        }
        vec3f& point = measure.points[handle];
        const bool whole =
            (keys == TModifierKeys::Shift && view.IsViewMode3D()) || (measure.type == xMeasure::Sphere && handle == 0);
        if (whole) {
            // Worked out once before the loop, because `point` refers to one of the points that
            // the loop moves.
            const vec3f way = vec3f(shifted(vec3d(point))) - point;
            for (vec3f& each : measure.points) each += way;
        } else if (measure.IsBody()) {
            // Handles of bodies need not lie on a surface, so they glide along the screen at their
            // depth. Those of other types go to the place under the mouse, or stay where there is
            // none.
            point = vec3f(shifted(vec3d(point)));
        } else if (const auto place = PlaceAt(x, y, view)) {
            point = vec3f(*place);
        }
        if (flattens && !measure.IsBody())
            for (vec3f& each : measure.points) each = vec3f(flat(vec3d(each)));
        measure.Settle();
    });
}

// The picture.

void xMeasuresWidget::Paint(QPainter& painter, const xViewWidget& view) const {
    if (!IsOfDocument(view)) return;
    for (const xMeasure& measure : xMeasures::GetAll())
        if (MeasurePicture::IsSeen(measure, view))
            MeasurePicture(measure, view).Paint(painter, measure.id == m_hovered.id ? m_hovered.handle : -1);
    if (!m_new) return;
    if (const xMeasure placed = GetNew(); MeasurePicture::IsSeen(placed, view))
        MeasurePicture(placed, view).Paint(painter, -1);
    // The hint appears in one view, the one that last had the mouse.
    if (&view == m_under) PaintHint(painter, view);
}

void xMeasuresWidget::PaintHint(QPainter& painter, const xViewWidget& view) const {
    // While the last click is still held down, `done` equals `clicks`; the minimum below keeps the
    // hint at "2 of 2" instead of "3 of 2".
    const int clicks = xMeasure::GetNumberOfClicks(m_new->type), done = static_cast<int>(m_clicks.size());
    const QString next = m_new->type == xMeasure::Polygon
                             ? tr("click on the corners, with the right button on the last")
                         : clicks == 1 ? tr("click on its place")
                                       : tr("click on place %1 of %2").arg(std::min(done + 1, clicks)).arg(clicks);
    const QString text =
        xDocument::GetObjectTypes().value(static_cast<int>(m_new->type)) + ": " + next + " (" + tr("Esc: cancel") + ')';
    QFont font("Roboto");
    font.setPixelSize(GetInfoLabelSize());
    // The font must be set before the text is measured, or the box would not fit it.
    painter.setFont(font);
    const QRectF room = QRectF(view.rect()).adjusted(8, 0, -8, -8);
    QRectF box = painter.boundingRect(room, Qt::AlignHCenter | Qt::AlignBottom | Qt::TextWordWrap, text);
    box.adjust(-8, -8, 8, 0);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(12, 18, 26, 205));
    painter.drawRoundedRect(box, 4, 4);
    painter.setPen(Qt::white);
    painter.drawText(box, Qt::AlignCenter | Qt::TextWordWrap, text);
}
