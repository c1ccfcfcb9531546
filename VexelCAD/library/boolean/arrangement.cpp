/*
 * Finds where triangles of two meshes, or of one mesh with itself, touch or cross, and splits them
 * along those lines. find_lines turns box pairs into contacts, numbers the triangles and nodes
 * involved and makes lines and edges agree on their points. build then splits these triangles,
 * again after settle_meetings adds points where lines cross, and gathers the pieces; find_curve
 * stops at the lines and returns the crossing curve. The binary searches need m_onEdges and
 * m_extras sorted, so additions are sorted in before the next search. An object is good for one
 * run, as its lists are appended to without being emptied.
 */
#include "VexelCAD/library/boolean/arrangement.h"

#include <algorithm>

#include "VexelCAD/library/ml/per_thread.h"
#include "VexelCAD/library/ml/ranges.h"
#include "VexelCAD/library/ml/sort.h"

namespace ml::csg::exact {
namespace {

constexpr int Rounds = 10;

/// Sorts runs of equal `key` along the line between two nodes.
template <class Item, class Key, class Ends>
void SortAlong(const space& in, const std::vector<node>& nodes, std::vector<Item>& items, Key&& key, Ends&& ends) {
    // Relies on items that compare by their key first, so that equal keys end up side by side.
    // Repeats go here, so callers may add an item twice.
    alg::parallel_sort(items.begin(), items.end());
    items.erase(std::unique(items.begin(), items.end()), items.end());
    // Keys 4, 4, 7 give the starts 0, 2, 3; the last one closes the last run.
    std::vector<long> starts;
    for (std::size_t i = 0; i < items.size(); ++i)
        if (i == 0 || key(items[i]) != key(items[i - 1])) starts.push_back(static_cast<long>(i));
    starts.push_back(static_cast<long>(items.size()));
    alg::parallel_for(
        static_cast<long>(starts.size()) - 1,
        [&](long i) {
            if (starts[i + 1] - starts[i] < 2) return;
            const auto [from, to] = ends(items[starts[i]]);
            const vec3d way = nodes[to].at - nodes[from].at;
            const vec3d size(std::abs(way.x), std::abs(way.y), std::abs(way.z));
            // The axis along which the line is longest separates its nodes best. For a way of (-5,
            // 2, 1) that is x, and as x falls, the node with the greater x comes first.
            const int axis = size.x >= size.y && size.x >= size.z ? 0 : size.y >= size.z ? 1 : 2;
            std::sort(items.begin() + starts[i], items.begin() + starts[i + 1], [&](const Item& a, const Item& b) {
                const int order = in.compare(axis, nodes[a.node], nodes[b.node]);
                return way[axis] > 0 ? order < 0 : order > 0;
            });
        },
        64);
}

/// Neighbours touch in their corners and along an edge. That is no contact, unless they lie on each other.
bool AreNeighbours(std::span<const contact> contacts) {
    // edges[m] has a bit for each side of triangle m that the end lies on, so two bits mean a
    // corner. An end that isn't a corner of both triangles makes it a real contact.
    int lines = 0;
    std::uint64_t line = 0;
    for (const contact& c : contacts) {
        for (int i = 0; i < c.count; ++i)
            if (__builtin_popcount(c.ends[i].edges[0]) != 2 || __builtin_popcount(c.ends[i].edges[1]) != 2)
                return false;
        if (c.count != 2) continue;
        // Corners 0 and 1 have the bits 5 and 3, which give 6: sides 1 and 2, so the edge is side
        // 0. A second, different edge means that the triangles lie on each other.
        const std::uint64_t key = c.ends[0].edges[0] ^ c.ends[1].edges[0];  // the edge, by the two that it isn't
        lines += lines == 0 || key != line;
        line = key;
    }
    return !contacts.empty() && contacts[0].count > 0 && lines < 2;
}

/// Contacts of pairs of triangles, those with the same first one side by side.
buffer<contact> FindContacts(const space& in, std::span<const std::pair<int, int>> pairs, int firstStart,
                             int secondStart, Job& job) {
    // find_contacts gets the triangle of the mesh with the lower start first, whichever mesh did
    // the searching.
    const bool within = firstStart == secondStart, swapped = firstStart > secondStart;
    return alg::parallel_collect<contact>(
        static_cast<long>(pairs.size()),
        [&](long i, std::vector<contact>& out) {
            if (job.IsCancelled()) return;
            // The first pair of a run does the work for the others, so that the view of their
            // common triangle is made once. Runs are cut at multiples of 256 to share out long
            // ones: pairs 250 to 270 of one triangle are done from 250 and from 256.
            if (i % 256 != 0 && pairs[i - 1].first == pairs[i].first) return;  // seen with the pair before it
            const face_view one(in, firstStart + pairs[i].first);
            for (long k = i; k < static_cast<long>(pairs.size()) && pairs[k].first == pairs[i].first; ++k) {
                if (k != i && k % 256 == 0) break;
                const face_view other(in, secondStart + pairs[k].second);
                const std::size_t before = out.size();
                find_contacts(swapped ? other : one, swapped ? one : other, out);
                if (within && AreNeighbours(std::span(out).subspan(before))) out.resize(before);
            }
        },
        256);
}

// Compares positions, not ids, since each mesh has its own vertices. The order of the corners
// doesn't count, so a flipped copy is equal too.
bool AreEqual(const space& in, int triangle, int other) {
    const auto a = in.ids(triangle), b = in.ids(other);
    const vec3d first = in.corner(a[0]);
    for (int i = 0; i < 3; ++i) {
        if (in.corner(b[i]) != first) continue;
        const vec3d second = in.corner(a[1]), third = in.corner(a[2]);
        const vec3d next = in.corner(b[(i + 1) % 3]), last = in.corner(b[(i + 2) % 3]);
        return (second == next && third == last) || (second == last && third == next);
    }
    return false;
}

box3f BoxOf(const surface& mesh, int triangle) {
    box3f box;
    for (const long long corner : mesh.triangles[triangle]) box.add(vec3f(mesh.points[corner]));
    return box;
}

/// Pairs of triangles whose boxes meet, those of one triangle of `mesh` side by side. Within one mesh each pair is
/// there once.
buffer<std::pair<int, int>> FindCandidates(const space& in, const mesh_data& data, int mesh, const mesh_data& otherData,
                                           int other, Job& job) {
    const std::span<const int> items = data.tree->tree().items();
    const bvh& tree = otherData.tree->tree();
    return alg::parallel_collect<std::pair<int, int>>(
        static_cast<long>(items.size()),
        [&](long i, rtree::id_pairs& out) {
            if (job.IsCancelled() || (i % bvh::LeafSize != 0 && items[i - 1] == items[i])) return;
            box3f box = BoxOf(in.mesh(mesh), items[i]);
            box.grow(static_cast<float>(in.slack()));
            tree.search([&](const box3f& b) { return b.overlaps(box); },
                        [&](int first, int count) {
                            for (int k = first; k < first + count; ++k) {
                                const int id = tree.items()[k];
                                // Within one mesh only greater ids are taken, which leaves out the
                                // triangle itself and the second order of a pair: 4 finds 9, but 9
                                // doesn't find 4.
                                if ((mesh != other || id > items[i]) && BoxOf(in.mesh(other), id).overlaps(box))
                                    out.emplace_back(items[i], id);
                            }
                        });
        },
        512);
}

buffer<contact> FindOwnContacts(const space& in, const mesh_data& data, int mesh, own_crossings which, Job& job) {
    const int start = in.triangle_start(mesh);
    if (which == own_crossings::between_parts) return FindContacts(in, data.touching, start, start, job);
    return FindContacts(in, FindCandidates(in, data, mesh, data, mesh, job), start, start, job);
}

// Side i runs from corner i to the next one, so corner 0 lies on sides 0 and 2 (bits 1 + 4 = 5),
// corner 1 on 0 and 1 (3) and corner 2 on 1 and 2 (6). Only meant for masks with two bits.
int CornerOf(unsigned edges) {
    return edges == 5 ? 0 : edges == 3 ? 1 : 2;
}

}  // namespace

buffer<contact> arrangement::find_contacts_between(const mesh_data& first, const mesh_data& second, Job& job) {
    // The mesh with fewer triangles looks into the other's tree.
    const int few = second.tree->size() < first.tree->size(), many = 1 - few;
    const int fewStart = m_in.triangle_start(few), manyStart = m_in.triangle_start(many);
    auto pairs = FindCandidates(m_in, few == 0 ? first : second, few, few == 0 ? second : first, many, job);

    // Edited copies of a mesh have most triangles in common. These meet only their neighbours' copies.
    const auto doubles = alg::parallel_transform_if<std::pair<int, int>>(
        static_cast<long>(pairs.size()),
        [&](long i) { return AreEqual(m_in, fewStart + pairs[i].first, manyStart + pairs[i].second); },
        [&](long i) { return pairs[i]; });
    if (!doubles.empty()) {
        m_double.resize(m_in.triangles());
        for (const auto& [a, b] : doubles) m_double[fewStart + a] = m_double[manyStart + b] = 1;
        // A pair goes only when both triangles have a double; with just one of them, the surfaces
        // can really cross there.
        pairs = alg::parallel_transform_if<std::pair<int, int>>(
            static_cast<long>(pairs.size()),
            [&](long i) { return !m_double[fewStart + pairs[i].first] || !m_double[manyStart + pairs[i].second]; },
            [&](long i) { return pairs[i]; });
    }
    return FindContacts(m_in, pairs, fewStart, manyStart, job);
}

void arrangement::name_triangles(const buffer<contact>& contacts, bool within) {
    // m_slot leads from a triangle to its place in m_triangles, or is -1 for those not listed.
    // While collecting, 0 only marks a triangle as listed; the true places follow after the sort.
    m_slot.resize(m_in.triangles());
    alg::parallel_fill(m_slot, -1);
    const auto add = [&](int triangle) {
        if (m_slot[triangle] >= 0) return;
        m_slot[triangle] = 0;
        m_triangles.push_back(triangle);
    };
    for (const contact& c : contacts)
        for (const int t : c.triangles) add(t);
    if (within) {  // those around a corner where others cross have no contact of their own
        std::vector<unsigned char> met(m_in.vertices());
        for (const contact& c : contacts)
            for (int i = 0; i < c.count; ++i)
                for (int m = 0; m < 2; ++m)
                    if (__builtin_popcount(c.ends[i].edges[m]) == 2)
                        met[m_in.ids(c.triangles[m])[CornerOf(c.ends[i].edges[m])]] = 1;
        for (int t = 0; t < m_in.triangles(); ++t) {
            const auto [a, b, c] = m_in.ids(t);
            if (met[a] || met[b] || met[c]) add(t);
        }
    }
    alg::parallel_sort(m_triangles.begin(), m_triangles.end());
    for (int i = 0; i < static_cast<int>(m_triangles.size()); ++i) m_slot[m_triangles[i]] = i;
}

void arrangement::name_nodes(const buffer<contact>& contacts) {
    m_table = node_table(m_in, 2 * m_triangles.size() + 2 * contacts.size());
    m_nodeOf.resize(m_in.vertices());
    alg::parallel_fill(m_nodeOf, -1);
    for (const int t : m_triangles)
        for (const int vertex : m_in.ids(t))
            if (m_nodeOf[vertex] < 0) m_nodeOf[vertex] = m_table.insert(m_in.at_corner(vertex));

    // Crossing points are computed in parallel, but go into the table one by one in the loop
    // below, since inserting changes it.
    buffer<std::array<node, 2>> crossings(contacts.size());
    alg::parallel_for(
        static_cast<long>(contacts.size()),
        [&](long k) {
            for (int i = 0; i < contacts[k].count; ++i)
                if (contacts[k].ends[i].to >= 0) crossings[k][i] = contacts[k].node_at(m_in, i);
        },
        64);
    for (std::size_t k = 0; k < contacts.size(); ++k) {
        const contact& c = contacts[k];
        line l{{}, c.triangles, {-1, -1}, c.in_plane};
        for (int i = 0; i < c.count; ++i) {
            const contact::end& end = c.ends[i];
            const int id = end.to < 0 ? m_nodeOf[end.vertex] : m_table.insert(crossings[k][i]);
            l.ends[i] = id;
            m_shared.resize(nodes().size());
            m_shared[id] = 1;
            for (int m = 0; m < 2; ++m) {
                // An end on exactly one side of a triangle is listed under that edge. The key is
                // made of the edge's nodes, so the triangle across it finds the same point and
                // both are split alike.
                if (__builtin_popcount(end.edges[m]) != 1) continue;
                const int edge = __builtin_ctz(end.edges[m]);
                const auto v = m_in.ids(c.triangles[m]);
                const int from = m_nodeOf[v[edge]], to = m_nodeOf[v[(edge + 1) % 3]];
                if (id != from && id != to) m_onEdges.push_back({edge_key(from, to), id});
            }
        }
        if (c.count < 2 || l.ends[0] == l.ends[1]) continue;
        for (int m = 0; m < 2; ++m) l.edges[m] = c.edge_of(m);
        m_lines.push_back(l);
    }
    m_shared.resize(nodes().size());
}

// The key holds one node of the edge in its upper 32 bits and the other in its lower ones; the
// points are put in order from the upper to the lower.
void arrangement::sort_edges() {
    SortAlong(
        m_in, nodes(), m_onEdges, [](const on_edge& e) { return e.edge; },
        [](const on_edge& e) { return std::pair(static_cast<int>(e.edge >> 32), static_cast<int>(e.edge)); });
}

void arrangement::sort_extras() {
    SortAlong(
        m_in, nodes(), m_extras, [](const on_line& e) { return e.line; },
        [&](const on_line& e) { return std::pair(m_lines[e.line].ends[0], m_lines[e.line].ends[1]); });
}

std::span<const arrangement::on_edge> arrangement::nodes_on(std::uint64_t edge) const {
    const auto first =
        std::partition_point(m_onEdges.begin(), m_onEdges.end(), [&](const on_edge& e) { return e.edge < edge; });
    auto last = first;
    while (last != m_onEdges.end() && last->edge == edge) ++last;
    return {first, last};
}

// Lists the edge in the triangle's direction but without its last corner, so that three calls make
// a closed outline: corners 1, 2, 3 with node 9 on the first edge give 1, 9, 2, 3. The stored
// order starts at the smaller node, hence the walk backwards for an edge from 7 to 3.
void arrangement::nodes_on(int triangle, int edge, std::vector<int>& out) const {
    const auto v = m_in.ids(triangle);
    const int from = m_nodeOf[v[edge]], to = m_nodeOf[v[(edge + 1) % 3]];
    out.push_back(from);
    const auto on = nodes_on(edge_key(from, to));
    if (from < to)
        for (auto e = on.begin(); e != on.end(); ++e) out.push_back(e->node);
    else
        for (auto e = on.rbegin(); e != on.rend(); ++e) out.push_back(e->node);
}

// Gives the line's nodes in order with both ends: ends 1 and 2 with the extra 9 give 1, 9, 2.
// Needs m_extras sorted by line.
void arrangement::chain(int id, std::vector<int>& out) const {
    out.assign(1, m_lines[id].ends[0]);
    const auto first =
        std::partition_point(m_extras.begin(), m_extras.end(), [&](const on_line& e) { return e.line < id; });
    for (auto e = first; e != m_extras.end() && e->line == id; ++e) out.push_back(e->node);
    out.push_back(m_lines[id].ends[1]);
}

/// Gives lines the points of the edges that they lie on, and the other way round, until both agree.
bool arrangement::spread() {
    for (int round = 0; round < Rounds; ++round) {
        const std::size_t extras = m_extras.size(), onEdges = m_onEdges.size();
        std::vector<int> own, edge;
        // New points are collected aside, because chain and nodes_on search the sorted lists in
        // the meantime.
        std::vector<on_line> newExtras;
        std::vector<on_edge> newOnEdges;
        for (int id = 0; id < static_cast<int>(m_lines.size()); ++id) {
            const line& l = m_lines[id];
            for (int m = 0; m < 2; ++m) {
                if (l.edges[m] < 0) continue;
                edge.clear();
                nodes_on(l.triangles[m], l.edges[m], edge);
                edge.push_back(m_nodeOf[m_in.ids(l.triangles[m])[(l.edges[m] + 1) % 3]]);
                if (edge.size() == 2 && m_extras.empty()) continue;
                auto a = std::find(edge.begin(), edge.end(), l.ends[0]);
                auto b = std::find(edge.begin(), edge.end(), l.ends[1]);
                if (a > b) std::swap(a, b);
                // After the swap, b is the end of the list if either end of the line is missing
                // from the edge. The two can't be brought to agree then.
                if (b == edge.end()) return false;
                // Points between the ends go to the line: an edge 1, 9, 2 gives 9 to a line from 1
                // to 2. Those that it has already are added again and disappear in the sort.
                for (auto e = a + 1; e < b; ++e) newExtras.push_back({id, *e});
                chain(id, own);
                for (std::size_t i = 1; i + 1 < own.size(); ++i)
                    if (std::find(edge.begin(), edge.end(), own[i]) == edge.end())
                        newOnEdges.push_back({edge_key(edge.front(), edge.back()), own[i]});
            }
        }
        if (!newExtras.empty()) {
            m_extras.insert(m_extras.end(), newExtras.begin(), newExtras.end());
            sort_extras();
        }
        if (!newOnEdges.empty()) {
            m_onEdges.insert(m_onEdges.end(), newOnEdges.begin(), newOnEdges.end());
            sort_edges();
        }
        // Sorting removed the repeats, so equal sizes mean that nothing was new. It can take
        // several rounds: a point comes from an edge of one triangle to the line, and in the next
        // round from there to the edge of the other.
        if (m_extras.size() == extras && m_onEdges.size() == onEdges) return true;
    }
    return false;
}

// Lists for each triangle the lines that run through its inside: one pass counts them, a second
// one fills them in. Counts of 2, 0, 3 become the offsets 0, 2, 2, 5. Lines on an edge are left
// out, since the outline has their nodes already.
void arrangement::list_lines() {
    m_lineOffsets.assign(m_triangles.size() + 1, 0);
    const auto each = [&](auto&& use) {
        for (int id = 0; id < static_cast<int>(m_lines.size()); ++id)
            for (int m = 0; m < 2; ++m)
                if (m_lines[id].edges[m] < 0) use(m_slot[m_lines[id].triangles[m]], id);
    };
    each([&](int slot, int) { ++m_lineOffsets[slot]; });
    m_lineIds.resize(alg::exclusive_sum(m_lineOffsets.data(), static_cast<long>(m_lineOffsets.size())));
    std::vector<int> next(m_lineOffsets.begin(), m_lineOffsets.end());
    each([&](int slot, int id) { m_lineIds[next[slot]++] = id; });
}

/// A triangle without area is a walk to and fro on a line. What it goes round without crossing itself stays.
void arrangement::split_flat(int slot, const std::vector<int>& outline) {
    split_result& out = m_results[slot];
    out = {};
    std::vector<int> way;
    for (std::size_t i = 0; i <= outline.size(); ++i) {
        const int id = outline[i % outline.size()];
        const auto seen = std::find(way.begin(), way.end(), id);
        // Back at a node seen before, the walk since then is a loop. The outline 1, 4, 2, 4 only
        // goes there and back and leaves nothing, while 1, 4, 2, 3 closes as a loop of four and
        // becomes two triangles in one region.
        if (seen != way.end()) {
            const std::vector<int> loop(seen, way.end());
            const int size = static_cast<int>(loop.size());
            for (int k = 1; k + 1 < size; ++k) out.pieces.push_back({{loop[0], loop[k], loop[k + 1]}, out.regions});
            for (int k = 0; k < size && size > 2; ++k)
                out.rims.push_back({loop[k], loop[(k + 1) % size], loop[(k + 2) % size], out.regions});
            out.regions += size > 2;
            way.erase(seen, way.end());
        }
        way.push_back(id);
    }
}

void arrangement::split(int slot, splitter& with, std::vector<int>& outline, std::vector<cut>& cuts) {
    const face_view face(m_in, m_triangles[slot]);
    outline.clear();
    std::array<int, 3> corners;
    for (int i = 0; i < 3; ++i) {
        // Nodes on the edges shift the corners in the outline, so their places are noted: 1, 9, 2,
        // 3 has them at 0, 2 and 3.
        corners[i] = static_cast<int>(outline.size());
        nodes_on(face.id, i, outline);
    }
    if (face.flat) return split_flat(slot, outline);
    cuts.clear();
    std::vector<int> way;
    for (int i = m_lineOffsets[slot]; i < m_lineOffsets[slot + 1]; ++i) {
        const int id = m_lineIds[i];
        if (m_extras.empty()) {
            cuts.push_back({m_lines[id].ends[0], m_lines[id].ends[1], id});
            continue;
        }
        // Extra points break a line into several cuts with the same id: 1, 9, 2 gives 1-9 and 9-2.
        chain(id, way);
        for (std::size_t k = 1; k < way.size(); ++k) cuts.push_back({way[k - 1], way[k], id});
    }
    with.run(face.look, outline, corners, cuts, m_results[slot]);
}

/// Where lines crossed, which only meshes that touch themselves do, gives them the points that they lack.
bool arrangement::settle_meetings() {
    // Two lines meet where the triangle's plane meets one more plane for each of them. That is the
    // plane of the line's other triangle or, when both triangles lie in one plane, the one that
    // belongs to the other's edge, as the same plane twice would fix no point.
    const auto plane = [&](int id, int triangle) {
        const line& l = m_lines[id];
        const int other = l.triangles[0] == triangle ? 1 : 0;
        return space::plane_of(l.triangles[other], l.inPlane ? l.edges[other] : -1);
    };
    const std::size_t before = m_extras.size();
    for (std::size_t slot = 0; slot < m_results.size(); ++slot)
        for (const split_result::meeting& m : m_results[slot].meetings) {
            if (m.node >= 0) {
                m_extras.push_back({m.cut, m.node});
                continue;
            }
            if (m.other < 0) return false;
            const int triangle = m_triangles[slot];
            const node p =
                m_in.on_planes({space::plane_of(triangle), plane(m.cut, triangle), plane(m.other, triangle)});
            const int id = m_table.insert(p);
            m_shared.resize(nodes().size(), 1);
            for (const int l : {m.cut, m.other})
                if (id != m_lines[l].ends[0] && id != m_lines[l].ends[1]) m_extras.push_back({l, id});
        }
    sort_extras();
    // Without a new point, splitting again would end the same way, so that counts as a failure.
    // Lines that got one may lie on edges, which spread has to tell.
    return m_extras.size() > before && spread();
}

Status arrangement::split_all(Job& job) {
    m_results.resize(m_triangles.size());
    // Each round splits the listed triangles anew, since a new point on a line concerns both of
    // its triangles. The lines themselves stay the same, so list_lines needn't run again.
    for (int round = 0; round < Rounds; ++round) {
        alg::parallel_blocks(static_cast<long>(m_triangles.size()), 32, [&](long begin, long end) {
            // Each block has its own splitter and buffers, and each slot its own result, so the
            // threads share only what they read.
            splitter with(m_in, nodes());
            std::vector<int> outline;
            std::vector<cut> cuts;
            for (long i = begin; i < end && !job.IsCancelled(); ++i) split(static_cast<int>(i), with, outline, cuts);
        });
        if (job.IsCancelled()) return Cancelled();
        if (std::all_of(m_results.begin(), m_results.end(), [](const split_result& r) { return r.meetings.empty(); }))
            return {};
        if (!settle_meetings()) break;
    }
    return Fail(Failure::Kind::BadInput, "A mesh intersects itself where the other one cuts it.");
}

// m_common takes the segments of all lines, m_curve just those where the triangles don't lie in
// one plane. Both have to end up sorted for the binary searches in is_common and is_curve.
void arrangement::mark_lines() {
    std::vector<int> way;
    m_common.reserve(m_lines.size());
    for (int id = 0; id < static_cast<int>(m_lines.size()); ++id) {
        chain(id, way);
        for (std::size_t i = 1; i < way.size(); ++i) {
            m_common.push_back(edge_key(way[i - 1], way[i]));
            if (!m_lines[id].inPlane) m_curve.push_back(m_common.back());
        }
    }
    for (auto* const keys : {&m_common, &m_curve}) {
        alg::parallel_sort(keys->begin(), keys->end());
        keys->erase(std::unique(keys->begin(), keys->end()), keys->end());
    }
}

// Running sums give each triangle its own range in the joint lists, so they can be filled in
// parallel. Regions count from 0 in each triangle and are shifted: 2, 1 and 3 regions start at 0,
// 2 and 3, six in all.
void arrangement::gather() {
    const long count = static_cast<long>(m_results.size());
    std::vector<int> pieces(count + 1), rims(count + 1), regions(count + 1);
    for (long i = 0; i < count; ++i) {
        pieces[i + 1] = pieces[i] + static_cast<int>(m_results[i].pieces.size());
        rims[i + 1] = rims[i] + static_cast<int>(m_results[i].rims.size());
        regions[i + 1] = regions[i] + m_results[i].regions;
    }
    m_pieces.resize(pieces[count]);
    m_rims.resize(rims[count]);
    m_regions = regions[count];
    alg::parallel_for(
        count,
        [&](long i) {
            const int triangle = m_triangles[i];
            int at = pieces[i];
            for (const auto& p : m_results[i].pieces) m_pieces[at++] = {p.nodes, triangle, regions[i] + p.region};
            at = rims[i];
            for (const auto& r : m_results[i].rims)
                m_rims[at++] = {r.from, r.to, r.apex, triangle, regions[i] + r.region};
        },
        256);
    m_results = {};
}

bool arrangement::is_common(int from, int to) const {
    return std::binary_search(m_common.begin(), m_common.end(), edge_key(from, to));
}

bool arrangement::is_curve(int from, int to) const {
    return std::binary_search(m_curve.begin(), m_curve.end(), edge_key(from, to));
}

Status arrangement::find_lines(const mesh_data& first, const mesh_data& second, own_crossings own, Job& job) {
    buffer<contact> contacts = find_contacts_between(first, second, job);
    if (own != own_crossings::none)
        for (int mesh = 0; mesh < 2; ++mesh) {
            const auto more = FindOwnContacts(m_in, mesh == 0 ? first : second, mesh, own, job);
            contacts.insert(contacts.end(), more.begin(), more.end());
        }
    // After a cancel the contacts are incomplete, so nothing may be built on them.
    if (job.IsCancelled()) return Cancelled();
    name_triangles(contacts, own != own_crossings::none);
    name_nodes(contacts);
    // spread looks nodes up by their edge, so the list has to be sorted first.
    sort_edges();
    if (!spread()) return Fail(Failure::Kind::BadInput, "A mesh intersects itself where the other one cuts it.");
    return {};
}

Status arrangement::build(const mesh_data& first, const mesh_data& second, own_crossings own, Job& job) {
    if (auto done = find_lines(first, second, own, job); !done) return done;
    list_lines();
    if (auto done = split_all(job); !done) return done;
    mark_lines();
    gather();
    return {};
}

Result<arrangement::lines> arrangement::find_curve(const mesh_data& first, const mesh_data& second, Job& job) {
    if (auto done = find_lines(first, second, own_crossings::none, job); !done) return tl::unexpected(done.error());
    lines result;
    std::vector<std::pair<int, int>>& edges = result.edges;
    std::vector<int> way;
    for (int id = 0; id < static_cast<int>(m_lines.size()); ++id) {
        const line& l = m_lines[id];
        if (l.inPlane) continue;
        const corners f = m_in.triangle(l.triangles[0]), g = m_in.triangle(l.triangles[1]);
        // The cross product of the two normals runs along the line in which the planes meet.
        // Turning each chain that way gives the whole curve a direction that follows from how the
        // two surfaces face.
        const vec3d along = cross(cross(f[1] - f[0], f[2] - f[0]), cross(g[1] - g[0], g[2] - g[0]));
        chain(id, way);
        if (dot(along, nodes()[way.back()].at - nodes()[way.front()].at) < 0) std::reverse(way.begin(), way.end());
        for (std::size_t i = 1; i < way.size(); ++i) edges.emplace_back(way[i - 1], way[i]);
    }
    // An edge on which triangles meet is there once for each pair of them.
    const auto undirected = [](const std::pair<int, int>& e) { return edge_key(e.first, e.second); };
    // Brings both directions of an edge side by side. Of 7-3 and 3-7 the one from 3 comes first
    // and is kept, in whatever order they were found.
    alg::parallel_sort(edges.begin(), edges.end(), [&](const auto& a, const auto& b) {
        return std::pair(undirected(a), a.first) < std::pair(undirected(b), b.first);
    });
    edges.erase(std::unique(edges.begin(), edges.end(),
                            [&](const auto& a, const auto& b) { return undirected(a) == undirected(b); }),
                edges.end());
    // Only nodes on the curve become points, numbered by first use: edges 12-40 and 12-41 become
    // 0-1 and 0-2.
    std::vector<int> number(nodes().size(), -1);
    for (auto& edge : edges)
        for (int* const end : {&edge.first, &edge.second}) {
            int& id = number[*end];
            if (id < 0) {
                id = static_cast<int>(result.points.size());
                result.points.push_back(m_in.from_grid(nodes()[*end].at));
            }
            *end = id;
        }
    return result;
}

}  // namespace ml::csg::exact
