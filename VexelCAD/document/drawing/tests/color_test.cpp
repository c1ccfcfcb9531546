/*
 * Checks colours against worked values: conversions to bytes and text, the way to HSV and back,
 * and tables that repeat and blend.
 */
#include <gmock/gmock.h>

#include "VexelCAD/document/drawing/xColorLUT.h"

namespace {

TEST(Color, FormsFollowTheirRules) {
    EXPECT_EQ(xColor("k", 1), xColor(0, 0, 0));
    EXPECT_EQ(xColor("Red", .5), xColor(1, 0, 0, .5f));
    EXPECT_EQ(xColor(.999f, -1, NAN).GetRed(), 254);
    // Not a number has to become 0; a plain cast to int would be undefined.
    EXPECT_EQ(xColor(.999f, -1, NAN).GetBlue(), 0);
    EXPECT_EQ(xColor(1, .5f, 0).GetHex(), "#FF8000FF");
    EXPECT_EQ(xColor::GetQColorFromString("12, 34 ,,56,"), QColor(12, 34, 56));
}

TEST(Color, HuesFindBack) {
    // Pure red gets hue 1, not 0, while greys get hue 0.
    EXPECT_EQ(xColor(1, 0, 0).RGB2HSV(), xColor(1, 1, 1));
    EXPECT_EQ(xColor(.3f, .3f, .3f).RGB2HSV(), xColor(0, 0, .3f));
    EXPECT_EQ(xColor(1.2f, 1, 1, .5f).HSV2RGB(), xColor(0, 0, 0, .5f));
    for (const xColor& color : {xColor(.8f, .2f, .4f), xColor(.1f, .9f, .3f), xColor(.2f, .3f, .7f), xColor(1, 0, 0)})
        for (int i = 0; i < 3; ++i) EXPECT_NEAR(color.RGB2HSV().HSV2RGB()[i], color[i], 1e-5f);
}

TEST(Color, TablesRepeatAndMix) {
    xColorLUT table;
    EXPECT_EQ(table.GetColor(9), table.GetColor(0));
    EXPECT_EQ(table.GetColor(4), table.GetColor(.5));
    table.SetColorArray({xColor(0, 0, 0), xColor(1, 0, .5f)});
    // A quarter of the way from the first colour to the second: .25 * 1 and .25 * .5.
    EXPECT_THAT(table.GetColor(.25), testing::ElementsAre(.25, 0, .125));
    table.SetColorArray({});
    EXPECT_THAT(table.GetColor(3), testing::ElementsAre(0, 0, 0));
}

}  // namespace
