#pragma once

#include <vtkActor.h>
#include <vtkNew.h>
#include <vtkPolyData.h>

#include <optional>
#include <vector>

#include "VexelCAD/document/objects/xMeshLabel.h"

/// Tints a part of an object's surface, with a smooth border: the part is where a value given for each point is below
/// zero. Without a colour the tint is dark on light objects and light on dark ones.
class AreaOverlay {
public:
    explicit AreaOverlay(const xMeshLabel* object, const std::optional<xColor>& color = {});
    ~AreaOverlay();
    AreaOverlay(const AreaOverlay&) = delete;
    AreaOverlay& operator=(const AreaOverlay&) = delete;

    void Show(const std::vector<float>& values);
    /// Shows values in colours instead: from red at -1 over yellow, green and blue to nothing at 1.
    void UseBands();
    void SetVisibility(bool visible) { m_actor->SetVisibility(visible); }
    void OnViewWidgetEvent(xView* view, TViewEvent event) const;

private:
    /// From the lowest value to the highest, four bytes each.
    void SetColors(const std::vector<unsigned char>& dots);

    const TViewMode m_mode;  ///< where the object is shown
    vtkNew<vtkPolyData> m_surface;
    vtkNew<vtkActor> m_actor;
};
