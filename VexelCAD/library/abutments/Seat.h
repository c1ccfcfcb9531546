#pragma once

#include "VexelCAD/library/ml/frame.h"

namespace abutments {

/// Where an implant takes what is screwed onto it: the round platform, and the way out of the bone.
struct Seat {
    ml::vec3f platform;  ///< its middle
    ml::vec3f axis;      ///< of unit length
    float radius = 2.1f;
    bool operator==(const Seat&) const = default;
};

/// A frame with its origin at `middle` and z along a unit vector.
struct Frame : ml::frame {
    Frame(const ml::vec3f& middle, const ml::vec3f& z) : ml::frame(upright(ml::vec3d(middle), ml::vec3d(z))) {}
};

}  // namespace abutments
