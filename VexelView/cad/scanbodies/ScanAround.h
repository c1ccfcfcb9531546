#pragma once

#include <memory>

#include "VexelCAD/library/teeth/ToothPose.h"

class xPolyData;

/// What the scan shows around an implant, in the implant's frame.
std::shared_ptr<xPolyData> ScanAround(xPolyData& scan, const teeth::ToothPose& pose);
