/*
 * Checks the triangulation of outlines, concave hulls, bands and spanned loops against areas and
 * counts that can be worked out by hand. Rings lie in a tilted plane, so code that takes z for up
 * would give itself away. Their expected areas are those of regular polygons and not of circles,
 * which allows narrow tolerances, while hulls get some per cent. The tests share no state.
 */
#include <gtest/gtest.h>
#include <vtkCellArray.h>
#include <vtkPoints.h>
#include <vtkTransform.h>

#include <cmath>

#include "VexelCAD/library/holes/MeshFigures.h"
#include "VexelCAD/library/holes/MinimalSurface.h"
#include "VexelCAD/library/holes/TriangulateConcaveHull2D.h"
#include "VexelCAD/library/holes/TriangulateCurves.h"
#include "VexelCAD/library/holes/TriangulateOnPlaneContour.h"
#include "VexelCAD/library/holes/xContourTriangulator.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/tests/shapes.h"

namespace {

using namespace xMeshLibrary;

vtkSmartPointer<vtkPoints> Points(const std::vector<vec3f>& list) {
    vtkNew<vtkPoints> points;
    for (const vec3f& p : list) points->InsertNextPoint(p.x, p.y, p.z);
    return points;
}
/// A ring in a tilted plane, so that nothing lies level.
std::vector<vec3f> Ring(int count, float radius, vec3f center = {}, bool reversed = false) {
    std::vector<vec3f> ring;
    for (int i = 0; i < count; ++i) {
        const double a = 2 * M_PI * (reversed ? -i : i) / count, x = radius * std::cos(a), y = radius * std::sin(a);
        // The squares of 0.8 and 0.6 add up to 1, so the tilted ring is still a circle of the
        // given radius.
        ring.push_back(center + vec3f(float(x * 0.8), float(y), float(x * 0.6)));
    }
    return ring;
}
// The normal of a ring that is not reversed: (0.8, 0, 0.6) x (0, 1, 0).
const float Up[3] = {-0.6f, 0, 0.8f};

}  // namespace

TEST(ContourTriangulator, HolesIslandsAndPieces) {
    // A ring with a hole and an island; the outer ring comes in two lines that run against each other.
    const xPolyDataPtr mesh = MakePolyData();
    vtkNew<vtkPoints> points;
    vtkNew<vtkCellArray> lines;
    const auto add = [&](const std::vector<vec3f>& ring) {
        const long long first = points->GetNumberOfPoints(), count = static_cast<long long>(ring.size());
        for (const vec3f& p : ring) points->InsertNextPoint(p.x, p.y, p.z);
        return std::pair(first, count);
    };
    const auto [outer, n] = add(Ring(40, 10));
    lines->InsertNextCell(21);
    for (int i = 0; i <= 20; ++i) lines->InsertCellPoint(outer + i);
    lines->InsertNextCell(21);
    // Both lines go from point 0 to point 20, this one by way of 39, so joining them means
    // reversing one.
    for (int i = 0; i <= 20; ++i) lines->InsertCellPoint(outer + (40 - i) % n);
    for (const float radius : {6.f, 3.f}) {
        const auto [first, count] = add(Ring(30, radius));
        lines->InsertNextCell(31);
        // The last of the 31 entries is the first point again, which closes the line.
        for (int i = 0; i <= 30; ++i) lines->InsertCellPoint(first + i % count);
    }
    mesh->SetPoints(points);
    mesh->SetLines(lines);
    const xPolyDataPtr filled = MakePolyData();
    std::vector<xPolyDataPtr> groups;
    ASSERT_EQ(xContourTriangulator::TriangulateContours(
                  mesh.get(), filled.get(), 0, 4, nullptr, [&]() -> auto& { return groups; }, false),
              1);
    const auto area = [](int n, double r) { return n * r * r * std::sin(2 * M_PI / n) / 2; };
    // The ring of radius 6 takes its area away and the island of radius 3 gives its own back. The
    // outlines have 40 + 30 + 30 points, so 100 in the result means that none were added.
    EXPECT_NEAR(filled->ComputeArea(), area(40, 10) - area(30, 6) + area(30, 3), 1e-3);
    EXPECT_EQ(filled->GetNumberOfPoints(), 100);
    ASSERT_EQ(groups.size(), 2u);
    // The outer ring with its hole has two lines and the island one, which makes 3 once the halves
    // are joined.
    EXPECT_EQ(groups[0]->GetNumberOfLines() + groups[1]->GetNumberOfLines(), 3);

    vtkNew<xContourTriangulator> filter;
    filter->SetInputData(mesh.get());
    filter->Update();
    EXPECT_EQ(filter->GetOutput()->GetNumberOfPolys(), filled->GetNumberOfPolys());
    EXPECT_EQ(filter->GetTriangulationError(), 0);
}

TEST(TriangulateOnPlaneContour, FlatSurfacesFaceTheirNormal) {
    const auto outline = Points(Ring(60, 5)), hole = Points(Ring(20, 2));
    const double whole = 60 * 25 * std::sin(2 * M_PI / 60) / 2, inner = 20 * 4 * std::sin(2 * M_PI / 20) / 2;
    const xPolyDataPtr mesh = MakePolyData();
    const float origin[3] = {0, 0, 0};
    vec3f normal;
    TriangulateOnPlaneContour(outline, {hole}, mesh.get(), false, Up, origin);
    EXPECT_NEAR(mesh->ComputeArea(), whole - inner, 1e-3);
    MeshMeanNormal(mesh.get(), normal.data(), false);
    EXPECT_GT(dot(normal, vec3f(Up)), 0.99);

    ASSERT_TRUE(TriangulateOnPlaneContourDelaunay(outline, mesh.get(), Up, 0.5f));
    EXPECT_NEAR(mesh->ComputeArea(), whole, 1e-3);
    // The outline has just 60 points, so more than 300 means that points were set inside.
    EXPECT_GT(mesh->GetNumberOfPoints(), 300);
    MeshMeanNormal(mesh.get(), normal.data(), false);
    // This filling faces against the normal it is given, unlike the one above.
    EXPECT_LT(dot(normal, vec3f(Up)), -0.99);
    // The outline crosses itself and has to be refused.
    EXPECT_FALSE(TriangulateOnPlaneContourDelaunay(Points({{0, 0, 0}, {1, 1, 0}, {1, 0, 0}, {0, 1, 0}}), mesh.get(),
                                                   std::array<float, 3>{0, 0, 1}.data(), 0.3f));

    ContourTriangulateByCenter(outline, mesh.get(), 3);
    // Three rings of 60 and the centre make 181 points; 60 triangles round the centre and two
    // bands of 120 make 300.
    EXPECT_EQ(mesh->GetNumberOfPoints(), 181);
    EXPECT_EQ(mesh->GetNumberOfPolys(), 300);
    EXPECT_NEAR(mesh->ComputeArea(), whole, 1e-3);
}

TEST(TriangulatePolygon2D, OutlinesOfAllKinds) {
    // A comb: long thin teeth.
    std::vector<vec3f> comb{{0, -1, 5}, {10, -1, 5}};
    for (int i = 10; i > 0; --i) {
        comb.push_back({float(i), 8, 5});
        comb.push_back({i - 0.5f, 0, 5});
    }
    const auto polygon = Points(comb);
    const xPolyDataPtr mesh = MakePolyData();
    TriangulatePolygon2D(polygon, mesh.get());
    const double area = mesh->ComputeArea();
    // The mesh uses the polygon's own points object, so ids agree with the outline. Without new
    // points n corners give n - 2 triangles, here 20 for 22.
    EXPECT_EQ(mesh->GetPoints(), polygon.Get());
    EXPECT_EQ(mesh->GetNumberOfPolys(), static_cast<long long>(comb.size()) - 2);
    for (const float side : {1.f, -1.f}) {
        const float wanted[3] = {0, 0, side};
        TriangulatePolygon2DByAddingMeanAxisCenterPoints(polygon, wanted, mesh.get());
        vec3f normal;
        MeshMeanNormal(mesh.get(), normal.data(), false);
        EXPECT_NEAR(normal.z, side, 1e-3);
        EXPECT_NEAR(mesh->ComputeArea(), area, 1e-3);
        if (side > 0) {
            EXPECT_GT(mesh->GetNumberOfPolys(), static_cast<long long>(comb.size()) - 2);
        }
    }

    TriangulatePolygon2D(Points({{0, 0, 0}, {2, 2, 0}, {2, 0, 0}, {0, 2, 0}}), mesh.get());  // a bow tie
    EXPECT_GT(mesh->GetNumberOfPolys(), 0);
}

TEST(ConcaveHull, FollowsTheShape) {
    // Points on an L: the convex hull would fill its notch.
    std::vector<vec3f> cloud;
    for (int x = 0; x <= 40; ++x)
        for (int y = 0; y <= 40; ++y)
            if (x <= 10 || y <= 10) cloud.push_back({x * 0.25f, y * 0.25f, 1});
    const xPolyDataPtr hull = MakePolyData();
    TriangulateConcaveHull2D(Points(cloud), hull.get(), 0.5, 1);
    // One arm of 10 x 2.5 and the rest of the other, 7.5 x 2.5, make 43.75.
    const double area = 10 * 2.5 + 7.5 * 2.5;
    EXPECT_NEAR(hull->ComputeArea(), area, 0.1 * area);
    ConcaveHull2D(Points(cloud), hull.get(), 1, 0.5, 2);
    // The convex hull has 100 - 7.5 * 7.5 / 2, about 71.9, so more than 73.75 needs an outline
    // that stands off from the points.
    EXPECT_GT(hull->ComputeArea(), area + 30);
}

TEST(ConcaveHull, OfAShadow) {
    const xPolyDataPtr ball = MakeBall(30, 10, {5, 6, 7}), region = MakePolyData(), outline = MakePolyData();
    vtkNew<vtkTransform> way;
    double direction[3] = {1, 1, 0};
    for (const float offset : {0.f, 2.f}) {
        ConcaveHull2D(ball.get(), direction, region.get(), outline.get(), way, offset, 0.2, 2);
        const double area = M_PI * (10 + offset) * (10 + offset);
        EXPECT_NEAR(region->ComputeArea(), area, 0.03 * area);
        // The outline lies across the direction in the plane through the ball's centre, where x +
        // y is 5 + 6 = 11.
        for (const vec3f& p : outline->Points()) EXPECT_NEAR(p.x + p.y, 11, 0.01);
    }
}

TEST(TriangulateCurves, BandsUseAllPoints) {
    const auto many = Points(Ring(50, 4, {0, 0, 3})), few = Points(Ring(20, 4));
    const xPolyDataPtr there = MakePolyData(), back = MakePolyData();
    EXPECT_TRUE(TriangulateContours(many, few, there.get(), true, nullptr));
    EXPECT_FALSE(TriangulateContours(few, many, back.get(), true, nullptr));
    for (const xPolyDataPtr* one : {&there, &back}) {
        const xPolyDataPtr& band = *one;
        // A triangle of the band uses up one rim edge, which makes 50 + 20 whichever rim comes
        // first; the returned value is what differs.
        EXPECT_EQ(band->GetNumberOfPolys(), 70);
        EXPECT_TRUE(IsMeshManifold(band.get()));
        std::vector<xPolyDataPtr> rims;
        BoundaryEdges(band.get(), rims);
        EXPECT_EQ(rims.size(), 2u);
    }
    TriangulateEqualCurves(many, Points(Ring(50, 2)), there.get(), true, 3);
    // Three steps between rims of 50 points make four rows of points and three bands of 100
    // triangles.
    EXPECT_EQ(there->GetNumberOfPoints(), 200);
    EXPECT_EQ(there->GetNumberOfPolys(), 300);
}

TEST(MinimalSurface, SpansALoop) {
    std::vector<vec3f> saddle;
    for (int i = 0; i < 80; ++i) {
        const double a = 2 * M_PI * i / 80;
        saddle.push_back({float(5 * std::cos(a)), float(5 * std::sin(a)), float(std::cos(2 * a))});
    }
    const xPolyDataPtr skin = MakePolyData();
    ASSERT_TRUE(MinimalSurface(Points(saddle), 0.5, 5, skin.get(), true));
    EXPECT_GT(skin->GetNumberOfPolys(), 300);
    const xPolyDataPtr rim = MakePolyData();
    BoundaryEdges(skin.get(), rim.get());
    for (const vec3f& p : rim->Points()) EXPECT_NEAR(std::hypot(p.x, p.y), 5, 0.01);
    // The rim's heights run from -1 to 1, and a minimal surface does not leave the convex hull of
    // its rim.
    for (const vec3f& p : skin->Points()) EXPECT_LT(std::abs(p.z), 1.01);

    const float up[3] = {0, 0, 1};
    const xPolyDataPtr ball = MakeBall(20, 8), field = MakePolyData();
    ASSERT_TRUE(FitSurfaceOnPoints(ball.get(), field.get(), Points(saddle), up));
    // The limit is on the squared distance, so it allows 0.1.
    for (const vec3f& p : saddle) EXPECT_LT(field->polygon_tree()->closest(p).distance2, 0.01f);
}
