/*
 * Checks what the mesh library does to points, cells and attributes when meshes are copied,
 * adopted, cleaned, welded, measured or edited. Inputs come from shapes.h or from Outside, which
 * builds plain VTK meshes with cells that are not triangles. Number tags points or cells with
 * their index before an operation and Numbers reads the tags afterwards, so a test sees where each
 * element went. VTK counts lines before polygons in cell data, which decides the expected tags
 * wherever a mesh has both.
 */
#include <gmock/gmock.h>
#include <vtkCellData.h>
#include <vtkTransform.h>

#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/mesh/PointOnMesh.h"
#include "VexelCAD/library/mesh/Points.h"
#include "VexelCAD/library/mesh/SignedVolume.h"
#include "VexelCAD/library/mesh/clean_polys.h"
#include "VexelCAD/library/tests/shapes.h"

using ml::triangle_ids;
using testing::ElementsAre;
using testing::ElementsAreArray;

namespace {

/// Numbers as an attribute, so that one can see where each element went.
void Number(vtkDataSetAttributes* data, vtkIdType count) {
    vtkNew<vtkIntArray> numbers;
    numbers->SetName("number");
    for (int i = 0; i < count; ++i) numbers->InsertNextValue(i);
    // Setting them as scalars also gives the array a role, which the copying test expects to
    // survive.
    data->SetScalars(numbers);
}
std::vector<int> Numbers(vtkDataSetAttributes* data) {
    // The cast gives null when the array is missing or of another type; the result is then an
    // empty list.
    auto* const numbers = vtkArrayDownCast<vtkIntArray>(data->GetArray("number"));
    return numbers ? std::vector<int>(numbers->Begin(), numbers->End()) : std::vector<int>();
}

// Builds a plain VTK mesh over five fixed points, a square of side 2 and one point inside it. Ids
// are not checked, so a test can name points that do not exist. Each polygon carries its place in
// the list as cell data.
vtkSmartPointer<vtkPolyData> Outside(const std::vector<std::vector<vtkIdType>>& polys, int type = VTK_DOUBLE) {
    const auto mesh = vtkSmartPointer<vtkPolyData>::New();
    vtkNew<vtkPoints> points;
    points->SetDataType(type);
    const double corners[][3] = {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}, {1, 0.5, 0}};
    for (const auto& p : corners) points->InsertNextPoint(p);
    mesh->SetPoints(points);
    vtkNew<vtkCellArray> cells;
    for (const auto& ids : polys) cells->InsertNextCell(static_cast<vtkIdType>(ids.size()), ids.data());
    mesh->SetPolys(cells);
    Number(mesh->GetCellData(), static_cast<vtkIdType>(polys.size()));
    return mesh;
}

TEST(Meshes, ShareTheirArraysUntilOneChanges) {
    const xPolyDataPtr ball = MakeBall(10);
    const auto points = ball->GetNumberOfPoints(), triangles = ball->GetNumberOfPolys();
    // Each change works on a mesh in place, and each must take its own arrays before it writes.
    const std::function<void(xPolyData*)> changes[]{
        [](xPolyData* mesh) { xMeshLibrary::CleanPolys(mesh, mesh, false); },
        [](xPolyData* mesh) { xMeshLibrary::CleanMesh(mesh, mesh, false, true); },
        [](xPolyData* mesh) { ml::vtk::poly::merge_points(mesh, mesh, true); },
        [](xPolyData* mesh) { mesh->ResetAll(); },
        [](xPolyData* mesh) { mesh->ResetMesh(); },
    };
    for (const auto& change : changes) {
        const xPolyDataPtr other = MakePolyData();
        // The copy shares its arrays with ball, so a change written straight into them would show
        // in ball's counts below.
        other->ShallowCopy(ball.get());
        change(other.get());
        // The difference of addresses is the index of the change, which tells a failing one from
        // the others.
        ASSERT_EQ(ball->GetNumberOfPoints(), points) << &change - changes;
        ASSERT_EQ(ball->GetNumberOfPolys(), triangles) << &change - changes;
    }
}

TEST(MeshesFromOutside, BecomeTriangles) {
    // A square, a pentagon with a dent, a triangle, a line and nothing.
    const auto source = Outside({{0, 1, 2, 3}, {0, 4, 1, 2, 3}, {0, 1, 2}, {0, 1}, {}});
    // Runs one way of taking over the source and expects the same triangles from each.
    const auto taken = [&](auto&& take) {
        xPolyDataPtr mesh = MakePolyData();
        take(mesh.get());
        EXPECT_EQ(mesh->Points().size(), 5u);
        // A polygon with n corners gives n - 2 triangles that inherit its number: two for the
        // square, three for the pentagon, one for the triangle. The line and the empty cell give
        // none.
        EXPECT_EQ(Numbers(mesh->GetCellData()), (std::vector{0, 0, 1, 1, 1, 2}));
        // The dent takes a triangle of 0.5 out of the square, which leaves 3.5. A plain fan from
        // the pentagon's first corner would cover 0.5 + 2 + 2 = 4.5, so the dent must be
        // respected.
        EXPECT_NEAR(mesh->ComputeArea(), 4 + 3.5 + 2, 1e-6);
    };
    taken([&](xPolyData* mesh) { EXPECT_TRUE(mesh->Adopt(source)); });
    taken([&](xPolyData* mesh) { mesh->ShallowCopy(source); });
    taken([&](xPolyData* mesh) { xMeshLibrary::CopyMesh(source, mesh, false, true); });
    EXPECT_EQ(source->GetNumberOfPolys(), 5) << "the source must stay as it is";

    vtkNew<vtkPolyData> strip;
    strip->SetPoints(source->GetPoints());
    vtkNew<vtkCellArray> strips;
    strips->InsertNextCell({0, 1, 3, 2});
    // Ids may also arrive with 32 bits, and reading them must allow for that width.
    strips->ConvertTo32BitStorage();
    strip->SetStrips(strips);
    xPolyDataPtr mesh = MakePolyData();
    mesh->ShallowCopy(strip);
    // Every second triangle of a strip runs the other way round. The strip 0, 1, 3, 2 therefore
    // gives 0, 1, 3 and then 1, 2, 3 instead of 1, 3, 2.
    EXPECT_THAT(mesh->Triangles(), ElementsAre(triangle_ids{0, 1, 3}, triangle_ids{1, 2, 3}));
}

TEST(MeshesFromOutside, AreRefusedOrMendedWhenTheyNameMissingPoints) {
    // Only points 0 to 4 exist, so the second and third triangles are bad, one above the range and
    // one below it.
    const auto damaged = Outside({{0, 1, 2}, {0, 1, 5}, {-1, 1, 2}, {0, 2, 3}});
    // Starting from a cube shows that a refused Adopt leaves the old twelve triangles alone,
    // whereas ShallowCopy drops the bad triangles and takes the rest.
    const xPolyDataPtr mesh = MakeCube();
    const Status status = mesh->Adopt(damaged);
    ASSERT_FALSE(status);
    EXPECT_EQ(status.error().kind, Failure::Kind::BadInput);
    EXPECT_EQ(mesh->GetNumberOfPolys(), 12);
    mesh->ShallowCopy(damaged);
    EXPECT_THAT(mesh->Triangles(), ElementsAre(triangle_ids{0, 1, 2}, triangle_ids{0, 2, 3}));
}

TEST(Welding, KeepsTheOrderOfFirstAppearance) {
    const float nan = std::nanf("");
    const vec3f a(0, 0, 0), b(1, 0, 0), c(0, 1, 0), d(1, 1, 0);
    // Points 3 and 5 repeat b and c, and point 6 equals a because -0 equals 0. NaN equals nothing,
    // not even itself, so points 7 and 8 both stay.
    const xPolyDataPtr soup =
        MakeMesh({a, b, c, b, d, c, {-0.f, 0, -0.f}, {nan, 0, 0}, {nan, 0, 0}}, {{0, 1, 2}, {3, 4, 5}});
    Number(soup->GetPointData(), 9);
    const xPolyDataPtr welded = MakePolyData();
    ml::vtk::poly::merge_points(soup.get(), welded.get(), true);
    EXPECT_THAT(welded->Triangles(), ElementsAre(triangle_ids{0, 1, 2}, triangle_ids{1, 3, 2}));
    // The survivors keep the number of their first appearance, so d, which was point 4, becomes
    // point 3 in the triangles above.
    EXPECT_THAT(Numbers(welded->GetPointData()), ElementsAre(0, 1, 2, 4, 7, 8));

    // Now the second triangle uses a NaN point and must go. Both NaN points go too, leaving 7 of
    // 9, while unused points with proper coordinates remain.
    soup->Triangles()[1][0] = 7;
    EXPECT_TRUE(ml::vtk::poly::remove_polys_with_nans(soup.get(), welded.get(), true));
    EXPECT_EQ(welded->Triangles().size(), 1u);
    EXPECT_EQ(welded->Points().size(), 7u);
}

TEST(Cleaning, UnitesNearPointsAndRenumbersAllCells) {
    // Points 4 and 5 lie a hair beside 2 and 3, and point 0 belongs to no cell. Once 2 and 4 are
    // united, the third triangle has two equal corners and collapses.
    const xPolyDataPtr mesh =
        MakeMesh({{9, 9, 9}, {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1e-6f, 0}, {0, 1, 1e-6f}, {1, 1, 0}, {5, 5, 5}},
                 {{1, 2, 3}, {4, 6, 5}, {2, 4, 6}});
    vtkNew<vtkCellArray> line;
    line->InsertNextCell({7, 4});
    mesh->SetLines(line);
    Number(mesh->GetPointData(), 8);
    // Number 0 falls on the line and 1 to 3 on the triangles.
    Number(mesh->GetCellData(), 4);
    const xPolyDataPtr exact = MakePolyData();
    xMeshLibrary::CleanPolysWithoutTolerance(mesh.get(), exact.get(), false);
    // Without tolerance only the unused point 0 goes, so 7 of 8 remain.
    EXPECT_EQ(exact->Points().size(), 7u);
    EXPECT_EQ(exact->GetPointData()->GetNumberOfArrays(), 0);

    // Input and output are the same mesh. Old points 1, 2, 3, 6 and 7 become 0 to 4, so the line
    // from 7 to 4 now runs from 4 to 1, as point 4 was united with 2.
    xMeshLibrary::CleanPolys(mesh.get(), mesh.get(), true);
    EXPECT_THAT(mesh->Triangles(), ElementsAre(triangle_ids{0, 1, 2}, triangle_ids{1, 3, 2}));
    EXPECT_THAT(mesh->Lines()[0], ElementsAre(4, 1));
    EXPECT_THAT(Numbers(mesh->GetPointData()), ElementsAre(1, 2, 3, 6, 7));
    EXPECT_THAT(Numbers(mesh->GetCellData()), ElementsAre(0, 1, 2));
}

TEST(Copying, TakesOneKindOfCellsAndAllRoles) {
    // The copy begins as a ball, so whatever survives of its old content would be noticed.
    const xPolyDataPtr mesh = MakeCube(), copy = MakeBall(4);
    mesh->ComputeNormals(false);
    Number(mesh->GetPointData(), 8);
    xMeshLibrary::CopyMesh(mesh.get(), copy.get(), false, true);
    EXPECT_THAT(copy->Triangles(), ElementsAreArray(mesh->Triangles()));
    EXPECT_TRUE(copy->HasNormals());
    // Different addresses prove that the normals were copied and are not shared.
    EXPECT_NE(copy->GetPointNormalsPointer(), mesh->GetPointNormalsPointer());
    EXPECT_EQ(copy->GetPointData()->GetScalars(), copy->GetPointData()->GetArray("number"));
    // The third argument takes lines in place of triangles and the fourth asks for the attributes.
    // The cube has no lines, so its points arrive without cells or normals.
    xMeshLibrary::CopyMesh(mesh.get(), copy.get(), true, false);
    EXPECT_EQ(copy->GetNumberOfCells(), 0);
    EXPECT_EQ(copy->Points().size(), 8u);
    EXPECT_FALSE(copy->HasPointNormals());
    xMeshLibrary::CopyMesh(mesh.get(), mesh.get(), false, false);
    EXPECT_TRUE(mesh->HasNormals()) << "a copy into itself changes nothing";
}

TEST(Copying, GivesEachTriangleItsOwnDataBesideLines) {
    const xPolyDataPtr mesh =
        MakeMesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}, {0, 0, 5}}, {{0, 1, 2}, {1, 3, 2}, {0, 1, 4}});
    mesh->ComputePolyNormals();
    vtkNew<vtkCellArray> line;
    line->InsertNextCell({3, 4});
    mesh->SetLines(line);
    Number(mesh->GetCellData(), 4);
    const xPolyDataPtr part = MakePolyData();
    // The masks keep the third triangle and its points 0, 1 and 4. With the line counted first,
    // its cell data sits at index 3, though it is triangle 2.
    const unsigned char last[] = {0, 0, 1}, points[] = {1, 1, 0, 0, 1};
    ml::vtk::poly::subset_polys(mesh.get(), part.get(), ml::alg_r::mapping_from_mask(last),
                                ml::alg_r::mapping_from_mask(points), true);
    EXPECT_THAT(Numbers(part->GetCellData()), ElementsAre(3));
    // The kept triangle spans x and z, so its normal is (0, -1, 0). Poly normals count triangles
    // only, so after the full copy below its y is at 3 * 2 + 1 = 7.
    EXPECT_EQ(part->GetPolyNormalsPointer()[1], -1);

    xMeshLibrary::CopyMesh(mesh.get(), part.get(), false, true);
    EXPECT_THAT(Numbers(part->GetCellData()), ElementsAre(1, 2, 3));
    EXPECT_EQ(part->GetPolyNormalsPointer()[7], -1);
    xMeshLibrary::CopyMesh(mesh.get(), part.get(), true, true);
    EXPECT_THAT(Numbers(part->GetCellData()), ElementsAre(0));
}

TEST(Normals, SplitACubeAtItsEdges) {
    const xPolyDataPtr cube = MakeCube(), ball = MakeBall(30);
    cube->ComputeNormals(true);
    // Each of the 8 corners meets three sides and needs a point for each of their normals, 24 in
    // all.
    EXPECT_EQ(cube->Points().size(), 24u);
    for (std::size_t i = 0; i < 12; ++i)
        for (const long long p : cube->Triangles()[i])
            EXPECT_EQ(vec3f(cube->GetPointNormalsPointer() + 3 * p), vec3f(cube->GetPolyNormalsPointer() + 3 * i));
    const std::size_t before = ball->Points().size();
    ball->ComputeNormals(true);
    EXPECT_EQ(ball->Points().size(), before) << "a smooth surface has no sharp edges";
    // The radius is 10 and the normal has length 1, so 9.98 allows a tilt of less than four
    // degrees from the radius.
    for (std::size_t i = 0; i < before; ++i)
        EXPECT_GT(dot(vec3f(ball->GetPointNormalsPointer() + 3 * i), ball->Points()[i]), 9.98f);
}

TEST(Bounds, FollowThePointsUnlessFrozen) {
    const xPolyDataPtr mesh = MakeCube();
    EXPECT_THAT(std::vector(mesh->GetBounds(), mesh->GetBounds() + 6), ElementsAre(0, 1, 0, 1, 0, 1));
    vtkNew<vtkTransform> move;
    move->Translate(5, 0, 0);
    // While frozen, the box keeps its old values although the points move; the first question
    // after thawing must see the move.
    mesh->SetDisableComputeBounds(true);
    mesh->TransformPoints(move, false);
    EXPECT_EQ(mesh->GetBounds()[0], 0);
    mesh->SetDisableComputeBounds(false);
    EXPECT_EQ(mesh->GetBounds()[0], 5);
    EXPECT_EQ(mesh->GetPointsCenter()[0], 5.5);
    mesh->ResetMesh();
    // An empty mesh has a box whose minimum is above its maximum, as VTK marks bounds that hold
    // nothing.
    EXPECT_THAT(std::vector(mesh->GetBounds(), mesh->GetBounds() + 6), ElementsAre(1, -1, 1, -1, 1, -1));
}

TEST(Fingerprints, KeepTheDigitsOfEachProjectVersion) {
    const xPolyDataPtr mesh = MakeMesh({{-1, 0, 0}, {2, 0, 0}, {2, 4, 0}}, {{0, 1, 2}});
    // These strings are expected digit for digit: version 1 writes three decimals, version 2 six.
    // Version 3 ends with 0, 0, 1, which matches the triangle's normal, yet asking for it must not
    // leave normals in the mesh.
    EXPECT_EQ(mesh->GetHashString(1), "310.5002.0000.000-1.0002.0000.0004.0000.0000.0004.000");
    EXPECT_TRUE(testing::Matches(testing::StartsWith("310.5000002.000000"))(mesh->GetHashString(2)));
    EXPECT_TRUE(testing::Matches(testing::EndsWith("0.0000000.0000001.000000"))(mesh->GetHashString(3)));
    EXPECT_FALSE(mesh->HasPolyNormals());
    EXPECT_EQ(mesh->GetHash(1), mesh->GetHash(1));
    const auto before = mesh->GetHash(2);
    mesh->Points()[0].x = -2;
    // The coordinate was written directly through the span, so the mesh is told of it before the
    // hash is asked for again.
    mesh->PointsModified();
    EXPECT_NE(mesh->GetHash(2), before);
}

TEST(Measures, CountSharedEdgesOnceOrTwice) {
    const xPolyDataPtr mesh = MakeMesh({{0, 0, 0}, {3, 0, 0}, {0, 4, 0}, {3, 4, 0}}, {{0, 1, 2}, {3, 2, 1}});
    // Two triangles with sides 3, 4 and 5 share the longest. Counted once, the edges sum to 19
    // over 5; counted for each triangle, to 24 over 6, which is 4.
    EXPECT_FLOAT_EQ(xMeshLibrary::MeanEdgeLength(mesh.get(), true), 19.f / 5);
    EXPECT_FLOAT_EQ(xMeshLibrary::MeanEdgeLength(mesh.get(), false), 4);
    EXPECT_FLOAT_EQ(xMeshLibrary::MaxMeshEdgeLength(mesh.get()), 5);
    EXPECT_NEAR(MakeCube()->ComputeArea(), 6, 1e-9);
    EXPECT_NEAR(MakeCube()->ComputeVolume(), 1, 1e-9);
    EXPECT_EQ(mesh->GetNumberOfRegions(), 1);
}

TEST(Measures, TellABodyThatIsInsideOut) {
    const xPolyDataPtr cube = MakeCube();
    cube->ReversePolys();
    EXPECT_NEAR(SignedVolume(*cube), -1, 1e-6);
    // The second call meets a body that already faces outwards and must leave it so.
    for (int i = 0; i < 2; ++i) FaceOutwards(*cube);
    EXPECT_NEAR(SignedVolume(*cube), 1, 1e-6);
}

TEST(Projection, MovesPointsOntoAPlacedMesh) {
    const xPolyDataPtr cube = MakeCube();
    vtkNew<vtkTransform> place;
    place->Translate(10, 0, 0);
    vtkNew<vtkPoints> points;
    points->InsertNextPoint(10.75, 0.25, 7);
    points->InsertNextPoint(0, 0.25, 0.75);
    // The cube is placed at x from 10 to 11, and the points are given and returned in that placed
    // space. The first drops onto the upper side at z = 1, the second moves to the side at x = 10.
    xMeshLibrary::ProjectPointsToMesh(cube.get(), place, points);
    EXPECT_THAT(ml::vtk::range::points(points), ElementsAre(vec3f(10.75, 0.25, 1), vec3f(10, 0.25, 0.75)));
    std::vector<long long> ids;
    xMeshLibrary::PointOnMeshIds(cube.get(), points, ids);
    // Here the cube is not placed, so both points lie far out along x. The nearest corner is (1,
    // 0, 1), whose id is 1 + 4 = 5.
    EXPECT_THAT(ids, ElementsAre(5, 5));
    xMeshLibrary::PointOnMeshIds(MakePolyData().get(), points, ids);
    EXPECT_EQ(ids.size(), 2u) << "without reference points nothing changes";
}

TEST(CurvePoints, AreEditedInPlace) {
    // Each letter becomes a point with its character code as x, so an edit can be read back as a
    // string.
    const auto edited = [](const char* names, auto&& edit) {
        vtkNew<vtkPoints> points;
        for (const char* c = names; *c; ++c) points->InsertNextPoint(*c, 0, 0);
        edit(points.GetPointer());
        std::string result;
        for (const vec3f& p : ml::vtk::range::points(points)) result += static_cast<char>(p.x);
        return result;
    };
    using namespace xMeshLibrary;
    const float x[] = {'x', 0, 0};
    EXPECT_EQ(edited("abc", [](auto* p) { DuplicateFirstPoint(p); }), "abca");
    EXPECT_EQ(edited("", [](auto* p) { EXPECT_TRUE(DuplicateFirstPointIfNotDuplicated(p)); }), "");
    EXPECT_EQ(edited("abca", [](auto* p) { EXPECT_TRUE(RemoveFirstPointIfDuplicated(p)); }), "bca");
    EXPECT_EQ(edited("abc", [](auto* p) { EXPECT_FALSE(RemoveLastPointIfDuplicated(p)); }), "abc");
    EXPECT_EQ(edited("abc", [&](auto* p) { InsertPoint(p, 3, x); }), "abcx");
    // Index 3 is just past the end and appends; index 4 lies beyond it, and the call changes
    // nothing.
    EXPECT_EQ(edited("abc", [&](auto* p) { InsertPoint(p, 4, x); }), "abc");
    EXPECT_EQ(edited("a", [](auto* p) { RemoveLastPoint(p); }), "");
    // With true the first point stays in front and only the rest is reversed, which keeps the
    // start of a closed curve.
    EXPECT_EQ(edited("abcd", [](auto* p) { ReversePoints(p, true); }), "adcb");
    EXPECT_EQ(edited("abcd", [](auto* p) { ReversePoints(p, false); }), "dcba");
    EXPECT_EQ(edited("abcd", [](auto* p) { ShiftPoints(p, 1); }), "bcda");
    EXPECT_EQ(edited("abcd", [](auto* p) { ShiftPoints(p, 4); }), "abcd");
    const xPolyDataPtr mesh = MakeMesh(RandomPoints(4, 1), {{0, 1, 2}, {2, 1, 3}});
    RemovePoint(mesh.get(), 0);
    // The triangle that used point 0 is gone, and the ids of the other, 2, 1, 3, each move down by
    // one.
    EXPECT_THAT(mesh->Triangles(), ElementsAre(triangle_ids{1, 0, 2}));
}

}  // namespace
