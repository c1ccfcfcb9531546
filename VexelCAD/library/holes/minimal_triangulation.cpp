/*
 * Finds the triangles that close a rim at the least cost in bend and area, by solving ever longer
 * sections of the rim from shorter ones. The class sections fills a table with the best choice for
 * each pair of ends, then collect walks back through it to list the triangles. Rims of more than
 * 500 points are first solved for 250 chosen points, then each stretch between two of these is
 * solved as a small rim against the coarse triangles. All results are positions on the full rim.
 */
#include "VexelCAD/library/holes/minimal_triangulation.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "VexelCAD/library/ml/buffer.h"
#include "VexelCAD/library/ml/parallel.h"

namespace ml::holes {
namespace {

using triangles = std::vector<std::array<int, 3>>;

constexpr int Longest = 500;  // rims above are divided
constexpr double Never = std::numeric_limits<float>::max();

/// The bend between two triangles at the edge u-v, in degrees; 0 is flat.
double bend(const vec3d& u, const vec3d& v, const vec3d& a, const vec3d& b) {
    // The second triangle takes the edge the other way round, so two that continue each other
    // flatly have equal normals and give 0, and one folded back on the other gives 180.
    const vec3d na = cross(v - u, a - v), nb = cross(u - v, b - u);
    // Written as a negation so that a normal that isn't a number ends here too.
    if (!(length2(na) > 0)) return 180;  // no triangle at all is no way out
    const double size = std::sqrt(length2(na) * length2(nb));
    return size > 0 ? std::acos(std::clamp(dot(na, nb) / size, -1., 1.)) * (180 / M_PI) : 0;
}

/// All sections of a rim, from the short ones to the whole. A section's triangulation is that of two shorter ones and
/// the triangle between them.
class sections {
public:
    // Keeps a reference and views, not copies, so the rim, the points and the far corners must
    // outlive this object.
    sections(const rim_view& rim, std::span<const int> points, std::span<const vec3d> beyond)
        : m_rim(rim), m_ids(points), m_beyond(beyond), m_count(static_cast<int>(points.size())) {
        m_best.resize(static_cast<std::size_t>(m_count) * m_count);
        m_ending.resize(m_best.size());
        for (const int p : points) m_points.push_back(rim.points[p]);
    }

    bool solve(Job& job) {
        // A side of the rim costs nothing. Its apex only has to be non-negative, since a negative
        // one means that a section has no solution.
        for (int i = 0; i + 1 < m_count; ++i) put(i, i + 1, {0, 0, i});
        // A section needs only shorter ones, so all of one length can be worked out in parallel
        // once the lengths below are done.
        for (int span = 2; span < m_count; ++span) {
            if (job.IsCancelled()) return false;
            alg::parallel_for(
                m_count - span, [&](long i) { divide(static_cast<int>(i), static_cast<int>(i) + span); },
                std::max(1, 4000 / span));
        }
        return true;
    }

    /// False when the whole can't be triangulated.
    bool collect(triangles& out) const {
        // A stack takes the place of recursion, which could go as deep as the rim is long. For
        // four points with apex 2 it gives triangle 0, 2, 3 and then section 0 to 2.
        std::vector<std::array<int, 2>> open{{0, m_count - 1}};
        while (!open.empty()) {
            const auto [i, k] = open.back();
            open.pop_back();
            if (k == i + 1) continue;
            const int m = at(i, k).apex;
            // Only the whole can fail here, because divide never builds on an unsolved section. So
            // nothing has been added to out by then.
            if (m < 0) return false;
            out.push_back({m_ids[i], m_ids[m], m_ids[k]});
            open.push_back({m, k});
            open.push_back({i, m});
        }
        return true;
    }

private:
    struct section {
        double angle, area;
        int apex;
    };

    const section& at(int i, int k) const { return m_best[static_cast<std::size_t>(i) * m_count + k]; }
    void put(int i, int k, const section& s) {
        m_best[static_cast<std::size_t>(i) * m_count + k] = s;
        // The same section once more, stored by its end.
        m_ending[static_cast<std::size_t>(k) * m_count + i] = s;  // so that both halves are read in a row
    }
    // The corner across the edge i-k on the side already settled: outside the rim for one of its
    // sides, else the apex of that section.
    const vec3d& opposite(int i, int k) const { return k == i + 1 ? m_beyond[i] : m_points[at(i, k).apex]; }

    double sharpest(int i, int m, int k) const {
        const vec3d &a = m_points[i], &b = m_points[m], &c = m_points[k];
        double angle = std::max(bend(a, b, c, opposite(i, m)), bend(b, c, a, opposite(m, k)));
        // The edge i-k is otherwise judged by the larger section that uses it. For the whole it is
        // the rim's last side, with the surface beyond it.
        if (i == 0 && k == m_count - 1) angle = std::max(angle, bend(c, a, b, m_beyond[k]));
        return angle;
    }

    void divide(int i, int k) {
        const bool sum = m_rim.how == weigh::angle_and_area;
        // The starting values lie above what real candidates cost, and apex -1 stays if none is
        // found. With sums the angle can reach 360, as own is doubled below.
        section best{sum ? 360. : 180., Never, -1};
        // first[m] is the section from i to m and second[m] the one from m to k.
        const section* const first = &m_best[static_cast<std::size_t>(i) * m_count];
        const section* const second = &m_ending[static_cast<std::size_t>(k) * m_count];
        // The whole is exempt, since its ends are neighbours on the rim and have their edge
        // already.
        if (k - i == m_count - 1 || m_rim.joinable(m_ids[i], m_ids[k])) {
            const vec3d &a = m_points[i], &c = m_points[k];
            for (int m = i + 1; m < k; ++m) {
                const section &f = first[m], &s = second[m];
                if (f.apex < 0 || s.apex < 0) continue;
                double area = length(cross(m_points[m] - a, c - a)) / 2;
                if (sum) {
                    area *= m_rim.area_scale;
                    // Scaled areas of 0.0005, 0.05 and 3 count as 500, 0.1 and 3: a sliver is
                    // nearly ruled out, and small triangles all cost the same.
                    area = area < 0.001 ? 500 : std::max(area, 0.1);
                }
                area += f.area + s.area;
                // Areas add up over a section, while of the bends only the sharpest counts.
                double angle = std::max(f.angle, s.angle);
                // The bend is costly to know and can only add.
                if (sum ? angle + area >= best.angle + best.area
                        : angle > best.angle || (angle == best.angle && area >= best.area))
                    continue;
                double own = sharpest(i, m, k);
                // A fold of 175 degrees counts as 350, so it is taken only when the others cost
                // still more.
                if (sum && own > 170) own *= 2;
                angle = std::max(angle, own);
                if (sum ? angle + area < best.angle + best.area
                        : angle < best.angle || (angle == best.angle && area < best.area))
                    best = {angle, area, m};
            }
        }
        put(i, k, best);
    }

    const rim_view& m_rim;
    std::span<const int> m_ids;
    std::span<const vec3d> m_beyond;
    std::vector<vec3d> m_points;
    const int m_count;
    buffer<section> m_best, m_ending;
};

Status solve(const rim_view& rim, std::span<const int> points, std::span<const vec3d> beyond, triangles& out,
             Job& job) {
    sections s(rim, points, beyond);
    if (!s.solve(job)) return Cancelled();
    if (!s.collect(out)) return Fail(Failure::Kind::NoResult, "The hole's rim can't be closed");
    return {};
}

}  // namespace

Result<triangles> minimal_triangulation(const rim_view& rim, Job& job) {
    const int count = static_cast<int>(rim.points.size());
    triangles result;
    std::vector<int> points(count);
    for (int i = 0; i < count; ++i) points[i] = i;
    if (count <= Longest) {
        if (const Status done = solve(rim, points, rim.beyond, result, job); !done) return tl::unexpected(done.error());
        return result;
    }

    // Every so many points one stands for its stretch. What lies between two of them is a small rim of its own.
    const int coarse = Longest / 2;
    std::vector<int> chosen(coarse);
    std::vector<vec3d> beyond(coarse);
    for (int i = 0; i < coarse; ++i) {
        chosen[i] = static_cast<int>(static_cast<long>(i) * count / coarse);
        // With more than 500 points the chosen ones are at least 2 apart, so moving one of them on
        // by one keeps them in ascending order.
        if (i > 0 && !rim.joinable(chosen[i - 1], chosen[i])) ++chosen[i];
    }
    while (!rim.joinable(chosen.back(), 0) && chosen.back() > chosen[coarse - 2] + 1) --chosen.back();
    // The last stretch ends at count, which stands for point 0 once taken modulo count.
    const auto end_of = [&](int i) { return i + 1 < coarse ? chosen[i + 1] : count; };
    for (int i = 0; i < coarse; ++i) {
        const vec3d &a = rim.points[chosen[i]], &b = rim.points[end_of(i) % count];
        vec3d out;
        for (int k = chosen[i]; k < end_of(i); ++k)
            out += normalized(rim.beyond[k] - (rim.points[k] + rim.points[(k + 1) % count]) * 0.5);
        // Makes up a far corner for the coarse side: from its middle, in the mean direction in
        // which the surface leaves the stretch, as far out as the side is long. The lower bound
        // keeps it off the side when both ends coincide.
        beyond[i] = (a + b) * 0.5 + normalized(out) * std::max(distance(a, b), 1e-6);
    }
    if (const Status done = solve(rim, chosen, beyond, result, job); !done) return tl::unexpected(done.error());

    std::vector<vec3d> tips(coarse);
    for (const auto& t : result)
        for (int k = 0; k < 3; ++k) {
            // Works because the chosen points ascend and each corner of a coarse triangle is one
            // of them.
            const auto i = std::ranges::lower_bound(chosen, t[k]) - chosen.begin();
            // The triangles run the same way as the rim, so a side from one chosen point to the
            // next belongs to that stretch. The third corner is what the small rim meets across
            // it.
            if (t[(k + 1) % 3] == end_of(static_cast<int>(i)) % count) tips[i] = rim.points[t[(k + 2) % 3]];
        }
    for (int i = 0; i < coarse; ++i) {
        std::vector<int> part;
        for (int k = chosen[i]; k <= end_of(i); ++k) part.push_back(k % count);
        // Two points are a side of the rim already, with nothing to fill.
        if (part.size() < 3) continue;
        std::vector<vec3d> outside(rim.beyond.begin() + chosen[i], rim.beyond.begin() + end_of(i));
        // The tip belongs to the closing side, from the last point back to the first, so outside
        // has one entry for each point of part.
        outside.push_back(tips[i]);
        if (const Status done = solve(rim, part, outside, result, job); !done) return tl::unexpected(done.error());
    }
    return result;
}

}  // namespace ml::holes
