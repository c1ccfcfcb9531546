/*
 * Turns a loop of points near a mesh into a selection on it. trace_loop() finds a way over mesh
 * points along the loop, sides_of_path() parts the triangles at such a path by flood filling, and
 * signed_loop_distances() gives each point its distance from the loop, with the sign telling the
 * side. The functions keep no state between calls; a path and a choice of triangles are handed in
 * as plain lists.
 */
#include "VexelCAD/library/cut/loop_selection.h"

#include <vtkFloatArray.h>
#include <vtkIdList.h>
#include <vtkPointData.h>

#include <algorithm>
#include <limits>

#include "VexelCAD/library/cut/xDijkstraGraphGeodesicPath.h"
#include "VexelCAD/library/deform/xGeodesicPath.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/ml/graph.h"

namespace ml::cut {
namespace {

rtree::segments segment_tree(std::span<const vec3f> loop) {
    std::vector<std::array<int, 2>> sides;
    const int count = static_cast<int>(loop.size());
    // The last side leads back to the first point, so distances are those from a closed loop: four
    // points give 0-1, 1-2, 2-3 and 3-0.
    for (int i = 0; i < count; ++i) sides.push_back({i, (i + 1) % count});
    return {loop, sides};
}

/// Walks from neighbour to neighbour, always the one nearest to the straight line that leads forward. False when it
/// gets stuck.
bool walk(std::span<const vec3f> points, const topology::point_point_connectivity& neighbours, int from, int to,
          std::vector<int>& way) {
    const vec3d start(points[from]), along = vec3d(points[to]) - start;
    // A way without repeated points can't be longer than the number of mesh points, so one that
    // gets longer runs in circles.
    const std::size_t limit = way.size() + points.size();
    for (int at = from, before = -1; at != to;) {
        int best = -1;
        double nearest = std::numeric_limits<double>::max();
        for (const int next : neighbours[at]) {
            if (next == to) {
                best = next;
                break;
            }
            const vec3d offset = vec3d(points[next]) - start;
            // Skips the point it came from and steps that don't lead forward. The negated test
            // also skips a NaN.
            if (next == before || !(dot(vec3d(points[next] - points[at]), along) > 0)) continue;
            // This is the squared distance from the straight line times the squared length of
            // `along`. The factor is the same for all neighbours, so it needn't be divided out to
            // compare them.
            const double off = length2(cross(offset, along));
            if (off < nearest) {
                nearest = off;
                best = next;
            }
        }
        if (best < 0 || way.size() > limit) return false;
        // `from` itself isn't listed but `to` is, so that ways can be strung together without
        // doubles.
        way.push_back(best);
        before = at;
        at = best;
    }
    return true;
}

/// Two ways, there and back, that cost far less near the loop. The second keeps off the first.
std::vector<int> weighted_path(xPolyData* mesh, std::span<const vec3f> loop, const std::vector<int>& stops) {
    // Turns back about half-way: at stop 4 of 8, or at stop 1 of 2. If that is the same mesh point
    // as the first stop, the empty result makes trace_loop() use its other method.
    const int middle = stops[std::min(stops.size() - 1, (stops.size() + 1) / 2)];
    if (middle == stops[0]) return {};
    const auto points = mesh->Points();
    const rtree::segments tree = segment_tree(loop);
    // The floor keeps the reach from vanishing on a fine mesh: an edge of 0.1 gives 0.02 instead
    // of 0.01, one of 0.5 gives 0.25.
    const float edge = xMeshLibrary::MeanEdgeLength(mesh, false), reach = std::max(0.02f, edge * edge);
    vtkNew<vtkFloatArray> weights;
    weights->SetName("Weights");
    weights->SetNumberOfValues(static_cast<vtkIdType>(points.size()));
    float* const weight = weights->GetPointer(0);
    // The weight is 11 on the loop and falls towards 1 far from it. Where the squared distance
    // equals `reach` it is 1 + 10 / e, about 4.7.
    alg::parallel_for(
        static_cast<long>(points.size()),
        [&](long i) { weight[i] = 1 + 10 * std::exp(-tree.closest(points[i]).distance2 / reach); }, 64);
    // A mesh of its own, sharing points and triangles, keeps the weights out of the caller's point
    // data.
    vtkNew<vtkPolyData> weighted;
    weighted->SetPoints(mesh->GetPoints());
    weighted->SetPolys(mesh->GetPolys());
    weighted->GetPointData()->AddArray(weights);

    std::vector<long long> taken;
    vtkNew<xDijkstraGraphGeodesicPath> tracer;
    tracer->SetInputData(weighted);
    tracer->SetScalarsName("Weights");
    tracer->UseScalarWeightsOn();
    tracer->StopWhenEndReachedOn();
    // Captured by reference, so that a call during the second run gives the points of the first
    // way.
    tracer->RepelPathFromVertices = [&] { return taken; };
    std::vector<int> path;
    for (const auto& [from, to] : {std::pair(stops[0], middle), {middle, stops[0]}}) {
        tracer->SetStartVertex(to);  // ways are listed from their end
        tracer->SetEndVertex(from);
        tracer->Update();
        const vtkIdType count = tracer->GetIdList()->GetNumberOfIds();
        if (count == 0) return {};
        // The last point of each way is left out because the other way begins with it. Neither end
        // gets into `taken`, as the way back has to use both again.
        for (vtkIdType i = 0; i + 1 < count; ++i) {
            path.push_back(static_cast<int>(tracer->GetIdList()->GetId(i)));
            if (i > 0) taken.push_back(path.back());
        }
    }
    return path;
}

}  // namespace

std::vector<int> trace_loop(xPolyData* mesh, std::span<const vec3f> loop, loop_path how) {
    const auto tree = mesh->point_tree();
    std::vector<int> stops(loop.size());
    alg::parallel_for(
        static_cast<long>(loop.size()), [&](long i) { stops[i] = tree->closest(loop[i]).id; }, 64);
    // These points may repeat and needn't be neighbours, as each was looked up on its own.
    if (how == loop_path::as_given) return stops;
    if (how == loop_path::weighted)
        if (std::vector<int> path = weighted_path(mesh, loop, stops); !path.empty()) return path;

    const auto points = mesh->Points();
    const auto neighbours = mesh->point_point_connectivity();
    xGeodesicPath tracer(points.size());
    const std::vector<float> free(points.size());
    // The last leg leads back to the first stop: if every leg is found, the stops 4, 8 and 6 give
    // a path that begins and ends with 4.
    std::vector<int> path{stops[0]}, way;
    for (std::size_t i = 0; i < stops.size(); ++i) {
        const int ends[] = {stops[i], stops[(i + 1) % stops.size()]};
        if (ends[0] == ends[1]) continue;
        way.clear();
        if (!walk(points, *neighbours, ends[0], ends[1], way)) {
            // A walk that got stuck leaves its first steps behind, which must not get into the
            // path. If the tracer fails as well, this leg adds nothing.
            way.clear();
            if (tracer.TracePath(*neighbours, points, std::begin(ends), std::end(ends), free))
                way.assign(tracer.GetPath().begin() + 1, tracer.GetPath().end());
        }
        path.insert(path.end(), way.begin(), way.end());
    }
    return path;
}

// The seed's side gets 0. What is reached from the path but not from the seed gets 1, and what
// neither reaches stays 2.
std::vector<unsigned char> sides_of_path(xPolyData* mesh, std::span<const int> path, int seed) {
    const auto triangles = mesh->Triangles();
    const auto neighbours = mesh->polygon_half_edges();
    const auto around = mesh->point_poly_connectivity();
    std::vector<unsigned char> reached(triangles.size()), on(mesh->Points().size()), sides(triangles.size(), 2);
    std::vector<int> front(path.begin(), path.end()), next;
    for (const int id : path) on[id] = 1;
    std::vector<unsigned char> seen(on);
    int farthest = -1;
    // Spreads from the path ring by ring, so the triangle reached last lies in the outermost ring.
    // It serves as the seed when none is given, which makes 0 the side that extends farther in
    // rings.
    while (!front.empty()) {
        next.clear();
        for (const int id : front)
            for (const int triangle : (*around)[id]) {
                // std::exchange() sets the mark and returns the old one, so a triangle with
                // several corners in the front is handled once.
                if (std::exchange(reached[triangle], 1)) continue;
                sides[triangle] = 1;
                farthest = triangle;
                for (const long long corner : triangles[triangle])
                    if (!std::exchange(seen[corner], 1)) next.push_back(static_cast<int>(corner));
            }
        front.swap(next);
    }
    if (seed < 0) seed = farthest;
    // Without a seed and with a path that touches no triangle, there is nothing to fill from.
    if (seed < 0) return sides;
    std::vector<int> stack{seed};
    sides[seed] = 0;
    while (!stack.empty()) {
        const int at = stack.back();
        stack.pop_back();
        for (int k = 0; k < 3; ++k) {
            const int other = (*neighbours)[at][k];
            if (other < 0 || sides[other] == 0) continue;
            // An edge with both ends on the path stops the fill, even if the two points don't
            // follow each other in the path.
            if (on[triangles[at][k]] && on[triangles[at][(k + 1) % 3]]) continue;
            sides[other] = 0;
            stack.push_back(other);
        }
    }
    return sides;
}

// The size is the distance from the loop as given, not from the path, and the sign is negative on
// the selected side. Signs come first from the selected triangles, are then settled separately for
// the points of the path, and finally follow the merged labels.
std::vector<float> signed_loop_distances(xPolyData* mesh, std::span<const vec3f> loop, std::span<const int> path,
                                         std::span<const unsigned char> selected) {
    const auto points = mesh->Points();
    const auto triangles = mesh->Triangles();
    const auto neighbours = mesh->point_point_connectivity();
    const rtree::segments tree = segment_tree(loop);
    std::vector<signed char> mark(points.size(), 1);
    for (std::size_t i = 0; i < triangles.size(); ++i)
        if (selected[i])
            for (const long long id : triangles[i]) mark[id] = -1;
    // Has to come after the selection, because points of the path are corners of selected
    // triangles too and would keep -1.
    for (const int id : path) mark[id] = 0;

    std::vector<float> distances(points.size());
    std::vector<vec3f> nearest(path.size());
    alg::parallel_for(
        static_cast<long>(points.size()),
        [&](long i) { distances[i] = std::sqrt(tree.closest(points[i]).distance2) * (mark[i] < 0 ? -1.f : 1.f); }, 64);
    int guide = -1;
    for (const int id : path) {  // on which side of the loop is a point of the path? Its farthest neighbour tells.
        float most = 0;
        for (const int next : (*neighbours)[id])
            if (mark[next] != 0 && std::abs(distances[next]) > most) {
                most = std::abs(distances[next]);
                guide = next;
            }
        if (guide < 0) continue;
        const vec3f foot = tree.closest(points[id]).point;
        // If the loop's nearest point is closer to the guide than the path's point is, the loop
        // runs between the two, and the point gets the opposite sign. With the guide at 2, the
        // loop at 0 and the point at -0.5, 6.25 isn't less than 4, so a guide marked -1 gives
        // +0.5.
        const bool same = distance2(points[guide], points[id]) < distance2(points[guide], foot);
        distances[id] = std::abs(distances[id]) * static_cast<float>(same ? mark[guide] : -mark[guide]);
    }

    buffer<int> labels(points.size());
    // Label 0 is the negative side; a distance of zero gets 1.
    for (std::size_t i = 0; i < labels.size(); ++i) labels[i] = !(distances[i] < 0);
    constexpr int Island = 100;
    graph::enforce_unique_labels_by_min_merging(labels, *neighbours, Island);
    // Only the sign follows the label: a point whose label was changed keeps its distance and
    // moves to the other side.
    for (std::size_t i = 0; i < labels.size(); ++i) distances[i] = std::copysign(distances[i], labels[i] ? 1.f : -1.f);
    return distances;
}

}  // namespace ml::cut
