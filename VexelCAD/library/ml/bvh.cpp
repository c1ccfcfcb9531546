#include "VexelCAD/library/ml/bvh.h"

#include <numeric>

#include "VexelCAD/library/ml/parallel.h"

namespace ml {
namespace {

constexpr int LeafSize = 4;
constexpr int ParallelSize = 4096;

box3f BoxOf(std::span<const box3f> boxes, std::span<const int> items) {
    box3f all;
    for (const int i : items) all.add(boxes[i]);
    return all;
}

/// Halves a run by the middle of its items along the longest side.
std::size_t Split(std::span<const box3f> boxes, std::span<int> items) {
    box3f centers;
    for (const int i : items) centers.add(boxes[i].min + boxes[i].max);
    const vec3f size = centers.max - centers.min;
    const int axis = size.z > size.x && size.z > size.y ? 2 : size.y > size.x ? 1 : 0;
    const std::size_t half = items.size() / 2;
    std::nth_element(items.begin(), items.begin() + half, items.end(), [&](int a, int b) {
        return boxes[a].min[axis] + boxes[a].max[axis] < boxes[b].min[axis] + boxes[b].max[axis];
    });
    return half;
}

/// The nodes below a run of items fill a run of their own, whose length depends on the item count alone; so
/// subtrees are built at the same time without a common counter.
int NodesFor(std::size_t count) {
    if (count <= LeafSize) return 0;
    const std::size_t half = count / 2, rest = count - half;
    return 1 + NodesFor(half / 2) + NodesFor(half - half / 2) + NodesFor(rest / 2) + NodesFor(rest - rest / 2);
}

}  // namespace

bvh::bvh(std::span<const box3f> boxes) {
    if (!boxes.empty()) build(boxes);
}

void bvh::build(std::span<const box3f> boxes) {
    m_items.resize(boxes.size());
    std::iota(m_items.begin(), m_items.end(), 0);
    m_bounds = BoxOf(boxes, m_items);
    m_nodes.resize(std::max(1, NodesFor(boxes.size())));

    const auto setChild = [&](node& n, int child, const box3f& box, int first, int count) {
        for (int axis = 0; axis < 3; ++axis) {
            n.min[axis][child] = box.min[axis];
            n.max[axis][child] = box.max[axis];
        }
        n.first[child] = first;
        n.count[child] = count;
    };
    const auto fill = [&](const auto& self, int at, std::size_t begin, std::size_t end) -> void {
        node& n = m_nodes[at];
        const std::span<int> run = std::span(m_items).subspan(begin, end - begin);
        std::array<std::size_t, 5> cut{0, run.size(), run.size(), run.size(), run.size()};
        if (run.size() > LeafSize) {
            cut[2] = Split(boxes, run);
            cut[1] = cut[2] < 2 ? cut[2] : Split(boxes, run.first(cut[2]));
            cut[3] = cut[2] + Split(boxes, run.subspan(cut[2]));
        }
        std::array<int, 4> next;
        int free = at + 1;
        for (int k = 0; k < 4; ++k) {
            next[k] = free;
            free += NodesFor(cut[k + 1] - cut[k]);
        }
        const auto child = [&](int k) {
            const std::size_t count = cut[k + 1] - cut[k];
            const box3f box = BoxOf(boxes, run.subspan(cut[k], count));
            const bool inner = count > LeafSize;
            setChild(n, k, box, inner ? next[k] : static_cast<int>(begin + cut[k]),
                     inner ? -1 : static_cast<int>(count));
            if (inner) self(self, next[k], begin + cut[k], begin + cut[k + 1]);
        };
        alg::parallel_for(4, child, run.size() > ParallelSize ? 1 : 4);
    };
    fill(fill, 0, 0, boxes.size());
}

void bvh::refit(std::span<const box3f> boxes) {
    if (empty()) return;
    // Children stand behind their parents, so one pass from the end meets them first.
    std::vector<box3f> whole(m_nodes.size());
    for (std::size_t at = m_nodes.size(); at-- > 0;) {
        node& n = m_nodes[at];
        for (int k = 0; k < 4; ++k) {
            box3f box;
            if (n.count[k] < 0) box = whole[n.first[k]];
            for (int i = 0; i < n.count[k]; ++i) box.add(boxes[n.first[k] + i]);
            for (int axis = 0; axis < 3; ++axis) {
                n.min[axis][k] = box.min[axis];
                n.max[axis][k] = box.max[axis];
            }
            whole[at].add(box);
        }
    }
    m_bounds = whole[0];
}

}  // namespace ml
