/*
 * Draws one line around a brush, with an actor for each view but a single mesh behind them all. A
 * Repaint event makes the view's actor, hidden at first, and adds it to the view; Show then fills
 * the mesh and turns on the actor of one view, so a view that hasn't been repainted yet shows
 * nothing. A Closed event drops the view's actor, and the destructor takes those that are left out
 * of the scene.
 */
#include "VexelCAD/tools/sculpt/BrushOutline.h"

#include <vtkCellArray.h>
#include <vtkProperty.h>

#include "VexelCAD/document/drawing/LineMappers.h"
#include "VexelCAD/document/drawing/dashes.h"
#include "VexelCAD/document/observers/xDocumentContext.h"
#include "VexelCAD/document/observers/xScene.h"

BrushOutline::BrushOutline() : m_line(MakePolyData()) {}

BrushOutline::~BrushOutline() {
    if (xScene* const scene = xDocumentContext::Get().scene)
        for (const auto& [view, actor] : m_actors) scene->RemoveActor(actor);
}

void BrushOutline::Show(const xView* view, const std::vector<ml::vec3f>& segments) {
    // The actors share one mesh, so all are hidden before it takes the line for another view. With
    // no segments, hiding is all that happens.
    Hide();
    const auto actor = m_actors.find(view);
    if (actor == m_actors.end() || segments.empty()) return;
    vtkNew<vtkPoints> points;
    vtkNew<vtkCellArray> lines;
    // Segments that meet share a point, so that dashes run on.
    vtkIdType start = 0, last = -1;
    for (std::size_t i = 0; i < segments.size(); i += 2) {
        if (i == 0 || segments[i] != segments[i - 1]) start = last = points->InsertNextPoint(segments[i].data());
        const bool closes = segments[i + 1] == ml::vec3f(points->GetPoint(start));
        const vtkIdType ends[]{last, closes ? start : points->InsertNextPoint(segments[i + 1].data())};
        lines->InsertNextCell(2, ends);
        last = ends[1];
    }
    m_line->InitializeMesh();
    m_line->SetPoints(points);
    m_line->SetLines(lines);
    constexpr float DashLength = 0.4f;
    if (m_dashed) xMeshLibrary::Dash(m_line.get(), DashLength, m_line.get());
    actor->second->VisibilityOn();
}

bool BrushOutline::Hide() {
    bool any = false;
    for (const auto& [view, actor] : m_actors) {
        any = any || actor->GetVisibility();
        actor->VisibilityOff();
    }
    return any;
}

void BrushOutline::SetColor(const xColor& color) {
    m_color = color;
    for (const auto& [view, actor] : m_actors) actor->GetProperty()->SetColor(color.red, color.green, color.blue);
}

void BrushOutline::OnViewWidgetEvent(xView* view, TViewEvent event) {
    if (event == TViewEvent::Closed) {
        if (const auto found = m_actors.find(view); found != m_actors.end()) {
            view->RemoveActor(found->second);
            m_actors.erase(found);
        }
        return;
    }
    if (event != TViewEvent::Repaint) return;
    auto& actor = m_actors[view];
    if (!actor) {
        const auto mapper = MakeLineMapper3D();
        mapper->SetInputData(m_line.get());
        mapper->ScalarVisibilityOff();
        actor = vtkSmartPointer<vtkActor>::New();
        actor->SetMapper(mapper);
        actor->PickableOff();
        actor->VisibilityOff();
        actor->GetProperty()->SetLighting(false);
        actor->GetProperty()->SetLineWidth(static_cast<float>(3 * view->GetPixelRatio()));
        // The map holds the new actor already, so it gets the colour that was set before it
        // existed.
        SetColor(m_color);
    }
    view->AddActor(actor, view->IsViewMode3D() ? TRenderingLayer::Scene : TRenderingLayer::Overlay,
                   TActorProperties::Unchanged, 1, true);
}
