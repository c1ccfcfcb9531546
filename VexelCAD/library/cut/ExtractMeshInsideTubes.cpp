/*
 * Cuts a mesh along tubes around closed curves, using each point's distance to the nearest curve
 * and cutting where it equals the radius. A cut between points is only as good as the edges are
 * short, so a copy of the mesh is first refined near the walls. Protected points are then given a
 * distance beyond the radius, which keeps them out of the tubes. Distances and refined copy belong
 * together: there must be one value for each point of the copy.
 */
#include "VexelCAD/library/cut/ExtractMeshInsideTubes.h"

#include "VexelCAD/library/curves/meshes/Protections.h"
#include "VexelCAD/library/cut/deliver.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/remesh/Subdivide.h"

namespace xMeshLibrary {
namespace {

using Lines = std::vector<ml::rtree::segments>;

// Each point keeps its distance to the nearest line, which unites the tubes. The lines are taken
// in turn and only the points in parallel, so no two threads write the same entry.
std::vector<float> Distances(const Lines& lines, std::span<const ml::vec3f> points) {
    std::vector<float> distances(points.size(), ml::rtree::Anywhere);
    for (const ml::rtree::segments& line : lines)
        ml::alg::parallel_for(
            static_cast<long>(points.size()),
            [&](long i) { distances[i] = std::min(distances[i], std::sqrt(line.closest(points[i]).distance2)); }, 64);
    return distances;
}

/// Divides the edges that may pass the tubes' walls, until they are short. What a cut left may be triangles from one
/// side of a body to the other: of those only the ends matter, so each round looks anew. Returns how far its points are
/// from the lines then.
std::vector<float> Refine(xPolyData* mesh, const Lines& lines, float radius, xPolyData* protection) {
    constexpr int Enough = 8;  // halves edges to a 256th
    TProtection held(mesh->Points().size());
    if (protection) FillMeshProtection(mesh, protection, held);
    for (int round = 0;; ++round) {
        const auto points = mesh->Points();
        std::vector<float> distances = Distances(lines, points);
        if (round == Enough) return distances;
        // The longest edge at each point tells how far from a wall the point may be and still have
        // an edge that reaches it.
        std::vector<float> longest(points.size());
        for (const auto& t : mesh->Triangles())
            for (int k = 0; k < 3; ++k) {
                const auto a = t[k], b = t[(k + 1) % 3];
                const float length = distance(points[a], points[b]);
                longest[a] = std::max(longest[a], length);
                longest[b] = std::max(longest[b], length);
            }
        TProtection mask = held;
        // `held` covers the points the mesh had at the start; points added since then begin
        // unprotected.
        mask.resize(points.size());
        // Where an edge passes a wall, one of its ends is at most half its length from there, and
        // so is that end's distance from the radius. At least that end stays free to be divided.
        // With radius 1, a point at distance 3 is held if its longest edge is 3, since 2 > 1.5,
        // but not if it is 6.
        for (std::size_t i = 0; i < mask.size(); ++i) mask[i] |= std::abs(distances[i] - radius) > longest[i] / 2;
        Subdivide(mesh, mask, nullptr, radius * 0.25f, 1);
        // No point was added, so the distances still fit the mesh and another round would change
        // nothing.
        if (mask.size() == distances.size()) return distances;
    }
}

}  // namespace

Status ExtractMeshInsideTubes(xPolyData* mesh, const std::vector<xPolyData*>& curves, xPolyData* output, float radius,
                              bool outside, xPolyData* complement, xPolyData* protection) {
    if (Status usable = ml::cut::check(mesh); !usable) return usable;
    if (!(radius > 0)) return Fail(Failure::Kind::BadInput, "A tube needs a radius.");
    std::vector<xPolyData*> closed;
    for (xPolyData* const curve : curves)
        if (curve && curve->GetNumberOfPoints() > 2) closed.push_back(curve);
    if (closed.empty()) return Fail(Failure::Kind::BadInput, "There is no curve to cut along.");
    if (protection && !protection->HasPointsPolys()) protection = nullptr;

    vtkNew<xPolyData> work;
    CopyMesh(mesh, work, false, false);
    Lines lines;
    for (xPolyData* const curve : closed) {
        std::vector<std::array<int, 2>> pieces;
        const int count = static_cast<int>(curve->GetNumberOfPoints());
        // The last piece leads back to the start and closes the curve: four points give 0-1, 1-2,
        // 2-3 and 3-0.
        for (int i = 0; i < count; ++i) pieces.push_back({i, (i + 1) % count});
        lines.emplace_back(curve->Points(), pieces);
    }
    std::vector<float> distances = Refine(work, lines, radius, protection);
    if (protection) {
        // Protection is looked up again because refining added points. It comes after refining,
        // which needs the true distances.
        TProtection mask;
        FillMeshProtection(work, protection, mask);
        for (std::size_t i = 0; i < mask.size(); ++i)
            if (mask[i]) distances[i] = radius + 1;
    }
    using ml::csg::classification;
    // Cuts the refined copy, not `mesh`, since the distances are numbered by its points.
    return ml::cut::cut(work.GetPointer(), std::span<const float>(distances), radius,
                        outside ? classification::above : classification::below, output, complement, false);
}

// A null curve, or one of fewer than three points, is passed over there and ends as bad input.
Status ExtractMeshInsideTube(xPolyData* mesh, xPolyData* curve, xPolyData* output, float radius, bool outside,
                             xPolyData* complement, xPolyData* protection) {
    return ExtractMeshInsideTubes(mesh, {curve}, output, radius, outside, complement, protection);
}

}  // namespace xMeshLibrary
