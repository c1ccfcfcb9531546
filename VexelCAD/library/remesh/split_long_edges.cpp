#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/remesh/remesh_steps.h"
#include "VexelCAD/library/remesh/split_pattern.h"

namespace ml::csg {

void split_long_edges(edit_mesh& m, float longest, bool keepBoundary) {
    const long sides = static_cast<long>(m.corners.size()), count = m.point_count();
    // The lower corner of an edge speaks for both.
    const auto is_split = [&](int c) {
        const int across = m.twin[c], a = m.corners[c], b = m.target(c);
        if (across == edit_mesh::Tangled || (keepBoundary && across < 0) || across > c) return false;
        if (m.flags[a] & m.flags[b] & edit_mesh::locked) return false;
        return distance2(m.points[a], m.points[b]) > longest * longest;
    };
    buffer<int> middle(sides + 1);
    buffer<unsigned char> marked(sides);
    alg::parallel_for(sides, [&](long c) { middle[c] = marked[c] = is_split(static_cast<int>(c)); });
    middle[sides] = 0;
    const int added = alg::exclusive_sum(middle.data(), sides + 1);
    if (added == 0) return;

    m.points.resize(count + added);
    m.flags.resize(count + added);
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
            m.home[p] = inside(a) ? m.home[a] : inside(b) ? m.home[b] : -1;
        }
        if (!m.facing.empty()) m.facing[p] = m.sharp[c] ? vec3f() : normalized(m.facing[a] + m.facing[b]);
        for (int k = 0; k < m.channels; ++k)
            m.values[p * m.channels + k] = (m.values[a * m.channels + k] + m.values[b * m.channels + k]) / 2;
    });

    const auto middle_of = [&](int c) {
        if (marked[c]) return static_cast<int>(count) + middle[c];
        const int across = m.twin[c];
        return across >= 0 && marked[across] ? static_cast<int>(count) + middle[across] : -1;
    };
    const auto pattern_of = [&](int t) {
        int pattern = 0;
        for (int k = 0; k < 3; ++k) pattern |= (middle_of(3 * t + k) >= 0) << k;
        return pattern;
    };
    const int triangles = m.triangle_count();
    buffer<int> first(triangles);
    alg::parallel_for(triangles, [&](long t) { first[t] = split_pattern(pattern_of(static_cast<int>(t))).count - 1; });
    const int more = alg::exclusive_sum(first.data(), triangles);
    buffer<int> corners(3L * (triangles + more));
    buffer<unsigned char> sharp(m.sharp.empty() ? 0 : corners.size());
    alg::parallel_for(triangles, [&](long t) {
        const int base = 3 * static_cast<int>(t);
        const int ids[6] = {m.corners[base], m.corners[base + 1], m.corners[base + 2],
                            middle_of(base), middle_of(base + 1), middle_of(base + 2)};
        const auto& pattern = split_pattern(pattern_of(static_cast<int>(t)));
        for (int i = 0; i < pattern.count; ++i) {
            const long place = i == 0 ? t : triangles + first[t] + i - 1;
            for (int k = 0; k < 3; ++k) corners[3 * place + k] = ids[pattern.corners[i][k]];
            if (sharp.empty()) continue;
            for (int k = 0; k < 3; ++k) {
                const int side = split_side(pattern.corners[i][k], pattern.corners[i][(k + 1) % 3]);
                sharp[3 * place + k] = side >= 0 && m.sharp[base + side];
            }
        }
    });
    m.corners.swap(corners);
    m.sharp.swap(sharp);
    m.connect();
}

}  // namespace ml::csg
