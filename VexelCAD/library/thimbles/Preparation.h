#pragma once

#include <set>

#include "VexelCAD/library/abutments/Post.h"
#include "VexelCAD/library/segmentation/ToothSeparation.h"

/// Teeth that still stand whole, and what they will be like for their crowns. `neck` is the closed line where a tooth
/// comes out of the gum, `direction` leads out of it. Everything lies in the patient.
namespace thimbles {

/// In which direction crowns will come off teeth that are still whole, of which `teeth` is what the gum leaves free.
/// These overhang all around, so it stays near their own axis. `start` leads out of the gum.
Result<ml::vec3f> FindDirection(xPolyData* teeth, const ml::vec3f& start, Job& job = Job::Silent());

/// How round a shoulder is that was smoothed so many times, in mm; and back.
float RoundnessOf(int smoothings);
int SmoothingsOf(float roundness);

/// What a preparation has to cover, whatever that leaves for its crown.
struct Core {
    xPolyData* seat = nullptr;  ///< on which it sits itself
    float wall = 0;             ///< over that
};
/// What a bur would leave of the tooth: `ShrinkValue` less than its crown everywhere, and free of undercuts. Its border
/// is the neck. Fails when nothing would be left.
Result<xPolyDataPtr> PrepareTooth(xPolyData* crown, std::span<const ml::vec3f> neck, const ml::vec3f& direction,
                                  const TAbutmentParams& params, const Core& core = {});

/// The preparation as a closed body whose root ends within a closed model. Fails when it doesn't stand over that.
Result<xPolyDataPtr> RootIn(xPolyData* model, xPolyData* prepared, const ml::vec3f& direction,
                            Job& job = Job::Silent());

/// A low stump on the neck, well within the tooth. A crown that is made on it can be hollowed out to up to a
/// millimetre.
xPolyDataPtr CoverNeck(std::span<const ml::vec3f> neck, const ml::vec3f& direction);

/// All that is below a neck, wider than any tooth.
xPolyDataPtr GroundUnder(std::span<const ml::vec3f> neck, const ml::vec3f& direction);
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
