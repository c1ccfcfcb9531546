/*
 * Thins out what a boolean leaves behind: triangles with almost no height go, by merging the ends
 * of a short side or turning a long one, and then needless new points inside flat areas go too.
 * remove_slivers picks the triangles, and sliver_remover copies them with their surroundings into
 * an edit_mesh, works there and writes the corners back. A worklist drives the repair, and a
 * change puts the triangles it reshaped back on that list. Points keep their coordinates
 * throughout; only the triangles' corners change, and which triangles are dead.
 */
#include "VexelCAD/library/boolean/slivers.h"

#include "VexelCAD/library/ml/ranges.h"
#include "VexelCAD/library/remesh/edit_mesh.h"

namespace ml::csg {
namespace {

struct shape {
    int longest;  ///< the side, by the corner that it starts from
    int shortest;
    double length2, height2;  ///< of the shortest side, and over the longest one

    explicit shape(const std::array<vec3f, 3>& at) {
        std::array<double, 3> sides;
        // Squared lengths, in double. Side k runs from corner k to the next one, so its index can
        // be added to 3 * triangle to get the edit mesh's corner.
        for (int k = 0; k < 3; ++k) sides[k] = length2_of(vec3d(at[(k + 1) % 3]) - vec3d(at[k]));
        longest = static_cast<int>(std::max_element(sides.begin(), sides.end()) - sides.begin());
        shortest = static_cast<int>(std::min_element(sides.begin(), sides.end()) - sides.begin());
        length2 = sides[shortest];
        const vec3d a(at[0]);
        // The cross product's length is twice the area, and that over the longest side is the
        // height. For (0,0,0), (4,0,0), (1,1,0) this gives 16 / 16 = 1. Three equal points get 0
        // and so count as a sliver, without a division by zero.
        height2 = sides[longest] > 0 ? length2_of(cross(vec3d(at[1]) - a, vec3d(at[2]) - a)) / sides[longest] : 0;
    }
    bool is_sliver() const { return height2 < Tiny * Tiny; }

private:
    // Needed under its own name, since the field length2 hides the free function length2 inside
    // this struct.
    static double length2_of(const vec3d& v) { return dot(v, v); }
};

/// Merges the ends of short sides, and turns the longest side of triangles that have none. Works on a copy of what lies
/// around them.
class sliver_remover {
public:
    sliver_remover(draft& result, std::span<const int> slivers) : m_result(result) {
        cut_out(slivers);
        // The worklist uses the copy's numbers. The search finds each sliver because its corners
        // are free, which puts it in m_around, and because m_around is ascending.
        for (const int t : slivers)
            m_left.push_back(
                static_cast<int>(std::lower_bound(m_around.begin(), m_around.end(), t) - m_around.begin()));
    }

    void run() {
        // Only triangles that are still slivers use up steps; a list of 3 allows 160. Once they
        // are spent, slivers leave the list unchanged, so the loop comes to an end.
        long steps = 20 * static_cast<long>(m_left.size()) + 100;  // slivers in a tangle could turn for ever
        std::vector<int> now;
        // What can't be mended waits for the next round, since a change nearby may make room for
        // it. A round without any change ends the loop.
        for (bool changed = true; changed;) {
            changed = false;
            now.swap(m_left);
            m_left.clear();
            for (const int triangle : now) {
                // The list may name a triangle twice, or one that a merge has removed since, so
                // its state and shape are read afresh.
                if (m_edit.is_dead(triangle)) continue;
                const shape s = look(triangle);
                if (!s.is_sliver() || --steps < 0) continue;
                if (mend(triangle, s))
                    changed = true;
                else
                    m_left.push_back(triangle);
            }
        }
        // Taking out one point can make it possible to take out its neighbour, hence more than one
        // round. This comes after the slivers, whose merging changes the fans that are tested
        // here.
        for (int round = 0; round < 3; ++round)
            for (int i = 0; i < m_edit.point_count(); ++i)
                if (m_ids[i] >= m_result.firstNew && !m_edit.is_held(i) && m_edit.start[i] >= 0) remove_flat(i);
        write();
    }

private:
    vec3d area(const vec3f& a, const vec3f& b, const vec3f& c) const {
        return cross(vec3d(b) - vec3d(a), vec3d(c) - vec3d(a));
    }

    /// Takes out a new point in the middle of a plane. Cuts make them only where surfaces nearly coincide.
    void remove_flat(int point) {
        const vec3f at = m_edit.points[point];
        const auto corner = [&](int c) { return m_edit.points[m_edit.corners[c]]; };
        if (m_edit.flags[point] & edit_mesh::boundary) return;
        vec3d up;
        // Sums the normals weighted by area, so that thin triangles in the fan hardly sway the
        // direction.
        m_edit.around(point, [&](int c) { up += area(at, corner(edit_mesh::next(c)), corner(edit_mesh::prev(c))); });
        if (!(length2(up) > 0)) return;
        up = up / length(up);
        bool flat = true;
        // Testing the next corner alone covers the whole ring, since in a closed fan each
        // neighbour is the next one of some triangle. The second test refuses fans that fold over.
        m_edit.around(point, [&](int c) {
            const vec3f next = corner(edit_mesh::next(c)), last = corner(edit_mesh::prev(c));
            flat = flat && std::abs(dot(vec3d(next) - vec3d(at), up)) < Tiny && dot(area(at, next, last), up) > 0;
        });
        if (!flat) return;
        int way = -1;
        // Looks for a neighbour onto which the point can move; the first that fits is taken. The
        // merge waits until the walk is over, because it changes the very fan being walked.
        m_edit.around(point, [&](int c) {
            const int to = m_edit.target(c);
            if (way >= 0 || !m_edit.can_collapse(c, point)) return;
            bool fits = true;
            m_edit.around(point, [&](int k) {
                const int next = m_edit.target(k), last = m_edit.corners[edit_mesh::prev(k)];
                // Triangles that contain the target vanish in the merge. The others get the target
                // in place of the point and must keep both height and direction.
                if (next == to || last == to) return;
                const shape left({m_edit.points[to], m_edit.points[next], m_edit.points[last]});
                fits = fits && !left.is_sliver() &&
                       dot(area(m_edit.points[to], m_edit.points[next], m_edit.points[last]), up) > 0;
            });
            if (fits) way = c;
        });
        if (way >= 0) m_edit.collapse(way, point);
    }

    /// The triangles up to two rings around; points that others use too stay as they are.
    void cut_out(std::span<const int> slivers) {
        const auto triangles = m_result.triangles;
        enum : unsigned char { far, reached, free };
        buffer<unsigned char> state(m_result.points.size());
        alg::parallel_fill(state, far);
        // A free point may change, which is right only if all its triangles are in the copy. So
        // the corners of the slivers are freed first, then those of every triangle touching them,
        // and m_around takes all that touch a free point.
        for (const int t : slivers)
            for (const long long p : triangles[t]) state[p] = free;
        const auto touching = [&] {
            return alg::parallel_transform_if<int>(
                static_cast<long>(triangles.size()),
                [&](long i) {
                    return std::ranges::any_of(triangles[i], [&](long long p) { return state[p] == free; });
                },
                [](long i) { return static_cast<int>(i); });
        };
        for (const int t : touching())
            for (const long long p : triangles[t]) state[p] = free;
        m_around = touching();
        // Corners left on the rim may have triangles outside the copy. They become held below.
        for (const int t : m_around)
            for (const long long p : triangles[t])
                if (state[p] == far) state[p] = reached;
        // Ascending order matters: a higher number in the copy is also a higher one in the result,
        // so mend can tell newer points from older ones.
        m_ids = alg::parallel_transform_if<int>(
            static_cast<long>(state.size()), [&](long i) { return state[i] != far; },
            [](long i) { return static_cast<int>(i); });
        // Filled only for points of the copy, which is enough because each corner of m_around is
        // free or reached.
        buffer<int> number(state.size());
        std::vector<vec3f> places(m_ids.size());
        std::vector<unsigned char> held(m_ids.size());
        alg::parallel_for(static_cast<long>(m_ids.size()), [&](long i) {
            number[m_ids[i]] = static_cast<int>(i);
            places[i] = m_result.points[m_ids[i]];
            held[i] = state[m_ids[i]] == reached;
        });
        std::vector<triangle_ids> own(m_around.size());
        alg::parallel_for(static_cast<long>(own.size()), [&](long i) {
            for (int k = 0; k < 3; ++k) own[i][k] = number[triangles[m_around[i]][k]];
        });
        m_edit = edit_mesh(places, own, held);
    }

    shape look(int triangle) const {
        const auto at = [&](int k) { return m_edit.points[m_edit.corners[3 * triangle + k]]; };
        return shape({at(0), at(1), at(2)});
    }

    bool mend(int triangle, const shape& s) {
        const int side = 3 * triangle + s.shortest;
        // A short side is merged or left for later, but never turned in the same call. Both ends
        // are noted first, because the merge changes the corners.
        if (s.length2 < Tiny * Tiny) {
            const int low = std::min(m_edit.corners[side], m_edit.target(side));
            const int high = std::max(m_edit.corners[side], m_edit.target(side));
            for (const int from : {high, low}) {  // the newer point goes first
                if (!m_edit.can_collapse(side, from)) continue;
                m_edit.collapse(side, from);
                // All triangles around the point that remains may have changed shape, so they are
                // checked again.
                m_edit.around(from == high ? low : high, [&](int c) { m_left.push_back(c / 3); });
                return true;
            }
            return false;
        }
        const int across = 3 * triangle + s.longest, other = m_edit.twin[across];
        if (other < 0) return false;
        // These are the four points of the two triangles. The copy may lack some triangles of a
        // held point, so it can't tell whether the new side already exists there.
        for (const int c : {across, other, edit_mesh::prev(across), edit_mesh::prev(other)})
            if (m_edit.is_held(m_edit.corners[c])) return false;
        if (!m_edit.can_flip(across) || !improves(across, other)) return false;
        m_edit.flip(across);
        m_left.push_back(triangle);
        m_left.push_back(other / 3);
        return true;
    }

    /// Whether turning the side leaves triangles with more height, on the same side of the surface.
    bool improves(int c, int other) const {
        // For a = (0,0), b = (4,0), tip = (2,0), far = (2,-2) the squared heights are 0 and 4 now,
        // and 2 and 2 after turning, so the lower one rises from 0 to 2. The comparison is strict,
        // since equal heights would let a side turn back and forth.
        const auto at = [&](int corner) { return m_edit.points[m_edit.corners[corner]]; };
        const vec3f a = at(c), b = at(other), tip = at(edit_mesh::prev(c)), far = at(edit_mesh::prev(other));
        const shape first({a, far, tip}), second({far, b, tip}), beyond({b, a, far});
        return std::min(first.height2, second.height2) > std::min(look(c / 3).height2, beyond.height2);
    }

    void write() {
        for (int i = 0; i < m_edit.triangle_count(); ++i) {
            if (m_edit.is_dead(i)) {
                m_result.drop(m_around[i]);
                continue;
            }
            // Corners go back through m_ids to the result's numbers; triangle i of the copy
            // returns to its old place.
            for (int k = 0; k < 3; ++k) m_result.triangles[m_around[i]][k] = m_ids[m_edit.corners[3 * i + k]];
        }
        m_result.forget_dead();
    }

    draft& m_result;
    buffer<int> m_around;  // the triangles of the copy, ascending
    buffer<int> m_ids;     // its points, ascending
    edit_mesh m_edit;
    std::vector<int> m_left;
};

}  // namespace

void remove_slivers(draft& result) {
    std::vector<int> slivers = result.made;
    // Well-shaped triangles with a new point stay in the list too. They need no mending, but being
    // in it frees their corners, so remove_flat can reach them. The list is a copy, so made keeps
    // its entries.
    std::erase_if(slivers, [&](int i) {
        const auto& [a, b, c] = result.triangles[i];
        return std::max({a, b, c}) < result.firstNew &&
               !shape({result.points[a], result.points[b], result.points[c]}).is_sliver();
    });
    if (!slivers.empty()) sliver_remover(result, slivers).run();
}

}  // namespace ml::csg
