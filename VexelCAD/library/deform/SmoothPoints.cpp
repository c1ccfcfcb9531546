/*
 * Smooths rows of points by a sliding mean over neighbouring places, for open and closed rows.
 * Each round averages from a copy taken at its start, so the order in which the parallel loop
 * visits the points doesn't matter. The variant for surfaces averages in the plane of the nearest
 * triangle and then puts the point back on the mesh; a given transform is applied to the row
 * before the rounds and again, with the opposite flag, after them.
 */
#include "VexelCAD/library/deform/SmoothPoints.h"

#include <vtkPoints.h>

#include "VexelCAD/library/mesh/TransformPoints.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

void xArrayLibrary::NormalizeArray3D(float* vectors, long long count) {
    auto* const all = reinterpret_cast<ml::vec3f*>(vectors);
    ml::alg::parallel_for(
        count, [&](long i) { all[i] = ml::normalized(all[i]); }, 16384);
}

namespace xMeshLibrary {

namespace {

/// Calls use(k) for the places of a window, cut at the ends or wrapped around.
template <class Use>
void ForWindow(long at, long halfWindow, long count, bool open, Use&& use) {
    for (long k = at - halfWindow; k <= at + halfWindow; ++k) {
        // Adding `count` first keeps the remainder from being negative. In a row of 10, place 1
        // with a half window of 2 visits 9, 0, 1, 2 and 3.
        if (!open)
            use((k + count) % count);
        else if (k >= 0 && k < count)
            use(k);
    }
}

bool Unusable(long long count, int halfWindow, int iterations) {
    // A window longer than a closed row would visit some places twice. The long long factor keeps
    // the doubled half window from overflowing an int.
    return halfWindow < 0 || iterations < 0 || count < 2LL * halfWindow + 1 || count == 0;
}

}  // namespace

void SmoothPoints(float* points, long long count, int halfWindow, int iterations, bool open, bool normalize) {
    if (Unusable(count, halfWindow, iterations)) return;
    auto* const to = reinterpret_cast<ml::vec3f*>(points);
    std::vector<ml::vec3f> from(count);
    for (int round = 0; round < iterations; ++round) {
        std::copy_n(to, count, from.begin());
        ml::alg::parallel_for(
            count,
            [&](long i) {
                if (open && (i == 0 || i == count - 1)) return;
                ml::vec3f sum;
                float weight = 0;
                ForWindow(i, halfWindow, count, open, [&](long k) {
                    sum += from[k];
                    ++weight;
                });
                // The weight is at least 1, as the point itself is in its window. In an open row
                // of 10 with a half window of 2, place 1 averages the four places 0 to 3.
                to[i] = sum / weight;
            },
            1024);
        // The mean of unit vectors is shorter where they disagree, so lengths are restored each
        // round to let the directions count equally in the next.
        if (normalize) xArrayLibrary::NormalizeArray3D(points, count);
    }
}

void SmoothPoints(vtkPoints* points, int halfWindow, int iterations, bool open) {
    const auto all = ml::vtk::range::points(points);
    if (all.empty()) return;
    SmoothPoints(all[0].data(), static_cast<long long>(all.size()), halfWindow, iterations, open, false);
    points->Modified();
}

void SmoothPoints(const ml::rtree::triangles& tree, xPolyData* mesh, vtkTransform* transform, vtkPoints* points,
                  int halfWindow, int iterations, bool open) {
    const auto to = ml::vtk::range::points(points);
    const long count = static_cast<long>(to.size());
    if (!mesh || !mesh->HasPointsPolys() || Unusable(count, halfWindow, iterations)) return;
    if (transform) TransformPoints(points, transform, true);
    const auto corners = mesh->Points();
    const auto triangles = mesh->Triangles();
    const auto onSurface = [&](long i) {
        const auto nearest = tree.closest(to[i]);
        return nearest ? nearest.point : to[i];
    };
    std::vector<ml::vec3f> from(count);
    for (int round = 0; round < iterations; ++round) {
        std::copy(to.begin(), to.end(), from.begin());
        ml::alg::parallel_for(
            count,
            [&](long i) {
                if (open && (i == 0 || i == count - 1)) return;
                const auto nearest = tree.closest(to[i]);
                if (!nearest) return;
                const auto [a, b, c] = triangles[nearest.id];
                // The plane is taken anew in each round, because the point may have moved on to
                // another triangle.
                const ml::vec3f normal = ml::normalized(ml::cross(corners[b] - corners[a], corners[c] - corners[a]));
                const ml::vec3f at = to[i];
                ml::vec3f sum;
                float weight = 0;
                ForWindow(i, halfWindow, count, open, [&](long k) {
                    // Unlike in the plain version the point itself doesn't count, so a half window
                    // of 0 leaves no weight and the point is only put on the surface.
                    if (k == i) return;
                    // Removes the offset along the normal, so that neighbours pull sideways only:
                    // seen from the origin with normal z, a neighbour at (2, 0, 3) counts as (2,
                    // 0, 0).
                    sum += from[k] - normal * ml::dot(from[k] - at, normal);
                    ++weight;
                });
                if (weight > 0) to[i] = sum / weight;
                // On a curved surface the mean in the plane lies off the mesh, so it is replaced
                // by the closest point there.
                to[i] = onSurface(i);
            },
            64);
    }
    points->Modified();
    if (transform) TransformPoints(points, transform, false);
}

}  // namespace xMeshLibrary
