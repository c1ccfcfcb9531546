#pragma once

#include "VexelCAD/library/ml/vicinity.h"

namespace ml::rtree {

/// The triangles of a vicinity where they are so few that a search tries them all, eight at a time. What it needs of a
/// triangle is computed once.
class near_few {
public:
    /// Takes those at most `reach` away from `middle`. False when they are too many: then the vicinity is faster.
    bool collect(const vicinity& around, const vec3f& middle, float reach);
    /// The nearest triangle strictly nearer than the square root of `limit2`.
    closest_vertex closest(const vec3f& query, float limit2) const;

private:
    static constexpr int Lanes = 8, Most = 12;
    using wide = float __attribute__((vector_size(4 * Lanes)));
    using wide_ids = int __attribute__((vector_size(4 * Lanes)));
    /// Corner a and the sides from there.
    struct pack {
        wide a[3], ab[3], ac[3];
        wide toB[3], toC[3];       ///< the way from a to a place, times these, gives its shares of b and c
        wide perAb, perAc, perBc;  ///< one by the squared length of each side
        wide_ids ids;
    };
    static void prepare(pack& p);

    std::vector<vicinity::triangle> m_found;
    pack m_packs[Most];
    int m_count = 0;
};

}  // namespace ml::rtree
