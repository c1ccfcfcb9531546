/*
 * Divides triangles at the middles of chosen edges. A first pass counts what each triangle needs,
 * running sums turn the counts into places, and later passes write there in parallel without
 * meeting. Neighbours aren't looked up: each triangle makes its own middles, and unite() merges
 * those at equal places. Hence isHalved must give the same answer for both directions of an edge,
 * and must bear calls from several threads.
 */
#include "VexelCAD/library/remesh/halve_edges.h"

#include <numeric>
#include <tuple>

#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/sort.h"
#include "VexelCAD/library/remesh/split_pattern.h"

namespace ml::csg {
namespace {

/// Appends the middles without repeats, and tells the number of each.
buffer<int> unite(const buffer<vec3f>& middles, buffer<vec3f>& points) {
    const long count = static_cast<long>(middles.size());
    buffer<int> order(count), number(count);
    std::iota(order.begin(), order.end(), 0);
    const auto place = [&](int i) { return std::tie(middles[i].x, middles[i].y, middles[i].z); };
    // Equal places end up side by side, and the index breaks ties to keep the order repeatable.
    alg::parallel_sort(order.begin(), order.end(),
                       [&](int a, int b) { return place(a) < place(b) || (!(place(b) < place(a)) && a < b); });
    for (long i = 0; i < count; ++i) {
        // Middles are compared with each other only, not with the old points. With 10 points
        // before and sorted middles P, P, Q, the numbers are 10, 10, 11.
        if (i == 0 || !(middles[order[i]] == middles[order[i - 1]])) points.push_back(middles[order[i]]);
        number[order[i]] = static_cast<int>(points.size()) - 1;
    }
    return number;
}

}  // namespace

long halve_edges(buffer<vec3f>& points, buffer<triangle_ids>& triangles,
                 const std::function<bool(long long, long long)>& isHalved, bool even) {
    const long count = static_cast<long>(triangles.size()), old = static_cast<long>(points.size());
    buffer<unsigned char> edges(count);
    buffer<int> firstMiddle(count), firstWhole(count), firstPart(count);
    alg::parallel_for(count, [&](long t) {
        int pattern = 0;
        // Bit k stands for the edge from corner k to the next. Pattern 5 halves edges 0 and 2 and
        // so needs two middles.
        for (int k = 0; k < 3; ++k) pattern |= isHalved(triangles[t][k], triangles[t][(k + 1) % 3]) << k;
        edges[t] = static_cast<unsigned char>(pattern);
        firstMiddle[t] = (pattern & 1) + (pattern >> 1 & 1) + (pattern >> 2);
        firstWhole[t] = pattern == 0;
        firstPart[t] = pattern == 0 ? 0 : split_pattern(pattern).count;
    });
    const long middleCount = alg::exclusive_sum(firstMiddle.data(), count);
    // Nothing has been changed up to here, so the input stays as it was.
    if (middleCount == 0) return 0;
    const long whole = alg::exclusive_sum(firstWhole.data(), count);
    const long parts = alg::exclusive_sum(firstPart.data(), count);

    buffer<vec3f> middles(middleCount);
    alg::parallel_for(count, [&](long t) {
        for (int k = 0, place = firstMiddle[t]; k < 3; ++k)
            if (edges[t] >> k & 1)
                middles[place++] = (points[triangles[t][k]] + points[triangles[t][(k + 1) % 3]]) * 0.5f;
    });
    const buffer<int> number = unite(middles, points);

    buffer<triangle_ids> divided(whole + parts);
    alg::parallel_for(count, [&](long t) {
        if (edges[t] == 0) {
            divided[firstWhole[t]] = triangles[t];
            return;
        }
        // The middle of edge k is always number 3 + k; slots of whole edges stay 0 and unused.
        long long ids[6] = {triangles[t][0], triangles[t][1], triangles[t][2], 0, 0, 0};
        for (int k = 0, place = firstMiddle[t]; k < 3; ++k)
            if (edges[t] >> k & 1) ids[3 + k] = number[place++];
        const auto length = [&](int a, int b) { return distance2(vec3d(points[ids[a]]), vec3d(points[ids[b]])); };
        // Two halved edges leave a quadrilateral. For pattern 3 its corners are 0, 3, 4, 2, and
        // the diagonals 4-0 and 3-2 are compared; a tie isn't turned.
        const bool turned =
            even && ((edges[t] == 3 && length(4, 0) < length(3, 2)) || (edges[t] == 5 && length(3, 2) < length(5, 1)) ||
                     (edges[t] == 6 && length(1, 5) < length(0, 4)));
        // Places were counted with the unturned pattern, so a turned one must have as many
        // triangles.
        const split_triangles& pattern = split_pattern(edges[t], turned);
        for (int i = 0; i < pattern.count; ++i)
            for (int k = 0; k < 3; ++k) divided[whole + firstPart[t] + i][k] = ids[pattern.corners[i][k]];
    });
    triangles.swap(divided);
    return static_cast<long>(points.size()) - old;
}

}  // namespace ml::csg
