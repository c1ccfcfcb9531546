/*
 * Tests where guides end and how they are cut there, on a flat plate, and whether an abutment
 * index can be found again from its mesh alone. Both tests use a level that coincides with the
 * world's axes, so expected places can be read directly as coordinates.
 */
#include <gtest/gtest.h>

#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/models/OrientedBox.h"
#include "VexelCAD/library/stackedguides/AbutmentIndex.h"
#include "VexelCAD/library/stackedguides/GuideEnds.h"

using namespace stacked;
using ml::vec3d;

namespace {

const GuideLevels Upright{.Reduction = {{}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};

}  // namespace

TEST(GuideEnds, GuidesEndBehindImplantsAndPins) {
    const vec3d down(0, 0, -1);
    const std::vector<std::pair<vec3d, vec3d>> implants{
        {{-20, 0, 9}, down}, {{-12, -20, 9}, down}, {{12, -20, 9}, down}, {{20, 0, 9}, down}};
    const MiddleLine line = ProposeEnds(implants, {{0, -30, -3}, {30, 18, -3}}, Upright);
    // Two points more than there are implants.
    ASSERT_EQ(line.size(), 6u);
    EXPECT_NEAR(distance(line[0], line[1]), 10, 1e-6);
    const ml::frame end = EndOf(line, true, Upright);
    // In the frame of an end, what lies beyond it has a positive z. The pin has to stay more than
    // 5 before it.
    EXPECT_LT(end.In({30, 18, -3}).z, -5) << "the pin has no room";

    const auto plate = MakeBoxes({{{-45, -40, -4}, {45, 60, 3}}}, {vec3d(1, 0, 0), {0, 1, 0}, {0, 0, 1}});
    // The plate reaches from -4 to 3. Nothing of it is above 100, so it has to stop at both ends;
    // with -1 its upper part has to go on beyond them.
    for (const float high : {100, -1}) {
        xPolyDataPtr whole = MakePolyData();
        // CutEnds takes its mesh over, and the plate is needed for both rounds.
        whole->DeepCopy(plate.get());
        const auto cut = CutEnds(std::move(whole), "Guide", line, Upright, Job::Silent(), high);
        ASSERT_TRUE(cut) << cut.error().text;
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(cut->get()));
        bool goesOn = false;
        for (const bool last : {false, true}) {
            const ml::frame own = EndOf(line, last, Upright);
            for (const ml::vec3f& p : (*cut)->Points())
                if (const vec3d at = own.In(p); std::abs(at.x) < 15 && at.z > 0.01) {
                    goesOn = true;
                    EXPECT_GT(p.z, high - 0.01f) << last;
                }
        }
        EXPECT_EQ(goesOn, high < 0);
    }
}

TEST(AbutmentIndex, TellsWhereItWasMovedAndStaysOutOfStraightOnes) {
    // A tilted frame, so that an index that was found along the world's axes by chance would show.
    const vec3d z = normalized(vec3d(0.2, -0.1, 1)), x = normalized(cross(vec3d(0, 1, 0), z));
    const ml::frame place{{3, -7, 11}, x, cross(z, x), z};
    for (const bool oval : {false, true}) {
        const TVadoraPluginAbutmentIndexParams sizes{3.5f, 3, 2, oval};
        const auto index = MakeIndex(sizes, place);
        ASSERT_TRUE(index && xMeshLibrary::IsMeshClosed(index.get()));
        EXPECT_GT(index->ComputeVolume(), 0);
        const ml::frame found = PlaceOf(*index, sizes);
        // The y axis needs no check, as it follows from the other two.
        EXPECT_LT(distance(found.origin, place.origin) + distance(found.x, place.x) + distance(found.z, place.z), 1e-3)
            << oval;
    }
    const vec3d up(0, 0, 1);
    EXPECT_FALSE(ProposeIndex({}, up, up, {}, Upright));
    const auto beside = ProposeIndex({}, up, normalized(vec3d(0.3, 0, 1)), {}, Upright);
    ASSERT_TRUE(beside);
    // Either side will do, so only the distance is compared: the root of 13.75 plus 1.5, about
    // 5.21.
    EXPECT_NEAR(std::abs(beside->origin.y), std::sqrt(16 - 2.25) + 1.5, 1e-6) << "it begins at the way's edge";
}
