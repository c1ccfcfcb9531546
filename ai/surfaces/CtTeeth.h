#pragma once

#include <map>
#include <memory>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "ai/head/Models.h"
#include "ai/head/TissueMap.h"

namespace ai {

/// Bodies of teeth with their roots, by their numbers, as they lie in the patient.
using ToothBodies = std::map<int, std::shared_ptr<xPolyData>>;

struct CtTeeth {
    ToothBodies bodies;
    std::vector<int> unclear;  ///< that are there, but not to be seen well enough
};

/// The teeth of a jaw. `origin` is where the CT's first voxel lies. NoResult if there are none, and if most are
/// unclear.
Result<CtTeeth> FindCtTeeth(const Ct& ct, const Models& models, Jaw jaw, const ml::vec3d& origin, Job& job);

/// The one tooth around a place in the patient, near its middle. It keeps off the `others`; one of the same jaw that
/// has swallowed the place is divided, and comes along with what is left of it, null when that is nothing. NoResult if
/// there is no tooth.
Result<ToothBodies> FindCtTooth(const Ct& ct, const Models& models, Jaw jaw, int number, const ml::vec3d& place,
                                const ToothBodies& others, const ml::vec3d& origin, Job& job);

}  // namespace ai
