/*
 * Halves long edges in one parallel pass and cuts the triangles beside them to match. Edges are
 * marked first, and running sums over the marks give the new points and triangles their numbers
 * before anything is built. Each old triangle then fills in its own pieces, working out links to
 * its neighbours from their patterns alone, so no triangle waits for another. The new corner
 * arrays replace the old ones at the end.
 */
#include <span>

#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/remesh/remesh_steps.h"
#include "VexelCAD/library/remesh/split_pattern.h"

namespace ml::csg {

void split_long_edges(edit_mesh& m, float longest, bool keepBoundary) {
    const long sides = static_cast<long>(m.corners.size()), count = m.point_count();
    // The lower corner of an edge speaks for both.
    const auto is_split = [&](int c) {
        const int across = m.twin[c], a = m.corners[c], b = m.target(c);
        // Of two twin corners just one may be marked, or the edge would get two middles: of 5 and
        // 9 it is 9. A border edge has a single corner, which is marked itself.
        if (across == edit_mesh::Tangled || (keepBoundary && across < 0) || across > c) return false;
        if (m.flags[a] & m.flags[b] & edit_mesh::locked) return false;
        return distance2(m.points[a], m.points[b]) > longest * longest;
    };
    // After the sum an entry holds the number of marks before it: 0, 1, 0, 1 becomes 0, 0, 1, 1
    // with a total of 2. `marked` is kept apart because the sums no longer show which edges are
    // split.
    buffer<int> middle(sides + 1);
    buffer<unsigned char> marked(sides);
    alg::parallel_for(sides, [&](long c) { middle[c] = marked[c] = is_split(static_cast<int>(c)); });
    middle[sides] = 0;
    const int added = alg::exclusive_sum(middle.data(), sides + 1);
    if (added == 0) return;

    m.points.resize(count + added);
    m.flags.resize(count + added);
    // Empty arrays are not in use and stay empty.
    if (!m.mask.empty()) m.mask.resize(count + added);
    if (!m.home.empty()) m.home.resize(count + added);
    if (!m.facing.empty()) m.facing.resize(count + added);
    m.values.resize((count + added) * m.channels);
    alg::parallel_for(sides, [&](long c) {
        if (!marked[c]) return;
        const long a = m.corners[c], b = m.target(static_cast<int>(c)), p = count + middle[c];
        m.points[p] = (m.points[a] + m.points[b]) * 0.5f;
        m.flags[p] = !m.sharp.empty() && m.sharp[c] ? edit_mesh::crease : 0;
        if (!m.mask.empty()) m.mask[p] = 0;
        if (!m.home.empty()) {
            const auto inside = [&](long i) { return !(m.flags[i] & (edit_mesh::crease | edit_mesh::corner)); };
            // The new point takes the home of an end that lies on no crease or corner; -1 means
            // that neither end has one to give.
            m.home[p] = inside(a) ? m.home[a] : inside(b) ? m.home[b] : -1;
        }
        if (!m.facing.empty()) m.facing[p] = m.sharp[c] ? vec3f() : normalized(m.facing[a] + m.facing[b]);
        for (int k = 0; k < m.channels; ++k)
            m.values[p * m.channels + k] = (m.values[a * m.channels + k] + m.values[b * m.channels + k]) / 2;
    });

    const auto middle_of = [&](int c) {
        // The mark may sit on the twin corner, so both sides of an edge have to be asked to find
        // the same point.
        if (marked[c]) return static_cast<int>(count) + middle[c];
        const int across = m.twin[c];
        return across >= 0 && marked[across] ? static_cast<int>(count) + middle[across] : -1;
    };
    const auto pattern_of = [&](int t) {
        int pattern = 0;
        // Bit k stands for side k: with sides 0 and 2 halved the pattern is 1 + 4 = 5.
        for (int k = 0; k < 3; ++k) pattern |= (middle_of(3 * t + k) >= 0) << k;
        return pattern;
    };
    const int triangles = m.triangle_count();
    buffer<unsigned char> patterns(triangles);
    buffer<int> first(triangles);
    alg::parallel_for(triangles, [&](long t) {
        patterns[t] = static_cast<unsigned char>(pattern_of(static_cast<int>(t)));
        // Counts the extra triangles, as the first piece keeps the number of the old one.
        first[t] = split_pattern(patterns[t]).count - 1;
    });
    const int more = alg::exclusive_sum(first.data(), triangles);
    buffer<int> corners(3L * (triangles + more)), twin(corners.size());
    buffer<unsigned char> sharp(m.sharp.empty() ? 0 : corners.size());
    /// The new corner that starts the side between two numbers of an old triangle.
    const auto corner_of = [&](int t, int from, int to) {
        const int side = find_split_side(patterns[t], from, to), piece = side / 3;
        // With 10 old triangles and first[t] = 4, side 7 belongs to piece 2, which is triangle 10
        // + 4 + 2 - 1 = 15; its corner is 3 * 15 + 1 = 46.
        return 3 * (piece == 0 ? t : triangles + first[t] + piece - 1) + side % 3;
    };
    alg::parallel_for(triangles, [&](long at) {
        const int t = static_cast<int>(at), base = 3 * t;
        // Numbers 0 to 2 are the old corners, and 3 to 5 the middles of sides 0 to 2, or -1 where
        // a side stays whole.
        const int ids[6] = {m.corners[base], m.corners[base + 1], m.corners[base + 2],
                            middle_of(base), middle_of(base + 1), middle_of(base + 2)};
        for (const auto& piece : std::span(split_pattern(patterns[t]).corners).first(split_pattern(patterns[t]).count))
            for (int k = 0; k < 3; ++k) {
                const int from = piece[k], to = piece[(k + 1) % 3], c = corner_of(t, from, to);
                const int side = split_side(from, to);
                corners[c] = ids[from];
                if (!sharp.empty()) sharp[c] = side >= 0 && m.sharp[base + side];
                const int across = side >= 0 ? m.twin[base + side] : -1;
                if (side < 0) {
                    // A side inside the old triangle is shared by two of its pieces, which run
                    // along it in opposite directions.
                    twin[c] = corner_of(t, to, from);
                } else if (across < 0) {
                    twin[c] = across;
                } else {
                    // Translates a number on this side into the neighbour's. Twins run in opposite
                    // directions, so the start here is the end there. For side 0 and k2 = 2, the
                    // half from 0 to 3 becomes the one from 5 to 0 over there.
                    const auto there = [&](int i) {
                        const int k2 = across % 3;
                        return i == side ? (k2 + 1) % 3 : i == 3 + side ? 3 + k2 : k2;
                    };
                    twin[c] = corner_of(across / 3, there(to), there(from));
                }
            }
    });
    // Fans start where they did, and those of new points at the halved edge.
    const auto end_of = [&](int c) { return middle_of(c) >= 0 ? 3 + c % 3 : (c + 1) % 3; };
    m.start.resize(count + added);
    alg::parallel_for(count, [&](long i) {
        const int c = m.start[i];
        if (c >= 0) m.start[i] = corner_of(c / 3, c % 3, end_of(c));
    });
    alg::parallel_for(sides, [&](long at) {
        const int c = static_cast<int>(at);
        if (!marked[c]) return;
        const long p = count + middle[c];
        m.start[p] = corner_of(c / 3, 3 + c % 3, (c + 1) % 3);
        // Added to the flags, so that a crease set above is kept.
        if (m.twin[c] < 0) m.flags[p] |= edit_mesh::boundary;
    });
    // Has to come last: middle_of and the loops above read the old corners and twins.
    m.corners.swap(corners);
    m.twin.swap(twin);
    m.sharp.swap(sharp);
}

}  // namespace ml::csg
