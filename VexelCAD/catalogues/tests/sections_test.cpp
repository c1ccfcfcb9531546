#include <gtest/gtest.h>

#include <QDir>
#include <QTemporaryDir>
#include <numbers>

#include "VexelCAD/catalogues/xCrossSectionsDatabase.h"

using Shape = TCrossSectionShape;

TEST(CrossSections, HaveTheirSizeAndPlace) {
    constexpr double pi = std::numbers::pi;
    const bars::Outline half{{-1, 0}, {1, 0}, {1, 2}}, rest{{1, 2}, {-1, 2}, {-1, 0}};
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
        const auto [left, right] = std::minmax_element(outline.begin(), outline.end());
        EXPECT_NEAR((*right)[0] - (*left)[0], width, 0.01);
        EXPECT_NEAR(((*right)[0] + (*left)[0]) / 2, section.translation[0], 0.01);
    }
    EXPECT_TRUE((xParametricCrossSection{.shape = Shape::Custom, .objects = {half}}).GetOutline().empty());
}

TEST(CrossSections, StayInTheirLibrary) {
    QTemporaryDir folder;
    const xParametricCrossSection oval{.shape = Shape::Ellipse, .minorDiameter = 2, .rotation = 30},
        drawn{.shape = Shape::Custom, .objects = {{{0, 0}, {2, 0}, {1, 2}, {0, 0}}}};
    xCrossSectionsDatabase library(folder.path());
    ASSERT_TRUE(library.LoadDatabase());
    ASSERT_TRUE(library.AddCrossSection("bar 1.5", oval) && library.AddCrossSection("bar 1_5", drawn));
    EXPECT_EQ(library.AddCrossSection("bar 1.5", drawn).error().kind, Failure::Kind::BadInput);
    ASSERT_TRUE(library.RenameCrossSection("bar 1.5", "meta_data") && library.ReplaceCrossSection("meta_data", drawn) &&
                library.ReplaceCrossSection("meta_data", oval));

    xCrossSectionsDatabase again(folder.path());
    ASSERT_TRUE(again.LoadDatabase());
    ASSERT_EQ(again.GetCrossSections().size(), 2u);
    EXPECT_FALSE(again.GetCrossSections()[0].thumbnail.isNull());
    EXPECT_EQ(again.GetCrossSection("meta_data").value(), oval);
    EXPECT_EQ(again.GetCrossSection("bar 1_5").value(), drawn);
    ASSERT_TRUE(again.RemoveCrossSection("meta_data") && again.RemoveCrossSection("bar 1_5"));
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files).size(), 2);  // the description's
}

TEST(CrossSections, ForConnectorsMakeBodies) {
    xCrossSectionsDatabase library("Resources/database/connector_cross_sections");
    ASSERT_TRUE(library.LoadDatabase());
    ASSERT_FALSE(library.GetCrossSections().empty());
    for (const auto& entry : library.GetCrossSections())
        EXPECT_TRUE(bars::MakePiece(library.GetCrossSection(entry.name)->GetOutline(), 5)) << entry.name.toStdString();
}
