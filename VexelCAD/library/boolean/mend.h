#pragma once

#include "VexelCAD/library/mesh/xPolyData.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

namespace ml::csg {

/// Makes a mesh fit for solid operations where it is certain how: cracks are sewn, fins taken out, triangles that face
/// the wrong way turned, holes of a few triangles closed, and a body that crosses itself becomes what it encloses. Null
/// when nothing has to be done. Fails with the reason when the mesh can't be a solid's or a scan's surface. An open
/// surface stays open.
Result<xPolyDataPtr> mend(xPolyData* mesh, Job& job);

/// Remembers, until the mesh changes, that there is nothing to mend: a chain of operations needs no new look each time.
void set_fit(xPolyData* mesh);
/// A copy, or some whole pieces, of a mesh with nothing to mend have nothing to mend either.
void inherit_fit(xPolyData* from, xPolyData* to);

}  // namespace ml::csg
