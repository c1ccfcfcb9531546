#pragma once

#include <atomic>
#include <memory>
#include <span>
#include <utility>
#include <vector>

#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/topology.h"

namespace ml::graph {

using topology::id_lists;
using edge = std::pair<int, int>;  ///< from, to

/// For each vertex the edges that start there, in descending order.
struct vertex_edge_connectivity : id_lists {
    vertex_edge_connectivity() = default;
    vertex_edge_connectivity(int vertices, std::span<const edge> edges) { build_forward(vertices, edges); }
    void build_forward(int vertices, std::span<const edge> edges);
};

/// Uses every edge once, in as few trails as Hierholzer's method gives. The lists hold edge numbers.
id_lists find_eulerian_paths(std::span<const edge> edges, const vertex_edge_connectivity& from);

/// What becomes of edges that run in both directions.
enum class path_options : unsigned char {
    none = 0,
    skip_reversed_loops = 1,  ///< a closed chain's reverse copy isn't reported
    skip_reversed_paths = 2,  ///< an open chain doesn't run back along its reverse copy
};
constexpr path_options operator|(path_options a, path_options b) {
    return path_options(static_cast<unsigned char>(a) | static_cast<unsigned char>(b));
}
constexpr bool has(path_options all, path_options one) {
    return (static_cast<unsigned char>(all) & static_cast<unsigned char>(one)) != 0;
}

/// Joins directed edges to polylines of vertices that break at branches. A closed one repeats its first vertex.
id_lists connect_contiguous_simple_paths(std::span<const edge> edges, const vertex_edge_connectivity& from,
                                         path_options options = path_options::skip_reversed_loops);

namespace detail {
/// Sets of connected elements, united by many threads at once; the smallest member stands for its set.
class disjoint_sets {
public:
    explicit disjoint_sets(int count);
    int root(int x);
    void unite(int a, int b);
    int size() const { return m_count; }

private:
    int m_count;
    std::unique_ptr<std::atomic<int>[]> m_parent;
};
int number_components(disjoint_sets& sets, int* labels);
}  // namespace detail

/// Writes to each element the number of its connected component and returns how many there are. Components are
/// numbered by their lowest element. neighbours(id, push) calls push(other) for what `id` is connected with; it runs
/// on many threads and may name each connection from one side only.
template <class Neighbours>
int find_connected_components(std::span<int> labels, Neighbours&& neighbours) {
    detail::disjoint_sets sets(static_cast<int>(labels.size()));
    alg::parallel_for(sets.size(), [&](long i) {
        const int id = static_cast<int>(i);
        neighbours(id, [&](int other) { sets.unite(id, other); });
    });
    return detail::number_components(sets, labels.data());
}

/// Makes every label one connected piece: smaller pieces of a label go to their largest neighbour, unless they have
/// more than `largest` elements or no neighbour.
/// `pieces` holds the elements of each piece, `neighbours` the pieces next to each.
void enforce_unique_labels_by_min_merging(std::span<int> labels, const id_lists& pieces, const id_lists& neighbours,
                                          int largest);
/// The same for elements whose connections `adjacent` lists from both sides.
void enforce_unique_labels_by_min_merging(std::span<int> labels, const id_lists& adjacent, int largest);

}  // namespace ml::graph
