/*
 * Writes small simulated volumes as DICOM files and reads them back with DCMTK. One test compares
 * voxels and positions in three transfer syntaxes, the other checks left-out slices, two series in
 * one folder and a Cyrillic name. Small supplies the volume, Folder a place on disk that vanishes
 * with it.
 */
#include "testing/phantom/dicom.h"

#include <dcmtk/config/osconfig.h>

#include <dcmtk/dcmdata/dcrledrg.h>
#include <dcmtk/dcmdata/dctk.h>
#include <dcmtk/dcmjpeg/djdecode.h>
#include <gtest/gtest.h>

#include "testing/phantom/head.h"

using namespace phantom;

namespace {

// The process number keeps test programs that run side by side apart. Within one process the path
// is the same each time, so only one may exist at once. The destructor also clears up when an
// ASSERT leaves the test early.
struct Folder {
    std::filesystem::path path = std::filesystem::temp_directory_path() / ("phantom-" + std::to_string(getpid()));
    ~Folder() { std::filesystem::remove_all(path); }
};

std::string Text(DcmDataset& data, const DcmTagKey& tag) {
    OFString text;
    data.findAndGetOFStringArray(tag, text);
    return text.c_str();
}

Volume Small(double tilt = 0) {
    Grid grid;
    grid.size = {64, 48, 10};
    grid.spacing = {2, 2, 3};
    grid.tilt = tilt;
    Scanner scanner;
    // Noise makes slices differ, so mixed-up ones don't go unnoticed.
    scanner.noise = 30;
    return Head().Volume(grid, scanner);
}

}  // namespace

TEST(Dicom, KeepsVoxelsAndPlacesInEverySyntax) {
    // DCMTK can only unpack compressed pixels after its decoders are registered.
    DJDecoderRegistration::registerCodecs();
    DcmRLEDecoderRegistration::registerCodecs();
    const Volume volume = Small(12);
    for (Syntax syntax : {Syntax::Uncompressed, Syntax::JpegLossless, Syntax::Rle}) {
        const Folder folder;
        DicomOptions options;
        options.syntax = syntax;
        options.shuffled = true;
        const Status done = WriteDicom(folder.path, volume, options);
        ASSERT_TRUE(done) << done.error().text;
        std::set<std::string> uids;
        for (const auto& entry : std::filesystem::directory_iterator(folder.path)) {
            DcmFileFormat file;
            ASSERT_TRUE(file.loadFile(entry.path().c_str()).good());
            DcmDataset& data = *file.getDataset();
            ASSERT_TRUE(data.chooseRepresentation(EXS_LittleEndianExplicit, nullptr).good());
            uids.insert(Text(data, DCM_SOPInstanceUID));

            double z = 0;
            data.findAndGetFloat64(DCM_ImagePositionPatient, z, 2);
            // The files are shuffled, so only the position tells which slice this is: 12 above the
            // first one is slice 4, at 3 a slice.
            const int slice = static_cast<int>(std::lround((z - volume.grid.At(0, 0, 0)[2]) / 3));
            EXPECT_NEAR(volume.grid.At(0, 0, slice)[2], z, 1e-5);
            const Uint16* pixels = nullptr;
            unsigned long count = 0;
            ASSERT_TRUE(data.findAndGetUint16Array(DCM_PixelData, pixels, &count).good());
            ASSERT_EQ(count, 64u * 48);
            // Slices follow one another in the volume; each has 3072 values of two bytes.
            EXPECT_EQ(std::memcmp(pixels, volume.voxels.data() + slice * count, count * 2), 0) << entry.path();
        }
        // A UID used twice would make the set smaller than the ten slices.
        EXPECT_EQ(uids.size(), 10u);
    }
}

TEST(Dicom, LeavesSlicesOutAndWritesForeignNames) {
    const Folder folder;
    DicomOptions options;
    options.missingSlices = {3};
    options.uneven = true;
    options.patientName = "Иванов^Пётр";
    options.characterSet = "ISO_IR 144";
    ASSERT_TRUE(WriteDicom(folder.path, Small(), options));
    options.series = 2;
    ASSERT_TRUE(WriteDicom(folder.path, Small(), options));

    std::map<std::string, int> series;
    for (const auto& entry : std::filesystem::directory_iterator(folder.path)) {
        DcmFileFormat file;
        ASSERT_TRUE(file.loadFile(entry.path().c_str()).good());
        ++series[Text(*file.getDataset(), DCM_SeriesInstanceUID)];
        // ISO 8859-5 has one byte for each Cyrillic letter, so these are the first three letters.
        // UTF-8 would take six bytes.
        EXPECT_EQ(Text(*file.getDataset(), DCM_PatientName).substr(0, 3), "\xB8\xD2\xD0");
    }
    ASSERT_EQ(series.size(), 2u);
    EXPECT_EQ(series.begin()->second, 7);  // of ten, without 3, 7 and 9
}
