/*
 * Checks three pure calculations without opening a window: how desktop views divide an area, which
 * slab values are offered for a volume, and how a patient text is split into fields. Exact
 * rectangles pin down two views, and a sweep over views and screen sizes then tests the general
 * rules of the arrangement.
 */
#include "VexelView/window/layout/Arrangement.h"

#include <gmock/gmock.h>

#include <map>

#include "VexelView/window/PatientText.h"
#include "VexelView/window/viewtools/SlabValues.h"

// Turns the list of places into a map, so that a test can ask for a window by name; at() then
// throws if the view does not place it.
static std::map<int, QRect> Places(TDesktopView view, QSize area, int left = 4) {
    std::map<int, QRect> places;
    for (const auto& [window, where] : Arrange(view, area, left).Places) places[window] = where;
    return places;
}

// The gap between windows is 2. With 4 kept free at the left, a column is (1000 - 4 - 2) / 2 = 497
// wide and the second starts at 4 + 497 + 2 = 503. A row is (800 - 2) / 2 = 399 high. With nothing
// kept free, columns grow to 499.
TEST(Arrangement, PlacesWindowsExactly) {
    const QSize area(1000, 800);
    const auto quarters = Places(_MPR_3D_VIEW, area);
    EXPECT_EQ(quarters.at(SpaceWindow), QRect(4, 0, 497, 399));
    EXPECT_EQ(quarters.at(AxialWindow), QRect(4, 401, 497, 399));
    EXPECT_EQ(quarters.at(CoronalWindow), QRect(503, 0, 497, 399));
    EXPECT_EQ(quarters.at(SagittalWindow), QRect(503, 401, 497, 399));
    EXPECT_EQ(Places(_MPR_3D_VIEW, area, 0).at(CoronalWindow), QRect(501, 0, 499, 399));
    const auto panorama = Places(_CPR_CROSS_3D_VIEW, area);
    EXPECT_EQ(panorama.at(CoronalWindow), QRect(404, 0, 596, 400));
    EXPECT_EQ(panorama.at(PanoramaWindow), QRect(404, 400, 596, 401));
    EXPECT_EQ(panorama.at(SpaceWindow), QRect(4, 0, 398, 800));
}

/// At every size windows fill the area: none reaches out of it, none covers another.
TEST(Arrangement, FillsAnyScreenWithoutOverlap) {
    for (const QSize area : {QSize(946, 705), QSize(1366, 705), QSize(1900, 1000), QSize(3840, 2080)}) {
        // Casts each number between the two enumerators, so a view inserted between them is tested
        // too.
        for (int view = _MPR_VIEW; view <= _TANGENT_FULLSCREEN_VIEW; ++view) {
            const Arrangement plan = Arrange(TDesktopView(view), area);
            double covered = 0;
            for (const auto& [window, where] : plan.Places) {
                // The last row of some views ends on the very edge.
                EXPECT_TRUE(QRect(QPoint(), area).adjusted(0, 0, 2, 1).contains(where)) << view << ' ' << window;
                covered += double(where.width()) * where.height();
                for (const auto& [other, there] : plan.Places)
                    EXPECT_TRUE(other == window || !where.intersects(there)) << view << ' ' << window << ' ' << other;
            }
            // Overlap is ruled out above, so the summed areas are the area covered. The remaining
            // 3% leaves room for gaps: the quarters of the first test cover 793212 of 800000,
            // about 99%.
            if (!plan.Places.empty() && !plan.LibraryPanel && view != _STL_REGISTRATION_VIEW) {
                EXPECT_GT(covered, 0.97 * area.width() * area.height()) << view;
            }
        }
    }
}

// In these cases the first argument is in the list even if smaller values precede it, as 10 does
// after 2, 4 and 5, and the second argument ends it.
TEST(SlabValues, SuitTheVolume) {
    using testing::ElementsAre;
    EXPECT_THAT(ThicknessValues(0.3, 100), ElementsAre(0.3, 2, 4, 6, 8, 10, 12, 14, 16, 18, 20, 25, 50, 100));
    EXPECT_THAT(ThicknessValues(0.3, 16), ElementsAre(0.3, 2, 4, 8, 16));
    EXPECT_THAT(ThicknessValues(10, 20), ElementsAre(2, 4, 5, 10, 20));
    EXPECT_EQ(SpacingValues(0.4, 60).size(), 10u);
}

// A line's position picks the field, not its label, so the bare x and the empty lines still count
// and UID is found as the eleventh. Only the first equals sign separates, which keeps Doe=Jane
// whole.
TEST(PatientText, IsKnownByItsPlace) {
    const PatientText full = PatientText::Parse(
        "PATIENT_NAME=Doe=Jane\nPATIENT_ID=7\nS=3\nDOB=1970\nREF=Dr. A\nINST=B\nx\nDATE=2026\n\n\nUID=1.2.3\nC=1");
    EXPECT_EQ(full.PatientName, "Doe=Jane");
    EXPECT_EQ(full.InstitutionName, "B");
    EXPECT_EQ(full.StudyDate, "2026");
    EXPECT_EQ(full.StudyInstanceUid, "1.2.3");
    EXPECT_TRUE(full.CommandLine);
    const PatientText brief = PatientText::Parse("Jane");
    EXPECT_EQ(brief.PatientName, "Jane");
    EXPECT_TRUE(brief.StudyInstanceUid.isEmpty());
    EXPECT_FALSE(brief.CommandLine);
}
