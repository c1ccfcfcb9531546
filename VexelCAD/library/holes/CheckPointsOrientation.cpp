/*
 * Decides by a vote over its steps whether a row of mesh points follows its triangles, and turns a
 * curve round if the answer isn't the wanted one.
 */
#include "VexelCAD/library/holes/CheckPointsOrientation.h"

#include <vtkPoints.h>

#include <algorithm>

#include "VexelCAD/library/mesh/PointOnMesh.h"
#include "VexelCAD/library/mesh/Points.h"
#include "VexelCAD/library/mesh/xPolyData.h"

namespace xMeshLibrary {

bool CheckPointsOrientation(std::span<const long long> ids, std::span<const ml::triangle_ids> triangles,
                            const ml::topology::point_poly_connectivity& around) {
    const auto runs_along = [&](long long a, long long b) {
        // The first triangle found with both points decides. In (4, 7, 9) the step 4 to 7 runs
        // along, 4 to 9 against.
        for (const int t : around[static_cast<int>(a)])
            for (int k = 0; k < 3; ++k)
                if (triangles[t][k] == a && std::ranges::count(triangles[t], b) > 0)
                    return triangles[t][(k + 1) % 3] == b;
        return false;
    };
    long sum = 0;
    // A step that follows no triangle's edge counts against. Three along and two against give 1,
    // so true; fewer than two ids give 0, also true.
    for (std::size_t i = 1; i < ids.size(); ++i) sum += runs_along(ids[i - 1], ids[i]) ? 1 : -1;
    return sum >= 0;
}

bool CheckPointsOrientation(xPolyData* mesh, vtkPoints* curve, bool wanted) {
    if (!mesh || !mesh->HasPointsPolys() || !curve || curve->GetNumberOfPoints() < 2) return false;
    std::vector<long long> ids;
    PointOnMeshIds(mesh, curve, ids);
    if (CheckPointsOrientation(ids, mesh->Triangles(), *mesh->point_poly_connectivity()) == wanted) return false;
    ReversePoints(curve, true);
    return true;
}

}  // namespace xMeshLibrary
