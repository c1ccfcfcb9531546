#pragma once

#include <vtkActor.h>

#include <functional>
#include <map>

#include "VexelCAD/document/volumes/xVolumeLabel.h"
#include "VexelCAD/tools/base/ToolActors.h"

/// Where a ball-shaped brush acts: a line on the surface in space, and circles in the slices. Dashed while the brush
/// takes away.
class BrushCursor {
public:
    BrushCursor();
    ~BrushCursor();
    BrushCursor(const BrushCursor&) = delete;
    BrushCursor& operator=(const BrushCursor&) = delete;

    /// With an `inner` radius there is a second circle in the slices.
    void Show(const xVolumeLabel& label, const ml::vec3d& centre, double radius, double inner, const xColor& color,
              bool dashed);
    /// Where no surface is touched.
    void ShowInSlices(const ml::vec3d& centre, double radius, double inner, const xColor& color, bool dashed);
    /// Tints the part of the brush's disc in a slice view that it would take.
    void ShowTaken(xView* view, const ml::vec3d& centre, double radius,
                   const std::function<bool(const ml::vec3d&)>& isTaken);
    void Hide();
    /// Whether that view shows something of it.
    bool IsIn(xView* view) const;
    void OnViewWidgetEvent(xView* view, TViewEvent event);

private:
    struct Circle {
        vtkNew<vtkPolyData> shape, inner, taken;
        vtkNew<vtkActor> actor, innerActor, takenActor;
        std::array<vtkActor*, 3> GetActors() const { return {actor, innerActor, takenActor}; }
    };
    void ShowOnSurface(const xVolumeLabel& label, const ml::vec3d& centre, double radius, bool dashed);

    vtkNew<vtkPolyData> m_line;
    ToolActors m_space;
    std::map<xView*, Circle> m_circles;
};
