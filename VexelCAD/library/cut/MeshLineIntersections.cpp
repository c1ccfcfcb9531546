/*
 * Collects the points where a segment meets a mesh by sending a ray of limited length through its
 * polygon tree.
 */
#include "VexelCAD/library/cut/MeshLineIntersections.h"

#include "VexelCAD/library/mesh/xPolyData.h"

namespace xMeshLibrary {

void MeshLineIntersections(xPolyData* mesh, const double* start, const double* end, vtkPoints* output) {
    if (!output || !mesh || !mesh->HasPointsPolys()) return;
    const ml::vec3d from(start), along = ml::vec3d(end) - from;
    const double length = ml::length(along);
    // Written as a negation so that a NaN length returns too. Below, the direction is divided by
    // this length, which makes hit distances run from 0 to `length`.
    if (!(length >= 0x1p-26)) return;
    const auto hits = mesh->polygon_tree()->hits({from, along / length}, 0, length);
    if (hits.empty()) return;
    output->SetNumberOfPoints(static_cast<vtkIdType>(hits.size()));
    for (std::size_t i = 0; i < hits.size(); ++i)
        output->SetPoint(static_cast<vtkIdType>(i), hits[i].point.x, hits[i].point.y, hits[i].point.z);
    output->Modified();
}

}  // namespace xMeshLibrary
