#pragma once

#include <algorithm>

#include "VexelCAD/library/bottoms/sheet.h"

namespace crowns {

/// Lets an open surface go on straight down from its border, in a frame with z upwards, and closes it there.
struct pillar {
    sheet body;
    std::size_t surface;  ///< how many of its triangles are the surface and the wall below it

    /// `depth`: from the lowest point to the floor.
    pillar(const sheet& open, const loop& border, float depth = 1) : body(open) {
        surface = body.triangles.size();
        if (border.empty()) return;
        std::vector<ml::vec3f> foot = body.At(border);
        float lowest = ml::rtree::Anywhere;
        for (const ml::vec3f& p : open.points) lowest = std::min(lowest, p.z);
        ml::vec3f middle;
        for (ml::vec3f& p : foot) {
            p.z = lowest - depth;
            middle += p / static_cast<float>(foot.size());
        }
        const loop end = body.Add(foot);
        body.JoinPairs(border, end);
        surface = body.triangles.size();
        const int centre = body.Add({&middle, 1}).front();
        for (std::size_t i = 0; i < end.size(); ++i)
            body.triangles.push_back({end[i], centre, end[(i + 1) % end.size()]});
    }
};

}  // namespace crowns
