/*
 * Groups edges by the vertex they leave, strings them into paths, finds connected parts and gives
 * scattered pieces of a label to their neighbours. Paths read the lists that build_forward()
 * makes. Components come from disjoint sets that threads may unite at the same time and that are
 * numbered afterwards. The merging of labels first finds the connected pieces of each label, then
 * decides piece by piece on one thread, and writes the labels last.
 */
#include "VexelCAD/library/ml/graph.h"

#include <algorithm>
#include <unordered_map>

#include "VexelCAD/library/ml/ranges.h"

namespace ml::graph {

void vertex_edge_connectivity::build_forward(int vertices, std::span<const edge> edges) {
    offsets.assign(vertices + 1, 0);
    for (const auto& [from, to] : edges) ++offsets[from];
    // Sums give the end of each list, and filling from the back moves it to the start. Two edges
    // from vertex 0 and one from vertex 1 give 2, 3, 3, then 0, 2, 3. Later edges come first in a
    // list.
    for (int v = 1; v <= vertices; ++v) offsets[v] += offsets[v - 1];
    ids.resize(edges.size());
    for (std::size_t e = 0; e < edges.size(); ++e) ids[--offsets[edges[e].first]] = static_cast<int>(e);
}

id_lists find_eulerian_paths(std::span<const edge> edges, const vertex_edge_connectivity& from) {
    id_lists paths;
    std::vector<int> left(from.size()), stack;
    for (int v = 0; v < from.size(); ++v) left[v] = static_cast<int>(from[v].size());
    const auto take = [&](int v) { stack.push_back(from[v][--left[v]]); };
    for (int v = 0; v < from.size(); ++v) {
        while (left[v] > 0) {
            const std::size_t start = paths.ids.size();
            paths.offsets.push_back(static_cast<int>(start));
            take(v);
            while (!stack.empty()) {
                // An edge is written once nothing is left to take at its end, so detours get
                // spliced in and the path comes out backwards. Edges 0→1, 1→0, 1→2, 2→1 are
                // written as 1, 3, 2, 0 and reversed to 0, 2, 3, 1.
                const int at = edges[stack.back()].second;
                if (left[at] > 0) {
                    take(at);
                } else {
                    paths.ids.push_back(stack.back());
                    stack.pop_back();
                }
            }
            std::reverse(paths.ids.begin() + start, paths.ids.end());
        }
    }
    if (!paths.ids.empty()) paths.offsets.push_back(static_cast<int>(paths.ids.size()));
    return paths;
}

namespace detail {

disjoint_sets::disjoint_sets(int count) : m_count(count), m_parent(new std::atomic<int>[count]) {
    alg::parallel_for(count, [&](long i) { m_parent[i].store(static_cast<int>(i), std::memory_order_relaxed); });
}

int disjoint_sets::root(int x) {
    for (;;) {
        int up = m_parent[x].load(std::memory_order_relaxed);
        if (up == x) return x;
        const int above = m_parent[up].load(std::memory_order_relaxed);
        // Halves the way for the next one. If another thread was faster, its change is as good.
        if (above != up) m_parent[x].compare_exchange_weak(up, above, std::memory_order_relaxed);
        x = above;
    }
}

void disjoint_sets::unite(int a, int b) {
    for (;;) {
        a = root(a);
        b = root(b);
        if (a == b) return;
        // Links lead to lower numbers only, so no cycle can arise between threads, and a root is
        // the smallest of its set.
        if (a < b) std::swap(a, b);
        int expected = a;
        // Fails if another thread has hung `a` elsewhere since; then both roots are looked up
        // again.
        if (m_parent[a].compare_exchange_strong(expected, b, std::memory_order_relaxed)) return;
    }
}

// Call it when uniting is over, as roots must stand still. Sets get numbers in the order of their
// smallest members: {0, 2} and {1} give the labels 0, 1, 0.
int number_components(disjoint_sets& sets, int* labels) {
    const long count = sets.size();
    buffer<int> number(count);
    alg::parallel_for(count, [&](long i) {
        labels[i] = sets.root(static_cast<int>(i));
        number[i] = labels[i] == i;
    });
    const int components = alg::exclusive_sum(number.data(), count);
    alg::parallel_for(count, [&](long i) { labels[i] = number[labels[i]]; });
    return components;
}

}  // namespace detail

void enforce_unique_labels_by_min_merging(std::span<int> labels, const id_lists& pieces, const id_lists& neighbours,
                                          int largest) {
    const int count = pieces.size();
    std::vector<int> label(count), owner(count), size(count), order(count);
    std::vector<std::vector<int>> members(count);
    std::unordered_map<int, int> remaining;
    for (int p = 0; p < count; ++p) {
        // Needs pieces that aren't empty and hold one label throughout.
        label[p] = labels[pieces[p][0]];
        owner[p] = order[p] = p;
        size[p] = static_cast<int>(pieces[p].size());
        members[p] = {p};
        ++remaining[label[p]];
    }
    if (static_cast<int>(remaining.size()) == count) return;
    // By the sizes at the start; growth through merging doesn't change the order.
    std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return size[a] < size[b]; });

    for (const int p : order) {
        // Counts down at every visit, even if the piece then stays, so the label remains with its
        // piece that was largest at the start.
        if (remaining[label[p]]-- < 2) continue;  // the last piece keeps the label
        int best = -1;
        for (const int q : neighbours[p]) {
            if (owner[q] == owner[p]) continue;
            if (best < 0 || size[owner[q]] > size[best]) best = owner[q];
        }
        // The size includes pieces taken in earlier. Without a neighbour, or above `largest`, a
        // piece stays, and its label may remain in several places.
        if (best < 0 || size[p] > largest) continue;
        size[best] += size[p];
        for (const int m : members[p]) owner[m] = best;
        members[best].insert(members[best].end(), members[p].begin(), members[p].end());
        members[p].clear();
    }
    // Members belong to one owner each, so threads write different elements.
    alg::parallel_for(
        count,
        [&](long p) {
            for (const int m : members[p])
                if (m != p)
                    for (const int e : pieces[m]) labels[e] = label[p];
        },
        16);
}

void enforce_unique_labels_by_min_merging(std::span<int> labels, const id_lists& adjacent, int largest) {
    std::vector<int> piece(labels.size());
    const int count = find_connected_components(piece, [&](int x, auto&& push) {
        for (const int y : adjacent[x])
            if (labels[y] == labels[x]) push(y);
    });
    id_lists pieces, neighbours;
    alg::gather_indices_of_equal_elements<int>(piece, count, pieces.ids, pieces.offsets);
    alg::parallel_transform_with_offsets<int>(
        count,
        [&](long p, std::vector<int>& out) {
            // `out` may already hold the lists of other pieces, so comparing, sorting and removing
            // repeats must begin here.
            const std::ptrdiff_t start = static_cast<std::ptrdiff_t>(out.size());
            for (const int x : pieces[static_cast<int>(p)])
                for (const int y : adjacent[x])
                    if (piece[y] != p && (static_cast<std::ptrdiff_t>(out.size()) == start || out.back() != piece[y]))
                        out.push_back(piece[y]);
            std::sort(out.begin() + start, out.end());
            out.erase(std::unique(out.begin() + start, out.end()), out.end());
        },
        neighbours.ids, neighbours.offsets);
    enforce_unique_labels_by_min_merging(labels, pieces, neighbours, largest);
}

}  // namespace ml::graph
