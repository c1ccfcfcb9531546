/*
 * Cuts a surface across a line at each of its points, keeps places at equal steps along these
 * cuts, and measures how sharply the surface turns there. The constructor starts at the surface
 * point closest to the line and walks over the triangles to both sides; then it may average
 * neighbouring sections to suppress noise. turn() and corner() read the places that result, with a
 * window that grows with triangle size and noise. Rows follow the line, columns the steps across
 * it, and NaN marks a place that no walk reached.
 */
#include "VexelCAD/library/margins/edge_sections.h"

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/margins/closed_curve.h"
#include "VexelCAD/library/ml/median.h"
#include "VexelCAD/library/ml/parallel.h"

namespace ml::crest {
namespace {

/// Walks from `from`, which lies on the triangle, along the plane through it, and calls `pass` for each place in steps.
template <class Pass>
void walk(const scan_surface& scan, int triangle, const vec3f& from, const vec3f& along, const vec3f& towards,
          int steps, Pass&& pass) {
    constexpr int MostTriangles = 2000;
    vec3f last = from;
    // Carried over from triangle to triangle, so that places are evenly spaced along the path:
    // with 2.5 steps to the exit, two places are passed on and half a step remains.
    float rest = edge_sections::Step;  // to the next place
    int done = 0, before = -1;
    for (int n = 0; n < MostTriangles && triangle >= 0; ++n) {
        const auto& corners = scan.triangles[triangle];
        int out = -1;
        vec3f exit;
        for (int side = 0; side < 3; ++side) {
            const vec3f &p = scan.points[corners[side]], &q = scan.points[corners[(side + 1) % 3]];
            const float a = dot(p - from, along), b = dot(q - from, along);
            // A crossed side has its ends on different sides of the plane, so a - b can't be 0.
            // The side towards the triangle just left is skipped, or the walk could turn back.
            if ((a < 0) == (b < 0) || (before >= 0 && scan.beside[triangle][side] == before)) continue;
            const vec3f place = p + (q - p) * (a / (a - b));
            // In the first triangle two sides can qualify, and `towards` picks the direction of
            // the walk.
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

float estimate_noise(const surface& scan) {
    // What is left of a point when its neighbours' mean is taken off twice: a smooth surface leaves next to nothing.
    constexpr std::size_t Samples = 20000;
    constexpr float Gain = 1.09f;  // from the median to the standard deviation, with six neighbours
    const auto next = *scan.next;
    const auto beside = [&](int i, auto&& value) {
        vec3f mean;
        for (const int other : next[i]) mean += value(other);
        return value(i) - mean / static_cast<float>(std::max<std::size_t>(1, next[i].size()));
    };
    const auto point = [&](int i) { return scan.points[i]; };
    std::vector<float> left;
    for (std::size_t i = 0; i < scan.points.size(); i += 1 + scan.points.size() / Samples)
        left.push_back(
            std::abs(dot(scan.point_normals[i], beside(static_cast<int>(i), [&](int k) { return beside(k, point); }))));
    if (left.empty()) return 0;
    // The median keeps a minority of points on real edges from raising the value.
    return Gain * median(std::move(left));
}

edge_sections::edge_sections(const scan_surface& scan, std::span<const vec3f> line, float reach, bool together,
                             bool closed)
    : m_rows(static_cast<int>(line.size())),
      m_half(static_cast<int>(reach / Step)),
      m_closed(closed),
      m_along(line.size()),
      m_noise(scan.noise) {
    constexpr int Ahead = 3;
    m_places.assign(line.size() * (2 * m_half + 1), vec3f(NAN, NAN, NAN));
    std::vector<float> sides(line.size());
    alg::parallel_blocks(m_rows, 16, [&](long begin, long end) {
        for (long i = begin; i < end; ++i) {
            const auto start = scan.tree->closest(line[i]);
            const auto& [a, b, c] = scan.triangles[start.id];
            const vec3f &p = scan.points[a], &q = scan.points[b], &r = scan.points[c];
            sides[i] = (distance(p, q) + distance(q, r) + distance(r, p)) / 3;
            m_along[i] = normalized(line[row_at(i + Ahead)] - line[row_at(i - Ahead)]);
            // Follows the orientation of the triangle, so that on a uniformly oriented mesh a
            // column lies on the same side of the line in all rows. smooth() and the searches over
            // rows rely on that.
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
    // Has to come before smooth(), which reads m_spacing through window().
    for (const float side : sides) m_spacing += side / static_cast<float>(m_rows);
    if (together) smooth(line);
}

int edge_sections::window() const {
    // Sides of 0.2 mm and a noise of 0.005 give 0.24 + 0.04 = 0.28 mm, which is then cut to whole
    // steps.
    constexpr float Least = 0.25f, Most = 0.5f, Triangles = 1.2f, Noise = 8;
    return static_cast<int>(std::clamp(Triangles * m_spacing + Noise * m_noise, Least, Most) / Step);
}

void edge_sections::smooth(std::span<const vec3f> line) {
    constexpr float Least = 4, Most = 24, Noise = 240, Faintest = 0.2f;  // sections to each side, by noise and edge
    constexpr float Other2 = 0.25f;  // places farther apart than 0.5 mm lie on different surfaces
    float sum = 0;
    for (int i = 0; i < m_rows; ++i)
        if (const float here = turn(i, 0, window()); std::isfinite(here)) sum += here / static_cast<float>(m_rows);
    // A noise of 0.01 and a mean turn of 0.4 give 4 + 2.4 / 0.4 = 10 sections to each side. The
    // limit by rows keeps a closed line from counting a section twice.
    const int half =
        std::min(static_cast<int>(std::min(Most, Least + Noise * m_noise / std::max(std::abs(sum), Faintest))),
                 (m_rows - 1) / 2);
    const std::vector<double> near = parabola_weights(half);
    const int width = 2 * m_half + 1;
    // Kept apart from m_places, since other rows still need the unsmoothed ones.
    std::vector<vec3f> means(m_places.size());
    alg::parallel_blocks(m_rows, 8, [&](long begin, long end) {
        std::vector<float> weights(width);
        for (long i = begin; i < end; ++i) {
            const vec3f *const own = &m_places[i * width], &along = m_along[i];
            vec3f* const mean = &means[i * width];
            std::fill(weights.begin(), weights.end(), 0.f);
            for (int n = -half; n <= half; ++n) {
                const long row = row_at(i + n);
                // It turns as the line does.
                const vec3f *const other = &m_places[row * width], axis = cross(m_along[row], along);
                // Completes the rotation that takes the other row's direction to this one's. The
                // lower bound of 0.1 keeps the factor finite where the two are opposite.
                const float bend = 1 / std::max(0.1f, 1 + dot(m_along[row], along));
                const auto weight = static_cast<float>(near[std::abs(n)]);
                for (int j = 0; j < width; ++j) {
                    const vec3f from = other[j] - line[row], turned = cross(axis, from);
                    const vec3f place = line[i] + from + turned + cross(axis, turned) * bend;
                    // Written so that NaN fails too; a place missing in this row stays missing.
                    if (!(distance2(place, own[j]) < Other2)) continue;
                    mean[j] += place * weight;
                    weights[j] += weight;
                }
            }
            // Where only far ones are left, their weights may nearly cancel out.
            for (int j = 0; j < width; ++j) mean[j] = weights[j] > near[0] ? mean[j] / weights[j] : own[j];
        }
    });
    m_places = std::move(means);
}

float edge_sections::turn(int row, int step, int window) const {
    vec3f before, after;
    for (int k = 0; k <= window; ++k) {
        // The weights add up to 0, from -2 to 2 for a window of 4, so that before and after are
        // the directions of straight lines fitted to either side, wherever the places lie. A
        // missing place makes the angle NaN, even at weight 0.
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
    // A round surface cancels itself out: with 0.3 in all three spots, 0.3 - 0.7 * 0.6 is below 0
    // and gives 0, while an edge of 0.8 with flat sides keeps its 0.8. Where here is NaN, std::max
    // gives 0 as well, so no edge is seen.
    const float round = std::max(0.f, sign * before) + std::max(0.f, sign * after);
    return sign * std::max(0.f, sign * here - Round * round);
}

}  // namespace ml::crest
