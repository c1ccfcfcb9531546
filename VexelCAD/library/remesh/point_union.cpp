/*
 * Joins two meshes into one by giving points of equal coordinates a common number. Both point sets
 * are sorted by place and walked side by side, which yields for each set a map from old to new
 * numbers and a list of the points that stand for the new ones. The cells are then renumbered
 * through the maps, and points and their data are gathered through the lists. The result is built
 * apart and put into the output last.
 */
#include "VexelCAD/library/remesh/point_union.h"

#include <vtkCellArray.h>
#include <vtkCellData.h>
#include <vtkPointData.h>
#include <vtkPolyData.h>

#include <numeric>
#include <tuple>

#include "VexelCAD/library/mesh/views.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/sort.h"

namespace ml {
namespace {

// A tuple compares x first, then y, then z, which gives the sort an order that vectors alone need
// not have.
auto place(const vec3f& p) {
    return std::tuple(p.x, p.y, p.z);
}

buffer<int> sorted(std::span<const vec3f> points) {
    buffer<int> order(points.size());
    std::iota(order.begin(), order.end(), 0);
    // Equal places are ordered by index, so the result doesn't depend on how threads share the
    // work, and the lowest index comes first and represents the others.
    alg::parallel_sort(order.begin(), order.end(), [&](int a, int b) {
        return place(points[a]) < place(points[b]) || (!(place(points[b]) < place(points[a])) && a < b);
    });
    return order;
}

}  // namespace

std::pair<mapping_t, mapping_t> alg_r::unique_union_stable_mapping(std::span<const vec3f> first,
                                                                   std::span<const vec3f> second) {
    buffer<int> order1, order2;
    thread::invoke([&] { order1 = sorted(first); }, [&] { order2 = sorted(second); });
    mapping_t a, b;
    a.forward.resize(first.size());
    b.forward.resize(second.size());
    // With places A < B < C, a first set B, A, B is walked as 1, 0, 2: the list becomes 1, 0 and
    // the map 1, 0, 1.
    for (const int i : order1) {
        if (a.inverse.empty() || !(first[i] == first[a.inverse.back()])) a.inverse.push_back(i);
        a.forward[i] = static_cast<int>(a.inverse.size()) - 1;
    }
    const int known = static_cast<int>(a.inverse.size());
    std::size_t at = 0;
    // Both orders ascend, so `at` never goes back. It also stays on a match, so that further equal
    // points of the second set find it again. For a second set C, A after the example above, A
    // takes the known number 0 and C the new number 2.
    for (const int i : order2) {
        while (at < a.inverse.size() && place(first[a.inverse[at]]) < place(second[i])) ++at;
        if (at < a.inverse.size() && first[a.inverse[at]] == second[i]) {
            b.forward[i] = static_cast<int>(at);
            continue;
        }
        // The list holds indices into the second set alone, while the numbers given out go on
        // after those of the first.
        if (b.inverse.empty() || !(second[i] == second[b.inverse.back()])) b.inverse.push_back(i);
        b.forward[i] = known + static_cast<int>(b.inverse.size()) - 1;
    }
    return {std::move(a), std::move(b)};
}

namespace vtk::poly {

void point_union(vtkPolyData* first, vtkPolyData* second, const mapping_t& firstMap, const mapping_t& secondMap,
                 vtkPolyData* output) {
    const auto places1 = range::points(first), places2 = range::points(second);
    const long own = static_cast<long>(firstMap.inverse.size()), more = static_cast<long>(secondMap.inverse.size());
    vtkNew<vtkPoints> points;
    points->SetNumberOfPoints(own + more);
    const auto places = range::points(points);
    alg::parallel_for(own, [&](long i) { places[i] = places1[firstMap.inverse[i]]; });
    alg::parallel_for(more, [&](long i) { places[own + i] = places2[secondMap.inverse[i]]; });
    const auto join = [&](vtkCellArray* a, vtkCellArray* b) {
        // The remapped cells are a new array, so appending leaves the first mesh as it is.
        auto cells = array::remap(a, firstMap.forward);
        cells->Append(array::remap(b, secondMap.forward));
        return cells;
    };
    const auto polys = join(first->GetPolys(), second->GetPolys());
    const auto lines = join(first->GetLines(), second->GetLines());
    const auto verts = join(first->GetVerts(), second->GetVerts());
    vtkNew<vtkPointData> pointData;
    vtkNew<vtkCellData> cellData;
    array::subset_concat(first->GetPointData(), second->GetPointData(), firstMap.inverse, secondMap.inverse, pointData);
    // Data of cells lies in the order of their kinds, so it only fits when both have one and the same.
    const auto kinds = [](vtkPolyData* mesh) {
        return (mesh->GetNumberOfPolys() > 0) + 2 * (mesh->GetNumberOfLines() > 0) + 4 * (mesh->GetNumberOfVerts() > 0);
    };
    const int all = kinds(first) | kinds(second);
    // The test holds when at most one bit is set. Triangles in both give 1 and keep their data;
    // triangles in one and triangles with lines in the other give 1 | 3 = 3, and 3 & 2 isn't 0, so
    // the data is dropped.
    if ((all & (all - 1)) == 0) array::concat(first->GetCellData(), second->GetCellData(), cellData);
    // From here the old content of the output is gone. It may be one of the inputs, so all reading
    // has to be done above this line.
    output->Initialize();
    output->SetPoints(points);
    output->SetPolys(polys);
    output->SetLines(lines);
    output->SetVerts(verts);
    output->GetPointData()->ShallowCopy(pointData);
    output->GetCellData()->ShallowCopy(cellData);
}

void unique_point_union(vtkPolyData* first, vtkPolyData* second, vtkPolyData* output) {
    const auto [a, b] = alg_r::unique_union_stable_mapping(range::points(first), range::points(second));
    point_union(first, second, a, b, output);
}

}  // namespace vtk::poly
}  // namespace ml
