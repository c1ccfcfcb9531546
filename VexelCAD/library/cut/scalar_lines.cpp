/*
 * Finds the lines on which point values pass a level and returns them as paths over their own list
 * of points. Each crossed triangle yields one directed segment, the ends of all segments are
 * sorted and merged into unique places, and a search in that list turns each segment into a pair
 * of ids. These pairs are then joined into paths. Points and ids agree because both follow the
 * order of the sorted places.
 */
#include "VexelCAD/library/cut/scalar_lines.h"

#include <algorithm>

#include "VexelCAD/library/cut/crossing.h"
#include "VexelCAD/library/mesh/views.h"
#include "VexelCAD/library/ml/graph.h"
#include "VexelCAD/library/ml/ranges.h"
#include "VexelCAD/library/ml/sort.h"

namespace ml::vtk::poly {

template <class T>
embedded_graph make_embedded_graph(vtkPolyData* mesh, std::span<const T> scalars, double level,
                                   csg::classification left) {
    using csg::crossing;
    const auto points = range::points(mesh);
    const auto triangles = range::triangles(mesh);
    // Too few values give an empty graph rather than an error.
    if (scalars.size() < points.size()) return {};
    const auto found = alg::parallel_collect<std::array<crossing, 2>>(
        static_cast<long>(triangles.size()), [&](long i, std::vector<std::array<crossing, 2>>& out) {
            const triangle_ids& ids = triangles[i];
            const T a = scalars[ids[0]], b = scalars[ids[1]], c = scalars[ids[2]];
            const bool above[3] = {a > level, b > level, c > level};
            if (above[0] == above[1] && above[1] == above[2]) return;
            // A comparison with NaN is false, so such a corner would pass for one below the level.
            // The triangle gives no segment, which leaves a gap in the line.
            if (a != a || b != b || c != c) return;
            const int apex = above[1] == above[2] ? 0 : above[0] == above[2] ? 1 : 2;
            const auto edge = [&](int other) {
                return csg::cross(points, scalars, level, static_cast<int>(ids[apex]),
                                  static_cast<int>(ids[(apex + other) % 3]));
            };
            std::array<crossing, 2> line{edge(1), edge(2)};  // with the apex on its left
            // With the lower part wanted on the left, an apex above the level must be on the
            // right, so the ends are swapped. An apex below it is already where it should be.
            if (above[apex] == (left == csg::classification::below)) std::swap(line[0], line[1]);
            // Both ends are the same place when the line only touches a corner. Such a segment has
            // no length and is left out.
            if (line[0].low != line[1].low || line[0].high != line[1].high) out.push_back(line);
        });

    // Only low and high decide, so neighbouring triangles that meet the line on the same edge
    // share one place and their segments can be joined.
    const auto less = [](const crossing& x, const crossing& y) {
        return x.low != y.low ? x.low < y.low : x.high < y.high;
    };
    std::vector<crossing> places;
    for (const auto& line : found) places.insert(places.end(), line.begin(), line.end());
    alg::parallel_sort(places.begin(), places.end(), less);
    const auto same = [](const crossing& x, const crossing& y) { return x.low == y.low && x.high == y.high; };
    places.erase(std::unique(places.begin(), places.end(), same), places.end());

    embedded_graph graph;
    for (const crossing& x : places) graph.points.emplace_back(csg::mix(points, x.point()));
    std::vector<graph::edge> edges(found.size());
    alg::parallel_for(static_cast<long>(found.size()), [&](long i) {
        const auto id = [&](const crossing& x) {
            return static_cast<int>(std::lower_bound(places.begin(), places.end(), x, less) - places.begin());
        };
        // The list has its full size beforehand, so each thread fills its own elements.
        edges[i] = {id(found[i][0]), id(found[i][1])};
    });
    if (!edges.empty())
        graph.paths = ml::graph::connect_contiguous_simple_paths(
            edges, ml::graph::vertex_edge_connectivity(static_cast<int>(places.size()), edges));
    return graph;
}

template embedded_graph make_embedded_graph(vtkPolyData*, std::span<const float>, double, csg::classification);
template embedded_graph make_embedded_graph(vtkPolyData*, std::span<const double>, double, csg::classification);

}  // namespace ml::vtk::poly
