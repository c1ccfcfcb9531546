/*
 * Scans a phantom jaw with its teeth and another without any, stands generic teeth on the
 * toothless one and measures how well they meet the gum. The true tooth tips are cast down onto
 * the bare gum to get one mark for each tooth, and the same rays check that gum and crowns are
 * told apart. The marks and the pontic bodies then go to StandInBite together with the opposite
 * bare jaw, and each pose that comes back is measured with another ray.
 */
#include <gtest/gtest.h>

#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/teeth/LibraryTooth.h"
#include "VexelCAD/library/teeth/StandOnGum.h"
#include "VexelCAD/library/teeth/StandTeeth.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "testing/phantom/head.h"

using ml::vec3d;

namespace {

xPolyDataPtr Scan(const phantom::Head& head, bool upper) {
    const phantom::Mesh scan =
        head.Scan({.jaw = upper ? phantom::Jaw::Upper : phantom::Jaw::Lower, .triangles = 25'000});
    std::vector<ml::vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    for (const auto& p : scan.points) points.emplace_back(p[0], p[1], p[2]);
    for (const auto& t : scan.triangles) triangles.push_back({t[0], t[1], t[2]});
    return MakeMesh(points, triangles);
}

}  // namespace

TEST(StandOnGum, TeethOfToothlessJawsStandUponIt) {
    phantom::HeadOptions options;
    options.edentulous = true;
    const phantom::Head head, bare(options);
    // Indexed by `upper` below, so the lower jaw has to come first.
    const xPolyDataPtr gums[]{Scan(bare, false), Scan(bare, true)};
    for (const bool upper : {false, true}) {
        SCOPED_TRACE(upper);
        // From the gum to the chewing side: upper teeth hang down, so theirs is -z.
        const vec3d up(0, 0, upper ? -1 : 1);
        const xPolyDataPtr teeth = Scan(head, upper);
        const xPolyDataPtr &gum = gums[upper], &other = gums[!upper];
        teeth::JawRoom room{.up = up, .scan = gum.get()};
        std::map<int, xPolyData*> fresh;
        for (const phantom::ToothTruth& tooth : head.Truth().teeth) {
            if (teeth::IsUpper(tooth.fdi) != upper) continue;
            const vec3d tip(tooth.tip.data());
            const auto on = gum->polygon_tree()->first_hit({tip, -up}, 0, 30);
            ASSERT_TRUE(on) << tooth.fdi;
            EXPECT_TRUE(teeth::IsGum(*gum, on.point)) << tooth.fdi;
            // The counter-check: a ray from 2 above the tip meets the crown from outside, and that
            // place must not count as gum.
            const auto top = teeth->polygon_tree()->first_hit({tip + up * 2, -up}, 0, 10);
            EXPECT_TRUE(top && !teeth::IsGum(*teeth, top.point)) << tooth.fdi;
            room.marks.push_back({tooth.fdi, on.point});
            fresh[tooth.fdi] = (*teeth::FindGenericTooth(tooth.fdi))->pontic.get();
        }
        const auto stood = teeth::StandInBite(fresh, room, other.get());
        ASSERT_TRUE(stood) << stood.error().text;
        for (const teeth::RowTooth& tooth : *stood) {
            // From its lowest place to the gum; below 0 it reaches into it.
            const vec3d neck = tooth.pose(tooth.hull->Farthest({0, 0, -1}));
            // Starts 15 above the neck, so that a neck sunk into the gum still finds the surface
            // from outside. A hit at t = 14 means that the neck floats 1 over the gum, one at t =
            // 17 that it reaches 2 into it; up to 2.5 either way passes.
            const auto on = gum->polygon_tree()->first_hit({neck + up * 15, -up}, 0, 30);
            ASSERT_TRUE(on) << tooth.number;
            EXPECT_NEAR(15 - on.t, 0, 2.5) << tooth.number;
        }
    }
}
