/*
 * Joins whole triangles and the regions of divided ones into patches that lie in one place towards
 * the other mesh, then decides for each patch from a single sample. classify runs the steps in a
 * fixed order: connect sorts the rims and finds the sets, number turns sets into patches with
 * samples, vote and find_open_outlines walk the sorted rims, and settle or settle_within asks for
 * windings. overlap and leak only read what classify has left in the patches.
 */
#include "VexelCAD/library/boolean/patches.h"

#include <algorithm>
#include <array>
#include <atomic>

#include "VexelCAD/library/boolean/codes.h"
#include "VexelCAD/library/boolean/inside_test.h"
#include "VexelCAD/library/ml/ranges.h"
#include "VexelCAD/library/ml/sort.h"

namespace ml::csg::exact {
namespace {

// The rims must be sorted by edge_key, as connect leaves them; otherwise one edge would come in
// several groups.
template <class Group>
void EachEdge(const buffer<arrangement::rim>& rims, Group&& group) {
    for (std::size_t i = 0, end; i < rims.size(); i = end) {
        const auto edge = edge_key(rims[i].from, rims[i].to);
        for (end = i + 1; end < rims.size() && edge_key(rims[end].from, rims[end].to) == edge;) ++end;
        group(std::span(rims).subspan(i, end - i));
    }
}

}  // namespace

// Only the addresses of both mesh data are kept, so they must outlive this object.
patches::patches(const arrangement& divided, const mesh_data& first, const mesh_data& second)
    : m_divided(divided), m_in(divided.in()), m_data{&first, &second} {}

/// Triangles around a corner that isn't on the other mesh are all in the same place towards it.
void patches::connect_corners(graph::detail::disjoint_sets& sets) const {
    alg::parallel_for(m_in.triangles(), [&](long i) {
        const int triangle = static_cast<int>(i);
        if (m_divided.is_divided(triangle)) return;
        const auto [a, b, c] = m_in.ids(triangle);
        sets.unite(a, b);
        sets.unite(b, c);
    });
    alg::parallel_for(static_cast<long>(m_divided.pieces().size()), [&](long i) {
        const arrangement::piece& p = m_divided.pieces()[i];
        for (const int vertex : m_in.ids(p.triangle)) {
            const int id = m_divided.node_of(vertex);
            // The piece must have the corner itself among its nodes: other regions of the same
            // triangle may lie across a cut, on the other side.
            if (!m_divided.is_shared(id) && std::find(p.nodes.begin(), p.nodes.end(), id) != p.nodes.end())
                sets.unite(vertex, m_in.vertices() + p.region);
        }
    });
}

/// But not towards their own mesh, which may touch itself there. So only edges of two triangles connect.
void patches::connect_edges(graph::detail::disjoint_sets& sets) const {
    for (int mesh = 0; mesh < 2; ++mesh) {
        const surface& own = m_in.mesh(mesh);
        const int start = m_in.triangle_start(mesh);
        const topology::point_poly_connectivity around(own.triangles, own.points.size());
        const auto across = topology::compute_polygon_half_edges(own.triangles, around);
        alg::parallel_for(static_cast<long>(across.size()), [&](long i) {
            const int triangle = start + static_cast<int>(i);
            if (m_divided.is_divided(triangle)) return;
            for (int k = 0; k < 3; ++k) {
                // No single neighbour is known across this edge, so nothing is joined.
                if (across[i][k] < 0) continue;
                const int other = start + across[i][k];
                if (!m_divided.is_divided(other)) {
                    sets.unite(triangle, other);
                    continue;
                }
                // The neighbour is divided, so the region of it that lies at this edge must be
                // found among the sorted rims. Two divided neighbours are left to connect.
                const auto ids = m_in.ids(triangle);
                if (m_divided.is_common(m_divided.node_of(ids[k]), m_divided.node_of(ids[(k + 1) % 3]))) continue;
                const auto edge = edge_key(m_divided.node_of(ids[k]), m_divided.node_of(ids[(k + 1) % 3]));
                for (auto rim = std::partition_point(m_rims.begin(), m_rims.end(),
                                                     [&](const auto& r) { return edge_key(r.from, r.to) < edge; });
                     rim != m_rims.end() && edge_key(rim->from, rim->to) == edge; ++rim)
                    if (rim->triangle == other) sets.unite(triangle, m_in.triangles() + rim->region);
            }
        });
    }
}

void patches::connect() {
    m_rims = m_divided.rims();
    // The crowded test below looks only at neighbours in this order, so it counts on the rims of
    // one mesh at an edge lying together.
    alg::parallel_sort(m_rims.begin(), m_rims.end(), [](const arrangement::rim& a, const arrangement::rim& b) {
        return std::pair(edge_key(a.from, a.to), a.region) < std::pair(edge_key(b.from, b.to), b.region);
    });
    // Sets are numbered with the triangles or corners first and the regions after them: with 8
    // corners, region 2 is element 10.
    const int elements = m_byEdges ? m_in.triangles() : m_in.vertices();
    graph::detail::disjoint_sets sets(elements + m_divided.regions());
    m_byEdges ? connect_edges(sets) : connect_corners(sets);
    EachEdge(m_rims, [&](std::span<const arrangement::rim> rims) {
        // Here the meshes meet, and a patch may change sides, so nothing is joined across.
        if (m_divided.is_common(rims[0].from, rims[0].to)) return;
        const auto mesh = [&](std::size_t i) { return m_in.mesh_of(rims[i].triangle); };
        for (std::size_t i = 1; i < rims.size(); ++i) {
            if (mesh(i) != mesh(i - 1)) continue;
            // More than two rims of one mesh meet here. Meshes 0, 0, 1, 1 join both pairs; 0, 0, 0
            // joins nothing when connecting by edges.
            const bool crowded = (i > 1 && mesh(i - 2) == mesh(i)) || (i + 1 < rims.size() && mesh(i + 1) == mesh(i));
            if (!m_byEdges || !crowded) sets.unite(elements + rims[i].region, elements + rims[i - 1].region);
        }
    });
    m_roots.resize(elements);
    alg::parallel_for(elements, [&](long i) { m_roots[i] = sets.root(static_cast<int>(i)); });
    m_regionRoots.resize(m_divided.regions());
    alg::parallel_for(m_divided.regions(),
                      [&](long i) { m_regionRoots[i] = sets.root(elements + static_cast<int>(i)); });
}

void patches::number() {
    // The first whole triangle of each root, if any.
    buffer<int> first(m_roots.size() + m_regionRoots.size());
    // Greater than any triangle's number, so it works both as the start of a minimum and as the
    // mark for no whole triangle.
    const int none = m_in.triangles();
    alg::parallel_fill(first, none);
    alg::parallel_for(m_in.triangles(), [&](long i) {
        const int triangle = static_cast<int>(i);
        if (m_divided.is_divided(triangle)) return;
        // An atomic minimum: a failed exchange reloads `before`, and the loop ends once a number
        // at least as small is there. The result doesn't depend on which thread comes first.
        const std::atomic_ref<int> known(first[m_roots[element_of(triangle)]]);
        for (int before = known.load(std::memory_order_relaxed);
             triangle < before && !known.compare_exchange_weak(before, triangle, std::memory_order_relaxed);) {
        }
    });
    const auto roots = alg::parallel_transform_if<int>(
        static_cast<long>(first.size()), [&](long i) { return first[i] < none; },
        [](long i) { return static_cast<int>(i); });
    m_number.resize(first.size());
    alg::parallel_fill(m_number, -1);
    const auto patch_at = [&](int root, int triangle) {
        if (m_number[root] < 0) {
            m_number[root] = static_cast<int>(m_patches.size());
            m_patches.emplace_back().mesh = m_in.mesh_of(triangle);
            m_samplePiece.push_back(-1);
            m_sampleTriangle.push_back(-1);
        }
        return m_number[root];
    };
    for (const int root : roots) m_sampleTriangle[patch_at(root, first[root])] = first[root];
    std::vector<double> size(m_patches.size());
    for (int i = 0; i < static_cast<int>(m_divided.pieces().size()); ++i) {
        const arrangement::piece& p = m_divided.pieces()[i];
        const int patch = patch_at(m_regionRoots[p.region], p.triangle);
        // New patches start at -1, so even a piece without area becomes the sample if there is
        // nothing better.
        size.resize(m_patches.size(), -1);
        if (m_sampleTriangle[patch] >= 0) continue;
        const auto at = [&](int k) { return m_divided.nodes()[p.nodes[k]].at; };
        // The squared length of the cross product grows with the area, which is enough for
        // comparing.
        const double area = length2(cross(at(1) - at(0), at(2) - at(0)));
        if (area <= size[patch]) continue;
        size[patch] = area;
        m_samplePiece[patch] = i;
    }
    m_votes.resize(m_patches.size());
}

/// An open mesh has no inside. There the side counts on which a patch leaves the surface.
void patches::vote() {
    if (m_data[0]->closed && m_data[1]->closed) return;
    std::vector<std::pair<int, int>> seen;  // patches at an edge, and the side they leave to
    EachEdge(m_rims, [&](std::span<const arrangement::rim> rims) {
        if (!m_divided.is_common(rims[0].from, rims[0].to)) return;
        for (const arrangement::rim& other : rims) {
            const int mesh = m_in.mesh_of(other.triangle);
            const bool closed = m_data[mesh]->is_closed(other.triangle - m_in.triangle_start(mesh));
            seen.clear();
            for (const arrangement::rim& own : rims) {
                if (m_in.mesh_of(own.triangle) == mesh) continue;
                const int id = m_number[m_regionRoots[own.region]];
                votes& v = m_votes[id];
                // One closed part at an edge overrules all votes for the patch, since settle then
                // relies on the winding alone.
                if (closed) {
                    v.closed = true;
                    continue;
                }
                // The apex of the patch's rim tells on which side of the other triangle it leaves.
                // 0, in its plane, votes for neither.
                const int side = m_in.side(m_in.triangle(other.triangle), m_divided.nodes()[own.apex]);
                v.outside += side > 0;
                v.inside += side < 0;
                seen.emplace_back(id, side);
                // The same patch leaves to both sides of one triangle, so that triangle doesn't
                // separate inside from outside. Without the test for 0, a side of 0 would find its
                // own entry.
                if (side != 0 && std::ranges::find(seen, std::pair(id, -side)) != seen.end())
                    m_patches[id].leaks = true;
            }
        }
    });
}

void patches::find_open_outlines() {
    struct end {
        int patch, node, count;
    };
    // A closed outline leaves each node as often as it arrives. Rims 1 to 2 and 2 to 3 leave +1 at
    // node 1 and -1 at node 3, so the patch runs out; a rim 3 to 1 would balance both.
    std::vector<end> ends;
    for (const arrangement::rim& r : m_rims) {
        if (!m_divided.is_common(r.from, r.to)) continue;
        const int patch = m_number[m_regionRoots[r.region]];
        ends.push_back({patch, r.from, 1});
        ends.push_back({patch, r.to, -1});
    }
    alg::parallel_sort(ends.begin(), ends.end(), [](const end& a, const end& b) {
        return std::array{a.patch, a.node, a.count} < std::array{b.patch, b.node, b.count};
    });
    for (std::size_t i = 0, next; i < ends.size(); i = next) {
        int balance = 0;
        for (next = i; next < ends.size() && ends[next].patch == ends[i].patch && ends[next].node == ends[i].node;)
            balance += ends[next++].count;
        if (balance != 0) m_patches[ends[i].patch].runs_out = true;
    }
}

patches::sample patches::take_sample(int id) const {
    // A whole triangle is preferred. Otherwise the first three nodes of the chosen piece are used,
    // the same three that number measured.
    const bool whole = m_sampleTriangle[id] >= 0;
    const int triangle = whole ? m_sampleTriangle[id] : m_divided.pieces()[m_samplePiece[id]].triangle;
    std::array<node, 3> ends;
    for (int i = 0; i < 3; ++i)
        ends[i] = whole ? m_in.at_corner(m_in.ids(triangle)[i])
                        : m_divided.nodes()[m_divided.pieces()[m_samplePiece[id]].nodes[i]];
    const face_view face(m_in, triangle);
    return {m_in.inside(ends[0], ends[1], ends[2]), triangle, face.look.depth(), face.look.facing()};
}

void patches::settle(int id) {
    patch& p = m_patches[id];
    const int other = 1 - p.mesh;
    const votes& v = m_votes[id];
    // Stays false when both meshes are closed, because vote then returns before it counts
    // anything.
    const bool voted = !v.closed && v.inside + v.outside > 0;
    const int whole = m_sampleTriangle[id];
    const bool apart = whole >= 0 && !m_divided.is_double(whole);  // has points that don't lie on the other mesh
    winding w;
    sample from{};
    if (!apart) {
        from = take_sample(id);
        w = find_winding(m_in, *m_data[other], other, from.at, from.axis);
    } else if (!voted) {
        // Any corner will do, and no sample is taken. `from` stays zero, so for a patch of the
        // first mesh both questions below are the same and shrunk equals grown.
        const exact_point at = m_in.exact(m_in.at_corner(m_in.ids(whole)[0]));
        w = find_winding(m_in, *m_data[other], other, at, 0);
    }
    // Votes decide only here: 2 inside and 1 outside give 1, a tie gives 0. Otherwise the winding
    // decides, even for a patch with votes.
    if (voted && w.up + w.down == 0) {
        p.shrunk = p.grown = v.inside > v.outside;
        return;
    }
    // Moving the first mesh moves its own patches, and the second one's to its other side.
    p.shrunk = p.mesh == 0 ? w.moved(-from.facing) : w.outside();
    p.grown = p.mesh == 0 ? w.moved(from.facing) : w.inside();
}

void patches::settle_within(int id) {
    patch& p = m_patches[id];
    const sample from = take_sample(id);
    p.settled = true;
    // Its own mesh is asked too, because a patch may lie within another part of it.
    for (int mesh = 0; mesh < 2; ++mesh) {
        const winding w = find_winding(m_in, *m_data[mesh], mesh, from.at, from.axis);
        p.ahead[mesh] = w.moved(from.facing) > 0;
        p.behind[mesh] = w.moved(-from.facing) > 0;
        // w.first counts from the start of its mesh, but from.triangle runs through both: with 12
        // triangles in the first mesh, number 3 of the second is 15.
        if (w.first >= 0 && w.first + m_in.triangle_start(mesh) < from.triangle) p.hidden = true;
    }
}

bool patches::overlap() const {
    constexpr double Rounding = 0.01;  // mm; results of earlier booleans are rounded to far less
    const auto wrong = [](int times) { return times < 0 || times > 1; };
    for (std::size_t i = 0; i < m_patches.size(); ++i) {
        // Between sound closed meshes a patch is inside 0 times or once. With an open mesh, limit
        // has already forced both counts into that range, so nothing is reported.
        if (!wrong(m_patches[i].shrunk) && !wrong(m_patches[i].grown)) continue;
        if (m_sampleTriangle[i] >= 0) return true;
        const arrangement::piece& p = m_divided.pieces()[m_samplePiece[i]];
        const auto at = [&](int k) { return m_in.from_grid(m_divided.nodes()[p.nodes[k]].at); };
        // The cross product is twice the area, so a piece with right-angled sides of 0.01 and 0.01
        // mm just doesn't count. The sample is the patch's largest piece by this measure.
        if (length(cross(at(1) - at(0), at(2) - at(0))) > Rounding * Rounding) return true;
    }
    return false;
}

bool patches::leak(std::uint16_t code) const {
    if (code & (op::filters | op::split)) return false;
    return std::any_of(m_patches.begin(), m_patches.end(), [&](const patch& p) {
        // A leaking patch doesn't matter when the code keeps only the other mesh's parts.
        return p.leaks && (code & op::sides) != (p.mesh == 0 ? op::second_only : op::first_only);
    });
}

/// Next to an open mesh nothing balances parts that count more than once.
void patches::limit() {
    if (m_data[0]->closed && m_data[1]->closed) return;
    for (patch& p : m_patches)
        for (int* const times : {&p.shrunk, &p.grown}) *times = std::clamp(*times, 0, 1);
}

Status patches::classify(bool outlines, bool within, bool corners, Job& job) {
    // Must be set before connect and number, which depend on whether elements are triangles or
    // corners.
    m_byEdges = within && !corners;
    connect();
    if (job.IsCancelled()) return Cancelled();
    number();
    vote();
    if (outlines) find_open_outlines();
    alg::parallel_for(
        static_cast<long>(m_patches.size()),
        [&](long i) {
            // Leaves the remaining patches unsettled, so the check after the loop must come before
            // anything uses them.
            if (job.IsCancelled()) return;
            within ? settle_within(static_cast<int>(i)) : settle(static_cast<int>(i));
        },
        1);
    if (job.IsCancelled()) return Cancelled();
    limit();
    return {};
}

}  // namespace ml::csg::exact
