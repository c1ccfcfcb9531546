#pragma once

#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"

/// What leads from the margin lines to the insides of crowns, for the ways between the steps. Later changes to a tooth
/// repeat it.
namespace CrownWorkflow {

Status NeedMargins(CrownDesign& design, Job& job);
Status CutPreparedTeeth(CrownDesign& design, Job& job);
/// Otherwise a crown would be made for the wrong tooth.
Status NeedOwnMargins(CrownDesign& design, Job& job);
/// Those that the user has set stay. A bridge that has got another tooth needs a new one.
Status FindDirections(CrownDesign& design, Job& job);
/// Finds the way off all these stumps together. `start` leads out of them.
using DirectionSearch = std::function<Result<ml::vec3f>(xPolyData* stumps, const ml::vec3f& start, Job& job)>;
Act<CrownDesign> FindDirectionsBy(const DirectionSearch& search);
Act<CrownDesign> FindBestDirectionBy(const DirectionSearch& search, const std::vector<int>& teeth);
Status NeedBottoms(CrownDesign& design, Job& job);
/// Only for the eye, so a crown without it goes on. The finished one is measured.
Status ShowMinimalThickness(CrownDesign& design, Job& job);
/// Puts offset copings in the place of crowns with a tooth's shape.
Status ShapeCopings(CrownDesign& design);

std::vector<int> Without(const CrownDesign& design, std::vector<int> teeth, const Role& role);

}  // namespace CrownWorkflow
