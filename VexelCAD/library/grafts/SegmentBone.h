#pragma once

#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

class vtkImageData;

/// What in a CT counts as bone.
struct BoneWindow {
    float BoneThresholdLower = 400, BoneThresholdUpper = 3071;
    bool BoneFilling = true;  ///< hollows belong to it
    int MaximalNumberOfObjects = 1;
    /// Marrow between struts belongs to it, and specks don't. Without this a bone is just what lies between the
    /// thresholds.
    bool AutomaticProcessing = true;
};

/// A ball in the patient that the user has marked.
struct BoneSeed {
    static constexpr int Free = 2;  ///< only what lies around it is decided anew

    ml::vec3f place;
    float radius;
    int bone;  ///< 0: it belongs to something else
    bool operator==(const BoneSeed&) const = default;
};

/// Closed surfaces of the largest bones. With seeds, of the bone that they mark. Where it hangs together with what the
/// others mark, each place goes with the nearest seeds, and thin places part them. What is parted off is the second
/// object when more than one is wanted.
Result<std::vector<xPolyDataPtr>> SegmentBone(vtkImageData* ct, const BoneWindow& window,
                                              const std::vector<BoneSeed>& seeds, Job& job = Job::Silent());

/// Another surface of a bone that was found, after the user has painted over it. Only places within `reach` of seeds of
/// the other kind change: each goes with the nearest seeds or with what lies beside it.
Result<xPolyDataPtr> EditBone(vtkImageData* ct, const BoneWindow& window, xPolyData& bone,
                              const std::vector<BoneSeed>& seeds, float reach, Job& job = Job::Silent());
