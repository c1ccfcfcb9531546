#pragma once

#include "VexelCAD/library/mesh/xPolyData.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

/// The bone around an area of it, as far as a stiff shell over the area can follow it: sockets and other narrow hollows
/// are bridged, and what would hold the shell back is filled. It keeps off the bone by the gap, and is closed.
Result<xPolyDataPtr> MakeGraftSeat(xPolyData* bone, xPolyData* area, float gap, Job& job = Job::Silent());

/// What of such a seat lies over an area of the bone, in one piece and with an even border. Empty when that has none.
std::shared_ptr<xPolyData> FindOnSeat(xPolyData* seat, xPolyData* bone, xPolyData* area);
