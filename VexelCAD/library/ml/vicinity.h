#pragma once

#include "VexelCAD/library/ml/rtree.h"

namespace ml::rtree {

/// What of a tree can be nearest to the places within a small ball. Many searches there cost less from here than when
/// each of them comes down from the root.
class vicinity {
public:
    /// Takes all that is at most `reach` away from `middle`.
    void collect(const triangles& tree, const vec3f& middle, float reach);
    /// The nearest triangle strictly nearer than the square root of `limit2`.
    closest_vertex closest(const vec3f& query, float limit2) const;

    struct triangle {
        int id;
        vec3f a, b, c;
    };
    /// Adds the triangles at most `reach` away from `middle`. False when there are more than `most`, or seem to be.
    bool within(const vec3f& middle, float reach, std::size_t most, std::vector<triangle>& found) const;

private:
    const triangles* m_tree = nullptr;
    std::vector<int> m_nodes;  // those with leaves in the ball
};

}  // namespace ml::rtree
