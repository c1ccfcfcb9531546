#pragma once

#include <gtest/gtest.h>

#include <cmath>

#include "VexelView/views/ViewHost.h"
#include "VexelView/views/ViewLetters.h"
#include "VexelView/views/xViewWidgetBase.h"

/// The letters at a view's edges, against where on the screen it has the patient's left, back and head. In sections
/// across the arch B has to lie on the side of the cheek.
inline void ExpectTrueLetters(const xViewWidgetBase& view, const std::string& where) {
    const QString letters = view.GetOrientationLabels(), ways = QStringLiteral("RLAPIS");
    const bool panorama = view.GetImageType() == TImageType::CPR,
               section = view.GetImageType() == TImageType::CrossSection;
    const QSize size = view.DisplaySize();
    const double middle[] = {size.width() / 2., size.height() / 2.};
    // From side to side, as a panorama bends on the way.
    const VolumePoint edges[] = {view.DisplayToWorld(middle[0], size.height()), view.DisplayToWorld(middle[0], 0),
                                 view.DisplayToWorld(0, middle[1]), view.DisplayToWorld(size.width(), middle[1])};
    ASSERT_EQ(letters.size(), 4) << where;
    for (int side = 0; side < 4; ++side) {
        const VolumeVector way = views::Unit(edges[side] - edges[side ^ 1]);
        VolumeVector meant;
        if (section && side > 1) {
            meant = TowardsCheek(view.Host().GetCurrentCPR(), view.GetWidgetOrigin()) * (letters[side] == 'B' ? 1 : -1);
        } else if (const int which = ways.indexOf(letters[side]); which >= 0) {
            meant.v[which / 2] = which % 2 ? 1 : -1;
        }
        if (letters[side] == ' ') continue;
        EXPECT_GT(views::Dot(way, meant), panorama ? 0.5 : 0.25)
            << where << ", " << GetStringFromImageType(view.GetImageType()).toStdString() << " says "
            << letters.toStdString();
    }
}
