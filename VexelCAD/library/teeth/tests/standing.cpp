/*
 * Checks how new teeth find their place in a jaw, and how arches, mirrored teeth and selections
 * behave. Jaw lays out a full row whose poses serve as the known answer; the tests take teeth away
 * or give only marks or a scan, let StandTeeth or StandInBite fill a JawRoom, and compare the
 * result with that row. The later tests use the same row for MoveArch and for turning a tooth into
 * a library tooth for both sides. The gum and selection tests stand on their own.
 */
#include <gtest/gtest.h>

#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/mesh/concat.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/teeth/OwnTeeth.h"
#include "VexelCAD/library/teeth/SelectTeeth.h"
#include "VexelCAD/library/teeth/StandTeeth.h"
#include "VexelCAD/library/teeth/TeethArch.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"

using namespace teeth;
using ml::vec3d;

namespace {

std::shared_ptr<const ToothHull> HullOf(int number) {
    return std::make_shared<ToothHull>((*FindGenericTooth(number))->pontic.get());
}

/// The patient may lie turned.
struct Jaw {
    explicit Jaw(bool upper, double tilt = 0)
        : up{0, upper ? -std::sin(tilt) : std::sin(tilt), upper ? -std::cos(tilt) : std::cos(tilt)} {
        // Back is square to up at any tilt, so the arch lies flat in the bite plane of the turned
        // patient.
        const vec3d back{0, std::cos(tilt), -std::sin(tilt)};
        // Leaves out orders 0 and 15, the last tooth at either end, so a row has 14 teeth and the
        // tooth at index i has order i + 1 within its jaw.
        for (int order = 1; order < 15; ++order) {
            const int number = NumberOf(order + (upper ? 0 : 16));
            teeth.push_back({number, {}, HullOf(number)});
        }
        std::vector<vec3d> curve;
        // At t = 1 the curve is 27 to the side and 48 back. It runs on to 1.2 so that the last
        // teeth still have curve beneath them.
        for (double t = -1.2; t <= 1.2; t += .05)
            curve.push_back(vec3d(27 * t, 0, 0) + back * (48 * std::pow(std::abs(t), 2.4)));
        LayAlongArch(teeth, curve, up, {});
    }
    std::vector<RowTooth> teeth;
    vec3d up;
};

// Both numbers must be in the row, as the search result is used without a test.
double Gap(const std::vector<RowTooth>& teeth, int a, int b) {
    const auto find = [&](int number) { return *std::ranges::find(teeth, number, &RowTooth::number); };
    const RowTooth first = find(a), second = find(b);
    return WayToContact(*first.hull, first.pose, *second.hull, second.pose);
}

}  // namespace

TEST(StandTeeth, FillsGapsBetweenTeethThatStay) {
    for (const bool upper : {true, false})
        for (const double tilt : {0., .5}) {
            SCOPED_TRACE(std::to_string(upper) + ' ' + std::to_string(tilt));
            const Jaw jaw(upper, tilt);
            // One alone, two together, and the last of the row.
            const std::vector<int> gone = upper ? std::vector{14, 21, 22, 27} : std::vector{44, 31, 32, 37};
            JawRoom room{.up = jaw.up};
            std::vector<NewTooth> fresh;
            // Parts the full row in two: the missing teeth become new ones without a pose, and the
            // others stay standing.
            for (const RowTooth& tooth : jaw.teeth)
                std::ranges::count(gone, tooth.number) ? fresh.push_back({tooth.number, tooth.hull})
                                                       : room.standing.push_back(tooth);
            const auto stood = StandTeeth(fresh, room);
            ASSERT_TRUE(stood) << stood.error().text;
            std::vector<RowTooth> all = room.standing;
            all.insert(all.end(), stood->begin(), stood->end());
            for (const RowTooth& tooth : *stood) {
                const RowTooth& was = *std::ranges::find(jaw.teeth, tooth.number, &RowTooth::number);
                EXPECT_LT(ml::distance(tooth.Centre(), was.Centre()), 2.5) << tooth.number;
                // Allows a turn of about 21 degrees from the old direction.
                EXPECT_GT(dot(ml::normalized(tooth.pose.y), ml::normalized(was.pose.y)), .93) << tooth.number;
                for (const int step : {-1, 1}) {
                    const int order = OrderOf(tooth.number) + step;
                    // Orders 0 and 15 of a jaw are not in the row, so the last tooth is tested for
                    // contact on one side only.
                    if (order % 16 != 0 && order % 16 != 15) {
                        EXPECT_LT(std::abs(Gap(all, NumberOf(order), tooth.number)), 1e-3) << tooth.number;
                    }
                }
            }
        }
}

TEST(StandTeeth, IsAsLargeAsTheOtherSideAndStaysOutOfTheOtherJaw) {
    for (const bool upper : {true, false}) {
        const Jaw jaw(upper);
        const int gone = upper ? 16 : 46;
        JawRoom room{.up = jaw.up};
        for (const RowTooth& tooth : jaw.teeth)
            if (tooth.number != gone) room.standing.push_back(tooth);
        const RowTooth& was = *std::ranges::find(jaw.teeth, gone, &RowTooth::number);
        xPolyData& pontic = *(*FindGenericTooth(gone))->pontic;
        // The height of the removed tooth's highest point, from which both the plate and the new
        // tooth are measured.
        const vec3d top = was.pose({0, 0, was.hull->Farthest({0, 0, 1}).z});
        for (const double free : {2., -1.}) {
            // The other jaw is a plate above the gap.
            const xPolyDataPtr plate =
                PlacedTooth(&pontic, {{20, 0, 0}, {0, 20, 0}, {0, 0, 1e-6}, top + jaw.up * free});
            const auto stood = StandInBite({{gone, &pontic}}, room, plate.get());
            ASSERT_TRUE(stood) << stood.error().text;
            const RowTooth& tooth = stood->front();
            double highest = -1e9;
            for (const ml::vec3f& p : pontic.Points())
                highest = std::max(highest, dot(tooth.pose(vec3d(p)) - top, jaw.up));
            // With the plate 2 above, the tooth keeps its old height and does not reach up for it.
            // With the plate 1 below the old top, the tooth has to end about 1 lower.
            EXPECT_NEAR(highest, std::min(free, 0.), .4);
            EXPECT_LE(highest, free + .02);
            // The length of the z axis is the scale in height, so the tooth must give way by
            // moving and not by being squashed.
            EXPECT_NEAR(ml::length(tooth.pose.z), 1, .02);
            std::vector<RowTooth> all = room.standing;
            all.push_back(tooth);
            for (const int step : {-1, 1}) EXPECT_LT(std::abs(Gap(all, gone + step, gone)), 1e-3);
        }
    }
}

TEST(StandTeeth, LeansAsTheFrontToothThatIsThere) {
    const Jaw jaw(true);
    const xPolyDataPtr scan = MakePolyData();
    std::vector<xPolyDataPtr> there;
    std::vector<vtkPolyData*> all;
    // The room takes the scan's pointer while the scan is still empty; it must be filled before
    // StandInBite reads it.
    JawRoom room{.up = jaw.up, .scan = scan.get()};
    vec3d leaning;
    for (const RowTooth& tooth : jaw.teeth) {
        if (tooth.number != 11 && PlaceOf(tooth.number) != 6) continue;
        const vec3d highest(0, 0, tooth.hull->Farthest({0, 0, 1}).z), top = tooth.pose(highest);
        ToothPose pose = tooth.pose;
        if (tooth.number == 11) {
            constexpr double Lean = 0.35;  // 20 degrees
            // Tips the tooth outwards, away from its x axis, which points to the tongue.
            leaning = pose.z = ml::normalized(jaw.up * std::cos(Lean) - ml::normalized(pose.x) * std::sin(Lean));
            // The x axis is made square to the new z axis, and the tooth is then shifted so that
            // its highest point stays where the mark is.
            pose.x = cross(pose.y, pose.z);
            pose = pose.Moved(top - pose(highest));
        }
        room.marks.push_back({tooth.number, top});
        // One list keeps the meshes alive while the other passes raw pointers to concat.
        all.push_back(there.emplace_back(PlacedTooth((*FindGenericTooth(tooth.number))->pontic.get(), pose)).get());
    }
    ml::vtk::poly::concat(all, scan.get(), false);
    const auto stood = StandInBite({{11, (*FindGenericTooth(11))->pontic.get()}}, room, nullptr);
    ASSERT_TRUE(stood) << stood.error().text;
    // Within .1 radians of the leaning tooth; a tooth set upright would be .35 off and fail.
    EXPECT_GT(dot(ml::normalized(stood->front().pose.z), leaning), std::cos(0.1));
}

TEST(StandTeeth, FindsTheArchFromAFewMarks) {
    const Jaw jaw(false);
    JawRoom room{.up = jaw.up};
    std::vector<NewTooth> fresh;
    for (const RowTooth& tooth : jaw.teeth) {
        fresh.push_back({tooth.number, tooth.hull});
        if (PlaceOf(tooth.number) == 6 || tooth.number == 31)
            // The last one on the gum.
            room.marks.push_back({tooth.number, tooth.Centre() + jaw.up * (tooth.number == 46 ? -4 : 4)});
    }
    const auto stood = StandTeeth(fresh, room);
    ASSERT_TRUE(stood) << stood.error().text;
    for (std::size_t i = 0; i < fresh.size(); ++i)
        EXPECT_LT(ml::distance((*stood)[i].Centre(), jaw.teeth[i].Centre()), 5) << fresh[i].number;
    // With neither marks nor standing teeth there is nothing to find an arch from, and an error is
    // expected.
    room.marks.clear();
    EXPECT_FALSE(StandTeeth(fresh, room));
}

TEST(MoveArch, LeavesItsAnchorsAndBendsWhatLiesBetween) {
    const Jaw jaw(true);
    std::vector<RowTooth> row = jaw.teeth;
    // Compares by index, so MoveArch must keep the order of the row.
    const auto moved = [&](int number) {
        const auto place = std::ranges::find(jaw.teeth, number, &RowTooth::number) - jaw.teeth.begin();
        return ml::distance(row[place].Centre(), jaw.teeth[place].Centre());
    };
    MoveArch(row, {.tooth = 11, .way = {0, -3, 0}, .anchors = {16, 26}});
    EXPECT_NEAR(moved(11), 3, 1e-6);
    EXPECT_NEAR(moved(16), 0, 1e-6);
    EXPECT_GT(moved(13), .5);
    EXPECT_LT(moved(13), 3);
    row = jaw.teeth;
    // Without anchors the whole row goes along by the full 3.
    MoveArch(row, {.tooth = 11, .way = {0, -3, 0}});
    for (const RowTooth& tooth : jaw.teeth) EXPECT_NEAR(moved(tooth.number), 3, 1e-3);
}

TEST(OwnTeeth, BecomeALibraryForBothSides) {
    const Jaw jaw(true);
    const auto midline = FindMidline(jaw.teeth);
    ASSERT_TRUE(midline);
    EXPECT_GT(midline->normal.x, .999);
    const RowTooth& canine = *std::ranges::find(jaw.teeth, 13, &RowTooth::number);
    const auto body = PlacedTooth((*FindGenericTooth(13))->pontic.get(), canine.pose);
    const auto own = MakeLibraryTooth(13, body.get(), canine.pose);
    ASSERT_TRUE(own) << own.error().text;
    // The crown must be a part of the pontic, with fewer faces but at least 85 percent of its
    // bounding box diagonal.
    EXPECT_LT(own->crown->GetNumberOfPolys(), own->pontic->GetNumberOfPolys());
    EXPECT_GT(own->crown->GetLength(), .85 * own->pontic->GetLength());
    // Its mirror image stands where the other canine does.
    const auto other = PlacedTooth(MirroredTooth(*own).pontic.get(), midline->Mirrored(canine.pose));
    const auto mirrored = MirroredBody(body.get(), *midline);
    for (const std::size_t i : {std::size_t(0), std::size_t(500)})
        EXPECT_LT(ml::distance(other->Points()[i], mirrored->Points()[i]), 1e-3f);
}

TEST(OwnTeeth, GetAGumOfOneSide) {
    const auto gum = MakeMesh(std::vector<ml::vec3f>{{-10, 0, 0}, {6, 0, 0}, {6, 5, 0}, {-10, 5, 0}},
                              std::vector<ml::triangle_ids>{{0, 1, 2}, {0, 2, 3}});
    const Midline midline{{0, 0, 0}, {1, 0, 0}};
    // The gum reaches from -10 to 6 and is 5 wide. A place at -4 keeps the side of length 10,
    // giving 2 * 10 * 5 = 100 once mirrored; a place at 4 keeps 6, giving 60.
    for (const auto& [place, half] : {std::pair(-4., 10.), {4., 6.}}) {
        const auto both = MirroredJaw(gum.get(), midline, {place, 0, 0});
        ASSERT_TRUE(both);
        EXPECT_NEAR(both->ComputeArea(), 2 * half * 5, 1e-3);
        EXPECT_NEAR(both->GetPointsCenter()[0], 0, 1e-3);
    }
    // The chosen side starts at 8, beyond the end of the gum at 6, so there is nothing to mirror.
    EXPECT_FALSE(MirroredJaw(gum.get(), {{8, 0, 0}, {1, 0, 0}}, {9, 0, 0}));
}

TEST(ToothSelection, IsTheSameInEveryWindow) {
    struct Click {
        int tooth;
        bool shift, control, replaces;
        std::vector<int> teeth;
    };
    // One selection lives through all clicks, so each expected list builds on the one before, and
    // its order counts too.
    ToothSelection selection;
    for (const Click& click : std::vector<Click>{{13, true, false, false, {13, 14, 15, 16, 17, 18}},
                                                 {34, false, false, false, {13, 14, 15, 16, 17, 18, 34}},
                                                 {22, false, false, true, {34, 22}},
                                                 {12, true, false, true, {34, 22, 21, 11, 12}},
                                                 {21, false, true, true, {34, 22, 11, 12}},
                                                 {36, true, true, true, {22, 11, 12, 36, 35, 34}}}) {
        selection.Click(click.tooth, click.shift, click.control, click.replaces);
        EXPECT_EQ(selection.teeth, click.teeth) << click.tooth;
    }
}
