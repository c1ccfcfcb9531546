#pragma once

#include <vtkActor.h>
#include <vtkNew.h>
#include <vtkPolyData.h>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/library/segmentation/ToothSeparation.h"

/// Neighbours differ, and so do the two of a jaw that are alike. `strong` for lines and what is chosen. Numbers below
/// 11 stand for all teeth together.
xColor GetToothColor(int tooth, bool strong = false);

/// Paints the teeth on a scan, each in its colour. A part for tools.
class ToothColors {
public:
    explicit ToothColors(const xMeshLabel* scan);
    ~ToothColors();
    ToothColors(const ToothColors&) = delete;
    ToothColors& operator=(const ToothColors&) = delete;

    /// Labels of another scan show nothing.
    void Show(const ToothLabels& labels);
    void OnViewWidgetEvent(xView* view, TViewEvent event) const;

private:
    const std::vector<ml::triangle_ids> m_triangles;
    vtkNew<vtkPolyData> m_surface;  ///< of the teeth alone
    vtkNew<vtkActor> m_actor;
    const unsigned char m_alpha;  ///< the scan's own colours show through
};
