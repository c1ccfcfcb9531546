#pragma once

#include "foundation/Job.h"
#include "foundation/Result.h"

class xPolyData;

/// Moves the parts of a closed body that lie nearer than `gap`, above 0, to an open surface, or slightly beneath it, up
/// to that height over it. Fails when the body crosses the surface by more than some tenths of a millimetre.
Status KeepOff(xPolyData* body, xPolyData* surface, float gap, Job& job = Job::Silent());

/// Whether any of their triangles meet.
bool Meet(xPolyData* a, xPolyData* b);
