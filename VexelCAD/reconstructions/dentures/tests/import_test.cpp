/*
 * Checks how ForeignDenture reads a folder, once from points with surfaces and once from a
 * construction info. Each test writes small files with deliberate flaws into a temporary folder
 * and expects the sound parts to be read and the rest to be left out.
 */
#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>

#include "VexelCAD/reconstructions/dentures/ForeignDenture.h"

static void Put(const QTemporaryDir& folder, const QString& name, const QByteArray& text = {}) {
    QFile file(folder.filePath(name));
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write(text);
}

// Only one of the three name groups has all four surfaces, spelled in mixed case, and only that
// one is to become a denture.
TEST(ForeignDenture, OfPointsAndSurfacesIsReadAsFarAsItIsWhole) {
    const QTemporaryDir folder;
    for (const char* const name : {"Case_BaseTop.STL", "CASE_basebottom.stl", "Case_BasePockets.stl",
                                   "Case_TopCaps.stl", "Case.final_BaseTop.stl", "Other_BaseTop.stl"})
        Put(folder, name);
    // Block 13 ends with another number and must not become a tooth.
    Put(folder, "Case.pts",
        "BEGIN_12\n1 2 3\n4 5 6\nnothing\n7 8 9 more\nEND_12\nBEGIN_13\n1 1 1\nEND_14\n"
        "BEGIN_M12\n0 0 0\n0 0 2\nEND_M12\nBEGIN_M13\n0 0 0\nEND_M13\nBEGIN_q\n1 0 0\nEND_q\n");
    const auto read = ForeignDenture::Read(folder.path());
    ASSERT_EQ(read.size(), 1u);
    EXPECT_EQ(read[0].surfaces.size(), 4u);
    ASSERT_EQ(read[0].teeth.size(), 1u);
    const ForeignDenture::Tooth& tooth = read[0].teeth[0];
    // Number 12 of the points comes back as 24, as universal numbering turns into FDI.
    EXPECT_EQ(tooth.number, 24);
    // The text without numbers is skipped, while the point with a word after it counts.
    EXPECT_EQ(tooth.pocket.size(), 3u);
    // From (0, 0, 0) to (0, 0, 2), brought to unit length.
    EXPECT_EQ(tooth.axis, ml::vec3f(0, 0, 1));
    EXPECT_TRUE(tooth.off);
    EXPECT_EQ(ForeignDenture::NameOf(folder.path()), "Case");
}

TEST(ForeignDenture, OfConstructionInfosNamesNoFilesElsewhere) {
    const QTemporaryDir folder;
    Put(folder, "Case_BaseTop.stl");
    Put(folder, "Case.constructionInfo", R"(<ConstructionInfo><Teeth>
        <Tooth><Center><x>9</x><y>9</y><z>9</z></Center><Number>36</Number><Center><x>1</x><y>2</y><z>3</z></Center>
        <AxisProstheticBasePocket><x>0</x><y>0</y><z>one</z></AxisProstheticBasePocket></Tooth></Teeth>
        <ConstructionFileList><ConstructionFile><PartType>lost</PartType><Filename>tooth.stl</Filename>
        <ToothNumbers><int>36</int><int>x</int><int>12</int></ToothNumbers><PartType>ProstheticTooth</PartType></ConstructionFile>
        <ConstructionFile><Filename>../secret.stl</Filename><PartType>AdaptedProstheticBase</PartType></ConstructionFile>
        </ConstructionFileList></ConstructionInfo>)");
    const auto read = ForeignDenture::Read(folder.path());
    ASSERT_EQ(read.size(), 1u);
    ASSERT_EQ(read[0].teeth.size(), 1u);
    // The later of the two centres counts.
    EXPECT_EQ(read[0].teeth[0].origin, ml::vec3f(1, 2, 3));
    // One coordinate isn't a number, so there is no axis at all.
    EXPECT_FALSE(read[0].teeth[0].axis);
    ASSERT_EQ(read[0].files.size(), 2u);
    EXPECT_EQ(read[0].files[0].path, folder.filePath("tooth.stl"));
    EXPECT_EQ(read[0].files[0].type, "ProstheticTooth");
    // Neither the x nor 12, which the list of teeth lacks, is kept.
    EXPECT_EQ(read[0].files[0].teeth, std::vector{36});
    // A name that leads out of the folder leaves the entry without a path, and JoinBodies passes
    // over such entries.
    EXPECT_TRUE(read[0].files[1].path.isEmpty());
}
