#pragma once

#include "VexelCAD/library/tests/shapes.h"

/// An egg of the given radii about the origin, of which only what lies above the height is left.
inline xPolyDataPtr MakeCap(int rings, const vec3f& radii, float above, const vec3f& place = {}) {
    const xPolyDataPtr ball = MakeBall(rings, 1);
    std::vector<ml::triangle_ids> kept;
    for (const auto& t : ball->Triangles())
        if (std::ranges::all_of(t, [&](long long id) { return ball->Points()[id].z * radii.z >= above - 1e-4f; }))
            kept.push_back(t);
    std::vector<int> ids(ball->Points().size(), -1);
    std::vector<vec3f> points;
    for (auto& t : kept)
        for (long long& id : t) {
            if (ids[id] < 0) {
                const vec3f& p = ball->Points()[id];
                ids[id] = static_cast<int>(points.size());
                points.push_back(place + vec3f(p.x * radii.x, p.y * radii.y, p.z * radii.z));
            }
            id = ids[id];
        }
    return MakeMesh(points, kept);
}

/// Whether neighbouring triangles all run the same way round.
inline bool FacesAgree(xPolyData* mesh) {
    std::vector<std::pair<long long, long long>> sides;
    for (const auto& t : mesh->Triangles())
        for (int k = 0; k < 3; ++k) sides.emplace_back(t[k], t[(k + 1) % 3]);
    std::ranges::sort(sides);
    return std::ranges::adjacent_find(sides) == sides.end();
}
