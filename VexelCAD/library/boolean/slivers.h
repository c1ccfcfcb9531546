#pragma once

#include <algorithm>
#include <span>
#include <vector>

#include "VexelCAD/library/ml/triangle.h"

namespace ml::csg {

inline constexpr double Tiny = 1e-4;  ///< mm: far more than rounding, far less than can be made

/// A result's triangles while some of them change or go.
struct draft {
    std::span<const vec3f> points;
    std::span<triangle_ids> triangles;
    std::vector<int> made;  ///< those that the boolean made, ascending
    int firstNew = 0;       ///< from here on points are the boolean's own
    std::vector<unsigned char> dead;
    bool changed = false;

    void drop(int triangle) {
        dead[triangle] = 1;
        changed = true;
    }
    void forget_dead() {
        std::erase_if(made, [&](int t) { return dead[t] != 0; });
    }
};

/// Merges points that nearly coincide, turns triangles without height, and takes out new points in the middle of
/// planes, among the triangles that the boolean made.
void remove_slivers(draft& result);

}  // namespace ml::csg
