/*
 * Removes spots where neighbouring triangles of a surface lie back to back, by flipping or
 * collapsing edges of an editable copy. The class works through a stack of suspect edges, which
 * starts with the folds found across the whole mesh and grows by the surroundings of each change.
 * A change is accepted only if it leaves fewer folds nearby. The function at the end renumbers the
 * result, looks for crossings among the changed triangles and only then replaces the surface.
 */
#include "VexelCAD/library/volume/unfold.h"

#include <algorithm>
#include <array>
#include <vector>

#include "VexelCAD/library/boolean/SelfIntersection.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/remesh/edit_mesh.h"
#include "VexelCAD/library/remesh/poly_edit.h"

namespace ml::voxel {
namespace {

using triple = std::array<int, 3>;

// An edge goes by its corner c: it runs from corners[c] to target(c) in triangle c / 3. twin[c] is
// the same edge in the neighbouring triangle, negative at a border.
class unfolder {
public:
    explicit unfolder(csg::edit_mesh& mesh) : m(mesh), m_touched(mesh.points.size()) {}

    /// False when there was nothing to do.
    bool run() {
        const auto count = static_cast<long>(m.corners.size());
        std::vector<unsigned char> folded(count);
        alg::parallel_for(count, [&](long i) {
            // With c < d a pair is tested from one side only, and a border edge, whose twin is
            // negative, never gets as far as points_of.
            const int c = static_cast<int>(i), d = m.twin[c];
            folded[i] = c < d && is_folded(points_of(c / 3), points_of(d / 3));
        });
        for (long c = 0; c < count; ++c)
            if (folded[c]) m_open.push_back(static_cast<int>(c));
        // Stays false also when folds were found but none could be mended.
        bool changed = false;
        while (!m_open.empty()) {
            const int c = m_open.back();
            m_open.pop_back();
            // Entries go stale: changes made since the push may have removed the triangle, its
            // neighbour or the fold. mend relies on the twin being there.
            if (m.is_dead(c / 3) || m.twin[c] < 0 || !is_folded(points_of(c / 3), points_of(m.twin[c] / 3))) continue;
            changed |= mend(c);
        }
        return changed;
    }
    /// By point: whether triangles around it have changed.
    const std::vector<char>& touched() const { return m_touched; }

private:
    triple points_of(int triangle) const {
        return {m.corners[3 * triangle], m.corners[3 * triangle + 1], m.corners[3 * triangle + 2]};
    }
    bool is_folded(const triple& a, const triple& b) const {
        const auto normal = [&](const triple& t) {
            const vec3f& p = m.points[t[0]];
            return cross(m.points[t[1]] - p, m.points[t[2]] - p);
        };
        const vec3f one = normal(a), other = normal(b);
        // Folded means more than about 154 degrees between the normals. Normals of lengths 2 and 3
        // that point in opposite directions give -6 against a bound of -5.4. A triangle without
        // area gives 0 on both sides and never counts.
        return dot(one, other) < -0.9f * std::sqrt(length2(one) * length2(other));
    }
    // Works on bare point ids, so that triangles which don't exist yet can be counted before the
    // mesh is changed.
    int count_folds(const std::vector<triple>& triangles) const {
        int folds = 0;
        for (std::size_t i = 0; i < triangles.size(); ++i)
            for (std::size_t k = 0; k < i; ++k) {
                const auto shared = std::ranges::count_if(
                    triangles[i], [&](int point) { return std::ranges::count(triangles[k], point) > 0; });
                folds += shared == 2 && is_folded(triangles[i], triangles[k]);
            }
        return folds;
    }
    /// The triangles around both ends of an edge, and those next to them.
    std::vector<int> near(int c) const {
        std::vector<int> found;
        for (const int end : {m.corners[c], m.target(c)})
            m.around(end, [&](int k) {
                found.push_back(k / 3);
                if (const int across = m.twin[m.next(k)]; across >= 0) found.push_back(across / 3);
            });
        std::ranges::sort(found);
        found.erase(std::ranges::unique(found).begin(), found.end());
        return found;
    }
    void look_again(int point) {
        m_touched[point] = 1;
        m.around(point, [&](int k) {
            m_open.push_back(k);
            m_open.push_back(m.next(k));
        });
    }

    bool mend(int c) {
        const int d = m.twin[c];
        if (turn(c)) return true;
        std::array edges{c, m.next(c), m.prev(c), m.next(d), m.prev(d)};
        // Shortest edges first, as merging their ends changes the shape least. any_of stops at the
        // first success, which matters because a collapse may remove the other edges in the list.
        std::ranges::sort(edges, {}, [&](int k) { return distance2(m.points[m.corners[k]], m.points[m.target(k)]); });
        return std::ranges::any_of(edges, [&](int k) { return merge(k, m.corners[k]) || merge(k, m.target(k)); });
    }
    bool turn(int c) {
        if (!m.can_flip(c)) return false;
        const int a = m.corners[c], b = m.target(c), e = m.corners[m.prev(c)], f = m.corners[m.prev(m.twin[c])];
        // Both new triangles keep the winding of the old ones; otherwise is_folded would compare
        // normals of opposite sense.
        std::vector<triple> before, after{{f, b, e}, {e, a, f}};
        for (const int t : near(c)) {
            before.push_back(points_of(t));
            if (t != c / 3 && t != m.twin[c] / 3) after.push_back(before.back());
        }
        if (count_folds(after) >= count_folds(before)) return false;
        m.flip(c);
        for (const int point : {a, b, e, f}) look_again(point);
        return true;
    }
    bool merge(int c, int from) {
        if (!m.can_collapse(c, from)) return false;
        // The sum less one end is the other end: for an edge from 7 to 12 and from = 7, 19 - 7 =
        // 12.
        const int to = m.corners[c] + m.target(c) - from;
        std::vector<triple> before, after;
        for (const int t : near(c)) {
            triple points = before.emplace_back(points_of(t));
            // A triangle with both ends shrinks to nothing in the collapse, so it is missing from
            // the count afterwards.
            if (std::ranges::count(points, from) && std::ranges::count(points, to)) continue;
            std::ranges::replace(points, from, to);
            after.push_back(points);
        }
        if (count_folds(after) >= count_folds(before)) return false;
        m.collapse(c, from);
        look_again(to);
        return true;
    }

    csg::edit_mesh& m;
    std::vector<int> m_open;  ///< edges to look at
    std::vector<char> m_touched;
};

}  // namespace

void unfold(xPolyData* surface, Job& job) {
    csg::edit_mesh mesh(surface->Points(), surface->Triangles(), {});
    unfolder work(mesh);
    if (!work.run() || job.IsCancelled()) return;
    // Compacting renumbers the points, while touched() still goes by the old numbers. moved leads
    // from old to new and is negative for points that are gone.
    const buffer<int> moved = mesh.compact();
    std::vector<char> touched(mesh.points.size());
    for (std::size_t i = 0; i < moved.size(); ++i)
        if (moved[i] >= 0) touched[moved[i]] = work.touched()[i];
    const xPolyDataPtr unfolded = MakePolyData();
    csg::write(mesh, unfolded.get());
    const auto triangles = unfolded->Triangles();
    std::vector<unsigned char> changed(triangles.size());
    std::ranges::transform(triangles, changed.begin(), [&](const triangle_ids& t) {
        return std::ranges::any_of(t, [&](long long point) { return touched[point] != 0; });
    });
    const std::vector<int> crossing =
        xMeshLibrary::FindCrossingTriangles(unfolded->Points(), triangles, *unfolded->polygon_tree(), changed, job);
    // An empty list counts only without a cancel. Until here the surface has not been written to.
    if (crossing.empty() && !job.IsCancelled()) surface->ShallowCopy(unfolded.get());
}

}  // namespace ml::voxel
