#pragma once

#include "VexelCAD/library/segmentation/ToothSeparation.h"

namespace thimbles {

/// Where a tooth comes out of the gum: a line around the whole tooth, on the closed `body` that was made of it. Between
/// neighbours, which hide it, the line goes on from the gum at both sides. The body, which may end there, is led down
/// into the gum. `up` leads out of the gum. Fails when the scan doesn't show enough of the gum around the tooth.
Result<std::vector<ml::vec3f>> FindNeck(xPolyData* scan, const ToothLabels& labels, int tooth, xPolyData& body,
                                        const ml::vec3d& up, Job& job = Job::Silent());

/// The same line on the scan, and where it would go on under the neighbours.
Result<std::vector<ml::vec3f>> FindGumLine(xPolyData* scan, const ToothLabels& labels, int tooth, const ml::vec3d& up);

}  // namespace thimbles
