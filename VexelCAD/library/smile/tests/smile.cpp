/*
 * Checks the lip cut and the design helpers on simple shapes whose measures are known beforehand.
 * The cut is judged by areas, middle and texture coordinates, the helpers by where their points
 * end up after being moved, turned and scaled.
 */
#include <gtest/gtest.h>

#include <vtkPointData.h>

#include "VexelCAD/library/smile/LipCut.h"
#include "VexelCAD/library/smile/xSmileDesignHelperPrimitive.h"
#include "VexelCAD/library/tests/shapes.h"

using ml::vec3d;
using Primitive = xSmileDesignHelperPrimitive;

/// 100 x 60 mm, before a patient who looks along -y.
static xPolyDataPtr MakePicture() {
    // The points run row by row from the lower left, the order from which CutAlongLips derives
    // width and height.
    return MakeMesh({{0, 5, 0}, {100, 5, 0}, {0, 5, 60}, {100, 5, 60}}, {{0, 1, 3}, {0, 3, 2}});
}

TEST(LipCut, PartsThePictureWithoutMovingIt) {
    std::vector<vec3f> lips;
    for (int i = 0; i < 8; ++i)
        lips.emplace_back(vec3d(40 + 20 * std::cos(i * M_PI / 4), 5, 30 + 10 * std::sin(i * M_PI / 4)));
    const auto cut = smile::CutAlongLips(*MakePicture(), smile::LipLine(lips));
    ASSERT_TRUE(cut);
    // The places lie on an ellipse with half axes 20 and 10, whose area is 200 * pi, about 628.
    // The tolerance leaves room for the spline, which only approximates it.
    EXPECT_NEAR(cut->mouth->ComputeArea(), 200 * M_PI, 12);
    EXPECT_NEAR(cut->mouth->ComputeArea() + cut->face->ComputeArea(), 6000, 0.5);
    EXPECT_LT(distance(cut->middle, vec3f(40, 5, 30)), 0.2f);
    for (xPolyData* const part : {cut->face.get(), cut->mouth.get()})
        for (vtkIdType i = 0; i < part->GetNumberOfPoints(); ++i) {
            const vec3f& p = part->Points()[i];
            const double* const shows = part->GetPointData()->GetTCoords()->GetTuple2(i);
            // The picture must still show the same spot: x / 100 and z / 60 are the texture
            // coordinates, and y stays 5.
            ASSERT_LT(std::hypot(shows[0] - p.x / 100, shows[1] - p.z / 60) + std::abs(p.y - 5), 1e-4);
        }
    lips.resize(2);
    // Two places give an empty line, which CutAlongLips turns down.
    EXPECT_FALSE(smile::CutAlongLips(*MakePicture(), smile::LipLine(lips)));
    // Three points in a row enclose no area, so nothing is left for the mouth.
    EXPECT_FALSE(smile::CutAlongLips(*MakePicture(), std::vector<vec3f>{{10, 5, 10}, {50, 5, 10}, {90, 5, 10}}));
}

TEST(HelperPrimitives, StandOnTheTeethAndFollowTheHand) {
    const smile::PictureFrame frame{{0, -20, 0}, {1, 0, 0}, {0, 0, 1}, {50, 40, 30, 20}};
    const xPolyDataPtr jaw = MakeBall(60, 25);
    std::vector<Primitive> all = smile::CreateSmileDesignHelperPrimitives(frame, {jaw.get()});
    ASSERT_EQ(all.size(), 7u);
    for (const Primitive& one : all) EXPECT_GT(one.MakePlanes()->ComputeVolume(), 0);
    EXPECT_NEAR(length(all[0].points[1]), 25, 0.1) << "the curve lies on the jaw";
    EXPECT_LT(all[0].points[1].y, 0) << "on its front";

    Primitive level = all[2];
    ASSERT_EQ(level.GetLines().front().size(), 2u);
    EXPECT_EQ(level.GetLines().front()[0], vec3f(50, -20, 0));
    EXPECT_EQ(level.GetLines().front()[1], vec3f(-40, -20, 0));
    level.Translate({0, 0, 0}, {7, 0, 4});
    EXPECT_EQ(level.points.front(), vec3f(0, -20, 4)) << "only across itself";
    // The line's ends at 50 and -40 match the first two numbers in the frame's last list, and this
    // move stops at the third, 30.
    level.Translate({0, 0, 0}, {0, 0, 400});
    EXPECT_EQ(level.points.front().z, 30) << "and not off the picture";

    Primitive upright = all[3];
    // Seen from (0, -20, 0) the hand goes from straight up to (10, 0, 10), a turn of 45 degrees.
    upright.Rotate({0, -20, 10}, {10, -20, 10});
    EXPECT_LT(distance(upright.vertical, normalized(vec3f(1, 0, 1))), 1e-5f);

    Primitive grid = all[6];
    EXPECT_EQ(grid.GetLines().size(), 6u);
    grid.Scale({0, 0, 0}, {1, 0, 0});
    EXPECT_NEAR(grid.scaling[0], 17.18, 1e-4);
    // With 17.18 for the first value the second must come to about 27.80.
    EXPECT_NEAR(grid.scaling[1] / grid.scaling[0], 26.18 / 16.18, 1e-5) << "the proportion stays";
}
