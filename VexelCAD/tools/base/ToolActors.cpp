/*
 * Keeps a tool's actors and shows them in the views of one mode. Add only builds and stores an
 * actor; a view takes it on Repaint and gives it up on Closed. A change of mode or destruction
 * removes the actors through the scene. The functions in shapes fill the polydata that such actors
 * draw.
 */
#include "VexelCAD/tools/base/ToolActors.h"

#include <vtkAppendPolyData.h>
#include <vtkCellArray.h>
#include <vtkPoints.h>
#include <vtkProperty.h>
#include <vtkSphereSource.h>
#include <vtkTubeFilter.h>

#include "VexelCAD/document/observers/xDocumentContext.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/tools/base/Tubes.h"

ToolActors::~ToolActors() {
    Leave();
}

void ToolActors::Leave() const {
    if (xScene* const scene = xDocumentContext::Get().scene)
        for (const auto& actor : m_actors) scene->RemoveActor(actor);
}

void ToolActors::SetViewMode(TViewMode mode) {
    if (std::exchange(m_mode, mode) != mode) Leave();
}

vtkActor* ToolActors::Add(vtkPolyData* shape, const xColor& color) {
    vtkNew<vtkPolyDataMapper> mapper;
    mapper->SetInputData(shape);
    // Otherwise scalars in the shape could override the colour set below.
    mapper->ScalarVisibilityOff();
    const auto actor = vtkSmartPointer<vtkActor>::New();
    actor->SetMapper(mapper);
    actor->PickableOff();
    actor->GetProperty()->SetColor(color.red, color.green, color.blue);
    actor->GetProperty()->SetOpacity(color.alpha);
    // Nothing is ever erased from the list, so a number given to Get stays valid.
    m_actors.push_back(actor);
    return actor;
}

void ToolActors::SetVisibility(bool visible) {
    for (const auto& actor : m_actors) actor->SetVisibility(visible);
}

void ToolActors::OnViewWidgetEvent(xView* view, TViewEvent event) const {
    if (view->GetViewMode() != m_mode) return;
    for (const auto& actor : m_actors) {
        if (event == TViewEvent::Repaint) view->AddActor(actor, m_layer, TActorProperties::Unchanged, 1, true);
        if (event == TViewEvent::Closed) view->RemoveActor(actor);
    }
}

void shapes::SetBalls(vtkPolyData* shape, const std::vector<ml::vec3d>& places, double radius) {
    vtkNew<vtkAppendPolyData> all;
    vtkNew<vtkSphereSource> ball;
    ball->SetRadius(radius);
    ball->SetThetaResolution(24);
    ball->SetPhiResolution(16);
    for (const ml::vec3d& place : places) {
        ball->SetCenter(place.x, place.y, place.z);
        ball->Update();
        // The source has one output object for all its runs. Without a polydata for each place,
        // every input would be that same object and show the last ball.
        vtkNew<vtkPolyData> one;
        one->ShallowCopy(ball->GetOutput());
        all->AddInputData(one);
    }
    Join(shape, all);
}

void shapes::SetTube(vtkPolyData* shape, const std::vector<ml::vec3f>& line, bool closed, double radius) {
    // Clears the former tube first, so that a line of fewer than two points leaves an empty shape.
    shape->Initialize();
    if (line.size() < 2) return;
    vtkNew<vtkPoints> points;
    vtkNew<vtkCellArray> lines;
    // A closed line names its first point again at the end: 4 points give 5 entries, the last with
    // id 0.
    lines->InsertNextCell(static_cast<int>(line.size() + closed));
    for (const ml::vec3f& p : line) lines->InsertCellPoint(points->InsertNextPoint(p.data()));
    if (closed) lines->InsertCellPoint(0);
    vtkNew<vtkPolyData> path;
    path->SetPoints(points);
    path->SetLines(lines);
    vtkNew<vtkTubeFilter> tube;
    tube->SetInputData(path);
    tube->SetRadius(radius);
    tube->SetNumberOfSides(12);
    tube->CappingOn();
    tube->Update();
    // Fills the caller's object instead of replacing it, so that a mapper which has it as input
    // goes on using it.
    shape->ShallowCopy(tube->GetOutput());
}
