#pragma once

#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/vec3.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

/// A pin beside the printed models of both jaws that holds them in the bite. It comes apart between them: the upper
/// half has a peg, the lower one its hole. All lies in the patient, with z upwards.
struct SupportPin {
    ml::vec3f middle{};  ///< between the jaws
    ml::vec3f inward{};  ///< a unit vector to the models
    float radius = 3;
    float ledgeHeight = 6;     ///< of the bars that lead into the models
    float bulgeHeight = 0;     ///< how far below the middle it comes apart
    float bulgeOffset = 0;     ///< makes the peg wider and longer
    float coneOffset = 0.05f;  ///< the room around the peg
    bool operator==(const SupportPin&) const = default;
};

/// Two beside the front teeth and two beside the molars, clear of both models, shaped like `like`.
std::vector<SupportPin> PlaceSupportPins(xPolyData* lower, xPolyData* upper, const SupportPin& like);
/// One beside the models where `way` leads from their middle. Only x and y of it count.
SupportPin PlaceSupportPin(xPolyData* lower, xPolyData* upper, const ml::vec3d& way, SupportPin like);
/// Of both models together.
ml::vec3d MiddleOfModels(xPolyData* lower, xPolyData* upper);
/// One jaw's half, with the ledge that leads into the wall of its model. Fails when it doesn't reach that.
Result<xPolyDataPtr> MakeSupportPin(const SupportPin& pin, xPolyData* model, bool isUpper, Job& job = Job::Silent());
