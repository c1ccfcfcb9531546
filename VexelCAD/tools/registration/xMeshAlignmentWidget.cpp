/*
 * Moves one mesh so that a place on it meets a place on another object. The core is an arrow kept
 * in the object's own coordinates: a press on the object sets it, and hovering over another object
 * shows a ghost of the result while the object itself is hidden. The next press gives the ghost's
 * matrix to the object as an undo step. In the free modes a set of handles exists instead, and
 * mouse events go to the parts. A right click starts the choice of another object, which reopens
 * the tool on that one in the same mode.
 */
#include "VexelCAD/tools/registration/xMeshAlignmentWidget.h"

#include <vtkMatrix4x4.h>

#include <cmath>

#include "VexelCAD/document/objects/xVisualObjectUndo.h"
#include "VexelCAD/document/observers/SpaceView.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/library/curves/points/PrincipalAxes.h"
#include "VexelCAD/tools/base/SwapUndo.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;

namespace {

// The first colour marks the arrow that is set, the second one what a click would take.
const xColor own(1, 0.54f, 0), others(1, 0, 0);

/// The ways in which points spread most and less, once those along `flat` don't count.
std::pair<vec3d, vec3d> LongestWays(const xMeshLabel& object, const vec3d& flat) {
    // Removes from each point its share along `flat`, then takes the main directions of what is
    // left. With `flat` (0, 0, 1) the point (3, 4, 7) counts as (3, 4, 0); a zero vector removes
    // nothing. `flat` must otherwise have length 1.
    const xPolyDataPtr mesh = MakePolyData();
    object.GetTransformedMesh(mesh.get());
    vtkNew<vtkPoints> points;
    for (const ml::vec3f& p : mesh->Points()) {
        const vec3d at(p);
        points->InsertNextPoint((at - flat * dot(at, flat)).data());
    }
    std::vector<std::array<float, 3>> ways;
    xMeshLibrary::PointsEigenVectors(points, ways);
    const auto way = [&](std::size_t i) {
        // Too few directions are filled up with the x and y axes, so the caller gets two in any
        // case.
        return ways.size() > i ? vec3d(ways[i][0], ways[i][1], ways[i][2]) : vec3d(i == 0, i == 1, 0);
    };
    return {normalized(way(0)), normalized(way(1))};
}

/// At a right angle to `z`, as near to `x` as can be.
vec3d Beside(const vec3d& x, const vec3d& z) {
    // Takes away the part of `x` along `z`, which needs `z` of length 1: (1, 0, 1) beside (0, 0,
    // 1) gives (1, 0, 0). If nothing remains because both are parallel, a world axis that is
    // clearly not parallel to `z` takes the place of `x`, so the cross product can't vanish.
    const vec3d flat = x - z * dot(x, z);
    return normalized(length(flat) > 1e-6 ? flat : cross(z, std::abs(z.x) < 0.7 ? vec3d(1, 0, 0) : vec3d(0, 1, 0)));
}

// Draws a tube of length 5 from the place along its normal, in world coordinates. Modified() makes
// the renderer pick up the new shape.
void SetArrowShape(vtkPolyData* shape, const SurfacePlace& place) {
    constexpr double reach = 5, radius = 0.3;
    shapes::SetTube(shape, {ml::vec3f(place.Point), ml::vec3f(place.Point + place.Normal * reach)}, false, radius);
    shape->Modified();
}

}  // namespace

xMeshAlignmentWidget::xMeshAlignmentWidget(xMeshLabel* object)
    : xMeshEditWidget(object), m_ghost(object, -1, true, RenderInView) {
    // A copy of the matrix at the start, for the reset button. The transform's own matrix changes
    // with the object.
    m_first->DeepCopy(object->GetTransform()->GetMatrix());
    m_ghost.SetVisibility(false, false);
    m_ghost.SetOpacity(0.7, false);
    m_marks.Add(m_shape, own);
    m_rings.Add(m_circle, others);
    m_offers.Add(m_offer, others);
    m_parts.Add(m_ghost, m_marks, m_rings, m_offers);
    Bind(m_params.NormalAlignment, [this] { SetAlignmentMode(TAlignmentMode::NormalAlignment); });
    Bind(m_params.ViewAlignment, [this] { SetAlignmentMode(TAlignmentMode::ViewAlignment); });
    Bind(m_params.FaceCenterAlignment, [this] { SetAlignmentMode(TAlignmentMode::FaceCenterAlignment); });
    Bind(m_params.CircleAlignment, [this] { SetAlignmentMode(TAlignmentMode::CircleAlignment); });
    Bind(m_params.FreeAlignment, [this] { SetAlignmentMode(TAlignmentMode::FreeAlignment); });
    Bind(m_params.FreeAlignmentArrowPoint, [this] { SetFreeTransformMode(TFreeTransformMode::ArrowPoint); });
    Bind(m_params.FreeAlignmentArrowCenter, [this] { SetFreeTransformMode(TFreeTransformMode::ArrowCenter); });
    Bind(m_params.FreeAlignmentViewPoint, [this] { SetFreeTransformMode(TFreeTransformMode::ViewPoint); });
    Bind(m_params.FreeAlignmentViewCenter, [this] { SetFreeTransformMode(TFreeTransformMode::ViewCenter); });
    Bind(m_params.FreeAlignmentPrincipal, [this] { SetFreeTransformMode(TFreeTransformMode::Principal); });
    // These are there while the handles are.
    m_params.ReOrientateWidget.ChangedCallback = [this](bool on, bool) { m_handles->SetReOrientate(on); };
    Bind(m_params.ResetPivot, [this] { m_handles->ResetPivot(); });
    Bind(m_params.ResetRotation, [this] { m_handles->ResetRotation(); });
    Bind(m_params.ResetTransform, [this] { MoveTo(m_first, QObject::tr("Reset Alignment")); });
    // Undo can change the arrow or the object without passing through this widget, and the step
    // for the arrow has an empty callback, so redrawing is left to this one.
    xDocument::GetUndoManager()->RegisterLambda(this, [this] { ShowArrow(); });
    vec3d center;
    object->GetCenter(center.data(), false);
    // There is an arrow from the beginning, so another object can be clicked without first setting
    // one.
    SetArrow(FindPlace(*object, center));
    SetAlignmentMode(m_mode);
}

xMeshAlignmentWidget::~xMeshAlignmentWidget() {
    // The registered function holds `this` and mustn't outlive it.
    xDocument::GetUndoManager()->UnregisterLambda(this);
    m_ghost.UndoRender();
}

void xMeshAlignmentWidget::SetFreeTransformMode(TFreeTransformMode mode) {
    // Set first, because the mode change reads it for the buttons and for laying the handles.
    m_direction = mode;
    SetAlignmentMode(TAlignmentMode::DirectedFreeAlignment);
}

// The single place where modes change. It ends whatever was being offered or chosen, so that no
// ghost, ring or borrowed look stays behind from the former mode, and then builds the handles if
// the new mode has them.
void xMeshAlignmentWidget::SetAlignmentMode(TAlignmentMode mode) {
    m_mode = mode;
    m_chooses = false;
    EndPreview();
    ShowCircle({});
    ShowOffer({});
    const bool directed = mode == TAlignmentMode::DirectedFreeAlignment;
    const bool free = directed || mode == TAlignmentMode::FreeAlignment;
    m_params.SetNormalAlignmentState(mode == TAlignmentMode::NormalAlignment);
    m_params.SetViewAlignmentState(mode == TAlignmentMode::ViewAlignment);
    m_params.SetFaceCenterAlignmentState(mode == TAlignmentMode::FaceCenterAlignment);
    m_params.SetCircleAlignmentState(mode == TAlignmentMode::CircleAlignment);
    m_params.SetFreeAlignmentState(mode == TAlignmentMode::FreeAlignment);
    m_params.SetFreeAlignmentArrowPointState(directed && m_direction == TFreeTransformMode::ArrowPoint);
    m_params.SetFreeAlignmentArrowCenterState(directed && m_direction == TFreeTransformMode::ArrowCenter);
    m_params.SetFreeAlignmentViewPointState(directed && m_direction == TFreeTransformMode::ViewPoint);
    m_params.SetFreeAlignmentViewCenterState(directed && m_direction == TFreeTransformMode::ViewCenter);
    m_params.SetFreeAlignmentPrincipalState(directed && m_direction == TFreeTransformMode::Principal);
    // The handles are made anew even if the mode stays, since their axes depend on the arrow and
    // the view at this moment. The pointer is cleared too, because a null `m_handles` is how the
    // mouse methods know that clicks belong to the arrow.
    m_parts.Remove(std::exchange(m_handles, nullptr));
    if (free) {
        m_handles = m_parts.Own(std::make_unique<xMeshLabelTransformWidget>(m_object));
        m_handles->SetOriginTranslationOptions(7);
        m_handles->SetScaleOptions(15);
        // The arrow is fixed to the object, so it is drawn again when the handles move that.
        m_handles->OnTransformChanged = [this](vtkTransform*) { ShowArrow(); };
        if (directed) LayHandles();
        m_handles->ShowAll();
    }
    m_params.SetReOrientateWidgetEmit(false, false);
    m_params.SetReOrientateWidgetVisible(free);
    m_params.SetResetPivotVisible(free);
    m_params.SetResetRotationVisible(free);
    SetHint(free ? QObject::tr("Move the object with its handles. The small balls scale it.")
            : mode == TAlignmentMode::CircleAlignment
                ? QObject::tr("Click a round edge of the object, then the one on another object where it belongs. "
                              "Control turns it over.")
                : QObject::tr("Click the place of the object that shall touch, then the place on another one where it "
                              "belongs. Control turns it over. With Alt it stays where it is meanwhile. A click with the "
                              "right button chooses another object to move."));
    ShowArrow();
    xDocument::GetDocumentState()->SceneRepaint();
}

// Chooses axes and pivot. z follows the arrow, points towards the viewer, or takes the direction
// in which the object is longest; x is the longest direction across it. The pivot is the object's
// centre except in the two modes that use the arrow's point.
void xMeshAlignmentWidget::LayHandles() {
    const SurfacePlace arrow = GetArrow();
    using Mode = TFreeTransformMode;
    vec3d z = arrow.Normal, pivot, x;
    m_object->GetCenter(pivot.data(), false);
    const xView* const view = SpaceView();
    // The camera looks away from the user, hence the minus. Without a view z points up in the
    // world.
    if (m_direction == Mode::ViewCenter || m_direction == Mode::ViewPoint)
        z = view ? -vec3d(view->GetCamera()->GetDirectionOfProjection()) : vec3d(0, 0, 1);
    if (m_direction == Mode::Principal)
        std::tie(z, x) = LongestWays(*m_object, {});
    else
        x = LongestWays(*m_object, z).first;
    if (m_direction == Mode::ArrowPoint || m_direction == Mode::ViewPoint) pivot = arrow.Point;
    m_handles->Orientate(Beside(x, z), z, pivot);
}

std::optional<SurfacePlace> xMeshAlignmentWidget::Find(const xMeshLabel& object, const vec3d& place) const {
    // A circle or a flat face may not be found near the place, and then there is no result. The
    // other modes keep the picked place exactly and look up only its normal, so they do give one.
    if (m_mode == TAlignmentMode::CircleAlignment) return FindCircle(object, place);
    if (m_mode == TAlignmentMode::FaceCenterAlignment) return FindFlatFace(object, place);
    return SurfacePlace{place, FindPlace(object, place).Normal};
}

// Brings the arrow from the object's coordinates into the world. Since it is stored that way, it
// follows the object when that moves or a move is undone: (0, 0, 4) on an object shifted by 20
// along x reads (20, 0, 4). The radius is passed on as it is.
SurfacePlace xMeshAlignmentWidget::GetArrow() const {
    SurfacePlace arrow = m_arrow;
    m_object->GetTransform()->TransformPoint(arrow.Point.data(), arrow.Point.data());
    m_object->GetTransform()->TransformNormal(arrow.Normal.data(), arrow.Normal.data());
    return arrow;
}

// The reverse of GetArrow(): expects world coordinates and stores the object's own.
void xMeshAlignmentWidget::SetArrow(SurfacePlace world) {
    m_arrow = world;
    m_object->GetInverseTransform()->TransformPoint(m_arrow.Point.data(), m_arrow.Point.data());
    m_object->GetInverseTransform()->TransformNormal(m_arrow.Normal.data(), m_arrow.Normal.data());
    ShowArrow();
}

// When nothing suitable is found the old arrow stays. During a drag this runs again and again, but
// only the first success since the press records a step, so one undo takes back the whole drag.
void xMeshAlignmentWidget::PlaceArrow(const vec3d& place) {
    const std::optional<SurfacePlace> found = Find(*m_object, place);
    if (!found) return;
    // Recorded before the arrow is replaced, so the step holds the former one.
    if (!std::exchange(m_recorded, true))
        xDocument::GetUndoManager()->PushPop(this, std::make_unique<SwapUndo<SurfacePlace>>(m_arrow, m_arrow, [] {}),
                                             QObject::tr("Axis Selection"), TUndoEvent::Refresh);
    SetArrow(*found);
}

void xMeshAlignmentWidget::ShowArrow() {
    // The undo manager may call this when the object is no longer there.
    if (!IsObjectAlive()) return;
    SetArrowShape(m_shape, GetArrow());
    // Not shown while the ghost stands in for the object, while another object is being chosen, or
    // in the plain free mode, which doesn't use it.
    m_marks.SetVisibility(!m_hidden && !m_chooses && m_mode != TAlignmentMode::FreeAlignment);
    xDocument::GetDocumentState()->SceneRefresh();
}

void xMeshAlignmentWidget::ShowOffer(const std::optional<SurfacePlace>& place) {
    m_offers.SetVisibility(place.has_value());
    if (place) SetArrowShape(m_offer, *place);
    xDocument::GetDocumentState()->SceneRefresh();
}

/// The one that a click would take.
void xMeshAlignmentWidget::ShowCircle(const std::optional<SurfacePlace>& circle) {
    m_rings.SetVisibility(circle.has_value());
    if (circle) {
        constexpr int corners = 60;
        // Two directions at right angles span the plane of the circle, and 60 corners, one every 6
        // degrees, make the ring.
        const vec3d x = Beside({1, 0, 0}, circle->Normal), y = cross(circle->Normal, x);
        std::vector<ml::vec3f> line;
        for (int i = 0; i < corners; ++i) {
            const double angle = 2 * M_PI * i / corners;
            line.emplace_back(circle->Point + (x * std::cos(angle) + y * std::sin(angle)) * circle->Radius);
        }
        shapes::SetTube(m_circle, line, true, 0.1);
        m_circle->Modified();
    }
    xDocument::GetDocumentState()->SceneRefresh();
}

// Works out the matrix that brings the arrow onto the goal and gives it to the ghost; the object
// keeps its own until the press.
void xMeshAlignmentWidget::Preview(SurfacePlace goal, bool turned) {
    const SurfacePlace arrow = GetArrow();
    const vec3d way = turned ? arrow.Normal : -arrow.Normal;  // the surfaces meet face to face
    vec3d about = cross(way, goal.Normal);
    // The arctangent of both lengths gives 0 to 180 degrees and stays exact near both ends. If two
    // faces both point up, `way` points down and the angle is 180.
    const double angle = std::atan2(length(about), dot(way, goal.Normal)) * 180 / M_PI;
    // Parallel directions leave no axis, and half a turn still needs one. Here one at a right
    // angle to the arrow will do.
    if (length(about) < 1e-9) about = Beside({1, 0, 0}, way);
    vtkNew<vtkTransform> there;
    // With this the steps act in the order written: the object's own transform, the arrow's point
    // to the origin, the turn about it, then on to the goal. The default order would run them
    // backwards.
    there->PostMultiply();
    there->SetMatrix(m_object->GetTransform()->GetMatrix());
    there->Translate((-arrow.Point).data());
    there->RotateWXYZ(angle, about.data());
    there->Translate(goal.Point.data());
    m_ghost.SetMatrix(there->GetMatrix());
    // Only the first call hides the object and shows the ghost; later ones merely move the ghost.
    // `m_hidden` serves both as the borrowed look and as the sign that a preview is on.
    if (!m_hidden) {
        m_hidden = std::make_unique<BorrowedLook>(m_object, HideObject);
        m_ghost.SetVisibility(true, false);
        ShowArrow();
        xDocument::GetDocumentState()->SceneRepaint();
    }
    xDocument::GetDocumentState()->SceneRefresh();
}

void xMeshAlignmentWidget::EndPreview() {
    if (!m_hidden) return;
    // Giving the look back comes first, because ShowArrow() keeps the arrow hidden as long as this
    // is set.
    m_hidden.reset();
    m_ghost.SetVisibility(false, false);
    ShowArrow();
    xDocument::GetDocumentState()->SceneRepaint();
}

void xMeshAlignmentWidget::MoveTo(vtkMatrix4x4* matrix, const QString& step) {
    if (!IsObjectAlive()) return;
    // The step is made before the matrix changes, as it has to take up the former one.
    xDocument::GetUndoManager()->PushPop(m_object, std::make_unique<xVisualObjectTransformUndo>(m_object), step);
    m_object->SetMatrix(matrix);
    ShowArrow();
}

// Finds the visible mesh under the mouse, with the tool's own object only if `own` says so.
// `place` has a meaning only when an object is returned. The two lists run in parallel, so that
// the actor that was hit leads back to its mesh.
xMeshLabel* xMeshAlignmentWidget::Pick(int x, int y, const xViewWidget& view, bool own, vec3d& place) const {
    std::vector<vtkActor*> actors;
    std::vector<xMeshLabel*> meshes;
    for (const auto& object : m_document->GetVisualObjects())
        if (xMeshLabel* const mesh = m_document->GetMeshLabelById(object->GetId());
            mesh && (own || mesh != m_object) && mesh->GetVisibility())
            meshes.push_back(mesh), actors.push_back(mesh->GetActor());
    const vtkActor* const hit = actors.empty() ? nullptr : view.Pick(x, y, actors, place);
    const auto found = std::ranges::find_if(meshes, [hit](const xMeshLabel* one) { return one->GetActor() == hit; });
    return hit && found != meshes.end() ? *found : nullptr;
}

/// What the plan lends to look at, and nerves, stay where they are.
bool xMeshAlignmentWidget::MayMove(const xMeshLabel& object) const {
    constexpr TCADObjectType nerve{98};
    return object.GetType() != nerve && !object.GetLocked() && !object.GetAuxiliary() && object.CanBeTransformed();
}

void xMeshAlignmentWidget::Choose(xMeshLabel* other) {
    m_offered.reset();
    m_chooses = false;
    // Choosing the same object only ends the choice and restores hint and arrow.
    if (other == m_object) return SetAlignmentMode(m_mode);
    // Resetting the tool destroys this widget while its mouse method is still running, so that is
    // put off. The function therefore takes copies and never `this`, and looks the object up again
    // by its id, as it may be gone by then.
    dispatch([id = other->GetId(), layer = m_toolLayer, mode = m_mode, direction = m_direction] {
        xInputMode& input = *xDocument::GetInputMode();
        const xMeshLabel* const chosen = xDocument::GetInstance()->GetMeshLabelById(id);
        if (!chosen) return;
        input.ResetTool(layer);  // the same tool with another object
        input.SetTool(Kind, ToolFor(chosen), layer);
        auto* const tool = dynamic_cast<xMeshAlignmentWidget*>(input.GetToolWidget(layer));
        if (!tool) return;
        // The direction goes first, since setting the mode lays the handles by it.
        tool->m_direction = direction;
        tool->SetAlignmentMode(mode);
    });
}

bool xMeshAlignmentWidget::OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) {
    if (m_handles) return m_parts.OnMouseMove(x, y, lastX, lastY, keys, view);
    if (!view->IsViewMode3D()) return false;
    m_mouse = QPoint(x, y);
    vec3d place;
    if (m_dragging) {
        // Only the object itself counts while dragging. Beside it the arrow stays at its last
        // place.
        if (view->Pick(x, y, {m_object->GetActor()}, place)) PlaceArrow(place);
        return true;
    }
    xMeshLabel* const under = Pick(x, y, *view, !m_hidden, place);  // the object may lie before the others
    if (m_chooses) {
        // The former look must be returned before the next is borrowed. Assigning over it would
        // create the new one first, and on the same object that would start from the already
        // brightened colour.
        m_offered.reset();
        if (under && MayMove(*under))
            m_offered = std::make_unique<BorrowedLook>(under, [](xVisualObject& one) {
                // Brighter by 0.3 in each part and at most 1: 0.5 becomes 0.8, and 0.8 becomes 1.
                const xColor& color = one.GetColor();
                one.SetColor(xColor(std::min(1.f, color.red + 0.3f), std::min(1.f, color.green + 0.3f),
                                    std::min(1.f, color.blue + 0.3f)),
                             false);
            });
        xDocument::GetDocumentState()->SceneRefresh();
        return false;
    }
    const std::optional<SurfacePlace> found = under ? Find(*under, place) : std::nullopt;
    // Circles are shown on whatever object lies under the mouse. In the other modes the offer
    // appears only on the object itself, as on others the ghost shows what would happen.
    if (m_mode == TAlignmentMode::CircleAlignment)
        ShowCircle(found);
    else
        ShowOffer(under == m_object ? found : std::nullopt);
    if (!found || under == m_object || keys == TModifierKeys::Alt) {
        EndPreview();
        return false;
    }
    SurfacePlace goal = *found;
    // The place is that of the other object, but the arrow will meet the line of sight instead of
    // the surface there.
    if (m_mode == TAlignmentMode::ViewAlignment) goal.Normal = -vec3d(view->GetCamera()->GetDirectionOfProjection());
    Preview(goal, keys == TModifierKeys::Control);
    return false;
}

// The same press means three things, tried in this order: choosing another object, accepting the
// preview, or setting the arrow. A press that fits none is left to the view.
bool xMeshAlignmentWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (m_handles) return m_parts.OnMouseLeftBeginDrag(x, y, keys, view);
    vec3d place;
    if (m_chooses) {
        xMeshLabel* const other = view->IsViewMode3D() ? Pick(x, y, *view, true, place) : nullptr;
        if (!other || !MayMove(*other)) return false;
        Choose(other);
        return true;
    }
    if (m_hidden) {
        vtkNew<vtkMatrix4x4> there;
        // Copied first, then the preview ends, so the object has its own look again when it moves.
        // Nothing is picked here: what the ghost shows is what the user gets.
        there->DeepCopy(m_ghost.GetTransform()->GetMatrix());
        EndPreview();
        ShowCircle({});
        MoveTo(there, GetLabel());
        return true;
    }
    if (!view->IsViewMode3D() || !view->Pick(x, y, {m_object->GetActor()}, place)) return false;
    // Opens a new undo step for this drag.
    m_recorded = false;
    ShowOffer({});
    PlaceArrow(place);
    return m_dragging = true;
}

bool xMeshAlignmentWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (m_handles) return m_parts.OnMouseLeftEndDrag(x, y, keys, view);
    return std::exchange(m_dragging, false);
}

bool xMeshAlignmentWidget::OnMouseRightBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    m_pressed = {x, y};
    return m_handles && m_parts.OnMouseRightBeginDrag(x, y, keys, view);
}

bool xMeshAlignmentWidget::OnMouseRightEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (m_handles) return m_parts.OnMouseRightEndDrag(x, y, keys, view);
    // Only a right button released on the pixel where it was pressed counts as a click; otherwise
    // the view was being turned.
    if (m_pressed != QPoint(x, y) || !view->IsViewMode3D()) return false;
    EndPreview();
    ShowCircle({});
    ShowOffer({});
    m_chooses = true;
    SetHint(QObject::tr("Click the object that shall move."));
    ShowArrow();
    return true;
}

// Control and Alt change the offer while the mouse rests, so the last move is repeated with the
// new keys. It needs a mouse position, which is missing after the mouse has left the view.
void xMeshAlignmentWidget::FollowKey(int key, TModifierKeys keys, xViewWidget* view) {
    if (m_mouse && !m_handles && !m_dragging && (key == Qt::Key_Control || key == Qt::Key_Alt))
        OnMouseMove(m_mouse->x(), m_mouse->y(), m_mouse->x(), m_mouse->y(), keys, view);
}

bool xMeshAlignmentWidget::OnKeyPress(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) {
    if (!autoRepeat) FollowKey(key, keys, view);
    return m_parts.OnKeyPress(key, autoRepeat, keys, view);
}

bool xMeshAlignmentWidget::OnKeyRelease(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) {
    if (!autoRepeat) FollowKey(key, keys, view);
    return m_parts.OnKeyRelease(key, autoRepeat, keys, view);
}

void xMeshAlignmentWidget::OnLeave(xViewWidget* view) {
    // Without this a key pressed later would bring the preview back at a place the mouse has left.
    // The choice of another object, once begun, goes on.
    m_mouse.reset();
    EndPreview();
    ShowCircle({});
    ShowOffer({});
    m_offered.reset();
    m_parts.OnLeave(view);
}
