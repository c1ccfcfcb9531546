#include <gtest/gtest.h>

#include "VexelCAD/library/guides/GuideOutline.h"
#include "VexelCAD/library/volume/tests/arch.h"
#include "ai/scans/PlacesOnRidge.h"

TEST(ToothlessJaw, ShowsWhereItsTeethStood) {
    phantom::HeadOptions options;
    options.edentulous = true;
    const phantom::Head head(options);
    const phantom::Truth truth = head.Truth();
    for (const bool upper : {false, true}) {
        const ml::vec3d up(0, 0, upper ? -1 : 1);
        const auto scan =
            MakeArch(head, {.jaw = upper ? phantom::Jaw::Upper : phantom::Jaw::Lower, .triangles = 30'000});
        std::vector<int> teeth;
        for (const int quarter : {10, 20})
            for (const int tooth : {1, 3, 6}) teeth.push_back((upper ? 0 : 20) + quarter + tooth);
        const auto places =
            ai::PlacesOnRidge(teeth, FindArch(scan.get(), up), up, upper ? ai::Jaw::Upper : ai::Jaw::Lower);
        ASSERT_EQ(places.size(), teeth.size());
        for (const auto& [tooth, place] : places) {
            const auto& gap = *std::ranges::find(truth.gaps, tooth, &phantom::GapTruth::fdi);
            constexpr double inside = 6;  // mm, where lost teeth leave the upper ridge
            EXPECT_LT(std::hypot(place.x - gap.crest[0], place.y - gap.crest[1]), inside) << tooth;
        }
    }
}
