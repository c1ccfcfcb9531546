/*
 * Makes two closed bodies by numbering their points in a fixed order, so that triangles follow
 * from index arithmetic or a table. For the cage, a rectangle is sampled, then matched to the
 * curve, and points are interpolated between partners with the same index. The box starts from its
 * eight corners.
 */
#include "VexelCAD/library/deform/ControlMesh.h"

#include <vtkNew.h>
#include <vtkPoints.h>

#include "VexelCAD/library/curves/shape/CheckPointsOrientation.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/remesh/Subdivide.h"
#include "VexelCAD/library/remesh/poly_edit.h"

namespace xMeshLibrary {

namespace {

/// Counter-clockwise from above, from the corner with the lowest x and y.
void Rectangle(const double* b, int divisions, vtkPoints* out) {
    const double corners[5][2] = {{b[0], b[2]}, {b[1], b[2]}, {b[1], b[3]}, {b[0], b[3]}, {b[0], b[2]}};
    for (int side = 0; side < 4; ++side)
        for (int i = 0; i < divisions; ++i) {
            // Stays below 1: a side leaves its end corner to the next one, so 4 x `divisions`
            // points come out without duplicates.
            const double t = static_cast<double>(i) / divisions;
            out->InsertNextPoint(std::lerp(corners[side][0], corners[side + 1][0], t),
                                 std::lerp(corners[side][1], corners[side + 1][1], t), b[5]);
        }
}

}  // namespace

bool ControlMesh(const double* bounds, vtkPoints* curve, const float* axis, int columns, int divisions, int rings,
                 int innerRings, bool reduced, xPolyData* output) {
    // Both loops are read at indices below `columns`, and `rings` - 1 is a divisor below, hence
    // these limits.
    if (!curve || curve->GetNumberOfPoints() < columns || 4 * divisions < columns || columns < 3 || rings < 2 ||
        innerRings < 0 || innerRings >= rings)
        return false;
    vtkNew<vtkPoints> rectangle;
    Rectangle(bounds, divisions, rectangle);
    // Must come before the interpolation, which joins points of equal index.
    CheckPointsOrientationAndTangentShift({curve, rectangle}, nullptr, axis, true, true, false, true);
    const auto near = ml::vtk::range::points(curve), far = ml::vtk::range::points(rectangle);

    std::vector<ml::vec3f> points(2);
    PointsCenter(curve, points[0].data());
    PointsCenter(rectangle, points[1].data());
    const int kept = reduced ? innerRings + 2 : rings;
    for (int c = 0; c < columns; ++c)
        for (int k = 0; k < kept; ++k) {
            // With `rings` 10 and `innerRings` 3, `kept` is 5 and k = 0 to 4 gives rings 0, 1, 2,
            // 3 and 9, the last at t = 1 on the rectangle.
            const int ring = k == kept - 1 ? rings - 1 : k;
            const double t = static_cast<double>(ring) / (rings - 1);
            points.emplace_back(ml::vec3d(near[c]) * (1 - t) + ml::vec3d(far[c]) * t);
        }
    std::vector<ml::triangle_ids> triangles;
    for (int c = 0; c < columns; ++c) {
        // First points of this column and of the one before it, which wraps around: with 8 columns
        // of 5 points, column 0 has `own` 2 and `before` 37.
        const long long own = 2 + c * kept, before = 2 + (c + columns - 1) % columns * kept;
        // The end fans run along their shared edges against the side triangles, so that all face
        // the same way.
        triangles.push_back({own, before, 0});
        triangles.push_back({1, before + kept - 1, own + kept - 1});
        for (int k = 0; k + 1 < kept; ++k) {
            triangles.push_back({before + k, own + k, own + k + 1});
            triangles.push_back({before + k + 1, before + k, own + k + 1});
        }
    }
    ml::csg::write(points, triangles, output);
    return true;
}

void BoundsMesh(xPolyData* output, const double* bounds, double edgeLength) {
    std::vector<ml::vec3f> points;
    for (int i = 0; i < 8; ++i) {
        // Corners 0 to 3 go round at the first z bound, 4 to 7 at the second: i = 6 takes the
        // second x, y and z.
        const bool right = (i & 3) == 1 || (i & 3) == 2;
        points.emplace_back(ml::vec3d(bounds[right], bounds[2 + (i >> 1 & 1)], bounds[4 + (i >> 2)]));
    }
    ml::csg::write(points,
                   std::vector<ml::triangle_ids>{{4, 7, 3},
                                                 {0, 4, 3},
                                                 {5, 4, 0},
                                                 {1, 5, 0},
                                                 {6, 5, 1},
                                                 {2, 6, 1},
                                                 {7, 6, 2},
                                                 {3, 7, 2},
                                                 {6, 7, 4},
                                                 {5, 6, 4},
                                                 {2, 1, 0},
                                                 {3, 2, 0}},
                   output);
    constexpr int MostRounds = 10;
    std::vector<unsigned char> free;
    if (edgeLength > 0) Subdivide(output, free, nullptr, static_cast<float>(edgeLength), MostRounds);
}

}  // namespace xMeshLibrary
