#pragma once

#include "VexelView/core/Coordinates.h"
#include "foundation/Result.h"

class TMainForm;
struct DefaultVectors;

/// Changes of the study's grid, for images that lie wrong in their files. The letters at the sides of the views keep
/// their places, so the patient turns under them. The plan goes along, and steps that could be undone are forgotten.
/// A failure leaves everything as it was.
namespace gridchanges {

/// A quarter turn about an axis of the volume: 0 to 2 for x, y and z. Positive turns x to y, y to z and z to x.
Status Turn(TMainForm& form, int axis, bool positive);

/// Exchanges the two ends of an axis, with which what the images show becomes its mirror image. The plan can't be
/// mirrored and stays where it is.
void Mirror(TMainForm& form, int axis);

/// Turns the volume until the plane lies along its axes. `whole`: the volume grows so that nothing is cut off.
Status ReOrient(TMainForm& form, const DefaultVectors& plane, const VolumePoint& centre, bool whole);

/// How many objects of the plan stand outside a box.
int ObjectsOutside(const TMainForm& form, const VolumePoint& low, const VolumePoint& high);
/// Keeps what lies in the box.
Status Trim(TMainForm& form, const VolumePoint& low, const VolumePoint& high);

}  // namespace gridchanges
