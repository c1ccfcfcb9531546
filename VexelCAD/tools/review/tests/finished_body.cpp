/*
 * Makes one crown that passes the checks and spoils it in one way after another, expecting
 * FindFaults to name just that fault. The antagonist and the axis are put back after their turn,
 * while the dent stays in the crown, so the checks of two bodies take a fresh one from MakeCrown.
 */
#include <gtest/gtest.h>

#include "VexelCAD/library/bottoms/CrownBottom.h"
#include "VexelCAD/library/bottoms/tests/stump.h"
#include "VexelCAD/tools/review/FinishedBody.h"

using ml::vec3d;

namespace {

/// A sound crown on a stump whose walls taper by 6 degrees.
FinishedBody MakeCrown() {
    FinishedBody::Tooth tooth{35, {0, 0, 1}, {0, 0, 3}, nullptr, Stump().Scan(), 0.4f};
    const auto ball = MakeBall(60, 5.5, {0, 0, 3});
    tooth.inside = crowns::MakeCrownBottom(tooth.prepared.get(), tooth.up, {}).value();
    const auto outside = crowns::MergeCrown(ball.get(), tooth.inside.get(), tooth.up).value();
    auto crown = crowns::FinishCrown(outside.get(), tooth.inside.get(), tooth.up, 0.4f).value();
    return {{tooth}, std::move(crown.body), nullptr, nullptr};
}

std::vector<Finding> Wrong(const FinishedBody& body) {
    std::vector<Finding> found = FindFaults(body);
    std::erase_if(found, [](const Finding& one) { return !one.wrong; });
    return found;
}

}  // namespace

TEST(FinishedBody, NamesWhatIsWrong) {
    FinishedBody crown = MakeCrown();
    // The message is built on failure only, so front() isn't called on an empty list.
    EXPECT_TRUE(Wrong(crown).empty()) << Wrong(crown).front().text.toStdString();

    std::vector<Finding> found;
    // The crown's top lies at 3 + 5.5 = 8.5 and the ball's lowest point at 18.2 - 10 = 8.2 or 15.5
    // - 10 = 5.5, which gives the depths 0.30 and 3.00.
    for (const auto& [height, depth] : {std::pair(18.2f, "0.30"), {15.5f, "3.00"}}) {
        crown.antagonist = MakeBall(80, 10, {0, 0, height});
        found = Wrong(crown);
        ASSERT_EQ(found.size(), 1u);
        EXPECT_EQ(found[0].text, QString("reaches %1 mm into the other jaw").arg(depth));
        EXPECT_EQ(found[0].tooth, 35);
    }
    crown.antagonist = nullptr;

    // Tilts the axis by about 14 degrees, more than the 6 degrees of taper, so one side of the
    // stump holds the inside back.
    crown.teeth[0].up = normalized(vec3f(0.25f, 0, 1));
    found = Wrong(crown);
    ASSERT_EQ(found.size(), 1u);
    EXPECT_TRUE(found[0].text.startsWith("comes off only by force")) << found[0].text.toStdString();
    crown.teeth[0].up = {0, 0, 1};

    // A dent from the side, nearly down to the stump.
    for (vec3f& p : crown.body->Points())
        if (p.x > 4.2f && std::hypot(p.y, p.z - 3) < 1.5f) p.x = 3.15f;
    crown.body->Modified();
    found = Wrong(crown);
    ASSERT_EQ(found.size(), 1u);
    EXPECT_TRUE(found[0].text.startsWith("thinnest wall 0.")) << found[0].text.toStdString();
    EXPECT_LT(length(found[0].place - vec3f(3.15f, 0, 3)), 2);

    FinishedBody other;
    other.teeth.push_back({26, {0, 0, -1}, {0, 0, 18.2f}, nullptr, nullptr});
    other.body = MakeBall(80, 10, {0, 0, 18.2f});
    found = FindFaults(std::vector{MakeCrown(), other});
    std::erase_if(found, [](const Finding& one) { return !one.wrong; });
    ASSERT_EQ(found.size(), 1u);
    EXPECT_EQ(found[0].text, "reaches 0.30 mm into tooth 26");
    other.teeth[0].number = 35;  // an abutment belongs into its crown
    // Neither body has a fault by itself, so in the next check the shared number alone decides
    // about the overlap.
    EXPECT_EQ(Wrong(other).size() + Wrong(MakeCrown()).size(), 0u);
    found = FindFaults(std::vector{MakeCrown(), other});
    EXPECT_TRUE(std::ranges::none_of(found, &Finding::wrong));

    // The inside alone is an open surface without an outer wall, which gives two findings at once.
    crown.body = crown.teeth[0].inside;
    found = Wrong(crown);
    ASSERT_EQ(found.size(), 2u);
    EXPECT_EQ(found[0].text, "its surface isn't closed");
    EXPECT_EQ(found[1].text, "its walls can't be measured");
}
