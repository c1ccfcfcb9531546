/*
 * Finds pairs of triangles that cross each other at a steep enough angle. A tree over the
 * triangles gets, for each child of a node, a cone holding the normals below it, and is cut into
 * groups of limited size. Groups are searched in parallel against the whole tree, and boxes and
 * cones rule out most branches before single triangles are tested. The normals have to be complete
 * before the cones, and the cones before any search.
 */
#include <algorithm>
#include <cmath>

#include "VexelCAD/library/ml/ranges.h"
#include "VexelCAD/library/remesh/crossings.h"

namespace ml::csg {
namespace {

/// All directions up to `angle` from the axis.
struct cone {
    vec3f axis;
    float angle = -1;  // below 0: none

    // Puts the new axis midway and widens the angle until both cones fit: two single directions 90
    // degrees apart give 45 degrees around the middle. The result may be wider than necessary but
    // leaves nothing out. Both angles are measured from the old axis, so that is replaced last.
    void add(const cone& other) {
        if (other.angle < 0) return;
        if (angle < 0) {
            *this = other;
            return;
        }
        const vec3f middle = normalized(axis + other.axis);
        angle = std::max(angle + between(middle, axis), other.angle + between(middle, other.axis));
        axis = middle;
    }
    // Rounding can take the product of two unit vectors just past 1, where the arc cosine isn't a
    // number.
    static float between(const vec3f& a, const vec3f& b) { return std::acos(std::clamp(dot(a, b), -1.f, 1.f)); }
};

constexpr float Apart = 1.0472f;  // a sixth of a turn

class wall_finder {
public:
    wall_finder(std::span<const vec3f> points, std::span<const triangle_ids> triangles)
        : m_points(points), m_triangles(triangles), m_tree(points, triangles), m_normals(triangles.size()) {
        alg::parallel_for(static_cast<long>(triangles.size()), [&](long t) {
            const auto& [a, b, c] = triangles[t];
            m_normals[t] = normalized(cross(points[b] - points[a], points[c] - points[a]));
        });
        // A child k of a node is addressed as 4 * node + k, called a side below; cones and groups
        // both use this number.
        m_cones.resize(4 * m_tree.tree().nodes().size());
        if (!m_tree.empty()) measure(0);
    }

    std::vector<std::pair<int, int>> run(Job& job) const {
        const auto found = alg::parallel_collect<std::pair<int, int>>(
            static_cast<long>(m_groups.size()),
            [&](long i, std::vector<std::pair<int, int>>& out) {
                // After a cancellation the remaining groups are skipped, so the result is then
                // incomplete.
                if (!job.IsCancelled()) look_around(m_groups[i], out);
            },
            16);
        return {found.begin(), found.end()};
    }

private:
    static constexpr int Group = 48;  // triangles that are looked at together

    // Tells whether some direction in one cone can be `Apart` or more from one in the other. Cones
    // of 10 and 20 degrees need axes more than 30 degrees apart. The first test covers wide cones,
    // for which the difference would drop below zero and its cosine would mislead.
    static bool may_cross(const cone& a, const cone& b) {
        return a.angle + b.angle >= Apart || dot(a.axis, b.axis) < std::cos(Apart - a.angle - b.angle);
    }

    /// Finds the cones below a node, and the largest groups. Returns how many items it has.
    int measure(int node) {
        const auto& n = m_tree.tree().nodes()[node];
        int counts[4]{}, sum = 0;
        for (int k = 0; k < 4; ++k) {
            cone& all = m_cones[4 * node + k];
            all = {};
            // A positive count is a leaf with that many items, a negative one leads to another
            // node, and 0 is empty.
            if (n.count[k] > 0) {
                counts[k] = n.count[k];
                for (int i = n.first[k]; i < n.first[k] + n.count[k]; ++i) {
                    const vec3f& normal = m_normals[m_tree.tree().items()[i]];
                    // A triangle without a normal gets an angle beyond half a turn, so that no
                    // cone test rules out it or anything above it.
                    all.add({normal, normal == vec3f() ? 4.f : 0.f});
                }
            } else if (n.count[k] < 0) {
                counts[k] = measure(n.first[k]);
                for (int j = 0; j < 4; ++j) all.add(m_cones[4 * n.first[k] + j]);
            }
            sum += counts[k];
        }
        // Only a node with too many items, or the root, hands out its children as groups;
        // otherwise a node above does so. Children with 40 and 30 items make two groups, since
        // together they exceed 48.
        if (sum > Group || node == 0)
            for (int k = 0; k < 4; ++k)
                if (counts[k] > 0 && counts[k] <= Group) m_groups.push_back(4 * node + k);
        return sum;
    }

    /// Calls leaf(side) for the leaves below a node's side that pass the test.
    template <class Test, class Leaf>
    void descend(int side, const Test& test, const Leaf& leaf) const {
        const auto& n = m_tree.tree().nodes()[side / 4];
        const int k = side % 4;
        if (n.count[k] == 0 || !test(n.box(k), m_cones[side])) return;
        if (n.count[k] > 0) return leaf(side);
        for (int j = 0; j < 4; ++j) descend(4 * n.first[k] + j, test, leaf);
    }

    void look_around(int group, std::vector<std::pair<int, int>>& out) const {
        const auto nodes = m_tree.tree().nodes();
        const auto items = m_tree.tree().items();
        const auto near = [&](int side) {
            // The box and side are captured by value, because this test outlives the call of near
            // that makes it.
            return [this, nodes, side, box = nodes[side / 4].box(side % 4)](const box3f& b, const cone& c) {
                return b.overlaps(box) && may_cross(c, m_cones[side]);
            };
        };
        const auto all = near(group);
        // Walks down twice: from the root to the leaves near the group, then within the group to
        // the leaves near each of those. Only such pairs of leaves are compared item by item.
        for (int k = 0; k < 4; ++k)
            descend(k, all, [&](int theirs) {
                descend(group, near(theirs), [&](int ours) {
                    const auto &n = nodes[ours / 4], &m = nodes[theirs / 4];
                    for (int i = n.first[ours % 4]; i < n.first[ours % 4] + n.count[ours % 4]; ++i)
                        for (int j = m.first[theirs % 4]; j < m.first[theirs % 4] + m.count[theirs % 4]; ++j) {
                            const int a = items[i], b = items[j];
                            // A pair is met from both of its triangles, and the order of ids lets
                            // just one report it. 0.5 is the cosine of `Apart`, so this agrees
                            // with the cone test; the negated form also lets a normal that isn't a
                            // number through.
                            if (a < b && !(dot(m_normals[a], m_normals[b]) > 0.5f) &&
                                triangles_cross(m_points, m_triangles[a], m_triangles[b]))
                                out.emplace_back(a, b);
                        }
                });
            });
    }

    std::span<const vec3f> m_points;
    std::span<const triangle_ids> m_triangles;
    const rtree::triangles m_tree;
    buffer<vec3f> m_normals;
    std::vector<cone> m_cones;  // by node and child: four each
    std::vector<int> m_groups;
};

}  // namespace

std::vector<std::pair<int, int>> find_crossing_walls(std::span<const vec3f> points,
                                                     std::span<const triangle_ids> triangles, Job& job) {
    return wall_finder(points, triangles).run(job);
}

}  // namespace ml::csg
