#include <gtest/gtest.h>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/tests/shapes.h"
#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"

using namespace CrownWorkflow;

TEST(Crowns, BeginWithAScanForEachTooth) {
    Register();
    const auto begin = Workflows::GetAll().back().begin;
    const MeshPtr lower(MakeBall(4)), upper(MakeBall(5));
    const std::map<int, Tooth> both{{16, {}}, {36, {}}};
    EXPECT_FALSE(begin({"", {}, lower, upper}));
    const auto refused = begin({"", both, lower, nullptr});
    ASSERT_FALSE(refused);
    EXPECT_NE(refused.error().text.find("16"), std::string::npos);

    const auto begun = begin({"", both, lower, upper});
    ASSERT_TRUE(begun);
    ASSERT_EQ(begun->size(), 2u);
    for (const auto& design : *begun) {
        const bool isUpper = design->jaw == xDocument::Maxilla;
        EXPECT_EQ(design->teeth.begin()->first, isUpper ? 16 : 36);
        EXPECT_EQ(design->Mesh(Roles::Model), (isUpper ? upper : lower).get());
        EXPECT_EQ(design->Mesh(Antagonist), (isUpper ? lower : upper).get());
    }
}

TEST(Crowns, RefuseAShapeThatLiesElsewhere) {
    CrownDesign design;
    design.teeth[35] = {};
    xMarginLine line;
    line.tooth = 35;
    line.direction = {0, 0, 1};
    line.points = {{4, 0, 0}, {0, 4, 0}, {-4, 0, 0}, {0, -4, 0}};
    ASSERT_TRUE(SetMargin(line)(design, Job::Silent()));
    const auto replace = [&](const ml::vec3f& centre) {
        return ReplaceCrown(35, MeshPtr(MakeBall(6, 4, centre)))(design, Job::Silent());
    };
    EXPECT_TRUE(replace({1, 0, 4}));
    const Status refused = replace({20, 0, 4});
    ASSERT_FALSE(refused);
    EXPECT_NE(refused.error().text.find("35"), std::string::npos);
}

TEST(Crowns, ForgetAnInsideThatAnotherDirectionNeedsAnew) {
    CrownDesign design;
    for (const int tooth : {35, 37}) {
        design.teeth[tooth] = {};
        design.Set(Bottom, tooth, MakeBall(4));
        design.bottoms[tooth] = {};
    }
    ASSERT_TRUE(SetDirection({0, 0, 1}, 37)(design, Job::Silent()));
    EXPECT_TRUE(design.Mesh(Bottom, 35));
    EXPECT_FALSE(design.Mesh(Bottom, 37));
    EXPECT_FALSE(design.bottoms.count(37));
}

TEST(Crowns, BecomeOneBodyWhereTheyTouch) {
    CrownDesign design;
    float place = 0;
    for (const int tooth : {35, 36, 37}) {
        design.teeth[tooth] = {};
        design.Set(Whole, tooth, MakeBall(30, 4, {place, 0, 0}));
        place += tooth == 35 ? 7.8f : 9;
    }
    ASSERT_TRUE(JoinTouching(design, Job::Silent()));
    EXPECT_EQ(design.TeethOf(35), (std::vector{36, 35}));
    EXPECT_TRUE(design.Mesh(Finished, 35));
    EXPECT_FALSE(design.Mesh(Finished, 36));
    EXPECT_TRUE(design.Mesh(Finished, 37));
    EXPECT_TRUE(design.remarks.startsWith("35-36") && design.remarks.contains("2.")) << design.remarks.toStdString();
}
