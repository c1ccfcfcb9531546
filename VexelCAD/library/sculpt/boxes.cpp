#include "VexelCAD/library/sculpt/boxes.h"

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/ml/parallel.h"

namespace ml::sculpt {
namespace {

constexpr float Infinity = std::numeric_limits<float>::infinity();

float distance2(const box3f& box, const vec3f& p) {
    const auto outside = [](float low, float high, float x) { return std::max({low - x, x - high, 0.f}); };
    const vec3f d(outside(box.min.x, box.max.x, p.x), outside(box.min.y, box.max.y, p.y),
                  outside(box.min.z, box.max.z, p.z));
    return length2(d);
}

/// Where the ray enters the box, or infinity.
double entry(const box3f& box, const vec3d& origin, const vec3d& inverse, double limit) {
    double enter = 0, leave = limit;
    for (int axis = 0; axis < 3; ++axis) {
        const double a = (box.min[axis] - origin[axis]) * inverse[axis],
                     b = (box.max[axis] - origin[axis]) * inverse[axis];
        enter = std::max(enter, std::min(a, b));
        leave = std::min(leave, std::max(a, b));
    }
    return enter <= leave + 1e-9 * std::abs(leave) ? enter : Infinity;
}

/// Visits leaves from near to far: distance(box) may depend on what leaf(first triangle) found before.
template <class Distance, class Leaf>
void search(std::span<const bvh::node> nodes, Distance&& distance, Leaf&& leaf) {
    if (nodes.empty()) return;
    struct entry {
        double distance;
        int first, count;
    };
    std::vector<entry> stack{{0, 0, -1}};
    while (!stack.empty()) {
        const entry at = stack.back();
        stack.pop_back();
        if (at.count > 0) {
            leaf(at.first / bvh::LeafSize);
            continue;
        }
        const bvh::node& n = nodes[at.first];
        const auto base = static_cast<std::ptrdiff_t>(stack.size());
        for (int k = 0; k < 4; ++k) {
            if (n.count[k] == 0 || !(n.min[0][k] <= n.max[0][k])) continue;
            const double d = distance(n.box(k));
            if (d < Infinity) stack.push_back({d, n.first[k], n.count[k]});
        }
        std::sort(stack.begin() + base, stack.end(),
                  [](const entry& a, const entry& b) { return a.distance > b.distance; });
    }
}

}  // namespace

boxes::boxes(const rtree::triangles& tree) {
    const auto nodes = tree.tree().nodes();
    const auto items = tree.tree().items();
    const long count = static_cast<long>(nodes.size());
    const long leaves = static_cast<long>(items.size()) / bvh::LeafSize;
    m_nodes.resize(count);
    m_parent.resize(count);
    m_leafSlot.resize(leaves);
    m_first.resize(leaves);
    m_next.resize(tree.size());
    m_leaf.resize(tree.size());
    if (count > 0) m_parent[0] = -1;
    alg::parallel_for(count, [&](long i) {
        m_nodes[i] = nodes[i];
        for (int k = 0; k < 4; ++k) {
            const int slot = static_cast<int>(4 * i + k), first = nodes[i].first[k];
            if (nodes[i].count[k] < 0) m_parent[first] = slot;
            if (nodes[i].count[k] <= 0) continue;
            const int leaf = first / bvh::LeafSize;
            m_leafSlot[leaf] = slot;
            int next = -1;
            for (int place = first + nodes[i].count[k]; place-- > first;) {
                m_leaf[items[place]] = leaf;
                m_next[items[place]] = std::exchange(next, items[place]);
            }
            m_first[leaf] = next;
        }
    });
}

void boxes::resize(int triangles) {
    m_next.resize(triangles, -1);
    m_leaf.resize(triangles, -1);
}

/// Joins the nearest leaf, which may have lost its triangles but not yet its box.
void boxes::add(int triangle, const vec3f& place) {
    int node = 0;
    for (;;) {
        const bvh::node& n = m_nodes[node];
        int best = -1;
        float nearest = Infinity, middle = Infinity;
        for (int k = 0; k < 4; ++k) {
            if (n.count[k] == 0) continue;
            const bool empty = !(n.min[0][k] <= n.max[0][k]);
            const float d = empty ? std::numeric_limits<float>::max() : distance2(n.box(k), place);
            const float m = empty ? 0 : length2(n.box(k).center() - place);
            if (best >= 0 && (d > nearest || (d == nearest && m >= middle))) continue;
            best = k;
            nearest = d;
            middle = m;
        }
        if (n.count[best] < 0) {
            node = n.first[best];
            continue;
        }
        const int leaf = n.first[best] / bvh::LeafSize;
        m_leaf[triangle] = leaf;
        m_next[triangle] = std::exchange(m_first[leaf], triangle);
        return;
    }
}

void boxes::remove(int triangle) {
    const int leaf = std::exchange(m_leaf[triangle], -1);
    if (leaf < 0) return;
    int* link = &m_first[leaf];
    while (*link != triangle) link = &m_next[*link];
    *link = m_next[triangle];
    m_shrunk.push_back(leaf);
}

box3f boxes::bounds(int node) const {
    box3f box;
    for (int k = 0; k < 4; ++k)
        if (m_nodes[node].count[k] != 0) box.add(m_nodes[node].box(k));
    return box;
}

void boxes::set(int slot, const box3f& box) {
    bvh::node& n = m_nodes[slot / 4];
    for (int axis = 0; axis < 3; ++axis) {
        n.min[axis][slot % 4] = box.min[axis];
        n.max[axis][slot % 4] = box.max[axis];
    }
}

void boxes::refit(std::span<const int> triangles, const surface& mesh) {
    std::vector<int> leaves = std::exchange(m_shrunk, {});
    for (const int triangle : triangles) leaves.push_back(m_leaf[triangle]);
    std::sort(leaves.begin(), leaves.end());
    leaves.erase(std::unique(leaves.begin(), leaves.end()), leaves.end());
    update(leaves, mesh);
}

void boxes::update(std::vector<int>& leaves, const surface& mesh) {
    std::vector<box3f> fresh(leaves.size());
    alg::parallel_for(
        static_cast<long>(leaves.size()),
        [&](long i) {
            for (int t = m_first[leaves[i]]; t >= 0; t = m_next[t])
                for (const auto id : mesh.triangles[t]) fresh[i].add(mesh.points[id]);
        },
        256);
    std::vector<int> nodes;
    for (std::size_t i = 0; i < leaves.size(); ++i) {
        set(m_leafSlot[leaves[i]], fresh[i]);
        nodes.push_back(m_leafSlot[leaves[i]] / 4);
    }
    std::sort(nodes.begin(), nodes.end());
    nodes.erase(std::unique(nodes.begin(), nodes.end()), nodes.end());
    while (!nodes.empty()) {
        std::vector<int> parents;
        for (const int node : nodes) {
            const int slot = m_parent[node];
            if (slot < 0) continue;
            set(slot, bounds(node));
            if (parents.empty() || parents.back() != slot / 4) parents.push_back(slot / 4);
        }
        std::sort(parents.begin(), parents.end());
        parents.erase(std::unique(parents.begin(), parents.end()), parents.end());
        nodes = std::move(parents);
    }
}

rtree::ray_hit boxes::first_hit(const rtree::ray& ray, const surface& mesh) const {
    rtree::ray_hit best;
    vec3d inverse;
    for (int axis = 0; axis < 3; ++axis) {
        const double d = ray.direction[axis];
        inverse[axis] = std::abs(d) < 1e-300 ? std::copysign(1e300, d) : 1 / d;
    }
    search(
        m_nodes, [&](const box3f& box) { return entry(box, ray.origin, inverse, best.t); },
        [&](int leaf) {
            for (int t = m_first[leaf]; t >= 0; t = m_next[t]) {
                const auto& [a, b, c] = mesh.triangles[t];
                const vec3d o(mesh.points[a]), u = vec3d(mesh.points[b]) - o, v = vec3d(mesh.points[c]) - o;
                const vec3d p = cross(ray.direction, v);
                const double det = dot(u, p);
                if (det == 0) continue;
                const vec3d s = ray.origin - o, q = cross(s, u);
                const double x = dot(s, p) / det, y = dot(ray.direction, q) / det, along = dot(v, q) / det;
                // A little slack, so that no ray slips through between neighbours.
                constexpr double Slack = -1e-9;
                if (x < Slack || y < Slack || x + y > 1 - Slack || along < 0 || along >= best.t) continue;
                best = {t, along, ray.origin + ray.direction * along, geom::feature::inside};
            }
        });
    return best;
}

rtree::closest_point boxes::closest(const vec3f& query, const surface& mesh) const {
    rtree::closest_point best;
    search(
        m_nodes,
        [&](const box3f& box) {
            const float d = distance2(box, query);
            return d < best.distance2 ? d : Infinity;
        },
        [&](int leaf) {
            for (int t = m_first[leaf]; t >= 0; t = m_next[t]) {
                const auto& [a, b, c] = mesh.triangles[t];
                const auto near =
                    geom::closest_point_on_triangle(query, mesh.points[a], mesh.points[b], mesh.points[c]);
                const float d = ml::distance2(query, near.point);
                if (d < best.distance2) best = {t, near.point, d, near.where};
            }
        });
    return best;
}

}  // namespace ml::sculpt
