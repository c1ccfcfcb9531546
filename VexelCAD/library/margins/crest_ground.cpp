/*
 * Turns the crest lines of one kind into a step cost and a place for the mesh points, and into
 * places that a click can be matched with. The constructor derives costs from curvature, lets
 * add() lower them for smooth and then for sharp lines, and builds the tree last. The lookups go
 * through find(). m_candidates, vertices, line and m_strengths share one numbering, so they have
 * to grow together.
 */
#include "VexelCAD/library/margins/crest_ground.h"

#include <algorithm>
#include <limits>

namespace ml::crest {

crest_ground::crest_ground(const surface& mesh, const graphs& found, kind k)
    : which(k), costs(mesh.points.size(), 1), places(mesh.points.begin(), mesh.points.end()) {
    // Where noise breaks a line, the surface is still bent.
    constexpr float Radius2 = 0.5f, LeastCost = 0.12f;
    for (std::size_t i = 0; i < costs.size() && i < found.bends.size(); ++i) {
        const float bend = std::max(0.f, k == kind::ridge ? -found.bends[i].min : found.bends[i].max);
        // A bend of 1 gives 1 / (1 + 2) = 0.33; from about 1.9 on the floor of 0.12 holds.
        costs[i] = std::max(1 / (1 + bend * bend / Radius2), LeastCost);
    }
    add(mesh, found.smooth_lines(k), false);
    add(mesh, found.sharp_lines(k), true);
    tree = rtree::points(m_candidates);
}

void crest_ground::add(const surface& mesh, const lines& found, bool sharp) {
    // A crest that bends by a right angle over a millimetre of its length counts 1.5.
    constexpr float LeastStrength = 1, LeastSharpLength = 2, Offset = 5, Floor = 3, Ceiling = 11;
    for (std::size_t i = 0; i < found.points.size(); ++i) {
        const lines::point& p = found.points[i];
        const graph_feature& feature = found.features[found.graph[i]];
        const bool first = distance2(p.place, mesh.points[p.vertex0]) <= distance2(p.place, mesh.points[p.vertex1]);
        const int vertex = first ? p.vertex0 : p.vertex1;
        const float strength = sharp ? Ceiling : std::clamp(feature.curvature_integral, Floor, Ceiling);
        const float cost = 1 / (Offset + strength);
        // The faintest line costs 1 / 8, which doesn't undercut a point already at 0.12; its place
        // then stays as it was, too.
        if (cost < costs[vertex]) {
            costs[vertex] = cost;
            places[vertex] = p.place;
        }
        // Weaker lines have lowered the costs by now, but a click can't pick them.
        if (sharp ? feature.length < LeastSharpLength : feature.curvature_integral < LeastStrength) continue;
        m_candidates.push_back(p.place);
        vertices.push_back(vertex);
        line.push_back(m_lines + found.graph[i]);
        m_strengths.push_back(sharp ? Ceiling : std::min(feature.curvature_integral, Ceiling));
    }
    m_lines += static_cast<int>(found.features.size());
}

int crest_ground::find(const vec3f& to, float reach) const {
    constexpr float Precision = 0.15f;  // of a hand
    int best = -1;
    float least = std::numeric_limits<float>::max();
    for (const int i : tree.within(to, reach)) {
        // Strength 9 at 0.5 mm gives 0.65 / 3 = 0.22 and beats strength 1 at 0.1 mm with 0.25.
        // Without Precision, a place right under the click would win however weak it is.
        const float value = (distance(m_candidates[i], to) + Precision) / std::sqrt(m_strengths[i]);
        if (value < least) least = value, best = i;
    }
    return best;
}

int crest_ground::snap(const vec3f& to, float reach) const {
    const int found = find(to, reach);
    return found >= 0 ? vertices[found] : -1;
}

std::vector<int> crest_ground::ends_of_line(const vec3f& near, float reach) const {
    const int start = find(near, reach);
    if (start < 0) return {};
    const auto farthest = [&](int from) {
        int best = from;
        for (int i = 0; i < static_cast<int>(line.size()); ++i)
            if (line[i] == line[from] &&
                distance2(m_candidates[i], m_candidates[from]) > distance2(m_candidates[best], m_candidates[from]))
                best = i;
        return best;
    };
    // The place farthest from the start is taken as one end, and the farthest from that as the
    // other. Distances are straight, not along the line. A line with a single candidate gives the
    // same point twice.
    const int end = farthest(start), other = farthest(end);
    return {vertices[end], vertices[other]};
}

}  // namespace ml::crest
