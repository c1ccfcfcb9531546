/*
 * Finds ridges and grooves as chains of mesh edges at which two triangles meet at a marked angle.
 * Folds are gathered with a lenient limit and grouped into connected lines, outward and inward
 * bends apart, and a group stays only if its mean angle and its total length suffice. What stays
 * goes into the graphs and into the marks, by which find_smooth_lines leaves out the triangles
 * nearby. The lines are then repaired and numbered, in an order that matters.
 */
#include <algorithm>
#include <cmath>
#include <limits>
#include <unordered_map>

#include "VexelCAD/library/margins/crest_parts.h"
#include "VexelCAD/library/ml/graph.h"
#include "VexelCAD/library/ml/rtree.h"

namespace ml::crest {
namespace {

// The ends are vertex ids, and face is the lower id of the two triangles that share the edge. The
// angle between their normals is in radians, 0 where the surface is flat.
struct fold {
    int from, to, face, across;
    float angle;
    bool outwards;
};

/// Edges that can belong to a sharp line.
std::vector<fold> find_folds(const surface& mesh, float least) {
    const auto sides = topology::compute_polygon_half_edges(mesh.triangles, *mesh.around);
    // A larger angle has a smaller cosine, so comparing dot products with this one spares an arc
    // cosine at each edge.
    const float flat = std::cos(least);
    std::vector<std::array<unsigned char, 3>> folded(mesh.triangles.size());
    // Each task writes only the entry of its own triangle, so no lock is needed. The neighbour's
    // id has to be the larger one, which makes an edge count once. Collecting the folds afterwards
    // in one thread keeps their order the same in each run.
    alg::parallel_for(static_cast<long>(folded.size()), [&](long t) {
        for (int side = 0; side < 3; ++side)
            folded[t][side] =
                sides[t][side] > t && dot(mesh.triangle_normals[t], mesh.triangle_normals[sides[t][side]]) <= flat;
    });
    std::vector<fold> folds;
    for (int t = 0; t < static_cast<int>(folded.size()); ++t) {
        for (int side = 0; side < 3; ++side) {
            if (!folded[t][side]) continue;
            const auto& corners = mesh.triangles[t];
            const int other = sides[t][side], a = static_cast<int>(corners[side]),
                      b = static_cast<int>(corners[(side + 1) % 3]);
            const vec3f &n = mesh.triangle_normals[t], &m = mesh.triangle_normals[other];
            // A zero normal gives a dot product of 0, which would pass for a bend of 90 degrees.
            // The negated comparison also drops NaN.
            if (!(length2(n) > 0) || !(length2(m) > 0)) continue;
            // The height of the other triangle's free corner above the plane of this one. At -0.2
            // the surface falls away and the fold is a ridge; at 0.2 it rises and the fold is a
            // groove.
            float rise = 0;
            for (const long long corner : mesh.triangles[other])
                if (corner != a && corner != b) rise = dot(mesh.points[corner] - mesh.points[a], n);
            // Rounding can push the dot product of two unit vectors just past 1, where acos gives
            // NaN.
            folds.push_back({a, b, t, other, std::acos(std::clamp(dot(n, m), -1.f, 1.f)), rise <= 0});
        }
    }
    return folds;
}

/// The way from one point of the mesh straight towards another one, without both; nothing where it leads astray.
std::vector<int> go_straight(const surface& mesh, int from, int to) {
    std::vector<int> way;
    const vec3f& end = mesh.points[to];
    // Each step takes the neighbour with the least detour among those nearer to the end than the
    // present point. As the distance has to shrink each time, the walk can't circle. The result is
    // also empty when both points are direct neighbours.
    for (int at = from; at != to;) {
        int best = -1;
        float least = std::numeric_limits<float>::max();
        for (const int next : (*mesh.next)[at]) {
            const float rest = distance(mesh.points[next], end),
                        all = distance(mesh.points[at], mesh.points[next]) + rest;
            if (rest < distance(mesh.points[at], end) && all < least) least = all, best = next;
        }
        if (best < 0) return {};
        if (best != to) way.push_back(best);
        at = best;
    }
    return way;
}

/// Where gingiva or coarse triangles blunt an edge for a short way, its ends face each other.
void bridge_gaps(const surface& mesh, lines& line) {
    constexpr float Longest = 1.5f, Facing = 0.8f;
    std::vector<int> count(line.points.size()), before(line.points.size()), ends;
    // For a point with a single edge, before is its only neighbour, and it is read for such ends
    // alone. The direction from there to the end tells where the line would go on.
    for (const auto& [a, b] : line.edges) ++count[a], ++count[b], before[a] = b, before[b] = a;
    for (int i = 0; i < static_cast<int>(count.size()); ++i)
        if (count[i] == 1) ends.push_back(i);
    const auto place = [&](int i) { return line.points[i].place; };
    const auto ahead = [&](int i) { return normalized(place(i) - place(before[i])); };
    std::vector<vec3f> places;
    for (const int end : ends) places.push_back(place(end));
    const rtree::points tree(places);
    for (std::size_t i = 0; i < ends.size(); ++i) {
        const int from = ends[i];
        int to = -1;
        for (const int near : tree.within(places[i], Longest)) {
            const int other = ends[near];
            const vec3f gap = normalized(place(other) - place(from));
            // Both ends have to point into the gap, each within about 37 degrees, as the cosine of
            // that is 0.8. Lines that merely pass side by side are not joined.
            if (other == from || dot(ahead(from), gap) < Facing || dot(ahead(other), gap) > -Facing) continue;
            if (to < 0 || distance2(place(other), place(from)) < distance2(place(to), place(from))) to = other;
        }
        // This also leaves when no partner was found, since to is still -1 then.
        if (to < from) continue;  // both find each other
        int last = from;
        // The way is complete before the loop adds points, so it doesn't matter that push_back may
        // move the array.
        for (const int vertex : go_straight(mesh, line.points[from].vertex0, line.points[to].vertex0)) {
            line.points.push_back({mesh.points[vertex], vertex, vertex});
            line.edges.emplace_back(last, static_cast<int>(line.points.size()) - 1);
            last = static_cast<int>(line.points.size()) - 1;
        }
        if (last != from) line.edges.emplace_back(last, to);
    }
}

/// Whether of all ways that meet at a point the straightest one leads over `over`.
bool goes_on(const lines& line, std::span<const int> around, int at, int over) {
    // Starts above any dot product of unit vectors. The straightest pair has the smallest one:
    // with ways at 0, 90 and 180 degrees the pair 0 and 180 wins with -1, and the way at 90 is the
    // branch.
    float least = 2;
    bool found = false;
    const auto way = [&](int to) { return normalized(line.points[to].place - line.points[at].place); };
    for (const int a : around) {
        for (const int b : around) {
            if (a >= b || dot(way(a), way(b)) >= least) continue;
            least = dot(way(a), way(b));
            found = a == over || b == over;
        }
    }
    return found;
}

/// Takes out short side branches: there a triangle of the surface beside the edge lies badly.
void remove_branches(lines& line) {
    constexpr float Longest = 1.5f;
    // Neighbours are taken once and edges erased only at the end, so the outcome doesn't depend on
    // which end is visited first.
    const topology::id_lists next = line.neighbours();
    std::vector<unsigned char> gone(line.points.size());
    std::vector<int> branch;
    for (int end = 0; end < static_cast<int>(gone.size()); ++end) {
        if (next[end].size() != 1) continue;
        branch.assign(1, end);
        float length = 0;
        for (int before = end, at = next[end][0]; length < Longest;) {
            length += distance(line.points[before].place, line.points[at].place);
            // The walk stops at a fork or at another end. Only a fork makes the points behind it a
            // branch, so a short line standing alone stays.
            if (next[at].size() != 2) {
                if (next[at].size() > 2 && length < Longest && !goes_on(line, next[at], at, before))
                    for (const int point : branch) gone[point] = 1;
                break;
            }
            branch.push_back(at);
            const int after = next[at][0] == before ? next[at][1] : next[at][0];
            before = std::exchange(at, after);
        }
    }
    // The fork itself is never marked, which keeps the main line whole. Points stay in their array
    // because the edges refer to them by index.
    std::erase_if(line.edges, [&](const auto& edge) { return gone[edge.first] || gone[edge.second]; });
}

}  // namespace

void find_sharp_lines(const surface& mesh, float angle, graphs& found, sharp_marks& marks) {
    constexpr float Candidates = 0.55f;
    constexpr double LeastLength = 2;  // shorter ones are where the triangles of a rounded edge lie badly
    marks = {std::vector<unsigned char>(mesh.points.size()), std::vector<unsigned char>(mesh.triangles.size())};
    const std::vector<fold> folds = find_folds(mesh, angle * Candidates);

    // On a coarse mesh an edge and the groove beside it share points. Each is a line of its own.
    std::unordered_map<int, int> own[2];
    // Numbers each vertex once per direction of bend; emplace adds 1 to the count only if the
    // vertex is new there. A vertex on a ridge and a groove gets two numbers.
    int count = 0;
    for (const fold& f : folds)
        for (const int end : {f.from, f.to}) count += own[f.outwards].emplace(end, count).second;
    graph::detail::disjoint_sets sets(count);
    for (const fold& f : folds) sets.unite(own[f.outwards][f.from], own[f.outwards][f.to]);
    // A line goes on across a single edge that bends too little.
    for (const auto& ends : own)
        for (const auto& [point, number] : ends)
            for (const int near : (*mesh.next)[point])
                if (const auto other = ends.find(near); other != ends.end()) sets.unite(number, other->second);

    struct sum {
        double angle = 0, length = 0;
        int edges = 0;
    };
    // Keyed by the root of each set, so all sets have to be united before the first sum is taken.
    std::unordered_map<int, sum> sums;
    for (const fold& f : folds) {
        sum& s = sums[sets.root(own[f.outwards][f.from])];
        s.angle += f.angle;
        s.length += distance(mesh.points[f.from], mesh.points[f.to]);
        ++s.edges;
    }
    std::unordered_map<int, int> places[2];
    for (const fold& f : folds) {
        const sum& s = sums[sets.root(own[f.outwards][f.from])];
        // The mean angle decides, not each single one. With a limit of 0.6, folds of 0.4, 0.7 and
        // 0.8 sum to 1.9, which is over 1.8, and the weak one stays as part of the line.
        if (s.angle < angle * s.edges || s.length < LeastLength) continue;
        // Ridges come first here, while own has them at index 1.
        const int k = f.outwards ? 0 : 1;
        lines& line = found.sharp[k];
        const auto place = [&](int vertex) {
            const auto [at, isNew] = places[k].emplace(vertex, static_cast<int>(line.points.size()));
            if (isNew) line.points.push_back({mesh.points[vertex], vertex, vertex});
            return at->second;
        };
        const int a = place(f.from), b = place(f.to);
        line.edges.emplace_back(a, b);
        marks.points[f.from] = marks.points[f.to] = 1;
    }
    // A fold makes the surface beside it look bent as well.
    for (int i = 0; i < static_cast<int>(marks.points.size()); ++i) {
        // Marks the triangles around each neighbour of a fold's points, which reaches two rings
        // out.
        if (!marks.points[i]) continue;
        for (const int near : (*mesh.next)[i])
            for (const int t : (*mesh.around)[near]) marks.triangles[t] = 1;
    }
    // Branches go before gaps are bridged, or their tips would count as ends of a line. Numbering
    // follows the last change of the edges, and the features are filled in after it.
    for (lines& line : found.sharp) {
        close_gaps(mesh, line);
        remove_branches(line);
        bridge_gaps(mesh, line);
        number_graphs(line);
        // The largest float, so that no smooth line can have a greater integral than a sharp one.
        for (graph_feature& feature : line.features) feature.curvature_integral = std::numeric_limits<float>::max();
    }
}

}  // namespace ml::crest
