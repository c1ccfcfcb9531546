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

/// A part of the tree that one thread builds, with references counted from its own start.
struct subtree {
    std::vector<bvh::node> nodes;
    std::vector<int> items;

    void build(const curve_order& order, range all) {
        std::array<range, 4> parts;
        const int count = Cut(order, all, parts);
        const std::size_t at = nodes.size();
        nodes.emplace_back();
        for (int k = 0; k < count; ++k) {
            const bool isLeaf = parts[k].size() <= bvh::LeafSize;
            nodes[at].first[k] = static_cast<int>(isLeaf ? items.size() : nodes.size());
            nodes[at].count[k] = isLeaf ? parts[k].size() : -1;
            if (!isLeaf) {
                build(order, parts[k]);
                continue;
            }
            for (int i = 0; i < bvh::LeafSize; ++i)
                items.push_back(order.item(std::min(parts[k].begin + i, parts[k].end - 1)));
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
            parts[i].items.reserve(ranges[i].size() * 3 / 2 + 8);
            parts[i].build(order, ranges[i]);
        },
        1);
    m_parts.push_back(static_cast<int>(top.size()));
    std::vector<int> itemStarts{0};
    for (long i = 0; i < count; ++i) {
        top[places[i].first].first[places[i].second] = m_parts.back();
        m_parts.push_back(m_parts.back() + static_cast<int>(parts[i].nodes.size()));
        itemStarts.push_back(itemStarts.back() + static_cast<int>(parts[i].items.size()));
    }
    m_nodes.resize(m_parts.back());
    m_items.resize(itemStarts.back());
    std::copy(top.begin(), top.end(), m_nodes.begin());
    alg::parallel_for(
        count,
        [&](long i) {
            std::copy(parts[i].items.begin(), parts[i].items.end(), m_items.begin() + itemStarts[i]);
            node* to = m_nodes.data() + m_parts[i];
            for (node& n : parts[i].nodes) {
                for (int k = 0; k < 4; ++k) n.first[k] += n.count[k] < 0 ? m_parts[i] : itemStarts[i];
                *to++ = n;
            }
        },
        1);
}

void bvh::fit(std::span<const box3f> leaves) {
    if (empty()) return;
    std::vector<box3f> whole(m_nodes.size());
    const auto fitNodes = [&](int begin, int end) {
        for (int at = end; at-- > begin;) {  // children stand behind their parents
            node& n = m_nodes[at];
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
