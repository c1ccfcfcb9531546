/*
 * Divides one triangle along given lines into smaller ones. `run` numbers the outline nodes first
 * and the inner ones after them, builds the outline from a single face, inserts the inner
 * vertices, forces the cuts in as edges and reports what came of it. The steps share `m_faces`,
 * where each face names its neighbours, and `m_face`, from which `around`, and with it `find`,
 * sets out. Insertions and flips leave edges in `m_doubtful` for `improve` to work off. An edge
 * that bears a mark, as outline or as a cut, isn't flipped any more.
 */
#include "VexelCAD/library/boolean/splitter.h"

#include <algorithm>
#include <cmath>

namespace ml::csg::exact {

// Vertex numbers start at 0, so the pair (id, 0) sorts no later than the entry of `id`. The node
// must be in `m_order`, as nothing here checks the hit.
int splitter::local(int id) const {
    return std::lower_bound(m_order.begin(), m_order.end(), std::pair(id, 0))->second;
}

void splitter::make_vertices(std::span<const int> outline, std::span<const cut> cuts) {
    m_ids.assign(outline.begin(), outline.end());
    m_order.clear();
    for (int i = 0; i < static_cast<int>(outline.size()); ++i) m_order.emplace_back(outline[i], i);
    std::sort(m_order.begin(), m_order.end());
    const auto known = m_order.size();
    std::vector<int>& inner = m_stack;
    inner.clear();
    for (const cut& c : cuts)
        for (const int id : {c.from, c.to}) {
            const auto there = std::lower_bound(m_order.begin(), m_order.end(), std::pair(id, 0));
            if (there == m_order.end() || there->first != id) inner.push_back(id);
        }
    std::sort(inner.begin(), inner.end());
    inner.erase(std::unique(inner.begin(), inner.end()), inner.end());
    if (inner.size() > 50) {  // row by row, so that each point is found near the last one
        const double rows = std::sqrt(static_cast<double>(inner.size()));
        double low = m_nodes[inner[0]].at[m_view.v], high = low;
        for (const int id : inner) {
            low = std::min(low, m_nodes[id].at[m_view.v]);
            high = std::max(high, m_nodes[id].at[m_view.v]);
        }
        // The 1 added to the span keeps the divisor above zero and the row below `rows`: with 100
        // points from 0 to 9, a point at 9 gets row 9 / 10 * 10 = 9. Odd rows sort by the negated
        // u, so the path turns round at the end of a row instead of jumping back.
        const auto key = [&](int id) {
            const vec3d& p = m_nodes[id].at;
            const int row = static_cast<int>((p[m_view.v] - low) / (high - low + 1) * rows);
            return std::pair(row, row % 2 ? -p[m_view.u] : p[m_view.u]);
        };
        std::sort(inner.begin(), inner.end(), [&](int a, int b) { return key(a) < key(b); });
    }
    for (const int id : inner) {
        m_order.emplace_back(id, static_cast<int>(m_ids.size()));
        m_ids.push_back(id);
    }
    // The first `known` entries are in order already, while the new ones came in the order of
    // insertion. `local` needs the whole sorted.
    std::sort(m_order.begin() + static_cast<long>(known), m_order.end());
    std::inplace_merge(m_order.begin(), m_order.begin() + static_cast<long>(known), m_order.end());
}

// Face corners are written here and nowhere else, so `m_face` keeps naming a face that still has
// the vertex. Neighbours aren't told: the caller must `relink` those that now border on another
// face.
void splitter::set(int f, int a, int b, int c, std::array<int, 3> n, std::array<int, 3> cuts) {
    m_faces[f] = {{a, b, c}, {n[0], n[1], n[2]}, {cuts[0], cuts[1], cuts[2]}};
    m_face[a] = m_face[b] = m_face[c] = f;
}

void splitter::relink(int f, int from, int to) {
    if (f < 0) return;
    for (int& n : m_faces[f].n)
        if (n == from) {
            n = to;
            return;
        }
}

// Goes counterclockwise, across the edge that ends at `v`. Round an inner vertex this leads back
// to the start. At the outline it runs out, and a second pass goes clockwise from the start's
// other neighbour, so no face is visited twice. `visit` returns true to stop.
template <class Visit>
void splitter::around(int v, Visit&& visit) const {
    const int start = m_face[v];
    const auto index = [&](int f) { return m_faces[f].v[0] == v ? 0 : m_faces[f].v[1] == v ? 1 : 2; };
    int f = start;
    do {
        const int i = index(f);
        if (visit(f, i)) return;
        f = m_faces[f].n[(i + 2) % 3];
    } while (f >= 0 && f != start);
    if (f == start) return;
    for (f = m_faces[start].n[index(start)]; f >= 0;) {
        const int i = index(f);
        if (visit(f, i)) return;
        f = m_faces[f].n[i];
    }
}

// Direction matters: in the face returned, `to` follows `from`; swapped arguments give the face on
// the other side. The face is None if there is no such edge, or if just the outside lies there.
splitter::place splitter::find(int from, int to) const {
    place result{None, 0};
    around(from, [&](int f, int i) {
        if (m_faces[f].v[(i + 1) % 3] != to) return false;
        result = {f, i};
        return true;
    });
    return result;
}

// Face a, b, c becomes a, v, c and v, b, c; a face b, a, d across the edge becomes v, a, d and b,
// v, d. Both halves inherit the mark of the edge, so a divided outline remains outline. The old
// faces are copied first, since `m_faces` may move when it grows.
void splitter::insert_on_edge(place where, int v) {
    const auto [f, i] = where;
    const face t = m_faces[f];
    const int a = t.v[i], b = t.v[(i + 1) % 3], c = t.v[(i + 2) % 3];
    const int bc = t.n[(i + 1) % 3], ca = t.n[(i + 2) % 3], across = t.n[i];
    const int line = t.c[i];
    const int second = static_cast<int>(m_faces.size());
    m_faces.emplace_back();
    const int third = across >= 0 ? static_cast<int>(m_faces.size()) : None;
    if (across >= 0) {
        m_faces.emplace_back();
        const face o = m_faces[across];
        const int k = o.v[0] == b ? 0 : o.v[1] == b ? 1 : 2;  // b, a, d
        const int d = o.v[(k + 2) % 3], ad = o.n[(k + 1) % 3], db = o.n[(k + 2) % 3];
        set(across, v, a, d, {f, ad, third}, {line, o.c[(k + 1) % 3], None});
        set(third, b, v, d, {second, across, db}, {line, None, o.c[(k + 2) % 3]});
        relink(db, across, third);
        m_doubtful.emplace_back(a, d);
        m_doubtful.emplace_back(d, b);
    }
    set(f, a, v, c, {across, second, ca}, {line, None, t.c[(i + 2) % 3]});
    set(second, v, b, c, {third, bc, f}, {line, t.c[(i + 1) % 3], None});
    relink(bc, f, second);
    m_doubtful.emplace_back(b, c);
    m_doubtful.emplace_back(c, a);
    m_last = f;
}

// Walks from the face changed last towards `v`, across edges that have `v` on their right. Where
// no such edge leads on, `v` lies on an edge, which is split, or inside, and the face becomes
// three. `f` keeps the first edge, so just the neighbours at the other two need a new number.
void splitter::insert(int v) {
    int f = m_last;
    for (std::size_t steps = 0;; ++steps) {
        const face& t = m_faces[f];
        int on = None, next = None;
        for (int k = 0; k < 3 && next == None; ++k) {
            const int i = static_cast<int>((k + steps) % 3);  // a fixed order could walk in circles
            const int side = turn(t.v[i], t.v[(i + 1) % 3], v);
            if (side < 0 && t.n[i] >= 0) next = t.n[i];
            if (side == 0) on = i;
        }
        if (next != None) {
            f = next;
            continue;
        }
        if (on != None) return insert_on_edge({f, on}, v);
        break;
    }
    const face t = m_faces[f];
    const int second = static_cast<int>(m_faces.size()), third = second + 1;
    m_faces.resize(m_faces.size() + 2);
    set(f, t.v[0], t.v[1], v, {t.n[0], second, third}, {t.c[0], None, None});
    set(second, t.v[1], t.v[2], v, {t.n[1], third, f}, {t.c[1], None, None});
    set(third, t.v[2], t.v[0], v, {t.n[2], f, second}, {t.c[2], None, None});
    relink(t.n[1], f, second);
    relink(t.n[2], f, third);
    for (int i = 0; i < 3; ++i) m_doubtful.emplace_back(t.v[i], t.v[(i + 1) % 3]);
    m_last = f;
}

// The faces on both sides must form a strictly convex a, d, b, c, or a new face would be flat or
// turned over. `where` must name an existing face.
bool splitter::can_flip(place where) const {
    const auto [f, i] = where;
    const int n = m_faces[f].n[i];
    if (n < 0 || m_faces[f].c[i] != None) return false;
    const face &t = m_faces[f], &o = m_faces[n];
    const int a = t.v[i], b = t.v[(i + 1) % 3], c = t.v[(i + 2) % 3];
    const int d = o.v[o.v[0] == b ? 2 : o.v[1] == b ? 0 : 1];
    return turn(a, d, c) > 0 && turn(d, b, c) > 0;
}

// Replaces a-b by d-c. Call `can_flip` first, as nothing is tested here. `clear_way` relies on `f`
// being a, d, c afterwards.
void splitter::flip(place where) {
    const auto [f, i] = where;
    const face t = m_faces[f];
    const int n = t.n[i];
    const face o = m_faces[n];
    const int a = t.v[i], b = t.v[(i + 1) % 3], c = t.v[(i + 2) % 3];
    const int k = o.v[0] == b ? 0 : o.v[1] == b ? 1 : 2;
    const int d = o.v[(k + 2) % 3], ad = (k + 1) % 3, db = (k + 2) % 3, bc = (i + 1) % 3, ca = (i + 2) % 3;
    set(f, a, d, c, {o.n[ad], n, t.n[ca]}, {o.c[ad], None, t.c[ca]});
    set(n, d, b, c, {o.n[db], t.n[bc], f}, {o.c[db], t.c[bc], None});
    relink(o.n[ad], n, f);
    relink(t.n[bc], f, n);
}

void splitter::improve() {
    std::size_t left = 50 + 20 * m_doubtful.size() + 4 * m_faces.size();  // rounding could go on for ever
    while (!m_doubtful.empty() && left-- > 0) {
        const auto [from, to] = m_doubtful.back();
        m_doubtful.pop_back();
        const place where = find(from, to);
        if (where.face == None) continue;
        const face& t = m_faces[where.face];
        const int n = t.n[where.edge];
        if (n < 0 || t.c[where.edge] != None) continue;
        const int apex = t.v[(where.edge + 2) % 3];
        const face& o = m_faces[n];
        const int other = o.v[o.v[0] == to ? 2 : o.v[1] == to ? 0 : 1];
        const vec3d &a = at(from).at, &b = at(to).at, &c = at(apex).at, &d = at(other).at;
        // The two angles that look at the edge add up to more than half a turn.
        const double cc = dot(a - c, b - c), dd = dot(a - d, b - d);
        const double cs = length(cross(a - c, b - c)), ds = length(cross(a - d, b - d));
        // With the angles C and D, the sum has the sign of sin(C + D), negative beyond half a
        // turn. For a (0, 0), b (2, 0), c (1, .5), d (1, -.5) it's -.75 * 1 - .75 * 1 = -1.5, so
        // the edge is flipped. In a square it's 0, and the tolerance keeps such ties from flipping
        // to and fro.
        if (cc * ds + dd * cs >= -1e-9 * (std::abs(cc * ds) + std::abs(dd * cs)) || !can_flip(where)) continue;
        flip(where);
        for (const auto& edge : {std::pair(from, other), {other, to}, {to, apex}, {apex, from}})
            m_doubtful.push_back(edge);
    }
    // If the limit ended the loop, the edges still waiting are dropped; they could cost shape, not
    // coverage.
    m_doubtful.clear();
}

// Flips the edges that `enforce` collected until none crosses the line or the limit is reached.
// One that can't be flipped yet goes to the back, as other flips may free it. A new edge with its
// ends strictly on both sides still crosses and is queued again. The list grows while it's read,
// hence the index and the copied pair.
void splitter::clear_way(int from, int to) {
    std::size_t left = 100 + 10 * m_crossing.size() * m_crossing.size();
    for (std::size_t i = 0; i < m_crossing.size() && left-- > 0; ++i) {
        const auto [a, b] = m_crossing[i];
        const place where = find(a, b);
        if (!can_flip(where)) {
            m_crossing.emplace_back(a, b);
            continue;
        }
        flip(where);  // where.face is now a, d, c, and the new edge runs from d to c
        const face& t = m_faces[where.face];
        const int d = t.v[1], c = t.v[2];
        const bool ends = d == from || d == to || c == from || c == to;
        if (!ends && turn(from, to, d) * turn(from, to, c) < 0)
            m_crossing.emplace_back(d, c);
        else
            m_doubtful.emplace_back(d, c);
    }
}

void splitter::enforce(const cut& wanted, split_result& out) {
    const int target = local(wanted.to);
    int from = local(wanted.from);
    // The first mark stays, so a cut along the outline or along an earlier cut doesn't rename the
    // edge.
    const auto mark = [&](int a, int b) {
        for (const place& p : {find(a, b), find(b, a)})
            if (p.face != None && m_faces[p.face].c[p.edge] == None) m_faces[p.face].c[p.edge] = wanted.id;
    };
    while (from != target) {
        int next = None;
        int left = None, right = None, f = None;  // the edge that the way crosses, and the face beyond
        around(from, [&](int t, int i) {
            const int a = m_faces[t].v[(i + 1) % 3], b = m_faces[t].v[(i + 2) % 3];
            if (a == target || b == target) {
                next = target;
                return true;
            }
            // The way leaves through the face whose corners enclose the direction to `target`.
            // With from (0, 0), a (1, 0), b (0, 1) and target (3, 0), `atA` is 0 and `atB`
            // negative, so it runs through `a`. A target at (-3, 0) makes `atB` positive and the
            // face is passed over.
            const int atA = turn(from, a, target), atB = turn(from, b, target);
            if (atA < 0 || atB > 0) return false;
            if (atA == 0 && atB == 0) return false;
            if (atA == 0 || atB == 0) {
                next = atA == 0 ? a : b;
                return true;
            }
            right = a;
            left = b;
            f = t;
            return true;
        });
        if (next == None && f == None) return;
        m_crossing.clear();
        while (next == None) {
            const face& t = m_faces[f];
            const int i = t.v[0] == right ? 0 : t.v[1] == right ? 1 : 2;
            // An earlier cut bars the way. On this stretch edges have been collected but not
            // flipped, so leaving here needs no repair.
            if (t.c[i] != None) {
                out.meetings.push_back({wanted.id, t.c[i], -1});
                return;
            }
            m_crossing.emplace_back(right, left);
            f = t.n[i];
            const face& o = m_faces[f];
            const int apex = o.v[o.v[0] == left ? 2 : o.v[1] == left ? 0 : 1];
            // The apex replaces the end on its own side, so the line still passes between `right`
            // and `left` at the next edge.
            const int side = apex == target ? 0 : turn(from, target, apex);
            if (side == 0)
                next = apex;
            else
                (side > 0 ? left : right) = apex;
        }
        if (!m_crossing.empty()) clear_way(from, next);
        if (next != target) out.meetings.push_back({wanted.id, -1, m_ids[next]});
        mark(from, next);
        from = next;
    }
}

// Vertices are placed by their order alone, not by where they lie. With `count` 7 and corners 0,
// 3, 5 the sides take 1 and 2, then 4, then 6. The last side ends at corner 0, so `count` is its
// limit.
void splitter::make_outline(int count, const std::array<int, 3>& corners) {
    m_faces.clear();
    m_faces.emplace_back();
    m_face.assign(m_ids.size(), 0);
    set(0, corners[0], corners[1], corners[2], {None, None, None}, {Outline, Outline, Outline});
    for (int side = 0; side < 3; ++side) {
        const int end = corners[(side + 1) % 3];
        const int last = side == 2 ? count : end;
        int from = corners[side];
        for (int v = from + 1; v < last; ++v) {
            insert_on_edge(find(from, end), v);
            from = v;
        }
    }
}

// Floods from each face that has no region yet across unmarked edges. A cut inside the triangle
// gives two rims, one from each side and in opposite directions; an outline edge gives one.
void splitter::report(split_result& out) {
    const int count = static_cast<int>(m_faces.size());
    m_region.assign(count, None);
    out.regions = 0;
    for (int start = 0; start < count; ++start) {
        if (m_region[start] != None) continue;
        m_region[start] = out.regions;
        m_stack.assign(1, start);
        while (!m_stack.empty()) {
            const face& t = m_faces[m_stack.back()];
            m_stack.pop_back();
            for (int i = 0; i < 3; ++i)
                if (t.n[i] >= 0 && t.c[i] == None && m_region[t.n[i]] == None) {
                    m_region[t.n[i]] = out.regions;
                    m_stack.push_back(t.n[i]);
                }
        }
        ++out.regions;
    }
    for (int f = 0; f < count; ++f) {
        const face& t = m_faces[f];
        const std::array<int, 3> ids{m_ids[t.v[0]], m_ids[t.v[1]], m_ids[t.v[2]]};
        out.pieces.push_back({ids, m_region[f]});
        for (int i = 0; i < 3; ++i)
            if (t.c[i] != None) out.rims.push_back({ids[i], ids[(i + 1) % 3], ids[(i + 2) % 3], m_region[f]});
    }
}

void splitter::run(const view& how, std::span<const int> outline, const std::array<int, 3>& corners,
                   std::span<const cut> cuts, split_result& out) {
    out.pieces.clear();
    out.rims.clear();
    out.meetings.clear();
    m_view = how;
    m_last = 0;
    m_doubtful.clear();
    make_vertices(outline, cuts);
    make_outline(static_cast<int>(outline.size()), corners);
    for (int v = static_cast<int>(outline.size()); v < static_cast<int>(m_ids.size()); ++v) {
        insert(v);
        improve();
    }
    // Needed when no inner vertex exists, since dividing the outline leaves doubtful edges as
    // well.
    improve();
    for (const cut& c : cuts) enforce(c, out);
    improve();
    report(out);
}

}  // namespace ml::csg::exact
