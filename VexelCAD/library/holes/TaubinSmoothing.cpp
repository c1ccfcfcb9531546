/*
 * Smooths a mesh with alternating steps towards and away from the neighbours' mean, and computes
 * directions and normals along a closed curve on a mesh. The second task first brings curve and
 * ids into one orientation, then takes differences between neighbouring ids, and at last smooths
 * both rows of vectors.
 */
#include "VexelCAD/library/holes/TaubinSmoothing.h"

#include <vtkIdList.h>
#include <vtkPoints.h>

#include <algorithm>

#include "VexelCAD/library/deform/CotangentConnectivity.h"
#include "VexelCAD/library/deform/SmoothMesh.h"
#include "VexelCAD/library/deform/SmoothPoints.h"
#include "VexelCAD/library/holes/CheckPointsOrientation.h"
#include "VexelCAD/library/mesh/PointOnMesh.h"
#include "VexelCAD/library/mesh/Points.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xMeshLibrary {

using ml::vec3f;

void TaubinSmoothing(xPolyData* mesh, const std::vector<unsigned char>& mask, int iterations) {
    // A mask shorter than the number of points changes nothing; a longer one is accepted.
    if (!mesh || mask.size() < static_cast<std::size_t>(mesh->GetNumberOfPoints())) return;
    const auto points = mesh->Points();
    vtkNew<vtkPoints> means;
    means->SetNumberOfPoints(static_cast<long long>(points.size()));
    const auto mean = ml::vtk::range::points(means);
    for (int i = 0; i < iterations; ++i)
        for (const float step : {0.5f, -0.53f}) {
            // The means are computed anew for each half step and before any point moves. The
            // parallel loop then writes just its own point and its result doesn't depend on the
            // order.
            AccumulateLaplacianInfo(mesh, means);
            ml::alg::parallel_for(static_cast<long>(points.size()), [&](long p) {
                // A point at 0 with its mean at 1 goes to 0.5; if the mean stayed there, the
                // second step would bring it back to 0.235.
                if (mask[p] == 0) points[p] += (mean[p] - points[p]) * step;
            });
            mesh->PointsModified();
        }
}

void TangentsAndNormalsAtMeshBoundary(xPolyData* mesh, vtkPoints* curve, vtkIdList* ids, std::vector<float>& tangents,
                                      std::vector<float>& normals, bool smooth) {
    if (!mesh || !mesh->HasPointsPolys() || !curve || curve->GetNumberOfPoints() == 0) return;
    vtkNew<vtkIdList> found;
    if (!ids) {
        PointOnMeshIds(mesh, curve, found);
        ids = found;
    }
    mesh->ComputeNormals(*mesh->point_poly_connectivity(), false);
    if (smooth) SmoothMesh(mesh, false, true, false, 5, 3);
    if (CheckPointsOrientation(std::span<const long long>(ids->GetPointer(0), ids->GetNumberOfIds()), mesh->Triangles(),
                               *mesh->point_poly_connectivity())) {
        // The first id keeps its place: 7, 8, 9 become 7, 9, 8. A list given by the caller is
        // changed too.
        std::reverse(ids->GetPointer(0) + 1, ids->GetPointer(0) + ids->GetNumberOfIds());
        ReversePoints(curve, true);
    }
    const long long count = ids->GetNumberOfIds();
    const auto points = mesh->Points();
    const auto* up = reinterpret_cast<const vec3f*>(mesh->GetPointNormalsPointer());
    tangents.assign(3 * count, 0);
    normals.assign(3 * count, 0);
    auto* along = reinterpret_cast<vec3f*>(tangents.data());
    auto* across = reinterpret_cast<vec3f*>(normals.data());
    for (long long i = 0; i < count; ++i) {
        // The neighbours wrap round the ends: of four ids the first uses the fourth and the
        // second.
        const long long before = ids->GetId(i == 0 ? count - 1 : i - 1), after = ids->GetId(i + 1 == count ? 0 : i + 1);
        along[i] = normalized(points[after] - points[before]);
        const vec3f n = up[ids->GetId(i)];
        // Takes the part along the curve out of the normal. With the direction (1, 0, 0) a normal
        // of (0.6, 0, 0.8) becomes (0, 0, 0.8) and then (0, 0, 1).
        across[i] = normalized(n - along[i] * dot(n, along[i]));
    }
    for (std::vector<float>* row : {&tangents, &normals}) {
        SmoothPoints(row->data(), count, 5, 10, false, false);
        // Averaging shortens vectors, so they get unit length again. The two rows are smoothed
        // apart and needn't be exactly perpendicular afterwards.
        xArrayLibrary::NormalizeArray3D(row->data(), count);
    }
}

}  // namespace xMeshLibrary
