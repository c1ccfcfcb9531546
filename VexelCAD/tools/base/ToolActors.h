#pragma once

#include <vtkActor.h>
#include <vtkNew.h>
#include <vtkPolyData.h>
#include <vtkPolyDataMapper.h>

#include <vector>

#include "VexelCAD/document/drawing/xColor.h"
#include "VexelCAD/document/drawing/xView.h"
#include "VexelCAD/library/ml/vec3.h"

/// What a tool draws beside the objects: shapes of one colour each, in the space view unless it tells another one.
/// Nobody can pick them. They go with this.
class ToolActors {
public:
    explicit ToolActors(TRenderingLayer layer = TRenderingLayer::Scene) : m_layer(layer) {}
    ~ToolActors();
    ToolActors(const ToolActors&) = delete;
    ToolActors& operator=(const ToolActors&) = delete;

    /// The actor's place is its number. The shape may be changed later; give Modified() then.
    vtkActor* Add(vtkPolyData* shape, const xColor& color);
    vtkActor* Get(std::size_t number) const { return m_actors[number]; }
    void SetVisibility(bool visible);
    /// They come there with its next repaint.
    void SetViewMode(TViewMode mode);
    void OnViewWidgetEvent(xView* view, TViewEvent event) const;

private:
    void Leave() const;

    TRenderingLayer m_layer;
    TViewMode m_mode = TViewMode::View3D;
    std::vector<vtkSmartPointer<vtkActor>> m_actors;
};

/// Balls around places, and a tube along a line, as shapes for ToolActors.
namespace shapes {
void SetBalls(vtkPolyData* shape, const std::vector<ml::vec3d>& places, double radius);
void SetTube(vtkPolyData* shape, const std::vector<ml::vec3f>& line, bool closed, double radius);
}  // namespace shapes
