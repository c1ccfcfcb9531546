/*
 * Traces the brush's edge over the surface as pairs of points, one pair for each triangle that it
 * crosses. First each mesh edge between an inside and an outside corner is joined to those that
 * share a triangle with it, then these links are followed from edge to edge. The flags and nodes
 * of the current region decide what is inside, so the region must be set up before.
 */
#include <array>
#include <cmath>
#include <unordered_map>

#include "VexelCAD/library/sculpt/xFreeFormTool.h"

using ml::vec3f;

namespace xml {

std::vector<vec3f> xFreeFormTool::outline(const vec3f& centre, float radius, float lift) const {
    const auto points = m_mesh->Points();
    const auto triangles = m_mesh->Triangles();
    const auto inside = [&](long long id) { return m_flags[id] == 1; };

    // Each crossed triangle joins two of the edges between inside and outside.
    using edge = unsigned long long;
    // The inside corner fills the upper half, so both triangles at an edge make the same key.
    const auto key = [](unsigned long long in, unsigned long long out) { return in << 32 | out; };
    std::unordered_map<edge, std::array<edge, 2>> joined;
    const auto join = [&](edge a, edge b) {
        // An end that still names the edge itself is free.
        auto& ends = joined.try_emplace(a, std::array<edge, 2>{a, a}).first->second;
        (ends[0] == a ? ends[0] : ends[1]) = b;
    };
    for (const int node : m_nodes)
        for (const int t : m_rings[node]) {
            const auto& c = triangles[t];
            const int count = inside(c[0]) + inside(c[1]) + inside(c[2]);
            if (count == 3) continue;
            // Seen from each of its inside corners; the first one does.
            if ((inside(c[0]) ? c[0] : inside(c[1]) ? c[1] : c[2]) != node) continue;
            int odd = 0;  // the corner that is alone on its side
            while (inside(c[odd]) != (count == 1)) ++odd;
            const auto a = c[odd], b = c[(odd + 1) % 3], d = c[(odd + 2) % 3];
            const edge first = count == 1 ? key(a, b) : key(b, a), second = count == 1 ? key(a, d) : key(d, a);
            join(first, second);
            join(second, first);
        }

    const vec3f* const normals = point_normals();
    const auto place = [&](edge e) {
        const auto in = static_cast<long long>(e >> 32), out = static_cast<long long>(e & 0xFFFFFFFF);
        const float a = std::sqrt(world_length2(points[in] - centre)),
                    b = std::sqrt(world_length2(points[out] - centre));
        // With distances of 1.8 inside and 2.3 outside and a radius of 2, t is 0.4.
        const float t = b > a ? std::clamp((radius - a) / (b - a), 0.f, 1.f) : 0;
        return points[in] + (points[out] - points[in]) * t +
               normalized(normals[in] * (1 - t) + normals[out] * t) * lift;
    };
    std::vector<vec3f> segments;
    while (!joined.empty()) {
        edge at = joined.begin()->first;
        for (const auto& [e, ends] : joined)
            if (ends[0] == e || ends[1] == e) at = e;  // the open end of a line that leaves the mesh
        edge before = at;
        for (auto found = joined.find(at); found != joined.end(); found = joined.find(at)) {
            const auto ends = found->second;
            joined.erase(found);
            // Takes the end that it didn't come from. At the far end of an open line that is the
            // edge itself, and the walk stops; a loop stops when it returns to its erased start.
            const edge next = ends[ends[0] == before];
            if (next == at) break;
            segments.push_back(place(at));
            segments.push_back(place(next));
            before = std::exchange(at, next);
        }
    }
    return segments;
}

}  // namespace xml
