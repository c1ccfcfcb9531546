/*
 * Checks that a layer over a cut crown gets room where the framework reaches the surface. A ball
 * is the whole crown, and the same ball, 0.8 smaller except on top, is the framework. The thinnest
 * place is measured before and after growing, and then once more with the top marked as an area to
 * stay.
 */
#include <gtest/gtest.h>

#include "VexelCAD/library/boolean/SelfIntersection.h"
#include "VexelCAD/library/cutback/Layer.h"
#include "VexelCAD/library/tests/shapes.h"

namespace {

constexpr float Radius = 4, Cut = 0.8f;

/// 1 on top, fading out to 0 around it.
float Near(const vec3f& p) {
    // The quotient is the cosine of the angle from the top: the full value lasts to about 18
    // degrees and is gone at about 32.
    return std::clamp((p.z / length(p) - 0.85f) / 0.1f, 0.f, 1.f);
}

/// A round crown that was cut back everywhere but on top.
xPolyDataPtr MakeLeft() {
    xPolyDataPtr left = MakeBall(60, Radius);
    // Scales towards the centre: the sides go from 4 to 3.2, while the top keeps 4 and touches the
    // whole crown.
    for (vec3f& p : left->Points()) p = p * (1 - (1 - Near(p)) * Cut / Radius);
    left->PointsModified();
    return left;
}

}  // namespace

TEST(Layer, HasNoHoleWhereTheFrameworkLeavesNoRoom) {
    const xPolyDataPtr whole = MakeBall(60, Radius), left = MakeLeft();
    crowns::CutCrown crown{whole.get(), left.get(), {.Shrink = Cut}, {}};
    EXPECT_LT(crowns::FindThinnestLayer(crown, left.get(), whole.get()).thickness, 0.02f);
    const auto grown = crowns::MakeRoomForLayer(crown, left.get(), whole.get(), 0.2f);
    ASSERT_TRUE(grown) << grown.error().text;
    EXPECT_GT(crowns::FindThinnestLayer(crown, left.get(), grown->body.get()).thickness, 0.14f);
    EXPECT_NEAR(grown->most, 0.2, 0.05);
    EXPECT_FALSE(xMeshLibrary::IsSelfIntersecting(grown->body.get()));
    // The framework's top fades out at z = 3.4, so below z = 2 no point may have moved by more
    // than 0.001 mm.
    for (const vec3f& p : whole->Points())
        EXPECT_TRUE(p.z > 2 || grown->body->polygon_tree()->closest(p).distance2 < 1e-6f)
            << "there was room enough at the sides";

    // The user wanted the top to stay.
    for (const vec3f& p : whole->Points()) crown.areas.keep.push_back(Near(p) > 0 ? -0.1f : 1.f);
    // The top no longer counts, which leaves the sides with their 0.8 of room.
    EXPECT_GT(crowns::FindThinnestLayer(crown, left.get(), whole.get()).thickness, 0.5f);
    const auto same = crowns::MakeRoomForLayer(crown, left.get(), whole.get(), 0.2f);
    EXPECT_TRUE(same && same->most == 0);
}
