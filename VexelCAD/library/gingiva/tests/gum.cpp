/*
 * Builds gum on a toothless phantom jaw and measures the mesh it gets back. Place prepares what
 * the tests share: the jaw, a point on its ridge, three axes at right angles and an outline laid
 * on the surface; its Neck adds a round collar in the same axes. Two tests check the height at a
 * neck and the thickness away from teeth, and the last one moves a tooth and checks which points
 * of the gum go with it. Heights and distances are taken with rays and nearest points.
 */
#include <gtest/gtest.h>

#include "VexelCAD/library/gingiva/FollowTeeth.h"
#include "VexelCAD/library/gingiva/GrowGum.h"
#include "VexelCAD/library/guides/KeepOff.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/tests/shapes.h"
#include "VexelCAD/library/volume/tests/arch.h"

using ml::vec3d;

namespace {

/// A toothless jaw, and a round neck over the place of its lower right molar.
struct Place {
    Place() {
        phantom::HeadOptions options;
        options.edentulous = true;
        const phantom::Head head(options);
        jaw = MakeArch(head, {.triangles = 100'000});
        const auto gap = std::ranges::find(head.Truth().gaps, 46, &phantom::GapTruth::fdi);
        up = vec3d(gap->axis.data());
        side = normalized(cross(up, {0, 1, 0}));
        along = cross(up, side);
        // The ray starts 30 mm above the phantom's crest, so the ridge is a point of the mesh
        // itself and heights can be measured from it.
        ridge = vec3d(jaw->polygon_tree()->first_hit({vec3d(gap->crest.data()) + up * 30., -up}).point);
        // On reads the jaw, the ridge and the axes, so they have to be set by now. Its eight
        // places, 45° apart, are then replaced by the curve through them.
        for (int i = 0; i < 8; ++i) outline.push_back(On(i * M_PI / 4));
        outline = gingiva::LayOutline(jaw.get(), outline);
    }
    vec3d Around(double angle, double radius) const {
        return side * (std::cos(angle) * radius) + along * (std::sin(angle) * radius);
    }
    /// Beside the ridge, which is longer than wide.
    vec3f On(double angle) const {
        const vec3d beside = side * (std::cos(angle) * 5) + along * (std::sin(angle) * 9) - up * 2.;
        return jaw->polygon_tree()->closest(vec3f(ridge + beside)).point;
    }
    gingiva::Collar Neck(double height) const {
        gingiva::Collar collar{{}, up};
        for (int i = 0; i < 60; ++i) collar.neck.emplace_back(ridge + up * height + Around(i * M_PI / 30, 3));
        return collar;
    }

    xPolyDataPtr jaw;
    vec3d up, side, along, ridge;
    std::vector<vec3f> outline;
};

}  // namespace

TEST(GrowGum, RisesToTheNeckAndLeavesTheCrownFree) {
    const Place place;
    // One neck lies lower than the default thickness of 2 mm and one higher, so the gum has to
    // sink to the first and rise to the second.
    for (const double height : {1., 4.}) {
        SCOPED_TRACE(height);
        const gingiva::Collar collar = place.Neck(height);
        const auto gum = gingiva::GrowGum(place.jaw.get(), {place.outline}, {collar}, {});
        ASSERT_TRUE(gum) << gum.error().text;
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(gum->get()));
        EXPECT_EQ((*gum)->GetNumberOfRegions(), 1);
        EXPECT_FALSE(Meet(gum->get(), place.jaw.get()));
        const auto tree = (*gum)->polygon_tree();
        for (int i = 0; i < 12; ++i) {
            // A tooth as wide as its neck stands in the gum up to there.
            const vec3d from = place.ridge + place.Around(i * M_PI / 6, 2.95) + place.up * 30.;
            const auto top = tree->first_hit({from, -place.up});
            ASSERT_TRUE(top);
            // The ray starts 30 mm over the ridge: at a neck 4 mm high it should hit after about
            // 26 mm.
            EXPECT_NEAR(30 - top.t, height, 0.3);
        }
    }
}

TEST(GrowGum, IsAsThickAsAskedWhereNoToothStands) {
    const Place place;
    gingiva::Shape shape;
    shape.Offset = 0.2f;
    const auto gum = gingiva::GrowGum(place.jaw.get(), {place.outline}, {}, shape);
    ASSERT_TRUE(gum) << gum.error().text;
    const auto jaw = place.jaw->polygon_tree();
    int inner = 0, outer = 0, other = 0;
    for (const vec3f& p : (*gum)->Points()) {
        // The outline runs farther out than this, so the sides of the gum, which have neither
        // distance, stay out of the count.
        if (length(vec3d(p) - place.ridge) > 4) continue;
        const float away = std::sqrt(jaw->closest(p).distance2);
        // With a gap of 0.2 and a thickness of 2, the outer face lies 2.2 mm from the jaw.
        ++(std::abs(away - 0.2f) < 0.1f ? inner : std::abs(away - 2.2f) < 0.15f ? outer : other);
    }
    EXPECT_GT(inner, 500);
    EXPECT_GT(outer, 500);
    EXPECT_LT(other, (inner + outer) / 50);
}

TEST(FollowTeeth, LeadsTheNeckWithItsToothAndLeavesTheJaw) {
    const Place place;
    const auto gum = gingiva::GrowGum(place.jaw.get(), {place.outline}, {place.Neck(3)}, {});
    ASSERT_TRUE(gum) << gum.error().text;
    const vec3f middle(place.ridge + place.up * 5.), way(place.along * 0.8);
    const auto before = MakeBall(40, 3.2f, middle), now = MakeBall(40, 3.2f, middle + way);
    const auto old = (*gum)->Points();
    // FollowTeeth moves the gum in place, so the old positions are copied first and compared by
    // index.
    const std::vector<vec3f> from(old.begin(), old.end());
    gingiva::FollowTeeth(**gum, place.jaw.get(), {{before.get(), now.get()}});
    EXPECT_FALSE(Meet(gum->get(), place.jaw.get()));
    const auto tooth = before->polygon_tree();
    int atNeck = 0;
    for (std::size_t i = 0; i < from.size(); ++i) {
        const vec3f moved = (*gum)->Points()[i] - from[i];
        const float away = std::sqrt(tooth->closest(from[i]).distance2);
        if (away > 6) {
            EXPECT_EQ(length(moved), 0);
        }
        if (away > 0.2f || dot(vec3d(from[i]) - place.ridge, place.up) < 2) continue;
        ++atNeck;
        EXPECT_LT(length(moved - way), 0.1);
    }
    // Without this the test would also pass if no point had counted as part of the neck.
    EXPECT_GT(atNeck, 20);
}
