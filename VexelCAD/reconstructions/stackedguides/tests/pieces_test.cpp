#include <gtest/gtest.h>

#include "VexelCAD/reconstructions/stackedguides/Pieces.h"

using namespace StackedGuideWorkflow;
using ml::vec3d;

namespace {

StackedSite Site(bool isPin, const vec3d& top) {
    StackedSite site;
    site.name = isPin ? "Pin" : "46";
    site.isPin = isPin;
    site.sleeve = {top, {0, 0, -1}, {1, 0, 0}, 5, 5};
    site.holeDiameter = 2.2f;
    return site;
}

}  // namespace

TEST(StackedPieces, PinSlidesThroughItsParametricHole) {
    StackedGuideDesign design;
    design.sites[101] = Site(true, {});
    design.sites[101].parametric = true;
    const Held held = HeldBy(design, true);
    ASSERT_EQ(held.holes.size(), 1u);
    double radius = 0;
    for (const ml::vec3f& p : held.holes.front()->Points()) radius = std::max(radius, std::hypot<double>(p.x, p.y));
    EXPECT_NEAR(2 * radius, 2.2 + 0.12, 0.01);
}
