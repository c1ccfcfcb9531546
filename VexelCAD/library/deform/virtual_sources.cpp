#include "VexelCAD/library/deform/virtual_sources.h"

#include <atomic>
#include <cmath>
#include <limits>

#include "VexelCAD/library/ml/parallel.h"

namespace ml::geod {
namespace {

constexpr float Unreached = std::numeric_limits<float>::max();

/// A source unfolded into the plane of a triangle, seen through one of its edges.
struct window {
    int face;
    std::uint8_t edge;        ///< through which it goes on
    bool bent;                ///< the way bends at one end of that edge
    float base;               ///< from the seed to the source
    float key;                ///< and on to the middle of the triangle
    std::array<float, 3> sq;  ///< squared distances from the source to the corners
};

/// Lowers a value that many threads lower; false when it was as low already.
bool Lower(float& value, float to) {
    const std::atomic_ref<float> shared(value);
    for (float now = shared.load(std::memory_order_relaxed); to < now;)
        if (shared.compare_exchange_weak(now, to, std::memory_order_relaxed)) return true;
    return false;
}

/// Windows spread from triangle to triangle, in waves as wide as an edge is long. Lengths count in mean edges.
class propagation {
public:
    explicit propagation(const measured_surface& mesh)
        : m_mesh(mesh), m_sides(mesh.triangles.size()), m_keys(mesh.triangles.size()), m_distances(mesh.points.size()) {
        alg::parallel_fill(m_keys, Unreached);
        alg::parallel_fill(m_distances, Unreached);
        const double sum = alg::parallel_reduce(
            static_cast<long>(m_sides.size()), 0.,
            [&](long begin, long end, double part) {
                for (long i = begin; i < end; ++i)
                    for (int k = 0; k < 3; ++k) part += m_sides[i][k] = distance(corner(i, k), corner(i, (k + 1) % 3));
                return part;
            },
            std::plus());
        m_unit = static_cast<float>(sum / (3. * static_cast<double>(m_sides.size())));
        alg::parallel_for(static_cast<long>(m_sides.size()), [&](long i) {
            for (float& side : m_sides[i]) side /= m_unit;
        });
    }
    float unit() const { return m_unit; }
    float distance_of(long point) const { return m_distances[point]; }

    void add_seed(int seed) {
        m_distances[seed] = 0;
        for (const int face : m_mesh.around[seed]) {
            const triangle_ids& t = m_mesh.triangles[face];
            const int at = t[0] == seed ? 0 : t[1] == seed ? 1 : 2, next = (at + 1) % 3, last = (at + 2) % 3;
            const float a = m_sides[face][at], b = m_sides[face][last];
            // No window comes back to these when the edge between them is open.
            Lower(m_distances[t[next]], a);
            Lower(m_distances[t[last]], b);
            const vec3f middle = (corner(face, 0) + corner(face, 1) + corner(face, 2)) / 3.f;
            window w{face, static_cast<std::uint8_t>(next), false, 0, distance(middle, corner(face, at)) / m_unit, {}};
            w.sq[next] = a * a;
            w.sq[last] = b * b;
            if (Lower(m_keys[face], w.key)) m_pending.push_back(w);
        }
    }

    void run(float cap) {
        struct slot {
            std::vector<window> now, later;
        };
        std::vector<slot> slots(thread::concurrency());
        const long most = static_cast<long>(slots.size());
        while (!m_pending.empty()) {
            float least = Unreached;
            for (const window& w : m_pending) least = std::min(least, w.key);
            const long count = static_cast<long>(m_pending.size()), share = std::max(64L, (count + most - 1) / most);
            alg::parallel_for((count + share - 1) / share,
                              [&](long i) {
                                  slot& s = slots[i];
                                  s.now.assign(m_pending.begin() + i * share,
                                               m_pending.begin() + std::min((i + 1) * share, count));
                                  for (std::size_t next = 0; next < s.now.size(); ++next) {
                                      const window w = s.now[next];
                                      if (w.key > std::atomic_ref(m_keys[w.face]).load(std::memory_order_relaxed))
                                          continue;
                                      if (w.key > least + 1)
                                          s.later.push_back(w);
                                      else
                                          cross(w, least + 1, cap, s.now, s.later);
                                  }
                              },
                              1);
            m_pending.clear();
            for (slot& s : slots) {
                m_pending.insert(m_pending.end(), s.later.begin(), s.later.end());
                s.later.clear();
            }
        }
    }

private:
    const vec3f& corner(long face, int k) const { return m_mesh.points[m_mesh.triangles[face][k]]; }

    /// Carries a window on into the triangle behind its edge.
    void cross(const window& w, float limit, float cap, std::vector<window>& now, std::vector<window>& later) {
        const int face = m_mesh.across[w.face][w.edge];
        if (face < 0) return;
        const triangle_ids& t = m_mesh.triangles[face];
        const long long shared = m_mesh.triangles[w.face][w.edge];
        // The edge runs from o to v here, and the third corner is t.
        const int v = t[0] == shared ? 0 : t[1] == shared ? 1 : 2, o = (v + 2) % 3, third = (v + 1) % 3;
        if (t[o] != m_mesh.triangles[w.face][(w.edge + 1) % 3]) return;  // they face opposite ways
        const float c = m_sides[face][o], d = m_sides[face][v], e = m_sides[face][third];
        const float toO = w.sq[(w.edge + 1) % 3], toV = w.sq[w.edge];

        const float x = (e * e - d * d + c * c) / (2 * c), y = std::sqrt(std::max(e * e - x * x, 0.f));
        const float sx = (toO - toV + c * c) / (2 * c), depth2 = toO - sx * sx, sy = std::sqrt(std::max(depth2, 0.f));
        const float gx = (c + x) / 3, gy = y / 3;
        const float byO = std::hypot(sx, sy), byV = std::hypot(sx - c, sy);
        const float onO = std::hypot(gx, gy), onV = std::hypot(gx - c, gy);

        enum { Straight, AroundO, AroundV } way = Straight;
        if (w.bent || depth2 < 0) {
            way = onV + byV <= onO + byO ? AroundV : AroundO;
        } else {
            // Where in the triangle the way is judged depends on its shape; the shares were fitted to exact distances.
            static constexpr float Shares[16]{0.320991f,  0.446887f,  0.595879f,  0.270094f, 0.236679f,  0.159685f,
                                              0.0872932f, 0.434132f,  1,          0.726262f, 0.0635997f, 0.0515979f,
                                              0.56903f,   0.0447586f, 0.0612103f, 0.718198f};
            const float longest = std::max({c, d, e}), shortest = std::min({c, d, e});
            const float share = Shares[(longest > 5.1424f * c) + 2 * (longest > 4.20638f * shortest) +
                                       4 * (y < 0.504201f * c) + 8 * (y < 2.84918f * longest)];
            const float px = x + (gx - x) * share, py = y + (gy - y) * share, passes = px * sy + sx * py;
            if (passes < 0) way = AroundO;
            if (passes > (py + sy) * c) way = AroundV;
        }

        window next{face, 0, false, w.base, 0, {}};
        bool bentV = false, bentThird = false;
        if (way == Straight) {
            next.sq[o] = toO;
            next.sq[v] = toV;
            next.sq[third] = (y + sy) * (y + sy) + (x - sx) * (x - sx);
            next.key = std::hypot(gy + sy, gx - sx) + w.base;
            // The source doesn't see an edge on whose far side the third corner lies.
            const float passes = x * sy + sx * y;
            bentV = passes > (y + sy) * c;
            bentThird = passes < 0;
        } else {
            const bool aroundO = way == AroundO;
            next.base += aroundO ? byO : byV;
            next.sq[aroundO ? v : o] = c * c;
            next.sq[third] = aroundO ? e * e : d * d;
            next.key = (aroundO ? onO : onV) + next.base;
        }
        if (!(next.key < cap) || !Lower(m_keys[face], next.key)) return;
        for (int k = 0; k < 3; ++k) Lower(m_distances[t[k]], std::sqrt(next.sq[k]) + next.base);
        std::vector<window>& queue = next.key < limit ? now : later;
        next.edge = static_cast<std::uint8_t>(v);
        next.bent = bentV;
        queue.push_back(next);
        next.edge = static_cast<std::uint8_t>(third);
        next.bent = bentThird;
        queue.push_back(next);
    }

    const measured_surface& m_mesh;
    buffer<std::array<float, 3>> m_sides;  // from each corner to the next
    buffer<float> m_keys, m_distances;
    std::vector<window> m_pending;
    float m_unit = 1;
};

}  // namespace

void virtual_source_distances(const measured_surface& mesh, std::span<const long long> seeds, float cap, float* out) {
    propagation spread(mesh);
    for (const long long seed : seeds) spread.add_seed(static_cast<int>(seed));
    const float unit = spread.unit();
    spread.run(cap / unit);
    alg::parallel_for(static_cast<long>(mesh.points.size()),
                      [&](long i) { out[i] = std::min(spread.distance_of(i) * unit, cap); });
}

}  // namespace ml::geod
