/*
 * Finds loops of edges that can't be shrunk to a point on the surface, by sorting its edges into
 * two trees. The triangles become a list of undirected edges, and those around each hole are
 * joined as if it were closed. One tree takes short edges to connect the points, the other long
 * edges to connect the triangles, and an edge that neither takes closes a loop along the first.
 * The holes must be closed before the second tree grows, and that tree must know the first.
 */
#include "VexelCAD/library/holes/DetectMeshTunnels.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <numeric>

#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/sort.h"

namespace xMeshLibrary {
namespace {

// An undirected edge with `a` < `b`. `count` goes on past two while `faces` keeps the first two
// triangles, so both entries are set for the edges with a count of 2 that the trees use.
struct edge {
    int a, b;
    int faces[2] = {-1, -1};
    int count = 0;
    float length = 0;
    bool inTree = false, inCotree = false;
};

class disjoint_sets {
public:
    explicit disjoint_sets(int count) : m_parent(count) { std::iota(m_parent.begin(), m_parent.end(), 0); }
    int root(int x) {
        while (m_parent[x] != x) x = m_parent[x] = m_parent[m_parent[x]];
        return x;
    }
    // False when both are in one set already: an edge between them would close a ring, and that is
    // how the trees turn it down.
    bool unite(int a, int b) {
        a = root(a);
        b = root(b);
        m_parent[b] = a;
        return a != b;
    }

private:
    std::vector<int> m_parent;
};

/// False when a triangle names a point twice, or one that isn't there.
bool collect_edges(xPolyData* mesh, std::vector<edge>& edges) {
    const auto triangles = mesh->Triangles();
    const auto points = mesh->Points();
    struct use {
        int a, b, face;
        bool operator<(const use& o) const { return std::tie(a, b, face) < std::tie(o.a, o.b, o.face); }
    };
    std::vector<use> uses;
    uses.reserve(3 * triangles.size());
    for (int t = 0; t < static_cast<int>(triangles.size()); ++t)
        for (int k = 0; k < 3; ++k) {
            // Over the three turns each corner is `a` once, so the range check needs no second
            // half for `b`.
            const long long a = triangles[t][k], b = triangles[t][(k + 1) % 3];
            if (a < 0 || a >= static_cast<long long>(points.size()) || a == b) return false;
            uses.push_back({static_cast<int>(std::min(a, b)), static_cast<int>(std::max(a, b)), t});
        }
    // Brings the uses of one edge together. Triangles (0,1,2) and (2,1,3) both use 1-2, as (1,2,0)
    // and (1,2,1), which become one edge with count 2 and faces 0 and 1.
    ml::alg::parallel_sort(uses.begin(), uses.end());
    for (const use& u : uses) {
        if (edges.empty() || edges.back().a != u.a || edges.back().b != u.b) {
            edges.push_back({u.a, u.b});
            const float length = distance(points[u.a], points[u.b]);
            // A length that isn't a number would break the strict order that the later sort by
            // length needs.
            edges.back().length = std::isfinite(length) ? length : std::numeric_limits<float>::max();
        }
        edge& e = edges.back();
        if (e.count < 2) e.faces[e.count] = u.face;
        ++e.count;
    }
    return true;
}

/// Counts the holes, and takes the triangles around each for one, as if a lid lay on it.
int close_holes(const std::vector<edge>& edges, int points, disjoint_sets& faces) {
    // Points along border edges form one set for each rim, so holes that touch in a point count as
    // one. The sets must be complete before their roots are read below.
    disjoint_sets rims(points);
    for (const edge& e : edges)
        if (e.count == 1) rims.unite(e.a, e.b);
    std::vector<int> lid(points, -1);
    int count = 0;
    for (const edge& e : edges) {
        if (e.count != 1) continue;
        int& first = lid[rims.root(e.a)];
        if (first < 0) {
            first = e.faces[0];
            ++count;
        } else {
            faces.unite(first, e.faces[0]);
        }
    }
    return count;
}

/// The shortest-edge tree's way between two points. Parents and depths lead to the roots.
class tree_paths {
public:
    tree_paths(const std::vector<edge>& edges, int points) : m_parent(points, -1), m_depth(points, 0) {
        std::vector<std::vector<int>> arcs(points);
        for (const edge& e : edges)
            if (e.inTree) {
                arcs[e.a].push_back(e.b);
                arcs[e.b].push_back(e.a);
            }
        std::deque<int> queue;
        for (int root = 0; root < points; ++root) {
            if (m_parent[root] >= 0) continue;
            m_parent[root] = root;
            queue.push_back(root);
            while (!queue.empty()) {
                const int p = queue.front();
                queue.pop_front();
                for (const int next : arcs[p])
                    if (m_parent[next] < 0) {
                        m_parent[next] = p;
                        m_depth[next] = m_depth[p] + 1;
                        queue.push_back(next);
                    }
            }
        }
    }
    /// Empty when they aren't connected.
    std::vector<long long> between(int from, int to) const {
        // Climbs from whichever end is deeper until both meet. With 3 and 4 both below 1, the head
        // becomes 3, 1 and the tail 4, 1; without the doubled meeting point that gives 3, 1, 4.
        std::vector<long long> head{from}, tail{to};
        while (from != to) {
            int& deeper = m_depth[from] >= m_depth[to] ? from : to;
            // The deeper end is a root, so the other end is one too, and they belong to different
            // trees.
            if (m_parent[deeper] == deeper) return {};
            (&deeper == &from ? head : tail).push_back(deeper = m_parent[deeper]);
        }
        head.pop_back();
        head.insert(head.end(), tail.rbegin(), tail.rend());
        return head;
    }

private:
    std::vector<int> m_parent, m_depth;
};

}  // namespace

bool DetectMeshTunnels(xPolyData* mesh, const TDetectMeshTunnelsParams& params, TDetectMeshTunnelsResult& result) {
    result = {};
    std::vector<edge> edges;
    if (!mesh || !mesh->HasPointsPolys() || !collect_edges(mesh, edges)) return false;
    const int points = static_cast<int>(mesh->GetNumberOfPoints()), count = static_cast<int>(edges.size());
    result.eulerCharacteristic = points - count + static_cast<int>(mesh->GetNumberOfPolys());
    disjoint_sets faces(static_cast<int>(mesh->GetNumberOfPolys())), connected(points);
    // Written before the manifold check, as is the number above, so a mesh that fails the check
    // still reports both.
    result.boundaryLoopCount = close_holes(edges, points, faces);
    if (!IsMeshManifold(mesh)) return false;

    // A tree of short edges over the points, and one over the triangles across long ones. Each edge that is in neither
    // closes a loop that can't be drawn together on the surface.
    std::vector<int> order(count);
    std::iota(order.begin(), order.end(), 0);
    ml::alg::parallel_sort(order.begin(), order.end(), [&](int x, int y) {
        // Point ids break ties between equal lengths, so the order doesn't depend on how the
        // parallel sort divides its work.
        return std::tie(edges[x].length, edges[x].a, edges[x].b) < std::tie(edges[y].length, edges[y].a, edges[y].b);
    });
    for (const int i : order)
        if (edges[i].count == 2) edges[i].inTree = connected.unite(edges[i].a, edges[i].b);
    // Starts at the long end, so that the edges left over tend to be short. On a closed torus with
    // 100 points, 300 edges and 200 triangles the trees take 99 and 199 edges, which leaves 2
    // loops.
    for (int k = count - 1; k >= 0; --k)
        if (edge& e = edges[order[k]]; e.count == 2 && !e.inTree) e.inCotree = faces.unite(e.faces[0], e.faces[1]);

    const tree_paths paths(edges, points);
    const auto place = mesh->Points();
    for (const edge& e : edges) {
        if (e.count != 2 || e.inTree || e.inCotree) continue;
        TTunnelLoop loop;
        loop.points = paths.between(e.a, e.b);
        if (loop.points.size() < 2) continue;
        loop.points.push_back(e.a);
        for (std::size_t i = 1; i < loop.points.size(); ++i) {
            loop.edges.emplace_back(loop.points[i - 1], loop.points[i]);
            loop.length += distance(place[loop.points[i - 1]], place[loop.points[i]]);
        }
        // A length that isn't a number fails this comparison, so such a loop is dropped.
        if (loop.length <= params.maxLoopLength) result.loops.push_back(std::move(loop));
    }
    std::ranges::stable_sort(result.loops, {}, &TTunnelLoop::length);
    if (params.maxLoops > 0 && static_cast<int>(result.loops.size()) > params.maxLoops)
        result.loops.resize(params.maxLoops);
    return true;
}

}  // namespace xMeshLibrary
