#pragma once

#include <vector>

#include "VexelView/core/Coordinates.h"
#include "ai/head/TissueMap.h"

class TCPRCurve;
class TMainForm;
class TRawData;

/// A line that was found in the CT, in the plan.
std::vector<VolumePoint> PlaceInPlan(const TRawData& volume, const ai::Line& found);

/// Lays a panoramic curve along an arch that was found in the CT, on the plane that fits it best.
void ProposeCurve(TMainForm& form, TCPRCurve& curve, const ai::Line& arch);
