/*
 * Finds the triangle nearest to a point by trying a small set in packs of eight lanes. collect()
 * fills the packs and has prepare() compute what doesn't depend on the query; closest() only reads
 * them. For each triangle it compares the nearest place on each side with the foot on the plane,
 * and lanes are compared with each other only at the end.
 */
#include "VexelCAD/library/ml/near_few.h"

#include <algorithm>

#include "VexelCAD/library/ml/clones.h"

namespace ml::rtree {

// The compiler splits what a processor can't do at once only where it stands in these functions themselves.

ML_CLONES("avx2") void near_few::prepare(pack& p) {
    wide bb{}, bc{}, cc{}, side{};
    for (int k = 0; k < 3; ++k) {
        bb += p.ab[k] * p.ab[k];
        bc += p.ab[k] * p.ac[k];
        cc += p.ac[k] * p.ac[k];
        side += (p.ac[k] - p.ab[k]) * (p.ac[k] - p.ab[k]);
    }
    p.perAb = 1 / bb;
    p.perAc = 1 / cc;
    p.perBc = 1 / side;
    // Inverts the 2x2 system of the dot products. For ab = (2, 0, 0) and ac = (0, 4, 0) it is 1 /
    // 64, toB becomes (0.5, 0, 0) and toC (0, 0.25, 0), so the place (1, 1, 0) from a has the
    // shares 0.5 and 0.25.
    const wide per = 1 / (bb * cc - bc * bc);
    for (int k = 0; k < 3; ++k) {
        p.toB[k] = (cc * p.ab[k] - bc * p.ac[k]) * per;
        p.toC[k] = (bb * p.ac[k] - bc * p.ab[k]) * per;
    }
}

bool near_few::collect(const vicinity& around, const vec3f& middle, float reach) {
    m_found.clear();
    // On false the packs and m_count are still those of an earlier call, so closest() may follow
    // only a true.
    if (!around.within(middle, reach, Lanes * Most, m_found)) return false;
    const int found = static_cast<int>(m_found.size());
    // Rounds up: 10 triangles take 2 packs, and lanes 2 to 7 of the second repeat the last
    // triangle. None found gives 0 packs, and closest() then returns -1.
    m_count = (found + Lanes - 1) / Lanes;
    for (int i = 0; i < m_count; ++i) {
        pack& p = m_packs[i];
        for (int lane = 0; lane < Lanes; ++lane) {
            // What is left of the last pack repeats a triangle.
            const auto& [id, a, b, c] = m_found[std::min(i * Lanes + lane, found - 1)];
            p.ids[lane] = id;
            for (int k = 0; k < 3; ++k) {
                p.a[k][lane] = a[k];
                p.ab[k][lane] = b[k] - a[k];
                p.ac[k][lane] = c[k] - a[k];
            }
        }
        prepare(p);
    }
    return true;
}

ML_CLONES("avx2") closest_vertex near_few::closest(const vec3f& query, float limit2) const {
    wide best = limit2 - wide{};
    wide_ids ids = wide_ids{} - 1;
    for (int n = 0; n < m_count; ++n) {
        const pack& p = m_packs[n];
        const wide x = query.x - p.a[0], y = query.y - p.a[1], z = query.z - p.a[2];
        // The nearest places on ab, ac and bc, and on the plane, by their shares of b and c.
        wide b[4], c[4];
        b[0] = (x * p.ab[0] + y * p.ab[1] + z * p.ab[2]) * p.perAb;
        c[1] = (x * p.ac[0] + y * p.ac[1] + z * p.ac[2]) * p.perAc;
        // Measured from b towards c, hence b's share is the rest up to 1.
        c[2] = ((x - p.ab[0]) * (p.ac[0] - p.ab[0]) + (y - p.ab[1]) * (p.ac[1] - p.ab[1]) +
                (z - p.ab[2]) * (p.ac[2] - p.ab[2])) *
               p.perBc;
        // A side of no length gives 0 / 0, which becomes one of its ends.
        b[0] = b[0] > 0 ? b[0] : wide{};
        b[0] = b[0] < 1 ? b[0] : 1 - wide{};
        c[1] = c[1] > 0 ? c[1] : wide{};
        c[1] = c[1] < 1 ? c[1] : 1 - wide{};
        c[2] = c[2] > 0 ? c[2] : wide{};
        c[2] = c[2] < 1 ? c[2] : 1 - wide{};
        c[0] = b[1] = wide{};
        b[2] = 1 - c[2];
        // Without an area these shares can be infinite or NaN; such lanes fail the test for
        // `within` below, and the sides decide.
        b[3] = x * p.toB[0] + y * p.toB[1] + z * p.toB[2];
        c[3] = x * p.toC[0] + y * p.toC[1] + z * p.toC[2];
        wide away2[4];
#pragma GCC unroll 4
        for (int i = 0; i < 4; ++i) {
            const wide dx = x - b[i] * p.ab[0] - c[i] * p.ac[0], dy = y - b[i] * p.ab[1] - c[i] * p.ac[1],
                       dz = z - b[i] * p.ab[2] - c[i] * p.ac[2];
            away2[i] = dx * dx + dy * dy + dz * dz;
        }
        wide least = away2[0] < away2[1] ? away2[0] : away2[1];
        least = away2[2] < least ? away2[2] : least;
        // The foot counts only strictly inside the triangle; elsewhere the nearest place is on a
        // side.
        const wide_ids within = (b[3] > 0) & (c[3] > 0) & (b[3] + c[3] < 1) & (away2[3] < least);
        least = within ? away2[3] : least;
        // Being strict keeps the earlier triangle of a tie and leaves out those exactly at the
        // limit.
        const wide_ids better = least < best;
        ids = better ? p.ids : ids;
        best = better ? least : best;
    }
    closest_vertex nearest{-1, limit2};
    for (int i = 0; i < Lanes; ++i)
        if (best[i] < nearest.distance2) nearest = {ids[i], best[i]};
    return nearest;
}

}  // namespace ml::rtree
