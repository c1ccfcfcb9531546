/*
 * Keeps one line actor for each view and fills it with the lines that a tool wants shown. Show
 * makes the actor on first use and later only exchanges the contents of its shape, while repaint
 * events add the actor to the view and Closed drops it. CutBall makes circles that can be passed
 * to Show. The lines are lifted a little towards the viewer, so that the slice doesn't hide them.
 */
#include "VexelCAD/tools/voxels/SliceLines.h"

#include <vtkCellArray.h>
#include <vtkPlane.h>
#include <vtkPoints.h>
#include <vtkProperty.h>

#include <numbers>

#include "VexelCAD/document/drawing/LineMappers.h"
#include "VexelCAD/document/drawing/dashes.h"
#include "VexelCAD/document/drawing/xCameraInterface.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/frame.h"

using ml::vec3d;
using ml::vec3f;

vec3d SliceFront(const xView& view) {
    constexpr double Lift = 0.5;
    // The direction of projection leads away from the camera, hence the minus: the result points
    // 0.5 towards the viewer.
    return vec3d(view.GetCamera()->GetDirectionOfProjection()) * -Lift;
}

SliceLines::Lines CutBall(const xView& view, const vec3d& centre, double radius) {
    const vec3d normal(view.GetPlane()->GetNormal());
    const double height = dot(vec3d(view.GetPlane()->GetOrigin()) - centre, normal);
    // A slice that just touches the ball counts as a miss, so the root below is always of a number
    // above 0.
    if (std::abs(height) >= radius) return {};
    const ml::frame slice = ml::frame::upright(centre + normal * height + SliceFront(view), normal);
    // By Pythagoras: a ball of radius 5 cut 3 from its centre gives a circle of radius 4.
    const double across = std::sqrt(radius * radius - height * height);
    std::vector<vec3f> line;
    constexpr int Steps = 120;
    // Runs up to and including Steps, so the last of the 121 points falls on the first and closes
    // the circle.
    for (int i = 0; i <= Steps; ++i) {
        const double angle = 2 * std::numbers::pi * i / Steps;
        line.push_back(slice.Out({std::cos(angle) * across, std::sin(angle) * across, 0}));
    }
    return {line};
}

void SetLines(vtkPolyData* shape, const SliceLines::Lines& lines, bool dashed) {
    vtkNew<vtkPoints> points;
    vtkNew<vtkCellArray> segments;
    for (const auto& line : lines)
        for (std::size_t i = 0; i < line.size(); ++i) {
            // Points of one line get ids in a row, so id - 1 is the one before. The first point of
            // a line starts no segment, which keeps separate lines apart.
            const vtkIdType id = points->InsertNextPoint(line[i].data()), ends[]{id - 1, id};
            if (i > 0) segments->InsertNextCell(2, ends);
        }
    const xPolyDataPtr drawn = MakePolyData();
    drawn->SetPoints(points);
    drawn->SetLines(segments);
    constexpr float DashLength = 0.4f;  // mm
    if (dashed) xMeshLibrary::Dash(drawn.get(), DashLength, drawn.get());
    // Fills the given shape instead of replacing it, because the mapper of the actor goes on
    // reading that same object.
    shape->ShallowCopy(drawn.get());
}

SliceLines::~SliceLines() {
    for (const auto& [view, drawn] : m_drawn) view->RemoveActor(drawn.actor);
}

void SliceLines::Show(xView* view, const Lines& lines, const xColor& color, bool dashed) {
    const auto [own, added] = m_drawn.try_emplace(view);
    const Drawn& drawn = own->second;
    if (added) {
        const auto mapper = MakeLineMapper3D();
        mapper->SetInputData(drawn.shape);
        mapper->ScalarVisibilityOff();
        drawn.actor->SetMapper(mapper);
        drawn.actor->PickableOff();
        drawn.actor->GetProperty()->LightingOff();
        drawn.actor->GetProperty()->SetLineWidth(static_cast<float>(2 * view->GetPixelRatio()));
        // Puts the new actor into the view at once, by the same path as a later repaint.
        OnViewWidgetEvent(view, TViewEvent::Repaint);
    }
    const vec3f front(SliceFront(*view));
    Lines lifted = lines;
    for (auto& line : lifted)
        for (vec3f& p : line) p += front;
    SetLines(drawn.shape, lifted, dashed);
    drawn.actor->GetProperty()->SetColor(color.red, color.green, color.blue);
}

void SliceLines::Hide() {
    // Only the shapes are emptied. Actors and map entries stay, so the next Show just fills them
    // again.
    for (const auto& [view, drawn] : m_drawn) drawn.shape->Initialize();
}

void SliceLines::OnViewWidgetEvent(xView* view, TViewEvent event) {
    const auto own = m_drawn.find(view);
    if (own == m_drawn.end()) return;
    if (event == TViewEvent::Repaint)
        view->AddActor(own->second.actor, TRenderingLayer::Overlay, TActorProperties::Unchanged, 1, true);
    if (event != TViewEvent::Closed) return;
    view->RemoveActor(own->second.actor);
    // After this neither Hide nor the destructor can reach the closed view. The entry owns the
    // actor, so it goes last.
    m_drawn.erase(own);
}
