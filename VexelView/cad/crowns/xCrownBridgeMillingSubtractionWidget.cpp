/*
 * Turns a curve drawn in a plane into the path of a milling tool and previews the result. Begin()
 * sets the plane, which the camera, the sampling and the clicks then share. When the curve reports
 * a change, Update() takes the path from Way() and the tool from Tool(), and rebuilds the shown
 * surface and the marks at tight bends. The Subtract button asks for both again and hands them to
 * the Subtracted callback.
 */
#include "VexelView/cad/crowns/xCrownBridgeMillingSubtractionWidget.h"

#include <algorithm>
#include <cmath>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/views/xViewWidget.h"
#include "foundation/widgets/xError.h"

using ml::vec3d;

xCrownBridgeMillingSubtractionWidget::xCrownBridgeMillingSubtractionWidget(xMeshLabel*)
    : m_curve(this, false, xColor(0.2f, 0.8f, 0.2f)) {
    m_actors.Add(m_surface, xColor(0.75f, 0.75f, 0.75f));
    m_actors.Add(m_tight, xColor(1, 0, 0));
    m_parts.Add(m_actors, m_curve);
    m_curve.Changed = [this] { Update(); };
    m_curve.Released = [this] { Update(); };
    for (auto* const one :
         {&m_params.Diameter, &m_params.FlatPercentage, &m_params.Depth, &m_params.Angle, &m_params.Offset})
        one->ChangedCallback = [this](float, float) { Update(); };
    Bind(m_params.Clear, [this] { Clear(); });
    Bind(m_params.NormalToPoints, [this] { LookAlong(); });
    Bind(m_params.Subtract, [this] {
        const milling::path way = Way();
        // A path needs two points to have a direction, so with fewer the user is told and
        // Subtracted isn't called.
        if (way.curve.size() < 2)
            xError::ShowError(QObject::tr("Milling mesh has to be defined first!"), QObject::tr("Error"));
        else if (Subtracted)
            Subtracted(way, Tool());
    });
    SetHint(QObject::tr("The tool mills what lies on the left of the curve, in the direction in which it is drawn."));
}

void xCrownBridgeMillingSubtractionWidget::Begin(const vec3d& origin, const vec3d& direction, double size) {
    m_origin = origin;
    // Unit length matters: Way() uses dot products with this vector as distances, and LookAlong()
    // scales it to the distance of the camera.
    m_direction = normalized(direction);
    m_size = size;
    m_curve.SetNormal(m_direction);
    LookAlong();
}

void xCrownBridgeMillingSubtractionWidget::LookAlong() {
    auto* const view = dynamic_cast<xViewWidget*>(xDocument::GetViewLayout()->GetView(TViewMode::View3D));
    if (!view) return;
    constexpr double Distance = 200;
    TCameraParams camera;
    // The y axis serves as up unless the direction is within about 26 degrees of it, where too
    // little of it would remain after the projection; then z does.
    const vec3d up = std::abs(m_direction.y) < 0.9 ? vec3d(0, m_direction.z < 0 ? -1 : 1, 0) : vec3d(0, 0, 1);
    // Takes out the part of up that runs along the direction, so the two are perpendicular.
    // Direction (0, 0.6, 0.8) turns up (0, 1, 0) into (0, 0.64, -0.48), normalized (0, 0.8, -0.6).
    const vec3d across = normalized(up - m_direction * dot(up, m_direction));
    for (int k = 0; k < 3; ++k) {
        camera.position[k] = m_origin[k] + Distance * m_direction[k];
        camera.direction[k] = -m_direction[k];
        camera.viewUp[k] = across[k];
    }
    camera.distance = Distance;
    camera.parallelScale = 0.55 * m_size;
    view->UpdateCamera(camera, false, true);
}

void xCrownBridgeMillingSubtractionWidget::Clear() {
    m_curve.Clear();
}

milling::path xCrownBridgeMillingSubtractionWidget::Way() const {
    constexpr double Step = 0.1;
    const auto& points = m_curve.GetPoints();
    double way = 0;
    for (std::size_t i = 1; i < points.size(); ++i) way += length(points[i] - points[i - 1]);
    // The count comes from the straight distances between the points: a length of 5 gives 50
    // samples, and a very short or empty curve still asks for two. The tool moves against
    // m_direction, hence the minus.
    milling::path along{m_curve.Sample(std::max(2, static_cast<int>(way / Step))), ml::vec3f(-m_direction)};
    // Points that were moved freely have left the plane.
    for (ml::vec3f& p : along.curve) p = ml::vec3f(vec3d(p) - m_direction * dot(vec3d(p) - m_origin, m_direction));
    return along;
}

TMillingSubtractorParams xCrownBridgeMillingSubtractionWidget::Tool() const {
    // The values are matched by position alone and all are floats, so a swap here would still
    // compile.
    return {m_params.Depth.Value,          m_params.Diameter.Value,  m_params.Angle.Value,
            m_params.FlatPercentage.Value, m_params.Roundness.Value, m_params.Offset.Value};
}

void xCrownBridgeMillingSubtractionWidget::Update() {
    const milling::path way = Way();
    // Copied into the existing object, because m_actors was given m_surface in the constructor and
    // goes on showing it.
    m_surface->ShallowCopy(milling::MakeSurface(way, Tool()).get());
    std::vector<vec3d> tight;
    for (const auto& bend : milling::FindTightBends(way, Tool()))
        for (const ml::vec3f& p : bend) tight.emplace_back(p);
    shapes::SetBalls(m_tight, tight, 0.2);
    xDocument::GetDocumentState()->SceneRefresh();
}

/// A click beside the curve makes it longer, at the end that is nearer.
bool xCrownBridgeMillingSubtractionWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (xWidget::OnMouseLeftBeginDrag(x, y, keys, view)) return true;
    if (m_params.DisablePointAddition.Value || keys != TModifierKeys::None || !view->IsViewMode3D()) return false;
    const vec3d look = normalized(vec3d(view->GetCamera()->GetDirectionOfProjection()));
    const double across = dot(look, m_direction);
    // This is the cosine between the line of sight and the normal. Below 0.1 the plane is seen
    // almost edge-on, and the division below would throw the new point far away.
    if (std::abs(across) < 0.1) return false;
    const vec3d under = view->DisplayToWorld(x, y, &m_origin);
    // Slides the point along the line of sight into the plane of the curve. If it is 4 above the
    // plane and across is -0.8, it moves -4 / -0.8 = 5 along look, which lowers it by 4.
    m_curve.Extend(under + look * (dot(m_origin - under, m_direction) / across));
    return true;
}
