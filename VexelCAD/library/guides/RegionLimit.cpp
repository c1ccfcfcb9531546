/*
 * Cuts a voxel shell back to what lies over one part of a surface. The edges that the part shares
 * with the rest are collected beforehand and handed in as the border. A second volume is filled
 * with the distance from that border, negative over the part and positive beyond, and the shell
 * becomes the rounded intersection of both. Pieces that this cuts loose are removed last, by
 * turning their sign. The shell isn't written before the second volume is complete, so cancelling
 * leaves it as it was.
 */
#include "VexelCAD/library/guides/RegionLimit.h"

#include <vtkFloatArray.h>
#include <vtkImageData.h>
#include <vtkNew.h>
#include <vtkPointData.h>

#include <cmath>

#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/ml/graph.h"
#include "VexelCAD/library/volume/AllocateVolume.h"
#include "VexelCAD/library/volume/SmoothVolume.h"
#include "VexelCAD/library/volume/VolumeGeometry.h"
#include "VexelCAD/library/volume/near_surface.h"

using ml::vec3f;
using Segments = std::vector<std::array<vec3f, 2>>;

namespace {

/// Where the border runs along a ridge, all of the space around the ridge is as near to one side as to the other. This
/// much of it goes.
constexpr float Inset = 0.1f;

ml::rtree::segments TreeOf(std::span<const std::array<vec3f, 2>> border) {
    std::vector<vec3f> points;
    std::vector<std::array<int, 2>> ends;
    for (const auto& [a, b] : border) {
        const int first = static_cast<int>(points.size());
        points.insert(points.end(), {a, b});
        ends.push_back({first, first + 1});
    }
    return {points, ends};
}

/// An open surface has an underside too, where some of a shell may be left.
void KeepLargestPiece(const ml::voxel::grid& g, float* voxels) {
    const long steps[3]{1, g.size[0], 1L * g.size[0] * g.size[1]};
    std::vector<int> pieces(g.count());
    std::vector<long> sizes(ml::graph::find_connected_components(pieces, [&](int voxel, auto&& push) {
        for (int axis = 0; axis < 3; ++axis) {
            const long next = voxel + steps[axis];
            // The test on the coordinate keeps the end of a row apart from the start of the next:
            // in a grid 10 wide, voxel 19 has x = 9 and isn't joined to voxel 20.
            if (voxel / steps[axis] % g.size[axis] + 1 < g.size[axis] && (voxels[next] < 0) == (voxels[voxel] < 0))
                push(static_cast<int>(next));
        }
    }));
    // Pieces of the outside have labels too, but keep a size of 0 and so can't win against a piece
    // of the shell.
    for (long i = 0; i < g.count(); ++i)
        if (voxels[i] < 0) ++sizes[pieces[i]];
    const auto largest = std::max_element(sizes.begin(), sizes.end()) - sizes.begin();
    for (long i = 0; i < g.count(); ++i)
        if (voxels[i] < 0 && pieces[i] != largest) voxels[i] = -voxels[i];
}

}  // namespace

Segments SharedBorder(xPolyData* part, xPolyData* rest) {
    constexpr float Touch = 1e-3f;
    Segments border;
    if (!rest->HasPointsPolys()) return border;
    std::vector<std::pair<int, int>> edges;
    xMeshLibrary::BoundaryEdges(part, edges);
    const auto tree = rest->polygon_tree();
    const auto points = part->Points();
    // Tests the middle, since an edge of a hole may touch the rest with its ends alone.
    for (const auto& [a, b] : edges)
        if (tree->closest((points[a] + points[b]) / 2.f, Touch * Touch)) border.push_back({points[a], points[b]});
    return border;
}

Status LimitToRegion(vtkImageData* shell, xPolyData* part, xPolyData* rest,
                     std::span<const std::array<vec3f, 2>> border, float reach, float rounding, Job& job) {
    const ml::voxel::grid g(shell);
    // With `Inset` added, places far over the part are still no higher than -rounding, where the
    // blend below has no effect: a rounding of 3 gives 3.1, and -3.1 + 0.1 = -3.
    const float farthest = std::max(rounding, 2.f) + Inset;
    std::vector<vec3f> points(part->Points().begin(), part->Points().end());
    std::vector<ml::triangle_ids> triangles(part->Triangles().begin(), part->Triangles().end());
    const auto own = static_cast<int>(triangles.size());
    const auto first = static_cast<long long>(points.size());
    points.insert(points.end(), rest->Points().begin(), rest->Points().end());
    for (const auto& [a, b, c] : rest->Triangles()) triangles.push_back({first + a, first + b, first + c});

    // From the border, above 0 beyond it.
    vtkNew<vtkImageData> beyond;
    xVolumeLibrary::AllocateImageData(shell, beyond);
    auto* const limits = static_cast<float*>(beyond->GetScalarPointer());
    // Voxels that the search below doesn't reach count as beyond the border and are cut away.
    std::fill_n(limits, g.count(), farthest);
    const ml::rtree::triangles surface(points, triangles);
    const ml::rtree::segments line = TreeOf(border);
    const bool finished = ml::voxel::near_surface(
        surface, points, triangles, g, reach + 4 * static_cast<float>(xVolumeLibrary::GetMaxSpacing(shell)),
        [&](int x, int y, int z, float, int triangle) {
            const auto& [a, b, c] = triangles[triangle];
            const vec3f foot =
                ml::geom::closest_point_on_triangle(g.at(x, y, z), points[a], points[b], points[c]).point;
            // Measured from the foot on the surface, not from the voxel, so the height over the
            // surface doesn't change the value.
            const auto near = line.closest(foot, farthest * farthest);
            const float away = near ? std::sqrt(near.distance2) : farthest;
            limits[g.index(x, y, z)] = triangle < own ? -away : away;
        },
        [&](double) { return !job.IsCancelled(); });
    if (!finished) return Cancelled();
    xVolumeLibrary::SmoothVolume(beyond, 3);

    auto* const voxels = static_cast<float*>(shell->GetScalarPointer());
    ml::alg::parallel_for(g.count(), [&](long i) {
        const float a = voxels[i], b = limits[i] + Inset;
        // Rounds the edge where both limits are near. With a rounding of 1 and -0.2 for both,
        // hypot(0.8, 0.8) - 1 = 0.13 cuts the place away, while the larger value alone would keep
        // it.
        voxels[i] = a > -rounding && b > -rounding ? std::hypot(a + rounding, b + rounding) - rounding : std::max(a, b);
    });
    KeepLargestPiece(g, voxels);
    return {};
}
