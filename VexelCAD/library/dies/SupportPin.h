#pragma once

#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/vec3.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

/// A pin beside the printed models of both jaws that holds them in the bite. It comes apart between them: the upper
/// half has a peg, the lower one its hole. All lies in the patient, with z upwards.
struct SupportPin {
    ml::vec3f middle;  ///< where it comes apart
    ml::vec3f inward;  ///< a unit vector to the models
    float radius = 3;
    bool operator==(const SupportPin&) const = default;
};

/// Two beside the front teeth and two beside the molars, clear of both models.
std::vector<SupportPin> PlaceSupportPins(xPolyData* lower, xPolyData* upper, float radius);
/// One jaw's half, with the ledge that leads into the wall of its model. Fails when it doesn't reach that.
Result<xPolyDataPtr> MakeSupportPin(const SupportPin& pin, xPolyData* model, bool isUpper, Job& job = Job::Silent());
