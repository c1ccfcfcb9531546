#pragma once

#include "foundation/Job.h"
#include "foundation/Result.h"

class xPolyData;

namespace xMeshLibrary {

struct ReconstructOptions {
    /// Ends the new surface at the longest border of the mesh and those within 1 mm of it. Otherwise it is closed.
    bool clipBoundary = false;
    /// It gets no more triangles than this many times those of the mesh, unless some would pass through others then,
    /// ...
    double growth = 1.2;
    /// ... nor than this.
    double most = 1e9;
};

/// Lays a new surface over that of a mesh: sound whatever the triangles were like, and closed where they were missing.
/// Outputs may be the mesh; after a failure or a cancel they are as they were.
Status PoissonReconstruct(xPolyData* mesh, xPolyData* output, const ReconstructOptions& options = {},
                          Job& job = Job::Silent());

}  // namespace xMeshLibrary
