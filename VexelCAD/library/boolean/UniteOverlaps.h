#pragma once

#include "foundation/Job.h"
#include "foundation/Result.h"

class xPolyData;

/// Makes one sound surface of a closed mesh that crosses itself: what lies inside it, however often, is the body. After
/// a failure the mesh is as it was. A sound mesh stays as it is.
Status UniteOverlaps(xPolyData* mesh, Job& job = Job::Silent());
