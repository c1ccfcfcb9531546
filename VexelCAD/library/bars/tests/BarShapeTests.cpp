#include <gtest/gtest.h>

#include "VexelCAD/library/bars/BarClearance.h"
#include "VexelCAD/library/bars/BarShape.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/mesh/MeshQueries.h"

using ml::vec3d;
using ml::vec3f;

namespace {

const bars::Outline Section{{-1.5, -2.5}, {1.5, -2.5}, {1.5, 2.5}, {-1.5, 2.5}};

xPolyDataPtr Lay(const std::vector<vec3d>& places, const vec3f& up) {
    const std::vector sections(places.size(), bars::Section{bars::MakeRing(Section, 0), true});
    bars::Line line = bars::MakeFreeLine(places, sections, false);
    line.up.assign(line.points.size(), up);
    return bars::MakeBar(line, sections, false);
}

}  // namespace

TEST(BarShape, IsAsLargeAsItsSectionTimesItsLength) {
    const struct {
        const char* name;
        std::vector<vec3d> places;
        vec3f up;
    } cases[] = {{"straight", {{0, 0, 0}, {20, 0, 0}}, {0, 0, 1}},
                 {"leaning", {{0, 0, 0}, {16, 0, 12}}, {0, 0, 1}},
                 {"with its top along the way", {{0, 0, 0}, {0, 0, 20}}, {0, 0, 1}},
                 {"around a corner", {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}}, {0, 0, 1}}};
    for (const auto& [name, places, up] : cases) {
        SCOPED_TRACE(name);
        const xPolyDataPtr bar = Lay(places, up);
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(bar.get()));
        EXPECT_NEAR(bar->ComputeVolume(), 15 * 20, 3);
    }
}

TEST(BarShape, IsRaisedUntilItIsClearOfTheGum) {
    const std::vector<vec3f> corners{{-30, -30, 0}, {30, -30, 0}, {30, 30, 0}, {-30, 30, 0}};
    const xPolyDataPtr gum = MakeMesh(corners, std::vector<ml::triangle_ids>{{0, 1, 2}, {0, 2, 3}});
    for (const double height : {-1., 3., 8.}) {  // in the gum, near it, and far from it
        const xPolyDataPtr bar = Lay({{0, 0, height}, {20, 0, height}}, {0, 0, 1});
        const auto lift = bars::FindLift(bar.get(), gum.get(), {0, 0, 1}, 1);
        ASSERT_TRUE(lift);
        EXPECT_NEAR(*lift, std::max(0., 3.5 - height), 0.02);
        for (vec3f& p : bar->Points()) p.z += *lift;
        EXPECT_GE(bars::FindClearance(bar.get(), gum.get()), 0.98f);
    }
}
