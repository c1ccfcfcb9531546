/*
 * Tests volume labels on a ball of voxels, whose volume and distances are known from formulas. The
 * fixture fills the voxels and makes the surface; the tests then change voxels with brushes, a
 * stamped window or a sleeve, and measure the new surface. Where nothing may differ, as after undo
 * or a refused tool, the voxels are compared byte by byte. The last test sends labels through a
 * project folder twice.
 */
#include <gtest/gtest.h>
#include <vtkTransform.h>

#include <QTemporaryDir>
#include <chrono>
#include <random>

#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/volumes/tests/Ball.h"
#include "VexelCAD/document/volumes/xVolumeLabelUndo.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/io/project/xLoadProject.h"
#include "VexelCAD/io/project/xSaveProject.h"

using enum TVolumeBrushFilter;

namespace {

struct Ball : testing::Test {
    Ball() {
        MakeBall(label.GetVolume(), radius, 0.3);
        label.Reconstruct();
    }
    /// The volume in mm3.
    double Volume() {
        // The surface is made anew before it is measured, which also ends a state in which it lags
        // behind the voxels.
        label.Reconstruct();
        return label.GetMesh()->ComputeVolume();
    }
    static constexpr double radius = 8;
    xVolumeLabel label{"Ball", TCADObjectType::Model, 1};
};

// The dent has to be deeper than 1.2 mm, or the filling would prove nothing. The filled ball may
// be off by 0.25 mm, five times what the fresh one may.
TEST_F(Ball, DentedAndFilledIsRoundAgain) {
    EXPECT_LT(Roughness(label, radius), 0.05);
    label.LocalFilter({.filter = Erase, .centre = {radius, 0, 0}, .radius = 1.5});
    label.Reconstruct();
    EXPECT_GT(Roughness(label, radius), 1.2);
    for (int i = 0; i < 60; ++i)
        label.LocalFilter({.filter = Fill, .centre = {radius, 0, 0}, .radius = 3, .strength = 8});
    label.Reconstruct();
    EXPECT_LT(Roughness(label, radius), 0.25);
}

TEST_F(Ball, EveryBrushMovesTheSurfaceItsOwnWay) {
    const double before = Volume();
    const ml::vec3d in(-1, 0, 0);
    struct Case {
        BrushTouch touch;
        double least, most;  // of what it adds, in mm3
    };
    // 1000 lies between the limits 500 and 3000 everywhere, so the two HU cases expect the same
    // ranges as Paint2D and Erase2D.
    const auto window = [](const ml::vec3d&) { return 1000.; };
    // The whole disc has 7.54 mm3. The ranges reach from a quarter of it, 1.9, to all of it,
    // around the half that is expected.
    const double rim = M_PI * 2 * 2 * 0.6;  // of a disc, half of which lies outside
    // A sphere of radius 2 has 33.5 mm3. Centred on the surface of this ball, about 15.2 of them
    // lie inside, for Erase to take, and 18.3 outside, for Paint to add.
    const Case cases[]{
        {{.filter = Smooth, .radius = 2, .strength = 8}, -2, 0},
        {{.filter = Add, .radius = 2, .strength = 8}, 0.05, 5},
        {{.filter = Remove, .radius = 2, .strength = 8}, -5, -0.05},
        {{.filter = Extent, .radius = 2}, 0, 0},
        {{.filter = Paint, .radius = 2}, 16, 26},
        {{.filter = Erase, .radius = 2}, -18, -9},
        {{.filter = Paint2D, .radius = 2, .direction = {0, 0, 1}, .thickness = 0.6}, rim / 4, rim},
        {{.filter = Erase2D, .radius = 2, .direction = {0, 0, 1}, .thickness = 0.6}, -rim, -rim / 4},
        {{.filter = Scrape, .radius = 2, .strength = 0.5, .direction = in}, -9, -1},
        {{.filter = HUBrush,
          .radius = 2,
          .direction = {0, 0, 1},
          .thickness = 0.6,
          .intensity = window,
          .lower = 500,
          .upper = 3000},
         rim / 4,
         rim},
        {{.filter = HUBrushRemove,
          .radius = 2,
          .direction = {0, 0, 1},
          .thickness = 0.6,
          .intensity = window,
          .lower = 500,
          .upper = 3000},
         -rim,
         -rim / 4},
    };
    // Stored once and restored after each case without being popped, so every brush starts from
    // the same ball.
    label.StoreVolume();
    for (const Case& c : cases) {
        BrushTouch touch = c.touch;
        touch.centre = {radius, 0, 0};
        EXPECT_FALSE(label.LocalFilter(touch).IsEmpty());
        const double added = Volume() - before;
        // The slack lets the limits of exactly 0 stand some rounding. The printed number tells
        // which brush failed.
        EXPECT_GE(added, c.least - 1e-3) << static_cast<int>(touch.filter);
        EXPECT_LE(added, c.most + 1e-3) << static_cast<int>(touch.filter);
        label.RestoreVolume(false);
    }
}

// Unsigned bytes cannot go below 0, so no voxel can be marked as outside. Both tools have to
// report that they did nothing, and not a byte may change.
TEST_F(Ball, RefusesVoxelsWithoutAnOutside) {
    MakeBall(label.GetVolume(), radius, 1, VTK_UNSIGNED_CHAR);
    const std::string before = Voxels(label);
    EXPECT_TRUE(label.LocalFilter({.filter = Erase, .radius = 3}).IsEmpty());
    vtkNew<vtkTransform> middle;
    EXPECT_FALSE(label.CreateImpression(middle, 2, 5, false));
    EXPECT_EQ(Voxels(label), before);
}

TEST_F(Ball, NobodyGetsASurfaceThatLagsBehind) {
    const double before = Volume();
    // As a brush leaves it until the whole surface comes.
    label.LocalFilter({.filter = Erase, .centre = {radius, 0, 0}, .radius = 3});
    // Hides triangles left of index 30, which is (30 - 36) * 0.3 = -1.8 mm, while the dent is at x
    // = 8. A plain copy of the shown mesh would therefore be wrong on both sides.
    label.HideExtents({{0, 30, 0, 60, 0, 60}});
    const auto taken = MakePolyData();
    label.GetTransformedMesh(taken.get());
    const auto exported = label.GetMeshForExport(xVisualObject::TExportToFileTransform::World);
    ASSERT_TRUE(exported);
    const auto clone = label.Clone(false);
    // The order matters: Volume() reconstructs and ends the lag, so everything that is to be
    // tested in the lagging state has to be taken before it.
    const double measured = label.ComputeVolume(false).second, after = Volume();
    EXPECT_LT(after, before - 10);
    for (const double volume :
         {taken->ComputeVolume(), (*exported)->ComputeVolume(), clone->GetMesh()->ComputeVolume(), measured})
        EXPECT_NEAR(volume, after, 0.01);
}

TEST_F(Ball, FiftyStrokesAreUndoneToTheLastBit) {
    xUndoManager history;
    // A fixed seed, so that each run draws the same brushes.
    std::mt19937 random(3);
    std::vector<std::string> states{Voxels(label)};
    // Four bytes for each float voxel, in thousands: 73 * 73 * 73 * 4 / 1000 = 1556. One stroke's
    // record has to stay below a quarter, 389, which a copy of the whole volume would not.
    const auto volume = static_cast<unsigned long long>(label.GetVolume()->GetNumberOfPoints()) * 4 / 1000;
    for (int stroke = 0; stroke < 50; ++stroke) {
        auto record = std::make_unique<xVolumeLabelPartModifyUndo>(&label);
        // In radians: the strokes go round the ball almost eight times, so later ones cross
        // earlier ones and their records overlap.
        const double angle = stroke;
        for (int i = 0; i < 5; ++i) {
            const BrushTouch touch{.filter = static_cast<TVolumeBrushFilter>(random() % 7),
                                   .centre = {radius * std::cos(angle), radius * std::sin(angle), i * 0.3},
                                   .radius = 1,
                                   .strength = 4};
            // Kept before the filter runs; afterwards the record would hold voxels that have
            // changed already.
            record->Keep(label.GetExtent(touch));
            label.LocalFilter(touch);
        }
        EXPECT_TRUE(record->Finish());
        EXPECT_LT(record->GetMemory(), volume / 4);
        history.PushPop(&label, std::move(record), "Stroke");
        states.push_back(Voxels(label));
    }
    // Of the 51 states the last is the present one, so i runs from 49 down to 0, and the first
    // undo has to give the state before the last stroke.
    for (std::size_t i = states.size() - 1; i-- > 0;) {
        ASSERT_TRUE(history.Undo());
        ASSERT_TRUE(Voxels(label) == states[i]) << i;
    }
    EXPECT_LT(Roughness(label, radius), 0.05);
    for (std::size_t i = 1; i < states.size(); ++i) ASSERT_TRUE(history.Redo());
    EXPECT_TRUE(Voxels(label) == states.back());
}

// The ball is turned by 90 degrees and then moved to x = 100, so answers in the volume's own axes
// would fail.
TEST_F(Ball, TellsWhereItIs) {
    vtkNew<vtkTransform> place;
    place->Translate(100, 0, 0);
    place->RotateZ(90);
    label.SetTransform(place);
    const auto hit = label.FirstHit({100, 0, 50}, {0, 0, -1});
    ASSERT_TRUE(hit);
    EXPECT_LT(ml::distance(*hit, ml::vec3d(100, 0, radius)), 0.02);
    // At y = 9 the ray passes beside the radius of 8.
    EXPECT_FALSE(label.FirstHit({100, 9, 50}, {0, 0, -1}));
    // This point is (8, 0, 0) in the volume, where the values fall along x. The turn makes that y.
    EXPECT_LT(ml::distance(label.VoxelGradient({100, radius, 0}), ml::vec3d(0, 1, 0)), 0.02);
    // The grid reaches only 10.8 mm from its centre, which is 100 mm away, so there is no value
    // here.
    EXPECT_FALSE(label.GetValue({0, 0, 0}));
}

TEST_F(Ball, GetsAWindowStampedThrough) {
    vtkNew<vtkTransform> place;
    place->RotateX(90);
    const double before = Volume();
    ASSERT_TRUE(label.CreateImpression(place, 3, 40, false));
    // A ball with a hole through its middle: what remains depends on the height alone.
    const double half = std::sqrt(radius * radius - 9), ring = 4 * M_PI / 3 * half * half * half;
    // Half the height is the root of 64 - 9, 7.42, so the ring has 1709 of the ball's 2145 mm3.
    // The stamped voxels may miss it by 8 percent of the ball, the exact cut below by 1.
    EXPECT_NEAR(Volume(), ring, 0.08 * before);
    // Scaling comes before the turn that is already in place, so the unit cylinder gets radius 3
    // and length 40, like the stamp.
    label.GetImpressionShapes().push_back(std::make_shared<xImpressionShape>([&] {
        place->Scale(3, 3, 40);
        return place->GetMatrix();
    }()));
    ASSERT_TRUE(label.CutImpressionShapes(label.GetMesh()));
    EXPECT_NEAR(label.GetMesh()->ComputeVolume(), ring, 0.01 * before);
}

TEST_F(Ball, CarriesASleeve) {
    // The plane of its outer end lies below the ball, on which the column stands; the way to it is cleared.
    vtkNew<vtkTransform> place;
    place->Translate(0, 0, 100);
    label.SetTransform(place);
    const double before = Volume();
    const GuideSleeve sleeve{{0, 0, 100 - radius - 1.5}, {0, 0, 1}, {1, 0, 0}, 4, 5};
    ASSERT_TRUE(label.CreateSleeveGuide({sleeve}, {.Length = 5}, nullptr));
    EXPECT_GT(Volume(), before + 5);
    // The ball ends at z = 92 and the sleeve's plane is at 90.5. So 91 has to be filled by the
    // column, and 90, beyond the plane, has to be empty.
    EXPECT_GT(*label.GetValue({0, 0, 100 - radius - 1}), 0);
    EXPECT_LT(*label.GetValue({0, 0, 100 - radius - 2}), 0);
}

TEST(VolumeProject, SavedLoadedAndSavedAgainIsTheSame) {
    // Registers how a label is made from its name in a project, which has to be done before
    // loading.
    RegisterVolumeLabels();
    QTemporaryDir folder;
    const auto save = [&](xDocument& document, const QString& name) {
        const Status saved = document.SaveProject(folder.path(), name, false);
        EXPECT_TRUE(saved) << saved.error().text;
        xLoadProject project(folder.path(), name, document.GetMode());
        EXPECT_TRUE(project.Open(false));
        QFile blocks(project.GetBinaryFileName());
        EXPECT_TRUE(blocks.open(QIODevice::ReadOnly));
        return blocks.readAll().chopped(80);  // the footer has a checksum of the description, and that has the time
    };
    xDocument first("", "", ""), *const document = &first;
    first.Create({});
    auto label = std::make_shared<xVolumeLabel>("Bone", TCADObjectType::Model, document->GetFirstAvailableObjectId());
    MakeBall(label->GetVolume(), 4, 0.5, VTK_SHORT);
    label->Reconstruct();
    label->InitializeVolumeMask(1);
    label->SetObtainedByThreshold(true);
    label->Set2DFillType(TVolume2DFillType::OutlineArea);
    vtkNew<vtkTransform> stamp;
    stamp->Translate(1, 2, 3);
    label->GetImpressionShapes().push_back(std::make_shared<xImpressionShape>(stamp->GetMatrix()));
    document->AddVisualObject(label, false);
    // A second label without a mask, so that the project has both kinds. It is copied before the
    // dent is made.
    const auto plain = std::make_shared<xVolumeLabel>(label.get(), document->GetFirstAvailableObjectId());
    plain->ClearVolumeMask();
    document->AddVisualObject(plain, false);
    label->LocalFilter({.filter = Erase, .centre = {4, 0, 0}, .radius = 2});
    label->HideExtents({{0, 8, 0, 20, 0, 20}});
    const QByteArray one = save(first, "one");
    const std::string voxels = Voxels(*label);
    ASSERT_TRUE(first.LoadProject(folder.path(), "one", false));
    const xVolumeLabel* const loaded = GetVolumeLabelById(1);
    ASSERT_TRUE(loaded);
    EXPECT_TRUE(Voxels(*loaded) == voxels);
    // The first label survives the loading because the test shares its ownership, so both can be
    // compared.
    EXPECT_NEAR(loaded->GetMesh()->ComputeVolume(), label->GetMesh()->ComputeVolume(), 1e-3);
    EXPECT_TRUE(loaded->GetVolumeMask());
    ASSERT_TRUE(GetVolumeLabelById(2));
    EXPECT_FALSE(GetVolumeLabelById(2)->GetVolumeMask());
    EXPECT_TRUE(loaded->GetObtainedByThreshold());
    EXPECT_EQ(loaded->Get2DFillType(), TVolume2DFillType::OutlineArea);
    // Row 2, column 3 holds the z of the move by (1, 2, 3).
    EXPECT_EQ(const_cast<xVolumeLabel*>(loaded)->GetImpressionShapes().at(0)->GetMatrix()->GetElement(2, 3), 3);
    // Whatever got lost or changed in loading would show up as different bytes in the second file.
    EXPECT_EQ(save(first, "two"), one);
    first.Destroy();
}

}  // namespace
