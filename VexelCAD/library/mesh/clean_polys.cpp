/*
 * Welds the points of a triangle mesh and rebuilds its cells over what is left. A table first
 * leads each point to its representative, masks then mark what stays, and mappings made from the
 * masks drive the copying of points, cells and attributes. The tolerant weld drops collapsed
 * triangles and unused points, while poly::merge_points keeps every cell. Both read all they need
 * from the input before they write to the output, so the two may be the same mesh.
 */
#include "VexelCAD/library/mesh/clean_polys.h"

#include <vtkCellData.h>

#include <atomic>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/graph.h"
#include "VexelCAD/library/ml/weld.h"

namespace ml::vtk {
namespace {

/// For each point the lowest one it is united with. Only points in `used` can link others.
buffer<int> Unite(vtkPolyData* mesh, float tolerance, std::span<const unsigned char> used) {
    // An undefined tolerance counts as 0 and a negative one by its size. Chains unite beyond the
    // tolerance: with 1, points at 0, 0.9 and 1.8 all get the first as root, though the ends are
    // 1.8 apart.
    const auto points = range::points(mesh);
    if (std::isnan(tolerance)) tolerance = 0;
    if (tolerance == 0) return equal_points(points);
    auto* const cached = dynamic_cast<polydata*>(mesh);
    const auto tree = cached ? cached->point_tree() : std::make_shared<const rtree::points>(points);
    graph::detail::disjoint_sets sets(static_cast<int>(points.size()));
    const rtree::id_pairs close = tree->close_pairs(std::abs(tolerance));
    alg::parallel_for(static_cast<long>(close.size()), [&](long i) {
        const auto [a, b] = close[i];
        if (used[a] && used[b]) sets.unite(a, b);
    });
    buffer<int> first(points.size());
    alg::parallel_for(static_cast<long>(first.size()), [&](long i) { first[i] = sets.root(static_cast<int>(i)); });
    return first;
}

// Triangles share points, so several threads may mark the same byte, which needs an atomic store.
// Relaxed order is enough, because all of them write 1 and nobody reads the mask until the loop is
// over.
void Mark(std::span<unsigned char> mask, long long id) {
    std::atomic_ref(mask[id]).store(1, std::memory_order_relaxed);
}

/// The ids of all cells but triangles.
template <class Use>
void EachOtherId(vtkPolyData* mesh, Use&& use) {
    for (vtkCellArray* const cells :
         {mesh->GetNumberOfLines() ? mesh->GetLines() : nullptr, mesh->GetNumberOfVerts() ? mesh->GetVerts() : nullptr})
        for (const long long id : range::cells(cells).ids()) use(id);
}

}  // namespace

// Without an input or its points, the output and both mappings stay as they were.
void clean_polys_mesh(vtkPolyData* input, vtkPolyData* output, mapping_t& triangleMap, mapping_t& pointMap,
                      float tolerance, bool attributes) {
    if (!input || !input->GetPoints()) return;
    const auto triangles = range::triangles(input);
    const long points = static_cast<long>(range::points(input).size());
    const long count = static_cast<long>(triangles.size());

    std::vector<unsigned char> used(points);
    alg::parallel_for(count, [&](long i) {
        for (const long long id : triangles[i]) Mark(used, id);
    });
    EachOtherId(input, [&](long long id) { used[id] = 1; });
    const buffer<int> first = Unite(input, tolerance, used);

    // Both masks are over old ids, but only representatives get marked in keepPoint. A point whose
    // triangles all collapse is therefore left out, unless a line or vertex uses it.
    std::vector<unsigned char> keepTriangle(count), keepPoint(points);
    alg::parallel_for(count, [&](long i) {
        const int a = first[triangles[i][0]], b = first[triangles[i][1]], c = first[triangles[i][2]];
        keepTriangle[i] = a != b && b != c && c != a;
        if (keepTriangle[i])
            for (const int id : {a, b, c}) Mark(keepPoint, id);
    });
    EachOtherId(input, [&](long long id) { keepPoint[first[id]] = 1; });

    triangleMap = alg_r::mapping_from_mask(keepTriangle);
    pointMap = alg_r::mapping_from_mask(keepPoint);
    // United points take over the new id of their representative. With first = {0, 1, 2, 1, 4} and
    // point 0 unused, forward goes from {5, 0, 1, 5, 2} to {5, 0, 1, 0, 2}. Threads don't disturb
    // each other, since a representative leads to itself and its entry isn't written here.
    alg::parallel_for(points, [&](long i) {
        if (first[i] != i) pointMap.forward[i] = pointMap.forward[first[i]];
    });

    // Has to come before subset_polys, which leaves the output without vertices and lines; the
    // output may be the input.
    const auto verts = array::remap(input->GetNumberOfVerts() ? input->GetVerts() : nullptr, pointMap.forward);
    const auto lines = array::remap(input->GetNumberOfLines() ? input->GetLines() : nullptr, pointMap.forward);
    mapping_t cells = triangleMap;
    const int before = static_cast<int>(verts->GetNumberOfCells() + lines->GetNumberOfCells());
    vtkNew<vtkCellData> cellData;
    if (attributes && before > 0) {  // the rows of vertices and lines come before those of triangles
        // All vertices and lines stay, so their rows do too. With 2 of them and triangles 0 and 3
        // kept, the rows are {0, 1, 2, 5}.
        std::vector<int> rows(before);
        for (int i = 0; i < before; ++i) rows[i] = i;
        for (const int i : triangleMap.inverse) rows.push_back(i + before);
        poly::subset_cell_data(input, rows, cellData);
    }
    poly::subset_polys(input, output, triangleMap, pointMap, attributes);
    if (before > 0) {
        output->SetVerts(verts);
        output->SetLines(lines);
        if (attributes) output->GetCellData()->ShallowCopy(cellData);
    }
}

void clean_polys_mesh(vtkPolyData* input, vtkPolyData* output, float tolerance, bool attributes) {
    mapping_t triangles, points;
    clean_polys_mesh(input, output, triangles, points, tolerance, attributes);
}

// Cells keep their number and order, so the cell data can be shared as it is. Without points the
// output stays untouched.
void poly::merge_points(vtkPolyData* input, vtkPolyData* output, bool attributes) {
    const auto points = range::points(input);
    if (points.empty()) return;
    const buffer<int> first = equal_points(points);
    buffer<unsigned char> keep(points.size());
    // A point stays if it is the first at its place: for places A, B, A, C, first is {0, 1, 0, 3},
    // the inverse becomes {0, 1, 3} and forward ends as {0, 1, 0, 2}.
    alg::parallel_for(static_cast<long>(keep.size()), [&](long i) { keep[i] = first[i] == i; });
    mapping_t map = alg_r::mapping_from_mask(keep);
    alg::parallel_for(static_cast<long>(keep.size()), [&](long i) {
        if (first[i] != i) map.forward[i] = map.forward[first[i]];
    });
    const auto newPoints = array::subset(input->GetPoints(), map.inverse);
    const auto remapped = [&](vtkIdType count, vtkCellArray* cells) {
        return array::remap(count > 0 ? cells : nullptr, map.forward);
    };
    const auto polys = remapped(input->GetNumberOfPolys(), input->GetPolys());
    const auto verts = remapped(input->GetNumberOfVerts(), input->GetVerts());
    const auto polylines = remapped(input->GetNumberOfLines(), input->GetLines());
    vtkNew<vtkPointData> pointData;
    vtkNew<vtkCellData> cellData;
    if (attributes) {
        array::subset(input->GetPointData(), map.inverse, pointData);
        cellData->ShallowCopy(input->GetCellData());
    }
    output->SetPoints(newPoints);
    output->SetPolys(polys);
    output->SetVerts(verts);
    output->SetLines(polylines);
    output->SetStrips(nullptr);
    output->GetPointData()->ShallowCopy(pointData);
    output->GetCellData()->ShallowCopy(cellData);
}

}  // namespace ml::vtk
