/*
 * Sweeps one rectangular section along short paths and compares the bar's volume, its clearance
 * over gum and its measures with figures worked out by hand. Lay builds the bars: it turns places
 * into a free line, fixes the up direction and makes the mesh. The clearance test passes Lay on as
 * a callback, so that the bar can be built anew from changed places.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "VexelCAD/library/bars/BarClearance.h"
#include "VexelCAD/library/bars/BarMeasures.h"
#include "VexelCAD/library/bars/BarShape.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/mesh/MeshQueries.h"

using ml::vec3d;
using ml::vec3f;

namespace {

// 3 wide and 5 high, centred on the line. The expected numbers below rest on its area of 15 and
// its half height of 2.5.
const bars::Outline Section{{-1.5, -2.5}, {1.5, -2.5}, {1.5, 2.5}, {-1.5, 2.5}};

xPolyDataPtr Lay(const std::vector<vec3d>& places, const vec3f& up) {
    const std::vector sections(places.size(), bars::Section{bars::MakeRing(Section, 0), true});
    bars::Line line = bars::MakeFreeLine(places, sections, false);
    // One direction for each point of the line, which need not have as many points as there were
    // places.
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
        // Each path is 20 long: the leaning one as the root of 16² + 12², the corner as 10 + 10. A
        // centred section gains outside a bend what it loses inside.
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
    // Gum at 0, the clearance of 1 and half the section's height of 2.5 make 3.5.
    EXPECT_NEAR(raised->at(0).z, 3.5, 0.05);
    EXPECT_LT(raised->at(1).z, raised->at(2).z);
    // Its underside starts at 6.5, already 4.5 above the gum, so it should hardly move.
    EXPECT_NEAR(raised->at(3).z, places[3].z, 1);
}

TEST(BarShape, IsMeasuredWhereItCouldBreak) {
    const vec3f up(0, 0, 1);
    const auto connection = [](float x, double lean) {
        bars::Connection one{{}, {static_cast<float>(std::sin(lean)), 0, static_cast<float>(std::cos(lean))}};
        for (int i = 0; i < 36; ++i) {
            const double angle = i * std::numbers::pi / 18;
            one.margin.emplace_back(x + 2 * std::cos(angle), 2 * std::sin(angle), -1);
        }
        return one;
    };
    const std::vector implants{connection(3, 0), connection(18, 0.1), connection(30, -0.1)};
    const xPolyDataPtr bar = Lay({{0, 0, 0}, {40, 0, 0}}, up);
    const auto found = bars::Measure(bar.get(), {{0, 0, 0}, {40, 0, 0}}, implants, up);
    ASSERT_TRUE(found);
    const auto check = [](const bars::Range& range, float least, float most) {
        EXPECT_NEAR(range.least, least, 0.05);
        EXPECT_NEAR(range.most, most, 0.05);
    };
    check(found->height, 5, 5);
    check(found->width, 3, 3);
    // Between margins of radius 2: 18 - 3 - 4 = 11 and 30 - 18 - 4 = 8.
    check(found->span, 8, 11);
    // From the bar's ends to the nearest margin: 3 - 2 = 1 and 40 - 30 - 2 = 8.
    check(found->cantilever, 1, 8);
    // Leans of 0, 0.1 and -0.1 radians differ by 0.1 or 0.2, which is 5.73 or 11.46 degrees.
    check(found->angulation, 5.73f, 11.46f);
}
