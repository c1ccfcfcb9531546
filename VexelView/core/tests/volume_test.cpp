/*
 * Tests a volume from its source onwards: arranging, converting between coordinates, windowing,
 * turning, filtering, cutting and saving. Most sources are tiny grids whose voxels come from a
 * formula, so that a voxel's value tells where it came from. The tests on arranging change the
 * positions or cosines of such a source before the volume is made, and then look for known marks
 * or slice numbers in the result.
 */
#include <gmock/gmock.h>
#include <vtkImageData.h>
#include <vtkTransform.h>

#include <QTemporaryDir>
#include <cmath>
#include <thread>

#include "VexelView/core/VectorMath.h"
#include "VexelView/core/tests/volumes.h"
#include "VexelView/document/xVarororAzerudiDocument.h"

using testing::ElementsAre;

// Matches three coordinates to within rounding, since the conversions multiply and divide by
// spacings such as 0.4.
static auto Near(double x, double y, double z) {
    using testing::DoubleNear;
    return ElementsAre(DoubleNear(x, 1e-9), DoubleNear(y, 1e-9), DoubleNear(z, 1e-9));
}

static int Zero(int, int, int) {
    return 0;
}

TEST(Volume, ConvertsBetweenVoxelsUnitsAndMillimetres) {
    auto source = MakeSource({100, 100, 50}, {0.4, 0.4, 0.8}, Zero);
    // The positions are laid out as all x, all y, all z, 50 of each. This puts the first slice at
    // (-20, 5, 100) mm.
    for (int i = 0; i < 50; ++i)
        source.Positions[i] = -20, source.Positions[50 + i] = 5, source.Positions[100 + i] += 100;
    const auto volume = MakeVolume(source);
    // One volume unit is the spacing of a column, 0.4 mm. A slice is 0.8 mm thick and so takes 2
    // units: 50 slices make 100.
    EXPECT_THAT(volume->Get3DDims(), Near(100, 100, 100));
    EXPECT_DOUBLE_EQ(volume->ConvertScalar3D_mm({10}).mm, 4);
    EXPECT_DOUBLE_EQ(volume->ConvertScalar_mm_3D({4}).units, 10);
    const VolumePoint p{{10, 10, 10}};
    EXPECT_THAT(volume->Convert3D_Raw(p).v, Near(10, 10, 5));
    // 10 units are 4 mm, added to the origin (-20, 5, 100).
    EXPECT_THAT(volume->Convert3D_mm(p).v, Near(-16, 9, 104));
    EXPECT_TRUE(planner::IsEqual(volume->Convertmm_3D(volume->Convert3D_mm(p)).data(), p));
    EXPECT_DOUBLE_EQ(volume->GetDirectionSpacing({{0, 0, 1}}).units, 2);
    EXPECT_TRUE(volume->PointInsideRaw({{99.999, 0, 0}}));
    // The upper end is excluded: a coordinate equal to the dimension lies outside.
    EXPECT_FALSE(volume->PointInsideRaw({{100, 0, 0}}));
    EXPECT_FALSE(volume->PointInsideRaw({{-0.001, 0, 0}}));
    EXPECT_THAT(volume->ClipPointTo3D({{200, -3, 200}}).v, Near(99, 0, 99));
    // The two clips differ in z: the first stops at the last whole unit, 99, the second at the
    // last slice, 49 * 2 = 98.
    EXPECT_THAT(volume->Clip3DToRawDomain({{200, -3, 200}}).v, Near(99, 0, 98));
    EXPECT_FALSE(volume->GetRawIntensityValue({{0, 0, 101}}));
}

// Two marks lie 10 mm apart in the patient. However the scanner stored them, they must still do so, in the right place.
TEST(Volume, MeasuresARodOfTenMillimetresHoweverItWasScanned) {
    const double s = std::sqrt(0.5);
    struct Case {
        const char* name;
        std::array<double, 3> spacing;
        std::array<double, 9> cosines;
        bool falling;
        double tolerance;
    };
    // The last four cases allow more than rounding: 0.01 mm where the grid is turned at right
    // angles, and 1 mm, two voxels, for the tilt of 45 degrees.
    const Case cases[] = {{"even", {0.5, 0.5, 0.5}, {1, 0, 0, 0, 1, 0, 0, 0, 1}, false, 1e-9},
                          {"uneven", {0.25, 0.5, 1}, {1, 0, 0, 0, 1, 0, 0, 0, 1}, false, 1e-9},
                          {"slices from above", {0.5, 0.5, 1}, {1, 0, 0, 0, 1, 0, 0, 0, 1}, true, 1e-9},
                          {"the same, told", {0.5, 0.5, 1}, {1, 0, 0, 0, 1, 0, 0, 0, -1}, true, 1e-9},
                          {"mirrored columns", {0.5, 0.5, 1}, {1, 0, 0, 0, -1, 0, 0, 0, 1}, false, 1e-9},
                          {"rows and columns mirrored", {0.5, 0.5, 0.5}, {-1, 0, 0, 0, -1, 0, 0, 0, 1}, false, 0.01},
                          {"sagittal slices", {0.5, 0.5, 1}, {0, 1, 0, 0, 0, 1, 1, 0, 0}, false, 0.01},
                          {"sagittal from the left", {0.5, 0.5, 1}, {0, 1, 0, 0, 0, 1, 1, 0, 0}, true, 0.01},
                          {"tilted head", {0.5, 0.5, 0.5}, {1, 0, 0, 0, s, s, 0, -s, s}, false, 1}};
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        const int n = 44;
        const auto& [sx, sy, sz] = c.spacing;
        // 20 slices at 0.5 mm or 10 at 1 mm. Starting from slice 10, the farther mark lies at 30
        // at most, within the 44.
        const int rod = int(10 / sz + 0.5);  // slices between the marks
        auto source = MakeSource({n, n, n}, c.spacing, [&](int x, int y, int z) {
            // The marks differ in brightness, so it is known which of them is found first.
            return x != 20 || y != 12 ? 0 : z == 10 ? 2000 : z == 10 + rod ? 1000 : 0;
        });
        source.Cosines = c.cosines;
        const double direction = c.falling ? -1 : 1;
        // Keeps the falling cases falling in z when the normal itself points down: -1 * -1 * -1 is
        // -1 again.
        const double normalSign = c.cosines[8] < 0 ? -1 : 1;
        for (int z = 0; z < n; ++z) {
            for (int a = 0; a < 3; ++a)
                source.Positions[a * n + z] = 7 + direction * normalSign * c.cosines[6 + a] * z * sz;
        }
        MmPoint marks[2];
        for (int m = 0; m < 2; ++m) {
            for (int a = 0; a < 3; ++a) {
                // The place expected in the patient: the slice's position plus 20 steps along the
                // row and 12 down the column, each scaled by its spacing.
                marks[m].v[a] =
                    source.Positions[a * n + 10 + m * rod] + 20 * sx * c.cosines[a] + 12 * sy * c.cosines[3 + a];
            }
        }
        const auto volume = MakeVolume(source);
        const VoxelPoint first = Brightest(*volume);
        const MmPoint found = PlaceOf(*volume, first);
        for (std::size_t i = 0; auto& voxel : volume->GetMainImageArray()) {
            const auto& dims = volume->GetRawDims();
            const VoxelPoint p{{double(i % dims[0]), double(i / dims[0] % dims[1]), double(i / volume->SliceSize())}};
            // Wipes out the first mark with its surroundings, as a resampled mark may spread over
            // neighbours that could outshine the second one.
            if (planner::Distance(p, first) < 3) voxel = 0;
            ++i;
        }
        const MmPoint other = PlaceOf(*volume, Brightest(*volume));
        EXPECT_NEAR(planner::Distance(found, other), 10, c.tolerance);
        EXPECT_NEAR(planner::Distance(found, marks[0]), 0, c.tolerance);
    }
}

TEST(Volume, PutsSlicesInOrderAndLeavesRoomForMissingOnes) {
    struct Case {
        std::vector<double> z;
        double spacing;
        std::vector<int> slices;  // by their number in the source, 0 where one is missing
        int notices;
    };
    // A falling order is reversed without a notice, a shuffled one gives one notice, and a gap
    // gives two. Slightly uneven steps are averaged: 2.02 / 4 = 0.505. Equal positions, or a
    // single slice, keep the spacing of the source, 0.7. A slice at 1e9 mustn't lead to a billion
    // empty ones: the four slices stay together, with three notices.
    const Case cases[] = {{{0, 1, 2, 3}, 1, {1, 2, 3, 4}, 0},    {{3, 2, 1, 0}, 1, {4, 3, 2, 1}, 0},
                          {{0, 1, 3, 4}, 1, {1, 2, 0, 3, 4}, 2}, {{4, 3, 1, 0}, 1, {4, 3, 0, 2, 1}, 2},
                          {{0, 2, 1, 3}, 1, {1, 3, 2, 4}, 1},    {{0, 0.5, 1, 1.5, 2.02}, 0.505, {1, 2, 3, 4, 5}, 0},
                          {{5, 5, 5}, 0.7, {1, 2, 3}, 1},        {{2}, 0.7, {1}, 0},
                          {{0, 1, 2, 1e9}, 1, {1, 2, 3, 4}, 3}};
    for (const Case& c : cases) {
        const int n = int(c.z.size());
        SCOPED_TRACE(testing::PrintToString(c.z));
        // Each slice holds its number, counted from 1. The spacing of 0.7 differs from what the
        // positions say, so the result shows which of them was used.
        auto source = MakeSource({2, 2, n}, {0.7, 0.7, 0.7}, [](int, int, int z) { return z + 1; });
        std::copy(c.z.begin(), c.z.end(), source.Positions.begin() + 2 * n);
        // The lowest value marks a gap.
        source.Voxels[0] = 0;
        const auto volume = MakeVolume(source);
        std::vector<int> slices;
        // Reads column (1, 1), which the zero written to the first voxel doesn't touch, so a 0
        // here stands for a slice that was filled in.
        for (int z = 0; z < volume->GetRawDims()[2]; ++z) slices.push_back(volume->GetPixelValue(1, 1, z));
        EXPECT_EQ(slices, c.slices);
        EXPECT_NEAR(volume->GetRawSpacing()[2], c.spacing, 1e-9);
        EXPECT_EQ(volume->TakeNotices().size(), c.notices);
        // The origin lies at the lowest slice, also when the source starts from the highest.
        EXPECT_DOUBLE_EQ(volume->Origin().v[2], *std::min_element(c.z.begin(), c.z.end()));
    }
}

TEST(Volume, RefusesWhatTheVoxelsDontBearOut) {
    // Starts from a good source and damages one thing at a time, so that a refusal can be traced
    // to it.
    const auto refused = [](const std::function<void(VolumeSource&)>& damage) {
        auto source = MakeSource({4, 4, 4}, {1, 1, 1}, Zero);
        damage(source);
        const auto volume = TRawData::Create(source);
        return !volume && volume.error().kind == Failure::Kind::BadFile;
    };
    // Claims 80 voxels where there are 64.
    EXPECT_TRUE(refused([](VolumeSource& s) { s.Dims = {4, 4, 5}; }));
    EXPECT_TRUE(refused([](VolumeSource& s) { s.Dims = {65536, 65536, 1}; }));  // 0 in 32 bits
    EXPECT_TRUE(refused([](VolumeSource& s) { s.Dims[0] = 0; }));
    // NaN needs a case of its own, because each ordered comparison with it is false.
    EXPECT_TRUE(refused([](VolumeSource& s) { s.Spacing[1] = std::nan(""); }));
    EXPECT_TRUE(refused([](VolumeSource& s) { s.Positions.pop_back(); }));
    EXPECT_TRUE(refused([](VolumeSource& s) { s.Voxels = nullptr; }));
    // The control: the undamaged source must pass, or the refusals above would prove nothing.
    EXPECT_FALSE(refused([](VolumeSource&) {}));
}

TEST(Volume, SharesTheVoxelsWithTheirLoader) {
    auto source = MakeSource({4, 4, 4}, {1, 1, 1}, Zero);
    const std::weak_ptr<short[]> watch = source.Voxels;
    // The source is moved in, so that the test keeps no share of the voxels and the volume's
    // release must free them.
    auto volume = MakeVolume(std::move(source));
    // An equal address proves that nothing was copied. The pointer from lock() lives just to the
    // end of the statement and keeps nothing alive.
    EXPECT_EQ(volume->GetMainImageArray().data(), watch.lock().get());
    EXPECT_EQ(volume->Image()->GetScalarPointer(), watch.lock().get());
    volume.reset();
    EXPECT_TRUE(watch.expired());
}

TEST(Volume, ChoosesItsWindow) {
    const auto window = [](int mode, int low, int high) {
        auto source = MakeSource({2, 1, 1}, {1, 1, 1}, [&](int x, int, int) { return x ? high : low; });
        source.WindowWidth = 300, source.WindowLevel = 40;
        VolumeSettings settings;
        settings.OverrideDefaultWL = mode;
        const auto volume = MakeVolume(source, settings);
        return std::pair(volume->WindowWidth, volume->WindowLevel);
    };
    EXPECT_EQ(window(0, 0, 9), std::pair(300, 40));
    EXPECT_EQ(window(1, 0, 9), std::pair(4000, 1000));
    // The width is 2000 + 1001 = 3001 and the middle 499.5, cut to 499.
    EXPECT_EQ(window(2, -1001, 2000), std::pair(3001, 499));
    // A single value spans no window. The result is 1200 and 600, not the 300 and 40 of the
    // source.
    EXPECT_EQ(window(2, 7, 7), std::pair(1200, 600));
}

TEST(Volume, TurnsFlipsAndTrims) {
    // Rows (a b c), (d e f).
    const auto volume = MakeVolume(MakeSource({3, 2, 1}, {1, 2, 4}, [](int x, int y, int) { return 'a' + x + 3 * y; }));
    const auto text = [&] {
        const auto voxels = volume->GetMainImageArray();
        return std::string(voxels.begin(), voxels.end());
    };
    int lost = 0;
    QObject::connect(volume.get(), &TRawData::UndoStatesLost, [&] { ++lost; });
    ASSERT_TRUE(volume->RotateAxial(1));
    // The last column becomes the first row: c f, then b e, then a d. The spacings of columns and
    // rows change places as well.
    EXPECT_EQ(text(), "cfbead");
    EXPECT_THAT(volume->GetRawDims(), ElementsAre(2, 3, 1));
    EXPECT_THAT(volume->GetRawSpacing(), ElementsAre(2, 1, 4));
    ASSERT_TRUE(volume->RotateAxial(-1));
    EXPECT_EQ(text(), "abcdef");
    // Each turn reports the loss of the undo states, also the one that leads back.
    EXPECT_EQ(lost, 2);
    ASSERT_TRUE(volume->RotateCoronal(1));
    EXPECT_EQ(text(), "cfbead") << "the columns became slices";
    // 0 turns back just as -1 does. The sagittal turn then makes slices of the rows, the last row
    // first.
    ASSERT_TRUE(volume->RotateCoronal(0) && volume->RotateSagittal(1));
    EXPECT_EQ(text(), "defabc");
    ASSERT_TRUE(volume->RotateSagittal(0));
    EXPECT_EQ(text(), "abcdef");
    volume->FlipX();
    // FlipX exchanges the rows and leaves each row's order alone; FlipY below reverses the order
    // within the rows.
    EXPECT_EQ(text(), "defabc");
    volume->FlipY();
    EXPECT_EQ(text(), "fedcba");

    VolumeVector shift;
    QObject::connect(volume.get(), &TRawData::Trimmed, [&](const VolumeVector& offset) { shift = offset; });
    // Refused, because the upper end 4 goes past the three columns.
    EXPECT_FALSE(volume->TrimVolume({0, 0, 0}, {4, 1, 1}));
    ASSERT_TRUE(volume->TrimVolume({1, 1, 0}, {3, 2, 1}));
    // The upper corner is excluded: columns 1 and 2 of row 1, which reads c b a at this point.
    EXPECT_EQ(text(), "ba");
    // The origin moves by one column of 1 mm and one row of 2 mm. The smallest spacing is 1 mm, so
    // the shift in units has the same numbers.
    EXPECT_THAT(volume->Origin().v, ElementsAre(1, 2, 0));
    EXPECT_THAT(shift.v, ElementsAre(1, 2, 0));
}

TEST(Volume, TakesOverATurnedVolumeWhereItLies) {
    const auto volume = MakeVolume(MakeSource({2, 2, 2}, {0.5, 0.5, 1}, Zero));
    vtkNew<vtkImageData> image;
    image->SetDimensions(1, 1, 3);
    image->SetSpacing(1, 1, 1);
    image->SetOrigin(4, 0, -2);
    image->AllocateScalars(VTK_SHORT, 1);
    // The allocated voxels aren't set to anything, so just this one is written, and just this one
    // is compared.
    static_cast<short*>(image->GetScalarPointer())[2] = 5;
    vtkNew<vtkTransform> transform;
    ASSERT_TRUE(volume->ApplyTransformedVolume(image, transform));
    EXPECT_EQ(volume->GetPixelValue(0, 0, 2), 5);
    // The image counts in volume units of 0.5 mm, so its origin (4, 0, -2) becomes (2, 0, -1) mm.
    EXPECT_THAT(volume->Origin().v, ElementsAre(2, 0, -1));
    EXPECT_THAT(volume->GetRawSpacing(), ElementsAre(0.5, 0.5, 0.5));
    // The transform is changed too: it started as the identity and now takes off the new origin,
    // in units.
    EXPECT_THAT(transform->GetPosition()[0], -4);
    image->AllocateScalars(VTK_FLOAT, 1);
    // Only voxels of type short are taken over; an image of floats is refused.
    EXPECT_FALSE(volume->ApplyTransformedVolume(image, transform));
}

TEST(Volume, FiltersInPlaceOrNotAtAll) {
    const auto spike = [](int x, int y, int z) { return x == 2 && y == 2 && z == 2 ? 30000 : 0; };
    const auto volume = MakeVolume(MakeSource({5, 5, 5}, {1, 1, 1}, spike));
    Job cancelled;
    cancelled.Cancel();
    EXPECT_EQ(volume->MedianFilter(3, cancelled).error().kind, Failure::Kind::Cancelled);
    // A job cancelled beforehand leaves the spike as it was.
    EXPECT_EQ(volume->GetPixelValue(2, 2, 2), 30000);
    ASSERT_TRUE(volume->SharpenFilter(1));
    // Sharpening raises the spike beyond what a short can hold; it must stop at 32767 and not wrap
    // to a negative value.
    EXPECT_EQ(volume->GetPixelValue(2, 2, 2), 32767);
    ASSERT_TRUE(volume->NoiseReduction(1));
    // Smoothing spreads the spike to its neighbour, which was 0 at the start.
    EXPECT_GT(volume->GetPixelValue(1, 2, 2), 500);
    volume->SetPixelValue(4, 4, 4, 30000);
    ASSERT_TRUE(volume->MedianFilter(3));
    // The corner has neighbours on one side only, and its lone spike must still vanish.
    EXPECT_LT(volume->GetPixelValue(4, 4, 4), 500);
}

TEST(Volume, CutsWhatWasMarkedAndBringsItBack) {
    const auto volume = MakeVolume(MakeSource({10, 10, 4}, {1, 1, 1}, [](int x, int, int) { return x; }));
    const auto marked = [&](double thickness, const VoxelPoint& point, std::array<double, 3> direction = {0, 0, 1}) {
        // Each call starts with a fresh mask; otherwise the marks of the earlier lines would add
        // up.
        EXPECT_TRUE(volume->InitMask());
        volume->CutLine(point, thickness, direction);
        std::vector<std::array<int, 2>> voxels;
        for (int y = 0; y < 10; ++y) {
            for (int x = 0; x < 10; ++x) {
                // Looks at slice 3 although the points lie on slice 0: the line has to run through
                // the depth of the volume.
                if (volume->IsMarked(x, y, 3)) voxels.push_back({x, y});
            }
        }
        return voxels;
    };
    using Voxels = std::vector<std::array<int, 2>>;
    // At thickness 1 the voxel that holds the point is marked with its next neighbours in x and y;
    // at the far corner below, those fall outside and are dropped.
    EXPECT_EQ(marked(1, {{5.7, 3.2, 0}}), (Voxels{{5, 3}, {6, 3}, {5, 4}}));
    EXPECT_EQ(marked(1, {{9, 9, 0}}), (Voxels{{9, 9}}));
    EXPECT_EQ(marked(3, {{0, 0, 0}}).size(), 16u);
    // A direction of no length marks nothing.
    EXPECT_EQ(marked(1, {{5, 3, 0}}, {0, 0, 0}), Voxels{});
    // A slanted line moves 0.4 / 0.5 = 0.8 columns per slice, so at slice 3 it has come from x = 1
    // to 3.4, in voxel 3.
    EXPECT_EQ(marked(1, {{1, 3, 0}}, {0.4, 0, 0.5}), (Voxels{{3, 3}, {4, 3}, {3, 4}}));

    const std::vector<short> before(volume->GetMainImageArray().begin(), volume->GetMainImageArray().end());
    const auto state = volume->SaveUndoState(0);
    // Cuts what the last call above marked: (3, 3) on slice 3 is among it, (6, 3) isn't and keeps
    // its value 6.
    volume->CutRegion(false, -1000);
    EXPECT_EQ(volume->GetPixelValue(3, 3, 3), -1000);
    EXPECT_EQ(volume->GetPixelValue(6, 3, 3), 6);
    EXPECT_TRUE(volume->IsModified() && volume->IsAltered());
    ASSERT_TRUE(state && volume->LoadUndoRedoState(*state));
    EXPECT_THAT(volume->GetMainImageArray(), testing::ElementsAreArray(before));
    ASSERT_TRUE(volume->RotateSagittal(1));
    // The turn makes 10 x 4 x 10 of 10 x 10 x 4. The number of voxels is the same, so comparing
    // that alone wouldn't be enough.
    EXPECT_FALSE(volume->LoadUndoRedoState(*state)) << "a state of another grid";
}

TEST(Volume, TellsTheProjectItsGrid) {
    QTemporaryDir folder;
    const auto volume = MakeVolume(MakeSource({3, 2, 2}, {0.25, 0.25, 0.5}, [](int x, int, int) { return x; }));
    // A letter beyond ASCII shows whether the text survives its way through the document.
    volume->PatientData = QString::fromUtf8("Łucja");
    xVarororAzerudiDocument document;
    volume->SaveToXML(document, "1.0");
    int count = 0;
    double spacing = 0;
    QString patient;
    // The single bar makes both reads run whatever the first one returns; 0 means that a value was
    // found.
    EXPECT_EQ(document.GetData("DIM_0", count) | document.GetData("MM_2", spacing), 0);
    document.GetData("PATIENT_DATA", patient);
    EXPECT_EQ(count, 3);
    EXPECT_EQ(spacing, 0.5);
    EXPECT_EQ(patient, volume->PatientData);
    EXPECT_FALSE(document.TagExists("TEETH_SETUP_IMAGE_ORIGIN"));

    ASSERT_TRUE(volume->SaveDataFile(folder.filePath("plan.prinfo")));
    QFile file(folder.filePath("plan.prinfo"));
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    // The file is the bare voxels with no header: 3 * 2 * 2 shorts are 24 bytes.
    EXPECT_EQ(file.readAll(), QByteArray(reinterpret_cast<const char*>(volume->GetMainImageArray().data()), 24));
    // The folder doesn't exist, so the save must report failure.
    EXPECT_FALSE(volume->SaveDataFile(folder.filePath("none/plan.prinfo")));
}
