#pragma once

#include <vtkNew.h>

#include <limits>
#include <vector>

#include "VexelCAD/document/volumes/VoxelExtent.h"
#include "VexelCAD/library/cut/xPolygonOnPlaneFunction.h"
#include "foundation/Job.h"

class vtkImageData;
class xVolumeLabel;

/// A prism that stands on a polygon in the world, to cut volumes with.
class PolygonPrism {
public:
    /// Distances are right up to `reach` beyond the polygon, and as fine as `spacing`.
    PolygonPrism(const std::vector<ml::vec3d>& corners, ml::vec3d origin, ml::vec3d normal, double reach,
                 double spacing);
    /// It ends at these heights above the plane; without a call never.
    void SetHeights(double low, double high);
    double GetHeight(const ml::vec3d& place) const { return dot(place - m_origin, m_normal); }
    /// Above 0 outside. Any number of threads.
    double GetDistance(const ml::vec3d& place) const;

    enum class Edit {
        Remove,  ///< what lies in the prism
        Keep,    ///< nothing but that
    };
    /// Changes voxels of the label, or a copy of them, in a box. `offset` widens what is removed.
    void Apply(Edit edit, const xVolumeLabel& label, vtkImageData& volume, const VoxelExtent& extent, double offset = 0,
               Job& job = Job::Silent()) const;

private:
    vtkNew<xPolygonOnPlaneFunction> m_polygon;
    ml::vec3d m_origin, m_normal;
    double m_low = -std::numeric_limits<double>::infinity(), m_high = -m_low;
    double m_toPlane[16];
};
