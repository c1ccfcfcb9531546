#pragma once

#include <vector>

#include "VexelCAD/library/teeth/ToothPose.h"

class xPolyData;

namespace teeth {

/// The convex hull of a tooth, for contacts that have to be found many times a second.
class ToothHull {
public:
    explicit ToothHull(xPolyData* tooth) : ToothHull(tooth, {}) {}
    /// Of a mesh that lies where the pose puts the tooth.
    ToothHull(xPolyData* placed, const ToothPose& pose);

    const ml::vec3d& Centre() const { return m_centre; }
    /// The farthest point in a direction, in the tooth's frame.
    ml::vec3d Farthest(const ml::vec3d& direction) const;

private:
    std::vector<float> m_x, m_y, m_z;
    ml::vec3d m_centre;
};

/// How far the second tooth has to move away from the first, straight along the line through their centres, so that
/// their hulls just touch; below 0 when they stand apart. Never less than the truth, and at most a ten-thousandth of a
/// millimetre more. The centres mustn't be in one place.
double WayToContact(const ToothHull& first, const ToothPose& firstPose, const ToothHull& second,
                    const ToothPose& secondPose);

}  // namespace teeth
