#include <gtest/gtest.h>

#include "VexelCAD/library/guides/Blockout.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/volume/tests/arch.h"

TEST(Blockout, LeavesNothingThatHoldsTheGuide) {
    const auto scan = MakeArch({.triangles = 100'000});
    const ml::vec3d up(0, 0.1, std::sqrt(0.99));
    const auto blocked = BlockOutUndercuts(scan.get(), up, {.Retention = 0.05f, .Spacing = 0.3f});
    ASSERT_TRUE(blocked) << blocked.error().text;
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(blocked->get()));

    const auto before = scan->polygon_tree(), after = (*blocked)->polygon_tree();
    int hidden = 0, seen = 0, held = 0;
    for (const ml::vec3f& p : scan->Points()) {
        const ml::vec3d point(p);
        // From above the surface stays where it was.
        if (before->hits({point + up * 0.01, up}, 0, 100).empty()) {
            ++seen;
            hidden += after->closest(p).distance2 > 0.35 * 0.35;
        }
        held += after->hits({point + up * 60., -up}, 0, 200).size() > 2;
    }
    EXPECT_GT(seen, 10'000);
    EXPECT_LT(hidden, seen / 50);  // crevices are smoothed over
    EXPECT_LT(held, static_cast<int>(scan->Points().size()) / 100);
}
