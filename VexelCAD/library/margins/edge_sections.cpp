#include "VexelCAD/library/margins/edge_sections.h"

#include <cmath>

#include "VexelCAD/library/ml/parallel.h"

namespace ml::crest {
namespace {

/// Walks from `from`, which lies on the triangle, along the plane through it, and calls `pass` for each place in steps.
template <class Pass>
void walk(const scan_surface& scan, int triangle, const vec3f& from, const vec3f& along, const vec3f& towards,
          int steps, Pass&& pass) {
    constexpr int MostTriangles = 2000;
    vec3f last = from;
    float rest = edge_sections::Step;  // to the next place
    int done = 0, before = -1;
    for (int n = 0; n < MostTriangles && triangle >= 0; ++n) {
        const auto& corners = scan.triangles[triangle];
        int out = -1;
        vec3f exit;
        for (int side = 0; side < 3; ++side) {
            const vec3f &p = scan.points[corners[side]], &q = scan.points[corners[(side + 1) % 3]];
            const float a = dot(p - from, along), b = dot(q - from, along);
            if ((a < 0) == (b < 0) || (before >= 0 && scan.beside[triangle][side] == before)) continue;
            const vec3f place = p + (q - p) * (a / (a - b));
            if (out >= 0 && dot(place - exit, towards) < 0) continue;
            out = side;
            exit = place;
        }
        if (out < 0) return;
        for (float length = distance(last, exit); length >= rest; length = distance(last, exit)) {
            last += (exit - last) * (rest / length);
            rest = edge_sections::Step;
            pass(++done, last);
            if (done == steps) return;
        }
        rest -= distance(last, exit);
        last = exit;
        before = std::exchange(triangle, scan.beside[triangle][out]);
    }
}

}  // namespace

edge_sections::edge_sections(const scan_surface& scan, std::span<const vec3f> line, float reach)
    : m_rows(static_cast<int>(line.size())), m_half(static_cast<int>(reach / Step)), m_along(line.size()) {
    constexpr int Ahead = 3;
    m_places.assign(line.size() * (2 * m_half + 1), vec3f(NAN, NAN, NAN));
    std::vector<float> sides(line.size());
    alg::parallel_blocks(m_rows, 16, [&](long begin, long end) {
        for (long i = begin; i < end; ++i) {
            const auto start = scan.tree->closest(line[i]);
            const auto& [a, b, c] = scan.triangles[start.id];
            const vec3f &p = scan.points[a], &q = scan.points[b], &r = scan.points[c];
            sides[i] = (distance(p, q) + distance(q, r) + distance(r, p)) / 3;
            m_along[i] = normalized(line[(i + Ahead) % m_rows] - line[(i + m_rows - Ahead) % m_rows]);
            const vec3f across = cross(m_along[i], cross(q - p, r - p));
            vec3f* const middle = &m_places[i * (2 * m_half + 1) + m_half];
            *middle = start.point;
            // From a corner the plane may miss the triangle, so it begins a little inside.
            const vec3f inside = start.point + ((p + q + r) / 3.f - start.point) * 0.01f;
            for (const int way : {1, -1})
                walk(scan, start.id, inside, m_along[i], across * static_cast<float>(way), m_half,
                     [&](int step, const vec3f& place) { middle[way * step] = place; });
        }
    });
    for (const float side : sides) m_spacing += side / static_cast<float>(m_rows);
}

float edge_sections::turn(int row, int step, int window) const {
    vec3f before, after;
    for (int k = 0; k <= window; ++k) {
        const float weight = static_cast<float>(k) - static_cast<float>(window) / 2;
        before += at(row, step - window + k) * weight;
        after += at(row, step + k) * weight;
    }
    return std::atan2(dot(cross(before, after), m_along[row]), dot(before, after));
}

float edge_sections::corner(int row, int step, int window) const {
    constexpr float Round = 0.7f;
    const float here = turn(row, step, window), before = turn(row, step - window, window),
                after = turn(row, step + window, window);
    const float sign = here < 0 ? -1.f : 1.f;
    const float round = std::max(0.f, sign * before) + std::max(0.f, sign * after);
    return sign * std::max(0.f, sign * here - Round * round);
}

}  // namespace ml::crest
