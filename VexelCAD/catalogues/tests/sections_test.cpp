/*
 * Checks cross sections from their outline to their library and their import from drawings. Most
 * tests measure the outline by its signed area and its width, which shows size, sense and turn at
 * once. The library is reopened from its folder to compare what was stored, and a damaged
 * description must stay as it is. For the import, Iges writes small drawings in memory, so that
 * valid, open and cut off ones can be told apart.
 */
#include <gtest/gtest.h>

#include <QDir>
#include <QTemporaryDir>
#include <numbers>

#include "VexelCAD/catalogues/ImportCrossSection.h"
#include "VexelCAD/catalogues/xCrossSectionsDatabase.h"

using Shape = TCrossSectionShape;

TEST(CrossSections, HaveTheirSizeAndPlace) {
    constexpr double pi = std::numbers::pi;
    // Two open chains that share their ends and together bound a square of side 2, with area 4.
    const bars::Outline half{{-1, 0}, {1, 0}, {1, 2}}, rest{{1, 2}, {-1, 2}, {-1, 0}};
    // A circle goes by its minor diameter, so the 9 has no effect. An ellipse has its minor
    // diameter along x until it is turned, so at 90 degrees its width is 4.
    const struct {
        xParametricCrossSection section;
        double area, width;
    } cases[] = {
        {{.shape = Shape::Circle, .minorDiameter = 2, .majorDiameter = 9}, pi, 2},
        {{.shape = Shape::Ellipse, .minorDiameter = 2, .majorDiameter = 4}, 2 * pi, 2},
        {{.shape = Shape::Ellipse, .minorDiameter = 2, .majorDiameter = 4, .translation = {1, 2}, .rotation = 90},
         2 * pi,
         4},
        {{.shape = Shape::Custom, .objects = {half, rest}, .maxilla = true}, 4, 2},
    };
    for (const auto& [section, area, width] : cases) {
        const bars::Outline outline = section.GetOutline();
        EXPECT_NEAR(bars::SignedArea(outline), area, 0.01 * area);
        // Points compare by x first, so these are the leftmost and the rightmost one.
        const auto [left, right] = std::minmax_element(outline.begin(), outline.end());
        EXPECT_NEAR((*right)[0] - (*left)[0], width, 0.01);
        EXPECT_NEAR(((*right)[0] + (*left)[0]) / 2, section.translation[0], 0.01);
    }
    // Half of the square alone doesn't close, and then the outline is empty.
    EXPECT_TRUE((xParametricCrossSection{.shape = Shape::Custom, .objects = {half}}).GetOutline().empty());
}

TEST(CrossSections, AreTurnedMirroredAndWidened) {
    const xParametricCrossSection drawn{.shape = Shape::Custom, .objects = {{{0, 0}, {4, 0}, {4, 2}, {0, 2}, {0, 0}}}};
    const auto size = [](const xParametricCrossSection& section) {
        const bars::Outline outline = section.GetOutline();
        const auto [left, right] = std::minmax_element(outline.begin(), outline.end());
        return std::pair((*right)[0] - (*left)[0], bars::SignedArea(outline));
    };
    xParametricCrossSection section = drawn;
    section.Rotate(90);
    EXPECT_NEAR(size(section).first, 2, 1e-6);
    section.Mirror(true);
    // Mirroring turns the sense of a chain around, yet the signed area has to stay positive.
    EXPECT_NEAR(size(section).second, 8, 1e-6);
    ASSERT_TRUE(section.Offset(0.5));
    // The 2 by 4 rectangle grows by 0.5 on each side to 3 by 5. Its corners have to stay sharp,
    // since rounded ones would give about 14.8.
    EXPECT_NEAR(size(section).second, 15, 0.01);
    const xParametricCrossSection before = section;
    // Nothing is left of a shape 3 wide after taking 3 from each side, and a refused offset must
    // not change the section.
    EXPECT_FALSE(section.Offset(-3));
    EXPECT_EQ(section, before);
    xParametricCrossSection usual{.shape = Shape::Ellipse, .minorDiameter = 2, .majorDiameter = 4};
    usual.Rotate(90);
    EXPECT_NEAR(size(usual).first, 4, 0.01);
}

TEST(CrossSections, StayInTheirLibrary) {
    QTemporaryDir folder;
    const xParametricCrossSection oval{.shape = Shape::Ellipse, .minorDiameter = 2, .rotation = 30},
        drawn{.shape = Shape::Custom, .objects = {{{0, 0}, {2, 0}, {1, 2}, {0, 0}}}};
    xCrossSectionsDatabase library(folder.path());
    ASSERT_TRUE(library.LoadDatabase());
    ASSERT_TRUE(library.AddCrossSection("bar 1.5", oval) && library.AddCrossSection("bar 1_5", drawn));
    EXPECT_EQ(library.AddCrossSection("bar 1.5", drawn).error().kind, Failure::Kind::BadInput);
    // Replaced twice, so that the reopened library must return the last content and not an earlier
    // one.
    ASSERT_TRUE(library.RenameCrossSection("bar 1.5", "meta_data") && library.ReplaceCrossSection("meta_data", drawn) &&
                library.ReplaceCrossSection("meta_data", oval));

    xCrossSectionsDatabase again(folder.path());
    ASSERT_TRUE(again.LoadDatabase());
    ASSERT_EQ(again.GetCrossSections().size(), 2u);
    EXPECT_FALSE(again.GetCrossSections()[0].thumbnail.isNull());
    EXPECT_EQ(again.GetCrossSection("meta_data").value(), oval);
    EXPECT_EQ(again.GetCrossSection("bar 1_5").value(), drawn);
    ASSERT_TRUE(again.RemoveCrossSection("meta_data") && again.RemoveCrossSection("bar 1_5"));
    // With both sections removed, two files of the library itself remain.
    const QStringList description = QDir(folder.path()).entryList(QDir::Files);
    ASSERT_EQ(description.size(), 2);
    QFile damaged(folder.filePath(description.last()));
    // Opening for writing empties the file. Adding to a library that can't read its description
    // has to fail, and the size of 0 below shows that nothing was written over it.
    ASSERT_TRUE(damaged.open(QFile::WriteOnly));
    EXPECT_FALSE(xCrossSectionsDatabase(folder.path()).AddCrossSection("oval", oval));
    EXPECT_EQ(damaged.size(), 0);
}

TEST(CrossSections, ForConnectorsMakeBodies) {
    xCrossSectionsDatabase library("Resources/database/connector_cross_sections");
    ASSERT_TRUE(library.LoadDatabase());
    ASSERT_FALSE(library.GetCrossSections().empty());
    for (const auto& entry : library.GetCrossSections())
        EXPECT_TRUE(bars::MakePiece(library.GetCrossSection(entry.name)->GetOutline(), 5)) << entry.name.toStdString();
}

namespace {

/// Fixed columns: 72 of data, a letter for the section, and a number.
QByteArray Iges(const std::vector<std::pair<int, QByteArray>>& entities) {
    // Each entity takes two lines in the directory and one among the parameters. Each section
    // counts its own lines, and the last line of the file repeats those counts.
    QByteArray all, directory, parameters;
    int d = 0, p = 0;
    // A line has 72 + 1 + 7 columns and a line break, 81 bytes in all. Longer text isn't cut and
    // would push the section letter out of its column.
    const auto line = [](const QByteArray& text, char section, int& count) {
        return text.leftJustified(72) + section + QByteArray::number(++count).rightJustified(7) + '\n';
    };
    int s = 0, g = 0;
    all += line("drawing", 'S', s);
    // Strings carry their length in front, as in 4Htest, and 2HMM sets millimetres.
    all += line("1H,,1H;,4Htest,4Htest,4Htest,4Htest,32,38,6,308,15,4Htest,1.0,2,2HMM,1,", 'G', g);
    all += line("0.01,15H20200101.000000,0.0001,100.0,4Htest,4Htest,11,0,", 'G', g);
    all += line("15H20200101.000000;", 'G', g);
    for (const auto& [type, data] : entities) {
        const auto field = [](int value) { return QByteArray::number(value).rightJustified(8); };
        // Both are taken before line raises the counters: the directory entry names its parameter
        // line, and that line names the entry in return.
        const int from = p + 1, entry = d + 1;
        directory += line(
            field(type) + field(from) + field(0) + field(0) + field(0) + field(0) + field(0) + field(0) + "00000000",
            'D', d);
        // The 1 is the number of parameter lines, so the type and data of an entity have to fit
        // into 64 columns.
        directory += line(field(type) + field(0) + field(0) + field(1) + field(0), 'D', d);
        parameters += line((QByteArray::number(type) + ',' + data + ';').leftJustified(64) + field(entry), 'P', p);
    }
    int t = 0;
    const auto count = [](char section, int lines) { return section + QByteArray::number(lines).rightJustified(7); };
    return all + directory + parameters + line(count('S', s) + count('G', g) + count('D', d) + count('P', p), 'T', t);
}

}  // namespace

TEST(CrossSections, ComeFromDrawings) {
    // A half disc of radius 2 over its diameter, far from the origin, with the line drawn the other way.
    const QByteArray disc = Iges({{100, "0.,50.,30.,52.,30.,48.,30."}, {110, "52.,30.,0.,48.,30.,0."}});
    // The first 500 bytes of the drawing end within its seventh line, still in the directory, so
    // no parameters are left. In the open drawing the line leaves from one end of the arc but
    // stops at (2, 5). A single point bounds no area.
    const struct {
        const char* name;
        QByteArray content;
        double area;  ///< 0: refused
    } cases[] = {{"disc.IGS", disc, 2 * std::numbers::pi},
                 {"open.igs", Iges({{100, "0.,0.,0.,2.,0.,-2.,0."}, {110, "2.,0.,0.,2.,5.,0."}}), 0},
                 {"damaged.igs", disc.left(500), 0},
                 {"damaged.stp", "ISO-10303-21;\nHEADER;\n", 0},
                 {"points.txt", "-1,-1,0\n1,-1,0\n\"1\",1,0\n-1,1,0\n", 4},
                 {"one.txt", "1,1,0\n", 0}};
    QTemporaryDir folder;
    for (const auto& [name, content, area] : cases) {
        SCOPED_TRACE(name);
        QFile file(folder.filePath(name));
        ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write(content) == content.size());
        file.close();
        const auto section = ImportCrossSection(file.fileName());
        ASSERT_EQ(section.has_value(), area > 0);
        if (!section) continue;
        EXPECT_NEAR(bars::SignedArea(section->GetOutline()), area, 0.02 * area);
        // The drawing lies around (50, 30), so this holds when the import has moved it to the
        // origin.
        EXPECT_LT(std::abs(section->GetOutline()[0][0]), 2.1);
    }
}
