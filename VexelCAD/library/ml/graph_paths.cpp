/*
 * Joins directed edges into polylines by walking each edge once. The constructor marks the
 * vertices where paths have to begin or end; run() walks from those first, then picks up what is
 * left, such as rings without one. The walks share m_walked, so an edge taken by one path, or
 * passed over as a reverse copy, is gone for later ones.
 */
#include "VexelCAD/library/ml/graph.h"

#include <tuple>

namespace ml::graph {
namespace {

/// Walks along edges that nobody walked yet, never straight back, until it comes to a start or to where it began.
class walker {
public:
    walker(std::span<const edge> edges, const vertex_edge_connectivity& from, path_options options)
        : m_edges(edges), m_from(from), m_options(options), m_walked(edges.size()), m_start(from.size()) {
        std::vector<bool> reached(from.size());
        // Vertex numbers index these arrays unchecked, so they have to be below from.size().
        for (const edge& e : edges) reached[e.second] = true;
        for (int v = 0; v < from.size(); ++v) m_start[v] = is_start(v, reached[v]);
    }

    id_lists run() {
        for (int v = 0; v < m_from.size(); ++v)
            if (m_start[v])
                for (const int e : m_from[v]) walk(e);
        // This has to come second: started earlier, it would begin paths in the middle of open
        // chains.
        for (int e = 0; e < static_cast<int>(m_edges.size()); ++e) walk(e);
        if (!m_paths.ids.empty()) begin_path();
        return std::move(m_paths);
    }

private:
    bool has_edge(int from, int to) const {
        for (const int e : m_from[from])
            if (m_edges[e].second == to) return true;
        return false;
    }
    /// A place where paths begin and end: a branch, a source, or the end of a run that is there in both directions.
    bool is_start(int v, bool reached) const {
        const std::span<const int> out = m_from[v];
        const auto returns = [&](int i) { return has_edge(m_edges[out[i]].second, v); };
        if (out.empty()) return false;
        // A lone edge that has a way back marks the tip of a two-way chain.
        if (out.size() == 1) return !reached || returns(0);
        return out.size() > 2 || !returns(0) || !returns(1);
    }
    template <class Accept>
    int next(int vertex, Accept&& accept) const {
        for (const int e : m_from[vertex])
            if (!m_walked[e] && accept(m_edges[e].second)) return e;
        return -1;
    }
    void begin_path() { m_paths.offsets.push_back(static_cast<int>(m_paths.ids.size())); }

    void walk(int e) {
        if (m_walked[e]) return;
        begin_path();
        const int first = m_edges[e].first;
        m_paths.ids.push_back(first);
        bool closed = false;
        int last = -1, before = -1;
        while (e >= 0) {
            m_walked[e] = true;
            std::tie(before, last) = m_edges[e];
            m_paths.ids.push_back(last);
            closed = last == first;
            if (closed || m_start[last]) break;
            // Leaving out `before` keeps the walk from turning round on a two-way chain; a dead
            // end gives -1 and ends it.
            e = next(last, [&](int target) { return target != before; });
        }
        // The reverse edges stay unwalked here, so a later walk reports them as a ring of their
        // own.
        if (closed && !has(m_options, path_options::skip_reversed_loops)) return;
        const bool report = !closed && !has(m_options, path_options::skip_reversed_paths);
        // Follows the reverse copy home and marks its edges, reported or not. With 0-1-2 joined
        // both ways, the path 0 1 2 grows to 0 1 2 1 0, or stays as it is under
        // skip_reversed_paths.
        e = next(last, [&](int target) { return target == before; });
        while (e >= 0) {
            m_walked[e] = true;
            const auto [source, target] = m_edges[e];
            if (report) m_paths.ids.push_back(target);
            if (target == first || m_start[target]) return;
            e = next(target, [source = source](int t) { return t != source; });
        }
    }

    std::span<const edge> m_edges;
    const vertex_edge_connectivity& m_from;
    path_options m_options;
    std::vector<bool> m_walked, m_start;
    id_lists m_paths;
};

}  // namespace

id_lists connect_contiguous_simple_paths(std::span<const edge> edges, const vertex_edge_connectivity& from,
                                         path_options options) {
    return walker(edges, from, options).run();
}

}  // namespace ml::graph
