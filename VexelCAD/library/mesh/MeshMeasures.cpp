/*
 * Measures points and triangle sides in parallel: each part of the range is folded by itself and
 * the parts are then joined. FoldSides serves both the longest side and the quick mean, where a
 * shared edge counts once for each of its triangles. The mean over single edges first gets a list
 * without repeats from MeshEdges.
 */
#include "VexelCAD/library/mesh/MeshMeasures.h"

#include "VexelCAD/library/mesh/views.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/sort.h"

namespace xMeshLibrary {
namespace {

/// The sides of all triangles, folded: fold(value, length of a side) for each.
template <class Fold, class Join>
double FoldSides(vtkPolyData* mesh, double start, Fold&& fold, Join&& join) {
    const auto points = ml::vtk::range::points(mesh);
    const auto triangles = ml::vtk::range::triangles(mesh);
    // The start has to be neutral for the join, as 0 is for sums and the lowest float for maxima,
    // or the result would depend on how the range is split.
    return ml::alg::parallel_reduce(
        static_cast<long>(triangles.size()), start,
        [&](long begin, long end, double value) {
            for (long i = begin; i < end; ++i) {
                const auto [a, b, c] = triangles[i];
                const ml::vec3d p(points[a]), q(points[b]), r(points[c]);
                value = fold(fold(fold(value, distance(p, q)), distance(q, r)), distance(r, p));
            }
            return value;
        },
        join);
}

}  // namespace

void PointsCenter(vtkPoints* points, const std::variant<double*, float*>& center) {
    const auto all = ml::vtk::range::points(points);
    ml::vec3d sum = ml::alg::parallel_reduce(
        static_cast<long>(all.size()), ml::vec3d(),
        [&](long begin, long end, ml::vec3d part) {
            // Summed in double, so that many float coordinates lose little to rounding.
            for (long i = begin; i < end; ++i) part += ml::vec3d(all[i]);
            return part;
        },
        [](ml::vec3d a, const ml::vec3d& b) { return a + b; });
    if (!all.empty()) sum = sum / static_cast<double>(all.size());
    std::visit(
        [&](auto* out) {
            for (int axis = 0; axis < 3; ++axis)
                out[axis] = static_cast<std::remove_pointer_t<decltype(out)>>(sum[axis]);
        },
        center);
}

float MaxMeshEdgeLength(vtkPolyData* mesh) {
    const auto larger = [](double a, double b) { return std::max(a, b); };
    return static_cast<float>(FoldSides(mesh, std::numeric_limits<float>::lowest(), larger, larger));
}

float MeanEdgeLength(vtkPolyData* mesh, bool once) {
    const auto points = ml::vtk::range::points(mesh);
    const auto triangles = ml::vtk::range::triangles(mesh);
    if (triangles.empty()) return 0;
    // Two triangles with sides 3, 4, 5 that share the 5 give 24 / 2 / 3 = 4 here, but 19 / 5 = 3.8
    // with each edge once.
    if (!once)
        return static_cast<float>(FoldSides(mesh, 0, std::plus<>(), std::plus<>()) /
                                  static_cast<double>(triangles.size()) / 3);
    const auto edges = MeshEdges(mesh);
    const double sum = ml::alg::parallel_reduce(
        static_cast<long>(edges.size()), 0.,
        [&](long begin, long end, double part) {
            for (long i = begin; i < end; ++i)
                part += distance(ml::vec3d(points[edges[i][0]]), ml::vec3d(points[edges[i][1]]));
            return part;
        },
        std::plus<>());
    return static_cast<float>(sum / static_cast<double>(edges.size()));
}

std::vector<std::array<int, 2>> MeshEdges(vtkPolyData* mesh) {
    const auto triangles = ml::vtk::range::triangles(mesh);
    std::vector<std::array<int, 2>> edges(3 * triangles.size());
    // Triangle i writes only to slots 3i to 3i + 2, so the threads need no lock.
    ml::alg::parallel_for(static_cast<long>(triangles.size()), [&](long i) {
        for (int slot = 0; slot < 3; ++slot) {
            const int a = static_cast<int>(triangles[i][slot]), b = static_cast<int>(triangles[i][(slot + 1) % 3]);
            // The smaller id goes first, so that 7, 2 and 2, 7 from two neighbours become the same
            // edge. Ids have to fit in an int.
            edges[3 * i + slot] = {std::min(a, b), std::max(a, b)};
        }
    });
    // Brings equal edges together; unique removes only neighbours that are equal.
    ml::alg::parallel_sort(edges.begin(), edges.end());
    edges.erase(std::unique(edges.begin(), edges.end()), edges.end());
    return edges;
}

}  // namespace xMeshLibrary
