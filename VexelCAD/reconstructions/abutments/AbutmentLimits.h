#pragma once

#include "VexelCAD/reconstructions/abutments/AbutmentWorkflow.h"

namespace AbutmentWorkflow {

/// The same for whoever keeps abutments in another design. `finished`: a body that is measured itself, or null.
std::vector<Limit> FindLimits(const xMarkerRegistration& implant, abutments::Plan plan, xPolyData* finished,
                              bool profile);

/// Refuses while an abutment, or a profile, lies outside what its maker allows.
Status NeedLimits(const AbutmentPlans& plans, bool profile,
                  const std::function<std::vector<Limit>(int tooth, const abutments::Plan& plan)>& find);

}  // namespace AbutmentWorkflow
