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
#include <QShowEvent>
#include <QSignalBlocker>
#include <cmath>

#include "VexelCAD/document/drawing/xRenderer.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/views/ViewInput.h"
#include "VexelCAD/views/xInfoOverlayCAD.h"
#include "foundation/widgets/xColorScheme.h"

using ml::vec3d;

namespace {

constexpr double FitMargin = 1.1;

vec3d Read(const double* v) {
    return vec3d(v);
}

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

/// The part of a line that clipping planes leave to be seen.
std::pair<double, double> Unclipped(vtkPlaneCollection* planes, const vec3d& start, const vec3d& direction) {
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
    m_camera->ParallelProjectionOn();
    m_cameraCommand->SetClientData(this);
    m_cameraCommand->SetCallback(
        [](vtkObject*, unsigned long, void* view, void*) { static_cast<xViewWidget*>(view)->OnCameraModified(); });
    m_camera->AddObserver(vtkCommand::ModifiedEvent, m_cameraCommand);

    renderWindow()->SetNumberOfLayers(static_cast<int>(m_renderers.size()));
    for (std::size_t layer = 0; layer < m_renderers.size(); ++layer) {
        auto renderer = std::make_unique<xRendererInterface>();
        renderer->SetActiveCamera(m_camera.get());
        renderer->SetLayer(static_cast<int>(layer));
        if (layer == 0) {
            const QColor low(41, 70, 100), high(8, 18, 28);
            renderer->SetBackground(low.redF(), low.greenF(), low.blueF());
            renderer->SetBackground2(high.redF(), high.greenF(), high.blueF());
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
    NotifyViewEvent(TViewEvent::Closed);
    m_camera->RemoveObserver(m_cameraCommand);
    makeCurrent();
    for (auto& renderer : m_renderers) {
        renderer->RemoveAllViewProps();
        renderWindow()->RemoveRenderer(renderer->GetVtkRenderer());
        renderer.reset();
    }
    doneCurrent();
}

xRendererInterface* xViewWidget::GetRenderer(TRenderingLayer layer) const {
    const auto place = static_cast<std::size_t>(layer);
    return place < m_renderers.size() ? m_renderers[place].get() : nullptr;
}

xRendererInterface* xViewWidget::FindRenderer(vtkProp* actor) const {
    for (const auto& renderer : m_renderers)
        if (renderer && renderer->HasViewProp(actor)) return renderer.get();
    return nullptr;
}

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

bool xViewWidget::RemoveActor(vtkProp* actor) const {
    xRendererInterface* const renderer = FindRenderer(actor);
    if (!renderer) return false;
    renderer->RemoveViewProp(actor);
    return true;
}

void xViewWidget::NotifyViewEvent(TViewEvent event, const std::function<void(xView*, TViewEvent)>& callback) {
    if (callback) return callback(this, event);
    xDocument* const document = xDocument::GetInstance();
    if (!document || !ShowsWorld()) return;
    // Objects may come or go while they are told.
    const auto objects = document->GetVisualObjects();
    for (const auto& object : objects) object->OnViewWidgetEvent(this, event);
    const auto& input = xDocument::GetInputMode();
    for (const TToolLayer layer : TToolLayers::sLayers)
        if (xToolBase* const tool = input ? input->GetToolWidget(layer) : nullptr) tool->OnViewWidgetEvent(this, event);
}

void xViewWidget::OnSceneRepaint(bool resetCamera, const std::function<void(xView*, TViewEvent)>& callback) {
    if (!isVisible()) return;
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
    if (zoom != 1) MoveCamera([&](xCameraInterface& camera) { camera.Zoom(zoom); });
    Refresh();
}

void xViewWidget::OnResetView(const double* bounds) {
    if (!isVisible()) return;
    ResetCamera(bounds);
    Refresh();
}

bool xViewWidget::ComputeVisiblePropBounds(double* bounds) const {
    GetRenderer(TRenderingLayer::Scene)->ComputeVisiblePropBounds(bounds);
    return bounds[0] <= bounds[1] && (bounds[0] < bounds[1] || bounds[2] < bounds[3] || bounds[4] < bounds[5]);
}

void xViewWidget::OnCameraModified() {
    if (m_moving) return;
    const double aspect = GetRenderer(TRenderingLayer::Scene)->GetTiledAspectRatio();
    vtkMatrix4x4* const matrix = m_camera->GetCompositeProjectionTransformMatrix(aspect, 0, 1);
    std::copy_n(matrix->GetData(), 16, m_projection.begin());
    const auto& input = xDocument::GetInputMode();
    if (input) input->NotifyActiveCameraChange(nullptr, this);
    Notify<std::function<void(xCameraInterface*)>>(m_camera.get());
}

void xViewWidget::MoveCamera(const std::function<void(xCameraInterface&)>& move) {
    m_moving = true;
    move(*m_camera);
    m_moving = false;
    m_camera->Modified();
}

void xViewWidget::UpdateCamera(const TCameraParams& p, bool, bool refresh) {
    const vec3d position = Read(p.position), focus = position + Read(p.direction) * p.distance;
    MoveCamera([&](xCameraInterface& camera) {
        camera.SetFocalPoint(focus.x, focus.y, focus.z);
        camera.SetPosition(position.x, position.y, position.z);
        camera.SetViewUp(p.viewUp[0], p.viewUp[1], p.viewUp[2]);
        camera.SetParallelScale(p.parallelScale);
    });
    if (refresh) Refresh();
}

void xViewWidget::SetViewOrientation(TViewOrientation orientation) {
    const auto [up, direction] = Vectors(orientation);
    MoveCamera([&, up = up, direction = direction](xCameraInterface& camera) {
        const vec3d position = Read(camera.GetFocalPoint()) - direction * camera.GetDistance();
        camera.SetPosition(position.x, position.y, position.z);
        camera.SetViewUp(up.x, up.y, up.z);
    });
    Refresh();
}

void xViewWidget::ResetCamera(const double* bounds) {
    if (!bounds || bounds[0] > bounds[1]) return;
    const vec3d up = normalized(Read(m_camera->GetViewUp())), depth = Read(m_camera->GetDirectionOfProjection());
    const vec3d right = normalized(cross(depth, up)), top = cross(right, depth);
    const vec3d center((bounds[0] + bounds[1]) / 2, (bounds[2] + bounds[3]) / 2, (bounds[4] + bounds[5]) / 2);
    double across = 0, upwards = 0, size = 0;
    for (int corner = 0; corner < 8; ++corner) {
        const vec3d p = vec3d(bounds[corner & 1], bounds[2 + (corner >> 1 & 1)], bounds[4 + (corner >> 2)]) - center;
        across = std::max(across, dot(p, right));
        upwards = std::max(upwards, dot(p, top));
        size = std::max(size, length(p));
    }
    const QSize frame = FrameSize();
    const double scale = FitMargin * std::max(upwards, across * frame.height() / frame.width());
    const vec3d position = center - depth * (10 * size);
    MoveCamera([&](xCameraInterface& camera) {
        camera.SetFocalPoint(center.x, center.y, center.z);
        camera.SetPosition(position.x, position.y, position.z);
        if (scale > 0) camera.SetParallelScale(scale);
    });
}

void xViewWidget::ZoomAt(int x, int y, double factor) {
    const vec3d under = DisplayToWorld(x, y);
    MoveCamera([&](xCameraInterface& camera) { camera.SetParallelScale(camera.GetParallelScale() / factor); });
    const vec3d shift = under - DisplayToWorld(x, y);
    MoveCamera([&](xCameraInterface& camera) {
        const vec3d focus = Read(camera.GetFocalPoint()) + shift, position = Read(camera.GetPosition()) + shift;
        camera.SetFocalPoint(focus.x, focus.y, focus.z);
        camera.SetPosition(position.x, position.y, position.z);
    });
    Refresh();
}

vec3d xViewWidget::WorldToDisplay(const vec3d& point) const {
    xRendererInterface* const renderer = GetRenderer(TRenderingLayer::Scene);
    renderer->SetWorldPoint(point.x, point.y, point.z, 1);
    renderer->WorldToDisplay();
    return Read(renderer->GetDisplayPoint());
}

vec3d xViewWidget::DisplayToWorld(double x, double y, const vec3d* depth) const {
    xRendererInterface* const renderer = GetRenderer(TRenderingLayer::Scene);
    const vec3d at = WorldToDisplay(depth ? *depth : Read(m_camera->GetFocalPoint()));
    renderer->SetDisplayPoint(x, y, at.z);
    renderer->DisplayToWorld();
    const double* const world = renderer->GetWorldPoint();
    return world[3] == 0 ? Read(world) : Read(world) / world[3];
}

vtkActor* xViewWidget::Pick(int x, int y, const std::vector<vtkActor*>& among, vec3d& point) const {
    std::vector<vtkActor*> actors = among;
    if (actors.empty()) {
        vtkActorCollection* const shown = GetRenderer(TRenderingLayer::Scene)->GetActors();
        vtkCollectionSimpleIterator each;
        shown->InitTraversal(each);
        while (vtkActor* const actor = shown->GetNextActor(each)) actors.push_back(actor);
    }
    const vec3d direction = Read(m_camera->GetDirectionOfProjection());
    const vec3d start = DisplayToWorld(x, y) - direction * (2 * m_camera->GetDistance());
    double nearest = std::numeric_limits<double>::max();
    vtkActor* picked = nullptr;
    for (vtkActor* const actor : actors) {
        auto* const mesh = actor->GetMapper() ? xPolyData::SafeDownCast(actor->GetMapper()->GetInput()) : nullptr;
        if (!mesh || !mesh->HasPointsPolys() || !actor->GetVisibility() || !actor->GetPickable()) continue;
        // The ray in the mesh's own frame keeps its parameter.
        vtkNew<vtkMatrix4x4> inverse;
        vtkMatrix4x4::Invert(actor->GetMatrix(), inverse);
        const double from[4]{start.x, start.y, start.z, 1}, along[4]{direction.x, direction.y, direction.z, 0};
        double meshFrom[4], meshAlong[4];
        inverse->MultiplyPoint(from, meshFrom);
        inverse->MultiplyPoint(along, meshAlong);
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

void xViewWidget::BeforeFrame() {
    double bounds[6];
    if (!ComputeVisiblePropBounds(bounds)) return;
    // Far enough away that all of the scene lies in front of the camera; with parallel rays that changes no picture.
    const vec3d focus = Read(m_camera->GetFocalPoint());
    double reach = 1;
    for (int corner = 0; corner < 8; ++corner)
        reach = std::max(reach, distance(focus, vec3d(bounds[corner & 1], bounds[2 + (corner >> 1 & 1)],
                                                      bounds[4 + (corner >> 2)])));
    const vec3d position = focus - Read(m_camera->GetDirectionOfProjection()) * (2 * reach);
    m_moving = true;
    m_camera->SetPosition(position.x, position.y, position.z);
    m_camera->SetClippingRange(reach / 2, 4 * reach);
    m_moving = false;
}

bool xViewWidget::event(QEvent* event) {
    return m_input->Process(event) || QVTKWidgetCAD::event(event);
}

void xViewWidget::showEvent(QShowEvent* event) {
    QVTKWidgetCAD::showEvent(event);
    NotifyViewEvent(TViewEvent::Shown);
    OnSceneRepaint(false, {});
}

void xViewWidget::hideEvent(QHideEvent* event) {
    QVTKWidgetCAD::hideEvent(event);
    NotifyViewEvent(TViewEvent::Hidden);
}

void xViewWidget::resizeEvent(QResizeEvent* event) {
    QVTKWidgetCAD::resizeEvent(event);
    renderWindow()->SetSize(FrameSize().width(), FrameSize().height());
    m_camera->Modified();
}

x3DViewWidget::x3DViewWidget(QWidget* parent, TViewMode mode) : xViewWidget(mode, parent) {
    if (mode == TViewMode::View3D) m_info = std::make_unique<xInfoOverlayCAD>(*this);
}

x3DViewWidget::~x3DViewWidget() = default;

void x3DViewWidget::paintEvent(QPaintEvent* event) {
    xViewWidget::paintEvent(event);
    if (!m_info) return;
    QPainter painter(this);
    PaintGrid(painter);
    m_info->Paint(painter);
}

double x3DViewWidget::sGridSpacing = 0;

/// The rays of the view are parallel, so a plane that faces the viewer has the same lines at any depth.
void x3DViewWidget::PaintGrid(QPainter& painter) const {
    constexpr double leastStep = 3;  // pixels
    const double step = sGridSpacing * height() / (2 * GetCamera()->GetParallelScale());
    if (step < leastStep) return;
    painter.setPen(QColor(170, 255, 255, 90));
    const QPointF middle = QRectF(rect()).center();
    for (double x = std::fmod(middle.x(), step); x < width(); x += step) painter.drawLine(QLineF(x, 0, x, height()));
    for (double y = std::fmod(middle.y(), step); y < height(); y += step) painter.drawLine(QLineF(0, y, width(), y));
}
