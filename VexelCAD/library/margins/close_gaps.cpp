/*
 * Joins loose ends of crest lines by adding edges to the line graph; no point is added or moved.
 * Every end is assigned to its nearest mesh vertex. Ends that share a vertex are joined first, the
 * two nearest to it. What remains is matched across one mesh edge, if the two ends face each other
 * well enough.
 */
#include <algorithm>
#include <unordered_map>

#include "VexelCAD/library/margins/crest_parts.h"

namespace ml::crest {
namespace {

struct line_end {
    int vertex;  ///< of the mesh, nearest to it
    float distance2;
    int point;
    vec3f place, ahead;  ///< the way in which the line would go on
};

std::vector<line_end> find_ends(const surface& mesh, const lines& found) {
    std::vector<int> count(found.points.size()), before(found.points.size());
    // `before` is overwritten by each edge, but it is read only for points with a single edge,
    // where it is the one neighbour.
    for (const auto& [a, b] : found.edges) {
        ++count[a], ++count[b];
        before[a] = b, before[b] = a;
    }
    std::vector<line_end> ends;
    for (int i = 0; i < static_cast<int>(count.size()); ++i) {
        if (count[i] != 1) continue;
        const lines::point& p = found.points[i];
        const float a = distance2(p.place, mesh.points[p.vertex0]), b = distance2(p.place, mesh.points[p.vertex1]);
        ends.push_back({b > a ? p.vertex0 : p.vertex1, std::min(a, b), i, p.place,
                        normalized(p.place - found.points[before[i]].place)});
    }
    // Brings the ends of one vertex together, nearest first. The point index settles ties, so that
    // the result is the same each time.
    std::sort(ends.begin(), ends.end(), [](const line_end& a, const line_end& b) {
        return std::tie(a.vertex, a.distance2, a.point) < std::tie(b.vertex, b.distance2, b.point);
    });
    return ends;
}

}  // namespace

void close_gaps(const surface& mesh, lines& found) {
    std::vector<line_end> ends = find_ends(mesh, found), alone;
    for (std::size_t i = 0, next; i < ends.size(); i = next) {
        next = i + 1;
        while (next < ends.size() && ends[next].vertex == ends[i].vertex) ++next;
        if (next - i > 1) found.edges.emplace_back(ends[i].point, ends[i + 1].point);
        // One end alone stays for the next step, two are used up by their edge, and of three or
        // more the third stays. So `alone` holds at most one end for each vertex.
        if (next - i != 2) alone.push_back(ends[next - i > 2 ? i + 2 : i]);
    }

    std::unordered_map<int, const line_end*> at;
    // The map points into `alone`, which must not grow from here on.
    for (const line_end& end : alone) at[end.vertex] = &end;
    for (const line_end& end : alone) {
        // Null marks an end that an earlier round has joined already.
        if (!at[end.vertex]) continue;
        const line_end* best = nullptr;
        for (const int vertex : (*mesh.next)[end.vertex]) {
            const auto other = at.find(vertex);
            if (other == at.end() || !other->second) continue;
            // The smallest product belongs to the end that points most nearly the opposite way.
            if (!best || dot(end.ahead, other->second->ahead) < dot(end.ahead, best->ahead)) best = other->second;
        }
        // They have to face each other, and neither may turn by more than 60 degrees.
        if (!best || dot(end.ahead, best->ahead) > 0) continue;
        const vec3f gap = normalized(best->place - end.place);
        // 0.5 is the cosine of 60 degrees. The other end looks back across the gap, hence its
        // negative sign.
        if (dot(end.ahead, gap) < 0.5f || dot(best->ahead, gap) > -0.5f) continue;
        found.edges.emplace_back(end.point, best->point);
        // Both are struck out, so that neither gets a second edge.
        at[best->vertex] = nullptr;
        at[end.vertex] = nullptr;
    }
}

}  // namespace ml::crest
