#pragma once

#include <optional>
#include <span>

#include "VexelCAD/library/articulator/xMovement.h"
#include "VexelCAD/library/ml/box.h"
#include "VexelCAD/library/teeth/ToothPose.h"
#include "foundation/Result.h"

/// What recordings of a patient's jaw tell. `recorder` leads from the recorder's frame to the patient.
namespace articulator {

struct Bite;

/// The lower jaw's places in the patient, from where it lies, one for each moment. `rest`: the marks while the teeth
/// met as in the scans. Fails when the marks of the movement stand otherwise to each other than those.
Result<std::vector<teeth::ToothPose>> FollowJaw(const xMovement& movement, std::span<const ml::vec3f> rest,
                                                const teeth::ToothPose& recorder);

/// The axis about which the jaw opens, and the planes of the head through it or near it.
struct HingeAxis {
    struct Plane {
        ml::vec3d origin, normal;  ///< up
    };
    ml::vec3d point, direction;  ///< to the patient's left
    Plane fh, ce, op;
};
/// By the longest movement. Where recorders follow marks on the condyles the axis runs through those; otherwise the jaw
/// turns about it until its marks have moved `far` mm. Nothing when it doesn't turn. `system`: the recorder's,
/// -1 for a plain marker.
std::optional<HingeAxis> FindHingeAxis(const std::vector<xMovement>& movements, const teeth::ToothPose& recorder,
                                       int system, const Bite& bite, double far = 4);

/// Of the places that a body comes to only those at which some part of it is farther than `apart` from all others.
std::vector<teeth::ToothPose> ThinOut(std::span<const teeth::ToothPose> places, const ml::box3d& body, double apart);

}  // namespace articulator
