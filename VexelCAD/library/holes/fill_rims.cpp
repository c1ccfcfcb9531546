/*
 * Closes the rims of a surface with fillings, joins them with the surface into one mesh and deals
 * with places where fillings pass through something. fill_rims drives it: it fills the rims in
 * parallel, merges, looks for crossings, tries the other shape on entangled rims, then shifts the
 * fillings' own points for a few rounds. Surface points and triangles keep their indices
 * throughout and those of fillings follow, so comparing an index with the surface's count tells
 * the two apart. What still crosses is reported in the result, as a flag and a list of spikes.
 * is_sealed is a separate check on a merged mesh.
 */
#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <numeric>
#include <optional>
#include <set>

#include "VexelCAD/library/holes/fill_rim.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/remesh/crossings.h"

namespace ml::holes {

merged merge(const surface& s, std::span<const filling> fillings) {
    merged all{{s.points.begin(), s.points.end()}, {s.triangles.begin(), s.triangles.end()}, {}, {}, false};
    const long long given = static_cast<long long>(s.points.size());
    for (std::size_t i = 0; i < fillings.size(); ++i) {
        // Each filling numbers its own points from the surface's point count on, as if it were the
        // only one, so they have to move past the points of earlier fillings. With 100 surface
        // points and a first filling that brings 5, the second filling's index 100 becomes 105.
        // The shift must be taken before this filling's points are inserted.
        const long long shift = static_cast<long long>(all.points.size()) - given;
        all.points.insert(all.points.end(), fillings[i].points.begin(), fillings[i].points.end());
        for (const auto& t : fillings[i].triangles) {
            triangle_ids ids;
            for (int k = 0; k < 3; ++k) ids[k] = t[k] < given ? t[k] : t[k] + shift;
            all.triangles.push_back(ids);
            // One entry per filling triangle, so the owner of merged triangle t is found at t
            // minus the surface's triangle count.
            all.owners.push_back(static_cast<int>(i));
        }
    }
    return all;
}

// Looks only at edges that filling triangles use; open edges elsewhere on the surface don't
// matter. Each must have two triangles in all: two of the fillings inside a filling, or one of
// them and one of the surface along a rim.
bool is_sealed(const surface& s, const merged& all) {
    std::vector<std::pair<long long, long long>> edges;
    for (std::size_t t = s.triangles.size(); t < all.triangles.size(); ++t)
        for (int k = 0; k < 3; ++k) edges.push_back(std::minmax(all.triangles[t][k], all.triangles[t][(k + 1) % 3]));
    std::ranges::sort(edges);
    const auto given = static_cast<long long>(s.points.size());
    // Sorting has put equal edges side by side, so each run from i to end is one edge and its
    // length is the number of filling triangles there.
    for (std::size_t i = 0, end; i < edges.size(); i = end) {
        for (end = i + 1; end < edges.size() && edges[end] == edges[i];) ++end;
        const auto [a, b] = edges[i];
        // The pair is ordered, so b below the count means that both ends are surface points. An
        // edge with a filling's own point can't have surface triangles.
        const int own = b < given ? s.triangles_at(static_cast<int>(a), static_cast<int>(b)) : 0;
        if (own + static_cast<int>(end - i) != 2) return false;
    }
    return true;
}

namespace {

/// Which cells of a coarse grid are marked. Running sums, which may wrap around, tell it for any box in one step.
class marked_cells {
public:
    using place = std::array<short, 3>;
    // Both corners belong to the box. Cells are stored one place further on, so that a box
    // starting at cell 0 still has an entry before it. All marking has to come before count, and
    // count before any.
    void mark(const place& low, const place& high) {
        for (int x = low[0]; x <= high[0]; ++x)
            for (int y = low[1]; y <= high[1]; ++y)
                for (int z = low[2]; z <= high[2]; ++z) m_counts[at(x + 1, y + 1, z + 1)] = 1;
    }
    void count() {
        // One pass per axis turns marks into sums. The passes for y and z run on from the end of
        // one row into the next, which adds the same amount to that whole row; the differences in
        // any cancel it again.
        for (const int step : {at(1, 0, 0), at(0, 1, 0), at(0, 0, 1)})
            for (std::size_t i = static_cast<std::size_t>(step); i < m_counts.size(); ++i)
                m_counts[i] += m_counts[i - static_cast<std::size_t>(step)];
    }
    bool any(const place& low, const place& high) const {
        // Takes the difference along z first, then along y at the same x, then along x, which
        // leaves the number of marked cells in the box. It is at most 32 * 32 * 32 = 32768, so it
        // comes out right even if the unsigned sums have wrapped.
        const auto below = [&](int x, int y) { return m_counts[at(x, y, high[2] + 1)] - m_counts[at(x, y, low[2])]; };
        return below(high[0] + 1, high[1] + 1) - below(low[0], high[1] + 1) - below(high[0] + 1, low[1]) +
                   below(low[0], low[1]) !=
               0;
    }
    static constexpr int Cells = 32;

private:
    static int at(int x, int y, int z) { return (x * (Cells + 1) + y) * (Cells + 1) + z; }
    std::vector<unsigned> m_counts = std::vector<unsigned>((Cells + 1) * (Cells + 1) * (Cells + 1));
};

/// The triangles of the surface that lie near fillings: all that these can touch.
struct surroundings {
    surroundings(const surface& s, const merged& all) {
        constexpr int Last = marked_cells::Cells - 1;
        using place = marked_cells::place;
        box3f room;
        for (const vec3f& p : all.points) room.add(p);
        const vec3f size = room.max - room.min;
        // Cells run from 0 to 30 along the longest extent, which leaves the last one free for the
        // margin. At an extent of 60 the scale is 0.5, and a point 7 from the low end falls in
        // cell 3. The tiny lower bound avoids a division by zero when all points coincide.
        const float scale = (Last - 1) / std::max({size.x, size.y, size.z, 1e-30f});
        std::vector<place> at(all.points.size());
        std::ranges::transform(all.points, at.begin(), [&](const vec3f& p) {
            place own;
            for (int axis = 0; axis < 3; ++axis) own[axis] = static_cast<short>((p[axis] - room.min[axis]) * scale);
            return own;
        });
        const auto cells = [&](const triangle_ids& t, int margin) {
            const place &a = at[t[0]], &b = at[t[1]], &c = at[t[2]];
            std::pair<place, place> box;
            for (int axis = 0; axis < 3; ++axis) {
                const auto [low, high] = std::minmax({a[axis], b[axis], c[axis]});
                box.first[axis] = static_cast<short>(std::max(0, low - margin));
                box.second[axis] = static_cast<short>(std::min(Last, high + margin));
            }
            return box;
        };
        marked_cells marked;
        for (std::size_t t = s.triangles.size(); t < all.triangles.size(); ++t) {
            // The extra cell on each side keeps surface triangles that are close without touching
            // yet. fill_rims goes on using this tree after fillings have changed shape or moved.
            const auto [low, high] = cells(all.triangles[t], 1);
            marked.mark(low, high);
        }
        marked.count();
        std::vector<triangle_ids> near;
        for (int t = 0; t < static_cast<int>(s.triangles.size()); ++t) {
            const auto [low, high] = cells(s.triangles[t], 0);
            if (!marked.any(low, high)) continue;
            // The tree counts only the kept triangles, so ids leads from a position in it back to
            // the surface's triangle.
            ids.push_back(t);
            near.push_back(s.triangles[t]);
        }
        tree = rtree::triangles(s.points, near);
    }
    rtree::triangles tree;
    std::vector<int> ids;  ///< of the tree's triangles
};

/// Where fillings pass through something.
struct tangle {
    // The first is a filling's triangle, the second a triangle of the surface or of a filling,
    // both as merged indices.
    std::vector<std::pair<int, int>> pairs;
    std::vector<int> deep;  ///< for each rim, how often that is away from any rim
    std::set<int> spikes;   ///< triangles of the mesh near a rim
    std::set<int> spiked;   ///< these rims
};

tangle find_tangle(const surface& s, const surroundings& tree, const merged& all, int rims,
                   const std::vector<char>& nearRim, Job& job) {
    const int given = static_cast<int>(s.triangles.size());
    tangle found;
    found.deep.resize(rims);
    found.pairs = csg::find_crossings(all.points, all.triangles, given, &tree.tree, job, tree.ids);
    for (const auto& [a, b] : found.pairs) {
        const int rim = all.owners[a - given];
        // One corner on a triangle that touches a rim is enough. Such crossings are put down to
        // the surface triangle and not counted as deep, so they don't make fill_rims try the other
        // shape.
        if (b < given && std::ranges::any_of(all.triangles[b], [&](long long p) { return nearRim[p] != 0; })) {
            found.spikes.insert(b);
            found.spiked.insert(rim);
            continue;
        }
        ++found.deep[rim];
        // Both fillings are charged when two of them cross; a filling that crosses itself counts
        // twice.
        if (b >= given) ++found.deep[all.owners[b - given]];
    }
    return found;
}

/// How far a triangle reaches to either side of another's plane, the shorter way.
double reach(const merged& all, int triangle, int other) {
    const auto& [a, b, c] = all.triangles[other];
    const vec3d from(all.points[a]), normal = cross(vec3d(all.points[b]) - from, vec3d(all.points[c]) - from);
    // Heights of 3, 1 and -0.5 give 3 above and 0.5 below, so the reach is 0.5. A triangle wholly
    // on one side gives 0, as does another triangle without area, whose normal is zero.
    double above = 0, below = 0;
    for (const long long p : all.triangles[triangle]) {
        const double height = dot(vec3d(all.points[p]) - from, normal) / std::max(length(normal), 1e-30);
        above = std::max(above, height);
        below = std::max(below, -height);
    }
    return std::min(above, below);
}

/// A filling's own point that is in the way.
struct loose_point {
    std::vector<int> around;     ///< its triangles
    std::vector<vec3f> choices;  ///< where it could go
};

/// Places off the plane of what the triangles pass through, and straight on from the rim.
void add_choices(const merged& all, long long points, int passing, int passed,
                 std::map<long long, loose_point>& loose) {
    const auto& [p, q, r] = all.triangles[passed];
    const vec3f middle = (all.points[p] + all.points[q] + all.points[r]) / 3.f;
    const vec3f n = cross(all.points[q] - all.points[p], all.points[r] - all.points[p]);
    // The root of twice the triangle's area, a length that makes the steps fit its size: legs of 2
    // and 2 give 2, and steps of 0.3, 0.8 and 1.6.
    const float size = std::sqrt(length(n));
    vec3f rim;
    int onRim = 0;
    for (const long long v : all.triangles[passing])
        if (v < points) {
            rim += all.points[v];
            ++onRim;
        }
    const vec3f from = rim / static_cast<float>(std::max(onRim, 1));
    for (const long long v : all.triangles[passing]) {
        // Surface points are fixed; only a filling's own points may move.
        if (v < points) continue;
        std::vector<vec3f>& choices = loose[v].choices;
        for (const float step : {0.15f, 0.4f, 0.8f}) {
            // The side of the plane that is free isn't known here, so both are offered and settle
            // counts which is better.
            for (const float side : {-step, step}) choices.push_back(all.points[v] + normalized(n) * (side * size));
            // Starts at the mean of the triangle's surface corners and leads away from the middle
            // of what it passes through.
            if (onRim > 0) choices.push_back(from + normalized(from - middle) * (step * size));
        }
    }
}

box3f box_of(const merged& all, int triangle) {
    box3f box;
    for (const long long p : all.triangles[triangle]) box.add(all.points[p]);
    return box;
}

/// Moves the point to the first place where fewest of its triangles pass through something.
void settle(merged& all, long long id, const loose_point& point, std::span<const int> near) {
    std::vector<box3f> boxes;
    for (const int other : near) boxes.push_back(box_of(all, other));
    // Really moves the point in the mesh, since the crossing test reads the points from there, and
    // leaves it at p. Counting stops once most is reached, as such a place can't win any more.
    const auto count = [&](const vec3f& p, int most) {
        all.points[id] = p;
        box3f room;
        for (const int t : point.around) {
            room.add(box_of(all, t));
            // Its own triangles move with it.
            for (std::size_t i = 0; i < near.size(); ++i)
                if (near[i] == t) boxes[i] = box_of(all, t);
        }
        int sum = 0;
        for (std::size_t i = 0; i < near.size() && sum < most; ++i)
            if (boxes[i].overlaps(room))
                for (const int t : point.around)
                    sum += near[i] != t && csg::triangles_cross(all.points, all.triangles[t], all.triangles[near[i]]);
        return sum;
    };
    vec3f chosen = all.points[id];
    int best = count(chosen, std::numeric_limits<int>::max());
    for (const vec3f& p : point.choices) {
        if (best == 0) break;
        // Only a strictly smaller count wins, so the point stays where it is unless a choice is
        // better, and earlier choices win ties.
        if (const int there = count(p, best); there < best) {
            best = there;
            chosen = p;
        }
    }
    // The last place tried is still in the mesh, and it need not be the best one.
    all.points[id] = chosen;
}

void move_away(const surface& s, const surroundings& tree, const tangle& found, merged& all) {
    const int given = static_cast<int>(s.triangles.size());
    std::map<long long, loose_point> loose;
    for (const auto& [a, b] : found.pairs) {
        add_choices(all, static_cast<long long>(s.points.size()), a, b, loose);
        // When two fillings cross, points of either may give way, so the second triangle's points
        // get choices too.
        if (b >= given) add_choices(all, static_cast<long long>(s.points.size()), b, a, loose);
    }
    for (int t = given; t < static_cast<int>(all.triangles.size()); ++t)
        for (const long long v : all.triangles[t])
            if (const auto it = loose.find(v); it != loose.end()) it->second.around.push_back(t);
    // Holds the filling triangles alone, so its results need the surface's triangle count added to
    // become merged indices.
    const rtree::triangles own(all.points, std::span(all.triangles).subspan(given));
    for (const auto& [id, point] : loose) {
        // Covers the point's triangles as they are and every place it may go. A triangle with its
        // corner moved to a choice still lies inside, so one search finds the candidates for all
        // choices.
        box3f room;
        for (const int t : point.around)
            for (const long long q : all.triangles[t]) room.add(all.points[q]);
        for (const vec3f& p : point.choices) room.add(p);
        std::vector<int> near;
        for (const int t : tree.tree.overlapping(room)) near.push_back(tree.ids[t]);
        for (const int t : own.overlapping(room)) near.push_back(t + given);
        // Points are settled in turn, and the new place is in the mesh when the next one is
        // counted.
        settle(all, id, point, near);
    }
}

}  // namespace

Result<merged> fill_rims(const surface& mesh, const topology::id_lists& rims, std::vector<filling_options> options,
                         Job& job) {
    std::vector<char> visits(mesh.points.size(), 0);
    bool touch = false;
    // A point that turns up twice, in two rims or in one, is where rims touch. The next line turns
    // the counts into flags, which fill_rim gets with the copied surface.
    for (const int p : rims.ids) touch |= ++visits[p] > 1;
    for (char& n : visits) n = n > 1;
    surface s = mesh;
    if (touch) s.touching = visits;
    std::vector<char> nearRim(s.points.size(), 0);
    // Marks all corners of the triangles around rim points, so the flags reach one edge beyond the
    // rims.
    for (const int p : rims.ids)
        for (const int t : s.around[p])
            for (const long long q : s.triangles[t]) nearRim[q] = 1;
    std::vector<std::optional<Failure>> failures(rims.size());
    const auto fill = [&](std::vector<filling>& fillings, const auto& wanted) {
        // Each task writes only the entries of its own rim, so no lock is needed.
        alg::parallel_for(
            rims.size(),
            [&](long i) {
                if (!wanted(i)) return;
                if (auto one = fill_rim(s, rims[static_cast<int>(i)], options[i], job))
                    fillings[i] = std::move(*one);
                else
                    failures[i] = std::move(one.error());
            },
            1);
    };
    std::vector<filling> fillings(rims.size());
    fill(fillings, [](long) { return true; });
    // Comes before the failures, so that a cancelled job is reported as cancelled and not as a rim
    // that failed.
    if (job.IsCancelled()) return Cancelled();
    for (const auto& failure : failures)
        if (failure) return tl::unexpected(*failure);
    merged all = merge(s, fillings);
    const surroundings tree(s, all);
    tangle found = find_tangle(s, tree, all, rims.size(), nearRim, job);
    const auto entangled = [deep = found.deep](long i) { return deep[i] > 0; };
    if (std::ranges::any_of(found.deep, [](int n) { return n > 0; })) {
        // The other shape may get by.
        for (filling_options& o : options) o.how = o.how == shape::curved ? shape::taut : shape::curved;
        // Starts as a copy, so rims that aren't entangled, or whose other shape fails, keep their
        // first filling. That is why failures of this second pass aren't looked at.
        std::vector<filling> others = fillings;
        fill(others, entangled);
        if (job.IsCancelled()) return Cancelled();
        const tangle second = find_tangle(s, tree, merge(s, others), rims.size(), nearRim, job);
        // A rim changes only if its other shape has fewer deep crossings; ties keep the first. The
        // mix chosen here was in neither of the two tests, so it is merged and searched afresh.
        for (int i = 0; i < rims.size(); ++i)
            if (second.deep[i] < found.deep[i]) fillings[i] = std::move(others[i]);
        all = merge(s, fillings);
        found = find_tangle(s, tree, all, rims.size(), nearRim, job);
    }
    // Rough surfaces graze what hangs on them closely.
    constexpr int Moves = 3;
    constexpr std::size_t Many = 300;
    // Moving points pays only for a few crossings: with none there is nothing to do, and from 300
    // on the fillings stay as they are.
    for (int i = 0; i < Moves && !found.pairs.empty() && found.pairs.size() < Many; ++i) {
        if (job.IsCancelled()) return Cancelled();
        move_away(s, tree, found, all);
        found = find_tangle(s, tree, all, rims.size(), nearRim, job);
    }
    if (job.IsCancelled()) return Cancelled();  // then crossings may have stayed unseen
    constexpr double Graze = 0.2;               // mm
    all.crossing = std::ranges::any_of(found.pairs, [&](const auto& pair) {
        const auto [a, b] = pair;
        // Both triangles must reach more than the limit through each other's plane. Reaches of 1.5
        // and 0.1 count as grazing and don't set the flag.
        return !found.spikes.contains(b) && std::min(reach(all, a, b), reach(all, b, a)) > Graze;
    });
    // Where there is one spike there are more.
    for (const int rim : found.spiked)
        for (const int p : rims[rim])
            if (s.around[p].size() == 1) found.spikes.insert(s.around[p][0]);
    all.spikes.assign(found.spikes.begin(), found.spikes.end());
    return all;
}

}  // namespace ml::holes
