/*
 * Sorts the triangles of a mesh by the side of a level they lie on and splits those that the level
 * crosses. A parallel pass gives each triangle a side and collects the crossed ones, the crossings
 * within edges are then merged into one sorted list of new points, and a second parallel pass cuts
 * each crossed triangle into pieces that refer to that list by position. The list must therefore
 * be sorted and free of duplicates before any piece is made. The result stays in the member
 * surface, from which either side can be taken.
 */
#include "VexelCAD/library/cut/scalar_cutter.h"

#include <vtkPolyData.h>

#include <atomic>
#include <cmath>

#include "VexelCAD/library/cut/crossing.h"
#include "VexelCAD/library/mesh/views.h"
#include "VexelCAD/library/ml/ranges.h"
#include "VexelCAD/library/ml/sort.h"

namespace ml::vtk::poly {
namespace {

using csg::classification;
using csg::crossing;
using csg::mix;
using csg::mixed_point;

/// Two edges of one triangle that meet in its corner `apex`, the only one on its side.
struct crossed_triangle {
    int polygon, apex;
    classification side;  ///< of the apex
    crossing first, second;
};

// The position along the edge is left out, so the crossings that two neighbouring triangles find
// on their common edge count as one point even if they differ by rounding.
bool Less(const mixed_point& x, const mixed_point& y) {
    return x.a != y.a ? x.a < y.a : x.b < y.b;
}

}  // namespace

template <class T>
Status scalar_cutter::build(vtkPolyData* mesh, std::span<const T> scalars, double level) {
    m_surface.mesh = mesh;
    auto& fresh = m_surface.fresh;
    auto& sides = m_surface.sides;
    m_surface.pieces.clear();
    fresh.clear();
    const auto points = range::points(mesh);
    const auto triangles = range::triangles(mesh);
    sides.resize(triangles.size());
    if (scalars.size() < points.size()) return Fail(Failure::Kind::BadInput, "The mesh has points without a value.");

    // Many threads may set this at once, hence the atomic. It is read only after the pass has
    // ended.
    std::atomic<bool> undefined = false;
    const auto crossed = alg::parallel_collect<crossed_triangle>(
        static_cast<long>(triangles.size()), [&](long i, std::vector<crossed_triangle>& out) {
            const triangle_ids& ids = triangles[i];
            bool above[3];
            for (int k = 0; k < 3; ++k) {
                above[k] = scalars[ids[k]] > level;
                if (!std::isfinite(scalars[ids[k]])) undefined = true;
            }
            const auto side = [&](int k) { return above[k] ? classification::above : classification::below; };
            sides[i] = side(0);
            if (above[0] == above[1] && above[1] == above[2]) return;
            // The apex is the corner that differs from the two others: with only corner 1 above,
            // corners 0 and 2 agree and the apex is 1.
            const int apex = above[1] == above[2] ? 0 : above[0] == above[2] ? 1 : 2;
            const auto edge = [&](int other) {
                return csg::cross(points, scalars, level, static_cast<int>(ids[apex]),
                                  static_cast<int>(ids[(apex + other) % 3]));
            };
            // The pieces stand in for this triangle, so it belongs to neither side as a whole. The
            // second pass gives it a side again if the line turns out not to divide it.
            sides[i] = classification::none;
            out.push_back({static_cast<int>(i), apex, side(apex), edge(1), edge(2)});
        });
    if (undefined) return Fail(Failure::Kind::BadInput, "A value of the mesh to cut is undefined.");

    // A crossing at a mesh point uses that point's own id and adds nothing here.
    for (const crossed_triangle& c : crossed)
        for (const crossing& x : {c.first, c.second})
            if (!x.at_point()) fresh.push_back(x.point());
    alg::parallel_sort(fresh.begin(), fresh.end(), Less);
    const auto same = [](const mixed_point& x, const mixed_point& y) { return x.a == y.a && x.b == y.b; };
    fresh.erase(std::unique(fresh.begin(), fresh.end(), same), fresh.end());

    const long long old = static_cast<long long>(points.size());
    // Ids below the old point count are mesh points and the rest index the new ones: with 100 old
    // points, 103 is fresh[3].
    const auto coordinates = [&](long long id) { return id < old ? vec3d(points[id]) : mix(points, fresh[id - old]); };
    // Each crossed triangle occurs once in the list, so the threads write to different elements of
    // sides.
    const auto split = [&](long i, std::vector<csg::split_surface::piece>& out) {
        const crossed_triangle& c = crossed[i];
        const triangle_ids& ids = triangles[c.polygon];
        // Going round from the apex keeps the triangle's winding, and the pieces below list their
        // corners in the same sense.
        const long long apex = ids[c.apex], next = ids[(c.apex + 1) % 3], last = ids[(c.apex + 2) % 3];
        const auto id_of = [&](const crossing& x) -> long long {
            if (x.at_point()) return x.low;
            const auto found = std::lower_bound(fresh.begin(), fresh.end(), x.point(), Less);
            return old + (found - fresh.begin());
        };
        const long long p = id_of(c.first), q = id_of(c.second);
        const classification far = csg::other(c.side);
        const auto add = [&](long long x, long long y, long long z, classification side) {
            // Crossings at corners make some pieces collapse to a line. They are dropped here,
            // which lets the cases below add pieces without checking each corner.
            if (x != y && y != z && z != x) out.push_back({{x, y, z}, c.polygon, side});
        };
        if (p == apex || q == apex) {  // the line runs along an edge, if at all
            if (p >= old) {
                add(apex, p, last, far);
                add(p, next, last, far);
            } else if (q >= old) {
                add(apex, next, q, far);
                add(next, last, q, far);
            } else {
                // The apex is itself on the line and no new point divides the triangle, so all of
                // it goes with the other two corners.
                sides[c.polygon] = far;
            }
        } else if (p == next && q == last) {
            // The line is the edge opposite the apex, so the whole triangle is on the apex's side.
            sides[c.polygon] = c.side;
        } else {
            add(apex, p, q, c.side);
            // Beyond the apex piece remains the four-sided p, next, last, q. It is split along the
            // shorter of its diagonals, p to last or next to q, which avoids needlessly thin
            // triangles.
            const bool first =
                distance2(coordinates(p), coordinates(last)) < distance2(coordinates(next), coordinates(q));
            if (p == next || q == last || first) {
                add(p, next, last, far);
                add(p, last, q, far);
            } else {
                add(p, next, q, far);
                add(next, last, q, far);
            }
        }
    };
    const auto pieces =
        alg::parallel_collect<csg::split_surface::piece>(static_cast<long>(crossed.size()), split, 1024);
    m_surface.pieces.assign(pieces.begin(), pieces.end());
    return {};
}

template Status scalar_cutter::build(vtkPolyData*, std::span<const float>, double);
template Status scalar_cutter::build(vtkPolyData*, std::span<const double>, double);

}  // namespace ml::vtk::poly
