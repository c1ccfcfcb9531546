/*
 * Works in two stages: Cut intersects the mesh with the view's plane in the object's own frame,
 * and CameraUpdate projects the result to pixels for a 2D actor. Refresh joins them and skips the
 * cut while plane and mesh are unchanged. Events from the view go through Update, which does
 * nothing but remember staleness while the outline is not shown; the getters call Refresh directly
 * and so cut even then. A camera change needs only the second stage.
 */
#include "VexelCAD/document/drawing/x2DRepresentation.h"

#include <vtkActor2D.h>
#include <vtkPlane.h>
#include <vtkPolyDataMapper2D.h>
#include <vtkProperty2D.h>
#include <vtkTransform.h>

#include "VexelCAD/document/drawing/LineMappers.h"
#include "VexelCAD/document/drawing/cut_edges.h"
#include "VexelCAD/document/drawing/dashes.h"
#include "VexelCAD/document/drawing/xRendererInterface.h"
#include "VexelCAD/library/ml/parallel.h"

x2DRepresentation::x2DRepresentation(xView* view, xPolyData* mesh, vtkTransform* slice, vtkTransform* inverse,
                                     TPlaneShift shift)
    : m_view(view),
      m_mesh(mesh),
      m_transform(slice),
      m_inverse(inverse),
      m_shift(shift),
      m_slice(MakePolyData()),
      m_projected(MakePolyData()),
      m_mapper(MakeLineMapper2D()),
      m_actor(vtkSmartPointer<vtkActor2D>::New()) {
    m_mapper->ScalarVisibilityOff();
    m_mapper->SetInputData(m_projected.get());
    m_actor->SetMapper(m_mapper);
    m_actor->PickableOff();
    m_actor->GetProperty()->SetColor(1, 0, 0);
    // Two pixels at a ratio of 1, four at a ratio of 2, so that the line looks equally wide on
    // dense screens.
    m_actor->GetProperty()->SetLineWidth(static_cast<float>(2 * view->GetPixelRatio()));
    // Both lambdas are registered under `this`, the key by which the destructor removes them.
    view->RegisterLambda(this, [this](vtkPlane*) { Update(false); });
    view->RegisterLambda(this, [this](xCameraInterface*) {
        if (IsShown()) CameraUpdate();
    });
}

x2DRepresentation::~x2DRepresentation() {
    // The lambdas capture `this`, so none may be called once the object is gone.
    m_view->UnregisterLambda(this);
    RemoveActor();
}

bool x2DRepresentation::IsShown() const {
    return !m_suspended && m_actor->GetVisibility() && m_view->GetVisibility();
}

void x2DRepresentation::Update(bool force) {
    // Noted even while hidden, so that the next Refresh makes up for it.
    if (force) m_stale = true;
    if (IsShown()) Refresh();
}

void x2DRepresentation::InputModified(T2DRepresentationMeshModified state) {
    // Any state other than Suspended lifts an earlier suspension. Deferred cuts nothing here: it
    // waits for the next event or getter.
    m_suspended = state == T2DRepresentationMeshModified::Suspended;
    m_stale = true;
    if (state == T2DRepresentationMeshModified::Changed) Update(true);
}

void x2DRepresentation::OnViewWidgetEvent(TViewEvent event, TRenderingLayer layer) {
    switch (event) {
        case TViewEvent::Shown:
            m_view->AddActor2D(m_actor, layer);
            return Update(false);
        case TViewEvent::Hidden:
            return Update(false);
        case TViewEvent::Repaint:
            // Only a newly added actor needs an update, so ordinary repaints do not repeat the
            // work.
            if (m_view->AddActor2D(m_actor, layer)) Update(false);
            return;
        case TViewEvent::Closed:
            return RemoveActor();
    }
}

void x2DRepresentation::RemoveActor() const {
    m_view->RemoveActor(m_actor);
}

void x2DRepresentation::SetColorOpacity(const xColor& color, double opacity) {
    const xColor shown = m_invertColor && m_shift != TPlaneShift::None ? xColor(1, 1, 1) : color;
    m_actor->GetProperty()->SetColor(shown.red, shown.green, shown.blue);
    m_actor->GetProperty()->SetOpacity(opacity);
}

void x2DRepresentation::SetInvertColorUpperLowerRepresentation(bool invert, const xColor& color, double opacity) {
    m_invertColor = invert;
    SetColorOpacity(color, opacity);
}

void x2DRepresentation::SetVisibility(bool visible) {
    if (m_actor->GetVisibility() == static_cast<int>(visible)) return;
    m_actor->SetVisibility(visible);
    // Catches up on plane and mesh changes that were passed over while the actor was invisible.
    if (visible) Update(false);
}

xPolyData* x2DRepresentation::GetSlice() {
    Refresh();
    return m_slice.get();
}

xPolyData* x2DRepresentation::GetSliceProjected() {
    Refresh();
    return m_projected.get();
}

// Looks through all points; of equally near ones the first wins. Pixels count from the lower left
// corner, as VTK's display coordinates do.
vtkIdType x2DRepresentation::FindClosestPoint(int x, int y) {
    const auto points = GetSliceProjected()->Points();
    const auto distance = [&](const ml::vec3f& p) { return std::hypot(p.x - x, p.y - y); };
    const auto nearest = std::min_element(points.begin(), points.end(), [&](const ml::vec3f& a, const ml::vec3f& b) {
        return distance(a) < distance(b);
    });
    return nearest == points.end() ? -1 : nearest - points.begin();
}

std::optional<x2DRepresentation::Plane> x2DRepresentation::GetCurrentPlane() const {
    vtkPlane* plane = m_view->GetPlane();
    if (!plane) return {};
    Plane current{ml::vec3d(plane->GetNormal()), ml::vec3d(plane->GetOrigin())};
    const double shift = 1.1 * m_view->GetSliceSpacing();
    if (m_shift == TPlaneShift::Along) current.origin += shift * current.normal;
    if (m_shift == TPlaneShift::Against) current.origin -= shift * current.normal;
    return current;
}

void x2DRepresentation::Refresh() {
    const auto plane = GetCurrentPlane();
    if (!plane) {
        m_slice->InitializeMesh();
        // Forgotten, so that the next plane counts as new even if it equals the last one.
        m_cutPlane.reset();
        return CameraUpdate();
    }
    constexpr double Tiny = 1e-5;
    // The old cut holds if the normals are parallel, point the same way, and the origin has not
    // moved along the normal. Sliding the origin within the plane changes nothing: from (0, 0, 3)
    // to (7, 0, 3) the last term is 0, but to (0, 0, 4) it is 1.
    if (!m_stale && m_cutPlane && ml::length(ml::cross(m_cutPlane->normal, plane->normal)) < Tiny &&
        ml::dot(m_cutPlane->normal, plane->normal) > 0 &&
        std::abs(ml::dot(m_cutPlane->origin - plane->origin, plane->normal)) < Tiny)
        return;
    m_cutPlane = plane;
    m_stale = false;
    Cut(*plane);
    CameraUpdate();
}

// Moves the plane into the object's frame instead of moving every point into the world. The signed
// distance of a point p is then n * p + d: for a plane at z = 3 facing +z, d is -3 and a point at
// z = 5 gets 2. An empty mesh yields an empty outline.
void x2DRepresentation::Cut(const Plane& plane) {
    const auto points = m_mesh->Points();
    const auto triangles = m_mesh->Triangles();
    if (points.empty() || triangles.empty()) return m_slice->InitializeMesh();
    ml::vec3d normal, origin;
    m_inverse->TransformNormal(plane.normal.data(), normal.data());
    m_inverse->TransformPoint(plane.origin.data(), origin.data());
    const ml::vec3f n(normal);
    const float d = static_cast<float>(-ml::dot(normal, origin));
    // Kept as a member so that repeated cuts can reuse its memory.
    m_distances.resize(points.size());
    // A point exactly on the plane would leave a gap in the outline.
    constexpr float Beside = 0.00034526698f;
    // Each index writes only its own element, so the loop needs no lock.
    ml::alg::parallel_for(static_cast<long>(points.size()), [&](long i) {
        const float distance = ml::dot(n, points[i]) + d;
        m_distances[i] = distance == 0 ? Beside : distance;
    });
    // Dash needs the segments of each curve in sequence, so their order matters here.
    xMeshLibrary::ExtractEdges(ml::csg::extract_cut_edges(triangles, points, m_distances), m_slice.get());
    // Measured on the object, so that dashes keep their place while the camera moves.
    if (m_shift != TPlaneShift::None)
        xMeshLibrary::Dash(m_slice.get(), m_shift == TPlaneShift::Along ? 0.9f : 0.35f, m_slice.get());
}

// Writes one projected point for each point of the slice, in the same order, so ids from
// FindClosestPoint fit both. Without a renderer the last projection stays.
void x2DRepresentation::CameraUpdate() {
    xRendererInterface* renderer = m_view->GetRenderer(TRenderingLayer::Scene);
    if (!renderer) return;
    const auto source = m_slice->Points();
    if (source.empty()) return m_projected->InitializeMesh();
    vtkNew<vtkPoints> points;
    points->SetDataTypeToFloat();
    points->SetNumberOfPoints(static_cast<vtkIdType>(source.size()));
    const auto target = ml::vtk::range::points(points);

    m_transform->Update();
    vtkNew<vtkMatrix4x4> toScreen, projection;
    projection->DeepCopy(m_view->GetCompositeProjectionTransformMatrix());
    // Object to world first, then world to screen, in one matrix, so that each point is multiplied
    // once.
    vtkMatrix4x4::Multiply4x4(projection, m_transform->GetMatrix(), toScreen);
    const int* size = renderer->GetSize();
    const double* viewport = renderer->GetViewport();
    for (size_t i = 0; i < source.size(); ++i) {
        const double p[4] = {source[i].x, source[i].y, source[i].z, 1};
        double screen[4];
        toScreen->MultiplyPoint(p, screen);
        // Avoids a division by zero for a point in the camera's own plane in a perspective view.
        if (screen[3] == 0) screen[3] = 1;
        // Maps -1 to 1 onto the viewport's share of the size. With a full viewport 200 wide, 0.2
        // becomes 200 * 1.2 / 2 = 120.
        target[i] = ml::vec3f(
            static_cast<float>(size[0] * (viewport[0] + (viewport[2] - viewport[0]) * (screen[0] / screen[3] + 1) / 2)),
            static_cast<float>(size[1] * (viewport[1] + (viewport[3] - viewport[1]) * (screen[1] / screen[3] + 1) / 2)),
            0);
    }
    m_projected->SetPoints(points);
    // The slice's segments fit unchanged because the point ids are the same.
    m_projected->SetLines(m_slice->GetLines());
}
