/*
 * Stitches two curves of points into a band of triangles and writes it to a mesh. One function
 * pairs points by nearness and copes with unequal counts; the other pairs them by index and can
 * lay rows in between. Both check their input first, build new points and triangles apart, and
 * reset the output only at the end, when the curves have been read.
 */
#include "VexelCAD/library/holes/TriangulateCurves.h"

#include <vtkPoints.h>

#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/mesh/xPolyData.h"

namespace xMeshLibrary {

using ml::triangle_ids;
using ml::vec3f;

bool TriangulateContours(vtkPoints* first, vtkPoints* second, xPolyData* output, bool closed, const float* direction) {
    if (!first || !second || !output || first->GetNumberOfPoints() < 2 || second->GetNumberOfPoints() < 2) return false;
    const bool swapped = first->GetNumberOfPoints() > second->GetNumberOfPoints();
    const auto few = ml::vtk::range::points(swapped ? second : first);
    const auto many = ml::vtk::range::points(swapped ? first : second);
    const long long s = static_cast<long long>(few.size()), m = static_cast<long long>(many.size());
    const vec3f along = direction ? vec3f(direction) : vec3f();

    constexpr long long Window = 50;
    // The search for a match starts at the previous one and doesn't look further back, as a step
    // backwards would fold the band over itself. Both curves begin at their point 0.
    std::vector<long long> match(m, 0);
    for (long long i = 1; i < m; ++i) {
        float nearest = ml::rtree::Anywhere;
        for (long long k = match[i - 1]; k < std::min(match[i - 1] + Window, s); ++k) {
            const vec3f apart = few[k] - many[i];
            // Taking away the part along the direction leaves the distance across it. This needs a
            // direction of length 1.
            if (const float d = length2(apart - along * dot(apart, along)); d < nearest) {
                nearest = d;
                match[i] = k;
            }
        }
    }
    // The points of both curves follow each other as they were given.
    const long long fewFrom = swapped ? m : 0, manyFrom = swapped ? 0 : s;
    std::vector<triangle_ids> triangles;
    // Edges on the second curve run forward and those on the first backward, whichever is longer;
    // without the reversal the band would face the other way after a swap.
    const auto add = [&](long long a, long long b, long long c) {
        triangles.push_back(swapped ? triangle_ids{c, b, a} : triangle_ids{a, b, c});
    };
    const auto fan = [&](long long from, long long to, long long tip) {
        for (long long k = from; k < to; ++k) add(fewFrom + k + 1, fewFrom + k, manyFrom + tip);
    };
    // Each step along the longer curve gives one triangle, and the fan covers the points of the
    // shorter one passed over meanwhile. Curves of 3 and 5 points give 2 + 4 triangles, and two
    // more when closed.
    for (long long i = 1; i < m; ++i) {
        add(manyFrom + i - 1, manyFrom + i, fewFrom + match[i]);
        fan(match[i - 1], match[i], i - 1);
    }
    // Points of the shorter curve behind the last match still need triangles; they all hang on the
    // longer curve's last point.
    fan(match[m - 1], s - 1, m - 1);
    if (closed) {
        add(fewFrom, fewFrom + s - 1, manyFrom + m - 1);
        add(manyFrom + m - 1, manyFrom, fewFrom);
    }
    // The first curve's points lead even after a swap: with 5 and 3 points the longer curve starts
    // at id 0, the shorter at 5.
    vtkNew<vtkPoints> points;
    for (vtkPoints* curve : {first, second})
        for (const vec3f& p : ml::vtk::range::points(curve)) points->InsertNextPoint(p.x, p.y, p.z);
    output->ResetAll();
    output->SetPoints(points);
    output->SetPolys(ml::vtk::memory::make_polys(triangles));
    return swapped;
}

void TriangulateEqualCurves(vtkPoints* first, vtkPoints* second, xPolyData* output, bool closed, int rows) {
    if (!first || !second || !output || rows < 1 || first->GetNumberOfPoints() < 2 ||
        first->GetNumberOfPoints() != second->GetNumberOfPoints())
        return;
    const auto from = ml::vtk::range::points(first), to = ml::vtk::range::points(second);
    // Each pair of points owns a run of rows + 1 ids. With 2 rows, pair 1 has ids 3, 4 and 5.
    const long long count = static_cast<long long>(from.size()), height = rows + 1;
    vtkNew<vtkPoints> points;
    points->SetNumberOfPoints(count * height);
    const auto placed = ml::vtk::range::points(points);
    std::vector<triangle_ids> triangles;
    const auto join = [&](long long a, long long b) {
        for (long long q = 0; q < rows; ++q) {
            triangles.push_back({a * height + q, b * height + q, b * height + q + 1});
            triangles.push_back({b * height + q + 1, a * height + q + 1, a * height + q});
        }
    };
    // Only ids are joined here, so it doesn't matter that the points have no places yet.
    if (closed) join(count - 1, 0);
    for (long long j = 0; j < count; ++j) {
        for (int q = 0; q < rows; ++q)
            placed[j * height + q] = from[j] + (to[j] - from[j]) * (static_cast<float>(q) / static_cast<float>(rows));
        // Set directly, so that the last row matches the second curve without rounding.
        placed[j * height + rows] = to[j];
        if (j > 0) join(j - 1, j);
    }
    output->ResetAll();
    output->SetPoints(points);
    output->SetPolys(ml::vtk::memory::make_polys(triangles));
}

}  // namespace xMeshLibrary
