/*
 * Lets the mouse place and edit one measurement and keeps its picture current in the views that
 * show it. While the item is in draw mode, presses go through Place to new points and moves set a
 * preview point. Afterwards Find decides what is under the mouse, and a drag changes that part,
 * with the old state kept for undo. Changes end in Update, which rebuilds a view's marks from the
 * item's points, so the marks hold no state of their own that must be saved. Mouse positions
 * arrive with y counted upwards, whereas marks, labels and hit tests use y counted downwards.
 */
#include "VexelView/measure/xMeasurementTool.h"

#include <QPointer>
#include <QTimer>
#include <cmath>

#include "VexelView/measure/LabelPlace.h"
#include "VexelView/measure/MeasurementMarks.h"
#include "VexelView/measure/Measurements.h"
#include "VexelView/measure/TGraphVTK.h"
#include "VexelView/measure/TPolygon.h"
#include "VexelView/measure/xMeasurementsTool.h"
#include "VexelView/scene/TObject3DCollection.h"
#include "VexelView/views/TInfo.h"
#include "VexelView/views/ViewHost.h"
#include "VexelView/views/xViewWidgetBase.h"

using namespace views;

// What one view shows of the item. The graph is there only while UpdateGraph finds it wanted, so
// its absence also tells Find that there is no profile to grab.
struct xMeasurementTool::Drawn {
    explicit Drawn(xViewWidgetBase& view) : Marks(view) {}
    MeasurementMarks Marks;
    std::unique_ptr<TGraphVTK> Graph;  // of a distance
};

xMeasurementTool::xMeasurementTool(ViewHost& host, TItem2D& item) : m_host(host), m_item(item) {
    m_host.Events.Cameras.Register(this);
}

// Unregister comes before the rendering, since a camera event would lead to Update, which
// dereferences the entries that are being emptied here. Each picture is dropped before its view
// renders, otherwise the view would paint it once more.
xMeasurementTool::~xMeasurementTool() {
    m_host.Events.Cameras.Unregister(this);
    for (auto& [view, drawn] : m_drawn) {
        drawn.reset();
        view->Render(0);
    }
}

// A deleted item may still be in draw mode, but must not hold the mouse.
bool xMeasurementTool::IsDrawing() const {
    return m_item.GetMode() == _DRAW_MODE && !m_item.IsDeleted();
}

// An outline can end at any count from 3 up. Other types need all their points.
bool xMeasurementTool::HasEnoughPoints() const {
    return m_item.GetPointCount() >= (IsOutline() ? 3 : m_item.GetMaxPoints());
}

bool xMeasurementTool::IsOutline() const {
    return m_item.GetType() == _ROI_OBJECT || m_item.GetType() == _SCULPTING_OBJECT;
}

bool xMeasurementTool::Belongs(const xViewWidgetBase* view) const {
    return m_item.ViewType() == view->GetImageType();
}

// Turns a y counted from the top into a display position counted from the bottom: in a view 600
// high, 100 becomes 500. OnScreen does the reverse for a point of the scene.
static DisplayPoint Flipped(const xViewWidgetBase& view, double x, double y) {
    return {{x, view.DisplaySize().height() - y, 0}};
}
static QPointF OnScreen(const xViewWidgetBase& view, const VolumePoint& point) {
    const DisplayPoint at = view.SceneToDisplay(point);
    return {at.v[0], view.DisplaySize().height() - at.v[1]};
}

// Drawing a new one.

std::optional<VolumePoint> xMeasurementTool::Place(int x, int y, xViewWidgetBase* view) const {
    if (!Is3DLike(view->GetImageType())) return view->DisplayToScene(x, y);
    VolumePoint point;
    // In a 3-D view the first point of a region must hit something, like other measurements. Its
    // later points, and all points of a cutting outline, are taken where the mouse ray meets a
    // plane through the first point, or through the view's origin if there is none yet.
    if (IsOutline() && (m_item.GetPointCount() > 0 || m_item.GetType() == _SCULPTING_OBJECT)) {
        // An outline is flat. One for cutting may begin beside the patient.
        const VolumePoint first = m_item.GetPointCount() > 0 ? m_item.Points()[0] : view->GetWidgetOrigin();
        const VolumeVector normal = view->GetWidgetNormal();
        VolumeVector way;
        view->GetWorldPointRay(x, y, first, point, way);
        const double slope = Dot(way, normal);
        // The factor is the distance to the plane along the normal, divided by what one step of
        // the ray gains in that direction. With a distance of 10 and a slope of 0.5 the ray goes
        // 20 steps. A slope near zero means that the ray runs along the plane and gives no usable
        // point.
        return std::abs(slope) > 1e-6 ? std::optional(point + way * (Dot(first - point, normal) / slope))
                                      : std::nullopt;
    }
    vtkProp* prop = nullptr;
    return view->GetPickPosition(x, y, point, prop, 1) ? std::optional(point) : std::nullopt;
}

bool xMeasurementTool::AddPoint(int x, int y, xViewWidgetBase* view) {
    // Once the item has a view type, only views of that type may add points. Before that any view
    // will do except a report page.
    if (m_item.ViewType() ? !Belongs(view) : view->IsReportPage()) return false;
    if (m_item.GetType() == _SCULPTING_OBJECT && view->GetImageType() != TImageType::View3D) return false;
    const std::optional<VolumePoint> place = Place(x, y, view);
    if (!place) return false;
    if (m_item.GetPointCount() == 0) m_item.SetOwnerWidget(view);
    if (!m_item.AddPoint(*place)) return false;
    std::vector<VolumePoint>& points = m_item.Points();
    // The first click is the angle's vertex, which lies between the others.
    if (m_item.GetType() == _ANGLE_OBJECT && points.size() == 2) std::swap(points[0], points[1]);
    // The preview point has become a real one; left in place, Outline would append it a second
    // time.
    m_aim.reset();
    // The new point becomes the hot one with no offset to the mouse, so if it was the last one
    // missing, Drag can go on moving it until the button is released.
    m_hot = Part::Point;
    m_point = m_item.GetPointCount() - 1;
    m_grip = {};
    // A view without an entry would be skipped by UpdateWidget, and the new point would stay
    // unseen there.
    if (!m_drawn.count(view)) OnViewWidgetEvent(view, TViewEvent::Shown);
    m_item.UpdateStatusInfo(_DRAW_END_MODE);
    UpdateWidget();
    return true;
}

void xMeasurementTool::Aim(int x, int y, xViewWidgetBase* view) {
    view->setCursor(Qt::CrossCursor);
    // There is no preview before the first point, in a view of another type, or where Place finds
    // nothing. The line then ends at the last point placed.
    m_aim = m_item.GetPointCount() > 0 && Belongs(view) ? Place(x, y, view) : std::nullopt;
    UpdateWidget();
}

// The view may be null when the drawing is ended from outside the mouse handling. A region's
// statistic is then not calculated here, because it needs a view.
void xMeasurementTool::Finish(xViewWidgetBase* view) {
    m_aim.reset();
    m_hot = Part::Nothing;
    m_point = -1;
    if (auto* const region = dynamic_cast<TPolygon*>(&m_item); region && view) region->CalculateStatistic(*view);
    if (auto* const note = dynamic_cast<TAnnotations*>(&m_item)) {
        // The dialog waits until the click that ended the arrow is over.
        const QPointer<QWidget> window = view ? view->window() : nullptr;
        // With this tool as its context, the call is dropped if the tool is destroyed before the
        // timer fires. The window is held weakly as well, since it may close in the meantime.
        QTimer::singleShot(0, this, [this, note, window] {
            // Events can run while the text is being asked for and may destroy the tool, so its
            // members are touched afterwards only if it still exists.
            const QPointer<QObject> alive = this;
            note->AskText(window);
            if (alive) Conclude();
        });
    } else {
        m_item.UpdateInfo(nullptr);
        Conclude();
    }
}

// Common end of both ways through Finish. The item leaves drawing before its creation is recorded
// and the host is told.
void xMeasurementTool::Conclude() {
    m_item.EndDraw();
    if (m_item.GetType() != _SCULPTING_OBJECT) {  // that is gone after the cut
        m_item.SetModified(true);
        m_item.RecordCreation();
    }
    if (TObject3DCollection* const items = m_host.Items2D()) items->SetMode(0);
    m_item.UpdateStatusInfo(_IDLE_MODE);
    m_host.OnItemAdded(&m_item);
    UpdateWidget();
    m_item.DrawOwnerImages(1);  // labels of others make room
}

// What lies under the mouse.

xMeasurementTool::Part xMeasurementTool::Find(int x, int y, xViewWidgetBase* view, int& point) const {
    // The order sets the priority: points, then the label, the graph, and last the line between
    // the ends. A point under the label can therefore still be grabbed.
    point = -1;
    const auto found = m_drawn.find(view);
    if (found == m_drawn.end() || !m_item.IsVisible(view)) return Part::Nothing;
    const QPointF mouse(x, view->DisplaySize().height() - y);
    // About 11.2 pixels at a pixel ratio of 1. The limit shrinks to the nearest point found so
    // far, and of two equally near points the earlier one wins.
    double best = std::sqrt(125.) * xViewWidgetParams::sPixelRatio;
    for (int i = 0; i < m_item.GetPointCount(); ++i) {
        const QPointF way = OnScreen(*view, m_item.Points()[std::size_t(i)]) - mouse;
        if (const double distance = std::hypot(way.x(), way.y()); distance < best) best = distance, point = i;
    }
    if (point >= 0) return Part::Point;
    if (found->second->Marks.LabelRect().contains(mouse)) return Part::Label;
    const TGraphVTK* const graph = found->second->Graph.get();
    if (!graph) return Part::Nothing;
    if (graph->MouseOn(x, y)) return Part::Graph;
    const std::vector<VolumePoint>& p = m_item.Points();
    const QPointF a = OnScreen(*view, p[0]), b = OnScreen(*view, p[1]), way = b - a;
    const double length = std::hypot(way.x(), way.y());
    // Position along the line and distance from it, both in pixels. For ends (100, 100) and (200,
    // 100) and the mouse at (150, 105) they are 50 and 5, which is a hit. The lower bound avoids
    // dividing by zero when both ends fall on one pixel; the test below then fails, as nothing
    // lies between them.
    const double along = QPointF::dotProduct(mouse - a, way) / std::max(length, 1e-6);
    const double beside = std::abs((mouse - a).x() * way.y() - (mouse - a).y() * way.x()) / std::max(length, 1e-6);
    return along > 0 && along < length && beside < 8 ? Part::Profile : Part::Nothing;
}

bool xMeasurementTool::Hover(int x, int y, xViewWidgetBase* view) {
    int point = -1;
    const Part part = Find(x, y, view, point);
    // Renders only when the hot part changes, not on every move of the mouse.
    if (part != m_hot || point != m_point) {
        m_hot = part;
        m_point = point;
        Update(view);
        view->Render(0);
    }
    if (part == Part::Nothing) return false;
    // Indexed by Part, so both lists must keep the same order.
    static constexpr Object3DMode modes[] = {_IDLE_MODE, _POINT_MODE, _INFO_MODE, _GRAPH_MODE, _GRAPH_POINT_MODE};
    m_item.UpdateStatusInfo(modes[int(part)]);
    view->setCursor(part == Part::Label ? Qt::SizeAllCursor : Qt::PointingHandCursor);
    return true;
}

void xMeasurementTool::Leave() {
    // While drawing, the hot point is the one placed last, and Drag still needs it.
    if (m_hot == Part::Nothing || IsDrawing()) return;
    m_hot = Part::Nothing;
    m_point = -1;
    UpdateWidget();
}

QRectF xMeasurementTool::LabelRect(const xViewWidgetBase* view) const {
    // The map's keys are not const. The cast serves the lookup only.
    const auto found = m_drawn.find(const_cast<xViewWidgetBase*>(view));
    return found == m_drawn.end() ? QRectF() : found->second->Marks.LabelRect();
}

QPolygonF xMeasurementTool::Lines(const xViewWidgetBase* view) const {
    const auto found = m_drawn.find(const_cast<xViewWidgetBase*>(view));
    return found == m_drawn.end() ? QPolygonF() : found->second->Marks.Points();
}

// The mouse.

bool xMeasurementTool::OnMouseMove(int x, int y, int, int, TToolModifierKeys keys, xViewWidgetBase* view) {
    if (m_leftDrag && keys == 1 && IsDrawing() && IsOutline()) {
        DrawAlong(x, y, view);
        return true;
    }
    if (m_leftDrag) {
        Drag(x, y, view);
        return true;
    }
    if (!IsDrawing()) return Hover(x, y, view);
    // With keys at 2 the move is left to others and the preview stays where it was.
    if (keys != 2) Aim(x, y, view);
    return keys != 2;
}

bool xMeasurementTool::OnMouseLeftBeginDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) {
    m_moved = false;
    if (IsDrawing()) {
        const bool freehand = keys == 1 && IsOutline();
        // Only a press that really placed a point starts a drag. DrawAlong relies on this when it
        // reads the last point.
        m_leftDrag = (keys == 0 || freehand) && AddPoint(x, y, view);
        return m_leftDrag;
    }
    if (keys != 0 || !Hover(x, y, view)) return false;
    const QPointF mouse(x, view->DisplaySize().height() - y);
    // Keeps what is grabbed from jumping to the mouse. A point at (103, 200) grabbed at (100, 198)
    // gives (3, 2), and stays that far off during the drag.
    m_grip = m_hot == Part::Point   ? OnScreen(*view, m_item.Points()[std::size_t(m_point)]) - mouse
             : m_hot == Part::Label ? LabelRect(view).bottomLeft() - mouse
                                    : QPointF();
    // Must be saved now, since Drag changes the item directly.
    m_before = m_item.SaveUndoState(0);
    return m_leftDrag = true;
}

void xMeasurementTool::DrawAlong(int x, int y, xViewWidgetBase* view) {
    const QPointF way = OnScreen(*view, m_item.Points().back()) - QPointF(x, view->DisplaySize().height() - y);
    // Thins the outline. At a ratio of 1, steps of 2 pixels in one direction add a point only at
    // the fourth, 8 pixels away.
    if (std::hypot(way.x(), way.y()) > 6 * xViewWidgetParams::sPixelRatio) AddPoint(x, y, view);
}

void xMeasurementTool::Drag(int x, int y, xViewWidgetBase* view) {
    const auto found = m_drawn.find(view);
    if (found == m_drawn.end()) return;
    // With points still missing, moving with the button down only shows where the next one would
    // go.
    if (IsDrawing() && m_item.GetPointCount() < m_item.GetMaxPoints()) return Aim(x, y, view);
    // The grip is added with y counted downwards, then the sum is turned back: height 600, y 400
    // and a grip of 2 give 202 from the top, hence 398.
    const DisplayPoint to = Flipped(*view, x + m_grip.x(), view->DisplaySize().height() - y + m_grip.y());
    if (m_hot == Part::Point) {
        const auto place = Place(int(std::lround(to.v[0])), int(std::lround(to.v[1])), view);
        // The point keeps its last place while the mouse is where none can be found.
        if (!place) return;
        m_item.Points()[std::size_t(m_point)] = *place;
        m_item.UpdateInfo(nullptr);
    } else if (m_hot == Part::Label) {
        m_item.MoveLabel(view->DisplayToScene(to.v[0], to.v[1]));
    } else if (TGraphVTK* const graph = found->second->Graph.get()) {
        if (m_hot == Part::Graph) graph->MouseMove(x);
        if (m_hot == Part::Profile) {
            const VolumePoint& start = m_item.Points()[0];
            const VolumeVector way = Unit(m_item.Points()[1] - start);
            // The mouse is projected onto the line. The selected point is its distance from the
            // start in scene units without the fraction, so 12.7 selects 12.
            graph->SetSelectedPoint(int(Dot(view->DisplayToScene(x, y) - start, way)));
        }
    }
    m_moved = true;
    UpdateWidget();
}

bool xMeasurementTool::OnMouseLeftEndDrag(int, int, TToolModifierKeys, xViewWidgetBase* view) {
    if (!std::exchange(m_leftDrag, false)) return false;
    if (IsDrawing()) {
        // An outline with room for more points goes on after the release; a right click ends it.
        if (m_item.GetPointCount() == m_item.GetMaxPoints()) Finish(view);
        return true;
    }
    const auto before = std::move(m_before);
    // Dragging in the graph or along the profile only changes what is shown, so it leaves no undo
    // step. Neither does a press without a move.
    if (!m_moved || !before || m_hot == Part::Graph || m_hot == Part::Profile) return true;
    if (auto* const region = dynamic_cast<TPolygon*>(&m_item)) region->CalculateStatistic(*view);
    m_item.SetModified(true);
    m_item.RecordChange(TItem2D::tr("Move %1").arg(m_item.TypeToString()), *before);
    m_host.OnItemMoved(&m_item);
    m_item.DrawOwnerImages(1);
    return true;
}

bool xMeasurementTool::OnMouseRightBeginDrag(int x, int y, TToolModifierKeys, xViewWidgetBase* view) {
    m_pressX = x, m_pressY = y;
    int point = -1;
    return !IsDrawing() && Find(x, y, view, point) == Part::Label;
}

bool xMeasurementTool::OnMouseRightEndDrag(int x, int y, TToolModifierKeys, xViewWidgetBase* view) {
    int point = -1;
    // More than one pixel in either direction makes it a drag and not a click.
    if (std::abs(x - m_pressX) > 1 || std::abs(y - m_pressY) > 1 || Find(x, y, view, point) != Part::Label)
        return false;
    const double ratio = view->devicePixelRatioF();
    // The mouse counts device pixels from the bottom, Qt logical ones from the top. At a ratio of
    // 2 and a height of 300, (200, 100) becomes (100, 250).
    m_host.ShowObjectPopup(&m_item, view->mapToGlobal(QPoint(int(x / ratio), int(view->height() - y / ratio))));
    return true;
}

// Showing it.

void xMeasurementTool::OnViewWidgetEvent(xViewWidgetBase* view, TViewEvent event) {
    // Destroyed is tested first, so a view that is going away isn't asked for its type. A view
    // that now shows another type loses its entry too. A hidden one keeps it.
    if (event == TViewEvent::Destroyed || !Belongs(view)) {
        m_drawn.erase(view);
    } else if (event != TViewEvent::Hidden) {
        std::unique_ptr<Drawn>& drawn = m_drawn[view];
        if (!drawn) drawn = std::make_unique<Drawn>(*view);
        Update(view);
    }
}

void xMeasurementTool::OnCameraChanged(IxViewWidgetCameraEvent*, xViewWidgetBase* view) {
    // Marks are placed in screen coordinates, so a new camera moves them although the item is
    // unchanged.
    if (m_drawn.count(view)) Update(view);
}

void xMeasurementTool::UpdateWidget() {
    for (const auto& [view, drawn] : m_drawn) {
        Update(view);
        view->Render(0);
    }
}

std::vector<VolumePoint> xMeasurementTool::Outline(const xViewWidgetBase* view) const {
    std::vector<VolumePoint> points = m_item.Points();
    if (!m_aim) return points;
    points.push_back(*m_aim);
    // The points are the vertex and the mouse here. A helper to the right of the vertex, as far
    // away as the mouse, goes in front, which gives the usual order with the vertex in the middle.
    if (m_item.GetType() == _ANGLE_OBJECT && points.size() == 2) {
        // With one side still missing the angle counts from the horizontal.
        const bool panorama = view->GetImageType() == TImageType::CPR;
        const VolumeVector right = panorama ? VolumeVector{{1, 0, 0}} : view->GetWidgetTangent();
        points.insert(points.begin(), points[0] + right * Length(points[1] - points[0]));
    }
    return points;
}

void xMeasurementTool::Update(xViewWidgetBase* view) {
    // The view must have an entry; at() throws otherwise.
    Drawn& drawn = *m_drawn.at(view);
    if (m_item.IsDeleted() || !m_item.IsVisible(view)) {
        drawn.Marks.Hide();
        drawn.Graph.reset();
        return;
    }
    const std::vector<VolumePoint> points = Outline(view);
    MeasurementLook look;
    look.Kind = m_item.GetType();
    for (const VolumePoint& point : points) look.Points << OnScreen(*view, point);
    look.Closed = IsOutline() && !IsDrawing();
    look.Selected = m_item.IsSelected();
    // No highlight during the preview: m_point counts the placed points, and Outline may have put
    // a helper before them.
    if (m_hot == Part::Point && !m_aim) look.Hot = m_point;
    // A cutting outline has no label, a region gets one once closed, and an annotation once drawn.
    // The others count the preview point, so a distance shows its text after one click.
    const bool labelled = look.Kind == _SCULPTING_OBJECT    ? false
                          : look.Kind == _ROI_OBJECT        ? look.Closed
                          : look.Kind == _ANNOTATION_OBJECT ? !IsDrawing()
                                                            : points.size() > 1;
    if (labelled && m_item.GetInfoVisibility()) look.Text = m_item.TextFor(points);
    look.LabelMoved = m_item.IsLabelMoved();
    look.LabelPlace = OnScreen(*view, m_item.Label().GetPosition3D());
    const auto* const all = dynamic_cast<const xMeasurementsTool*>(m_host.Tools.MeasurementsTool());
    drawn.Marks.Show(look, all ? all->LinesBeside(*this, view) : QList<QPolygonF>());
    // Comes after Show, because the graph is placed by the label's new rectangle.
    UpdateGraph(drawn, view);
}

void xMeasurementTool::UpdateGraph(Drawn& drawn, xViewWidgetBase* view) {
    const auto* const distance = dynamic_cast<const TDistance*>(&m_item);
    if (!distance || !distance->IsGraphShown() || IsDrawing() || Is3DLike(view->GetImageType())) {
        drawn.Graph.reset();
        return;
    }
    if (!drawn.Graph) drawn.Graph = std::make_unique<TGraphVTK>(*view);
    // Next to the label, but not over the line.
    const QRectF label = drawn.Marks.LabelRect();
    const QSize size = view->DisplaySize();
    const QRectF place = PlaceLabel(drawn.Graph->Size(), drawn.Marks.Points(), false, label.center(),
                                    QRectF(QPointF(), size), {QPolygonF(label)}, 14 * xViewWidgetParams::sPixelRatio);
    // The place is counted from the top, the graph's position from the bottom: a top of 50 in a
    // height of 600 gives 550.
    drawn.Graph->SetPosition(int(place.left()), int(size.height() - place.top()));
    drawn.Graph->UpdateGraphInfo(m_item.Points()[0], m_item.Points()[1]);
}
