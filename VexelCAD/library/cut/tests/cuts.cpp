/*
 * These tests cut painted balls and cubes with planes, boxes and scalar levels and measure what
 * comes out. Paint stores values that can be worked out again from a point's place, so
 * ExpectPainted can tell after a cut whether point and cell data were carried over correctly. The
 * checks rest mostly on sums: the areas of the two sides must give the area of the whole. The
 * scalar tests also need the cut line to be closed, shared by both sides and turned the right way.
 */
#include <gmock/gmock.h>
#include <vtkCellData.h>
#include <vtkPlane.h>

#include "VexelCAD/library/cut/CutWithPlane.h"
#include "VexelCAD/library/cut/scalar_cutter.h"
#include "VexelCAD/library/cut/scalar_lines.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/tests/shapes.h"

using ml::csg::classification;

namespace {

/// Colours and texture coordinates that follow the place of each point.
void Paint(xPolyData* mesh) {
    vtkNew<vtkFloatArray> texture;
    texture->SetName("texture");
    texture->SetNumberOfComponents(2);
    vtkNew<vtkUnsignedCharArray> colours;
    colours->SetName("colours");
    vtkNew<vtkIntArray> triangles;
    triangles->SetName("triangle");
    for (const vec3f& p : mesh->Points()) {
        texture->InsertNextTuple2(p.x, p.z);
        // On a ball of radius 10 this runs from 28 to 228, so it fits into a byte; the cast drops
        // the fraction.
        colours->InsertNextValue(static_cast<unsigned char>(128 + 10 * p.y));
    }
    // The cell value is the triangle's own index, so a piece can later name the triangle it was
    // cut from.
    for (int i = 0; i < mesh->GetNumberOfPolys(); ++i) triangles->InsertNextValue(i);
    mesh->GetPointData()->SetTCoords(texture);
    mesh->GetPointData()->SetScalars(colours);
    mesh->GetCellData()->AddArray(triangles);
}

void ExpectPainted(xPolyData* mesh, xPolyData* original) {
    vtkDataArray* const texture = mesh->GetPointData()->GetTCoords();
    vtkDataArray* const colours = mesh->GetPointData()->GetScalars();
    vtkDataArray* const triangles = mesh->GetCellData()->GetArray("triangle");
    // A failed ASSERT in a helper leaves only the helper; the test that called it goes on.
    ASSERT_TRUE(texture && colours && triangles);
    ASSERT_EQ(texture->GetNumberOfTuples(), mesh->GetNumberOfPoints());
    ASSERT_EQ(triangles->GetNumberOfTuples(), mesh->GetNumberOfPolys());
    for (int i = 0; i < mesh->GetNumberOfPoints(); ++i) {
        const vec3f p = mesh->Points()[i];
        ASSERT_NEAR(texture->GetComponent(i, 0), p.x, 1e-4);
        ASSERT_NEAR(texture->GetComponent(i, 1), p.z, 1e-4);
        // Painting already drops up to 1 from the value, and points made by a cut get a blend that
        // is stored as a whole number again, hence the wide tolerance.
        ASSERT_NEAR(colours->GetComponent(i, 0), 128 + 10 * p.y, 2.1);
    }
    for (int i = 0; i < mesh->GetNumberOfPolys(); ++i) {  // pieces lie in the triangle that they come from
        const auto whole = original->Triangles()[static_cast<int>(triangles->GetTuple1(i))];
        const auto at = [&](int k) { return ml::vec3d(original->Points()[whole[k]]); };
        // A unit normal makes the dot product below a true distance from the plane of the source
        // triangle.
        const auto normal = ml::normalized(cross(at(1) - at(0), at(2) - at(0)));
        for (const long long id : mesh->Triangles()[i])
            ASSERT_NEAR(dot(normal, ml::vec3d(mesh->Points()[id]) - at(0)), 0, 1e-5);
    }
}

}  // namespace

TEST(CutWithPlane, TheSidesTogetherAreTheWhole) {
    const xPolyDataPtr ball = MakeBall(60, 10, {}, 0.5f);
    Paint(ball.get());
    struct {
        double origin[3], normal[3];
    } planes[] = {{{0, 0, 0}, {0, 0, 1}},        // through a ring of points
                  {{0, 0, 0}, {0, 1, 0}},        // along edges, through both poles
                  {{1, 2, 3}, {0.3, -2, 0.7}},   // anywhere
                  {{0, 0, 9.99}, {0.01, 0, 1}},  // near a pole
                  {{0, 0, 20}, {0, 0, 1}}};      // beside it
    for (auto& plane : planes) {
        xPolyDataPtr above = MakePolyData(), below = MakePolyData();
        above->DeepCopy(ball.get());  // what was in an output goes
        ASSERT_TRUE(xMeshLibrary::CutWithPlane(ball.get(), plane.origin, plane.normal, above.get(), false));
        ASSERT_TRUE(xMeshLibrary::CutWithPlane(ball.get(), plane.origin, plane.normal, below.get(), true));
        // The sum only fits if neither side gets a lid over the opening and no strip along the
        // plane is lost or kept twice.
        EXPECT_NEAR(above->ComputeArea() + below->ComputeArea(), ball->ComputeArea(), 1e-3);
        // For the plane at z = 20 the whole ball lies below, so the upper side is empty and has no
        // paint to look at.
        if (above->HasPolys()) ExpectPainted(above.get(), ball.get());
        ExpectPainted(below.get(), ball.get());
        // The normals are not all of length 1, so this is a scaled distance; the sign is what
        // counts, with a little room for new points on the plane itself.
        for (const vec3f& p : above->Points())
            EXPECT_GT(dot(ml::vec3d(p) - ml::vec3d(plane.origin), ml::vec3d(plane.normal)), -1e-5);
    }
}

TEST(CutWithPlane, ABodyOnThePlaneStaysWhole) {
    const xPolyDataPtr cube = MakeCube();
    vtkNew<vtkPlane> ground;  // z = 0, upwards
    // A new vtkPlane has its origin at 0, 0, 0, so setting the normal is enough.
    ground->SetNormal(0, 0, 1);
    xPolyDataPtr part = MakePolyData();
    ASSERT_TRUE(xMeshLibrary::CutWithPlane(cube.get(), ground, part.get(), false));
    // The bottom face lies exactly on the plane and must go with the body above it; otherwise the
    // cube would be open here and a flat sheet would turn up in the other part.
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(part.get()));
    ASSERT_TRUE(xMeshLibrary::CutWithPlane(cube.get(), ground, part.get(), true));
    EXPECT_EQ(part->GetNumberOfPoints(), 0);

    // The first box is the cube's own bounds, so its faces coincide with the sides of the box and
    // must count as inside. The second box covers one corner of the cube.
    double own[] = {0, 1, 0, 1, 0, 1}, corner[] = {0.5, 2, 0.5, 2, 0.5, 2};
    ASSERT_TRUE(xMeshLibrary::CutWithBounds(cube.get(), part.get(), own, true));
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(part.get()));
    ASSERT_TRUE(xMeshLibrary::CutWithBounds(cube.get(), part.get(), corner, true));
    // Three faces give a quarter each, 3 * 0.25 = 0.75, and the other side keeps 6 - 0.75 = 5.25.
    // No new faces are added along the box.
    EXPECT_NEAR(part->ComputeArea(), 0.75, 1e-6);
    ASSERT_TRUE(xMeshLibrary::CutWithBounds(cube.get(), part.get(), corner, false));
    EXPECT_NEAR(part->ComputeArea(), 5.25, 1e-6);
}

TEST(CutWithPlane, BadInputChangesNothing) {
    xPolyDataPtr torn = MakeCube(), empty = MakePolyData(), output = MakeCube();
    torn->Points()[3].y = NAN;
    double origin[] = {0, 0, 0.5}, normal[] = {0, 0, 1}, none[] = {0, NAN, 1};
    // One point that is not a number, no triangles at all, and no mesh: each must be refused
    // before the output is touched, which still has the 12 triangles of its cube.
    for (xPolyData* bad : {torn.get(), empty.get(), static_cast<xPolyData*>(nullptr)}) {
        EXPECT_FALSE(xMeshLibrary::CutWithPlane(bad, origin, normal, output.get(), false));
        EXPECT_EQ(output->GetNumberOfPolys(), 12);
    }
    // Input and output are the same mesh here, so a cut that cleared its output first would lose
    // the input.
    EXPECT_FALSE(xMeshLibrary::CutWithPlane(output.get(), origin, none, output.get(), false));
    EXPECT_EQ(output->GetNumberOfPolys(), 12);
}

TEST(ScalarCutter, SidesShareTheLineAndStayTight) {
    const xPolyDataPtr ball = MakeBall(40);
    std::vector<float> values;  // whole numbers, so that many points and edges lie on the level
    // A point at x = 3, z = 2 gets 1 * 1 = 1 and so lies exactly on the level that is cut below.
    for (const vec3f& p : ball->Points()) values.push_back(std::round(p.x / 3) * std::round(p.z / 2));
    ml::vtk::poly::scalar_cutter cutter;
    ASSERT_TRUE(cutter.build(ball.get(), std::span<const float>(values), 1));
    xPolyDataPtr both = MakePolyData();
    both->ShallowCopy(cutter.take(classification::both, false).mesh);
    // The mesh with both sides stays closed only if the triangles on either side of the line use
    // the same points.
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(both.get()));
    EXPECT_TRUE(xMeshLibrary::IsMeshManifold(both.get()));
    EXPECT_NEAR(both->ComputeVolume(), ball->ComputeVolume(), 1e-2);
    double area = 0;
    for (const auto side : {classification::below, classification::above}) {
        xPolyDataPtr part = MakePolyData();
        part->ShallowCopy(cutter.take(side, false).mesh);
        area += part->ComputeArea();
    }
    EXPECT_NEAR(area, ball->ComputeArea(), 1e-2);
}

TEST(ScalarLines, CloseAndKeepTheLowerPartOnTheirLeft) {
    const xPolyDataPtr ball = MakeBall(40, 10);
    for (const double height : {0.0, 0.3}) {  // 0 runs along edges
        std::vector<double> values;
        // Rounding leaves points of the equator slightly off 0; setting them to exactly 0 makes
        // the line run through points and edges instead of just beside them.
        for (const vec3f& p : ball->Points()) values.push_back(std::abs(p.z) < 1e-5 ? 0 : p.z);
        const auto lines = ml::vtk::poly::make_embedded_graph(ball.get(), std::span<const double>(values), height,
                                                              classification::below);
        ASSERT_EQ(lines.paths.size(), 1);
        const auto path = lines.paths[0];
        // A closed path repeats its first index at the end, so the loop below needs no extra step
        // for the last segment.
        EXPECT_EQ(path.front(), path.back());
        double area = 0;  // seen from above; the lower part is on the left when it turns clockwise
        for (std::size_t i = 0; i + 1 < path.size(); ++i) {
            const vec3f &a = lines.points[path[i]], &b = lines.points[path[i + 1]];
            area += (a.x * b.y - a.y * b.x) / 2;
        }
        // The circle at this height has a squared radius of 100 - height * height, for 0.3 that is
        // 99.91. The minus sign stands for the clockwise turn.
        EXPECT_NEAR(area, -M_PI * (100 - height * height), 1);
    }
}
