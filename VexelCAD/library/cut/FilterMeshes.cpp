/*
 * Sorts the connected pieces of a mesh by what their borders look like. Split labels the triangles
 * by piece and gives each piece its borders, longest first. The two public functions turn these
 * into one byte a piece, by distance to given curves or by the direction of the longest border,
 * and Take turns that into a mask over the triangles. The labels number the triangles of the mesh
 * that was split, so Take needs that mesh or a shallow copy of it, unchanged.
 */
#include "VexelCAD/library/cut/FilterMeshes.h"

#include <algorithm>
#include <numeric>

#include "VexelCAD/library/cut/edge_polygons.h"
#include "VexelCAD/library/cut/subset_polys.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/ml/graph.h"

namespace xMeshLibrary {
namespace {

using Loop = std::vector<ml::vec3f>;

/// The connected pieces of a mesh: which one each triangle belongs to, and the borders of each.
struct Pieces {
    std::vector<int> labels;
    std::vector<std::vector<Loop>> borders;
};

double Length(const Loop& loop) {
    double length = 0;
    for (std::size_t i = 0; i + 1 < loop.size(); ++i) length += distance(loop[i], loop[i + 1]);
    return length;
}

Pieces Split(xPolyData* mesh) {
    Pieces pieces{std::vector<int>(mesh->Triangles().size()), {}};
    const auto neighbours = mesh->polygon_half_edges();
    const auto around = mesh->point_poly_connectivity();
    // Pieces grow across shared edges, and a negative neighbour is a side with none. The call
    // fills the labels and returns their count, which sizes `borders`.
    pieces.borders.resize(ml::graph::find_connected_components(std::span<int>(pieces.labels), [&](int i, auto&& push) {
        for (const int other : (*neighbours)[i])
            if (other >= 0) push(other);
    }));
    const auto paths = ml::topology::compute_boundary_paths(mesh->Triangles(), *around);
    for (int i = 0; i < paths.size(); ++i) {
        Loop loop;
        for (const int id : paths[i]) loop.push_back(mesh->Points()[id]);
        // A border edge belongs to a triangle of its piece, so the first edge is enough to find
        // the label for the whole path.
        const int triangle = ml::topology::edge_polygons(*around, paths[i][0], paths[i][1]).front();
        pieces.borders[pieces.labels[triangle]].push_back(std::move(loop));
    }
    for (auto& borders : pieces.borders)
        std::stable_sort(borders.begin(), borders.end(),
                         [](const Loop& a, const Loop& b) { return Length(a) > Length(b); });
    return pieces;
}

void Take(xPolyData* mesh, const Pieces& pieces, const std::vector<unsigned char>& wanted, bool value,
          xPolyData* output) {
    std::vector<unsigned char> mask(pieces.labels.size());
    for (std::size_t i = 0; i < mask.size(); ++i) mask[i] = (wanted[pieces.labels[i]] != 0) == value;
    ml::vtk::poly::subset_polys_from_mask(mesh, output, mask, false);
    // The count compares with exactly 0 or 1, so `wanted` must hold no other values, though the
    // mask above would accept them.
    if (std::count(wanted.begin(), wanted.end(), value) > 1) CleanPolys(output, output, false);
}

/// The mean direction about which a loop turns around its centre.
ml::vec3d Axis(const Loop& loop) {
    const std::size_t count = loop.size() - 1;  // it repeats its first point
    ml::vec3d center, sum;
    for (std::size_t i = 0; i < count; ++i) center += ml::vec3d(loop[i]) / double(count);
    // Each step adds a unit vector, so long and short edges weigh the same. A square run
    // counterclockwise in the xy plane gives (0, 0, 1), and run clockwise (0, 0, -1).
    for (std::size_t i = 0; i < count; ++i)
        sum += normalized(cross(ml::vec3d(loop[i]) - center, ml::vec3d(loop[i + 1]) - center));
    return normalized(sum);
}

}  // namespace

void ExtractToBoundaryConnectedMesh(xPolyData* boundary, xPolyData* mesh, xPolyData* connected, xPolyData* rest,
                                    bool longestOnly, float tolerance) {
    if (!boundary || !mesh || !mesh->HasPointsPolys()) return;
    vtkNew<xPolyData> curves;
    if (boundary->HasPointsPolys())
        BoundaryEdges(boundary, curves.GetPointer());
    else
        CopyMesh(boundary, curves, true, false);
    if (!curves->HasPointsLines()) return;
    const auto tree = curves->point_tree();
    const auto runs_along = [&](const Loop& loop) {
        float sum = 0;
        // The distance is to the nearest point of the curves, not to the line between points, so
        // widely spaced curve points raise the mean. Distances 0, 0 and 3 give 1, which passes a
        // tolerance of 1.5 but not of 1.
        for (const ml::vec3f& p : loop) sum += std::sqrt(tree->closest(p).distance2);
        return sum / static_cast<float>(loop.size()) < tolerance;
    };
    const Pieces pieces = Split(mesh);
    std::vector<unsigned char> joined(pieces.borders.size());
    ml::alg::parallel_for(
        static_cast<long>(joined.size()),
        [&](long i) {
            const auto& borders = pieces.borders[i];
            // A closed piece has no border to step past. It is never joined and goes to `rest`.
            const auto end = longestOnly && !borders.empty() ? borders.begin() + 1 : borders.end();
            joined[i] = std::any_of(borders.begin(), end, runs_along);
        },
        1);
    // `connected` may be the mesh, and `rest` still has to be taken from the old triangles
    // afterwards.
    vtkNew<xPolyData> source;
    source->ShallowCopy(mesh);
    if (connected) Take(source, pieces, joined, true, connected);
    if (rest) Take(source, pieces, joined, false, rest);
}

void FilterMeshesRegardingBoundaryAxis(xPolyData* mesh, xPolyData* output, const float* axis, float maximumAngle) {
    const Pieces pieces = Split(mesh);
    std::vector<unsigned char> kept;
    const ml::vec3d wanted = normalized(ml::vec3d(axis));
    // The absolute value makes both turning directions equal, and the minimum keeps a dot product
    // rounded above 1 from making acos return NaN. A dot product of 0.8 or -0.8 gives about 0.64
    // radians. Pieces without a border don't pass.
    for (const auto& borders : pieces.borders)
        kept.push_back(!borders.empty() &&
                       std::acos(std::min(1.0, std::abs(dot(Axis(borders.front()), wanted)))) <= maximumAngle);
    if (kept.size() < 2 || std::find(kept.begin(), kept.end(), 1) == kept.end())
        return CopyMesh(mesh, output, false, false);
    Take(mesh, pieces, kept, true, output);
}

}  // namespace xMeshLibrary
