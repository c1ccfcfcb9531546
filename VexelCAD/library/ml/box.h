/*
 * Keeps the lowest and highest corner of a box along the axes. Both ways of adding widen it from
 * the inside-out start, so bounds can be gathered without a special first step, and the queries
 * read the same two corners.
 */
#pragma once

#include <algorithm>
#include <limits>

#include "VexelCAD/library/ml/vec3.h"

namespace ml {

/// An axis-aligned box. It starts empty: inside out, so that any point grows it.
template <class T>
struct bounding_box {
    vec3<T> min{std::numeric_limits<T>::max(), std::numeric_limits<T>::max(), std::numeric_limits<T>::max()};
    vec3<T> max{std::numeric_limits<T>::lowest(), std::numeric_limits<T>::lowest(), std::numeric_limits<T>::lowest()};

    // A NaN corner counts as empty too, since comparisons with NaN fail.
    bool empty() const { return !(min.x <= max.x && min.y <= max.y && min.z <= max.z); }
    vec3<T> center() const { return (min + max) * T(0.5); }
    void add(const vec3<T>& p) {
        // std::min and std::max return their first argument if the second is NaN, so a NaN
        // coordinate leaves its axis unchanged; swapped arguments would let it in.
        min = {std::min(min.x, p.x), std::min(min.y, p.y), std::min(min.z, p.z)};
        max = {std::max(max.x, p.x), std::max(max.y, p.y), std::max(max.z, p.z)};
    }
    void add(const bounding_box& b) {
        min = {std::min(min.x, b.min.x), std::min(min.y, b.min.y), std::min(min.z, b.min.z)};
        max = {std::max(max.x, b.max.x), std::max(max.y, b.max.y), std::max(max.z, b.max.z)};
    }
    void grow(T margin) {
        min -= vec3<T>(margin, margin, margin);
        max += vec3<T>(margin, margin, margin);
    }
    /// Boxes that only touch overlap too.
    bool overlaps(const bounding_box& b) const {
        return min.x <= b.max.x && b.min.x <= max.x && min.y <= b.max.y && b.min.y <= max.y && min.z <= b.max.z &&
               b.min.z <= max.z;
    }
};

using box3f = bounding_box<float>;
using box3d = bounding_box<double>;

}  // namespace ml
