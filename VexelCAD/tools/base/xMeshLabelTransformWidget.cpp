/*
 * Draws handles around an object in the 3D view and turns drags and typed values into changes of
 * its transform, its pivot or the handles' own frame. A handle is just a number, which Get
 * decodes; Find gives the one under the mouse and Highlight makes it the active one. Begin then
 * stores the starting state in m_start, Target turns mouse places into points in space, Drag makes
 * a value of them, and Apply works from the stored start, so steps don't pile up rounding errors.
 * On release the drag is reported as ended, or, if nothing moved, a click is reported or a value
 * asked for.
 */
#include "VexelCAD/tools/base/xMeshLabelTransformWidget.h"

#include <vtkConeSource.h>
#include <vtkProperty.h>

#include <cmath>
#include <numbers>

#include "VexelCAD/document/objects/xVisualObjectUndo.h"
#include "VexelCAD/document/observers/SpaceView.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/tools/base/FaceViewer.h"
#include "VexelCAD/tools/base/TransformValueBox.h"
#include "VexelCAD/tools/base/Tubes.h"
#include "VexelCAD/views/x2DViewWidget.h"
#include "VexelCAD/vtk/xCallbackCommand.h"
#include "foundation/settings/xIni.h"

using ml::vec3d;
using ml::vec3f;

namespace {

const xColor axisColors[]{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, facingColor(0.73, 0.16, 0.73), ballColor(0, 0, 1),
    hoverColor(1, 1, 0);
constexpr double ballRadius = 0.25, tubeRadius = 0.1, arrowSize = 0.2, scaleRadius = 0.125;
/// From the rings to the middles of the handles outside of them.
constexpr double pivotGap = 0.6, scaleGap = 1, facingGap = 1.24;
/// From a scaling ball to the bar and the further ball beside it, and their sizes.
constexpr double barGap = 2.35 * scaleRadius, endGap = 4.5 * scaleRadius, barThickness = 0.35 * scaleRadius,
                 endRadius = 0.8 * scaleRadius;
// Find measures a ring at this many points, 3.6 degrees apart; a ring that isn't dashed is also
// drawn with them.
constexpr int segments = 100;
/// How far beside a handle the mouse may be, in pixels before scaling.
constexpr double reach = 6;
constexpr double degrees = 180 / std::numbers::pi;
/// Nothing is scaled away by a drag through its other side.
constexpr double leastFactor = 0.01;

vec3d Unit(int axis) {
    return {axis == 0 ? 1. : 0., axis == 1 ? 1. : 0., axis == 2 ? 1. : 0.};
}

/// On a circle around an axis.
vec3d OnRing(int axis, double angle, double radius) {
    return Unit((axis + 1) % 3) * (std::cos(angle) * radius) + Unit((axis + 2) % 3) * (std::sin(angle) * radius);
}

// The unit vector from the camera into the scene, so it points away from the viewer.
vec3d Look(const xViewWidget* view) {
    return vec3d(view->GetCamera()->GetDirectionOfProjection());
}

void SetRing(vtkPolyData* shape, int axis, double radius, double tube, bool dashed = false) {
    std::vector<vec3f> line;
    if (dashed) {
        // Each dash fills the first half of its 18 degrees: the first runs from 0 to 9 degrees in
        // steps of 1.8, the second starts at 18.
        constexpr int dashes = 20, steps = 5;
        std::vector<std::vector<vec3f>> lines(dashes);
        for (int i = 0; i < dashes; ++i)
            for (int k = 0; k <= steps; ++k)
                lines[i].emplace_back(OnRing(axis, 2 * std::numbers::pi * (i + 0.5 * k / steps) / dashes, radius));
        return shapes::SetTubes(shape, lines, false, tube);
    }
    // The points stop one step short of the full circle, because the tube is closed by its flag.
    for (int i = 0; i < segments; ++i) line.emplace_back(OnRing(axis, 2 * std::numbers::pi * i / segments, radius));
    shapes::SetTube(shape, line, true, tube);
}

void SetCone(vtkPolyData* shape, const vec3d& middle, const vec3d& way, double height, double radius) {
    vtkNew<vtkConeSource> cone;
    cone->SetResolution(50);
    cone->SetHeight(height);
    cone->SetRadius(radius);
    cone->SetDirection(way.x, way.y, way.z);
    cone->SetCenter(middle.x, middle.y, middle.z);
    cone->Update();
    shape->ShallowCopy(cone->GetOutput());
}

// The ball and the facing ring both have axis 3, so the axis alone can't tell them apart.
xColor ColorOf(int axis, bool ball) {
    return ball ? ballColor : axis == 3 ? facingColor : axisColors[axis];
}

}  // namespace

/// Four rings, then for each kind of the others two handles on each axis, the ball, and what the light form has beside
/// its scaling balls.
xMeshLabelTransformWidget::Handle xMeshLabelTransformWidget::Get(int handle) {
    if (handle <= Facing) return {Turn, handle, 1};
    if (handle == Ball) return {Push, 3, 1};
    if (handle > Ball) {
        // Eight handles for each axis, told apart by three bits. Place 13 = 8 + 4 + 1 is on axis
        // 1, at the negative end, Anchored, and beside it on the negative side.
        const int place = handle - Ball - 1;
        return {Scale, place / 8, place / 4 % 2 ? -1 : 1, place / 2 % 2 ? Scaling::Axis : Scaling::Anchored,
                place % 2 ? -1 : 1};
    }
    // Six handles for each kind, two of them for each axis. Place 9 is the kind after Push, axis
    // 1, negative end.
    const int place = handle - Facing - 1;
    return {static_cast<Kind>(Push + place / 6), place % 6 / 2, place % 2 ? -1 : 1};
}

xMeshLabelTransformWidget::xMeshLabelTransformWidget(xVisualObject* object)
    : m_object(object),
      m_alive(object->track_lifetime()),
      m_light(ReadIntegerSetting("Custom", "LIGHT_GIZMO_ON", 0) == 1),
      m_follow(vtkSmartPointer<xCallbackCommand>::Take(xCallbackCommand::New())) {
    // The transform at the time the widget was made, whose rotation ResetRotation goes back to.
    m_made->DeepCopy(object->GetTransform()->GetMatrix());
    for (int handle = 0; handle < Count; ++handle)
        m_actors.Add(m_shapes[handle], ColorOf(Get(handle).axis, handle == Ball))
            ->SetUserTransform(handle == Facing ? m_facing : m_frame);
    Layout();
    // Besides hiding the pivot handles this sets the visibility of all the others for the first
    // time.
    SetOptions(Pivot, 0);
    // Changes that the object's transform reports lay out the handles again, whoever made them.
    m_follow->SetCallbackVoid([this] { Layout(); });
    m_object->GetTransform()->AddObserver(vtkCommand::ModifiedEvent, m_follow);
    if (const auto& input = xDocument::GetInputMode()) input->xActiveCameraEventSource::Register(this);
}

xMeshLabelTransformWidget::~xMeshLabelTransformWidget() {
    if (const auto& input = xDocument::GetInputMode()) input->xActiveCameraEventSource::Unregister(this);
    // The observer sits on the object's transform, so it may only be removed while the object
    // lives.
    if (m_alive) m_object->GetTransform()->RemoveObserver(m_follow);
    delete m_box;
}

// What there is.

bool xMeshLabelTransformWidget::IsShown(int handle) const {
    const Handle h = Get(handle);
    // Bit n of a kind's mask stands for axis n: a mask of 5 shows axes 0 and 2. Bit 3 is the
    // facing ring among the turning handles, the ball among the pushing ones, and scaling all axes
    // alike among the scaling ones.
    if (!(m_options[h.kind] & 1 << h.axis)) return false;
    if (h.kind != Scale) return true;
    if (m_reorientates) return false;
    // ApplyScale works along the mesh's own axes, which turned handles no longer follow, so only
    // scaling alike is offered then.
    if (IsTurned()) return h.scaling == Scaling::Usual && m_options[Scale] & 8;
    return h.scaling == Scaling::Usual ? !m_light || m_options[Scale] & 8 : m_light;
}

// In the light form and in a turned frame the keys don't matter. Otherwise a held key makes a
// usual scaling handle work on its own axis alone.
bool xMeshLabelTransformWidget::ScalesAlike(Scaling scaling, TModifierKeys keys) const {
    return scaling == Scaling::Usual && m_options[Scale] & 8 && (m_light || IsTurned() || keys == TModifierKeys::None);
}

// All handles are gone through, not just those of this kind. SetReOrientate and Orientate rely on
// it: they pass the mask that is already set to have IsShown asked again.
void xMeshLabelTransformWidget::SetOptions(Kind kind, int mask) {
    m_options[kind] = mask;
    for (int handle = 0; handle < Count; ++handle) m_actors.Get(handle)->SetVisibility(IsShown(handle));
}

void xMeshLabelTransformWidget::SetReOrientate(bool on) {
    m_reorientates = on;
    SetOptions(Scale, m_options[Scale]);
    xDocument::GetDocumentState()->SceneRefresh();
}

// In the handles' own frame, with the pivot at zero. With a radius of 10 and a size of 1, the
// pushing handle at the negative end of axis 0 is at -10.2, and a scaling bar at the other end is
// at 11 along that axis and 0.29 to either side of it.
vec3d xMeshLabelTransformWidget::Place(int handle) const {
    const auto [kind, axis, sign, scaling, beside] = Get(handle);
    if (handle == Ball) return {};
    const double gap = kind == Push ? arrowSize : kind == Pivot ? pivotGap : scaleGap;
    const double aside = beside * (scaling == Scaling::Anchored ? barGap : endGap);
    return Unit(axis) * (sign * (m_radius + gap * m_size)) + Unit((axis + 1) % 3) * (aside * m_size);
}

void xMeshLabelTransformWidget::Layout() {
    vtkNew<vtkTransform> placed;
    m_object->DecomposePureTransform(placed);
    // The handles' own turn comes first and the object's placement after it, so m_turned is
    // relative to the object and goes along when the object moves.
    m_frame->PostMultiply();
    m_frame->SetMatrix(m_turned->GetMatrix());
    m_frame->Concatenate(placed->GetMatrix());
    const vec3d center = Center();
    // Only the shift is corrected here, by the difference from where the ring is now, so the
    // rotation that faces it to the viewer is kept.
    const double turned[]{m_facing->GetMatrix()->GetElement(0, 3), m_facing->GetMatrix()->GetElement(1, 3),
                          m_facing->GetMatrix()->GetElement(2, 3)};
    m_facing->PostMultiply();
    m_facing->Translate((center - vec3d(turned)).data());

    double radius = m_radius, size = m_size;
    m_object->WidgetRadiusScale(radius, size);
    // During a drag the frame follows but the shapes and m_radius stay as they are, since Target
    // measures with that radius; the release calls Layout again. Otherwise shapes are rebuilt only
    // when their measures changed or none were made yet.
    if (m_dragging || (radius == m_radius && size == m_size && m_shapes[0]->GetNumberOfPoints() > 0)) return;
    m_radius = radius;
    m_size = size;
    for (int ring = 0; ring < Facing; ++ring) SetRing(m_shapes[ring], ring, m_radius, tubeRadius * m_size, m_light);
    // It lies around axis 2 of m_facing, and Find has to measure it around the same axis.
    SetRing(m_shapes[Facing], 2, m_radius + facingGap * m_size, 0.75 * tubeRadius * m_size);
    for (int handle = Facing + 1; handle < Count; ++handle) {
        if (handle == Ball) continue;
        const auto [kind, axis, sign, scaling, beside] = Get(handle);
        const vec3d way = Unit(axis) * double(sign), place = Place(handle);
        if (kind == Push) SetCone(m_shapes[handle], place, way, 2 * arrowSize * m_size, 0.75 * arrowSize * m_size);
        if (kind == Pivot) SetCone(m_shapes[handle], place, way, arrowSize * m_size, arrowSize * m_size);
        if (scaling == Scaling::Anchored) {
            // A bar lies across its axis, in the direction in which Place moves it aside.
            const vec3d half = Unit((axis + 1) % 3) * (scaleRadius * m_size);
            shapes::SetTube(m_shapes[handle], {vec3f(place - half), vec3f(place + half)}, false, barThickness * m_size);
        } else if (kind == Scale) {
            shapes::SetBalls(m_shapes[handle], {place}, (beside ? endRadius : scaleRadius) * m_size);
        }
    }
    shapes::SetBalls(m_shapes[Ball], {vec3d()}, ballRadius * m_size);
}

void xMeshLabelTransformWidget::LaySlices() const {
    xScene* const scene = xDocument::GetViewLayout().get();
    const auto* const slice = scene ? dynamic_cast<x2DViewWidget*>(scene->GetView(TViewMode::Axial)) : nullptr;
    if (!slice || !slice->GetDataset()) return;
    double turned[4];
    m_frame->GetOrientationWXYZ(turned);
    xDataset& ct = *slice->GetDataset();
    // Reset first, so that the slices end up as the frame is turned, whatever their turn was
    // before.
    ct.ResetOrientations();
    ct.SetOrigin(Center());
    // The angle comes in degrees and is passed on in radians: 90 becomes 1.571.
    ct.Rotate(turned[0] / degrees, vec3d(turned + 1));
    xDocument::GetInputMode()->NotifyOriginChange(nullptr);
}

vec3d xMeshLabelTransformWidget::Center() const {
    vec3d center;
    m_frame->TransformPoint(center.data(), center.data());
    return center;
}

void xMeshLabelTransformWidget::ShowAll() const {
    xView* const view = SpaceView();
    const vec3d center = Center();
    const double extent = m_radius + facingGap * m_size;
    // The parallel scale is half the height of the view in world units, so a view that already
    // reaches out to the facing ring keeps its camera.
    if (!view || view->GetCamera()->GetParallelScale() >= extent) return;
    const double bounds[]{center.x - extent, center.x + extent, center.y - extent,
                          center.y + extent, center.z - extent, center.z + extent};
    xDocument::GetDocumentState()->SceneReset(bounds, view);
}

void xMeshLabelTransformWidget::OnActiveCameraChange(IxActiveCameraEvent*, xView* view) {
    if (view->GetViewMode() != TViewMode::View3D) return;
    FaceViewer(m_facing, *view, Center());
}

void xMeshLabelTransformWidget::OnViewWidgetEvent(xView* view, TViewEvent event) {
    // The ring is faced to the camera before the actors hear of the repaint.
    if (event == TViewEvent::Repaint) OnActiveCameraChange(nullptr, view);
    m_actors.OnViewWidgetEvent(view, event);
    m_label.OnViewWidgetEvent(view, event);
}

// Under the mouse.

int xMeshLabelTransformWidget::Find(int x, int y, const xViewWidget* view) const {
    double nearest = reach * view->GetPixelRatio();
    // Screen pixels for one unit of handle size. A view 800 high with a parallel scale of 100 has
    // 4 pixels per world unit, so at a size of 5 this is 20 and the ball's radius of 0.25 covers 5
    // pixels.
    const double pixels = view->FrameSize().height() / (2 * view->GetCamera()->GetParallelScale()) * m_size;
    int found = -1;
    const auto measure = [&](int handle, vec3d own, double size) {
        (handle == Facing ? m_facing : m_frame)->TransformPoint(own.data(), own.data());
        const vec3d at = view->WorldToDisplay(own);
        // Counted from the handle's edge, so it is negative inside. Big and small handles thus
        // have the same reach around them.
        const double distance = std::hypot(at.x - x, at.y - y) - size * pixels;
        if (distance >= nearest) return;
        nearest = distance;
        found = handle;
    };
    for (int handle = Facing + 1; handle < Count; ++handle)
        if (IsShown(handle)) measure(handle, Place(handle), handle == Ball ? ballRadius : scaleRadius);
    // A handle within reach wins over the rings, even if a ring is closer to the mouse.
    if (found >= 0) return found;
    for (int ring = 0; ring <= Facing; ++ring)
        for (int i = 0; i < segments && IsShown(ring); ++i)
            measure(ring,
                    OnRing(ring == Facing ? 2 : ring, 2 * std::numbers::pi * i / segments,
                           m_radius + (ring == Facing ? facingGap * m_size : 0)),
                    tubeRadius);
    // Where no handle is near, the object itself serves as the ball, provided the ball is shown:
    // it can be dragged or clicked anywhere on its surface.
    if (found >= 0 || !IsShown(Ball)) return found;
    vec3d hit;
    return view->Pick(x, y, m_grabbed.empty() ? std::vector<vtkActor*>{m_object->GetActor()} : m_grabbed, hit) ? Ball
                                                                                                               : -1;
}

/// Of rings it is the middle's.
double xMeshLabelTransformWidget::GetCameraDistance(int x, int y, const xViewWidget* view) const {
    const int handle = m_alive && view->IsViewMode3D() ? Find(x, y, view) : -1;
    if (handle < 0) return HUGE_VAL;
    vec3d place = handle > Facing ? Place(handle) : vec3d();
    m_frame->TransformPoint(place.data(), place.data());
    return distance(place, vec3d(view->GetCamera()->GetPosition()));
}

// This also chooses the handle that Begin, Target, Drag and Apply work with, so it has to be
// called before them, not just for the colour.
void xMeshLabelTransformWidget::Highlight(int handle) {
    const int before = std::exchange(m_active, handle);
    if (before == handle) return;
    const auto paint = [this](int which, const xColor& color) {
        m_actors.Get(which)->GetProperty()->SetColor(color.red, color.green, color.blue);
    };
    if (before >= 0) paint(before, ColorOf(Get(before).axis, before == Ball));
    if (handle >= 0) paint(handle, hoverColor);
    xDocument::GetDocumentState()->SceneRefresh();
}

// Moving.

void xMeshLabelTransformWidget::Begin(TModifierKeys keys, const xViewWidget* view) {
    const auto [kind, axis, sign, scaling, beside] = Get(m_active);
    // Copies, because the object and m_turned change with each step while Apply needs them as they
    // were.
    m_start.matrix->DeepCopy(m_object->GetTransform()->GetMatrix());
    m_start.turned->DeepCopy(m_turned->GetMatrix());
    m_start.center = Center();
    m_start.keys = keys;
    m_start.value = 0;
    m_start.moved = false;
    m_start.axis = Look(view);
    // The facing ring and the ball have axis 3 and keep the line of sight as their axis.
    if (axis < 3) {
        vec3d way = Unit(axis) * double(sign);
        m_frame->TransformVector(way.data(), way.data());
        // What turns clockwise for the viewer has a positive value.
        m_start.axis = normalized(way) * (kind == Turn && dot(way, Look(view)) < 0 ? -1. : 1.);
    }
    if (kind != Scale) return;
    double box[6];
    m_object->GetMesh()->GetBounds(box);
    // The side of the mesh's box as it is in the world, with the scaling the object already has.
    const auto size = [&](int which) {
        vec3d side = Unit(which) * (box[2 * which + 1] - box[2 * which]);
        m_object->GetTransform()->TransformVector(side.data(), side.data());
        return length(side);
    };
    // The length that counts as 100 %, the longest side when all are scaled alike. Drag divides by
    // it, so a flat mesh gets a tiny length instead of zero.
    m_start.length = std::max(ScalesAlike(scaling, keys) ? std::max({size(0), size(1), size(2)}) : size(axis), 1e-3);
}

vec3d xMeshLabelTransformWidget::Target(int x, int y, const xViewWidget* view) const {
    // The place under the mouse at the depth of the pivot, which is enough for the ball and the
    // facing ring, as they move in the plane of the screen.
    const vec3d center = m_start.center, look = Look(view), under = view->DisplayToWorld(x, y, &center);
    if (m_active == Ball || m_active == Facing) return under;
    const vec3d axis = m_start.axis, way = under - center;
    const double along = dot(axis, look);
    if (m_active > Facing)  // the place on the handle's line that the line of sight passes most closely
        return center + axis * ((dot(way, axis) - along * dot(way, look)) / std::max(1 - along * along, 1e-3));
    constexpr double EdgeOn = 0.1;
    // The place is slid along the line of sight into the ring's plane. The division needs a ring
    // that isn't seen from its edge; from about 6 degrees on it is accurate enough.
    if (std::abs(along) > EdgeOn) return under - look * (dot(way, axis) / along);
    // A ring seen from its side turns as a wheel under the hand.
    const vec3d across = normalized(cross(axis, look));
    // Moving the mouse by one radius turns the ring by one radian, about 57 degrees. The result is
    // a point on the side of the ring that faces the viewer, so Drag can treat it like any other
    // target.
    const double angle = dot(way, across) / m_radius;
    return center + (across * std::sin(angle) - look * std::cos(angle)) * m_radius;
}

void xMeshLabelTransformWidget::Drag(const vec3d& target) {
    // Turning is added up from the last place, all else is measured from the first. A turn of 170
    // degrees that goes on by 20 thus becomes 190 and doesn't jump to -170.
    const vec3d from = m_start.last - m_start.center, to = target - m_start.center, axis = m_start.axis;
    m_start.last = target;
    if (m_active == Ball) {
        Record();
        // While re-orientating the ball moves only the pivot and leaves the object where it is.
        if (m_reorientates) return SetPivot(m_start.center + target - m_start.from);
        vtkNew<vtkTransform> placed;
        placed->PostMultiply();
        placed->SetMatrix(m_start.matrix);
        placed->Translate((target - m_start.from).data());
        return SetMatrix(placed->GetMatrix());
    }
    const Kind kind = Get(m_active).kind;
    // Scaling gives this in percent of the starting length: 5 mm on a length of 50 are 10 %, a
    // factor of 1.1.
    const double along = dot(target - m_start.from, axis);
    const double value = kind == Turn
                             ? m_start.value + degrees * std::atan2(dot(cross(from, to), axis),
                                                                    dot(from, to) - dot(from, axis) * dot(to, axis))
                         : kind == Scale ? 100 * along / m_start.length
                                         : along;
    Apply(value);
    m_label.Show({{kind == Turn    ? QString("%1°").arg(value, 0, 'f', 1)
                   : kind == Scale ? QString("%1 %").arg(value, 0, 'f', 1)
                                   : QString("%1 mm").arg(value, 0, 'f', 2),
                   target}});
}

void xMeshLabelTransformWidget::Record() {
    // Called before the object is changed, as the undo step is made from its present state. Only
    // the first call of a drag gets past here, so a drag is one step and a click without movement
    // leaves none.
    if (std::exchange(m_start.moved, true)) return;
    // Indexed by Kind, so the order has to match that enumeration.
    const QString steps[]{QObject::tr("Rotate"), QObject::tr("Translate"), QObject::tr("Translate Origin"),
                          QObject::tr("Scale")};
    xDocument::GetUndoManager()->PushPop(m_object, std::make_unique<xVisualObjectTransformUndo>(m_object),
                                         steps[Get(m_active).kind], TUndoEvent::Refresh);
    if (OnTransformStart) OnTransformStart();
}

/// What the active handle does by so much, from where the object stood at the start.
void xMeshLabelTransformWidget::Apply(double value) {
    m_start.value = value;
    // Turning only the handles' frame makes no undo step and calls none of the transform
    // callbacks.
    if (TurnsItself()) return TurnItself(value);
    Record();
    const Kind kind = Get(m_active).kind;
    const vec3d center = m_start.center, axis = m_start.axis;
    if (kind == Scale) return ApplyScale(1 + value / 100);
    if (kind == Pivot || m_reorientates) return SetPivot(center + axis * value);
    vtkNew<vtkTransform> placed;
    // What follows is applied after the starting matrix, in world coordinates; the rotation is put
    // between two shifts so that it goes around the pivot.
    placed->PostMultiply();
    placed->SetMatrix(m_start.matrix);
    if (kind == Push) {
        placed->Translate((axis * value).data());
    } else {
        placed->Translate((-center).data());
        placed->RotateWXYZ(value, axis.data());
        placed->Translate(center.data());
    }
    SetMatrix(placed->GetMatrix());
}

void xMeshLabelTransformWidget::SetPivot(vec3d place) {
    // The object keeps its origin in its own coordinates, so the place is taken back from the
    // world first.
    m_object->GetInverseTransform()->TransformPoint(place.data(), place.data());
    m_object->SetOrigin(place.data());
    Layout();
}

// The axes and the pivot are given in the world. x and z have to be unit vectors at right angles,
// as the third axis is their cross product and the three become the columns of a rotation.
void xMeshLabelTransformWidget::Orientate(const vec3d& x, const vec3d& z, const vec3d& pivot) {
    vtkNew<vtkTransform> own;
    m_object->DecomposePureTransform(own);
    own->Inverse();
    const vec3d axes[]{x, cross(z, x), z};
    vtkNew<vtkMatrix4x4> turned;
    for (int column = 0; column < 3; ++column) {
        vec3d axis = axes[column];
        own->TransformVector(axis.data(), axis.data());
        for (int row = 0; row < 3; ++row) turned->SetElement(row, column, axis[row]);
    }
    m_turned->SetMatrix(turned);
    SetPivot(pivot);
    // The frame may have become turned or straight, which decides which scaling handles are shown.
    SetOptions(Scale, m_options[Scale]);
}

void xMeshLabelTransformWidget::TurnItself(double value) {
    // Set by hand, since Record isn't called here; otherwise the release would take the drag for a
    // click and ask for a value.
    m_start.moved = true;
    vtkNew<vtkTransform> object;
    m_object->DecomposePureTransform(object);
    vec3d axis = m_start.axis;
    // m_turned is applied before the object's placement, so the world axis has to be taken into
    // the object's frame.
    object->Inverse();
    object->TransformVector(axis.data(), axis.data());
    m_turned->PostMultiply();
    m_turned->SetMatrix(m_start.turned);
    m_turned->RotateWXYZ(value, axis.data());
    Layout();
}

/// About the middle of the mesh, along its own axes. With Control the side across from the handle stays where it is.
void xMeshLabelTransformWidget::ApplyScale(double factor) {
    // Too small or negative factors are dropped and the last good size stays: -150 % would give
    // -0.5.
    if (factor < leastFactor) return;
    const int axis = Get(m_active).axis;
    const Scaling scaling = Get(m_active).scaling;
    const TModifierKeys keys = m_light ? TModifierKeys::None : m_start.keys;
    const bool uniform = ScalesAlike(scaling, keys);
    double box[6];
    m_object->GetMesh()->GetBounds(box);
    const vec3d middle((box[0] + box[1]) / 2, (box[2] + box[3]) / 2, (box[4] + box[5]) / 2);
    const auto along = [&](int which) { return uniform || which == axis ? factor : 1; };
    vtkNew<vtkTransform> placed;
    placed->PostMultiply();
    // Scaled in the mesh's own coordinates first and placed by the starting matrix after that, so
    // the object isn't skewed when it is turned.
    placed->Translate((-middle).data());
    placed->Scale(along(0), along(1), along(2));
    placed->Translate(middle.data());
    placed->Concatenate(m_start.matrix);
    // Scaling about the middle moves both sides by half the growth. A length of 40 with a factor
    // of 1.5 grows by 10 at each end, and a shift of 10 towards the handle puts the far side back.
    if (scaling == Scaling::Anchored || keys == TModifierKeys::Control)
        placed->Translate((m_start.axis * ((factor - 1) * m_start.length / 2)).data());
    // The pivot stays under the handles.
    vec3d pivot = m_start.center;
    // The origin is kept in mesh coordinates, which now mean other places, so the same world point
    // is looked up again through the new matrix.
    placed->GetInverse()->TransformPoint(pivot.data(), pivot.data());
    m_object->SetOrigin(pivot.data());
    SetMatrix(placed->GetMatrix());
}

void xMeshLabelTransformWidget::SetMatrix(vtkMatrix4x4* matrix) {
    vtkNew<vtkTransform> delta;
    delta->PostMultiply();
    // Taken before the object gets its new matrix: back through the old one, then on through the
    // new. The callback thus receives only the change since the last call, though Apply always
    // starts from the beginning.
    delta->SetMatrix(m_object->GetInverseTransform()->GetMatrix());
    delta->Concatenate(matrix);
    m_object->SetMatrix(matrix);
    if (OnTransformChanged) OnTransformChanged(delta);
}

void xMeshLabelTransformWidget::AskForValue(int x, int y, xViewWidget* view) {
    // The ball moves freely and has no single value to type.
    if (m_active == Ball) return;
    const Kind kind = Get(m_active).kind;
    const double ratio = view->devicePixelRatioF();
    // The mouse comes in device pixels counted from the bottom, the box wants Qt's pixels from the
    // top. At a ratio of 2 in a view 600 high, y = 200 becomes 500.
    const QPoint place(static_cast<int>(x / ratio), view->height() - static_cast<int>(y / ratio));
    // By the time a value is entered the mouse may have lit up another handle, so the handle and
    // the keys of the click are kept with the box.
    m_box = new TransformValueBox(view, place,
                                  kind == Turn    ? "°"
                                  : kind == Scale ? "%"
                                                  : "mm",
                                  [this, handle = m_active, view, keys = m_start.keys](double value) {
                                      if (!m_alive) return;
                                      Highlight(handle);
                                      // The start is taken anew, as the object may have changed
                                      // since the click.
                                      Begin(keys, view);
                                      Apply(value);
                                      Layout();
                                      if (OnTransformEnd && !TurnsItself()) OnTransformEnd();
                                      Highlight(-1);
                                  });
}

void xMeshLabelTransformWidget::ResetPivot() {
    if (!m_alive) return;
    xDocument::GetUndoManager()->PushPop(m_object, std::make_unique<xVisualObjectTransformUndo>(m_object),
                                         QObject::tr("Reset Center Of Rotation"), TUndoEvent::Refresh);
    m_object->InitializeOrigin();
    Layout();
    xDocument::GetDocumentState()->SceneRefresh();
}

void xMeshLabelTransformWidget::ResetRotation() {
    if (!m_alive) return;
    // Here only the handles' frame is turned back; the object stays and there is nothing to undo.
    if (m_reorientates) {
        m_turned->Identity();
        Layout();
        return xDocument::GetDocumentState()->SceneRefresh();
    }
    xDocument::GetUndoManager()->PushPop(m_object, std::make_unique<xVisualObjectTransformUndo>(m_object),
                                         QObject::tr("Reset Rotation"), TUndoEvent::Refresh);
    const vec3d center = Center();
    vtkNew<vtkTransform> then, now, placed;
    then->SetMatrix(m_made);
    // Takes over just the rotation, so the object's scaling and position don't enter the
    // correction.
    const auto turn = [](vtkTransform* from, vtkTransform* to) {
        double angle[4];
        from->GetOrientationWXYZ(angle);
        to->RotateWXYZ(angle[0], angle + 1);
    };
    turn(m_object->GetTransform(), now);
    // First the present rotation is undone, then the original one applied. With 30 degrees at
    // first and 80 now about the same axis, the object turns by -50 around its pivot.
    now->Inverse();
    now->PostMultiply();
    turn(then, now);
    placed->PostMultiply();
    placed->SetMatrix(m_object->GetTransform()->GetMatrix());
    placed->Translate((-center).data());
    placed->Concatenate(now->GetMatrix());
    placed->Translate(center.data());
    SetMatrix(placed->GetMatrix());
    xDocument::GetDocumentState()->SceneRefresh();
}

bool xMeshLabelTransformWidget::OnMouseMove(int x, int y, int, int, TModifierKeys, xViewWidget* view) {
    if (!m_alive || !view->IsViewMode3D()) return false;
    // A drag counts as moved only once the target differs from the last one, which is how the
    // release tells a click from a drag.
    if (!m_dragging) {
        Highlight(Find(x, y, view));
    } else if (const vec3d target = Target(x, y, view); distance(target, m_start.last) > 0) {
        Drag(target);
        xDocument::GetDocumentState()->SceneRefresh();
    }
    return m_active >= 0;
}

bool xMeshLabelTransformWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (!m_alive || !view->IsViewMode3D()) return false;
    delete m_box;
    const int found = Find(x, y, view);
    const bool scales = found >= 0 && Get(found).kind == Scale;
    // With a key held only scaling handles take the press, in the full form just for Shift or
    // Control alone; otherwise the press is left to others.
    if (keys != TModifierKeys::None &&
        !(scales && (m_light || keys == TModifierKeys::Shift || keys == TModifierKeys::Control)))
        return false;
    Highlight(found);
    if (found < 0) return false;
    Begin(keys, view);
    // Target reads the centre and the axis that Begin has just stored, and Begin reads the handle
    // set by Highlight, so this order matters.
    m_start.from = m_start.last = Target(x, y, view);
    return m_dragging = true;
}

bool xMeshLabelTransformWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys, xViewWidget* view) {
    // A release without a drag begun here is not taken.
    if (!std::exchange(m_dragging, false)) return false;
    if (m_alive) {
        m_label.Show({});
        // The drag is over by now, so the shapes can be rebuilt for a size that changed meanwhile.
        Layout();
        if (!m_start.moved && m_active == Ball && OnClicked)
            OnClicked();
        else if (!m_start.moved)
            AskForValue(x, y, view);
        else if (OnTransformEnd && !TurnsItself())
            OnTransformEnd();
    }
    xDocument::GetDocumentState()->SceneRefresh();
    return true;
}

bool xMeshLabelTransformWidget::OnMouseWheel(double, TModifierKeys, xViewWidget*) {
    delete m_box;
    return false;
}

void xMeshLabelTransformWidget::OnLeave(xViewWidget*) {
    // A drag keeps its handle when the mouse leaves, since the steps that follow depend on
    // m_active.
    if (!m_dragging) Highlight(-1);
}
