#pragma once

#include "VexelCAD/library/mesh/xPolyData.h"

namespace ml::csg {

/// Surfaces that were one before earlier results were rounded lie next to each other, not on each other, and would
/// enclose shards. Where triangles of `other` lie on `mesh` but for that, this gives `mesh` their points and edges,
/// so that both have the same triangles there. Null when there are none, or when all coincide exactly.
xPolyDataPtr imprint(xPolyData* mesh, xPolyData* other);

}  // namespace ml::csg
