/*
 * Lets the user set, drag and take back the corners of a polygon on a plane that faces the camera,
 * and draws it with balls, a closed tube and a fill. The plane goes through the focal point and
 * follows the camera, while corners already set keep their places in the world. Changes to the
 * corners end in Update, which rebuilds the shapes, calls Changed and asks for a redraw.
 */
#include <vtkPoints.h>
#include <vtkProperty.h>

#include <cmath>

#include "VexelCAD/document/drawing/xGlobalSettings.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/library/holes/TriangulateOnPlaneContour.h"
#include "VexelCAD/tools/cutting/xMeshCutByAreaWidget.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;
using ml::vec3f;

namespace {

const xColor cornerColor(1, 0, 1), hoverColor = xGlobalSettings::CurveEditHoverColor, fillColor(1, 0, 1, 0.35f);
/// In pixels before scaling.
constexpr double cornerRadius = 4, tubeRadius = 1.2;

}  // namespace

PolygonOnView::PolygonOnView() {
    m_actors.Add(m_fill, fillColor)->GetProperty()->LightingOff();
    m_actors.Add(m_outline, cornerColor);
    m_actors.Add(m_balls, cornerColor);
    m_actors.Add(m_activeBall, hoverColor);
    static_cast<xActiveCameraEventSource&>(*xDocument::GetInputMode()).Register(this);
}

PolygonOnView::~PolygonOnView() {
    if (const auto& input = xDocument::GetInputMode()) static_cast<xActiveCameraEventSource&>(*input).Unregister(this);
}

void PolygonOnView::Clear() {
    m_points.clear();
    // An index into the corners, which Update would otherwise use on the empty list.
    m_active = -1;
    Update();
}

void PolygonOnView::SetInverted(bool inverted) {
    m_inverted = inverted;
    Update();
}

vec3d PolygonOnView::Place(int x, int y, xViewWidget* view) const {
    const vec3d under = view->DisplayToWorld(x, y);
    // Takes off what sticks out of the plane along its unit normal: with normal (0, 0, 1) and an
    // origin at z = 5, the point (2, 3, 9) becomes (2, 3, 5).
    return under - m_normal * dot(under - m_origin, m_normal);
}

int PolygonOnView::Find(int x, int y, xViewWidget* view) const {
    // Twice the radius of a ball, so 8 pixels before scaling. The limit shrinks with each corner
    // found, which leaves the nearest one; of two equally near the later wins.
    double nearest = 2 * cornerRadius * view->GetPixelRatio();
    int found = -1;
    for (std::size_t i = 0; i < m_points.size(); ++i) {
        const vec3d at = view->WorldToDisplay(m_points[i]);
        const double distance = std::hypot(at.x - x, at.y - y);
        if (distance > nearest) continue;
        nearest = distance;
        found = static_cast<int>(i);
    }
    return found;
}

bool PolygonOnView::OnMouseMove(int x, int y, int, int, TModifierKeys, xViewWidget* view) {
    if (!view->IsViewMode3D()) return false;
    if (!m_dragging) {
        // Redraws only when the mouse comes to another corner or leaves one.
        if (const int found = Find(x, y, view); std::exchange(m_active, found) != found) Update();
        return true;
    }
    const vec3d place = Place(x, y, view);
    if (m_active >= 0) {
        m_points[m_active] = place;
    } else {
        // A drag that holds no corner draws a freehand line, with corners more than 12 pixels
        // apart before scaling. A press that close to the last corner adds none either.
        if (!m_points.empty() && length(place - m_points.back()) <= 3 * cornerRadius * m_pixel) return true;
        m_points.push_back(place);
    }
    Update();
    return true;
}

bool PolygonOnView::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (!view->IsViewMode3D()) return false;
    // Place needs the plane and the pixel size of this view before the first corner is set.
    OnActiveCameraChange(nullptr, view);
    m_active = Find(x, y, view);
    m_dragging = true;
    // The press counts as a first move, so a click without a drag already sets a corner.
    return OnMouseMove(x, y, x, y, keys, view);
}

bool PolygonOnView::OnMouseLeftEndDrag(int, int, TModifierKeys, xViewWidget*) {
    return std::exchange(m_dragging, false);
}

bool PolygonOnView::OnMouseRightBeginDrag(int, int, TModifierKeys, xViewWidget* view) {
    // Without corners the press isn't taken, and is left to others.
    return view->IsViewMode3D() && !m_points.empty();
}

bool PolygonOnView::OnMouseRightEndDrag(int, int, TModifierKeys, xViewWidget*) {
    if (m_points.empty()) return false;
    m_points.pop_back();
    // The highlighted corner may be the one just removed.
    m_active = -1;
    Update();
    return true;
}

void PolygonOnView::OnActiveCameraChange(IxActiveCameraEvent*, xView* view) {
    xCameraInterface* const camera = view ? view->GetCamera() : nullptr;
    auto* const widget = dynamic_cast<xViewWidget*>(view);
    // Other views leave the last plane as it is. The height is divided by below, so it must not be
    // zero.
    if (!camera || !widget || !widget->IsViewMode3D() || widget->FrameSize().height() <= 0) return;
    m_origin = vec3d(camera->GetFocalPoint());
    m_normal = ml::normalized(vec3d(camera->GetViewPlaneNormal()));
    m_up = ml::normalized(vec3d(camera->GetViewUp()));
    m_right = ml::normalized(cross(m_up, m_normal));
    // The parallel scale is half the height of the view in the world. With 50, a height of 1000
    // and a ratio of 1, a pixel is 0.1 and a ball has a radius of 0.4.
    m_pixel = 2 * camera->GetParallelScale() / widget->FrameSize().height() * widget->GetPixelRatio();
    // Half the side of the square that stands for everything when inverted: it covers views up to
    // three times as wide as they are high.
    m_reach = 3 * camera->GetParallelScale();
    // The sizes in the world depend on the pixel, so the shapes are built again.
    if (!m_points.empty()) Update();
}

void PolygonOnView::Update() {
    shapes::SetBalls(m_balls, m_points, cornerRadius * m_pixel);
    shapes::SetBalls(m_activeBall, m_active < 0 ? std::vector<vec3d>() : std::vector{m_points[m_active]},
                     1.2 * cornerRadius * m_pixel);
    std::vector<vec3f> line;
    for (const vec3d& p : m_points) line.emplace_back(p);
    shapes::SetTube(m_outline, line, true, tubeRadius * m_pixel);

    m_fill->Initialize();
    // Fewer than three corners enclose nothing, and the fill stays empty.
    if (m_points.size() > 2) {
        vtkNew<vtkPoints> polygon, frame;
        for (const vec3d& p : m_points) polygon->InsertNextPoint(p.data());
        for (const auto& [right, up] : {std::pair{-1, -1}, {1, -1}, {1, 1}, {-1, 1}})
            frame->InsertNextPoint((m_origin + m_right * (right * m_reach) + m_up * (up * m_reach)).data());
        const xPolyDataPtr filled = MakePolyData();
        const vec3f normal(m_normal), origin(m_origin);
        // Inverted, the square is the outer contour and the polygon a hole in it.
        xMeshLibrary::TriangulateOnPlaneContour(
            m_inverted ? frame : polygon, m_inverted ? std::vector<vtkPoints*>{polygon} : std::vector<vtkPoints*>(),
            filled.get(), false, normal.data(), origin.data());
        m_fill->ShallowCopy(filled.get());
    }
    if (Changed) Changed();
    xDocument::GetDocumentState()->SceneRefresh();
}

void PolygonOnView::OnViewWidgetEvent(xView* view, TViewEvent event) {
    m_actors.OnViewWidgetEvent(view, event);
    if (event == TViewEvent::Repaint) OnActiveCameraChange(nullptr, view);
}
