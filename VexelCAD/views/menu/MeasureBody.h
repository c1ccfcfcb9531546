#pragma once

#include "VexelCAD/library/mesh/xPolyData.h"

struct xMeasure;

/// What a plane, a sphere or a tetrahedron looks like in the world: a disc around the middle of its edge, a ball as
/// large as its places say on average, and a regular body on the edge whose base lies towards the last place. Empty for
/// others, and where the places leave it open.
xPolyDataPtr MakeMeasureBody(const xMeasure& measure);
