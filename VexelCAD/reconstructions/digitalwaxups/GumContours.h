#pragma once

#include "VexelCAD/reconstructions/teeth/SetupWorkflow.h"

namespace DigitalWaxup {

/// Contours for gum around the new teeth of a jaw, one for each row of neighbours. `height`: on the teeth, in mm.
/// `smoothness`: 0 to 10. Rows around which nothing can be proposed have none.
std::vector<std::vector<ml::vec3f>> ProposeContours(const SetupDesign& design, float height, int smoothness,
                                                    Job& job = Job::Silent());

}  // namespace DigitalWaxup
