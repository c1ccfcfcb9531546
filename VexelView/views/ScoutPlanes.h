#pragma once

#include <vtkSmartPointer.h>

#include <QColor>
#include <functional>
#include <vector>

#include "VexelView/views/ViewPlane.h"

class TRawData;
class vtkActor;

/// Shows in a 3-D view where the slices cut the scan: as outlines, or as the slices themselves.
class ScoutPlanes {
public:
    /// `place` puts an actor, which lies in the volume's units, into the view, or takes it out.
    ScoutPlanes(const TRawData& volume, std::function<void(vtkActor*, bool in)> place)
        : m_volume(volume), m_place(std::move(place)) {}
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

    const TRawData& m_volume;
    const std::function<void(vtkActor*, bool)> m_place;
    std::vector<vtkSmartPointer<vtkActor>> m_actors;
    std::vector<std::pair<vtkActor*, VolumeVector>> m_pictures;  // and their normals
};
