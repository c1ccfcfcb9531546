/*
 * Writes a small set of sleeve and model files into a temporary folder, loads them through
 * TSleeveDb and TModelDb and checks the entries that come out. Some entries stand in both a
 * standard file and its _custom companion with different values, so the checks show which one
 * wins. All files are written before either database is constructed.
 */
#include <gtest/gtest.h>

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

#include "stllib/legacy/TModelDb.h"
#include "stllib/legacy/TSleeveDb.h"

using namespace stllib;

namespace {

// Creates the parent folders first, as the mesh lies two levels down. The file is flushed and
// closed when it goes out of scope, so a database opened afterwards reads all of it.
void Write(const QString& path, const QByteArray& text) {
    QDir().mkpath(QFileInfo(path).path());
    QFile file(path);
    file.open(QIODevice::WriteOnly);
    file.write(text);
}

}  // namespace

TEST(LegacyDatabases, KeepStandardEntriesAndAddTheUsersOwn) {
    QTemporaryDir folder;
    const auto at = [&](const char* name) { return folder.filePath(name); };
    Write(at("sleeves.imp"),
          "[Acme__S1]\ndExtSleeve=5.5\ncut_sizeGuide=2.5\ndouble_cutGuide=true\n[Loose]\ndExtSleeve=1\n");
    // Acme__S1 comes again with 9, yet 5.5 is expected below: the standard entry wins. %5B and %5D
    // are escaped brackets, so the second section is Mine[CUSTOM].
    Write(at("sleeves_custom.imp"), "[Acme__S1]\ndExtSleeve=9\n[Mine%5BCUSTOM%5D]\nhexagon_diameterGuide=-3\n");
    Write(at("sleeves.pin"), "[Loose]\ndExtSleevePin=2\n");
    Write(at("models.imp"), "[Z1]\ncutSizeModel=1.5\ndoubleCutModel=2\n[a1]\nd1Model=1\n");
    Write(at("models_custom.imp"), "[Z1]\nd1Model=7\n");
    // qCompress puts four bytes of length before the zlib stream; dropping them leaves the bare
    // stream in the file.
    Write(at("Sleeves/implant_sleeves/{ab-1}.stl"), qCompress("solid").mid(4));

    const TSleeveDb sleeves(folder.path(), folder.path());
    TSleeveInfo found;
    ASSERT_TRUE(sleeves.getImplantSleeve("Acme__S1", found));
    EXPECT_FLOAT_EQ(found.dExternal, 5.5);
    // The cut is 2.5 in the file and is expected with its sign turned, as is the model's 1.5
    // further down.
    EXPECT_FLOAT_EQ(found.lCut, -2.5);
    EXPECT_TRUE(found.doubleCut);
    EXPECT_EQ(found.drillSizes, "0");
    EXPECT_FALSE(sleeves.getImplantSleeve("Acme", found));
    const auto groups = SleeveUtil::sortCustomFirst(SleeveUtil::toList(sleeves.getImplantSleeves()));
    ASSERT_EQ(groups.size(), 2u);
    EXPECT_EQ(groups[0].first, "CUSTOM");
    EXPECT_TRUE(groups[0].second.at(0).cylinderShape);
    // The pin's name has no maker before a double underscore, and it is expected under CUSTOM.
    EXPECT_EQ(sleeves.getPinSleeves().at("CUSTOM").at(0).model, "Loose");

    std::vector<char> mesh;
    EXPECT_TRUE(sleeves.getImplantSleeveFile("{ab-1}", mesh));
    EXPECT_EQ(std::string(mesh.begin(), mesh.end()), "solid");
    // This path would lead back to the mesh just read, so the expected refusal concerns the name,
    // not a file that is absent.
    EXPECT_FALSE(sleeves.getImplantSleeveFile("../implant_sleeves/{ab-1}", mesh));

    const TModelDb models(folder.path());
    ASSERT_EQ(models.implantModels.size(), 2u);
    EXPECT_EQ(models.implantModels[0].name, "Z1");
    EXPECT_EQ(models.implantModels[0].cutSize, -1.5);
    // The custom file gives Z1 a d1 of 7. Zero shows that a repeated entry is not merged into the
    // standard one.
    EXPECT_EQ(models.implantModels[0].d1, 0);
    EXPECT_EQ(models.implantModels[1].supportR, 6.2);
}
