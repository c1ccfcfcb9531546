#pragma once

#include <vtkNew.h>
#include <vtkPolyData.h>

#include <utility>
#include <vector>

#include "VexelCAD/tools/base/ToolActors.h"

class xMeshLabel;
class xPolyData;

/// The outlines of teeth on the jaw beneath them, for tools that draw there. Hidden until they are asked for.
class TeethOutlines {
public:
    TeethOutlines();
    /// Where each tooth stands: its body, and the way out of the gum.
    void Set(const xMeshLabel& jaw, const std::vector<std::pair<xPolyData*, ml::vec3d>>& teeth);
    void Show(bool on);
    void OnViewWidgetEvent(xView* view, TViewEvent event) { m_actors.OnViewWidgetEvent(view, event); }

private:
    vtkNew<vtkPolyData> m_lines;
    ToolActors m_actors;
};
