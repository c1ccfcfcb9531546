#pragma once

#include <set>

#include "VexelCAD/library/abutments/Post.h"
#include "VexelCAD/library/segmentation/ToothSeparation.h"

/// Teeth that still stand whole, and what they will be like for their crowns. `neck` is the closed line where a tooth
/// comes out of the gum, `direction` leads out of it. Everything lies in the patient.
namespace thimbles {

/// What a bur would leave of the tooth: `ShrinkValue` less than its crown everywhere, and free of undercuts. Its border
/// is the neck. Fails when nothing would be left.
Result<xPolyDataPtr> PrepareTooth(xPolyData* crown, std::span<const ml::vec3f> neck, const ml::vec3f& direction,
                                  const TAbutmentParams& params);

/// A low stump on the neck, well within the tooth. A crown that is made on it can be hollowed out to up to a
/// millimetre.
xPolyDataPtr CoverNeck(std::span<const ml::vec3f> neck, const ml::vec3f& direction);

/// A whole tooth without what is below its neck.
struct CutCrown {
    xPolyDataPtr outside, bottom;  ///< these have one border, and face outwards and to the crown
};
Result<CutCrown> CutAtNeck(xPolyData* crown, std::span<const ml::vec3f> neck, const ml::vec3f& direction,
                           Job& job = Job::Silent());

/// What the gum leaves free of a closed crown.
xPolyDataPtr AboveNeck(xPolyData* crown, std::span<const ml::vec3f> neck, const ml::vec3f& direction);

/// The scan without these teeth, and with gum over their places.
Result<xPolyDataPtr> TakeTeethOff(xPolyData* scan, const ToothLabels& labels, const std::set<int>& teeth,
                                  Job& job = Job::Silent());

}  // namespace thimbles
