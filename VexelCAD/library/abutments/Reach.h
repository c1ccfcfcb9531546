#pragma once

#include <array>
#include <span>

#include "VexelCAD/library/ml/vec3.h"

namespace abutments {

/// How far a closed curve around the z axis reaches out in each direction.
class Reach {
public:
    explicit Reach(std::span<const ml::vec3d> curve);

    /// Towards that place; 0 where the curve isn't.
    double Towards(const ml::vec3d& p) const;
    /// Moves a place in that lies farther out.
    void Hold(ml::vec3d& p) const;

private:
    static constexpr int Steps = 720;
    std::array<double, Steps> m_radii{};
};

}  // namespace abutments
