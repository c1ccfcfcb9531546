/*
 * Checks how ReadSeries turns DICOM files into a straight volume and how FindSeries sorts files
 * into groups. The tests write a synthetic ramp whose value is known at each point in space,
 * change headers or encoding, read the files back and compare each voxel with the ramp at the
 * place the volume claims for it. A wrong origin, spacing, direction or scale therefore shows up
 * as a wrong value. Headers that leave the shape in doubt must lead to a warning or a refusal with
 * a fitting sentence.
 */
#include <dcmtk/config/osconfig.h>
#include <dcmtk/dcmdata/dctk.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "VexelOpen/study/SeriesReader.h"
#include "VexelOpen/study/tests/fixture.h"

namespace {

using phantom::DicomOptions;

/// Largest error of any voxel against the ramp; voxels that show nothing are counted instead.
double WorstVoxel(const StudyVolume& volume, const std::function<double(double, double, double)>& truth, int& empty) {
    double worst = 0;
    empty = 0;
    const std::int16_t* v = volume.Samples();
    // The lowest sample is taken as the mark of a voxel that no slice covers.
    const std::int16_t lowest = *std::min_element(v, v + volume.voxels.count() / 2);
    for (int k = 0; k < volume.dims[2]; ++k)
        for (int j = 0; j < volume.dims[1]; ++j)
            for (int i = 0; i < volume.dims[0]; ++i, ++v) {
                // The samples run along x first, then y, then z, and v moves along with the loops.
                // The place follows from origin and spacing alone, so the volume's axes must be
                // those of the patient.
                const double expected =
                    truth(volume.origin[0] + i * volume.spacing[0], volume.origin[1] + j * volume.spacing[1],
                          volume.origin[2] + k * volume.spacing[2]);
                // A real voxel can have the lowest value too, so it counts as empty only when it
                // is more than 3 off. If the lowest is -1000, a place that should hold -998 adds
                // an error of 2, while one that should hold 50 is empty.
                if (*v == lowest && std::abs(*v - expected) > 3)
                    ++empty;
                else
                    worst = std::max(worst, std::abs(*v - expected));
            }
    return worst;
}

// One way of writing the ramp and what reading it back must give.
struct Case {
    const char* name;
    DicomOptions options;
    // Any value but 0 makes the test skip the exact size, spacing and count of empty voxels, so
    // slices and emptySlices have no effect then.
    double tilt = 0;
    int slices = 16;  ///< from the first to the last that is there
    // Whole slices within the volume that are expected to stay blank because a gap is too wide to
    // fill.
    int emptySlices = 0;
    int warnings = 0;
};

class SeriesVariants : public testing::TestWithParam<Case> {};

// Runs once for each Case. The voxel values and the number of warnings are checked for all of
// them, the exact shape only for stacks that stand straight.
TEST_P(SeriesVariants, EachVoxelLiesWhereItWasScanned) {
    const Case& c = GetParam();
    const QTemporaryDir folder;
    const auto volume = ReadSeries(fixture::Write(folder.path(), fixture::RampVolume(c.tilt), c.options));
    ASSERT_TRUE(volume) << volume.error().text;
    int empty = 0;
    EXPECT_LE(WorstVoxel(*volume, fixture::Ramp, empty), 2);
    EXPECT_EQ(volume->warnings.size(), c.warnings);
    if (c.tilt != 0) {
        // The leaning stack fills most of the straight box around it.
        EXPECT_LT(empty, 0.6 * volume->dims[0] * volume->dims[1] * volume->dims[2]);
        return;
    }
    EXPECT_EQ(volume->dims, (std::array<int, 3>{24, 20, c.slices}));
    EXPECT_NEAR(volume->spacing[0], 0.5, 1e-6);
    EXPECT_NEAR(volume->spacing[1], 0.4, 1e-6);
    EXPECT_NEAR(volume->spacing[2], 0.3, 1e-6);
    // Half of each blank slice is left as tolerance: four slices make 1920 voxels, and 960 to 2880
    // pass. Without blank slices the tolerance is 0, so not one voxel may be empty.
    EXPECT_NEAR(empty, c.emptySlices * 24 * 20, 24 * 20 / 2 * c.emptySlices);
}

// Default options with a single member changed. A braced list such as {7} has no type of its own,
// so T then comes from the member pointer.
template <class T>
DicomOptions With(T DicomOptions::*option, T value) {
    DicomOptions options;
    options.*option = std::move(value);
    return options;
}

// The numbers after the options are tilt, slices, empty slices and warnings. One missing slice
// must be filled without a blank voxel, while four in a row stay blank; both keep 16 slices and
// give one warning. The names become part of the test names, so they must differ and hold only
// letters, digits and underscores.
INSTANTIATE_TEST_SUITE_P(
    All, SeriesVariants,
    testing::Values(Case{"plain", {}}, Case{"jpeg", With(&DicomOptions::syntax, phantom::Syntax::JpegLossless)},
                    Case{"rle", With(&DicomOptions::syntax, phantom::Syntax::Rle)},
                    Case{"shuffled", With(&DicomOptions::shuffled, true)},
                    Case{"one_missing", With(&DicomOptions::missingSlices, {7}), 0, 16, 0, 1},
                    Case{"four_missing", With(&DicomOptions::missingSlices, {6, 7, 8, 9}), 0, 16, 4, 1},
                    Case{"uneven", With(&DicomOptions::uneven, true), 0, 15, 0, 1}, Case{"tilted", {}, 14}),
    [](const auto& info) { return info.param.name; });

/// Slices may be stored in any direction; the volume always comes out the same way round.
TEST(ReadSeries, TurnsOtherDirectionsWithoutLoss) {
    const QTemporaryDir folder;
    const QStringList files = fixture::Write(folder.path(), fixture::RampVolume());
    // The patient lies on one side and head first: x -> -z, y -> x, z -> -y.
    const auto turn = [](const double* v) { return std::array<double, 3>{v[1], -v[2], -v[0]}; };
    fixture::Edit(files, [&](DcmDataset& data) {
        for (const DcmTagKey& tag : {DCM_ImagePositionPatient, DCM_ImageOrientationPatient}) {
            std::string text;
            // A position is one triple, an orientation two: the directions of the rows and of the
            // columns. The second starts at value 3.
            for (int part = 0; part < (tag == DCM_ImagePositionPatient ? 1 : 2); ++part) {
                double v[3];
                for (int i = 0; i < 3; ++i) data.findAndGetFloat64(tag, v[i], static_cast<unsigned long>(3 * part + i));
                for (const double turned : turn(v)) text += (text.empty() ? "" : "\\") + std::to_string(turned);
            }
            // Written only after all values are read, because it replaces the tag they come from.
            data.putAndInsertString(tag, text.c_str());
        }
    });
    const auto volume = ReadSeries(files);
    ASSERT_TRUE(volume) << volume.error().text;
    // The old y, z and x extents, in this order: 24 x 20 x 16 becomes 20 x 16 x 24.
    EXPECT_EQ(volume->dims, (std::array<int, 3>{20, 16, 24}));
    int empty = 0;
    // The ramp is defined in the old directions, so the turn is undone first: old x is -z, old y
    // is x and old z is -y.
    EXPECT_LE(WorstVoxel(
                  *volume, [](double x, double y, double z) { return fixture::Ramp(-z, x, -y); }, empty),
              1);
    // Quarter turns only reorder voxels, so none may be lost or left blank.
    EXPECT_EQ(empty, 0);
}

/// One file with all slices, from top to bottom, each with its own place and scale.
TEST(ReadSeries, ReadsAFileWithSeveralFrames) {
    const phantom::Volume truth = fixture::RampVolume();
    const std::size_t pixels = 24 * 20;
    DcmFileFormat file;
    DcmDataset& data = *file.getDataset();
    const std::pair<DcmTagKey, const char*> texts[] = {{DCM_SOPClassUID, UID_EnhancedCTImageStorage},
                                                       {DCM_SOPInstanceUID, "1.2.3"},
                                                       {DCM_Modality, "CT"},
                                                       {DCM_PhotometricInterpretation, "MONOCHROME2"},
                                                       {DCM_NumberOfFrames, "16"}};
    for (const auto& [tag, text] : texts) data.putAndInsertString(tag, text);
    const std::pair<DcmTagKey, Uint16> words[] = {
        {DCM_Rows, 20},       {DCM_Columns, 24}, {DCM_SamplesPerPixel, 1},    {DCM_BitsAllocated, 16},
        {DCM_BitsStored, 16}, {DCM_HighBit, 15}, {DCM_PixelRepresentation, 1}};
    for (const auto& [tag, word] : words) data.putAndInsertUint16(tag, word);
    // Sets a tag two sequences deep: in item number frame of groups, then in the first item of
    // group, creating what isn't there yet. A failed ASSERT leaves only this lambda, and the test
    // goes on.
    const auto put = [&](const DcmTagKey& groups, int frame, const DcmTagKey& group, const DcmTagKey& tag,
                         const char* text) {
        DcmItem *item = nullptr, *inner = nullptr;
        ASSERT_TRUE(data.findOrCreateSequenceItem(groups, item, frame).good());
        ASSERT_TRUE(item->findOrCreateSequenceItem(group, inner, 0).good());
        ASSERT_TRUE(inner->putAndInsertString(tag, text).good());
    };
    // DICOM gives the distance between rows first, so this means 0.4 along y and 0.5 along x.
    put(DCM_SharedFunctionalGroupsSequence, 0, DCM_PixelMeasuresSequence, DCM_PixelSpacing, "0.4\\0.5");
    put(DCM_SharedFunctionalGroupsSequence, 0, DCM_PlaneOrientationSequence, DCM_ImageOrientationPatient,
        "1\\0\\0\\0\\1\\0");
    std::vector<std::int16_t> voxels;
    for (int frame = 0; frame < 16; ++frame) {
        // Frame 0 holds the top slice 15 and frame 15 the bottom slice 0, so the reader has to
        // turn the stack over.
        const int slice = 15 - frame;
        const phantom::Point p = truth.grid.At(0, 0, slice);
        const std::string place = std::to_string(p[0]) + "\\" + std::to_string(p[1]) + "\\" + std::to_string(p[2]);
        put(DCM_PerFrameFunctionalGroupsSequence, frame, DCM_PlanePositionSequence, DCM_ImagePositionPatient,
            place.c_str());
        // Each frame has its own intercept, and the same amount is taken off its stored voxels
        // below. Frame 15 stores its values 15 too low, so using the first frame's intercept for
        // all would miss the tolerance of 1.
        put(DCM_PerFrameFunctionalGroupsSequence, frame, DCM_PixelValueTransformationSequence, DCM_RescaleIntercept,
            std::to_string(frame).c_str());
        for (std::size_t i = 0; i < pixels; ++i)
            voxels.push_back(
                static_cast<std::int16_t>(truth.voxels[pixels * static_cast<std::size_t>(slice) + i] - frame));
    }
    data.putAndInsertUint16Array(DCM_PixelData, reinterpret_cast<const Uint16*>(voxels.data()), voxels.size());

    const QTemporaryDir folder;
    const QString path = folder.filePath("all.dcm");
    // Byte order, explicit or implicit types, compression and the way sequence lengths are written
    // must not change the result. Each round overwrites the same file.
    for (const auto syntax :
         {EXS_LittleEndianExplicit, EXS_LittleEndianImplicit, EXS_BigEndianExplicit, EXS_DeflatedLittleEndianExplicit})
        for (const auto lengths : {EET_ExplicitLength, EET_UndefinedLength}) {
            ASSERT_TRUE(file.saveFile(path.toUtf8().constData(), syntax, lengths).good());
            const auto volume = ReadSeries({path});
            ASSERT_TRUE(volume) << volume.error().text;
            EXPECT_EQ(volume->dims, (std::array<int, 3>{24, 20, 16}));
            EXPECT_NEAR(volume->spacing[2], 0.3, 1e-5);
            int empty = 0;
            EXPECT_LE(WorstVoxel(*volume, fixture::Ramp, empty), 1) << syntax << " " << lengths;
            EXPECT_EQ(empty, 0);
        }

    // Many scanners only tell where the first frame lies. The user has to look then.
    for (const bool runsForwards : {false, true}) {
        // This removes the intercepts along with the places, so the voxels are stored below
        // without any offset. Pixel size and orientation stay, as they are in the shared groups.
        data.findAndDeleteElement(DCM_PerFrameFunctionalGroupsSequence);
        const phantom::Point p = truth.grid.At(0, 0, runsForwards ? 15 : 0);
        const std::string place = std::to_string(p[0]) + "\\" + std::to_string(p[1]) + "\\" + std::to_string(p[2]);
        data.putAndInsertString(DCM_ImagePositionPatient, place.c_str());
        // The sign tells the way from the first frame: from slice 15 it goes down by 0.3 each
        // time, from slice 0 up.
        data.putAndInsertString(DCM_SpacingBetweenSlices, runsForwards ? "-0.3" : "0.3");
        voxels.clear();
        for (int frame = 0; frame < 16; ++frame) {
            const auto slice =
                truth.voxels.begin() + static_cast<std::ptrdiff_t>(pixels) * (runsForwards ? 15 - frame : frame);
            voxels.insert(voxels.end(), slice, slice + static_cast<std::ptrdiff_t>(pixels));
        }
        data.putAndInsertUint16Array(DCM_PixelData, reinterpret_cast<const Uint16*>(voxels.data()), voxels.size());
        ASSERT_TRUE(file.saveFile(path.toUtf8().constData(), EXS_LittleEndianExplicit).good());
        const auto volume = ReadSeries({path});
        ASSERT_TRUE(volume) << volume.error().text;
        // The places of the other frames are only worked out, so the volume is right but must come
        // with a warning.
        EXPECT_EQ(volume->warnings.size(), 1);
        int empty = 0;
        EXPECT_LE(WorstVoxel(*volume, fixture::Ramp, empty), 1) << runsForwards;
    }
}

/// What can't be known is asked, and refused when not even the user can see it.
TEST(ReadSeries, AsksWhenTheHeadersLeaveTheShapeOpen) {
    const auto erase = [](DcmDataset& data, const DcmTagKey& tag) { data.findAndDeleteElement(tag); };
    // The edit is applied to each file of a fresh series. Cases that aren't refused must come with
    // exactly one warning.
    const struct {
        const char* name;
        std::function<void(DcmDataset&)> edit;
        bool isRefused;
    } cases[] = {
        {"only a slice location", [&](DcmDataset& d) { erase(d, DCM_ImagePositionPatient); }, false},
        {"the same, tilted",
         [&](DcmDataset& d) {
             erase(d, DCM_ImagePositionPatient);
             // Without positions nothing shows which way the tilted slices shift, so this one is
             // refused.
             d.putAndInsertString(DCM_GantryDetectorTilt, "12");
         },
         true},
        {"no directions", [&](DcmDataset& d) { erase(d, DCM_ImageOrientationPatient); }, false},
        {"leaning, says that it is straight",
         [](DcmDataset& d) {
             double place[3];
             for (unsigned long i = 0; i < 3; ++i) d.findAndGetFloat64(DCM_ImagePositionPatient, place[i], i);
             // Shifts y by 0.2 for each unit of z. With slices 0.3 apart, each one lies 0.06
             // further along y than the one before.
             const std::string moved = "0\\" + std::to_string(0.2 * place[2]) + "\\" + std::to_string(place[2]);
             d.putAndInsertString(DCM_ImagePositionPatient, moved.c_str());
         },
         false},
        {"tilted, says that it is straight",
         [](DcmDataset& d) {
             d.putAndInsertString(DCM_GantryDetectorTilt, "12");
             d.putAndInsertString(DCM_ImageType, "ORIGINAL\\PRIMARY\\AXIAL");
         },
         false},
    };
    for (const auto& one : cases) {
        const QTemporaryDir folder;
        const QStringList files = fixture::Write(folder.path(), fixture::RampVolume());
        fixture::Edit(files, one.edit);
        const auto volume = ReadSeries(files);
        // A volume must be there exactly when the case isn't refused, so the two values have to
        // differ.
        ASSERT_NE(volume.has_value(), one.isRefused) << one.name;
        if (!volume) continue;
        EXPECT_EQ(volume->warnings.size(), 1) << one.name;
        EXPECT_EQ(volume->dims[2], 16) << one.name;
        // The sample in the centre of slice k. For 24 x 20 pixels and k = 14 this is index (280 +
        // 10) * 24 + 12 = 6972.
        const auto middle = [&](int k) {
            const auto& dims = volume->dims;
            return volume->Samples()[(k * dims[1] + dims[1] / 2) * dims[0] + dims[0] / 2];
        };
        EXPECT_GT(middle(14), middle(0)) << one.name;  // not upside down
    }
}

/// Better no study than one with a wrong scale.
TEST(ReadSeries, RefusesWhatHasNoTrueShape) {
    // The edit also gets the number of the file, so that a fault can sit in a single slice. The
    // sentence is a part of the error text that must appear, which shows that the series was
    // refused for the right reason; changing the wording in the reader breaks the test.
    struct Fault {
        const char* name;
        std::function<void(DcmDataset&, int)> edit;
        const char* sentence;
    };
    const auto erase = [](DcmDataset& data, const DcmTagKey& tag) { data.findAndDeleteElement(tag); };
    const Fault faults[] = {
        {"no pixel size", [&](DcmDataset& d, int) { erase(d, DCM_PixelSpacing); }, "how large their pixels are"},
        {"no places, no distance",
         [&](DcmDataset& d, int) {
             // The distance could be taken from any of these three, so all have to go.
             for (const auto& tag : {DCM_ImagePositionPatient, DCM_SliceLocation, DCM_SliceThickness}) erase(d, tag);
         },
         "how far apart"},
        {"one place", [](DcmDataset& d, int) { d.putAndInsertString(DCM_ImagePositionPatient, "0\\0\\0"); },
         "lie at the same place"},
        {"two sizes",
         [](DcmDataset& d, int i) {
             if (i == 3) d.putAndInsertString(DCM_PixelSpacing, "0.8\\1");
         },
         "differ in size"},
        {"out of line",
         [](DcmDataset& d, int i) {
             // Only the ninth file moves aside; one slice off the line is enough to refuse the
             // series.
             if (i == 8) d.putAndInsertString(DCM_ImagePositionPatient, "40\\40\\7.15");
         },
         "one line"},
    };
    for (const Fault& fault : faults) {
        const QTemporaryDir folder;
        const QStringList files = fixture::Write(folder.path(), fixture::RampVolume());
        // Counts the files in the order in which Edit visits them, and starts anew for each fault.
        int i = 0;
        fixture::Edit(files, [&](DcmDataset& data) { fault.edit(data, i++); });
        const auto volume = ReadSeries(files);
        ASSERT_FALSE(volume) << fault.name;
        EXPECT_THAT(volume.error().text, testing::HasSubstr(fault.sentence)) << fault.name;
    }
}

// 16 files are more than 10, so every second one is read: 8 slices, now 0.6 apart instead of 0.3.
// The user must be warned of the coarser volume.
TEST(ReadSeries, ReadsEverySecondFileAboveTheLimit) {
    const QTemporaryDir folder;
    const auto volume = ReadSeries(fixture::Write(folder.path(), fixture::RampVolume()), {.maxSlices = 10});
    ASSERT_TRUE(volume) << volume.error().text;
    EXPECT_EQ(volume->dims[2], 8);
    EXPECT_NEAR(volume->spacing[2], 0.6, 1e-6);
    EXPECT_EQ(volume->warnings.size(), 1);
}

TEST(FindSeries, SeparatesRepeatedSlicesAndScouts) {
    const QTemporaryDir folder, scout;
    phantom::Volume volume = fixture::RampVolume();
    fixture::Write(folder.path(), volume);
    // Goes into the same folder as the first series. The test counts on this list naming the files
    // of both, 16 and 14.
    QStringList files = fixture::Write(folder.path(), volume, {.missingSlices = {2, 3}, .series = 2});
    const QString side = fixture::Write(scout.path(), volume).front();
    // Rows along y and columns down along z: a view from the side, which can't be stacked with the
    // other slices.
    fixture::Edit({side},
                  [](DcmDataset& d) { d.putAndInsertString(DCM_ImageOrientationPatient, "0\\1\\0\\0\\0\\-1"); });
    // Put among the others, so that the grouping can't rely on the order of the files. On its own
    // the side view must not make a third group.
    files.insert(5, side);

    const auto groups = FindSeries(files);
    ASSERT_TRUE(groups) << groups.error().text;
    ASSERT_EQ(groups->size(), 2u);
    EXPECT_EQ(groups->at(0).GetSliceCount(), 16);
    EXPECT_EQ(groups->at(1).GetSliceCount(), 14);
    EXPECT_TRUE(groups->at(1).representative.contains("CT02"));
}

}  // namespace
