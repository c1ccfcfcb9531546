/*
 * Raises one of two teeth by 2 in a ball of gum and checks that the gum near it rises along, while
 * the gum by the other tooth and on the jaw keeps its place.
 */
#include <gtest/gtest.h>

#include "VexelCAD/library/dentures/FollowTeeth.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/volume/tests/arch.h"

/// Two teeth side by side in a ball of gum, of which one is raised.
TEST(FollowTeeth, LetsSculptedGumGoAlongAndStayOnTheJaw) {
    const auto gum = MakeBall(60, 8), jaw = MakeBall(40, 20, {0, 0, -28}), still = MakeBall(20, 3, {-5, 0, 7}),
               before = MakeBall(20, 3, {5, 0, 7}), after = MakeBall(20, 3, {5, 0, 9});
    const std::vector<vec3f> was(gum->Points().begin(), gum->Points().end());
    const dentures::MovedTooth teeth[]{{still.get(), still.get()}, {before.get(), after.get()}};
    dentures::FollowTeeth(*gum, jaw.get(), teeth, 5);
    // Looks up the nearest vertex in the old positions and uses its index in the new ones, so the
    // order of the points has to stay.
    const auto moved = [&](const vec3f& near) {
        const auto p = std::ranges::min_element(was, {}, [&](const vec3f& q) { return distance2(q, near); });
        return gum->Points()[p - was.begin()] - *p;
    };
    EXPECT_NEAR(moved({5, 0, 6.2f}).z, 2, 0.3);
    EXPECT_NEAR(moved({5, 0, 6.2f}).x, 0, 1e-4);
    EXPECT_NEAR(moved({-6, 0, 5.3f}).z, 0, 0.1);
    EXPECT_EQ(length(moved({0, 0, -8})), 0) << "on the jaw";
}
