/*
 * Takes triangles out of meshes: small or unmatched pieces, unused points, particles below a size,
 * and corners where the border pinches. The filters by triangle count share one helper that labels
 * points by connected component, counts triangles per label and copies the large components to a
 * separate mesh; each caller then decides what to do when nothing was left. The filters by
 * closeness and by size split the mesh into separate meshes instead, choose among those and merge
 * the chosen ones.
 */
#include "VexelCAD/library/holes/RemoveComponents.h"

#include <vtkPoints.h>

#include <QString>
#include <algorithm>
#include <cmath>
#include <map>

#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/ml/graph.h"

namespace xMeshLibrary {
namespace {

/// The pieces with more triangles than the limit, which gets the largest piece's. Without the points that no triangle
/// uses. False when nothing is left.
template <class Limit>
bool keep_large(xPolyData* mesh, Limit&& limit, xPolyData* output, bool attributes) {
    if (!mesh || !mesh->HasPointsPolys()) return false;
    const auto triangles = mesh->Triangles();
    std::vector<int> pieces(mesh->GetNumberOfPoints());
    const auto around = mesh->point_point_connectivity();
    const int count = ml::graph::find_connected_components(std::span(pieces), [&](int p, auto&& push) {
        for (const int other : (*around)[p]) push(other);
    });
    std::vector<long> sizes(count, 0);
    // The corners of a triangle are neighbours and so carry one label, which makes the first
    // corner enough to count it. A point without triangles forms a component that stays at 0.
    for (const auto& t : triangles) ++sizes[pieces[t[0]]];
    const float least = limit(static_cast<float>(*std::ranges::max_element(sizes)));
    std::vector<unsigned char> mask(pieces.size());
    bool any = false;
    for (std::size_t i = 0; i < pieces.size(); ++i) {
        // The comparison is strict: with a limit of 500 a piece of 500 triangles goes and one of
        // 501 stays. The test against 0 keeps unused points out even when the limit is negative.
        mask[i] = sizes[pieces[i]] > 0 && static_cast<float>(sizes[pieces[i]]) > least;
        any |= mask[i] != 0;
    }
    if (any) ml::vtk::poly::subset_polys_from_point_mask(mesh, output, mask, attributes);
    return any;
}

}  // namespace

// With a fraction of 1 or more even the largest piece isn't above the limit, so the mesh stays as
// it was.
void RemoveSmallConnectedComponents(xPolyData* mesh, float fraction) {
    const xPolyDataPtr kept = MakePolyData();
    if (!keep_large(
            mesh, [=](float largest) { return largest * fraction; }, kept.get(), false))
        return;
    const double* b = kept->GetBounds();
    // The tolerance follows the diagonal of what was kept, not of the whole input, so a far speck
    // that is gone doesn't widen it. A diagonal of 100 gives 0.01.
    const double size = std::hypot(b[1] - b[0], b[3] - b[2], b[5] - b[4]);
    const xPolyDataPtr clean = MakePolyData();
    CleanPolys(kept.get(), clean.get(), static_cast<float>(size * 1e-4), false);
    if (clean->HasPoints()) CopyMesh(clean.get(), mesh, false, false);
}

void RemoveSmallConnectedComponentsStaticClean(xPolyData* mesh, float fraction) {
    const xPolyDataPtr kept = MakePolyData();
    if (keep_large(
            mesh, [=](float largest) { return largest * fraction; }, kept.get(), true))
        CleanPolysWithoutTolerance(kept.get(), mesh, true);
}

// The limit ignores the largest piece, so here that one can go too. The mesh is then emptied,
// where the filters by fraction leave it alone.
void RemoveSpecks(xPolyData* mesh, int triangles) {
    const xPolyDataPtr kept = MakePolyData();
    if (keep_large(
            mesh, [=](float) { return static_cast<float>(triangles); }, kept.get(), false))
        CopyMesh(kept.get(), mesh, false, false);
    else
        mesh->InitializeMesh();
}

void RemoveNonCorrespondingComponents(xPolyData* reference, xPolyData* mesh, xPolyData* output) {
    std::vector<xPolyDataPtr> wanted, pieces;
    ExtractMeshes(reference, wanted, false);
    ExtractMeshes(mesh, pieces, false);
    // Equal counts are taken as a full match, without comparing where the pieces lie.
    if (wanted.size() == pieces.size()) return CopyMesh(mesh, output, false, false);
    std::vector<xPolyData*> chosen;
    for (const xPolyDataPtr& piece : wanted) {
        const int i = ExtractClosestMesh(piece.get(), pieces, 50);
        // Two reference pieces may have the same nearest piece, which is taken once. The output
        // can therefore have fewer pieces than the reference.
        if (i < 0 || i >= static_cast<int>(pieces.size()) || std::ranges::count(chosen, pieces[i].get()) > 0) continue;
        chosen.push_back(pieces[i].get());
    }
    const xPolyDataPtr result = MakePolyData();
    MergePolys(chosen, result.get(), false, false);
    CopyMesh(result.get(), output, false, false);
}

void RemoveUnusedPoints(xPolyData* mesh) {
    if (!mesh || !mesh->HasPointsPolys()) return;
    std::vector<unsigned char> used(mesh->GetNumberOfPoints(), 0);
    for (const auto& t : mesh->Triangles())
        for (const long long p : t) used[p] = 1;
    const ml::mapping_t points = ml::alg_r::mapping_from_mask(used);
    if (points.inverse.size() == used.size()) return;
    // Triangles are renumbered from old to new ids, while points are picked by a list from new to
    // old. With used bytes 1, 0, 1, 1 the list is 0, 2, 3, and old id 2 becomes 1.
    const auto polys = ml::vtk::array::remap(mesh->GetPolys(), points.forward);
    mesh->SetPoints(ml::vtk::array::subset(mesh->GetPoints(), points.inverse));
    mesh->SetPolys(polys);
}

Result<double> FilterSmallParticles(xPolyData* mesh, double threshold, bool asUnion, bool showProgress,
                                    const QString& title) {
    std::vector<xPolyDataPtr> pieces;
    ExtractMeshes(mesh, pieces, !asUnion);
    if (pieces.empty()) return 0;
    double sum = 0;
    std::vector<xPolyData*> kept;
    for (const xPolyDataPtr& piece : pieces) {
        auto [area, volume] = piece->ComputeAreaVolume();
        // A piece with a large surface but little volume, such as an open sheet, is measured by
        // its area. With a threshold of 5, area 60 and volume 1 it is kept and adds 60; with area
        // 40 it is dropped, as its volume of 1 counts.
        if (area > 10 * threshold) volume = area;
        if (threshold > std::min(area, volume)) continue;
        kept.push_back(piece.get());
        sum += volume;
    }
    // Nothing was dropped and there is nothing to join, so the mesh needn't be rebuilt.
    if (kept.size() == 1 && pieces.size() == 1) return sum;
    if (asUnion && !kept.empty()) {
        const xPolyDataPtr whole = MakePolyData();
        // The union goes to its own mesh, so an error returns before the input is touched.
        if (const Status done = MakeUnion(kept, whole.get(), showProgress, title); !done)
            return tl::unexpected(done.error());
        CopyMesh(whole.get(), mesh, false, false);
        return sum;
    }
    // Also reached for a union of which no piece was kept; the mesh is cleared and the sum is 0.
    mesh->InitializeMesh();
    MergeMeshes(kept, mesh, false, false, true, true);
    return sum;
}

void ForceUniqueBoundaryVertex(xPolyData* mesh) {
    // Taking triangles out makes a new border, which may pinch again, so the search is repeated.
    // It ends early once a pass finds no such place.
    constexpr int Passes = 3;
    for (int pass = 0; pass < Passes && mesh && mesh->HasPointsPolys(); ++pass) {
        const auto points = mesh->Points();
        const auto triangles = mesh->Triangles();
        // A point where the border passes more than once starts more than one of its edges. Points at the same place
        // count as one.
        std::map<std::array<float, 3>, std::vector<int>> starts;
        for (const auto& [a, b] : ml::topology::compute_boundary_edges(triangles, *mesh->point_poly_connectivity()))
            starts[{points[a].x, points[a].y, points[a].z}].push_back(a);
        std::vector<unsigned char> pinched(points.size(), 0);
        bool any = false;
        for (const auto& [place, ids] : starts)
            if (ids.size() > 1) {
                any = true;
                // When edges start at points 4 and 9 and both have the same coordinates, both ids
                // are marked, and triangles at either one go.
                for (const int id : ids) pinched[id] = 1;
            }
        if (!any) return;
        std::vector<ml::triangle_ids> kept;
        for (const auto& t : triangles)
            if (!pinched[t[0]] && !pinched[t[1]] && !pinched[t[2]]) kept.push_back(t);
        const xPolyDataPtr open = MakePolyData();
        open->SetPoints(mesh->GetPoints());
        open->SetPolys(ml::vtk::memory::make_polys(kept));
        if (kept.empty())
            mesh->ResetPolys();
        else
            CleanMesh(open.get(), mesh, false, false);
    }
}

}  // namespace xMeshLibrary
