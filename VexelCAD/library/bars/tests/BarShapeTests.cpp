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

TEST(BarShape, IsRaisedWhereItIsNearTheGum) {
    // Flat, with a step of 2 mm in the middle.
    const std::vector<vec3f> corners{{-30, -30, 0}, {10, -30, 0}, {10, 30, 0},  {-30, 30, 0},
                                     {12, -30, 2},  {12, 30, 2},  {60, -30, 2}, {60, 30, 2}};
    const xPolyDataPtr gum = MakeMesh(
        corners, std::vector<ml::triangle_ids>{{0, 1, 2}, {0, 2, 3}, {1, 4, 5}, {1, 5, 2}, {4, 6, 7}, {4, 7, 5}});
    const vec3f up(0, 0, 1);
    const std::vector<vec3d> places{{-10, 0, 2}, {0, 0, 2}, {20, 0, 2}, {30, 0, 9}};
    const auto sweep = [&](const std::vector<vec3d>& all) { return Lay(all, up); };
    const auto raised = bars::RaiseOver(gum.get(), up, 1, places, sweep);
    ASSERT_TRUE(raised);
    EXPECT_NEAR(bars::FindClearance(sweep(*raised).get(), gum.get()), 1, 0.03);
    EXPECT_NEAR(raised->at(0).z, 3.5, 0.05);
    EXPECT_LT(raised->at(1).z, raised->at(2).z);
    EXPECT_NEAR(raised->at(3).z, places[3].z, 1);
}
