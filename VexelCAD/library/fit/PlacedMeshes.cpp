/*
 * Tests a moved mesh against a standing one, for crossing triangles or for signed distances, by
 * carrying points and boxes of the moved mesh into the standing one's space as they are needed.
 * The two collision functions share one walk over both search trees and differ only in what they
 * do with a crossing pair. The distances come from a prepared object: its constructor gathers
 * neighbours, borders, normals and folds once, and Measure then only reads them from many threads.
 * There a nearest place is found first, and its side is decided afterwards.
 */
#include "VexelCAD/library/fit/PlacedMeshes.h"

#include <vtkMatrix4x4.h>

#include <atomic>
#include <cmath>
#include <numbers>

#include "VexelCAD/library/ml/frame.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/remesh/crossings.h"

namespace xMeshLibrary {
namespace {

using ml::vec3d;
using ml::vec3f;
using corners = std::array<vec3d, 3>;

// Works in doubles, so that moving a point adds hardly any error to its float coordinates. Without
// a matrix it leaves points where they are.
struct placement {
    vec3d columns[3], origin;

    explicit placement(vtkMatrix4x4* matrix) : columns{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}} {
        if (!matrix) return;
        for (int row = 0; row < 3; ++row) {
            for (int k = 0; k < 3; ++k) columns[k][row] = matrix->GetElement(row, k);
            origin[row] = matrix->GetElement(row, 3);
        }
    }
    vec3d operator()(const vec3f& p) const {
        return origin + columns[0] * double(p.x) + columns[1] * double(p.y) + columns[2] * double(p.z);
    }
    /// The box around a moved box.
    ml::box3f operator()(const ml::box3f& box) const {
        // The absolute values of the matrix give the half size along each axis without moving
        // eight corners. A box of half size 1, 1, 1 turned by 45 degrees about z reaches 1.414 in
        // x and y, and 1 in z.
        const vec3d middle = (*this)(box.center()), half = vec3d(box.max - box.min) * 0.5;
        ml::box3f result;
        for (int row = 0; row < 3; ++row) {
            const double reach = std::abs(columns[0][row]) * half.x + std::abs(columns[1][row]) * half.y +
                                 std::abs(columns[2][row]) * half.z;
            // Rounding to floats could make the box a little too small, and a search would then
            // miss triangles at its rim, so it is widened by a millionth.
            const double doubt = 1e-6 * (std::abs(middle[row]) + reach);
            result.min[row] = static_cast<float>(middle[row] - reach - doubt);
            result.max[row] = static_cast<float>(middle[row] + reach + doubt);
        }
        return result;
    }
};

/// Goes down both trees at once, and calls found() for triangles that pass through each other, until it returns false.
template <class Found>
void EachCollision(xPolyData* moved, vtkMatrix4x4* matrix, xPolyData* standing, Found&& found) {
    if (!moved || !standing || !moved->HasPointsPolys() || !standing->HasPointsPolys()) return;
    const placement place(matrix);
    const auto ownTree = moved->polygon_tree(), otherTree = standing->polygon_tree();
    const ml::bvh &own = ownTree->tree(), &other = otherTree->tree();
    const auto ownPoints = moved->Points(), otherPoints = standing->Points();
    const auto ownTriangles = moved->Triangles(), otherTriangles = standing->Triangles();

    // Leaves of the moved mesh near the other one, each then on its own.
    std::vector<std::pair<int, int>> leaves;
    const auto reaches = [&](const ml::box3f& box) { return place(box).overlaps(other.bounds()); };
    own.search(reaches, [&](int first, int count) { leaves.emplace_back(first, count); });
    // Leaves not yet begun are skipped once this is set, but one already under way goes on. So
    // found() may be called again after it returned false, and from several threads at once.
    std::atomic<bool> stopped = false;
    ml::alg::parallel_for(
        static_cast<long>(leaves.size()),
        [&](long i) {
            if (stopped.load(std::memory_order_relaxed)) return;
            std::array<corners, ml::bvh::LeafSize> at;
            std::array<ml::box3f, ml::bvh::LeafSize> boxes;
            ml::box3f all;
            const auto [start, size] = leaves[i];
            for (int n = 0; n < size; ++n) {
                for (int k = 0; k < 3; ++k) {
                    at[n][k] = place(ownPoints[ownTriangles[own.items()[start + n]][k]]);
                    boxes[n].add(vec3f(at[n][k]));
                }
                // The corners stay doubles while their boxes are floats; the margin, 0.0001 for a
                // corner 100 from the origin, makes up for the rounding between them.
                boxes[n].grow(1e-6f * length(boxes[n].max));
                all.add(boxes[n]);
            }
            // The whole leaf goes down the other tree once, with the box around all its triangles.
            // The single boxes then sort out most pairs before the exact test.
            other.search([&](const ml::box3f& box) { return box.overlaps(all); },
                         [&](int first, int count) {
                             for (int k = first; k < first + count; ++k) {
                                 const auto& ids = otherTriangles[other.items()[k]];
                                 corners t;
                                 ml::box3f box;
                                 for (int c = 0; c < 3; ++c) {
                                     box.add(otherPoints[ids[c]]);
                                     t[c] = vec3d(otherPoints[ids[c]]);
                                 }
                                 for (int n = 0; n < size; ++n)
                                     if (box.overlaps(boxes[n]) && ml::csg::triangles_cross(at[n], t) && !found())
                                         stopped = true;
                             }
                         });
        },
        16);
}

}  // namespace

// One crossing is enough, so the callback returns false at the first and the walk ends early.
bool AreColliding(xPolyData* moved, vtkMatrix4x4* place, xPolyData* standing) {
    std::atomic<bool> any = false;
    EachCollision(moved, place, standing, [&] {
        any = true;
        return false;
    });
    return any;
}

// The counter is atomic because leaves are worked on in parallel. A cancel is noticed only when a
// pair is found.
long long CountIntersectingPolygonPairs(xPolyData* moved, vtkMatrix4x4* place, xPolyData* standing, Job& job) {
    std::atomic<long long> pairs = 0;
    EachCollision(moved, place, standing, [&] {
        ++pairs;
        return !job.IsCancelled();
    });
    return pairs;
}

// The mesh must not be null. Points, triangles and neighbours are copied and the tree is shared,
// so the mesh itself isn't asked again when measuring.
xMeshContacts::xMeshContacts(xPolyData* standing) : m_tree(standing->polygon_tree()) {
    m_points.assign(standing->Points().begin(), standing->Points().end());
    m_triangles.assign(standing->Triangles().begin(), standing->Triangles().end());
    m_across = *standing->polygon_half_edges();
    m_border.resize(m_points.size());
    // Edge k runs from corner k to the next one, and a negative neighbour means that nothing lies
    // across it. Both its ends are then on the border.
    for (std::size_t i = 0; i < m_triangles.size(); ++i)
        for (int k = 0; k < 3; ++k)
            if (m_across[i][k] < 0) m_border[m_triangles[i][k]] = m_border[m_triangles[i][(k + 1) % 3]] = 1;
    m_normals.resize(m_points.size());
    for (const auto& t : m_triangles)
        for (int k = 0; k < 3; ++k) {  // by the angle at the corner: then the sign of a distance is right there too
            // Rounding can bring the product of two unit vectors just above 1, where acos gives no
            // number; hence the clamp. The sums aren't normalized, since only the sign of a
            // product with them is used.
            const vec3f &p = m_points[t[k]], a = normalized(m_points[t[(k + 1) % 3]] - p),
                        b = normalized(m_points[t[(k + 2) % 3]] - p);
            m_normals[t[k]] += normalized(cross(a, b)) * std::acos(std::clamp(dot(a, b), -1.f, 1.f));
        }
    m_folded.resize(m_points.size());
    // Neighbours whose normals are more than 90 degrees apart count as a fold. A wedge of 60
    // degrees has normals 120 degrees apart, with a product of -0.5, and is marked as well; that
    // only sends points near it to the slower test by rays.
    for (std::size_t i = 0; i < m_triangles.size(); ++i)
        for (const int other : m_across[i])
            if (other >= 0 && dot(Normal(static_cast<int>(i)), Normal(other)) < 0)
                for (const auto id : m_triangles[i]) m_folded[id] = 1;
}

vec3f xMeshContacts::Normal(int triangle) const {
    const auto& [a, b, c] = m_triangles[triangle];
    return normalized(cross(m_points[b] - m_points[a], m_points[c] - m_points[a]));
}

/// Whether the surface around the nearest place shows its back.
bool xMeshContacts::IsBehind(const vec3f& point, const vec3f& nearest) const {
    constexpr int Ways = 8;
    // The axis leads from the point to the nearest place, so the two must not coincide; Signed()
    // asks only beyond its Crumb.
    const ml::frame f = ml::frame::upright(vec3d(point), normalized(vec3d(nearest) - vec3d(point)));
    int behind = 0;
    for (int i = 0; i < Ways; ++i) {
        // Eight rays, by turns about 31 and 60 degrees off the axis, look past the fold at the
        // surface around it.
        const double turn = 2 * std::numbers::pi * i / Ways, tilt = i % 2 ? 0.6 : 1.7;
        const vec3d way = f.z + (f.x * std::cos(turn) + f.y * std::sin(turn)) * tilt;
        // A ray that meets a back votes for behind, one that meets a front votes against, and one
        // that hits nothing doesn't vote. A tie counts as in front.
        if (const auto hit = m_tree->first_hit({f.origin, way})) behind += dot(Normal(hit.id), vec3f(way)) > 0 ? 1 : -1;
    }
    return behind > 0;
}

float xMeshContacts::Signed(const vec3f& point, const ml::rtree::closest_point& nearest) const {
    const float distance = std::sqrt(nearest.distance2);
    const auto& corners = m_triangles[nearest.id];
    constexpr float Crumb = 0.02f;  // in mm; nearer than that a fold tells nothing wrong that counts
    if (distance > Crumb && std::ranges::any_of(corners, [&](auto id) { return m_folded[id]; }))
        return IsBehind(point, nearest.point) ? -distance : distance;
    // The normal of one triangle can give the wrong sign where the nearest place is a corner or an
    // edge, so the normals of all triangles that meet there are joined. At a border edge there is
    // only the one.
    vec3f up = Normal(nearest.id);
    if (is_corner(nearest.where)) {
        up = m_normals[corners[index_of(nearest.where)]];
    } else if (is_edge(nearest.where)) {
        const int other = m_across[nearest.id][index_of(nearest.where)];
        if (other >= 0) up += Normal(other);
    }
    return dot(point - nearest.point, up) < 0 ? -distance : distance;
}

/// The distance of a point that lies within, or Far. Most points of a mesh lie near the one before, which tells how far
/// to look at the most, or that there is nothing between them.
float xMeshContacts::Deep(const vec3f& point, Known& last) const {
    const ml::box3f& box = m_tree->bounds();
    // Outside the bounds nothing lies within the mesh, which spares the search.
    for (int axis = 0; axis < 3; ++axis)
        if (point[axis] < box.min[axis] || point[axis] > box.max[axis]) return Far;
    const float step = length(point - last.point);
    // A ball around the last point, as large as its distance, holds no surface, so this point is
    // in front as well. With 3 mm known there, a step of 1 mm needs no search. `last` stays as it
    // is, since its ball is still right.
    if (last.front && step < last.distance) return Far;
    constexpr float Rounding = 1.001f;
    // The surface can't be farther than the last distance plus the step: after 4 mm and a step of
    // 0.5 mm, 4.5 mm is enough. The factor keeps rounding from cutting off the very place looked
    // for.
    const float most = (last.distance + step) * Rounding;
    const auto nearest = m_tree->closest(point, last.distance < Far ? most * most : ml::rtree::Anywhere);
    if (!nearest) return Far;
    const float distance = Signed(point, nearest);
    last = {point, std::abs(distance), distance > 0};
    return distance > 0 || IsBorder(nearest) ? Far : distance;
}

/// Beside an open surface its border doesn't tell before from behind.
bool xMeshContacts::IsBorder(const ml::rtree::closest_point& nearest) const {
    // Within a triangle neither case applies, and k isn't used.
    const int k = index_of(nearest.where);
    return is_corner(nearest.where) ? m_border[m_triangles[nearest.id][k]]
                                    : is_edge(nearest.where) && m_across[nearest.id][k] < 0;
}

std::vector<float> xMeshContacts::Measure(xPolyData* moved, vtkMatrix4x4* matrix, float reach, bool deep) const {
    const placement place(matrix);
    const auto points = moved->Points();
    std::vector<float> distances(points.size());
    ml::alg::parallel_blocks(static_cast<long>(points.size()), 256, [&](long begin, long end) {
        // Each block has its own, so threads don't share it, and its first deep point searches
        // without a limit.
        Known last;
        for (long i = begin; i < end; ++i) {
            const vec3f point(place(points[i]));
            const auto nearest = m_tree->closest(point, reach * reach);
            // The short search within `reach` comes first, as it settles the points near the
            // surface. Only what it doesn't find goes on to Deep(), and only if asked for.
            distances[i] = !nearest                    ? (deep ? Deep(point, last) : Far)
                           : deep && IsBorder(nearest) ? Far
                                                       : Signed(point, nearest);
        }
    });
    return distances;
}

}  // namespace xMeshLibrary
