/*
 * Checks the merging of equal points: first the numbers that two point lists get in a common list,
 * then the joining of two meshes along a shared edge, with their triangles and point data.
 */
#include <gmock/gmock.h>
#include <vtkFloatArray.h>
#include <vtkPointData.h>

#include "VexelCAD/library/remesh/point_union.h"
#include "VexelCAD/library/tests/shapes.h"

using testing::ElementsAre;

TEST(PointUnion, NumbersTheFirstPointsFirst) {
    struct Case {
        std::vector<vec3f> first, second;
        std::vector<int> firstNumbers, secondNumbers;
    };
    // Numbers follow the sorted coordinates, x first, and not the order of entry. In the second
    // case (1, 0, 0) still gets 2, although it sorts before (3, 0, 0), because the first list is
    // numbered through before the second adds anything. There -0 and 0 are one place.
    for (const Case& c : {Case{{{1, 0, 0}, {0, 0, 0}}, {{0, 0, 0}, {2, 0, 0}}, {1, 0}, {0, 2}},
                          Case{{{0, 0, 0}, {-0.f, 0, 0}, {3, 0, 0}}, {{1, 0, 0}}, {0, 0, 1}, {2}},
                          Case{{}, {{1, 0, 0}, {0, 1, 0}, {1, 0, 0}}, {}, {1, 0, 1}}}) {
        const auto [a, b] = ml::alg_r::unique_union_stable_mapping(c.first, c.second);
        EXPECT_THAT(a.forward, testing::ElementsAreArray(c.firstNumbers));
        EXPECT_THAT(b.forward, testing::ElementsAreArray(c.secondNumbers));
    }
}

TEST(PointUnion, SewsSeamsAndKeepsCommonData) {
    const xPolyDataPtr left = MakeMesh({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}, {{0, 1, 2}}),
                       right = MakeMesh({{1, 1, 0}, {1, 0, 0}, {2, 0, 0}}, {{0, 1, 2}});
    const auto add = [](xPolyData& mesh, const char* name, float value) {
        vtkNew<vtkFloatArray> array;
        array->SetName(name);
        for (int i = 0; i < 3; ++i) array->InsertNextValue(value + static_cast<float>(i));
        mesh.GetPointData()->AddArray(array);
    };
    add(*left, "depth", 10);
    add(*left, "mine", 0);
    add(*right, "depth", 20);
    // The output is the first input as well, so that one must be read before it is overwritten.
    ml::vtk::poly::unique_point_union(left.get(), right.get(), left.get());
    EXPECT_EQ(left->GetNumberOfPoints(), 4);
    // The right triangle's corners become 2, 1 and the new point 3, in their old order.
    EXPECT_THAT(left->Triangles(), ElementsAre(ml::triangle_ids{0, 1, 2}, ml::triangle_ids{2, 1, 3}));
    // "mine" has no values on the right, so the added point would have none, and the array is
    // dropped.
    ASSERT_EQ(left->GetPointData()->GetNumberOfArrays(), 1);
    vtkDataArray* const depth = left->GetPointData()->GetArray("depth");
    EXPECT_EQ(depth->GetTuple1(1), 11);  // the first's value on the seam
    EXPECT_EQ(depth->GetTuple1(3), 22);
}
