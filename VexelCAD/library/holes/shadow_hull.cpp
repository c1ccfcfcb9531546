/*
 * Finds the outline of a mesh's shadow along a direction, as a line and as a filled flat region.
 * The mesh is laid into the plane z = 0 and turned to its smallest box, which keeps the pixel grid
 * small. The grid gets distances to the shadow, is smoothed inside, and its level line at the
 * offset becomes the outline. Outline and region then go back by the inverse of the transform,
 * which stays with the caller.
 */
#include <vtkFloatArray.h>
#include <vtkFlyingEdges2D.h>
#include <vtkImageData.h>
#include <vtkPointData.h>
#include <vtkStripper.h>
#include <vtkTransform.h>

#include <cmath>
#include <limits>

#include "VexelCAD/library/curves/meshes/ExtractCurves.h"
#include "VexelCAD/library/curves/shape/Polygon2D.h"
#include "VexelCAD/library/holes/TriangulateConcaveHull2D.h"
#include "VexelCAD/library/holes/TriangulateOnPlaneContour.h"
#include "VexelCAD/library/math/Transforms.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xMeshLibrary {
namespace {

using ml::vec3d;
using ml::vec3f;

/// The turn about z, in degrees, that gives flat points the smallest box. One side of it lies on the convex outline.
double smallest_box(vtkPoints* flat) {
    vtkNew<vtkPoints> hull;
    GrahamScanConvexHull2D(flat, hull);
    const auto corners = ml::vtk::range::points(hull);
    double best = 0, least = std::numeric_limits<double>::max();
    // Each side of the hull in turn becomes an axis of the box; with no corners the turn stays 0.
    for (std::size_t i = 0; i < corners.size(); ++i) {
        const vec3f side = normalized(corners[(i + 1) % corners.size()] - corners[i]);
        float low[2] = {1e30f, 1e30f}, high[2] = {-1e30f, -1e30f};
        for (const vec3f& p : corners) {
            const float at[2] = {p.x * side.x + p.y * side.y, p.y * side.x - p.x * side.y};
            for (int k = 0; k < 2; ++k) {
                low[k] = std::min(low[k], at[k]);
                high[k] = std::max(high[k], at[k]);
            }
        }
        if (const double area = double(high[0] - low[0]) * (high[1] - low[1]); area < least) {
            least = area;
            // Turning by the negative angle lays the side along x: a side along (1, 1) gives -45.
            best = -std::atan2(side.y, side.x) * 180 / M_PI;
        }
    }
    return best;
}

/// 1 in the shadow and, outside, the distance to it below 0.
std::vector<float> draw_shadow(const ml::rtree::triangles& shadow, const vec3d& origin, double pixelSize, int columns,
                               int rows) {
    std::vector<float> field(static_cast<std::size_t>(columns) * rows);
    ml::alg::parallel_for(
        static_cast<long>(field.size()),
        [&](long i) {
            const double column = static_cast<double>(i % columns), row = static_cast<double>(i / columns);
            const vec3d p(origin.x + column * pixelSize, origin.y + row * pixelSize, 0);
            const float d = std::sqrt(shadow.closest(vec3f(p)).distance2);
            // A hundred-thousandth of a pixel still counts as inside, since rounding can leave a
            // trace of distance within a triangle.
            field[i] = d > 1e-5f * static_cast<float>(pixelSize) ? -d : 1;
        },
        64);
    return field;
}

// Averages pixels of the shadow with their eight neighbours, which softens the step at its edge;
// those outside keep their distances for the offset line. The shadow may not touch the grid's
// border, where neighbours would be read outside the field.
void smooth_inside(std::vector<float>& field, int columns, int passes) {
    std::vector<unsigned char> inside(field.size());
    for (std::size_t i = 0; i < field.size(); ++i) inside[i] = field[i] > 0;
    std::vector<float> old;
    for (int pass = 0; pass < passes; ++pass) {
        // Pixels are written in parallel, so they read their neighbours from a copy of the last
        // pass.
        old = field;
        ml::alg::parallel_for(static_cast<long>(field.size()), [&](long i) {
            if (!inside[i]) return;
            float sum = 0;
            for (const long row : {-columns, 0, columns})
                for (const long column : {-1, 0, 1})
                    if (row != 0 || column != 0) sum += old[i + row + column];
            // With five neighbours at 1 and three at -0.2 a pixel gets 4.4 / 8 = 0.55.
            field[i] = sum / 8;
        });
    }
}

}  // namespace

void ConcaveHull2D(xPolyData* mesh, const std::variant<double*, float*>& direction, xPolyData* region,
                   xPolyData* outline, vtkTransform* transform, float offset, double pixelSize, int smoothing) {
    if (!mesh || !mesh->HasPointsPolys() || !region || !outline || !transform || !(pixelSize > 0)) return;
    vec3d middle, axis = std::visit([](auto*d) { return vec3d(d); }, direction);
    PointsCenter(mesh->GetPoints(), middle.data());
    const xPolyDataPtr flat = MakePolyData();
    CopyMesh(mesh, flat.get(), false, false);
    transform->Identity();
    xMathLibrary::PointAxis2ZeroZTransformation(middle.data(), axis.data(), transform);
    flat->TransformPoints(transform, false);
    const double turn = smallest_box(flat->GetPoints());
    // The turn has to act after the move into the plane, hence PostMultiply; flat has made that
    // move already and gets the turn alone.
    transform->PostMultiply();
    transform->RotateZ(turn);
    transform->PreMultiply();
    vtkNew<vtkTransform> about;
    about->RotateZ(turn);
    flat->TransformPoints(about, false);
    for (vec3f& p : flat->Points()) p.z = 0;
    flat->PointsModified();

    const double* b = flat->GetBounds();
    // Three pixels keep the shadow off the grid's border and let the line close round it. A shadow
    // 20 wide with pixels of 0.2 and an offset of 2 has a margin of 2.6 and about 126 columns.
    const double margin = 3 * pixelSize + std::max(offset, 0.f);
    const vec3d origin(b[0] - margin, b[2] - margin, 0);
    const double columns = std::ceil((b[1] - b[0] + 2 * margin) / pixelSize),
                 rows = std::ceil((b[3] - b[2] + 2 * margin) / pixelSize);
    constexpr double Most = 1e9;
    // The product is a double, so a huge grid cannot overflow an int, and the negated test also
    // catches NaN. region and outline are still untouched here, but transform is set.
    if (!(columns * rows < Most)) return;
    const int nx = static_cast<int>(columns), ny = static_cast<int>(rows);
    std::vector<float> field = draw_shadow(*flat->polygon_tree(), origin, pixelSize, nx, ny);
    smooth_inside(field, nx, smoothing);

    vtkNew<vtkImageData> image;
    image->SetDimensions(nx, ny, 1);
    image->SetOrigin(origin.x, origin.y, 0);
    image->SetSpacing(pixelSize, pixelSize, pixelSize);
    vtkNew<vtkFloatArray> values;
    // The 1 leaves the memory with field, which therefore has to outlive the pipeline's update.
    values->SetArray(field.data(), static_cast<vtkIdType>(field.size()), 1);
    image->GetPointData()->SetScalars(values);
    vtkNew<vtkFlyingEdges2D> contour;
    contour->SetInputData(image);
    // Distances outside are negative, so an offset of 2 draws the line where the field is -2.
    contour->SetValue(0, -offset);
    vtkNew<vtkStripper> join;
    join->SetInputConnection(contour->GetOutputPort());
    // The default maximum would cut a long outline into pieces, and just one of them would be kept
    // below.
    join->SetMaximumLength(std::numeric_limits<int>::max());
    join->JoinContiguousSegmentsOn();
    join->Update();
    CopyMesh(join->GetOutput(), outline, true, false);
    if (!outline->HasPointsLines()) return;
    ExtractLongestCurve(outline, false);
    const xPolyDataPtr ring = MakePolyData(), filled = MakePolyData();
    ExtractCurve(outline, 0, ring.get());
    TriangulateOnPlaneContour(ring->GetPoints(), {}, filled.get(), true, nullptr, nullptr);
    CopyMesh(filled.get(), region, false, false);
    outline->TransformPoints(transform, true);
    region->TransformPoints(transform, true);
}

// For callers that need neither the outline nor the transform.
void ConcaveHull2D(xPolyData* mesh, const std::variant<double*, float*>& direction, xPolyData* region, float offset,
                   double pixelSize, int smoothing) {
    const xPolyDataPtr outline = MakePolyData();
    vtkNew<vtkTransform> transform;
    ConcaveHull2D(mesh, direction, region, outline.get(), transform, offset, pixelSize, smoothing);
}

}  // namespace xMeshLibrary
