#pragma once

#include <vtkSmartPointer.h>

#include <QColor>
#include <array>
#include <vector>

#include "VexelView/views/ViewPlane.h"

class vtkActor;
class xViewWidgetBase;

/// Shows in a 3-D view where the slices cut the scan: as outlines, or as tinted planes.
class ScoutPlanes {
public:
    explicit ScoutPlanes(xViewWidgetBase& view) : m_view(view) {}
    ~ScoutPlanes() { Clear(); }

    struct Slice {
        ViewPlane Plane;
        QColor Color;
    };
    void Show(const std::vector<Slice>& slices, const std::array<double, 3>& extent, bool filled);
    void Clear();

private:
    xViewWidgetBase& m_view;
    std::vector<vtkSmartPointer<vtkActor>> m_actors;
};
