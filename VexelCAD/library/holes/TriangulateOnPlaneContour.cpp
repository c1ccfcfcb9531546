/*
 * Fills closed contours with triangles by flattening them to two coordinates, triangulating there,
 * and using the resulting ids on points in space. This works because flat points and output points
 * are kept in the same order. Some functions only join the given points, others add a grid, rings
 * or centre points inside. Most of the work is done on separate data, and the output is written
 * once a result is there.
 */
#include "VexelCAD/library/holes/TriangulateOnPlaneContour.h"

#include <vtkPoints.h>

#include <cmath>

#include "VexelCAD/library/curves/points/PrincipalAxes.h"
#include "VexelCAD/library/curves/shape/CheckPointsOrientation.h"
#include "VexelCAD/library/curves/shape/Polygon2D.h"
#include "VexelCAD/library/curves/splines/Tangents.h"
#include "VexelCAD/library/holes/MeshFigures.h"
#include "VexelCAD/library/holes/fill_rings.h"
#include "VexelCAD/library/holes/xContourTriangulator.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/poly_copy.h"

namespace xMeshLibrary {
namespace {

using namespace ml::holes;
using ml::vec3d;
using ml::vec3f;
namespace plane = ml::plane;

bool usable(vtkPoints* points, xPolyData* output) {
    return points && output && points->GetNumberOfPoints() >= 3;
}

// Shared last step of the fills. Data of the old points and triangles is reset first, since it
// would not belong to the new ones.
void write(vtkPoints* points, vtkCellArray* polys, xPolyData* output) {
    output->ResetPointCellData();
    output->SetPoints(points);
    output->SetPolys(polys);
}

}  // namespace

void TriangulateOnPlaneContour(xPolyData* contours, xPolyData* output) {
    if (!contours || !output) return;
    // The result is built in a mesh of its own, so the output isn't written while the contours are
    // still being read. An empty result is copied as well, which is what empties the output.
    const xPolyDataPtr flat = MakePolyData();
    xContourTriangulator::TriangulateContours(contours, flat.get(), contours->GetNumberOfVerts(),
                                              contours->GetNumberOfLines(), nullptr, {}, false);
    CopyMesh(flat.get(), output, false, false);
}

void TriangulateOnPlaneContour(vtkPoints* outline, const std::vector<vtkPoints*>& holes, xPolyData* output, bool inXY,
                               const float* normal, const float* origin) {
    if (!usable(outline, output)) return;
    vec3f up(0, 0, 1), at;
    if (!inXY && normal && origin) {
        up = vec3f(normal);
        at = vec3f(origin);
    } else if (!inXY) {
        // Also reached when only one of normal and origin is given: a plane needs both, so a
        // single one is ignored.
        FitPlane(outline, up.data(), at.data());
    }
    flat_frame frame{vec3d(up), vec3d(at)};
    // The frame's own axes may be turned within the plane. Here they must be x and y themselves.
    if (inXY) {
        frame.x = {1, 0, 0};
        frame.y = {0, 1, 0};
    }
    vtkNew<vtkPoints> points;
    std::vector<plane::point> flat;
    std::vector<plane::segment> sides;
    std::vector<vtkPoints*> rings{outline};
    rings.insert(rings.end(), holes.begin(), holes.end());
    // Points and flat grow together, so a triangle's ids fit both. An outline of 4 points and a
    // hole of 3 give the rings 0 to 3 and 4 to 6. A null hole is skipped and takes no ids.
    for (vtkPoints* ring : rings) {
        if (!ring) continue;
        const int first = static_cast<int>(flat.size());
        for (const vec3f& p : ml::vtk::range::points(ring)) {
            points->InsertNextPoint(p.x, p.y, p.z);
            flat.push_back(frame.flatten(vec3d(p)));
        }
        add_ring(sides, first, static_cast<int>(flat.size()));
    }
    const auto triangles = fill_rings(flat, sides);
    if (!triangles.empty()) write(points, make_polys(triangles), output);
}

bool TriangulateOnPlaneContourDelaunay(vtkPoints* outline, xPolyData* output, const float* normal, float spacing) {
    // Written as a negated comparison so that a spacing that is NaN is refused too.
    if (!usable(outline, output) || !normal || !(spacing > 0) || !std::isfinite(spacing)) return false;
    vec3f middle;
    PointsCenter(outline, middle.data());
    const flat_frame frame{vec3d(vec3f(normal)), vec3d(middle)};
    std::vector<plane::point> points;
    for (const vec3f& p : ml::vtk::range::points(outline)) points.push_back(frame.flatten(vec3d(p)));
    // Ids below this number are the outline's; grid points come after them. The sides use ids and
    // not references, so they stay valid while the vector grows.
    const int count = static_cast<int>(points.size());
    std::vector<plane::segment> sides;
    add_ring(sides, 0, count);

    plane::point low = points[0], high = low;
    for (const plane::point& p : points)
        for (int i = 0; i < 2; ++i) {
            low[i] = std::min(low[i], p[i]);
            high[i] = std::max(high[i], p[i]);
        }
    const double columns = std::floor((high[0] - low[0]) / spacing), rows = std::floor((high[1] - low[1]) / spacing);
    constexpr double Most = 5e7;
    // Bounds the grid before it is built. An area of 100 by 50 with spacing 0.5 has 200 * 100 =
    // 20000 cells. The negation also turns away a product that is NaN.
    if (!(columns * rows < Most)) return false;
    // Where each row of the grid enters and leaves the outline.
    std::vector<double> crossings;
    for (int j = 0; j < static_cast<int>(rows); ++j) {
        const double y = low[1] + j * double(spacing);
        crossings.clear();
        // A side counts when exactly one of its ends lies above the row. A corner on the row is
        // thus not counted twice where the outline passes through it, the number of crossings is
        // even, and a level side, which would divide by zero, is left out.
        for (const auto& [a, b] : sides)
            if ((points[a][1] > y) != (points[b][1] > y))
                crossings.push_back((points[b][0] - points[a][0]) * (y - points[a][1]) / (points[b][1] - points[a][1]) +
                                    points[a][0]);
        // Sides come in the outline's order, not from left to right. Once sorted, crossings 0 and
        // 1 bound the first stretch inside, 2 and 3 the next.
        std::sort(crossings.begin(), crossings.end());
        // With the left edge at 0, spacing 1 and crossings at 2.5 and 6, ceil gives 3 and the
        // points are 3, 4 and 5; the place at the second crossing is left out.
        for (std::size_t k = 0; k + 1 < crossings.size(); k += 2)
            for (int i = std::max(0, static_cast<int>(std::ceil((crossings[k] - low[0]) / spacing)));
                 i < static_cast<int>(columns) && low[0] + i * double(spacing) < crossings[k + 1]; ++i)
                points.push_back({low[0] + i * double(spacing), y});
    }
    plane::triangulation t;
    if (t.run(points, sides, {.what = plane::keep::inside}) != plane::outcome::ok || t.triangles().empty())
        return false;
    // The outline's points are copied as they are, even if they lie a little off the plane. Only
    // grid points are placed from flat coordinates, behind the outline's, as the ids expect.
    vtkNew<vtkPoints> placed;
    placed->DeepCopy(outline);
    for (std::size_t i = count; i < points.size(); ++i) {
        const vec3d p = frame.place(points[i]);
        placed->InsertNextPoint(p.x, p.y, p.z);
    }
    output->SetPoints(placed);
    output->SetPolys(make_polys(t.triangles(), true));
    return true;
}

// Id 0 is the centre, and each contour point owns a run of r ids from the contour inwards. A
// contour of 4 points with 3 rings has 13 points and 4 * 5 = 20 triangles; point 1 owns the ids 4,
// 5 and 6, at 0, 1/3 and 2/3 of the way. Zero rings count as one, a plain fan.
void ContourTriangulateByCenter(vtkPoints* contour, xPolyData* output, unsigned rings) {
    if (!usable(contour, output)) return;
    const long long count = contour->GetNumberOfPoints(), r = std::max(1u, rings);
    const auto points = ml::vtk::range::points(contour);
    vec3f middle;
    PointsCenter(contour, middle.data());
    vtkNew<vtkPoints> all;
    all->SetNumberOfPoints(count * r + 1);
    const auto placed = ml::vtk::range::points(all);
    placed[0] = middle;
    std::vector<ml::triangle_ids> triangles;
    triangles.reserve(count * (2 * r - 1));
    for (long long k = 0; k < count; ++k) {
        // Point 0 is joined to the last point, which closes the contour. That run isn't placed
        // yet, but only its ids are needed.
        const long long own = 1 + k * r, last = 1 + (k == 0 ? count - 1 : k - 1) * r;
        for (long long j = 0; j < r; ++j)
            placed[own + j] = points[k] + (middle - points[k]) * (static_cast<float>(j) / static_cast<float>(r));
        for (long long j = 0; j + 1 < r; ++j) {
            triangles.push_back({own + j + 1, own + j, last + j});
            triangles.push_back({last + j + 1, own + j + 1, last + j});
        }
        triangles.push_back({0, own + r - 1, last + r - 1});
    }
    output->ResetMesh();
    output->SetPoints(all);
    output->SetPolys(ml::vtk::memory::make_polys(triangles));
}

void ContourTriangulateByPlane(xPolyData* contours, xPolyData* output) {
    if (!contours || !output || !contours->HasPoints()) return;
    vec3f normal(0, 0, 1), origin;
    FitPlane(contours->GetPoints(), normal.data(), origin.data());
    const xPolyDataPtr flat = MakePolyData(), filled = MakePolyData();
    // Flattening overwrites points, so it is done on a copy and the contours stay as they are.
    CopyMesh(contours, flat.get(), true, false);
    const flat_frame frame{vec3d(normal)};
    for (vec3f& p : flat->Points()) {
        const plane::point q = frame.flatten(vec3d(p));
        p = {static_cast<float>(q[0]), static_cast<float>(q[1]), 0};
    }
    flat->PointsModified();
    xContourTriangulator::TriangulateContours(flat.get(), filled.get(), 0, flat->GetNumberOfLines(), nullptr, {}, true);
    vtkNew<vtkPoints> points;
    points->DeepCopy(contours->GetPoints());
    // The triangles were found on flat points. Putting the original points under the same ids
    // brings them back into space; the deep copy keeps the output's points apart from the
    // contours'.
    if (filled->HasPolys()) filled->SetPoints(points);
    CopyMesh(filled.get(), output, false, false);
}

void TriangulatePolygon2D(vtkPoints* polygon, xPolyData* output) {
    if (!usable(polygon, output)) return;
    const auto flat = flatten_xy(polygon);
    std::vector<plane::segment> sides;
    add_ring(sides, 0, static_cast<int>(flat.size()));
    const auto triangles = fill_rings(flat, sides);
    // The polygon itself becomes the output's points, so a later change to it shows in the mesh.
    if (!triangles.empty()) write(polygon, make_polys(triangles), output);
}

void TriangulatePolygon2DByAddingMeanAxisCenterPoints(vtkPoints* polygon, const float* normal, xPolyData* output) {
    if (!usable(polygon, output) || !normal) return;
    const long long count = polygon->GetNumberOfPoints();
    vtkNew<vtkPoints> tangents, normals, centers, all;
    for (vtkPoints* set : {tangents.Get(), normals.Get(), centers.Get()}) set->SetNumberOfPoints(count);
    ComputeTangentsAndNormalsAlongAxis(polygon, tangents, normals, normal);
    Polygon2DMeanAxisCenterPoints(polygon, tangents, normals, centers);
    // The polygon goes first because the ring below takes its ids from 0 to count - 1. The centres
    // have no sides; they are free points for the triangulation to use.
    AppendPoints({polygon, centers.Get()}, all);
    std::vector<plane::segment> sides;
    add_ring(sides, 0, static_cast<int>(count));
    plane::triangulation t;
    if (t.run(flatten_xy(all), sides, {.what = plane::keep::inside}) != plane::outcome::ok || t.triangles().empty())
        return;
    output->ResetMesh();
    output->SetPoints(all);
    output->SetPolys(make_polys(t.triangles()));
    // The triangulation knows only x and y, so the facing is settled afterwards: a mean normal
    // that points away from the wanted one turns all triangles round.
    vec3f mean;
    MeshMeanNormal(output, mean.data(), false);
    if (dot(mean, vec3f(normal)) < 0) output->ReversePolys();
}

void DelaunayTriangulate2D(vtkPoints* points, xPolyData* output) {
    if (!usable(points, output)) return;
    plane::triangulation t;
    // No sides are given, so the triangles cover the convex hull of the points.
    if (t.run(flatten_xy(points)) != plane::outcome::ok) return;
    vtkNew<vtkPoints> copy;
    copy->DeepCopy(points);
    write(copy, make_polys(t.triangles()), output);
}

}  // namespace xMeshLibrary
