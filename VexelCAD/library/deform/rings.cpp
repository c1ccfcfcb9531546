/*
 * Builds neighbour lists for points or triangles in parallel and finds repeated triangles. Both
 * list builders let each element append to a shared output vector and use a per-thread `marks` to
 * keep duplicates and the element itself out. `distinct_triangles` needs no marks, since it just
 * compares a triangle with those around one of its corners.
 */
#include "VexelCAD/library/deform/rings.h"

#include <algorithm>

#include "VexelCAD/library/ml/per_thread.h"
#include "VexelCAD/library/ml/ranges.h"

namespace ml::topology {

namespace {

/// Remembers which elements a search has met; forgetting them all costs nothing.
struct marks {
    // Holds the number of the last search that met the element. Searches count from 1, so the
    // initial zeros mean not met.
    std::vector<int> met;
    int search = 0;

    // The size is set on first use alone, so one object must serve searches over the same number
    // of elements.
    void start(int elements) {
        if (met.empty()) met.resize(elements);
        ++search;
    }
    bool add(int element) { return std::exchange(met[element], search) != search; }
};

}  // namespace

id_lists ring_neighbours(const id_lists& direct, int depth) {
    id_lists rings;
    thread::per_thread<marks> scratch;
    alg::parallel_transform_with_offsets<int>(
        direct.size(),
        [&](long i, std::vector<int>& out) {
            marks& seen = scratch.local();
            seen.start(direct.size());
            seen.add(static_cast<int>(i));
            // `out` may already hold the lists of other elements, so the first ring starts at its
            // present end.
            std::size_t ring = out.size();
            for (const int j : direct[i])
                if (seen.add(j)) out.push_back(j);
            // Each step expands just the ring found last: `end` is fixed before the appending
            // starts. With depth 1 the direct neighbours are the whole answer.
            for (int step = 1; step < depth; ++step)
                for (const std::size_t end = out.size(); ring < end; ++ring)
                    for (const int j : direct[out[ring]])
                        if (seen.add(j)) out.push_back(j);
        },
        rings.ids, rings.offsets);
    return rings;
}

id_lists triangle_neighbours(std::span<const triangle_ids> triangles, const point_poly_connectivity& around) {
    id_lists lists;
    thread::per_thread<marks> scratch;
    alg::parallel_transform_with_offsets<int>(
        static_cast<long>(triangles.size()),
        [&](long t, std::vector<int>& out) {
            marks& seen = scratch.local();
            seen.start(static_cast<int>(triangles.size()));
            seen.add(static_cast<int>(t));
            for (const long long point : triangles[t])
                for (const int other : around[static_cast<int>(point)])
                    if (seen.add(other)) out.push_back(other);
        },
        lists.ids, lists.offsets);
    return lists;
}

std::vector<unsigned char> distinct_triangles(std::span<const triangle_ids> triangles,
                                              const point_poly_connectivity& around) {
    std::vector<unsigned char> distinct(triangles.size());
    alg::parallel_for(static_cast<long>(triangles.size()), [&](long t) {
        const triangle_ids& corners = triangles[t];
        const auto [a, b, c] = corners;
        // A copy shares all three corners, so looking around one of them finds it.
        const auto copies = around[static_cast<int>(a)];
        distinct[t] =
            a != b && b != c && c != a && std::none_of(copies.begin(), copies.end(), [&](int other) {
                // Of equal triangles the one with the lowest index stays, whatever the order of
                // its corners.
                return other < t && std::is_permutation(corners.begin(), corners.end(), triangles[other].begin());
            });
    });
    return distinct;
}

}  // namespace ml::topology
