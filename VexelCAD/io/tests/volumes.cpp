/*
 * Checks that volume files of different formats are read alike, that written ones can be read back
 * and that damaged ones are refused. Files() builds one small volume in each format in memory,
 * Write() puts such bytes into the fixture's temporary folder, and VolumeFile::Read takes them
 * from there. The expected place, spacing and slice repeat the numbers built in here, so a change
 * to kVoxels has to be carried into the tests. Raw bytes are laid out for a little-endian machine.
 */
#include <gmock/gmock.h>
#include <vtkImageData.h>

#include <QFile>
#include <QTemporaryDir>

#include "VexelCAD/io/volumes/VolumeFile.h"
#include "VexelCAD/io/volumes/VolumeWriters.h"

using testing::ElementsAre;
using testing::HasSubstr;
using xFileUtils::VolumeFile, xFileUtils::VolumeHead;

namespace {

/// 2 x 1 x 2 voxels of two bytes: 1, 2, then 3 and -4.
const QByteArray kVoxels("\1\0\2\0\3\0\xfc\xff", 8);

// Overwrites bytes from `at` on, in the machine's own order, and keeps the file's length, so the
// field has to lie within it. The argument's type decides the width: 348 fills four bytes, a short
// two.
template <class T>
void Put(QByteArray& file, int at, T value) {
    file.replace(at, sizeof value, reinterpret_cast<const char*>(&value), sizeof value);
}

/// One file in each format, of the same place.
std::map<QString, QByteArray> Files() {
    QByteArray nifti(352, '\0');
    Put(nifti, 0, 348);
    for (int i = 0; i < 4; ++i) Put(nifti, 40 + 2 * i, std::array<short, 4>{3, 2, 1, 2}[i]);
    Put<short>(nifti, 70, 4);
    for (int i = 0; i < 3; ++i) Put(nifti, 80 + 4 * i, std::array{.5f, 1.f, 2.f}[i]);
    // The voxels are appended after all 352 bytes, so the head has to name that as their start.
    Put(nifti, 108, 352.f);
    // A positive number here makes ReadNifti take the matrix at 280; the spacing then comes from
    // its columns and not from the lengths at 80.
    Put<short>(nifti, 254, 1);
    // NIfTI looks to the right and to the front.
    const std::array rows{-.5f, 0.f, 0.f, -10.f, 0.f, -1.f, 0.f, -20.f, 0.f, 0.f, 2.f, 30.f};
    for (int i = 0; i < 12; ++i) Put(nifti, 280 + 4 * i, rows[i]);
    nifti.replace(344, 3, "n+1");
    const QByteArray meta =
        "ObjectType = Image\nNDims = 3\nOffset = 10 20 30\nTransformMatrix = 1 0 0 0 1 0 0 0 1\nElementSpacing = 0.5 1 "
        "2\nDimSize = 2 1 2\nElementType = MET_SHORT\nElementDataFile = ";
    QByteArray gipl(256, '\0'), swapped = kVoxels;
    // GIPL is big-endian: the value is written as the machine has it, then its bytes are reversed
    // in place.
    const auto put = [&](int at, auto value) {
        Put(gipl, at, value);
        std::reverse(gipl.begin() + at, gipl.begin() + at + sizeof value);
    };
    for (int i = 0; i < 3; ++i) {
        put(2 * i, std::array<short, 3>{2, 1, 2}[i]);
        put(10 + 4 * i, std::array{.5f, 1.f, 2.f}[i]);
        put(204 + 8 * i, 10. * (i + 1));
    }
    put(8, short(15));
    put(252, 0xefffe9b0);
    for (int i = 0; i < swapped.size(); i += 2) std::swap(swapped.data()[i], swapped.data()[i + 1]);
    return {
        {"a.nii", nifti + kVoxels},
        {"a.gipl", gipl + swapped},
        {"a.vtk",
         "# vtk DataFile Version 3.0\nball\nBINARY\nDATASET STRUCTURED_POINTS\nDIMENSIONS 2 1 2\nSPACING 0.5 1 2\n"
         "ORIGIN 10 20 30\nPOINT_DATA 4\nSCALARS values short 1\nLOOKUP_TABLE default\n" +
             swapped},
        {"a.vti",
         "<VTKFile type=\"ImageData\" byte_order=\"LittleEndian\"><ImageData WholeExtent=\"0 1 0 0 0 1\" Origin=\"10 "
         "20 "
         "30\" Spacing=\"0.5 1 2\"><Piece Extent=\"0 1 0 0 0 1\"><PointData Scalars=\"v\"><DataArray type=\"Int16\" "
         "Name=\"v\" format=\"ascii\">1 2 3 -4</DataArray></PointData></Piece></ImageData></VTKFile>"},
        {"a.mha", meta + "LOCAL\n" + kVoxels},
        {"a.mhd", meta + "../a.raw\r\n"},
        {"a.nrrd",
         "NRRD0004\n# c\ntype: short\ndimension: 3\nspace: left-posterior-superior\nsizes: 2 1 2\n"
         "space directions: (0.5,0,0) (0,1,0) (0,0,2)\nendian: little\nencoding: raw\nspace origin: (10,20,30)\n\n" +
             kVoxels}};
}

struct Volumes : testing::Test {
    // Replaces a file of the same name, so a test can write several variants in turn. Returns the
    // full path.
    QString Write(const QString& name, const QByteArray& content) {
        QFile file(folder.filePath(name));
        EXPECT_TRUE(file.open(QFile::WriteOnly) && file.write(content) == content.size());
        return file.fileName();
    }
    QTemporaryDir folder;
};

TEST_F(Volumes, OfAllFormatsLieInThePatient) {
    // a.mhd names ../a.raw, of which Read keeps only a.raw; without this file beside it that case
    // would fail.
    Write("a.raw", kVoxels);
    for (const auto& [name, content] : Files()) {
        const auto volume = VolumeFile::Read(Write(name, content));
        ASSERT_TRUE(volume) << name.toStdString() << ": " << volume.error().text;
        const auto& head = volume->Head();
        EXPECT_THAT(head.origin, ElementsAre(10, 20, 30)) << name.toStdString();
        EXPECT_THAT(head.spacing, ElementsAre(.5, 1, 2));
        for (std::size_t i = 0; i < 3; ++i) EXPECT_EQ(head.axes[i][i], 1);
        // Slice 1 is the second pair of voxels. Read in the wrong byte order, 3 would come out as
        // 768.
        std::array<float, 2> slice{};
        volume->GetSlice(1, slice);
        EXPECT_THAT(slice, ElementsAre(3, -4)) << name.toStdString();
    }
}

TEST_F(Volumes, AreWrittenForOtherPrograms) {
    vtkNew<vtkImageData> volume;
    volume->SetDimensions(2, 1, 2);
    volume->SetSpacing(.5, 1, 2);
    volume->SetOrigin(10, 20, 30);
    volume->AllocateScalars(VTK_SHORT, 1);
    std::memcpy(volume->GetScalarPointer(), kVoxels.data(), kVoxels.size());
    for (const auto& [write, name] : {std::pair(&xFileUtils::MHDWrite, "b c.mhd"),
                                      {&xFileUtils::NIFTIWrite, "b c.nii.gz"},
                                      {&xFileUtils::NRRDWrite, "b c.nrrd"}}) {
        EXPECT_TRUE(write(folder.path(), "b c", volume));
        const auto read = VolumeFile::Read(folder.filePath(name));
        ASSERT_TRUE(read) << name << ": " << read.error().text;
        EXPECT_THAT(read->Head().origin, ElementsAre(10, 20, 30)) << name;
        EXPECT_THAT(read->Head().spacing, ElementsAre(.5, 1, 2)) << name;
        EXPECT_EQ(read->Head().axes, VolumeHead().axes) << name;
        std::array<float, 2> slice{};
        read->GetSlice(1, slice);
        EXPECT_THAT(slice, ElementsAre(3, -4)) << name;
        // The folder doesn't exist, so the writer has to report failure.
        EXPECT_FALSE(write(folder.path() + "/none", "b", volume)) << name;
    }
}

TEST_F(Volumes, ThatLieAreRefused) {
    for (const auto& [name, content] : Files()) {
        // The byte lost is the last of the voxels, or the end of the XML in a.vti. a.mhd loses
        // just its line break, but is refused too, since this test puts no a.raw in its folder.
        const auto cut = VolumeFile::Read(Write(name, content.chopped(1)));
        EXPECT_FALSE(cut) << name.toStdString();
    }
    // A billion floats take 4,000,000,000 bytes, just within the limit of Check, so the refusal
    // has to come from CanHold: it grants these 80 bytes 16,000 at most.
    const QByteArray huge = "NRRD0004\ntype: float\ndimension: 3\nsizes: 1000 1000 1000\nencoding: gzip\n\n";
    EXPECT_THAT(VolumeFile::Read(Write("a.nrrd", huge + kVoxels)).error().text, HasSubstr("holds too little"));
    // More blocks than there can be, and elements in each other.
    const QByteArray count = QByteArray("\xff\xff\xff\x7f\0\0\1\0\0\0\0\0", 12).toBase64();
    QByteArray packed = Files()["a.vti"];
    packed.replace("byte_order", "compressor=\"vtkZLibDataCompressor\" byte_order")
        .replace("ascii\">1 2 3 -4", "binary\">" + count);
    EXPECT_FALSE(VolumeFile::Read(Write("a.vti", packed)));
    EXPECT_FALSE(VolumeFile::Read(Write("a.vti", QByteArray("<a>").repeated(300000))));
    // TakeSize turns -1 into 0, which Check refuses.
    EXPECT_FALSE(
        VolumeFile::Read(Write("a.nrrd", "NRRD0004\ntype: short\nsizes: 2 -1 2\nencoding: raw\n\n" + kVoxels)));
}

}  // namespace
