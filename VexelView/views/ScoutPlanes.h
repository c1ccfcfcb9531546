#pragma once

#include <vtkSmartPointer.h>

#include <QColor>
#include <vector>

#include "VexelView/views/ViewPlane.h"

class TRawData;
class vtkActor;
class xViewWidgetBase;

/// Shows in a 3-D view where the slices cut the scan: as outlines, or as the slices themselves.
class ScoutPlanes {
public:
    ScoutPlanes(xViewWidgetBase& view, const TRawData& volume) : m_view(view), m_volume(volume) {}
    ~ScoutPlanes() { Clear(); }

    struct Slice {
        ViewPlane Plane;
        QColor Color;
        double Window = 4000, Level = 1000;
    };
    void Show(const std::vector<Slice>& slices, bool filled);
    void Clear();
    /// A slice seen from its edge is but a bright line across the bone: it is left out.
    void SeenAlong(const VolumeVector& direction);

private:
    void AddOutline(const std::vector<VolumePoint>& corners, const QColor& color);
    void AddPicture(const std::vector<VolumePoint>& corners, const Slice& slice);

    xViewWidgetBase& m_view;
    const TRawData& m_volume;
    std::vector<vtkSmartPointer<vtkActor>> m_actors;
    std::vector<std::pair<vtkActor*, VolumeVector>> m_pictures;  // and their normals
};
