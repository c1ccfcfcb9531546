#pragma once

#include "VexelCAD/library/bottoms/sheet.h"

namespace bridges {

/// A surface out of rings that have as many places each, one after the other, with a tip before the first and behind
/// the last.
struct rings {
    crowns::sheet body;
    crowns::loop last;

    void Add(const std::vector<ml::vec3f>& places) {
        const crowns::loop next = body.Add(places);
        for (std::size_t i = 0; i < last.size(); ++i) {
            const std::size_t k = (i + 1) % last.size();
            body.triangles.push_back({last[i], last[k], next[i]});
            body.triangles.push_back({last[k], next[k], next[i]});
        }
        last = next;
    }
    /// On the ring that was added last. `begins`: others follow.
    void Close(const ml::vec3f& place, bool begins) {
        const int tip = body.Add(std::vector{place}).front();
        for (std::size_t i = 0; i < last.size(); ++i) {
            const int a = last[i], b = last[(i + 1) % last.size()];
            body.triangles.push_back(begins ? ml::triangle_ids{tip, b, a} : ml::triangle_ids{tip, a, b});
        }
    }
    /// With both tips, facing outwards.
    xPolyDataPtr Solid() const {
        xPolyDataPtr solid = body.ToMesh();
        if (solid->ComputeVolume() < 0) solid->ReversePolys();
        return solid;
    }
};

}  // namespace bridges
