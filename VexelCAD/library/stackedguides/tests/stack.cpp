#include <gtest/gtest.h>

#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/stackedguides/tests/planned.h"

using namespace stacked;

TEST(StackedGuide, PiecesAreClosedAndKeepOffTheBase) {
    const double s = std::sqrt(0.5);
    const PlannedJaw patient({{5, -9, 30}, {s, 0, s}, {0, -1, 0}, {s, 0, -s}});
    const GuideLevels levels{.Reduction = patient.level, .Base = -8, .Gap = 0.15};
    const auto shell = patient.MakeShell(-9);
    ASSERT_TRUE(shell) << shell.error().text;
    std::vector<ml::vec3d> arch;
    for (const Support& sleeve : patient.sleeves) arch.push_back(sleeve.Held.Sleeve.Origin);
    const auto inside = MakeInside(arch, levels);
    ASSERT_TRUE(inside);
    ShellParts parts{shell->get(), nullptr, patient.jaw.get(), inside.get(), {}};
    for (const Support& pin : patient.pins) parts.Pins.emplace_back(pin.Held.Sleeve.Origin, pin.Held.Sleeve.Direction);
    auto pieces = SplitShell(parts, levels);
    ASSERT_TRUE(pieces) << pieces.error().text;
    const auto room = Grow(patient.jaw.get(), 0.1f, Job::Silent(), 0.8);
    const Status pinned = AttachPins(*pieces, patient.pins, room->get(), levels);
    ASSERT_TRUE(pinned) << pinned.error().text;
    const auto plate = MakeLayer(shell->get(), levels.Reduction, levels.Gap, levels.Carrier);
    const auto platform = AttachSleeves(plate.get(), patient.sleeves, {}, pieces->Base.get(), levels.Carrier, levels);
    ASSERT_TRUE(platform) << platform.error().text;

    for (xPolyData* const piece :
         {pieces->PinGuide.get(), pieces->Platform.get(), pieces->Carrier.get(), platform->get()}) {
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(piece));
        EXPECT_EQ(piece->GetNumberOfRegions(), 1);
        EXPECT_GT(piece->ComputeVolume(), 50);
        auto copy = MakePolyData();
        copy->ShallowCopy(piece);
        const auto rest = SolidChain(std::move(copy), 1, Job::Silent()).Subtract("", pieces->Base.get()).Take();
        ASSERT_TRUE(rest) << rest.error().text;
        EXPECT_NEAR((*rest)->ComputeVolume(), piece->ComputeVolume(), 0.01);
    }
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(pieces->Base.get()));
    EXPECT_EQ(pieces->Base->GetNumberOfRegions(), 1);
    const auto base = pieces->Base->polygon_tree();
    for (const Support& pin : patient.pins)
        EXPECT_FALSE(base->first_hit({pin.Held.Sleeve.Origin, pin.Held.Sleeve.Direction}, -1, 12));
}
