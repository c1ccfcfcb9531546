#pragma once

#include <cmath>
#include <vector>

#include "VexelCAD/library/ml/vec3.h"

namespace abutments {

/// Where an implant takes what is screwed onto it: the round platform, and the way out of the bone.
struct Seat {
    ml::vec3f platform;  ///< its middle
    ml::vec3f axis;      ///< of unit length
    float radius = 2.1f;
    bool operator==(const Seat&) const = default;
};

/// A frame with its origin at `middle` and z along a unit vector.
class Frame {
public:
    Frame(const ml::vec3f& middle, const ml::vec3f& z) : m_middle(middle), m_z(z) {
        const ml::vec3d other = std::abs(m_z.x) < 0.7 ? ml::vec3d(1, 0, 0) : ml::vec3d(0, 1, 0);
        m_y = ml::normalized(ml::cross(m_z, other));
        m_x = ml::cross(m_y, m_z);
    }
    ml::vec3d In(const ml::vec3f& p) const {
        const ml::vec3d way = ml::vec3d(p) - m_middle;
        return {ml::dot(way, m_x), ml::dot(way, m_y), ml::dot(way, m_z)};
    }
    ml::vec3f Out(const ml::vec3d& p) const { return ml::vec3f(m_middle + m_x * p.x + m_y * p.y + m_z * p.z); }

private:
    ml::vec3d m_middle, m_x, m_y, m_z;
};

}  // namespace abutments
