/*
 * Thins a triangle mesh by merging neighbouring points, priced by the sum of their quadrics. The
 * cheapest legal merge of a point is stored and marked stale when a merge nearby changes its
 * surroundings. A run first goes in rounds: stale merges are looked up anew, the mesh is cut into
 * pieces, and the pieces work off in parallel what lies below a common price. The counts that
 * decide about the end change between passes, not during them. One queue over the whole mesh then
 * does the rest, until a limit is reached or a pass takes nothing.
 */
#include "VexelCAD/library/remesh/quadric_decimate.h"

#include <algorithm>
#include <numeric>

#include "VexelCAD/library/remesh/filter.h"
#include "VexelCAD/library/remesh/neighbourhoods.h"
#include "VexelCAD/library/remesh/quadric.h"

namespace ml::csg {
namespace {

/// A point's cheapest merge: with the point `to`, along the edge of `corner`; both end up at `place`.
struct merge {
    // A negative `corner` stands for no merge.
    int corner = -1, to = -1;
    float cost = 0;
    vec3f place;
};

class decimater {
public:
    decimater(edit_mesh& mesh, const quadric_decimate_params& params) : m(mesh), m_params(params) {}
    Result<bool> run(Job& job);

private:
    merge cheapest(int point, const neighbourhoods* piece = nullptr) const;
    // Both points end up at the new place, so the triangles around either are checked. Those that
    // hold both points vanish in the merge, and keeps_shape leaves them out.
    bool is_legal(int from, const merge& step) const {
        return m.can_collapse(step.corner, from) && keeps_shape(m, from, step.to, step.place, m_params.shape) &&
               keeps_shape(m, step.to, from, step.place, m_params.shape);
    }
    int apply(int from, const merge& step);
    float price(double share) const;
    long work_off(std::span<const int> points, float limit, long most, const neighbourhoods* piece, Job& job);
    void refresh(Job& job);
    // Away from the border a merge takes one point and two triangles, so points count double. With
    // 100 triangles and 30 points too many this gives min(100, 60) = 60; at 0 or below a limit is
    // reached.
    long missing() const { return std::min(m_triangles - m_params.triangles, 2 * (m_points - m_params.points)); }

    edit_mesh& m;
    const quadric_decimate_params m_params;
    buffer<lin_alg::triangle_quadric_t> m_quadrics;
    buffer<merge> m_best;
    buffer<unsigned char> m_touched;  // points whose best merge must be looked for anew
    // Live counts. In contrast, m.point_count() includes removed points until the mesh is
    // compacted.
    long m_triangles = 0, m_points = 0;
};

/// Within a piece a merge with a point on its rim has to wait, as others may be at work there.
merge decimater::cheapest(int point, const neighbourhoods* piece) const {
    if (m.start[point] < 0 || m.is_held(point)) return {};
    thread_local std::vector<merge> found;
    found.clear();
    const vec3d a(m.points[point]);
    const auto price = [&](int c, int other) {
        // Without `in_place` the other point would move as well, which a held one must not.
        if (!m_params.in_place && m.is_held(other)) return;
        if (m_params.in_place && m.flags[point] & ~m.flags[other] & edit_mesh::boundary) return;  // it would dent
        const auto sum = m_quadrics[point] + m_quadrics[other];
        const vec3d b(m.points[other]);
        const vec3f place = m_params.in_place ? m.points[other] : vec3f(sum.best((a + b) * 0.5));
        // In flat places short edges go first, which keeps triangles even.
        found.push_back(
            {c, other, static_cast<float>(sum(vec3d(place)) + 3e-6 * sum.trace() * distance2(a, b)), place});
    };
    m.around(point, [&](int c) {
        price(c, m.target(c));
        // On a border one edge has no corner that starts at this point, so it is taken from the
        // corner at its far end.
        const int p = edit_mesh::prev(c);
        if (m.twin[p] < 0) price(p, m.corners[p]);
    });
    while (!found.empty()) {
        const auto best = std::min_element(found.begin(), found.end(),
                                           [](const merge& x, const merge& y) { return x.cost < y.cost; });
        // A dearer merge inside the piece is no substitute for a cheaper one across the rim: the
        // point gives up, and work_off leaves it marked for the next refresh.
        if (piece && !(piece->is_inner(point) && piece->is_inner(best->to))) return {};
        if (is_legal(point, *best)) return *best;
        *best = found.back();
        found.pop_back();
    }
    return {};
}

/// Returns how many triangles went.
int decimater::apply(int from, const merge& step) {
    const int to = step.to;
    const int triangles = m.twin[step.corner] < 0 ? 1 : 2;
    // This has to come before the collapse, while the neighbours of `from` can still be walked.
    m.neighbours(from, [&](int i) { m_touched[i] = 1; });
    m.neighbours(to, [&](int i) { m_touched[i] = 1; });
    if (m.channels) {
        const vec3d a(m.points[from]), edge = vec3d(m.points[to]) - a;
        // How far along the edge the new place lies: at a quarter of the way from `from`, values
        // 10 and 20 become 10 + 0.25 * 10 = 12.5.
        const double part = std::clamp(dot(vec3d(step.place) - a, edge) / length2(edge), 0.0, 1.0);
        for (int k = 0; k < m.channels; ++k) {
            const float mine = m.values[static_cast<long>(from) * m.channels + k];
            float& its = m.values[static_cast<long>(to) * m.channels + k];
            its = static_cast<float>(mine + part * (its - mine));
        }
    }
    m.collapse(step.corner, from);
    m.points[to] = step.place;
    // Later prices thus still count what was merged into this point before.
    m_quadrics[to] += m_quadrics[from];
    return triangles;
}

/// The price that this share of the points can pay.
float decimater::price(double share) const {
    constexpr long Samples = 8192;
    std::vector<float> prices;
    // 20000 points give a stride of 2 and so at most 10000 prices.
    const long stride = std::max(1L, m.point_count() / Samples);
    for (long i = 0; i < m.point_count(); i += stride)
        if (m_best[i].corner >= 0) prices.push_back(m_best[i].cost);
    if (prices.empty()) return 0;
    // With a share of 0.25 and 10000 prices this is index 2499; nth_element puts the right price
    // there without sorting the rest.
    const auto place = prices.begin() + static_cast<long>(share * static_cast<double>(prices.size() - 1));
    std::nth_element(prices.begin(), place, prices.end());
    return *place;
}

/// Makes the merges that cost up to `limit`, cheapest first, until `most` triangles are gone. Returns how many went.
long decimater::work_off(std::span<const int> points, float limit, long most, const neighbourhoods* piece, Job& job) {
    struct entry {
        float cost;
        int point;
        // Turned round because the standard heap hands out the largest entry. Equal costs go by
        // the lower point number, which fixes the order.
        bool operator<(const entry& e) const { return cost != e.cost ? cost > e.cost : point > e.point; }
    };
    std::vector<entry> queue;
    for (const int i : points)
        if (m_best[i].corner >= 0 && m_best[i].cost <= limit && (!piece || piece->is_inner(i)))
            queue.push_back({m_best[i].cost, i});
    std::make_heap(queue.begin(), queue.end());
    const auto push = [&](int point) {
        m_touched[point] = 0;
        m_best[point] = cheapest(point, piece);
        if (m_best[point].corner < 0) m_touched[point] = 1;  // perhaps later
        if (m_best[point].corner < 0 || !(m_best[point].cost <= limit)) return;
        queue.push_back({m_best[point].cost, point});
        std::push_heap(queue.begin(), queue.end());
    };
    long gone = 0;
    // A merge can take two triangles, so `gone` may end one above `most`.
    for (long steps = 0; gone < most && !queue.empty(); ++steps) {
        if (steps % 1024 == 0 && job.IsCancelled()) break;
        std::pop_heap(queue.begin(), queue.end());
        const auto [cost, point] = queue.back();
        queue.pop_back();
        if (m.flags[point] & edit_mesh::removed) continue;
        // A marked point gets its new price when it comes up, and then goes back into the queue at
        // that price.
        if (m_touched[point]) {
            push(point);
            continue;
        }
        const merge step = m_best[point];
        // Pushing a point again leaves its older entry in the queue; the differing cost gives that
        // away.
        if (step.cost != cost) continue;  // an entry from before
        // The stored merge may come from refresh, which knows no pieces, so its partner can lie on
        // the rim. It stays stored for a later round.
        if (piece && !piece->is_inner(step.to)) continue;
        // Changes two edges away can have made it illegal.
        if (!is_legal(point, step)) {
            push(point);
            continue;
        }
        gone += apply(point, step);
        push(step.to);
    }
    return gone;
}

void decimater::refresh(Job& job) {
    // Compacting gives points and corners new numbers, so the stored merges are void and all
    // points get marked. With 100000 slots it happens once fewer than 50000 points are live.
    if (2 * m_points < m.point_count()) {
        const buffer<int> moved = m.compact();
        keep_moved(m_quadrics, moved, m.point_count());
        m_best.resize(m.point_count());
        m_touched.assign(m.point_count(), 1);
    }
    alg::parallel_for(
        m.point_count(),
        [&](long i) {
            if (!m_touched[i] || job.IsCancelled()) return;
            m_touched[i] = 0;
            m_best[i] = cheapest(static_cast<int>(i));
        },
        128);
}

Result<bool> decimater::run(Job& job) {
    m_quadrics = point_quadrics(m);
    m_triangles = m.triangle_count();
    m_points = m.point_count();
    const long all = std::max(1L, missing());
    m_best.resize(m.point_count());
    m_touched.assign(m.point_count(), 1);
    const auto count = [&](long gone) {
        m_triangles -= gone;
        m_points = m.point_count() - std::count_if(m.flags.begin(), m.flags.end(),
                                                   [](unsigned char f) { return f & edit_mesh::removed; });
    };
    // Pieces work off what is cheap everywhere, so that none runs ahead of the others.
    for (int round = 0; missing() > 0; ++round) {
        job.Report(1 - static_cast<double>(missing()) / static_cast<double>(all));
        refresh(job);
        if (job.IsCancelled()) return Cancelled();
        // With 100000 points and 100000 triangles to go the share is 0.4; it is capped at half the
        // points.
        const double share = std::min(0.5, 0.4 * static_cast<double>(missing()) / static_cast<double>(m_points));
        // A share of 0.02 means that the triangles to go are a twentieth of the points. Below
        // that, or on small meshes, the single queue takes over.
        if (m_points < 5000 || share < 0.02) break;
        const neighbourhoods pieces(m, round);
        const float limit = price(share);
        buffer<long> gone(pieces.size());
        pieces.for_each([&](int piece, std::span<const int> points) {
            // Quotas follow the size of the pieces: with 50000 to go, 2000 points out of 100000
            // slots get 1000. The counts stay fixed until the pieces are done, so missing() is the
            // same for all of them.
            const auto most = missing() * static_cast<long>(points.size()) / m.point_count();
            gone[piece] = work_off(points, limit, most, &pieces, job);
        });
        const long sum = std::accumulate(gone.begin(), gone.end(), 0L);
        count(sum);
        if (100 * sum < m_points) break;
    }
    // The rest in one go; what wasn't legal once may be by the second time.
    for (long before = -1; missing() > 0 && before != m_triangles;) {
        if (job.IsCancelled()) return Cancelled();
        before = m_triangles;
        refresh(job);
        std::vector<int> points(m.point_count());
        std::iota(points.begin(), points.end(), 0);
        count(work_off(points, std::numeric_limits<float>::infinity(), missing(), nullptr, job));
        m_touched.assign(m.point_count(), 1);
    }
    if (job.IsCancelled()) return Cancelled();
    return missing() <= 0;
}

}  // namespace

Result<bool> quadric_decimate(edit_mesh& mesh, const quadric_decimate_params& params, Job& job) {
    return decimater(mesh, params).run(job);
}

}  // namespace ml::csg
