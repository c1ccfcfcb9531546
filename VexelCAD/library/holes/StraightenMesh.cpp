/*
 * Evens out a border by moving its points to the middle between their neighbours along the loop,
 * while a weighted smoothing lets the surface nearby follow. Loops are lists of point ids, and
 * those with fewer than three points are passed over. The version for borders works on a copy: it
 * finds the loop, prunes it, finds it again because pruning changes the border, and hands its
 * point ids to the general version.
 */
#include "VexelCAD/library/holes/StraightenMesh.h"

#include <algorithm>

#include "VexelCAD/library/curves/meshes/ExtractCurves.h"
#include "VexelCAD/library/cut/BoundaryFaces.h"
#include "VexelCAD/library/deform/ComputeDistanceField.h"
#include "VexelCAD/library/deform/SmoothArrays.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/PointOnMesh.h"

namespace xMeshLibrary {
namespace {

/// The only triangle at an edge, or -1.
int border_face(std::span<const ml::triangle_ids> triangles, const ml::topology::point_poly_connectivity& around,
                long long a, long long b) {
    int face = -1;
    for (const int t : around[static_cast<int>(a)])
        if (std::ranges::count(triangles[t], b) > 0) {
            // A second triangle means that the edge lies inside the surface.
            if (face >= 0) return -1;
            face = t;
        }
    return face;
}

// Null when the mesh has no border; callers then stop.
xPolyDataPtr find_loop(xPolyData* mesh, const float* point) {
    xPolyDataPtr loop = MakePolyData();
    BoundaryEdges(mesh, loop.get());
    if (!loop->HasPointsLines()) return nullptr;
    if (point)
        ExtractClosestCurve(loop.get(), point, false);
    else
        ExtractLongestCurve(loop.get(), false);
    ExtractCurve(loop.get(), 0, loop.get());
    return loop;
}

}  // namespace

void StraightenMeshOnPoints(xPolyData* mesh, const std::vector<std::vector<long long>>& loops, float width,
                            int iterations, vtkTransform* transform, const std::vector<unsigned char>& protection) {
    if (!mesh || !mesh->HasPointsPolys()) return;
    std::vector<long long> all;
    for (const auto& loop : loops)
        if (loop.size() >= 3) all.insert(all.end(), loop.begin(), loop.end());
    if (all.empty()) return;
    const auto around = mesh->point_poly_connectivity();
    const auto neighbours = mesh->point_point_connectivity();
    const auto triangles = mesh->Triangles();
    const auto points = mesh->Points();

    std::vector<float> held;
    if (width > 0) {
        ComputeDistanceFieldFromPoints(mesh, all, held, width, transform);
        const bool mask = protection.size() == held.size();
        // 1 holds a point in place and smaller values let it follow. With a width of 2 a point 0.5
        // away gets 0.25, and from 2 on it gets 1. Points of the loops get 1 as well, since the
        // step along the loop moves them. Protection of another length than the points is ignored.
        for (std::size_t i = 0; i < held.size(); ++i)
            held[i] = held[i] == 0 || (mask && protection[i] != 0) ? 1 : std::min(held[i] / width, 1.f);
    }
    for (int i = 0; i < iterations; ++i) {
        for (const auto& loop : loops) {
            if (loop.size() < 3) continue;
            long long before = loop.back();
            for (std::size_t k = 0; k < loop.size(); ++k) {
                const long long at = loop[k], after = loop[k + 1 == loop.size() ? 0 : k + 1];
                // Both edges must lie on the border, or the point stays. Triangles don't change in
                // these passes, so the connectivity fetched above remains valid.
                const int first = border_face(triangles, *around, before, at),
                          second = border_face(triangles, *around, at, after);
                // A single triangle in the corner would collapse.
                if (first >= 0 && second >= 0 && first != second) points[at] = (points[before] + points[after]) * 0.5f;
                // The next point sees this one where it is now, as points are moved in place one
                // after the other.
                before = at;
            }
        }
        // One smoothing step follows each pass over the loops, so the surface keeps up with the
        // border.
        if (!held.empty())
            xArrayLibrary::IterWeightedLaplacianSmoothArray3D(
                points[0].data(), [&](long p) { return (*neighbours)[static_cast<int>(p)]; },
                [&](long p) { return held[p]; }, static_cast<long long>(points.size()), 1);
    }
    // The coordinates were written directly into the array, so the mesh has to be told.
    mesh->PointsModified();
}

void StraightenMeshOnBoundary(xPolyData* input, float width, int iterations, xPolyData* output, const float* point) {
    if (!input || !output || !input->HasPointsPolys()) return;
    CopyMesh(input, output, false, false);
    xPolyDataPtr loop = find_loop(output, point);
    if (!loop) return;
    PruneBoundaryEars(output, loop->GetPoints());
    loop = find_loop(output, point);
    if (!loop) return;
    std::vector<long long> ids;
    PointOnMeshIds(output, loop->GetPoints(), ids);
    StraightenMeshOnPoints(output, {ids}, width, iterations);
}

}  // namespace xMeshLibrary
