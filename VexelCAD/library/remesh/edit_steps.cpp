#include <algorithm>
#include <vector>

#include "VexelCAD/library/remesh/edit_mesh.h"

namespace ml::csg {

int edit_mesh::find_edge(int a, int b) const {
    int found = -1;
    around(a, [&](int c) {
        if (target(c) == b) found = c;
        if (const int p = prev(c); corners[p] == b && twin[p] < 0) found = p;
    });
    return found;
}

bool edit_mesh::can_collapse(int c, int from) const {
    const int to = corners[c] + target(c) - from, across = twin[c];
    if (is_held(from) || flags[to] & (tangled | undefined) || across < Open) return false;
    if (across >= 0 && (flags[from] & boundary) && (flags[to] & boundary)) return false;
    for (const int side : {c, across}) {
        if (side < 0) continue;
        const int a = twin[next(side)], b = twin[prev(side)];
        if (a < 0 && b < 0) return false;                                // the last triangle of its third point
        if (a >= 0 && b >= 0 && twin[prev(a)] == next(b)) return false;  // so is a pair that would fold together
        if (!sharp.empty() && sharp[next(side)] && sharp[prev(side)]) return false;  // two creases would become one
    }
    // The two ends may share no more neighbours than the points opposite the edge.
    thread_local std::vector<int> mine;
    mine.clear();
    neighbours(from, [&](int i) { mine.push_back(i); });
    int shared = 0;
    neighbours(to, [&](int i) { shared += std::find(mine.begin(), mine.end(), i) != mine.end(); });
    return shared == (across < 0 ? 1 : 2);
}

void edit_mesh::collapse(int c, int from) {
    const int to = corners[c] + target(c) - from, across = twin[c];
    around(from, [&](int k) { corners[k] = to; });
    int anchor = -1;
    for (const int side : {c, across}) {
        if (side < 0) continue;
        const int n = next(side), p = prev(side), a = twin[n], b = twin[p], opposite = corners[p];
        if (a >= 0) twin[a] = b;
        if (b >= 0) twin[b] = a;
        if (!sharp.empty()) {
            const unsigned char either = sharp[n] | sharp[p];
            if (a >= 0) sharp[a] = either;
            if (b >= 0) sharp[b] = either;
        }
        if (start[opposite] == p) start[opposite] = a >= 0 ? a : next(b);
        // Of the triangle's two neighbours, one has a corner at the merged point on this side.
        if (side == c) anchor = a >= 0 ? next(a) : b;
        corners[side] = corners[n] = corners[p] = -1;
    }
    // Turn back to where the fan starts.
    int first = anchor;
    while (twin[first] >= 0) {
        first = next(twin[first]);
        if (first == anchor) break;
    }
    start[to] = first;
    start[from] = -1;
    flags[to] |= flags[from] & boundary;
    flags[from] |= removed;
}

bool edit_mesh::can_flip(int c) const {
    const int across = twin[c];
    if (across < 0 || (!sharp.empty() && sharp[c])) return false;
    const int a = corners[prev(c)], b = corners[prev(across)];
    if (a == b) return false;
    bool joined = false;
    neighbours(a, [&](int i) { joined |= i == b; });
    return !joined;
}

void edit_mesh::flip(int c) {
    // Triangles (A, B, C) and (B, A, D) become (D, B, C) and (C, A, D); B-C and A-D keep their corners.
    const int d = twin[c], c1 = next(c), c2 = prev(c), d1 = next(d), d2 = prev(d);
    const int A = corners[c], B = corners[d], C = corners[c2], D = corners[d2];
    const int outerCA = twin[c2], outerDB = twin[d2];
    corners[c] = D;
    corners[d] = C;
    const auto join = [&](int x, int y) {
        twin[x] = y;
        if (y >= 0) twin[y] = x;
    };
    if (!sharp.empty()) {
        sharp[c] = sharp[d2];
        sharp[d] = sharp[c2];
        sharp[c2] = sharp[d2] = 0;
    }
    join(c, outerDB);
    join(d, outerCA);
    join(c2, d2);
    if (start[A] == c) start[A] = d1;
    if (start[B] == d) start[B] = c1;
    if (start[C] == c2) start[C] = d;
    if (start[D] == d2) start[D] = c;
}

}  // namespace ml::csg
