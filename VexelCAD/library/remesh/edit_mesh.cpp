/*
 * Builds the links of a triangle mesh from its corners and packs the mesh after removals. The
 * constructor copies the input and sets the flags that come from outside, then connect() derives
 * twins, fan starts and the remaining flags. There, sides are counted, filed and sorted by lower
 * point, paired into twins, and only then can fans be chosen and walked, as the walk follows
 * twins. compact() gets new numbers from running sums and carries every array over to them.
 */
#include "VexelCAD/library/remesh/edit_mesh.h"

#include <algorithm>
#include <atomic>
#include <cmath>

#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/remesh/filter.h"

namespace ml::csg {
namespace {

/// One side of a triangle, filed under its lower point.
struct side {
    int other, corner;
    // Sorting by `other` brings the sides of one edge together; `corner` breaks ties, so the order
    // doesn't depend on which thread filed first.
    auto operator<=>(const side&) const = default;
};

}  // namespace

edit_mesh::edit_mesh(std::span<const vec3f> places, std::span<const triangle_ids> triangles,
                     std::span<const unsigned char> protection)
    : mask(protection.begin(), protection.end()) {
    points.resize(places.size());
    alg::parallel_copy(places.data(), static_cast<long>(places.size()), points.data());
    corners.resize(3 * triangles.size());
    alg::parallel_for(static_cast<long>(triangles.size()), [&](long t) {
        for (int k = 0; k < 3; ++k) corners[3 * t + k] = static_cast<int>(triangles[t][k]);
    });
    flags.resize(places.size());
    alg::parallel_for(static_cast<long>(places.size()), [&](long i) {
        // The mask may be shorter than the points; those beyond its end aren't locked.
        flags[i] = i < static_cast<long>(mask.size()) && mask[i] ? locked : 0;
        if (!std::isfinite(length2(places[i]))) flags[i] |= undefined;
    });
    connect();
}

// No triangle may be dead here, since its corners of -1 would be used as indices; compact() drops
// such triangles.
void edit_mesh::connect() {
    const long sides = static_cast<long>(corners.size()), count = point_count();
    buffer<int> begin(count + 1), degree(count), filled(count);
    alg::parallel_fill(begin, 0);
    alg::parallel_fill(degree, 0);
    const auto lower = [&](long c) { return std::min(corners[c], target(static_cast<int>(c))); };
    alg::parallel_for(sides, [&](long c) {
        std::atomic_ref(begin[lower(c)]).fetch_add(1, std::memory_order_relaxed);
        std::atomic_ref(degree[corners[c]]).fetch_add(1, std::memory_order_relaxed);
    });
    alg::exclusive_sum(begin.data(), count + 1);
    // `filled` moves on as sides are filed, while `begin` must keep the bounds of each point's
    // list.
    alg::parallel_copy(begin.data(), count, filled.data());
    buffer<side> filed(sides);
    alg::parallel_for(sides, [&](long c) {
        const int low = lower(c), place = std::atomic_ref(filled[low]).fetch_add(1, std::memory_order_relaxed);
        filed[place] = {std::max(corners[c], target(static_cast<int>(c))), static_cast<int>(c)};
    });

    twin.resize(sides);
    start.resize(count);
    alg::parallel_for(count, [&](long i) {
        start[i] = -1;
        // Only flags that the links don't determine are kept; boundary and tangled are found anew
        // below.
        flags[i] &= removed | locked | undefined | crease | corner;
        side* const first = filed.data() + begin[i];
        side* const last = filed.data() + begin[i + 1];
        std::sort(first, last);
        for (side *s = first, *end; s != last; s = end) {
            for (end = s + 1; end != last && end->other == s->other;) ++end;
            // Twins must be exactly two sides that start at different points, so run opposite
            // ways, and belong to different triangles.
            const bool pair =
                end - s == 2 && corners[s[0].corner] != corners[s[1].corner] && s[0].corner / 3 != s[1].corner / 3;
            // A lone side is Open, unless it runs from a point to itself. That, three or more
            // sides, or two that run the same way are Tangled.
            for (side* e = s; e != end; ++e)
                twin[e->corner] = pair ? (e == s ? s[1] : s[0]).corner : end - s == 1 && s->other != i ? Open : Tangled;
        }
    });
    // A fan starts at its boundary edge, so that turning around the point meets all of it.
    alg::parallel_for(sides, [&](long c) {
        std::atomic_ref<int> at(start[corners[c]]);
        // A corner whose edge has no twin wins, then the lowest number, so the result is the same
        // in any thread order. Of 7 and 12 with twins and 20 without, 20 is chosen.
        const auto better = [&](int old) {
            if (old < 0) return true;
            const bool open = twin[c] < 0, wasOpen = twin[old] < 0;
            return open != wasOpen ? open : c < old;
        };
        // A failed exchange loads the rival into `old`, which is then judged again.
        for (int old = at.load(std::memory_order_relaxed); better(old);)
            if (at.compare_exchange_weak(old, static_cast<int>(c), std::memory_order_relaxed)) break;
    });
    alg::parallel_for(count, [&](long i) {
        int found = 0, last = -1;
        around(static_cast<int>(i), [&](int c) {
            ++found;
            last = prev(c);
            if (twin[c] == Tangled || twin[last] == Tangled) flags[i] |= tangled;
        });
        // The walk meets one fan only. A point where fans of 3 and 4 triangles touch has degree 7
        // but finds fewer, so it is tangled. An unused point has 0 of both and stays unmarked.
        if (found != degree[i]) flags[i] |= tangled;
        if (last >= 0 && twin[last] < 0) flags[i] |= boundary;
    });
}

buffer<int> edit_mesh::compact() {
    const long count = point_count();
    buffer<int> moved(count);
    alg::parallel_for(count, [&](long i) { moved[i] = flags[i] & removed ? 0 : 1; });
    const int left = alg::exclusive_sum(moved.data(), count);
    // The sum gives removed points a number too, so they are marked only now: kept, removed, kept
    // goes from 1, 0, 1 over 0, 1, 1 to 0, -1, 1.
    alg::parallel_for(count, [&](long i) {
        if (flags[i] & removed) moved[i] = -1;
    });
    keep_moved(points, moved, left);
    // From here on the flags follow the new numbers, and `moved` alone tells which old points were
    // removed.
    keep_moved(flags, moved, left);
    if (!mask.empty()) keep_moved(mask, moved, left);
    if (!home.empty()) keep_moved(home, moved, left);
    if (!facing.empty()) keep_moved(facing, moved, left);
    if (channels) keep_moved(values, moved, left, channels);

    buffer<int> renumbered(triangle_count());
    alg::parallel_for(triangle_count(), [&](long t) { renumbered[t] = is_dead(static_cast<int>(t)) ? 0 : 1; });
    const int kept = alg::exclusive_sum(renumbered.data(), static_cast<long>(renumbered.size()));
    buffer<int> newCorners(3L * kept), newTwin(3L * kept), newStart(left);
    buffer<unsigned char> newSharp(sharp.empty() ? 0 : 3L * kept);
    // A corner keeps its position in its triangle: if triangle 5 becomes 3, corner 16 becomes 10.
    // Negative marks pass unchanged. Live triangles must not link to dead ones, whose entry in
    // `renumbered` belongs to another triangle.
    const auto corner = [&](int c) { return c < 0 ? c : 3 * renumbered[c / 3] + c % 3; };
    alg::parallel_for(triangle_count(), [&](long t) {
        if (is_dead(static_cast<int>(t))) return;
        for (int k = 0; k < 3; ++k) {
            newCorners[3L * renumbered[t] + k] = moved[corners[3 * t + k]];
            newTwin[3L * renumbered[t] + k] = corner(twin[3 * t + k]);
            if (!sharp.empty()) newSharp[3L * renumbered[t] + k] = sharp[3 * t + k];
        }
    });
    alg::parallel_for(count, [&](long i) {
        if (moved[i] >= 0) newStart[moved[i]] = corner(start[i]);
    });
    corners.swap(newCorners);
    twin.swap(newTwin);
    sharp.swap(newSharp);
    start.swap(newStart);
    return moved;
}

}  // namespace ml::csg
