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
    vec3f leave(const vec3f& point) const {
        const vec3d p(point);
        return vec3f(m_center + m_axes[0] * p.x + m_axes[1] * p.y + m_axes[2] * p.z);
    }
    /// Makes the transform lead out of the frame.
    void write(vtkTransform* out) const;

private:
    vec3d m_center;
    vec3d m_axes[3];
};

}  // namespace ml::voxel
