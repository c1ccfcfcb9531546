#pragma once

#include <algorithm>
#include <vector>

#include "VexelCAD/library/bottoms/sheet.h"
#include "VexelCAD/library/ml/parallel.h"

namespace crowns {

/// Grows a surface where it has to, and leads evenly to there. `push(i, p)` moves a point that is too near to what lies
/// below it, and tells whether it did; `isFree(i, p)`: whether the point may be evened out, too.
template <class Push, class IsFree>
void Thicken(sheet& outside, const Push& push, const IsFree& isFree) {
    std::vector<unsigned char> moved(outside.points.size());
    const auto pushAll = [&] {
        ml::alg::parallel_for(
            static_cast<long>(moved.size()), [&](long i) { moved[i] |= push(i, outside.points[i]); }, 64);
    };
    pushAll();
    if (std::find(moved.begin(), moved.end(), 1) == moved.end()) return;
    const ml::topology::point_poly_connectivity around(outside.triangles, static_cast<int>(moved.size()));
    const ml::topology::point_point_connectivity next(outside.triangles, around);
    constexpr int Rounds = 4, Rings = 4;
    for (int round = 0; round < Rounds; ++round) {
        std::vector<unsigned char> near = moved;
        for (int ring = 0; ring < Rings; ++ring) {
            const std::vector<unsigned char> before = near;
            for (std::size_t i = 0; i < near.size(); ++i)
                for (const int other : next[static_cast<int>(i)]) near[i] |= before[other];
        }
        for (int pass = 0; pass < 3; ++pass) {
            const std::vector<ml::vec3f> before = outside.points;
            for (std::size_t i = 0; i < near.size(); ++i) {
                const auto others = next[static_cast<int>(i)];
                if (!near[i] || others.empty() || !isFree(static_cast<long>(i), before[i])) continue;
                ml::vec3f mean;
                for (const int other : others) mean += before[other];
                outside.points[i] = (before[i] + mean / static_cast<float>(others.size())) * 0.5f;
            }
        }
        pushAll();
    }
}

}  // namespace crowns
