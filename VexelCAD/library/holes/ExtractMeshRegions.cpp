/*
 * Splits a mesh into parts by connection, flags or colours, and picks single pieces by area or by
 * nearness. Most of the work rests on one labelling: find_regions gives each triangle a region
 * number, ExtractMeshRegions adds areas and the region nearest to a point, and the extracting
 * functions copy triangles out by these labels. Two functions go other ways: one grows a piece
 * from a seed through shared points, the other lets sampled points vote for the closest of several
 * meshes. Outputs may be the input mesh in several of them, which is why sources are
 * shallow-copied or read out first.
 */
#include "VexelCAD/library/holes/ExtractMeshRegions.h"

#include <vtkCellData.h>
#include <vtkPointData.h>
#include <vtkUnsignedCharArray.h>

#include <QString>
#include <algorithm>
#include <cmath>
#include <set>

#include "VexelCAD/library/curves/points/PrincipalAxes.h"
#include "VexelCAD/library/cut/ExtractMesh.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/holes/write_mesh.h"
#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/ml/graph.h"

namespace ml::vtk::poly {

void subset_polys_from_point_mask(vtkPolyData* input, vtkPolyData* output, std::span<const unsigned char> mask,
                                  bool attributes) {
    const auto triangles = range::triangles(input);
    // Bytes and not vector<bool>, whose packed bits threads couldn't write side by side. With the
    // mask 1, 1, 1, 0 triangle (0,1,2) stays, and (1,3,2) goes because of point 3.
    std::vector<unsigned char> kept(triangles.size());
    alg::parallel_for(static_cast<long>(triangles.size()), [&](long i) {
        const auto& [a, b, c] = triangles[i];
        kept[i] = mask[a] && mask[b] && mask[c];
    });
    subset_polys(input, output, alg_r::mapping_from_mask(kept), alg_r::mapping_from_mask(mask), attributes);
}

}  // namespace ml::vtk::poly

namespace xMeshLibrary {

using ml::holes::raw;

namespace {

// `labels` needs room for each triangle. The search itself numbers in int, and the copy at the end
// converts to the caller's type.
template <class Label>
int find_regions(xPolyData* mesh, std::span<Label> labels) {
    const auto triangles = mesh->Triangles();
    const auto neighbours = ml::topology::compute_polygon_half_edges(triangles, *mesh->point_poly_connectivity());
    std::vector<int> numbers(triangles.size());
    const int count = ml::graph::find_connected_components(std::span(numbers), [&](int t, auto&& push) {
        for (const int other : neighbours[t])
            if (other >= 0) push(other);
    });
    std::ranges::copy(numbers, labels.begin());
    return count;
}

bool usable(xPolyData* mesh) {
    return mesh && mesh->HasPointsPolys();
}

/// Splits off one region; all others go to `rest`.
void take_region(xPolyData* mesh, const std::vector<long long>& labels,
                 const std::vector<std::pair<int, float>>& regions, int chosen, xPolyData* output, xPolyData* rest,
                 bool keepData) {
    vtkNew<xPolyData> whole;  // the output may be the mesh
    whole->ShallowCopy(mesh);
    if (output) ExtractMeshRegion(whole, labels.data(), {chosen}, output, keepData);
    // With a single region there is nothing to split off, and `rest` is left untouched. Callers
    // that want it empty must see to that themselves.
    if (!rest || regions.size() < 2) return;
    std::vector<int> others;
    for (const auto& [region, area] : regions)
        if (region != chosen) others.push_back(region);
    ExtractMeshRegion(whole, labels.data(), others, rest, false);
}

/// `places` has room for each point of the mesh.
void take_polys(xPolyData* mesh, std::span<const int> polys, std::vector<int>& places, bool attributes,
                xPolyData* output) {
    const auto triangles = mesh->Triangles();
    std::vector<int> points;
    for (const int t : polys) points.insert(points.end(), triangles[t].begin(), triangles[t].end());
    std::ranges::sort(points);
    points.erase(std::unique(points.begin(), points.end()), points.end());
    // Old point ids become positions in the sorted list: a lone triangle (7,2,9) has the points 2,
    // 7, 9 and turns into (1,0,2). Entries of earlier pieces may stay in `places`, since each one
    // read below has just been written. Clearing it would cost a pass over the whole mesh for each
    // piece.
    for (std::size_t i = 0; i < points.size(); ++i) places[points[i]] = static_cast<int>(i);
    std::vector<ml::triangle_ids> own;
    for (const int t : polys)
        own.push_back({places[triangles[t][0]], places[triangles[t][1]], places[triangles[t][2]]});
    // Points and their data are taken by the same list, in the same order, so that the new ids fit
    // both.
    output->SetPoints(ml::vtk::array::subset(mesh->GetPoints(), points));
    output->SetPolys(ml::vtk::memory::make_polys(own));
    if (!attributes) return;
    ml::vtk::array::subset(mesh->GetPointData(), points, output->GetPointData());
    ml::vtk::array::subset(mesh->GetCellData(), polys, output->GetCellData());
}

// For when the whole mesh is the answer. If the output is the mesh itself, at most its data has to
// go.
void take_all(xPolyData* mesh, xPolyData* output, bool keepData) {
    if (!output) return;
    if (output != mesh)
        CopyMesh(mesh, output, false, keepData);
    else if (!keepData)
        output->ResetPointCellData();
}

bool is_flat(xPolyData* mesh) {
    ml::vec3f normal(0, 0, 1), origin;
    FitPlane(mesh->GetPoints(), normal.data(), origin.data());
    double sum = 0;
    for (const ml::vec3f& p : mesh->Points()) sum += std::abs(dot(p - origin, normal));
    // The limit is for the mean distance from the plane, in the units of the mesh: four points
    // that are each 0.00002 away aren't flat, but a ball with a radius of 0.000001 is. The negated
    // comparison also counts a mean that isn't a number as flat.
    return !(sum / static_cast<double>(mesh->GetNumberOfPoints()) > 1e-5);
}

}  // namespace

// `labels` must hold an entry for each triangle. Callers find a region's triangles by its number,
// which is `first` in `regions` and not the position there.
int ExtractMeshRegions(xPolyData* mesh, long long* labels, std::vector<std::pair<int, float>>& regions,
                       const float* point) {
    if (!usable(mesh)) return -1;
    const auto triangles = mesh->Triangles();
    const auto points = mesh->Points();
    const int count = find_regions(mesh, std::span(labels, triangles.size()));
    std::vector<double> areas(count, 0);
    int nearest = -1;
    float distance = ml::rtree::Anywhere;
    for (std::size_t i = 0; i < triangles.size(); ++i) {
        const auto& [a, b, c] = triangles[i];
        areas[labels[i]] += length(cross(points[b] - points[a], points[c] - points[a])) / 2;
        if (!point) continue;
        // Measures to corners, so a large triangle whose middle is close to the point can lose to
        // a small one. Distances are squared, and on a tie the lowest triangle wins, which decides
        // where regions touch in a point.
        for (const long long p : triangles[i])
            if (const float d = distance2(points[p], ml::vec3f(point)); d < distance) {
                distance = d;
                nearest = static_cast<int>(labels[i]);
            }
    }
    regions.clear();
    for (int i = 0; i < count; ++i) regions.emplace_back(i, static_cast<float>(areas[i]));
    // Regions 0, 1, 2 with the areas 2, 5, 5 come out as 1, 2, 0: equal areas keep the order of
    // their numbers.
    std::ranges::stable_sort(regions, std::greater<>(), &std::pair<int, float>::second);
    return nearest;
}

int GetNumberOfConnectedComponents(xPolyData* mesh) {
    if (!usable(mesh)) return 0;
    std::vector<int> labels(mesh->GetNumberOfPolys());
    return find_regions(mesh, std::span(labels));
}

void ExtractMeshes(xPolyData* mesh, std::vector<xPolyDataPtr>& pieces, bool copyAttributes) {
    if (!usable(mesh)) return;
    std::vector<long long> labels(mesh->GetNumberOfPolys());
    std::vector<std::pair<int, float>> regions;
    ExtractMeshRegions(mesh, labels.data(), regions, nullptr);
    // A mesh whose points aren't united has a piece for each triangle: none may cost a pass over the whole.
    std::vector<std::vector<int>> polys(regions.size());
    // One pass sorts the triangles into a list for each region. The lists are indexed by region
    // number, while the loop below goes by area.
    for (std::size_t i = 0; i < labels.size(); ++i) polys[labels[i]].push_back(static_cast<int>(i));
    std::vector<int> places(mesh->GetNumberOfPoints(), -1);
    for (const auto& [region, area] : regions) {
        pieces.push_back(MakePolyData());
        take_polys(mesh, polys[region], places, copyAttributes, pieces.back().get());
    }
}

void ExtractMeshes(xPolyData* mesh, std::vector<xPolyData*>& pieces, bool copyAttributes) {
    std::vector<xPolyDataPtr> owned;
    ExtractMeshes(mesh, owned, copyAttributes);
    // The raw pointer now owns the piece.
    for (xPolyDataPtr& piece : owned) pieces.push_back(piece.release());
}

void ExtractMeshes(xPolyData* mesh, const bool* flags, xPolyData* flagged, xPolyData* others) {
    if (!usable(mesh)) return;
    // Flags become the labels 0 and 1, so `flags` must have an entry for each triangle.
    std::vector<long long> labels(flags, flags + mesh->GetNumberOfPolys());
    vtkNew<xPolyData> whole;
    whole->ShallowCopy(mesh);
    for (const auto& [output, label] : {std::pair{flagged, 1}, {others, 0}}) {
        ExtractMeshRegion(whole, labels.data(), {label}, output, false);
        CleanPolysWithoutTolerance(output, output, false);
    }
}

Status ExtractMeshesAndMakeUnion(xPolyData* mesh, xPolyData* result, bool showProgress, const QString& title,
                                 bool dropFlat) {
    std::vector<xPolyDataPtr> pieces;
    ExtractMeshes(mesh, pieces, false);
    if (pieces.empty()) return {};
    if (dropFlat && pieces.size() > 1) {
        // Moving the largest out leaves a null in front, which the erase below removes along with
        // the flat pieces. If the largest is flat, the second solid and the third flat, only the
        // second is united. If all are flat, the largest alone comes back.
        xPolyDataPtr largest = std::move(pieces.front());
        const bool keepLargest = !is_flat(largest.get());
        std::erase_if(pieces, [](const xPolyDataPtr& piece) { return !piece || is_flat(piece.get()); });
        if (keepLargest || pieces.empty()) pieces.insert(pieces.begin(), std::move(largest));
    }
    return MakeUnion(raw(pieces), result, showProgress, title);
}

std::map<std::array<unsigned char, 3>, xPolyDataPtr> ExtractMeshComponentColors(xPolyData* mesh) {
    std::map<std::array<unsigned char, 3>, xPolyDataPtr> parts;
    if (!usable(mesh)) return parts;
    auto* const colors = vtkUnsignedCharArray::SafeDownCast(mesh->GetPointData()->GetArray("Colors"));
    const long long count = mesh->GetNumberOfPoints();
    if (!colors || colors->GetNumberOfTuples() != count || colors->GetNumberOfComponents() < 3) return parts;
    const auto color = [&](long long i) {
        // Steps by the array's own width: with four components point 2 starts at byte 8, and its
        // fourth byte is ignored.
        const unsigned char* c = colors->GetPointer(i * colors->GetNumberOfComponents());
        return std::array{c[0], c[1], c[2]};
    };
    std::set<std::array<unsigned char, 3>> known;
    for (long long i = 0; i < count; ++i) known.insert(color(i));
    // Goes over all points again for each colour, so the time grows with the number of colours. A
    // colour whose points share no triangle still gets its entry.
    for (const auto& one : known) {
        std::vector<unsigned char> mask(count);
        for (long long i = 0; i < count; ++i) mask[i] = color(i) == one;
        xPolyDataPtr part = MakePolyData();
        ml::vtk::poly::subset_polys_from_point_mask(mesh, part.get(), mask, true);
        CleanPolys(part.get(), part.get(), false);
        parts.emplace(one, std::move(part));
    }
    return parts;
}

void ExtractBiggestMesh(xPolyData* mesh, xPolyData* output, xPolyData* rest, bool keepData) {
    if (!usable(mesh)) return;
    std::vector<long long> labels(mesh->GetNumberOfPolys());
    std::vector<std::pair<int, float>> regions;
    ExtractMeshRegions(mesh, labels.data(), regions, nullptr);
    if (regions.size() > 1) return take_region(mesh, labels, regions, regions[0].first, output, rest, keepData);
    take_all(mesh, output, keepData);
    // A single piece leaves nothing over, and here `rest` is emptied to say so.
    if (rest) rest->InitializeMesh();
}

void ExtractClosestMesh(xPolyData* mesh, xPolyData* output, const float* point, xPolyData* rest, bool keepData) {
    if (!usable(mesh) || !point) return;
    std::vector<long long> labels(mesh->GetNumberOfPolys());
    std::vector<std::pair<int, float>> regions;
    const int nearest = ExtractMeshRegions(mesh, labels.data(), regions, point);
    // No corner was closer than the starting distance, as when the point's coordinates aren't
    // numbers. The whole mesh is then the answer.
    if (nearest < 0) return take_all(mesh, output, keepData);
    take_region(mesh, labels, regions, nearest, output, rest, keepData);
}

// Needs the connectivity of this very mesh. Pieces that touch in one point come out together here,
// whereas the labelling by edges keeps them apart.
void ExtractClosestMesh(xPolyData* mesh, int seed, const ml::topology::point_poly_connectivity& around,
                        xPolyData* output) {
    if (!usable(mesh) || !output || seed < 0 || seed >= mesh->GetNumberOfPoints()) return;
    const auto triangles = mesh->Triangles();
    const auto points = mesh->Points();
    std::vector<int> ids(points.size(), -1), reached{seed};
    std::vector<char> taken(triangles.size(), 0);
    std::vector<ml::triangle_ids> polys;
    ids[seed] = 0;
    // `reached` is both the queue and the new order of the points, and it grows during the loop,
    // hence the index. From seed 5 the triangle (5,8,3) makes it 5, 8, 3 and is stored as (0,1,2).
    for (std::size_t i = 0; i < reached.size(); ++i)
        for (const int t : around[reached[i]]) {
            if (taken[t]) continue;
            // A triangle is met from each of its corners but must be stored once.
            taken[t] = 1;
            ml::triangle_ids poly;
            for (int k = 0; k < 3; ++k) {
                int& id = ids[triangles[t][k]];
                if (id < 0) {
                    id = static_cast<int>(reached.size());
                    reached.push_back(static_cast<int>(triangles[t][k]));
                }
                poly[k] = id;
            }
            polys.push_back(poly);
        }
    // Taken before the reset, since the output may be the mesh.
    const auto own = ml::vtk::array::subset(mesh->GetPoints(), reached);
    output->ResetMesh();
    output->SetPoints(own);
    output->SetPolys(ml::vtk::memory::make_polys(polys));
}

int ExtractClosestMesh(vtkPoints* points, const std::vector<xPolyData*>& candidates, int samples) {
    if (!points || points->GetNumberOfPoints() < 2 || candidates.size() < 2) return 0;
    const auto own = ml::vtk::range::points(points);
    const long count = std::clamp<long>(samples, 1, static_cast<long>(own.size()));
    std::vector<float> best(count, ml::rtree::Anywhere);
    std::vector<int> owner(count, -1);
    for (int c = 0; c < static_cast<int>(candidates.size()); ++c) {
        if (!candidates[c] || !candidates[c]->HasPoints()) continue;
        const auto tree = candidates[c]->point_tree();
        for (long i = 0; i < count; ++i) {
            // Spreads the samples evenly from the first point to the last: 4 samples of 10 points
            // are 0, 3, 6 and 9. A single sample is the first point, which also avoids a division
            // by zero.
            const double place = count > 1 ? double(i) * double(own.size() - 1) / double(count - 1) : 0;
            // The best squared distance so far limits the search in the next candidate.
            if (const auto hit = tree->closest(own[std::lround(place)], best[i])) {
                best[i] = hit.distance2;
                owner[i] = c;
            }
        }
    }
    std::map<int, int> votes;
    // Samples without a hit vote for -1. The map is ordered and max_element returns the first of
    // equals, so with two votes each candidate 0 beats candidate 1.
    for (const int c : owner) ++votes[c];
    return std::ranges::max_element(votes, {}, [](const auto& v) { return v.second; })->first;
}

int ExtractClosestMesh(vtkPoints* points, const std::vector<xPolyDataPtr>& candidates, int samples) {
    return ExtractClosestMesh(points, raw(candidates), samples);
}

int ExtractClosestMesh(xPolyData* mesh, const std::vector<xPolyDataPtr>& candidates, int samples) {
    return ExtractClosestMesh(mesh->GetPoints(), raw(candidates), samples);
}

}  // namespace xMeshLibrary
