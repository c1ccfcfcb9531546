#pragma once

#include <algorithm>
#include <array>
#include <numeric>
#include <span>
#include <vector>

#include "VexelCAD/library/ml/buffer.h"

namespace ml::plane {

/// The triangulation over any kind of point. triangulate.h is the front for ordinary ones; this is for callers whose
/// points aren't plain coordinates. `Geometry` knows points by their ids and has
///   int orient(int a, int b, int c)            +1 when they turn left, 0 on a line
///   int in_circle(int a, int b, int c, int d)  +1 when d lies in the circle of a, b, c, which turn left
///   int compare(int a, int b)                  any order that runs along each line; 0 for points at the same place
///   int cross(int a, int b, int c, int d)      makes the point where a-b and c-d cross, with the next free id
///   void drop()                                takes that point back
///   static constexpr bool delaunay             false: in_circle isn't used, triangles have any shape
template <class Geometry>
class triangulator {
public:
    struct crossing {
        int first = -1, second = -1;
    };

    explicit triangulator(Geometry g = {}) : geometry(std::move(g)) {}

    /// Starts anew with the points 0 to count - 1. False when all lie on a line.
    bool insert_points(int count);
    /// Makes a-b a chain of sides. With `split` it gets a point where it crosses another segment; without, the first
    /// crossing is returned. `segment` is the name that it has in segment_on and crossings.
    crossing insert_segment(int a, int b, int segment, bool split);
    /// After the last segment: how often the segments go round each triangle.
    void find_windings();

    /// Calls visit(cell, corners) for each triangle.
    template <class Visit>
    void for_each(Visit&& visit) const {
        for (int t = 0; t < static_cast<int>(m_cells.size()); ++t)
            if (m_cells[t].v[2] >= 0) visit(t, std::array<int, 3>{m_cells[t].v[0], m_cells[t].v[1], m_cells[t].v[2]});
    }
    int cell_count() const { return static_cast<int>(m_cells.size()); }
    int neighbour(int cell, int side) const { return m_cells[cell].twin[side] >> 2; }
    bool outside(int cell) const { return m_cells[cell].v[2] < 0; }
    int segment_on(int cell, int side) const { return m_marks.empty() ? -1 : m_marks[4 * cell + side].segment; }
    /// The signed number of rounds, and that of segments crossed on the way from outside.
    int winding(int cell) const { return m_rounds[cell]; }
    /// The point that is used at the place of this one.
    int used_for(int point) const { return m_same[point]; }
    /// The two segments that made each added point.
    std::span<const std::array<int, 2>> added_by() const { return m_addedBy; }

    Geometry geometry;

private:
    // Sides are numbered 4 * cell + (0, 1, 2); side i runs from corner i to the next one, the triangle on its left.
    // Outside each hull side lies a cell whose last corner is -1, a point at infinity.
    struct cell {
        int v[4];
        int twin[4];
    };
    struct mark {
        int segment = -1;
        int rounds = 0;
    };
    struct piece {
        int a, b;
        mark what;
    };
    struct chain_side {
        int inner, outer, from, placed;
        mark what;
    };
    struct range {
        int first, last, base;
    };

    static int next(int e) { return (e & 3) == 2 ? e - 2 : e + 1; }
    static int before(int e) { return (e & 3) == 0 ? e + 2 : e - 1; }
    int from(int e) const { return m_cells[e >> 2].v[e & 3]; }
    int to(int e) const { return from(next(e)); }
    int& twin(int e) { return m_cells[e >> 2].twin[e & 3]; }
    void link(int e, int f) {
        twin(e) = f;
        twin(f) = e;
    }
    bool marked(int e) const { return !m_marks.empty() && m_marks[e].segment >= 0; }
    bool between(int a, int b, int c) { return geometry.compare(a, b) * geometry.compare(b, c) > 0; }
    void set_mark(int e, const mark& what) {
        m_marks[e] = what;
        m_marks[twin(e)] = {what.segment, -what.rounds};
    }
    void add_mark(int e, const mark& what) {
        const mark old = m_marks[e];
        set_mark(e, {old.segment >= 0 ? old.segment : what.segment, old.rounds + what.rounds});
    }

    int locate(int p, int& on);
    template <bool Segments>
    bool conflict(int t, int p);
    template <bool Segments>
    bool insert(int p);
    template <bool Segments>
    void fill_rim(int p);
    void begin_segments();
    int advance(const piece& job, int at, int& blocked);
    int walk(const piece& job, int a, int first, int& blocked);
    int fill_chain(int first, int last, int base);
    void meet(const piece& job, int a, int blocked);
    void flip(int e);
    void legalize();

    buffer<cell> m_cells;
    std::vector<mark> m_marks;
    std::vector<int> m_same, m_at, m_rounds, m_stack, m_free, m_rim;
    std::vector<chain_side> m_chain, m_left;
    std::vector<range> m_ranges;
    std::vector<char> m_known;
    std::vector<piece> m_pieces;
    std::vector<std::array<int, 2>> m_addedBy;
    int m_last = 0;
    unsigned m_random = 1;
};

template <class Geometry>
bool triangulator<Geometry>::insert_points(int count) {
    m_cells.clear();
    m_marks.clear();
    m_at.clear();
    m_addedBy.clear();
    m_same.resize(count);
    std::iota(m_same.begin(), m_same.end(), 0);
    int second = 1;
    while (second < count && geometry.compare(0, second) == 0) m_same[second++] = 0;
    int third = second + 1;
    while (third < count && geometry.orient(0, second, third) == 0) ++third;
    if (third >= count) return false;

    m_cells.reserve(2 * count + 2);
    const bool left = geometry.orient(0, second, third) > 0;
    const int a = 0, b = left ? second : third, c = left ? third : second;
    m_cells.push_back({{a, b, c, 0}, {4, 8, 12, 0}});
    m_cells.push_back({{b, a, -1, 0}, {0, 14, 9, 0}});
    m_cells.push_back({{c, b, -1, 0}, {1, 6, 13, 0}});
    m_cells.push_back({{a, c, -1, 0}, {2, 10, 5, 0}});
    m_last = 0;
    for (int p = second + 1; p < count; ++p)
        if (p != third) insert<false>(p);
    return true;
}

/// The cell that holds p; bits of `on` tell the sides on which it lies.
template <class Geometry>
int triangulator<Geometry>::locate(int p, int& on) {
    int t = m_last, entered = 3;
    on = 0;
    if (m_cells[t].v[2] < 0) t = m_cells[t].twin[0] >> 2;
    while (true) {
        const cell& c = m_cells[t];
        if (c.v[2] < 0) return t;
        m_random =
            m_random * 1664525u + 1013904223u;  // in a triangulation with segments a fixed order may go in circles
        int i = static_cast<int>((m_random >> 16) * 3 >> 16), zero = 0, out = -1;
        for (int k = 0; k < 3; ++k, i = i == 2 ? 0 : i + 1) {
            if (i == entered) continue;
            const int side = geometry.orient(c.v[i], c.v[i == 2 ? 0 : i + 1], p);
            if (side < 0) {
                out = c.twin[i];
                break;
            }
            if (side == 0) zero |= 1 << i;
        }
        if (out < 0) {
            on = zero;
            return t;
        }
        t = out >> 2;
        entered = out & 3;
    }
}

/// Whether the triangle has to go when p comes.
template <class Geometry>
template <bool Segments>
bool triangulator<Geometry>::conflict(int t, int p) {
    const cell& c = m_cells[t];
    if (c.v[2] < 0) {
        const int side = geometry.orient(c.v[0], c.v[1], p);
        return side > 0 || (side == 0 && between(c.v[0], p, c.v[1]));
    }
    // Between segments a triangle can be out of sight though p is in its circle: there sides are flipped afterwards.
    if constexpr (Geometry::delaunay) return !Segments && geometry.in_circle(c.v[0], c.v[1], c.v[2], p) > 0;
    return false;
}

/// False when there is a point at this place already.
template <class Geometry>
template <bool Segments>
bool triangulator<Geometry>::insert(int p) {
    int on = 0;
    const int t = locate(p, on);
    if ((on & (on - 1)) != 0) {
        m_same[p] = m_cells[t].v[on == 3 ? 1 : on == 6 ? 2 : 0];
        m_last = t;
        return false;
    }
    const int forced = on ? 4 * t + (on >> 1) : -1;
    if constexpr (Segments) {
        if (forced >= 0 && marked(forced)) {
            m_pieces.push_back({from(forced), p, m_marks[forced]});
            m_pieces.push_back({p, to(forced), m_marks[forced]});
            set_mark(forced, {});
        }
    }
    m_rim.clear();
    m_free.assign(1, t);
    m_stack.assign({4 * t + 2, 4 * t + 1, 4 * t});
    while (!m_stack.empty()) {
        const int e = m_stack.back(), outer = twin(e);
        if (e == forced || (!(Segments && marked(e)) && conflict<Segments>(outer >> 2, p))) {
            m_free.push_back(outer >> 2);
            m_stack.back() = before(outer);
            m_stack.push_back(next(outer));
        } else {
            m_stack.pop_back();
            m_rim.push_back(outer);
        }
    }
    fill_rim<Segments>(p);
    return true;
}

/// Joins p to all sides around the room that was made for it.
template <class Geometry>
template <bool Segments>
void triangulator<Geometry>::fill_rim(int p) {
    const int count = static_cast<int>(m_rim.size()), old = cell_count();
    m_cells.resize(old + 2);
    m_free.push_back(old);
    m_free.push_back(old + 1);
    if constexpr (Segments) m_marks.resize(4 * m_cells.size());
    cell* const cells = m_cells.data();
    const auto join = [cells](int e, int f) {
        cells[e >> 2].twin[e & 3] = f;
        cells[f >> 2].twin[f & 3] = e;
    };
    int first = -1, previous = -1;
    for (int i = 0; i < count; ++i) {
        const int outer = m_rim[i], t = m_free[i];
        const int a = to(outer), b = from(outer);
        cell& c = cells[t];
        int e = 4 * t;
        if ((a | b) >= 0) {
            c.v[0] = a, c.v[1] = b, c.v[2] = p;
            m_last = t;
        } else if (a < 0) {
            c.v[0] = b, c.v[1] = p, c.v[2] = -1;
            e += 2;
        } else {
            c.v[0] = p, c.v[1] = a, c.v[2] = -1;
            e += 1;
        }
        join(e, outer);
        if (previous >= 0)
            join(previous, before(e));
        else
            first = before(e);
        previous = next(e);
        if constexpr (Segments) {
            for (int k = 0; k < 3; ++k) m_marks[4 * t + k] = {};
            m_marks[e] = {m_marks[outer].segment, -m_marks[outer].rounds};
            for (int k = 0; k < 3; ++k)
                if (c.v[k] >= 0) m_at[c.v[k]] = 4 * t + k;
        }
    }
    join(previous, first);
}

template <class Geometry>
void triangulator<Geometry>::begin_segments() {
    m_marks.assign(4 * m_cells.size(), {});
    m_at.assign(m_same.size(), -1);
    for (int t = 0; t < static_cast<int>(m_cells.size()); ++t)
        for (int k = 0; k < 3; ++k)
            if (m_cells[t].v[k] >= 0) m_at[m_cells[t].v[k]] = 4 * t + k;
}

template <class Geometry>
auto triangulator<Geometry>::insert_segment(int a, int b, int segment, bool split) -> crossing {
    if (m_marks.empty()) begin_segments();
    m_pieces.assign(1, {m_same[a], m_same[b], {segment, 1}});
    // Rounding can make pieces cross others again. That ends soon, but isn't proven to.
    std::size_t patience = 100 + 100 * m_cells.size();
    while (!m_pieces.empty()) {
        const piece job = m_pieces.back();
        m_pieces.pop_back();
        for (int at = job.a; at != job.b;) {
            int blocked = -1;
            const int reached = advance(job, at, blocked);
            if (blocked >= 0) {
                if (!split || --patience == 0) return {m_marks[blocked].segment, segment};
                meet(job, at, blocked);
                break;
            }
            if (reached < 0) return {segment, segment};
            at = reached;
        }
    }
    return {};
}

/// Makes the next stretch of a segment, from `at` to the first point on it, a side.
template <class Geometry>
int triangulator<Geometry>::advance(const piece& job, int at, int& blocked) {
    const int start = m_at[at];
    int e = start;
    do {
        const int right = to(e), left = from(before(e));
        if (right >= 0) {
            const int side = right == job.b ? 0 : geometry.orient(at, job.b, right);
            if (right == job.b || (side == 0 && between(at, right, job.b))) {
                add_mark(e, job.what);
                return right;
            }
            if (side < 0 && left >= 0 && geometry.orient(at, job.b, left) > 0) return walk(job, at, next(e), blocked);
        }
        e = twin(before(e));
    } while (e != start);
    return -1;
}

/// The same through the sides that the segment crosses, `first` being the first of them. When one of them is another
/// segment it is `blocked`, and nothing has changed.
template <class Geometry>
int triangulator<Geometry>::walk(const piece& job, int a, int first, int& blocked) {
    m_free.assign(1, first >> 2);
    m_chain.clear();
    m_left.clear();
    const auto put = [&](std::vector<chain_side>& chain, int e) {
        chain.push_back({e, twin(e), from(e), -1, m_marks[e]});
    };
    put(m_chain, before(first));
    put(m_left, next(first));
    int end = -1;
    for (int e = first; end < 0;) {
        if (marked(e)) {
            blocked = e;
            return -1;
        }
        const int outer = twin(e), tip = from(before(outer));
        const int side = tip == job.b ? 0 : geometry.orient(a, job.b, tip);
        m_free.push_back(outer >> 2);
        if (side <= 0) put(m_chain, next(outer));
        if (side >= 0) put(m_left, before(outer));
        if (side == 0) end = tip;
        e = side > 0 ? next(outer) : before(outer);
    }
    const int right = static_cast<int>(m_chain.size());
    m_chain.insert(m_chain.end(), m_left.rbegin(), m_left.rend());
    // A side that sticks into the room has both its faces in the chain: these refer to each other.
    for (int i = 0; i < static_cast<int>(m_chain.size()); ++i) twin(m_chain[i].inner) = ~i;
    for (chain_side& s : m_chain)
        if (const int back = twin(s.outer); back < 0) s.outer = back;
    const int base = fill_chain(0, right, -1);
    add_mark(fill_chain(right, static_cast<int>(m_chain.size()), base), job.what);
    return end;
}

/// Triangles between the chain's points first to last and the straight way back, which becomes the twin of `base`.
template <class Geometry>
int triangulator<Geometry>::fill_chain(int first, int last, int base) {
    const auto point = [&](int i) { return m_chain[i == static_cast<int>(m_chain.size()) ? 0 : i].from; };
    const int result = 4 * m_free.back() + 2;
    m_ranges.assign(1, {first, last, base});
    while (!m_ranges.empty()) {
        const range r = m_ranges.back();
        m_ranges.pop_back();
        if (r.last == r.first + 1) {
            chain_side& s = m_chain[r.first];
            m_marks[r.base] = s.what;
            if (s.outer >= 0)
                link(r.base, s.outer);
            else if (const int other = m_chain[~s.outer].placed; other >= 0)
                link(r.base, other);
            s.placed = r.base;
            continue;
        }
        const int a = point(r.first), b = point(r.last);
        int tip = r.first + 1;
        for (int i = tip + 1; i < r.last; ++i) {
            const int p = point(i), c = point(tip);
            if constexpr (Geometry::delaunay) {
                if (geometry.in_circle(a, c, b, p) > 0) tip = i;
            } else {
                if (geometry.orient(a, c, p) >= 0 && geometry.orient(c, b, p) >= 0) tip = i;
            }
        }
        const int t = m_free.back();
        m_free.pop_back();
        cell& c = m_cells[t];
        c.v[0] = a, c.v[1] = point(tip), c.v[2] = b;
        for (int k = 0; k < 3; ++k) {
            m_marks[4 * t + k] = {};
            m_at[c.v[k]] = 4 * t + k;
        }
        if (r.base >= 0) link(4 * t + 2, r.base);
        m_ranges.push_back({r.first, tip, 4 * t});
        m_ranges.push_back({tip, r.last, 4 * t + 1});
    }
    return result;
}

/// Puts a point where the segment crosses another one. What is left of both is done later.
template <class Geometry>
void triangulator<Geometry>::meet(const piece& job, int a, int blocked) {
    const int c = from(blocked), d = to(blocked);
    const mark other = m_marks[blocked];
    int p = geometry.cross(a, job.b, c, d);
    m_same.push_back(p);
    m_at.push_back(-1);
    m_last = blocked >> 2;
    set_mark(blocked, {});
    m_stack.assign(1, blocked);
    legalize();
    if (insert<true>(p)) {
        m_addedBy.push_back({other.segment, job.what.segment});
        for (const int outer : m_rim)
            for (const int e : {twin(outer), next(twin(outer))}) m_stack.push_back(e);
        legalize();
    } else {
        p = m_same[p];
        m_same.pop_back();
        m_at.pop_back();
        geometry.drop();
    }
    m_pieces.push_back({c, p, other});
    m_pieces.push_back({p, d, other});
    m_pieces.push_back({a, p, job.what});
    m_pieces.push_back({p, job.b, job.what});
}

/// Turns the side between two triangles into the other diagonal.
template <class Geometry>
void triangulator<Geometry>::flip(int e) {
    const int o = twin(e), t = e >> 2, s = o >> 2;
    const int a = from(e), b = to(e), p = from(before(e)), q = from(before(o));
    const int sides[4] = {before(e), next(o), before(o), next(e)};
    int outer[4];
    mark marks[4];
    for (int i = 0; i < 4; ++i) {
        outer[i] = twin(sides[i]);
        marks[i] = m_marks[sides[i]];
    }
    const int places[4] = {4 * t, 4 * t + 1, 4 * s, 4 * s + 1};
    m_cells[t].v[0] = p, m_cells[t].v[1] = a, m_cells[t].v[2] = q;
    m_cells[s].v[0] = q, m_cells[s].v[1] = b, m_cells[s].v[2] = p;
    for (int i = 0; i < 4; ++i) {
        // Two of the four can be each other's twin, around a point with three triangles.
        for (int k = 0; k < 4; ++k)
            if (outer[i] == sides[k]) outer[i] = ~k;
        link(places[i], outer[i] < 0 ? places[~outer[i]] : outer[i]);
        m_marks[places[i]] = marks[i];
    }
    link(4 * t + 2, 4 * s + 2);
    m_marks[4 * t + 2] = m_marks[4 * s + 2] = {};
    m_at[p] = 4 * t;
    m_at[a] = 4 * t + 1;
    m_at[q] = 4 * s;
    m_at[b] = 4 * s + 1;
}

/// Flips sides, from those on the stack outward, until circles are empty again.
template <class Geometry>
void triangulator<Geometry>::legalize() {
    if constexpr (!Geometry::delaunay) m_stack.clear();
    while (!m_stack.empty()) {
        const int e = m_stack.back(), o = twin(e);
        m_stack.pop_back();
        const cell &c = m_cells[e >> 2], &d = m_cells[o >> 2];
        if (marked(e) || c.v[2] < 0 || d.v[2] < 0) continue;
        if (geometry.in_circle(c.v[0], c.v[1], c.v[2], from(before(o))) <= 0) continue;
        flip(e);
        for (const int t : {e >> 2, o >> 2})
            for (int k = 0; k < 2; ++k) m_stack.push_back(4 * t + k);
    }
}

template <class Geometry>
void triangulator<Geometry>::find_windings() {
    m_rounds.assign(m_cells.size(), 0);
    if (m_marks.empty()) return;
    m_known.assign(m_cells.size(), 0);
    m_stack.clear();
    for (int t = 0; t < cell_count(); ++t)
        if (outside(t)) {
            m_known[t] = 1;
            m_stack.push_back(t);
        }
    while (!m_stack.empty()) {
        const int t = m_stack.back();
        m_stack.pop_back();
        for (int k = 0; k < 3; ++k) {
            const int other = neighbour(t, k);
            if (m_known[other]) continue;
            m_known[other] = 1;
            m_rounds[other] = m_rounds[t] - m_marks[4 * t + k].rounds;
            m_stack.push_back(other);
        }
    }
}

}  // namespace ml::plane
