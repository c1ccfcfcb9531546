/*
 * Checks that PartScans leaves two surfaces alone when they nest in each other, and opens the
 * asked gap when they cross. The crossing comes from flattening a copy of the upper field, and the
 * gap is measured back as the smallest contact distance.
 */
#include <gtest/gtest.h>

#include <vtkMatrix4x4.h>

#include <numbers>

#include "VexelCAD/library/fit/PartScans.h"
#include "VexelCAD/library/fit/PlacedMeshes.h"
#include "VexelCAD/library/mesh/MakeMesh.h"

namespace {

/// A field of cusps. `up`: its outside.
xPolyDataPtr MakeCusps(float height, bool up) {
    constexpr int N = 80;
    std::vector<ml::vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    for (int i = 0; i <= N; ++i)
        for (int j = 0; j <= N; ++j) {
            const float x = 0.25f * static_cast<float>(i), y = 0.25f * static_cast<float>(j);
            points.push_back({x, y, height + 0.6f * std::sin(x) * std::sin(y)});
        }
    for (int i = 0; i < N; ++i)
        for (int j = 0; j < N; ++j) {
            const int a = i * (N + 1) + j, b = a + N + 1;
            for (auto ids : {std::array{a, b, b + 1}, {a, b + 1, a + 1}}) {
                // Swapping two corners reverses the winding, so the upper field faces down towards
                // the lower one, which faces up.
                if (!up) std::swap(ids[1], ids[2]);
                triangles.push_back({ids[0], ids[1], ids[2]});
            }
        }
    return MakeMesh(points, triangles);
}

float Nearest(xPolyData& one, xPolyData& other) {
    const vtkNew<vtkMatrix4x4> here;
    return std::ranges::min(xMeshLibrary::xMeshContacts(&other).Measure(&one, here, 3));
}

}  // namespace

TEST(PartScans, LeavesAGapWhereTheyCrossed) {
    const xPolyDataPtr lower = MakeCusps(0, true), upper = MakeCusps(0.4f, false);
    xPolyDataPtr flat = MakeCusps(0.4f, false);
    // The lower field rises to nearly 0.6, so its tops pass this plane by almost 0.2.
    for (ml::vec3f& p : flat->Points()) p.z = 0.4f;  // the cusps of the lower one reach through it
    flat->PointsModified();
    const auto none = xMeshLibrary::PartScans(lower.get(), upper.get(), 0.1f, 0.1f);
    ASSERT_TRUE(none);
    EXPECT_FALSE(*none) << "they fit into each other";
    const auto parted = xMeshLibrary::PartScans(lower.get(), flat.get(), 0.1f, 0.1f);
    ASSERT_TRUE(parted && *parted);
    EXPECT_NEAR(Nearest(*(**parted)[0], *(**parted)[1]), 0.1f, 0.015f);
    // At this corner both sines are 0, so the surfaces lie 0.4 apart, more than the gap of 0.1.
    EXPECT_EQ((**parted)[0]->Points()[0], lower->Points()[0]) << "far from the bite nothing changes";
}
