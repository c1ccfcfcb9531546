/*
 * Prepares a mesh for crest finding and runs the stages in order. Sharp lines come first, because
 * their marks keep those points out of the averaging and are passed on to the search for smooth
 * lines. Curvature is then computed from averaged points and normals, and ridges and ravines are
 * sought in it side by side. The line graphs themselves are plain edge lists, which number_graphs
 * compacts and splits into connected parts.
 */
#include "VexelCAD/library/margins/crest_graphs.h"

#include "VexelCAD/library/margins/crest_parts.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/graph.h"

namespace ml::crest {
namespace {

/// Each becomes the mean of itself and its neighbours; kept ones stay.
std::vector<vec3f> average(const surface& mesh, std::span<const vec3f> values, std::span<const unsigned char> kept) {
    std::vector<vec3f> means(values.begin(), values.end());
    alg::parallel_for(static_cast<long>(values.size()), [&](long i) {
        if (kept[i]) return;
        const auto around = (*mesh.next)[static_cast<int>(i)];
        // Reads `values` and writes `means`, so the outcome doesn't depend on the order in which
        // threads come by. The sum starts with the point's own value, hence the + 1 below.
        for (const int other : around) means[i] += values[other];
        means[i] = means[i] / static_cast<float>(around.size() + 1);
    });
    return means;
}

}  // namespace

surface::surface(xPolyData* mesh)
    : points(mesh->Points()),
      triangles(mesh->Triangles()),
      around(mesh->point_poly_connectivity()),
      next(mesh->point_point_connectivity()),
      triangle_normals(triangles.size()),
      point_normals(points.size()) {
    std::vector<vec3f> areas(triangles.size());
    alg::parallel_for(static_cast<long>(triangles.size()), [&](long t) {
        const auto& [a, b, c] = triangles[t];
        // Twice the triangle's area in length. Summed unnormalized at the points below, large
        // triangles weigh more in a point's normal than slivers.
        areas[t] = cross(points[b] - points[a], points[c] - points[a]);
        triangle_normals[t] = normalized(areas[t]);
    });
    alg::parallel_for(static_cast<long>(points.size()), [&](long i) {
        for (const int t : (*around)[static_cast<int>(i)]) point_normals[i] += areas[t];
        point_normals[i] = normalized(point_normals[i]);
    });
}

// Counts the neighbours of each point, sums the counts into offsets, then fills in the ids. Edges
// 0-1 and 1-2 give offsets 0, 1, 3, 4 and ids 1, 0, 2, 1.
topology::id_lists lines::neighbours() const {
    topology::id_lists lists;
    lists.offsets.assign(points.size() + 1, 0);
    for (const auto& [a, b] : edges) ++lists.offsets[a + 1], ++lists.offsets[b + 1];
    for (std::size_t i = 0; i < points.size(); ++i) lists.offsets[i + 1] += lists.offsets[i];
    lists.ids.resize(edges.size() * 2);
    // A copy that moves on as ids are written, while the offsets stay.
    std::vector<int> next(lists.offsets.begin(), lists.offsets.end());
    for (const auto& [a, b] : edges) lists.ids[next[a]++] = b, lists.ids[next[b]++] = a;
    return lists;
}

// Renumbers the points in the order in which edges first use them and drops those without an edge,
// then labels the connected parts and sums up their lengths. Indices into `points` from before the
// call no longer hold after it.
void number_graphs(lines& found) {
    std::vector<int> place(found.points.size(), -1);
    std::vector<lines::point> used;
    for (auto& [a, b] : found.edges) {
        // Pointers, so that both ends of the edge are rewritten in place.
        for (int* const end : {&a, &b}) {
            if (place[*end] < 0) {
                place[*end] = static_cast<int>(used.size());
                used.push_back(found.points[*end]);
            }
            *end = place[*end];
        }
    }
    found.points = std::move(used);
    found.graph.assign(found.points.size(), 0);
    // Must come after the renumbering, as it reads the new indices and the new number of points.
    const topology::id_lists joined = found.neighbours();
    const int count = graph::find_connected_components(std::span(found.graph), [&](int id, auto&& push) {
        for (const int other : joined[id]) push(other);
    });
    found.features.assign(count, {});
    // Both ends of an edge lie in the same part, so either one tells where its length belongs.
    for (const auto& [a, b] : found.edges)
        found.features[found.graph[a]].length += distance(found.points[a].place, found.points[b].place);
}

graphs compute_crest_graphs(const surface& mesh, float sharp_angle, Job& job) {
    graphs found;
    sharp_marks marks;
    find_sharp_lines(mesh, sharp_angle, found, marks);
    // When cancelled, the result holds only the stages done so far; the caller has to ask the job
    // before using it.
    if (job.IsCancelled()) return found;
    job.Report(0.2);
    const std::vector<vec3f> points = average(mesh, mesh.points, marks.points);
    const std::vector<vec3f> normals = average(mesh, mesh.point_normals, marks.points);
    found.bends = compute_curvature(mesh, points, normals);
    if (job.IsCancelled()) return found;
    job.Report(0.7);
    // The two searches share their input and write to separate elements, so they can run at the
    // same time.
    thread::invoke([&] { found.smooth[0] = find_smooth_lines(mesh, found.bends, kind::ridge, marks); },
                   [&] { found.smooth[1] = find_smooth_lines(mesh, found.bends, kind::ravine, marks); });
    return found;
}

}  // namespace ml::crest
