/*
 * Removes ears, parts of a mesh that hang on the body by a single inner edge between two points of
 * the border loop. FindChords lists such edges with the shorter stretch of border each cuts off,
 * and Choose keeps those that don't overlap. The main function then walls off the chosen edges,
 * labels the pieces between the walls and drops those on the ear side. The other overloads lead to
 * it, turning points into ids and ids into a call with the connectivity table.
 */
#include <vtkIdList.h>

#include <algorithm>

#include "VexelCAD/library/cut/BoundaryFaces.h"
#include "VexelCAD/library/cut/edge_polygons.h"
#include "VexelCAD/library/cut/subset_polys.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/PointOnMesh.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/graph.h"

namespace xMeshLibrary {
namespace {

using Around = ml::topology::point_poly_connectivity;
using ml::topology::edge_polygons;

/// An inner edge between two points of the border, and the stretch of border that it cuts off.
struct Chord {
    int low, high;  ///< places in the loop
    bool wraps;     ///< the stretch runs over the end of the list
    int steps;
};

std::vector<Chord> FindChords(xPolyData* mesh, const Around& around, const std::vector<int>& loop) {
    const int count = static_cast<int>(loop.size());
    const auto points = mesh->Points();
    std::vector<int> place(points.size(), -1);
    // Running backwards leaves a point that occurs twice with its first place. The loop over `low`
    // skips its later places.
    for (int i = count - 1; i >= 0; --i) place[loop[i]] = i;
    // Running sums: `length[i]` is the way from place 0 to place i, and `length[count]` the whole
    // loop with its closing edge.
    std::vector<double> length(count + 1);
    for (int i = 0; i < count; ++i)
        length[i + 1] = length[i] + distance(points[loop[i]], points[loop[(i + 1) % count]]);

    std::vector<Chord> chords;
    const auto triangles = mesh->Triangles();
    for (int low = 0; low < count; ++low) {
        if (place[loop[low]] != low) continue;
        std::vector<int> ends;
        for (const int triangle : around[loop[low]])
            for (const long long id : triangles[triangle])
                if (const int high = place[id]; high > low + 1 && high - low != count - 1) ends.push_back(high);
        std::sort(ends.begin(), ends.end());
        ends.erase(std::unique(ends.begin(), ends.end()), ends.end());
        for (const int high : ends) {
            // An edge with fewer than two triangles is itself border and cuts nothing off.
            if (edge_polygons(around, loop[low], loop[high]).size() < 2) continue;
            const double between = length[high] - length[low];
            // The ear is the side with the shorter border. With 10 points at equal distances, low
            // 1 and high 8, the way between is 7 and the way round 3, so the stretch wraps and has
            // 1 + 10 - 8 = 3 steps.
            const bool wraps = between >= length[count] - between;
            chords.push_back({low, high, wraps, wraps ? low + count - high : high - low});
        }
    }
    std::stable_sort(chords.begin(), chords.end(), [](const Chord& x, const Chord& y) { return x.steps > y.steps; });
    return chords;
}

/// Chooses chords whose stretches don't overlap, the longest first.
std::vector<Chord> Choose(const std::vector<Chord>& chords, int count) {
    std::vector<unsigned char> covered(count);
    std::vector<Chord> chosen;
    for (const Chord& c : chords) {
        const int first = c.wraps ? c.high : c.low;
        bool free = true;
        // The test includes both ends but only inner places get covered, so stretches may share an
        // end. After 2 to 6 is chosen, 6 to 8 is still free, while 2 to 4 lies inside and is
        // dropped.
        for (int i = 0; i <= c.steps && free; ++i) free = !covered[(first + i) % count];
        if (!free) continue;
        for (int i = 1; i < c.steps; ++i) covered[(first + i) % count] = 1;
        chosen.push_back(c);
    }
    return chosen;
}

/// Whether most steps of the loop run in the direction of the triangles there.
bool RunsWithTriangles(xPolyData* mesh, const Around& around, const std::vector<int>& loop) {
    int votes = 0;
    for (std::size_t i = 0; i + 1 < loop.size(); ++i)
        for (const int triangle : edge_polygons(around, loop[i], loop[i + 1])) {
            const auto& ids = mesh->Triangles()[triangle];
            const auto at = std::find(ids.begin(), ids.end(), loop[i]) - ids.begin();
            // An inner edge between consistently turned triangles votes once each way and cancels
            // out, so the border edges decide.
            votes += ids[(at + 1) % 3] == loop[i + 1] ? 1 : -1;
        }
    return votes >= 0;
}

}  // namespace

void PruneBoundaryEars(xPolyData* mesh, const Around* around, vtkIdList* list, xPolyData* output) {
    std::vector<int> loop;
    for (vtkIdType i = 0; i < list->GetNumberOfIds(); ++i) loop.push_back(static_cast<int>(list->GetId(i)));
    if (loop.size() > 1 && loop.front() == loop.back()) loop.pop_back();
    const int count = static_cast<int>(loop.size());
    const auto chosen = count < 3 ? std::vector<Chord>() : Choose(FindChords(mesh, *around, loop), count);
    if (chosen.empty()) return CopyMesh(mesh, output, false, true);

    // Each chord has the body on one side and the ear on the other. Ears are what can't be reached from the body.
    const bool with = RunsWithTriangles(mesh, *around, loop);
    const auto triangles = mesh->Triangles();
    const auto neighbours = mesh->polygon_half_edges();
    std::vector<std::array<unsigned char, 3>> wall(triangles.size());
    std::vector<int> ears;
    for (const Chord& c : chosen) {
        // `from` to `to` is the stretch in the direction in which the triangles turn. An ear
        // triangle closes that stretch, so it holds the chord as `to` to `from`, and the body's
        // triangle holds it the other way.
        const int from = loop[c.wraps == with ? c.high : c.low], to = loop[c.wraps == with ? c.low : c.high];
        for (const int triangle : edge_polygons(*around, from, to))
            for (int k = 0; k < 3; ++k) {
                const long long a = triangles[triangle][k], b = triangles[triangle][(k + 1) % 3];
                // Both triangles get the wall, since the search may arrive from either side. Side
                // k runs from corner k to the next one, and the neighbour table is read with the
                // same k.
                if ((a == from && b == to) || (a == to && b == from)) wall[triangle][k] = 1;
                if (a == to && b == from) ears.push_back(triangle);
            }
    }
    std::vector<int> labels(triangles.size());
    const int pieces = ml::graph::find_connected_components(std::span<int>(labels), [&](int i, auto&& push) {
        for (int k = 0; k < 3; ++k)
            if (const int other = (*neighbours)[i][k]; other >= 0 && !wall[i][k]) push(other);
    });
    std::vector<unsigned char> ear(pieces), mask(triangles.size());
    for (const int triangle : ears) ear[labels[triangle]] = 1;
    for (std::size_t i = 0; i < mask.size(); ++i) mask[i] = !ear[labels[i]];
    // If a chord doesn't separate its two sides, the body carries the ear's label as well. When
    // that leaves no triangle, the mesh is kept whole.
    if (std::find(mask.begin(), mask.end(), 1) == mask.end()) return CopyMesh(mesh, output, false, true);
    ml::vtk::poly::subset_polys_from_mask(mesh, output, mask, true);
}

void PruneBoundaryEars(xPolyData* mesh, vtkIdList* loop, xPolyData* output) {
    PruneBoundaryEars(mesh, mesh->point_poly_connectivity().get(), loop, output);
}

void PruneBoundaryEars(xPolyData* mesh, vtkPoints* loop, xPolyData* output) {
    vtkNew<vtkIdList> ids;
    // Fewer than three points leave the ids empty, and the mesh is then copied unchanged.
    if (loop && loop->GetNumberOfPoints() > 2) PointOnMeshIds(mesh, loop, ids);
    PruneBoundaryEars(mesh, ids.GetPointer(), output);
}

void PruneBoundaryEars(xPolyData* mesh, vtkPoints* loop) {
    vtkNew<xPolyData> pruned;
    PruneBoundaryEars(mesh, loop, pruned);
    mesh->ShallowCopy(pruned);
}

}  // namespace xMeshLibrary
