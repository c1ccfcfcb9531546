#pragma once

#include "VexelCAD/document/volumes/VoxelExtent.h"
#include "VexelCAD/library/ml/vec3.h"

class xVolumeLabel;

/// Holds a volume at a place and pulls it along. What lies around the place follows, less and less up to `radius`. All
/// places lie in the world.
class VolumePull {
public:
    VolumePull(xVolumeLabel& label, const ml::vec3d& place, double radius);

    /// The voxels that the next MoveTo may change.
    VoxelExtent GetExtent() const;
    /// At most by a part of the radius at a time; false while there is a way left.
    bool MoveTo(const ml::vec3d& place);
    const ml::vec3d& GetPlace() const { return m_place; }

private:
    xVolumeLabel& m_label;
    ml::vec3d m_place;
    const double m_radius;
};
