/*
 * Orders the elements of a graph by nested dissection: cutter halves a set again and again by
 * taking out a thin layer between two sides, and number then walks the resulting tree, children
 * first. A split runs breadth-first searches from one end of the set to the other and picks a
 * small level near the middle. Both sides may be cut at the same time; they share the mark arrays
 * but use different elements and set numbers, so the order doesn't depend on timing.
 */
#include "VexelCAD/library/deform/dissection.h"

#include <algorithm>
#include <atomic>
#include <memory>

#include "VexelCAD/library/ml/parallel.h"

namespace ml::graph {

namespace {

// Either a leaf with its elements, or a cut with both children, where `own` holds the separator
// and may be empty.
struct tree {
    std::vector<int> own;
    std::unique_ptr<tree> left, right;
};

/// Splits sets of elements. Sets that other threads work on never mix, so marks of one's own suffice.
class cutter {
public:
    cutter(const topology::id_lists& adjacent, int smallest)
        : m_adjacent(adjacent), m_smallest(smallest), m_set(adjacent.size()), m_level(adjacent.size()) {}

    std::unique_ptr<tree> cut(std::vector<int> elements, int depth = 0) {
        auto part = std::make_unique<tree>();
        // The depth limit also ends the cutting of sets that don't get smaller: if all elements
        // are next to each other, a split puts them all on the left again. Such a part may exceed
        // m_smallest.
        if (static_cast<int>(elements.size()) <= m_smallest || depth > MaxDepth) {
            part->own = std::move(elements);
            return part;
        }
        std::vector<int> left, right;
        split(elements, left, right, part->own);
        elements = {};
        auto cutLeft = [&] { part->left = cut(std::move(left), depth + 1); };
        auto cutRight = [&] { part->right = cut(std::move(right), depth + 1); };
        if (left.size() + right.size() > 2000) {
            thread::invoke(cutLeft, cutRight);
        } else {
            cutLeft();
            cutRight();
        }
        return part;
    }

private:
    static constexpr int MaxDepth = 60;

    // Relaxed order suffices, since a mark is only compared with numbers that belong to the
    // caller's own split.
    int set_of(int element) { return std::atomic_ref(m_set[element]).load(std::memory_order_relaxed); }
    void move_to(int element, int set) { std::atomic_ref(m_set[element]).store(set, std::memory_order_relaxed); }

    /// The elements of a set that can be reached from `start`, level by level; they move to another set.
    std::vector<int> spread(int start, int from, int to, std::vector<int>& levels) {
        // Serves as queue and result at once. `levels` gets the place where each level begins, and
        // the total at the end: a path of five, searched from its tip, gives 0, 1, 2, 3, 4, 5.
        std::vector<int> found{start};
        levels.assign(1, 0);
        move_to(start, to);
        for (std::size_t begin = 0; begin < found.size();) {
            const std::size_t end = found.size();
            levels.push_back(static_cast<int>(end));
            for (; begin < end; ++begin) {
                m_level[found[begin]] = static_cast<int>(levels.size()) - 2;
                for (const int next : m_adjacent[found[begin]])
                    if (set_of(next) == from) {
                        // Moved when found, not when visited, so that no element is added twice.
                        move_to(next, to);
                        found.push_back(next);
                    }
            }
        }
        return found;
    }

    void split(const std::vector<int>& elements, std::vector<int>& left, std::vector<int>& right,
               std::vector<int>& between) {
        // Each split draws four numbers of its own: one for the unvisited set and one for each of
        // the three searches in a row.
        const int here = m_sets += 4;
        for (const int e : elements) move_to(e, here);
        std::vector<int> levels;
        const std::vector<int> first = spread(elements[0], here, here + 1, levels);
        if (first.size() < elements.size()) {  // pieces apart: no separator
            left = first;
            for (const int e : elements) {
                if (set_of(e) != here) continue;
                const std::vector<int> piece = spread(e, here, here + 1, levels);
                // At least two pieces exist here, so neither side stays empty.
                auto& smaller = left.size() <= right.size() ? left : right;
                smaller.insert(smaller.end(), piece.begin(), piece.end());
            }
            return;
        }
        // From the far end the levels are short and many.
        const int end = spread(first.back(), here + 1, here + 2, levels).back();
        const std::vector<int> all = spread(end, here + 2, here + 3, levels);
        const int count = static_cast<int>(all.size()), last = static_cast<int>(levels.size()) - 2;
        int best = -1;
        const auto size = [&](int level) { return levels[level + 1] - levels[level]; };
        for (int level = 1; level < last; ++level) {
            // In the path of five, level 2 qualifies: 2 > 1.75 elements come before it and 3 <
            // 3.25 up to its end. Two elements go to each side and one separates them.
            const bool balanced = levels[level] > 0.35 * count && levels[level + 1] < 0.65 * count;
            if (balanced && (best < 0 || size(level) < size(best))) best = level;
        }
        // Takes the level that holds the middle element. With levels beginning at 0, 1, 9 and a
        // total of 10, that is level 1.
        if (best < 0) {
            const int half = count / 2;
            best = static_cast<int>(std::upper_bound(levels.begin(), levels.end(), half) - levels.begin()) - 1;
        }
        left.assign(all.begin(), all.begin() + levels[best]);
        right.assign(all.begin() + levels[best + 1], all.end());
        for (int i = levels[best]; i < levels[best + 1]; ++i) {
            const auto around = m_adjacent[all[i]];
            // Only elements with a neighbour in the next level have to separate; the others join
            // the left side. The mark is tested first, as m_level means nothing here for elements
            // of other sets.
            const bool touches = std::any_of(around.begin(), around.end(), [&](int next) {
                return set_of(next) == here + 3 && m_level[next] == best + 1;
            });
            (touches ? between : left).push_back(all[i]);
        }
    }

    const topology::id_lists& m_adjacent;
    const int m_smallest;
    std::vector<int> m_set, m_level;
    std::atomic<int> m_sets{0};
};

void number(const tree& part, dissection& result) {
    const int first = static_cast<int>(result.order.size());
    int left = -1, right = -1;
    if (part.left) {
        number(*part.left, result);
        // A child's own part is the last one added by its call, so its index is read straight
        // afterwards.
        left = static_cast<int>(result.parts.size()) - 1;
        number(*part.right, result);
        right = static_cast<int>(result.parts.size()) - 1;
    }
    const int begin = static_cast<int>(result.order.size());
    result.order.insert(result.order.end(), part.own.begin(), part.own.end());
    // For the path of five and leaves of two, the order is 0, 1, 3, 4, 2, and the root has begin
    // 4, end 5, children 0 and 1, and first 0.
    result.parts.push_back({begin, static_cast<int>(result.order.size()), left, right, first});
}

}  // namespace

dissection dissect(const topology::id_lists& adjacent, int smallest) {
    std::vector<int> all(adjacent.size());
    for (int i = 0; i < adjacent.size(); ++i) all[i] = i;
    dissection result;
    result.order.reserve(all.size());
    number(*cutter(adjacent, smallest).cut(std::move(all)), result);
    return result;
}

}  // namespace ml::graph
