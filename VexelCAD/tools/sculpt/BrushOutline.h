#pragma once

#include <vtkActor.h>

#include <map>
#include <vector>

#include "VexelCAD/document/drawing/xColor.h"
#include "VexelCAD/document/drawing/xView.h"
#include "VexelCAD/library/mesh/xPolyData.h"

/// The line around what a brush reaches, in the view under the mouse.
class BrushOutline {
public:
    BrushOutline();
    ~BrushOutline();
    BrushOutline(const BrushOutline&) = delete;
    BrushOutline& operator=(const BrushOutline&) = delete;

    /// Segments in the world, two points each, one after the other along the line.
    void Show(const xView* view, const std::vector<ml::vec3f>& segments);
    /// False when there was nothing to hide.
    bool Hide();
    void SetColor(const xColor& color);
    void SetDashed(bool dashed) { m_dashed = dashed; }
    void OnViewWidgetEvent(xView* view, TViewEvent event);

private:
    xPolyDataPtr m_line;
    std::map<const xView*, vtkSmartPointer<vtkActor>> m_actors;
    xColor m_color;
    bool m_dashed = false;
};
