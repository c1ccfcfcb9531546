#include "VexelCAD/library/ml/bvh.h"

#include <bit>

#include "VexelCAD/library/ml/parallel.h"

namespace ml {
namespace {

/// A run of sorted items.
struct range {
    int begin, end;
    int size() const { return end - begin; }
};

/// Halves a run where the curve enters another cell.
int Split(const curve_order& order, range r) {
    const unsigned different = order.code(r.begin) ^ order.code(r.end - 1);
    if (different == 0) return r.begin + r.size() / 2;
    const unsigned bit = std::bit_floor(different);
    int low = r.begin, high = r.end - 1;  // the bit is clear at `low` and set at `high`
    while (high - low > 1) {
        const int middle = (low + high) / 2;
        (order.code(middle) & bit ? high : low) = middle;
    }
    return high;
}

/// Cuts a run, always the largest part of it, until there are four.
int Cut(const curve_order& order, range all, std::array<range, 4>& parts) {
    parts[0] = all;
    int count = 1;
    while (count < 4) {
        const auto largest = std::max_element(parts.begin(), parts.begin() + count,
                                              [](const range& a, const range& b) { return a.size() < b.size(); });
        if (largest->size() <= bvh::LeafSize) break;
        const int middle = Split(order, *largest);
        std::move_backward(largest + 1, parts.begin() + count, parts.begin() + count + 1);
        largest[1] = {middle, largest->end};
        largest[0].end = middle;
        ++count;
    }
    return count;
}

/// A part of the tree that one thread builds: first where its nodes are cut, then, when the place of every part is
/// known, the nodes.
struct subtree {
    struct plan {
        std::array<range, 4> parts;
        int count;
    };
    std::vector<plan> nodes;  // parents before their children, the way they will stand
    int leaves = 0;

    void cut(const curve_order& order, range all) {
        plan p;
        p.count = Cut(order, all, p.parts);
        nodes.push_back(p);
        for (int k = 0; k < p.count; ++k)
            if (p.parts[k].size() > bvh::LeafSize)
                cut(order, p.parts[k]);
            else
                ++leaves;
    }

    /// Writes the next planned node and all below it; `at` and `leaf` are the next free places.
    void write(const curve_order& order, const plan*& next, bvh::node* to, int* items, int& at, int& leaf) const {
        const plan& p = *next++;
        bvh::node& n = to[at++] = {};
        for (int k = 0; k < p.count; ++k) {
            const range r = p.parts[k];
            if (r.size() > bvh::LeafSize) {
                n.first[k] = at;
                n.count[k] = -1;
                write(order, next, to, items, at, leaf);
                continue;
            }
            n.first[k] = bvh::LeafSize * leaf++;
            n.count[k] = r.size();
            for (int i = 0; i < bvh::LeafSize; ++i)
                items[n.first[k] + i] = order.item(std::min(r.begin + i, r.end - 1));
        }
    }
};

}  // namespace

bvh::bvh(const curve_order& order) {
    if (order.size() == 0) return;
    // The top of the tree is made at once, down to parts that threads can build on their own.
    const int partSize = std::max(4096, order.size() / (4 * thread::concurrency()));
    std::vector<node> top;
    std::vector<range> ranges;
    std::vector<std::pair<int, int>> places;  // the node and child that each part hangs on
    const auto grow = [&](const auto& self, range all) -> int {
        std::array<range, 4> parts;
        const int count = Cut(order, all, parts), at = static_cast<int>(top.size());
        top.emplace_back();
        for (int k = 0; k < count; ++k) {
            top[at].count[k] = -1;
            if (parts[k].size() > partSize) {
                const int child = self(self, parts[k]);
                top[at].first[k] = child;
            } else {
                ranges.push_back(parts[k]);
                places.emplace_back(at, k);
            }
        }
        return at;
    };
    grow(grow, {0, order.size()});

    const long count = static_cast<long>(ranges.size());
    std::vector<subtree> parts(count);
    alg::parallel_for(
        count,
        [&](long i) {
            parts[i].nodes.reserve(ranges[i].size() / 5 + 8);
            parts[i].cut(order, ranges[i]);
        },
        1);
    std::vector<int> leaves{0};
    m_parts.push_back(static_cast<int>(top.size()));
    for (long i = 0; i < count; ++i) {
        top[places[i].first].first[places[i].second] = m_parts.back();
        m_parts.push_back(m_parts.back() + static_cast<int>(parts[i].nodes.size()));
        leaves.push_back(leaves.back() + parts[i].leaves);
    }
    m_nodes.resize(m_parts.back());
    m_items.resize(static_cast<std::size_t>(leaves.back()) * LeafSize);
    std::copy(top.begin(), top.end(), m_nodes.begin());
    alg::parallel_for(
        count,
        [&](long i) {
            const subtree::plan* next = parts[i].nodes.data();
            int at = m_parts[i], leaf = leaves[i];
            parts[i].write(order, next, m_nodes.data(), m_items.data(), at, leaf);
        },
        1);
}

void bvh::fit(std::span<const box3f> leaves) {
    if (empty()) return;
    buffer<box3f> whole(m_nodes.size());
    const auto fitNodes = [&](int begin, int end) {
        for (int at = end; at-- > begin;) {  // children stand behind their parents
            node& n = m_nodes[at];
            whole[at] = {};
            for (int k = 0; k < 4; ++k) {
                const box3f box = n.count[k] < 0   ? whole[n.first[k]]
                                  : n.count[k] > 0 ? leaves[n.first[k] / LeafSize]
                                                   : box3f();
                for (int axis = 0; axis < 3; ++axis) {
                    n.min[axis][k] = box.min[axis];
                    n.max[axis][k] = box.max[axis];
                }
                whole[at].add(box);
            }
        }
    };
    alg::parallel_for(
        static_cast<long>(m_parts.size()) - 1, [&](long i) { fitNodes(m_parts[i], m_parts[i + 1]); }, 1);
    fitNodes(0, m_parts[0]);
    m_bounds = whole[0];
}

}  // namespace ml
