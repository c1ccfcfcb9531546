/*
 * Checks that a bar piece made from a plane outline is a closed mesh of plausible volume, and that
 * unusable outlines give no piece at all.
 */
#include <gtest/gtest.h>

#include "VexelCAD/library/bars/BarPiece.h"
#include "VexelCAD/library/mesh/MeshQueries.h"

TEST(BarPiece, IsClosedAndAsLargeAsItsOutline) {
    const struct {
        const char* name;
        bars::Outline outline;
    } cases[] = {{"rectangle", {{-1, -2}, {1, -2}, {1, 2}, {-1, 2}}},
                 {"to the right", {{-1, 2}, {1, 2}, {1, -2}, {-1, -2}}},
                 {"angle", {{0, 0}, {3, 0}, {3, 1}, {1, 1}, {1, 3}, {0, 3}}},
                 {"thinner than its ends narrow", {{0, 0}, {3, 0}, {3, 0.3}, {0, 0.3}}}};
    for (const auto& [name, outline] : cases) {
        SCOPED_TRACE(name);
        // The outlines run round in both directions, so the sign is dropped.
        const double area = std::abs(bars::SignedArea(outline));
        const auto piece = bars::MakePiece(outline, 10);
        ASSERT_TRUE(piece);
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(piece->get()));
        const double volume = (*piece)->ComputeVolume();
        // The rectangle has area 8, so its volume has to lie between 80 and 88.08.
        EXPECT_GT(volume, 10 * area);
        EXPECT_LT(volume, 11.01 * area);
    }
    // In turn: no points, points on one line, and an outline that crosses itself.
    for (const bars::Outline& bad : {bars::Outline{}, {{0, 0}, {1, 1}, {2, 2}}, {{0, 0}, {2, 2}, {2, 0}, {0, 3}}})
        EXPECT_FALSE(bars::MakePiece(bad, 10));
}
