/*
 * Measures the edges of a triangle mesh and lists them. The lengths are worked out in double from
 * the float points and narrowed only at the end. MaxMeshEdgeLength and the quick mean go over the
 * triangles and meet a shared edge once from each side; the exact mean goes over the list from
 * MeshEdges, which costs a sort.
 */
#include "VexelCAD/library/remesh/MeshEdges.h"

#include <algorithm>
#include <limits>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/sort.h"

namespace xMeshLibrary {
namespace {

// `length` may run on several threads at once, so it must only read what they share.
double Sum(long count, const auto& length) {
    return ml::alg::parallel_reduce(
        count, 0.0,
        [&](long begin, long end, double sum) {
            for (long i = begin; i < end; ++i) sum += length(i);
            return sum;
        },
        std::plus<>());
}

double Distance(const ml::vec3f& a, const ml::vec3f& b) {
    return distance(ml::vec3d(a), ml::vec3d(b));
}

}  // namespace

float MaxMeshEdgeLength(xPolyData* mesh) {
    constexpr float None = std::numeric_limits<float>::lowest();
    if (!mesh || !mesh->HasPointsPolys()) return None;
    const auto points = mesh->Points();
    const auto triangles = mesh->Triangles();
    // Squares are compared, so one root at the end is enough. The start of -1 lies below any
    // square and thus marks a mesh without triangles, while a mesh shrunk to one point still gives
    // 0.
    const double longest = ml::alg::parallel_reduce(
        static_cast<long>(triangles.size()), -1.0,
        [&](long begin, long end, double most) {
            for (long i = begin; i < end; ++i) {
                const ml::vec3d a(points[triangles[i][0]]), b(points[triangles[i][1]]), c(points[triangles[i][2]]);
                most = std::max({most, distance2(a, b), distance2(b, c), distance2(c, a)});
            }
            return most;
        },
        [](double a, double b) { return std::max(a, b); });
    return longest < 0 ? None : static_cast<float>(std::sqrt(longest));
}

float MeanEdgeLength(xPolyData* mesh, bool once) {
    if (!mesh || !mesh->HasPointsPolys()) return 0;
    const auto points = mesh->Points();
    // The two means differ where edges are shared. For a unit square of two triangles, the five
    // edges give (4 + 1.414) / 5 = 1.083 here, while the sum below counts the diagonal twice and
    // gives (4 + 2.828) / 6 = 1.138.
    if (once) {
        const auto edges = MeshEdges(mesh);
        const double sum = Sum(static_cast<long>(edges.size()),
                               [&](long i) { return Distance(points[edges[i][0]], points[edges[i][1]]); });
        return static_cast<float>(sum / static_cast<double>(edges.size()));
    }
    const auto triangles = mesh->Triangles();
    const double sum = Sum(static_cast<long>(triangles.size()), [&](long i) {
        const auto& [a, b, c] = triangles[i];
        return Distance(points[a], points[b]) + Distance(points[b], points[c]) + Distance(points[c], points[a]);
    });
    return static_cast<float>(sum / static_cast<double>(triangles.size()) / 3);
}

std::vector<std::array<int, 2>> MeshEdges(xPolyData* mesh) {
    if (!mesh || !mesh->HasPointsPolys()) return {};
    const auto triangles = mesh->Triangles();
    std::vector<std::array<int, 2>> edges(3 * triangles.size());
    ml::alg::parallel_for(static_cast<long>(triangles.size()), [&](long i) {
        for (int k = 0; k < 3; ++k) {
            const int a = static_cast<int>(triangles[i][k]), b = static_cast<int>(triangles[i][(k + 1) % 3]);
            // Each triangle fills its own three slots, so the threads need no lock. With the
            // smaller id first, both triangles at an edge write the same pair: corners 7, 2, 5
            // give (2, 7), (2, 5) and (5, 7).
            edges[3 * i + k] = {std::min(a, b), std::max(a, b)};
        }
    });
    // The sort brings equal pairs together, and std::unique drops only neighbours.
    ml::alg::parallel_sort(edges.begin(), edges.end());
    edges.erase(std::unique(edges.begin(), edges.end()), edges.end());
    // In a closed mesh half of the slots were doubles, so their memory is given back.
    edges.shrink_to_fit();
    return edges;
}

}  // namespace xMeshLibrary
