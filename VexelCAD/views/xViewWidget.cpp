/*
 * Shows the scene through stacked renderers that share one parallel camera. Movements of the
 * camera are bundled by MoveCamera, after which OnCameraModified stores the projection and tells
 * listeners once. UpdateCamera may glide to its target, and fitting or zooming first brings a
 * running glide to its end. BeforeFrame adjusts the camera's distance and clipping range for the
 * scene without telling anybody. Events go to the input handler before the base widget, and marks,
 * grid and labels are painted over the finished picture.
 */
#include "VexelCAD/views/xViewWidget.h"

#include <vtkActor.h>
#include <vtkActorCollection.h>
#include <vtkCallbackCommand.h>
#include <vtkMapper.h>
#include <vtkMatrix4x4.h>
#include <vtkPlane.h>
#include <vtkPlaneCollection.h>
#include <vtkRenderWindow.h>
#include <vtkRenderer.h>

#include <QPainter>
#include <QQuaternion>
#include <QShowEvent>
#include <QSignalBlocker>
#include <algorithm>
#include <cmath>

#include "VexelCAD/document/drawing/xRenderer.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/views/PanoramaTool.h"
#include "VexelCAD/views/ViewInput.h"
#include "VexelCAD/views/picture/SoftwareGraphics.h"
#include "VexelCAD/views/xInfoOverlayCAD.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/IconColouring.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/xColorScheme.h"

using ml::vec3d;

namespace {

// A fitted scene gets a tenth more room than it needs.
constexpr double FitMargin = 1.1;
constexpr int GlideTime = 500, FocalTime = 200;  // ms
const QColor MarkColor(0, 255, 0);

vec3d Read(const double* v) {
    return vec3d(v);
}

QVector3D ToQt(const vec3d& v) {
    return {float(v.x), float(v.y), float(v.z)};
}

// fromDirection turns the z axis to the given direction. The camera looks along its own -z, so the
// direction is negated here, and Between reads it back by turning {0, 0, -1}.
QQuaternion Turn(const TCameraParams& camera) {
    return QQuaternion::fromDirection(-ToQt(Read(camera.direction)), ToQt(Read(camera.viewUp)));
}

/// Part of the way from one camera to the other: what is looked at goes straight there while the camera turns.
TCameraParams Between(const TCameraParams& a, const TCameraParams& b, double part) {
    const auto mix = [part](double from, double to) { return from + (to - from) * part; };
    // The points looked at are mixed instead of the positions, which would let the scene drift
    // aside while the camera turns.
    const vec3d from = Read(a.position) + Read(a.direction) * a.distance;
    const vec3d to = Read(b.position) + Read(b.direction) * b.distance;
    // Direction and up come from one rotation, so they stay perpendicular and of unit length all
    // the way.
    const QQuaternion turn = QQuaternion::slerp(Turn(a), Turn(b), float(part));
    const QVector3D ahead = turn.rotatedVector({0, 0, -1}), up = turn.rotatedVector({0, 1, 0});
    TCameraParams camera;
    camera.distance = mix(a.distance, b.distance);
    camera.parallelScale = mix(a.parallelScale, b.parallelScale);
    for (int i = 0; i < 3; ++i) {
        camera.direction[i] = ahead[i];
        camera.viewUp[i] = up[i];
        // The camera stands back from the mixed point. Halfway between points at x = 0 and x = 10,
        // with distances 100 and 300, it is 200 away from x = 5.
        camera.position[i] = mix(from[i], to[i]) - camera.direction[i] * camera.distance;
    }
    return camera;
}

/// Whether somebody would see the difference.
bool Differ(const TCameraParams& a, const TCameraParams& b) {
    const vec3d from = Read(a.position) + Read(a.direction) * a.distance;
    const vec3d to = Read(b.position) + Read(b.direction) * b.distance;
    // The limits are one hundredth of the scale, which is half the picture's height, and a turn of
    // about 0.8 degrees. A change of distance alone doesn't count, since with parallel rays it
    // alters no picture.
    return distance(from, to) > 0.01 * a.parallelScale || dot(Read(a.direction), Read(b.direction)) < 0.9999 ||
           dot(normalized(Read(a.viewUp)), normalized(Read(b.viewUp))) < 0.9999 ||
           std::abs(a.parallelScale - b.parallelScale) > 0.01 * a.parallelScale;
}

// `direction` is where the camera looks, so Top has -z. `up` must not be parallel to it, which is
// why the two vertical views take the y axis.
struct Orientation {
    vec3d up, direction;
};
Orientation Vectors(TViewOrientation orientation) {
    switch (orientation) {
        case TViewOrientation::Front:
            return {{0, 0, 1}, {0, 1, 0}};
        case TViewOrientation::Back:
            return {{0, 0, 1}, {0, -1, 0}};
        case TViewOrientation::Left:
            return {{0, 0, 1}, {-1, 0, 0}};
        case TViewOrientation::Right:
            return {{0, 0, 1}, {1, 0, 0}};
        case TViewOrientation::Top:
            return {{0, 1, 0}, {0, 0, -1}};
        default:
            return {{0, -1, 0}, {0, 0, 1}};
    }
}

/// Translucent surfaces in their true order take several passes, which the user may leave out.
struct DepthPeeling {
    bool use;
    int peels;
    double occlusionRatio;
};
/// The context is current.
const DepthPeeling& GetDepthPeelingParams() {
    // Read once, at the first frame, so later changes of the settings have no effect on the
    // running program.
    static const DepthPeeling params = [] {
        // A setting of 1 gives 100 peels and ratio 0, 100 gives 1 peel and ratio 0.1, and the
        // default of 50 gives 51 peels and about 0.05.
        const double quality = ReadFloatSetting("Rendering", "DEPTH_PEELING_QUALITY", 50) - 1;
        return DepthPeeling{ReadIntegerSetting("Rendering", "USE_DEPTH_PEELING", !IsSoftwareGraphics()) != 0,
                            qRound(100 - quality), quality / 990};
    }();
    return params;
}

/// As the user has chosen it for all views in space.
void ResetBackgroundColor(xRendererInterface& renderer) {
    const QColor low = SchemeColor("BackgroundStart", "41, 110, 179"), high = SchemeColor("BackgroundEnd", "8, 18, 28");
    renderer.SetBackground(low.redF(), low.greenF(), low.blueF());
    renderer.SetBackground2(high.redF(), high.greenF(), high.blueF());
}

/// The part of a line that clipping planes leave to be seen.
std::pair<double, double> Unclipped(vtkPlaneCollection* planes, const vec3d& start, const vec3d& direction) {
    // Intersects the half-spaces in which the planes' normals point, as a range of the line's
    // parameter beginning at 0. With height -10 and slope 1 the line is visible from 10 on. A line
    // that runs parallel to a plane on its clipped side gets the end -1, which makes the range
    // empty. Without planes all of the line remains.
    std::pair<double, double> part{0, std::numeric_limits<double>::max()};
    for (int i = 0; planes && i < planes->GetNumberOfItems(); ++i) {
        const vec3d normal(planes->GetItem(i)->GetNormal()), origin(planes->GetItem(i)->GetOrigin());
        const double height = dot(start - origin, normal), slope = dot(direction, normal);
        if (slope > 0)
            part.first = std::max(part.first, -height / slope);
        else if (slope < 0)
            part.second = std::min(part.second, -height / slope);
        else if (height < 0)
            part.second = -1;
    }
    return part;
}

}  // namespace

xViewWidget::xViewWidget(TViewMode mode, QWidget* parent)
    : QVTKWidgetCAD(parent),
      m_mode(mode),
      m_camera(std::make_unique<xCameraInterface>()),
      m_cameraCommand(vtkSmartPointer<vtkCallbackCommand>::New()),
      m_input(std::make_unique<ViewInput>(*this)) {
    // Comes before the observer, because OnCameraModified needs the scene's renderer, which is
    // made further down.
    m_camera->ParallelProjectionOn();
    m_cameraCommand->SetClientData(this);
    m_cameraCommand->SetCallback(
        [](vtkObject*, unsigned long, void* view, void*) { static_cast<xViewWidget*>(view)->OnCameraModified(); });
    m_camera->AddObserver(vtkCommand::ModifiedEvent, m_cameraCommand);
    // The glide runs over the part of the way from 0 to 1; UpdateCamera connects what is done with
    // it.
    m_glide.setStartValue(0.);
    m_glide.setEndValue(1.);
    m_glide.setDuration(GlideTime);
    m_glide.setEasingCurve(QEasingCurve::InOutQuad);
    m_focalEnd.setSingleShot(true);
    m_focalEnd.setInterval(FocalTime);
    m_focalEnd.callOnTimeout([this] {
        m_focal.reset();
        update();
    });

    renderWindow()->SetNumberOfLayers(static_cast<int>(m_renderers.size()));
    for (std::size_t layer = 0; layer < m_renderers.size(); ++layer) {
        auto renderer = std::make_unique<xRendererInterface>();
        // One camera for all layers keeps what is drawn in them aligned.
        renderer->SetActiveCamera(m_camera.get());
        renderer->SetLayer(static_cast<int>(layer));
        // The lowest layer alone brings a background; the ones above are drawn over its picture.
        if (layer == 0) {
            ResetBackgroundColor(*renderer);
            renderer->SetGradientBackground(IsViewMode3D());
            renderer->SetUseFXAA(true);
        } else {
            renderer->InteractiveOff();
        }
        renderWindow()->AddRenderer(renderer->GetVtkRenderer());
        m_renderers[layer] = std::move(renderer);
    }
}

xViewWidget::~xViewWidget() {
    // Sent while the renderers still exist, so that objects and tools can take their actors out.
    NotifyViewEvent(TViewEvent::Closed);
    // From here on a change of the camera must not call back into a view that is being taken
    // apart.
    m_camera->RemoveObserver(m_cameraCommand);
    // Releasing graphics resources needs this view's context to be current.
    makeCurrent();
    for (auto& renderer : m_renderers) {
        renderer->RemoveAllViewProps();
        renderWindow()->RemoveRenderer(renderer->GetVtkRenderer());
        renderer.reset();
    }
    doneCurrent();
}

xRendererInterface* xViewWidget::GetRenderer(TRenderingLayer layer) const {
    // A negative number becomes a huge one here, so a single comparison rejects it as well.
    const auto place = static_cast<std::size_t>(layer);
    return place < m_renderers.size() ? m_renderers[place].get() : nullptr;
}

xRendererInterface* xViewWidget::FindRenderer(vtkProp* actor) const {
    for (const auto& renderer : m_renderers)
        if (renderer && renderer->HasViewProp(actor)) return renderer.get();
    return nullptr;
}

// Returns false for a null actor, an unknown layer, or an actor that this layer already has. The
// surface properties apply to a vtkActor only; other props are added as they are.
bool xViewWidget::AddActor(vtkProp* actor, TRenderingLayer layer, TActorProperties properties, double diffuse,
                           bool glossy) const {
    xRendererInterface* const renderer = GetRenderer(layer);
    if (!actor || !renderer || renderer->HasViewProp(actor)) return false;
    if (vtkActor* const surface = vtkActor::SafeDownCast(actor))
        xRenderer::SetActorProperties(surface, properties, diffuse, glossy);
    renderer->AddViewProp(actor);
    return true;
}

bool xViewWidget::AddActor2D(vtkProp* actor, TRenderingLayer layer) const {
    xRendererInterface* const renderer = GetRenderer(layer);
    if (!actor || !renderer || renderer->HasViewProp(actor)) return false;
    renderer->AddActor2D(actor);
    return true;
}

// Takes the actor from the lowest layer that has it; false when none does.
bool xViewWidget::RemoveActor(vtkProp* actor) const {
    xRendererInterface* const renderer = FindRenderer(actor);
    if (!renderer) return false;
    renderer->RemoveViewProp(actor);
    return true;
}

// With a callback that function alone is told. Otherwise the document's objects hear of the event
// first, and then the tools that serve this view.
void xViewWidget::NotifyViewEvent(TViewEvent event, const std::function<void(xView*, TViewEvent)>& callback) {
    if (callback) return callback(this, event);
    xDocument* const document = xDocument::GetInstance();
    if (!document) return;
    // Objects may come or go while they are told.
    auto objects = document->GetVisualObjects();
    // Only the objects are left out for such a view; its tools are still told.
    if (!ShowsWorld()) objects.clear();
    for (const auto& object : objects) object->OnViewWidgetEvent(this, event);
    // Without an input mode, or on a layer without a tool, Serves is asked about null and has to
    // answer false, since the tool is used right after.
    const auto& input = xDocument::GetInputMode();
    for (const TToolLayer layer : TToolLayers::sLayers)
        if (xToolBase* const tool = input ? input->GetToolWidget(layer) : nullptr; PanoramaTool::Serves(*this, tool))
            tool->OnViewWidgetEvent(this, event);
}

// Hidden views skip the work, and showEvent makes up for it.
void xViewWidget::OnSceneRepaint(bool resetCamera, const std::function<void(xView*, TViewEvent)>& callback) {
    if (!isVisible()) return;
    // Objects may change their actors during this call, so the bounds are taken after it.
    NotifyViewEvent(TViewEvent::Repaint, callback);
    double bounds[6];
    if (resetCamera && IsViewMode3D() && ComputeVisiblePropBounds(bounds)) ResetCamera(bounds);
    Refresh();
}

void xViewWidget::OnSceneRefresh() {
    if (isVisible()) Refresh();
}

void xViewWidget::OnResetView(double zoom) {
    double bounds[6];
    if (!isVisible() || !ComputeVisiblePropBounds(bounds)) return;
    ResetCamera(bounds);
    // The zoom is relative to the fitted scale, so repeated calls with the same value don't add
    // up.
    if (zoom != 1) MoveCamera([&](xCameraInterface& camera) { camera.Zoom(zoom); });
    Refresh();
}

void xViewWidget::OnResetView(const double* bounds) {
    if (!isVisible()) return;
    ResetCamera(bounds);
    Refresh();
}

// False when nothing is visible, where VTK leaves the minimum above the maximum, and also for a
// single point. A flat scene such as {0, 0, 0, 5, 0, 5} counts, because one side with an extent is
// enough.
bool xViewWidget::ComputeVisiblePropBounds(double* bounds) const {
    GetRenderer(TRenderingLayer::Scene)->ComputeVisiblePropBounds(bounds);
    return bounds[0] <= bounds[1] && (bounds[0] < bounds[1] || bounds[2] < bounds[3] || bounds[4] < bounds[5]);
}

void xViewWidget::OnCameraModified() {
    // Set while a movement is under way; MoveCamera announces the result itself, and BeforeFrame
    // stays silent.
    if (m_moving) return;
    const double aspect = GetRenderer(TRenderingLayer::Scene)->GetTiledAspectRatio();
    vtkMatrix4x4* const matrix = m_camera->GetCompositeProjectionTransformMatrix(aspect, 0, 1);
    // Copied, since the matrix belongs to the camera, which reuses it.
    std::copy_n(matrix->GetData(), 16, m_projection.begin());
    const auto& input = xDocument::GetInputMode();
    if (input) input->NotifyActiveCameraChange(nullptr, this);
    Notify<std::function<void(xCameraInterface*)>>(m_camera.get());
}

// Bundles several settings into one notice, so that listeners don't see a new focal point with the
// old position. Calls must not be nested: the inner one would clear m_moving while the outer one
// is still setting values.
void xViewWidget::MoveCamera(const std::function<void(xCameraInterface&)>& move) {
    m_moving = true;
    move(*m_camera);
    m_moving = false;
    m_camera->Modified();
}

TCameraParams xViewWidget::GetCameraParams() const {
    TCameraParams p;
    std::copy_n(m_camera->GetPosition(), 3, p.position);
    std::copy_n(m_camera->GetDirectionOfProjection(), 3, p.direction);
    std::copy_n(m_camera->GetViewUp(), 3, p.viewUp);
    p.distance = m_camera->GetDistance();
    p.parallelScale = m_camera->GetParallelScale();
    return p;
}

void xViewWidget::SetCameraParams(const TCameraParams& p) {
    // The direction must have unit length, or the focal point wouldn't lie at the given distance.
    const vec3d position = Read(p.position), focus = position + Read(p.direction) * p.distance;
    MoveCamera([&](xCameraInterface& camera) {
        camera.SetFocalPoint(focus.x, focus.y, focus.z);
        camera.SetPosition(position.x, position.y, position.z);
        camera.SetViewUp(p.viewUp[0], p.viewUp[1], p.viewUp[2]);
        camera.SetParallelScale(p.parallelScale);
    });
}

// Jumping to the end time sends the last value, which puts the camera exactly on its target.
// Callers can then go on from there without a later step of the glide overwriting their change.
void xViewWidget::FinishGlide() {
    if (m_glide.state() == QVariantAnimation::Running) m_glide.setCurrentTime(GlideTime);
}

// Starts from wherever an interrupted glide left the camera. Without animation, in a hidden view,
// outside space or for an unnoticeable difference it jumps at once. `refresh` matters only for
// that jump, since a glide redraws at each step.
void xViewWidget::UpdateCamera(const TCameraParams& to, bool animate, bool refresh) {
    m_glide.stop();
    const TCameraParams from = GetCameraParams();
    if (!animate || !isVisible() || !IsViewMode3D() || !Differ(from, to)) {
        SetCameraParams(to);
        if (refresh) Refresh();
        return;
    }
    // Removes the function of the former glide, which would otherwise pull the camera towards its
    // old target as well.
    m_glide.disconnect(this);
    connect(&m_glide, &QVariantAnimation::valueChanged, this, [this, from, to](const QVariant& part) {
        // The last step takes the target itself, free of the rounding in the rotation's float
        // values.
        SetCameraParams(part.toDouble() < 1 ? Between(from, to, part.toDouble()) : to);
        Refresh();
    });
    m_glide.start();
}

void xViewWidget::SetViewOrientation(TViewOrientation orientation, bool animate) {
    const auto [up, direction] = Vectors(orientation);
    TCameraParams camera = GetCameraParams();
    // The point looked at and the distance stay; the camera moves around that point.
    const vec3d position = Read(m_camera->GetFocalPoint()) - direction * camera.distance;
    std::copy_n(position.data(), 3, camera.position);
    std::copy_n(direction.data(), 3, camera.direction);
    std::copy_n(up.data(), 3, camera.viewUp);
    UpdateCamera(camera, animate, true);
}

// Fits a box into the picture while keeping the direction of view. Null or void bounds change
// nothing.
void xViewWidget::ResetCamera(const double* bounds) {
    if (!bounds || bounds[0] > bounds[1]) return;
    FinishGlide();
    const vec3d up = normalized(Read(m_camera->GetViewUp())), depth = Read(m_camera->GetDirectionOfProjection());
    // The camera's up needn't be perpendicular to its direction, so the picture's own axes are
    // derived by cross products.
    const vec3d right = normalized(cross(depth, up)), top = cross(right, depth);
    const vec3d center((bounds[0] + bounds[1]) / 2, (bounds[2] + bounds[3]) / 2, (bounds[4] + bounds[5]) / 2);
    double across = 0, upwards = 0, size = 0;
    for (int corner = 0; corner < 8; ++corner) {
        // The bits of `corner` choose minimum or maximum for x, y and z: corner 5 is the maximum
        // of x, the minimum of y and the maximum of z. The box is symmetric about its centre, so
        // the largest product is half its extent and needs no absolute value.
        const vec3d p = vec3d(bounds[corner & 1], bounds[2 + (corner >> 1 & 1)], bounds[4 + (corner >> 2)]) - center;
        across = std::max(across, dot(p, right));
        upwards = std::max(upwards, dot(p, top));
        size = std::max(size, length(p));
    }
    const QSize frame = FrameSize();
    // The parallel scale is half the visible height, so the width is converted by the shape of the
    // frame. In 800 x 400 pixels, with 100 across and 30 upwards, 100 * 400 / 800 = 50 decides,
    // and the scale becomes 55.
    const double scale = FitMargin * std::max(upwards, across * frame.height() / frame.width());
    const vec3d position = center - depth * (10 * size);
    MoveCamera([&](xCameraInterface& camera) {
        camera.SetFocalPoint(center.x, center.y, center.z);
        camera.SetPosition(position.x, position.y, position.z);
        // A box without extent in the picture keeps the former scale, as zero would show nothing.
        if (scale > 0) camera.SetParallelScale(scale);
    });
}

// Keeps the place under the mouse where it is; a factor above 1 enlarges. If it lies 100 beside
// the focal point and the factor is 2, the same pixel shows the place at 50 after scaling, and the
// camera moves by the missing 50.
void xViewWidget::ZoomAt(int x, int y, double factor) {
    FinishGlide();
    const vec3d under = DisplayToWorld(x, y);
    // A movement of its own, because the second DisplayToWorld has to work with the new scale.
    MoveCamera([&](xCameraInterface& camera) { camera.SetParallelScale(camera.GetParallelScale() / factor); });
    const vec3d shift = under - DisplayToWorld(x, y);
    MoveCamera([&](xCameraInterface& camera) {
        const vec3d focus = Read(camera.GetFocalPoint()) + shift, position = Read(camera.GetPosition()) + shift;
        camera.SetFocalPoint(focus.x, focus.y, focus.z);
        camera.SetPosition(position.x, position.y, position.z);
    });
    Refresh();
}

void xViewWidget::StartZoom(int x, int y) {
    // Kept in the world, so that the mark follows its place while the scale changes.
    m_zoomAnchor = DisplayToWorld(x, y);
    update();
}

void xViewWidget::EndZoom() {
    if (!m_zoomAnchor) return;
    m_zoomAnchor.reset();
    update();
}

void xViewWidget::ShowFocal(const vec3d& point) {
    m_focal = point;
    // Starting again while the timer runs begins the time anew, so the point stays until 200 ms
    // after the last call.
    m_focalEnd.start();
    update();
}

vec3d xViewWidget::WorldToDisplay(const vec3d& point) const {
    xRendererInterface* const renderer = GetRenderer(TRenderingLayer::Scene);
    renderer->SetWorldPoint(point.x, point.y, point.z, 1);
    renderer->WorldToDisplay();
    return Read(renderer->GetDisplayPoint());
}

// A pixel stands for a whole line. The result is its point at the same depth in the picture as
// `depth`, or as the focal point without one.
vec3d xViewWidget::DisplayToWorld(double x, double y, const vec3d* depth) const {
    xRendererInterface* const renderer = GetRenderer(TRenderingLayer::Scene);
    const vec3d at = WorldToDisplay(depth ? *depth : Read(m_camera->GetFocalPoint()));
    renderer->SetDisplayPoint(x, y, at.z);
    renderer->DisplayToWorld();
    const double* const world = renderer->GetWorldPoint();
    // The renderer returns homogeneous coordinates, which have to be divided by the fourth.
    return world[3] == 0 ? Read(world) : Read(world) / world[3];
}

// Returns the nearest visible, pickable mesh on the ray through the pixel. An empty list means the
// actors of all layers, searched from the top one down. `point` is written only on a hit.
vtkActor* xViewWidget::Pick(int x, int y, const std::vector<vtkActor*>& among, vec3d& point) const {
    if (among.empty()) {
        // What is drawn over the rest is taken first.
        for (auto layer = m_renderers.rbegin(); layer != m_renderers.rend(); ++layer) {
            std::vector<vtkActor*> actors;
            vtkActorCollection* const shown = (*layer)->GetActors();
            vtkCollectionSimpleIterator each;
            shown->InitTraversal(each);
            while (vtkActor* const actor = shown->GetNextActor(each)) actors.push_back(actor);
            if (vtkActor* const found = actors.empty() ? nullptr : Pick(x, y, actors, point)) return found;
        }
        return nullptr;
    }
    const vec3d direction = Read(m_camera->GetDirectionOfProjection());
    // The ray begins well behind the camera, so that meshes close to it are met too. Its parameter
    // is a length in the world, since the direction has unit length.
    const vec3d start = DisplayToWorld(x, y) - direction * (2 * m_camera->GetDistance());
    double nearest = std::numeric_limits<double>::max();
    vtkActor* picked = nullptr;
    for (vtkActor* const actor : among) {
        auto* const mesh = actor->GetMapper() ? xPolyData::SafeDownCast(actor->GetMapper()->GetInput()) : nullptr;
        if (!mesh || !mesh->HasPointsPolys() || !actor->GetVisibility() || !actor->GetPickable()) continue;
        // The ray in the mesh's own frame keeps its parameter.
        vtkNew<vtkMatrix4x4> inverse;
        vtkMatrix4x4::Invert(actor->GetMatrix(), inverse);
        // The fourth component is 1 for the point and 0 for the direction, which therefore ignores
        // the translation. The direction isn't normalized afterwards: for a mesh scaled by 2 it
        // has half the length, so hits of different actors remain comparable.
        const double from[4]{start.x, start.y, start.z, 1}, along[4]{direction.x, direction.y, direction.z, 0};
        double meshFrom[4], meshAlong[4];
        inverse->MultiplyPoint(from, meshFrom);
        inverse->MultiplyPoint(along, meshAlong);
        // Clipping planes are given in the world, so the ray is cut there and not in the mesh's
        // frame. An actor whose visible part begins behind the nearest hit so far needs no search.
        const auto [first, last] = Unclipped(actor->GetMapper()->GetClippingPlanes(), start, direction);
        if (first >= std::min(last, nearest)) continue;
        const auto hit =
            mesh->polygon_tree()->first_hit({vec3d(meshFrom), vec3d(meshAlong)}, first, std::min(last, nearest));
        if (!hit) continue;
        nearest = hit.t;
        picked = actor;
    }
    if (picked) point = start + direction * nearest;
    return picked;
}

// Prepares renderers and camera for the next picture.
void xViewWidget::BeforeFrame() {
    // Set for each frame, so that a new choice of colours shows with the next picture.
    if (m_mode == TViewMode::View3D) ResetBackgroundColor(*m_renderers[0]);
    const auto& [peel, peels, occlusionRatio] = GetDepthPeelingParams();
    for (const auto& renderer : m_renderers) {
        renderer->SetUseDepthPeeling(peel);
        renderer->SetMaximumNumberOfPeels(peels);
        renderer->SetOcclusionRatio(occlusionRatio);
    }
    double bounds[6];
    const bool filled = ComputeVisiblePropBounds(bounds);
    // An empty scene with no least reach gives no measure, and the camera stays as it is.
    if (!filled && m_leastReach == 0) return;
    // Far enough away that all of the scene lies in front of the camera; with parallel rays that changes no picture.
    const vec3d focus = Read(m_camera->GetFocalPoint());
    double reach = std::max(1., m_leastReach);
    for (int corner = 0; filled && corner < 8; ++corner)
        reach = std::max(reach, distance(focus, vec3d(bounds[corner & 1], bounds[2 + (corner >> 1 & 1)],
                                                      bounds[4 + (corner >> 2)])));
    // The scene lies within `reach` of the focal point, hence between one and three times that
    // from the camera. For a reach of 50 the camera stands 100 away, the scene lies between 50 and
    // 150, and the clipping range of 25 to 200 leaves room on both sides.
    const vec3d position = focus - Read(m_camera->GetDirectionOfProjection()) * (2 * reach);
    // Without this, drawing a frame would itself be announced as a movement of the camera.
    m_moving = true;
    m_camera->SetPosition(position.x, position.y, position.z);
    m_camera->SetClippingRange(reach / 2, 4 * reach);
    m_moving = false;
}

bool xViewWidget::IsOverTool() const {
    return m_input->IsOverTool();
}

bool xViewWidget::event(QEvent* event) {
    // What the input handler has used doesn't reach the base widget.
    return m_input->Process(event) || QVTKWidgetCAD::event(event);
}

void xViewWidget::showEvent(QShowEvent* event) {
    QVTKWidgetCAD::showEvent(event);
    NotifyViewEvent(TViewEvent::Shown);
    // Catches up on repaints that were skipped while the view was hidden; the camera is kept.
    OnSceneRepaint(false, {});
}

void xViewWidget::hideEvent(QHideEvent* event) {
    QVTKWidgetCAD::hideEvent(event);
    NotifyViewEvent(TViewEvent::Hidden);
}

void xViewWidget::resizeEvent(QResizeEvent* event) {
    QVTKWidgetCAD::resizeEvent(event);
    renderWindow()->SetSize(FrameSize().width(), FrameSize().height());
    // The stored projection depends on the shape of the frame, so a new size is announced like a
    // movement.
    m_camera->Modified();
}

double xViewWidget::GetPixelRatio() const {
    constexpr int Designed = 1920;
    // Never less than the device's own ratio. If adjustWidth made 2880 of 1920 at a device ratio
    // of 2, the result would be 3.
    return devicePixelRatioF() * std::max(1., adjustWidth(Designed) / double(Designed));
}

QPointF xViewWidget::OnWidget(const vec3d& point) const {
    const vec3d at = WorldToDisplay(point);
    // From device pixels above the lower left corner to Qt's units below the upper left one. With
    // ratio 2 and height 400, the pixel (100, 200) becomes (50, 299).
    return {at.x / devicePixelRatioF(), height() - 1 - at.y / devicePixelRatioF()};
}

std::function<void(QPainter&, const xViewWidget&)> xViewWidget::PaintMarks;

void xViewWidget::paintEvent(QPaintEvent* event) {
    QVTKWidgetCAD::paintEvent(event);
    // Saves making a painter when there is nothing to draw.
    if (!m_zoomAnchor && !m_focal && !PaintMarks) return;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    if (PaintMarks) PaintMarks(painter, *this);
    if (m_zoomAnchor) {
        constexpr double inner = 20, outer = 40;
        const QPointF at = OnWidget(*m_zoomAnchor);
        painter.setPen(MarkColor);
        // Four strokes that leave the middle free, so that the anchor itself remains visible.
        for (const QPointF way : {QPointF(0, 1), QPointF(0, -1), QPointF(1, 0), QPointF(-1, 0)})
            painter.drawLine(at + way * inner, at + way * outer);
    }
    if (m_focal) {
        constexpr double radius = 7.5;
        painter.setPen(Qt::NoPen);
        painter.setBrush(MarkColor);
        painter.drawEllipse(OnWidget(*m_focal), radius, radius);
    }
}

x3DViewWidget::x3DViewWidget(QWidget* parent, TViewMode mode) : xViewWidget(mode, parent) {
    // Further views in space have neither labels nor grid, and m_info stays null, which event and
    // paintEvent check.
    if (mode != TViewMode::View3D) return;
    m_info = std::make_unique<xInfoOverlayCAD>(*this);
    m_grid = std::make_unique<GridLines>(*this);
}

x3DViewWidget::~x3DViewWidget() = default;

/// Labels don't catch the clicks of whoever measures what lies below them.
bool x3DViewWidget::event(QEvent* event) {
    // Labels come before the input handler. While a guest is set they are passed over, and the
    // event goes on to the view.
    return (m_info && !ViewInput::Guest && m_info->Process(*event)) || xViewWidget::event(event);
}

void x3DViewWidget::paintEvent(QPaintEvent* event) {
    xViewWidget::paintEvent(event);
    if (!m_info) return;
    QPainter painter(this);
    // The grid is painted first, so that the labels lie over it.
    PaintGrid(painter);
    m_info->Paint(painter);
}

void x3DViewWidget::PaintGrid(QPainter& painter) const {
    xCameraInterface& camera = *GetCamera();
    const vec3d up = normalized(Read(camera.GetViewUp()));
    GridLines::Sight sight;
    sight.centre = ToQt(Read(camera.GetFocalPoint()));
    sight.right = ToQt(cross(Read(camera.GetDirectionOfProjection()), up));
    sight.up = ToQt(up);
    // Gives the grid positions on the widget, the same coordinates in which the painter draws.
    sight.project = [&](const QVector3D& place) { return OnWidget({place.x(), place.y(), place.z()}); };
    GridLines::Paint(painter, sight);
}
