/*
 * Lays library teeth along a made-up arch, moves or closes them, and checks that neighbours still
 * touch and the jaws do not cut into each other. Arch builds the starting row of one jaw, the
 * tests hand copies of it to MoveTooth or TeethBite, and ExpectContacts or WayToContact measures
 * the gaps afterwards. The bite tests join both jaws in one vector, upper teeth first, and tell
 * them apart by fixed indices. The last test leaves rows aside and shapes a single crown against
 * its antagonist.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "VexelCAD/library/teeth/AdaptToBite.h"
#include "VexelCAD/library/teeth/LibraryTooth.h"
#include "VexelCAD/library/teeth/TeethArch.h"
#include "VexelCAD/library/teeth/TeethBite.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"

using ml::vec3d;
using namespace teeth;

namespace {

constexpr double kTouch = .001;

/// The widest gap between two hulls that any plane shows; below 0 they overlap by that much.
double Apart(const RowTooth& a, const RowTooth& b) {
    // The direction is taken into each hull's own frame by dot products with the pose axes, which
    // also holds for scaled axes; the point found is placed back and measured along the direction.
    // If a ends at 3 and b begins at 3.2 the gap is .2; if b begins at 2.9 it is -.1.
    const auto gap = [&](const vec3d& n) {
        const auto reach = [](const RowTooth& tooth, const vec3d& d) {
            return ml::dot(
                tooth.pose(tooth.hull->Farthest({dot(tooth.pose.x, d), dot(tooth.pose.y, d), dot(tooth.pose.z, d)})),
                d);
        };
        return -reach(a, n) - reach(b, -n);
    };
    // The fixed seed makes a failure repeatable.
    std::mt19937 random(1);
    std::normal_distribution<double> any;
    vec3d best = ml::normalized(b.Centre() - a.Centre());
    double most = gap(best);
    // Random search around the best direction so far, with a step that shrinks by 1.5 percent a
    // round, about 870 rounds in all. Any one direction gives a lower bound, so the result may
    // fall short of the true gap but does not exceed it.
    for (double step = .5; step > 1e-6; step *= .985) {
        const vec3d n = ml::normalized(best + vec3d(any(random), any(random), any(random)) * step);
        if (const double found = gap(n); found > most) most = found, best = n;
    }
    return most;
}

// Works on its own copy, because sorting would upset callers that go by index.
void ExpectContacts(std::vector<RowTooth> teeth) {
    std::ranges::sort(teeth, {}, [](const RowTooth& tooth) { return OrderOf(tooth.number); });
    for (std::size_t i = 1; i < teeth.size(); ++i) {
        const int order = OrderOf(teeth[i].number);
        // Orders run on from the upper into the lower jaw, so 15 and 16 follow each other without
        // being neighbours. A missing tooth makes a jump in the order, and such a gap may stay
        // open.
        if (order != OrderOf(teeth[i - 1].number) + 1 || order == 16) continue;
        EXPECT_NEAR(Apart(teeth[i - 1], teeth[i]), 0, kTouch) << teeth[i - 1].number << " and " << teeth[i].number;
    }
}

// The first number alone picks the jaw, so the list must not be empty or mix jaws. The angle is in
// radians and tilts the curve and its up direction together about the x axis.
std::vector<RowTooth> Arch(const std::vector<int>& numbers, double turned = 0) {
    std::vector<RowTooth> teeth;
    for (const int number : numbers)
        teeth.push_back({number, {}, std::make_shared<ToothHull>((*FindLibraryTooth(number))->crown.get())});
    std::vector<vec3d> curve;
    const double c = std::cos(turned), s = std::sin(turned);
    // At x = 14 the curve lies .5^2.4 * 50, about 9.5, behind the front; at both ends it lies 50
    // behind.
    for (double x = -28; x <= 28; ++x) {
        const double y = std::pow(std::abs(x / 28), 2.4) * 50;
        curve.push_back({x, c * y, s * y});
    }
    // Up is square to the plane of the curve and points towards the other jaw, hence the opposite
    // signs.
    const double up = IsUpper(numbers[0]) ? -1 : 1;
    LayAlongArch(teeth, curve, {0, -s * up, c * up}, {});
    return teeth;
}

}  // namespace

TEST(TeethRows, LieOnTheArchInTheirOrderWithTheTongueInside) {
    for (const double turned : {0.0, .5})
        for (const auto& numbers : {std::vector{11, 12, 13, 14, 21, 22, 24}, {41, 42, 43, 44, 31, 32, 34}}) {
            const std::vector<RowTooth> teeth = Arch(numbers, turned);
            ExpectContacts(teeth);
            for (const RowTooth& tooth : teeth) {
                // The patient's left is at +x, the front at low y.
                const bool left = QuadrantOf(tooth.number) == 2 || QuadrantOf(tooth.number) == 3;
                EXPECT_EQ(tooth.Centre().x > 0, left) << tooth.number;
                EXPECT_GT(
                    ml::dot(tooth.pose.x, vec3d(0, 20 * std::cos(turned), 20 * std::sin(turned)) - tooth.Centre()), 0);
            }
            const auto gap = [&](int a, int b) {
                return ml::distance(std::ranges::find(teeth, a, &RowTooth::number)->Centre(),
                                    std::ranges::find(teeth, b, &RowTooth::number)->Centre());
            };
            // Compares 22 to 24, with nothing between, to 12 to 14, where the canine is present.
            EXPECT_GT(gap(numbers[5], numbers[6]), gap(numbers[1], numbers[3]) * .8);  // room for the missing canine
        }
}

TEST(TeethRows, NeighboursMakeRoomForATooth) {
    const std::vector<ToothMove> moves = {
        {.tooth = 13, .amount = {-1.5, 2, 0}},
        {.tooth = 21, .amount = {0, -1, 1}, .following = {22, 11}, .mirrored = true},
        {.tooth = 14, .kind = ToothMove::Kind::Turn, .amount = {0, 0, 40}, .following = {13, 12}},
        {.tooth = 12, .kind = ToothMove::Kind::Bend, .amount = {0, 0, 12}},
        {.tooth = 13, .amount = {0, 30, 0}}};
    for (const int jaw : {0, 1}) {
        std::vector<int> numbers{11, 12, 13, 14, 21, 22, 23};
        if (jaw)
            for (int& number : numbers) number = NumberOf(OrderOf(number) + 16);
        const std::vector<RowTooth> start = Arch(numbers);
        // Each move is a copy, since its tooth numbers are rewritten for the lower jaw and the
        // list serves both jaws.
        for (ToothMove move : moves) {
            SCOPED_TRACE(testing::Message() << "jaw " << jaw << ", tooth " << move.tooth);
            const auto here = [&](int& number) { number = jaw ? NumberOf(OrderOf(number) + 16) : number; };
            here(move.tooth);
            std::ranges::for_each(move.following, here);
            // The same move on two equal rows must give exactly equal poses, so the solver may not
            // depend on chance or on earlier calls.
            std::vector<RowTooth> once = start, again = start;
            MoveTooth(once, move);
            MoveTooth(again, move);
            ExpectContacts(once);
            for (std::size_t i = 0; i < once.size(); ++i) EXPECT_EQ(once[i].pose, again[i].pose);
            // Checks both ways: index 4 must change when it is the tooth moved, and must keep its
            // exact pose in the other moves.
            EXPECT_EQ(once[4].pose == start[4].pose, once[4].number != move.tooth);  // the left incisor holds the row
        }
    }
}

TEST(TeethRows, AnAntagonistAndAMirroredToothGoAlong) {
    std::vector<RowTooth> teeth = Arch({13, 23}), lower = Arch({43, 33});
    teeth.insert(teeth.end(), lower.begin(), lower.end());
    const std::vector<RowTooth> before = teeth;
    MoveTooth(teeth, {.tooth = 13, .amount = {-1, .5, 2}, .mirrored = true, .opposing = true});
    const vec3d way = teeth[0].Centre() - before[0].Centre();
    // The indices are 13, 23, 43, 33, so the odd ones stand on the other side and go the opposite
    // way in x. The opposing teeth take the same y and z as the tooth that was moved.
    for (int i = 1; i < 4; ++i) {
        const vec3d other = teeth[i].Centre() - before[i].Centre();
        EXPECT_NEAR(other.x, i % 2 ? -way.x : way.x, .2) << i;
        EXPECT_NEAR(other.y, way.y, .2) << i;
        EXPECT_NEAR(other.z, way.z, .1) << i;
    }
}

TEST(TeethRows, MeetTheOtherJawWithoutCuttingIntoIt) {
    std::vector<RowTooth> teeth = Arch({14, 15, 16}), lower = Arch({44, 45, 46, 47});
    for (RowTooth& tooth : lower) tooth.pose = tooth.pose.Moved({0, 0, -5});
    // The second lower tooth stands 3 higher than its neighbours, so closing has to bring each
    // tooth a different way.
    lower[1].pose = lower[1].pose.Moved({0, 0, 3});
    teeth.insert(teeth.end(), lower.begin(), lower.end());
    // Owns the meshes, as the placed entries hold only raw pointers to them.
    std::vector<xPolyDataPtr> meshes;
    std::vector<PlacedMesh> placed;
    for (const RowTooth& tooth : teeth) {
        meshes.push_back(PlacedTooth((*FindLibraryTooth(tooth.number))->crown.get(), tooth.pose));
        placed.push_back({tooth.number, meshes.back().get(), tooth.pose.z});
    }
    const std::vector<RowTooth> before = teeth;
    TeethBite(teeth, placed).Close(teeth, false);
    for (std::size_t i = 3; i + 1 < teeth.size(); ++i)
        EXPECT_NEAR(WayToContact(*teeth[i].hull, teeth[i].pose, *teeth[i + 1].hull, teeth[i + 1].pose), 0, .02) << i;
    for (int i = 0; i < 3; ++i) EXPECT_LT(ml::distance(teeth[i].Centre(), before[i].Centre()), kTouch);
    for (int i = 3; i < 6; ++i) {
        const xPolyDataPtr moved = PlacedTooth((*FindLibraryTooth(teeth[i].number))->crown.get(), teeth[i].pose);
        double free = 100;
        for (int j = 0; j < 3; ++j)
            for (const ml::vec3f& p : moved->Points())
                if (const auto hit =
                        meshes[j]->polygon_tree()->first_hit({vec3d(p) - vec3d(0, 0, 3), {0, 0, 1}}, 0, 10))
                    free = std::min(free, hit.t - 3);
        EXPECT_GT(free, -.01) << teeth[i].number;
        EXPECT_LT(free, .2) << teeth[i].number;
    }
}

TEST(TeethRows, AWholeRowComesToRestWithoutSteps) {
    std::vector<RowTooth> teeth = Arch({17, 16, 15, 14, 13, 12, 11, 21, 22, 23, 24, 25, 26, 27}),
                          lower = Arch({47, 46, 45, 44, 43, 42, 41, 31, 32, 33, 34, 35, 36, 37});
    // Opens the jaw like a hinge behind the teeth and then lowers it, so the front and back teeth
    // have different ways to close.
    const ToothPose open = Rotation({1, 0, 0}, 4, {0, 40, 0}).Moved({0, 0, -7});
    for (RowTooth& tooth : lower) tooth.pose = open * tooth.pose;
    teeth.insert(teeth.end(), lower.begin(), lower.end());
    std::vector<xPolyDataPtr> meshes;
    std::vector<PlacedMesh> placed;
    for (const RowTooth& tooth : teeth) {
        meshes.push_back(PlacedTooth((*FindLibraryTooth(tooth.number))->crown.get(), tooth.pose));
        placed.push_back({tooth.number, meshes.back().get(), tooth.pose.z});
    }
    const std::vector<RowTooth> before = teeth;
    const TeethBite bite(teeth, placed);
    bite.CloseRow(teeth, false);
    int touching = 0;
    for (std::size_t i = 14; i < teeth.size(); ++i) {
        const double free = bite.FreeWay(teeth, i, {0, 0, 1});
        EXPECT_GT(free, -0.05) << teeth[i].number;
        touching += free < 0.05;
        // The tooth before the first lower one belongs to the upper jaw, so there is no step to
        // compare.
        if (i == 14) continue;
        // The lower vector still has the poses from before closing, offset by the 14 upper teeth.
        const double step = (teeth[i].Centre() - teeth[i - 1].Centre()).z,
                     was = (lower[i - 14].Centre() - lower[i - 15].Centre()).z;
        EXPECT_NEAR(step, was, 1.2) << "between " << teeth[i - 1].number << " and " << teeth[i].number;
    }
    EXPECT_GE(touching, 3);
}

TEST(TeethRows, CrownsAdaptToTheOtherJaw) {
    const RowTooth upper = Arch({16})[0];
    RowTooth lower = Arch({46})[0];
    lower.pose = lower.pose.Moved({0, 0, -8});
    const auto place = [](const RowTooth& tooth) {
        return PlacedTooth((*FindLibraryTooth(tooth.number))->pontic.get(), tooth.pose);
    };
    const xPolyDataPtr other = place(upper);
    xPolyData* const others[]{other.get()};
    constexpr float deep = .5f;
    const auto free = WaysToBite(place(lower)->Points(), {0, 0, 1}, others);
    // Sinks the crown until its deepest point is .5 inside the other: if the shortest way is 3, it
    // rises by 3.5.
    lower.pose = lower.pose.Moved({0, 0, *std::ranges::min_element(free) + deep});
    for (const auto& magnet : {std::optional<float>(), std::optional(0.5f)}) {
        SCOPED_TRACE(magnet.has_value());
        const xPolyDataPtr crown = place(lower);
        const auto points = crown->Points();
        // AdaptToBite changes the points in place, so the old ones are copied first.
        const std::vector<ml::vec3f> before(points.begin(), points.end());
        const auto ways = WaysToBite(before, {0, 0, 1}, others);
        ASSERT_NEAR(*std::ranges::min_element(ways), -deep, .01f);
        ASSERT_TRUE(AdaptToBite(*crown, {0, 0, 1}, others, magnet));
        const auto after = WaysToBite(crown->Points(), {0, 0, 1}, others);
        EXPECT_GT(*std::ranges::min_element(after), -.01f);
        for (std::size_t i = 0; i < before.size(); ++i) {
            const float moved = ml::distance(before[i], crown->Points()[i]);
            // Without a magnet, a point moves by just the depth it was inside, and points outside
            // stay. With one, points closer than .5 must end in contact and those beyond 1.91 must
            // stay; the blend between is left open.
            if (!magnet) {
                EXPECT_NEAR(moved, std::max(0.f, -ways[i]), .01f) << i;
            } else if (ways[i] < *magnet) {
                EXPECT_LT(after[i], .01f) << i;
            } else if (ways[i] > 1.91f) {
                EXPECT_LT(moved, .01f) << i;
            }
        }
        // Once nothing cuts in any more, a second pass without a magnet has nothing to do and says
        // so.
        EXPECT_FALSE(AdaptToBite(*crown, {0, 0, 1}, others, std::nullopt));
    }
}
