/*
 * Builds a crown's mesh from a coarse net on its CrownSurface. The constructor picks the density
 * from the form's size, and Spread casts the points outwards from the crown's middle. Make then
 * alternates Relax, which evens the points out on the surface, with Refine, which cuts each
 * triangle into four. Triangles and neck refer to points by index, so points are appended or moved
 * but keep their order. A pontic has no neck border; a second fan closes it below.
 */
#include "VexelCAD/library/teeth/generic/CrownMesh.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>

#include "VexelCAD/library/ml/parallel.h"

namespace generic_teeth {
namespace {

using ml::vec3d;

/// A coarse net over the crown, refined twice. Its points slide over the surface until they lie evenly.
class Net {
public:
    // The surface keeps a reference to `form`, which must therefore outlive the net.
    Net(const CrownForm& form, bool pontic) : m_surface(form, pontic), m_pontic(pontic) {
        m_rings = (form.width * form.depth > 70 ? 8 : form.height < form.depth ? 7 : 6) - (pontic ? 1 : 0);
        m_around = 6 * m_rings;
        const double round = std::numbers::pi * (form.width + form.depth) / 2 / m_around;
        // Rows are an equilateral triangle's height apart, .87 of its side. A width of 10, a depth
        // of 11 and a height of 7.5 give 8 rings, 48 points around, sides of about .69 and
        // lround(5 / .6) = 8 rows.
        m_rows = std::max(3, static_cast<int>(std::lround((form.height * .8 - 1) / (round * .87))));
        Spread();
    }

    CrownMesh Make() {
        // Most rounds run while points are few, as each refinement makes about four times as many.
        // The moves at the end empty the net, so this works once.
        Relax(150);
        Refine();
        Relax(40);
        Refine();
        Relax(12);
        return {std::move(m_points), std::move(m_triangles), std::move(m_neck)};
    }

private:
    int Add(double down, double turn) {
        // `down`: angle from straight up.
        const double angle = turn * 2 * std::numbers::pi;
        m_points.push_back(
            m_surface.Cast({std::sin(down) * std::cos(angle), std::sin(down) * std::sin(angle), std::cos(down)}));
        return static_cast<int>(m_points.size()) - 1;
    }

    void Spread() {
        std::vector<int> last{Add(0, 0)};
        for (int ring = 1; ring <= m_rings; ++ring) {
            std::vector<int> next;
            for (int i = 0; i < 6 * ring; ++i) next.push_back(Add(1.1 * ring / m_rings, i / (6.0 * ring)));
            JoinFan(last, next);
            last = next;
        }
        const double end = m_pontic ? 2.3 : 2.0;
        for (int row = 1; row <= m_rows; ++row) {
            // Odd rows are turned by half a step, so that points of one row stand at the gaps of
            // the next. Which diagonal is used below depends on this.
            const double shift = .5 * (row % 2);
            std::vector<int> next;
            for (int i = 0; i < m_around; ++i) {
                const double turn = (i + shift) / m_around, angle = turn * 2 * std::numbers::pi;
                if (row < m_rows || m_pontic) {
                    next.push_back(Add(1.1 + (end - 1.1) * row / m_rows, turn));
                } else {
                    next.push_back(static_cast<int>(m_points.size()));
                    m_points.push_back(m_surface.Neck(std::cos(angle), std::sin(angle)));
                }
            }
            for (int i = 0; i < m_around; ++i) {
                const int j = (i + 1) % m_around;
                if (row % 2) {
                    m_triangles.push_back({last[i], next[i], last[j]});
                    m_triangles.push_back({last[j], next[i], next[j]});
                } else {
                    m_triangles.push_back({last[i], next[i], next[j]});
                    m_triangles.push_back({last[i], next[j], last[j]});
                }
            }
            last = next;
        }
        if (!m_pontic) {
            m_neck.assign(last.begin(), last.end());
            return;
        }
        // The half step of an odd last row carries over to the rings below, or the fan would be
        // twisted against it.
        const double shift = .5 * (m_rows % 2) / m_around;
        for (int ring = m_rings - 1; ring >= 0; --ring) {
            std::vector<int> next;
            for (int i = 0; i < std::max(1, 6 * ring); ++i)
                next.push_back(Add(std::numbers::pi - (std::numbers::pi - end) * ring / m_rings,
                                   i / std::max(1.0, 6.0 * ring) + shift));
            JoinFan(next, last, true);
            last = next;
        }
    }

    /// Between a ring and the next wider one, in six equal parts.
    void JoinFan(const std::vector<int>& small, const std::vector<int>& wide, bool below = false) {
        const int ring = static_cast<int>(wide.size()) / 6, count = static_cast<int>(small.size());
        auto add = [&](int a, int b, int c) {
            // The lower fan is seen from the other side, so its winding is reversed to keep
            // looking outwards.
            if (below) std::swap(b, c);
            m_triangles.push_back({a, b, c});
        };
        for (int part = 0; part < 6; ++part)
            for (int i = 0; i < ring; ++i) {
                // The modulo closes the circle, and gives 0 where the small ring is a single
                // point. With 12 points around 6, part 1 makes small[1], wide[2], wide[3];
                // small[1], wide[3], small[2]; and small[2], wide[3], wide[4].
                const int inner = small[(part * (ring - 1) + i) % count];
                add(inner, wide[part * ring + i], wide[(part * ring + i + 1) % wide.size()]);
                if (i + 1 < ring) add(inner, wide[part * ring + i + 1], small[(part * (ring - 1) + i + 1) % count]);
            }
    }

    void Refine() {
        std::map<std::pair<int, int>, int> middles;
        auto middle = [&](int a, int b) {
            // Sorting the pair makes both triangles at an edge share one middle, so no seam opens.
            // The middle lies on the chord until the next Relax brings it to the surface.
            const auto [found, isNew] = middles.insert({std::minmax(a, b), static_cast<int>(m_points.size())});
            if (isNew) m_points.push_back((m_points[a] + m_points[b]) * .5);
            return found->second;
        };
        std::vector<std::array<std::int32_t, 3>> finer;
        finer.reserve(m_triangles.size() * 4);
        for (const auto& [a, b, c] : m_triangles) {
            const int ab = middle(a, b), bc = middle(b, c), ca = middle(c, a);
            finer.insert(finer.end(), {{a, ab, ca}, {ab, b, bc}, {ca, bc, c}, {ab, bc, ca}});
        }
        m_triangles = std::move(finer);
        // Neck edges are also edges of triangles, so their middles exist already and are only put
        // in between: 48 points become 96, then 192.
        std::vector<std::int32_t> neck;
        for (std::size_t i = 0; i < m_neck.size(); ++i) {
            neck.push_back(m_neck[i]);
            neck.push_back(middle(m_neck[i], m_neck[(i + 1) % m_neck.size()]));
        }
        m_neck = std::move(neck);
    }

    void Relax(int rounds) {
        const std::size_t count = m_points.size();
        std::vector<std::vector<int>> around(count);
        // An inner edge is listed twice, once by each of its triangles; in the weighted mean this
        // cancels out.
        for (const auto& t : m_triangles)
            for (int i = 0; i < 3; ++i) around[t[i]].push_back(t[(i + 1) % 3]), around[t[i]].push_back(t[(i + 2) % 3]);
        std::vector<char> fixed(count);
        for (const int point : m_neck) fixed[point] = 1;
        std::vector<vec3d> next(count);
        for (int round = 0; round < rounds; ++round) {
            // Reads m_points and writes only next[i], so the result doesn't depend on the order in
            // which points are handled.
            ml::alg::parallel_for(
                static_cast<long>(count),
                [&](long i) {
                    if (fixed[i]) return;
                    // Long edges pull more, so that triangles become equal.
                    vec3d sum;
                    double weights = 0;
                    for (const int j : around[i]) {
                        const double weight = ml::distance(m_points[i], m_points[j]);
                        sum += m_points[j] * weight;
                        weights += weight;
                    }
                    next[i] = m_surface.Project(Mix(m_points[i], sum / weights));
                },
                64);
            // Border points slide along the neck's line, to the middle between their two
            // neighbours; the pull of the triangles would draw them off it.
            for (std::size_t i = 0; i < m_neck.size(); ++i) {
                const std::size_t n = m_neck.size();
                const vec3d a = m_points[m_neck[(i + n - 1) % n]], b = m_points[m_neck[(i + 1) % n]];
                next[m_neck[i]] = OnNeck((a + b) * .5);
            }
            m_points.swap(next);
        }
    }
    static vec3d Mix(const vec3d& a, const vec3d& b) { return a * .3 + b * .7; }

    vec3d OnNeck(const vec3d& p) const {
        // This centre must be the one CrownSurface::Neck measures its directions from.
        const double y = p.y - m_surface.Middle().y * .3, r = std::hypot(p.x, y);
        return m_surface.Neck(p.x / r, y / r);
    }

    CrownSurface m_surface;
    bool m_pontic;
    int m_rings;   ///< of the coarse mesh, around the top
    int m_around;  ///< points around the crown
    int m_rows;    ///< from there to the neck
    std::vector<vec3d> m_points;
    std::vector<std::array<std::int32_t, 3>> m_triangles;
    std::vector<std::int32_t> m_neck;
};

}  // namespace

CrownMesh MakeCrownMesh(const CrownForm& form, bool pontic) {
    return Net(form, pontic).Make();
}

}  // namespace generic_teeth
