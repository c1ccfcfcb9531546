/*
 * Checks the library's teeth as meshes and the neck lines drawn on them. The first test takes a
 * tooth of several kinds and looks at size, triangle shape, borders and cusps; the second compares
 * a right molar with its left twin point by point. The last one draws a line, keeps it, and looks
 * whether it follows the body to a new pose but not onto another body.
 */
#include <gmock/gmock.h>

#include <cmath>

#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/teeth/LibraryTooth.h"
#include "VexelCAD/library/teeth/NeckLine.h"

using ml::vec3d;
using ml::vec3f;

namespace {

float SmallestAngle(xPolyData& mesh) {
    const auto points = mesh.Points();
    // The cosine falls as the angle grows, so the largest one belongs to the sharpest corner; -1
    // is the least it can be.
    float cosine = -1;
    for (const ml::triangle_ids& t : mesh.Triangles())
        for (int i = 0; i < 3; ++i) {
            const vec3f a = points[t[i]], b = points[t[(i + 1) % 3]], c = points[t[(i + 2) % 3]];
            // The angle at a, between its edges to b and c; as i runs, each corner of the triangle
            // is a once.
            cosine = std::max(cosine, ml::dot(ml::normalized(b - a), ml::normalized(c - a)));
        }
    return std::acos(cosine) * 57.2958f;
}

}  // namespace

TEST(LibraryTeeth, AreSoundMeshesWithTheCuspsOfTheirKind) {
    struct Case {
        int number;
        std::size_t cusps;
        float width, depth;
    };
    // Depth is measured along x and width along y, so 36 has to span 10.5 in x and 11 in y, each
    // within .4.
    for (const Case& expected :
         {Case{11, 1, 8.5f, 7}, {13, 1, 7.5f, 8}, {14, 2, 7, 9}, {35, 3, 7, 8}, {36, 5, 11, 10.5f}}) {
        SCOPED_TRACE(expected.number);
        const auto tooth = *teeth::FindLibraryTooth(expected.number);
        for (xPolyData* mesh : {tooth->crown.get(), tooth->pontic.get()}) {
            EXPECT_THAT(mesh->Triangles().size(), testing::AllOf(testing::Ge(10'000u), testing::Le(22'000u)));
            EXPECT_GT(SmallestAngle(*mesh), 30);
            EXPECT_EQ(mesh->GetNumberOfRegions(), 1);
            double box[6];
            mesh->GetBounds(box);
            EXPECT_NEAR(box[1] - box[0], expected.depth, .4);
            EXPECT_NEAR(box[3] - box[2], expected.width, .4);
        }
        // A crown is open at its margin only, which gives a single border. A pontic has none, and
        // only a closed body has a volume that means something.
        std::vector<xPolyDataPtr> borders;
        xMeshLibrary::BoundaryEdges(tooth->crown.get(), borders);
        EXPECT_EQ(borders.size(), 1u);
        borders.clear();
        xMeshLibrary::BoundaryEdges(tooth->pontic.get(), borders);
        EXPECT_TRUE(borders.empty());
        EXPECT_GT(tooth->pontic->ComputeVolume(), 50);
        EXPECT_EQ(tooth->landmarks.cusps.size(), expected.cusps);
    }
}

TEST(LibraryTeeth, OfBothSidesMirrorEachOther) {
    const auto right = *teeth::FindLibraryTooth(16), left = *teeth::FindLibraryTooth(26);
    const auto a = right->crown->Points(), b = left->crown->Points();
    ASSERT_EQ(a.size(), b.size());
    // Mirrored in y with the points in the same order, so they can be compared by index and
    // without tolerance; one point in 97 is enough of a sample.
    for (std::size_t i = 0; i < a.size(); i += 97) EXPECT_EQ(a[i], vec3f(b[i].x, -b[i].y, b[i].z));
    EXPECT_GT(right->landmarks.mesial.y, 4);
    EXPECT_LT(left->landmarks.mesial.y, -4);
    EXPECT_NEAR(right->pontic->ComputeVolume(), left->pontic->ComputeVolume(), 1e-2);
    EXPECT_FALSE(teeth::FindLibraryTooth(19));
}

TEST(NeckLines, GoWhereTheToothGoes) {
    const auto tooth = *teeth::FindLibraryTooth(36);
    xPolyData* const body = tooth->pontic.get();
    std::vector<vec3f> line = teeth::FindNeckLine(36, body, {}, nullptr, {});
    ASSERT_GT(line.size(), 50u);
    // Raised by 1 to differ from the line that is found without a drawn one; otherwise the test
    // couldn't tell whether the kept line is used at all.
    for (vec3f& p : line) p.z += 1;
    const auto kept = teeth::KeepNeckLine(36, body, line);
    const teeth::ToothPose moved = teeth::Rotation({0, 0.6, 0.8}, 30, {}).Moved({5, 0, 2});
    const xPolyDataPtr there = teeth::PlacedTooth(body, moved);
    // Both calls get the same kept line, once with the body at rest and once moved. The second
    // result must be the first one carried along by the pose, point by point, and the first must
    // stay within 1 of what was drawn.
    const auto before = teeth::FindNeckLine(36, body, {}, nullptr, kept);
    const auto now = teeth::FindNeckLine(36, there.get(), moved, nullptr, kept);
    ASSERT_EQ(now.size(), before.size());
    for (std::size_t i = 0; i < now.size(); ++i) {
        EXPECT_LT(ml::distance(now[i], vec3f(moved(vec3d(before[i])))), 0.001f);
        EXPECT_LT(ml::distance(before[i], line[i]), 1);
    }
    const auto other = *teeth::FindLibraryTooth(11);  // no line was drawn on this one
    EXPECT_NE(teeth::FindNeckLine(36, other->pontic.get(), {}, nullptr, kept).size(), before.size());
}
