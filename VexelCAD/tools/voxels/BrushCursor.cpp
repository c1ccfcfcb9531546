/*
 * Draws the outline of a ball-shaped brush in space and in the slice views. Space has one shape,
 * m_line, shown through m_space and filled by ShowOnSurface. A slice view gets its Circle in
 * m_circles at its first Repaint event and loses it at its Closed event. Show and ShowInSlices
 * refill shapes that the mappers already hold, so a slice view that hasn't been repainted yet gets
 * no circle from them. ShowTaken fills a further shape, the tint, for one view at a time, and Hide
 * empties the shapes but leaves the actors in place.
 */
#include "VexelCAD/tools/voxels/BrushCursor.h"

#include <vtkCellArray.h>
#include <vtkPlane.h>
#include <vtkProperty.h>
#include <vtkTransform.h>

#include "VexelCAD/document/drawing/LineMappers.h"
#include "VexelCAD/document/drawing/xCameraInterface.h"
#include "VexelCAD/library/cut/scalar_lines.h"
#include "VexelCAD/library/ml/frame.h"
#include "VexelCAD/tools/voxels/SliceLines.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;
using ml::vec3f;

BrushCursor::BrushCursor() {
    // Show and OnViewWidgetEvent reach this actor as m_space.Get(0), so it has to stay the first
    // one added.
    vtkActor* const actor = m_space.Add(m_line, xColor(0, 1, 0));
    const auto mapper = MakeLineMapper3D();
    mapper->SetInputData(m_line);
    actor->SetMapper(mapper);
    actor->GetProperty()->LightingOff();
}

// The keys of m_circles are plain pointers, so a view has to be alive here unless its Closed event
// has already taken it out of the map.
BrushCursor::~BrushCursor() {
    for (const auto& [view, circle] : m_circles)
        for (vtkActor* const actor : circle.GetActors()) view->RemoveActor(actor);
}

void BrushCursor::Hide() {
    m_line->Initialize();
    for (const auto& [view, circle] : m_circles) {
        circle.shape->Initialize();
        circle.inner->Initialize();
        circle.taken->Initialize();
    }
}

// A view without a circle, such as a 3D one, is judged by the line on the surface. The tint
// doesn't count.
bool BrushCursor::IsIn(xView* view) const {
    const auto found = m_circles.find(view);
    if (found == m_circles.end()) return m_line->GetNumberOfPoints() > 0;
    return found->second.shape->GetNumberOfPoints() > 0 || found->second.inner->GetNumberOfPoints() > 0;
}

// Lays a grid of small squares over the brush's disc and keeps those whose middle isTaken accepts.
// Unlike ShowInSlices, this doesn't pass the centre through FromWorld, so it has to come in the
// coordinates that the view draws in.
void BrushCursor::ShowTaken(xView* view, const vec3d& centre, double radius,
                            const std::function<bool(const vec3d&)>& isTaken) {
    // Cleared before the view is looked up, so that no old tint stays in another view, or when
    // this view has no circle.
    for (const auto& [other, circle] : m_circles) circle.taken->Initialize();
    const auto found = m_circles.find(view);
    if (found == m_circles.end()) return;
    const auto [middle, u, v, normal] = ml::frame::upright(centre, vec3d(view->GetPlane()->GetNormal()));
    const vec3d front = SliceFront(*view);
    // Squares are about 0.1 wide, but their number is bounded: a radius of 10 would give 100
    // steps, gets 60 and so squares of 0.167, while 0.2 gets 4 steps of 0.05. At 60 steps isTaken
    // is called about 11,300 times.
    const int steps = std::clamp(static_cast<int>(radius / 0.1), 4, 60);
    const double size = radius / steps;
    vtkNew<vtkPoints> points;
    vtkNew<vtkCellArray> squares;
    for (int i = -steps; i <= steps; ++i)
        for (int j = -steps; j <= steps; ++j) {
            const vec3d place = middle + (u * i + v * j) * size;
            if (i * i + j * j > steps * steps || !isTaken(place)) continue;
            squares->InsertNextCell(4);
            // The place that isTaken judged lies in the slice; the shift by front is for the drawn
            // corners alone.
            for (const auto& [x, y] : {std::pair(-1, -1), {1, -1}, {1, 1}, {-1, 1}})
                squares->InsertCellPoint(
                    points->InsertNextPoint((place + front + (u * x + v * y) * (size / 2)).data()));
        }
    found->second.taken->SetPoints(points);
    found->second.taken->SetPolys(squares);
}

// Meshes just the part of the label near the ball and draws the line where the distance to the
// centre equals the radius. This happens in the label's frame with the radius unscaled, so the
// ring fits the circles in the slices as long as the transform keeps lengths.
void BrushCursor::ShowOnSurface(const xVolumeLabel& label, const vec3d& centre, double radius, bool dashed) {
    const auto near = MakePolyData();
    label.ReconstructExtent(near.get(), label.GetExtent({.centre = centre, .radius = radius}));
    vec3f own;
    label.GetInverseTransform()->TransformPoint(vec3f(centre).data(), own.data());
    const auto points = near->Points();
    std::vector<float> distances(points.size());
    // Below 0 inside the ball: with a radius of 5, a point 4 away gets -1 and one 7 away gets 2,
    // so the ring passes between them.
    for (std::size_t i = 0; i < points.size(); ++i)
        distances[i] = distance(points[i], own) - static_cast<float>(radius);
    std::vector<std::vector<vec3f>> lines;
    if (!points.empty()) {
        // A hair above the surface, which would hide half of the line.
        const float* const normals = near->GetPointNormalsPointer();
        // Applied after the distances were taken, so the lift raises the ring without changing
        // which points count as inside.
        constexpr float Lift = 0.05f;
        if (normals)
            for (std::size_t i = 0; i < points.size(); ++i) points[i] += vec3f(normals + 3 * i) * Lift;
        const auto ring =
            ml::vtk::poly::make_embedded_graph<float>(near.get(), distances, 0, ml::csg::classification::below);
        for (int i = 0; i < ring.paths.size(); ++i) {
            std::vector<vec3f>& line = lines.emplace_back();
            for (const auto id : ring.paths[i])
                label.GetTransform()->TransformPoint(ring.points[id].data(), line.emplace_back().data());
        }
    }
    // Reached also when the ball touches no surface; the list is empty then.
    SetLines(m_line, lines, dashed);
}

void BrushCursor::Show(const xVolumeLabel& label, const vec3d& centre, double radius, double inner, const xColor& color,
                       bool dashed) {
    ShowOnSurface(label, centre, radius, dashed);
    m_space.Get(0)->GetProperty()->SetColor(color.red, color.green, color.blue);
    ShowInSlices(centre, radius, inner, color, dashed);
}

// Leaves the line in space as it is, so a caller that goes from Show to this one has to call Hide
// to be rid of the ring.
void BrushCursor::ShowInSlices(const vec3d& centre, double radius, double inner, const xColor& color, bool dashed) {
    for (const auto& [view, circle] : m_circles) {
        const auto* const widget = dynamic_cast<const xViewWidget*>(view);
        const vec3d at = widget ? widget->FromWorld(centre) : centre;
        SetLines(circle.shape, CutBall(*view, at, radius), dashed);
        SetLines(circle.inner, CutBall(*view, at, inner), dashed);
        circle.actor->GetProperty()->SetColor(color.red, color.green, color.blue);
    }
}

void BrushCursor::OnViewWidgetEvent(xView* view, TViewEvent event) {
    // Turns a designed width into the view's pixels: 2 at a pixel ratio of 1.5 becomes 3.
    const auto width = [view](int designed) { return static_cast<float>(designed * view->GetPixelRatio()); };
    if (view->IsViewMode3D()) m_space.Get(0)->GetProperty()->SetLineWidth(width(3));
    m_space.OnViewWidgetEvent(view, event);
    if (view->IsViewMode3D() || !view->GetPlane()) return;
    if (event == TViewEvent::Closed) {
        const auto found = m_circles.find(view);
        if (found == m_circles.end()) return;
        for (vtkActor* const actor : found->second.GetActors()) view->RemoveActor(actor);
        m_circles.erase(found);
    }
    if (event != TViewEvent::Repaint) return;
    // The circle is made once per view; later Repaint events find it and skip the setup.
    const auto [place, added] = m_circles.try_emplace(view);
    const Circle& circle = place->second;
    if (added) {
        for (const auto& [actor, shape] :
             {std::pair(circle.actor.Get(), circle.shape.Get()), {circle.innerActor.Get(), circle.inner.Get()}}) {
            const auto mapper = MakeLineMapper3D();
            mapper->SetInputData(shape);
            mapper->ScalarVisibilityOff();
            actor->SetMapper(mapper);
            actor->GetProperty()->SetLineWidth(width(2));
        }
        // ShowInSlices colours the outer circle alone, so the inner one keeps this colour.
        circle.innerActor->GetProperty()->SetColor(1, 0.54, 0);
        vtkNew<vtkPolyDataMapper> taken;
        taken->SetInputData(circle.taken);
        circle.takenActor->SetMapper(taken);
        circle.takenActor->GetProperty()->SetColor(0, 1, 0);
        circle.takenActor->GetProperty()->SetOpacity(0.3);
        for (vtkActor* const actor : circle.GetActors()) {
            actor->PickableOff();
            actor->GetProperty()->LightingOff();
        }
    }
    for (vtkActor* const actor : circle.GetActors())
        view->AddActor(actor, TRenderingLayer::Overlay, TActorProperties::Unchanged, 1, true);
}
