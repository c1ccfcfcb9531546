#pragma once

#include <span>

#include "VexelCAD/library/ml/vec3.h"

class vtkTransform;
class xPolyData;

namespace ml::voxel {

/// The axes along which points spread most and least: a box along them is small.
class box_frame {
public:
    explicit box_frame(std::span<const vec3f> points);

    /// Moves a mesh's points into the frame, or out of it.
    void enter(xPolyData* mesh) const;
    void leave(xPolyData* mesh) const;
    /// Makes the transform lead out of the frame.
    void write(vtkTransform* out) const;

private:
    vec3d m_center;
    vec3d m_axes[3];
};

}  // namespace ml::voxel
