#pragma once

#include <array>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/teeth/ToothPose.h"
#include "foundation/Result.h"

/// Where a virtual articulator stands in the patient. Its frame: +X leads to the right condyle, +Y forward and +Z up,
/// from the middle between the condyles.
namespace articulator {

/// Where the front teeth meet, and which way the patient is turned. The directions have unit length and are at right
/// angles.
struct Bite {
    ml::vec3d incisal;
    ml::vec3d up{0, 0, 1}, left{1, 0, 0};

    ml::vec3d Ahead() const { return ml::cross(left, up); }
};

/// As the scans of both jaws show it, which lie in their bite. The patient may be turned by less than 45 degrees.
Bite FindBite(xPolyData& lower, xPolyData& upper);
/// As three places show it: between the front teeth, and the same tooth on each side, in any order. `roughly`: tells up
/// from down and left from right. Fails when they lie in a line, or stand upright.
Result<Bite> BiteThrough(const std::array<ml::vec3d, 3>& places, const Bite& roughly);

/// With that point of its own where the front teeth meet.
teeth::ToothPose StandAt(const Bite& bite, const ml::vec3d& incisalPoint);
/// The same, turned about the front teeth until the others lie on the average sphere through the condyles and that
/// point.
teeth::ToothPose StandOnSphere(const Bite& bite, const ml::vec3d& incisalPoint, double width,
                               const std::array<ml::vec3d, 3>& places);
/// With its condyles at those of the patient, and its horizontal plane through a point below the eyes. Fails when they
/// lie in a line.
Result<teeth::ToothPose> StandAtCondyles(const ml::vec3d& left, const ml::vec3d& right, const ml::vec3d& orbital);

}  // namespace articulator
