/*
 * Checks the moves of the jaw, its placement and the swept sheets against results worked out by
 * hand on simple shapes. Arches, plates and balls stand in for teeth and joints, so that each
 * expected value follows from a short formula. The tolerances leave room for the facets of the
 * meshes and the grid of the sheet. In the tests of sheets the meshes are changed in place, so the
 * order of the calls is part of what they check.
 */
#include <gtest/gtest.h>

#include "VexelCAD/library/articulator/Excursion.h"
#include "VexelCAD/library/articulator/Placement.h"
#include "VexelCAD/library/articulator/SweptSurface.h"
#include "VexelCAD/library/tests/shapes.h"

using namespace articulator;
using ml::vec3d;
using teeth::ToothPose;

namespace {

double Degrees(double radians) {
    return radians * 180 / M_PI;
}
double Radians(double degrees) {
    return degrees * M_PI / 180;
}

/// A strip along an arch of 50 x 45 mm, with a ripple as teeth have it.
xPolyDataPtr MakeArch(const ToothPose& stands, double height) {
    std::vector<vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    constexpr int Along = 160, Across = 6;
    for (int i = 0; i <= Along; ++i)
        for (int k = 0; k <= Across; ++k) {
            // `t` runs from -1 to 1 along the arch with the front at 0; `out` goes from -3 to 3
            // across it. The outer edge at the front is thus at y = -48.
            const double t = 2. * i / Along - 1, out = k - Across / 2.;
            const vec3d p((25 + out) * std::sin(t * M_PI / 2), -45 * std::cos(t * M_PI / 2) - out,
                          height + 0.3 * std::sin(40 * t));
            points.push_back(vec3f(stands(p)));
            // The last point of each direction starts no cell. This has to follow the push_back,
            // as the indices below count on a full grid of 161 x 7 points.
            if (i == Along || k == Across) continue;
            const long long a = i * (Across + 1) + k, b = a + Across + 1;
            triangles.push_back({a, b, b + 1});
            triangles.push_back({a, b + 1, a + 1});
        }
    return MakeMesh(points, triangles);
}

}  // namespace

TEST(LowerJaw, OpensAboutItsCondyles) {
    const Excursion rest = Move({}, TMovementMode::Protrusion, 0);
    const vec3d incisor(3, 90, -40);
    const double a = Radians(10);
    // The incisor goes down and back, from (3, 90, -40) to about (3, 81.7, -55.0).
    const vec3d expected(3, 90 * std::cos(a) - 40 * std::sin(a), -40 * std::cos(a) - 90 * std::sin(a));
    EXPECT_LT(distance(rest.At(10)(incisor), expected), 1e-6);
    EXPECT_LT(distance(rest.At(0)(incisor), incisor), 1e-9);
}

TEST(LowerJaw, LeadsItsCondylesAlongTheirGuides) {
    Joints joints;
    for (CondylarGuide& guide : joints.guides) guide = {.inclination = 30, .bennettAngle = 15, .sideShift = 0.5};
    // The second guide is that of the right condyle, so the two sides can't be mixed up unnoticed.
    joints.guides[1].inclination = 40;
    const vec3d left(-55, 0, 0), right(55, 0, 0);

    const ToothPose ahead = Move(joints, TMovementMode::Protrusion, 4).At(0);
    // The left one goes 3.46 mm ahead and 2 mm down, the right one 3.06 and 2.57. These ends are
    // 110.002 mm apart while the jaw keeps its 110, hence the tolerance of 0.01.
    EXPECT_LT(distance(ahead(left), left + vec3d(0, 4 * std::cos(Radians(30)), -4 * std::sin(Radians(30)))), 0.01);
    EXPECT_LT(distance(ahead(right), right + vec3d(0, 4 * std::cos(Radians(40)), -4 * std::sin(Radians(40)))), 0.01);

    for (const bool toLeft : {true, false}) {
        const auto mode = toLeft ? TMovementMode::LaterotrusionLeft : TMovementMode::LaterotrusionRight;
        const double side = toLeft ? -1 : 1;
        const vec3d stays = toLeft ? left : right, travels = toLeft ? right : left;
        // The way to the side starts at minus the side shift: from -0.5 to 0 the jaw moves
        // sideways, and from 0 on the travelling condyle follows its guide.
        EXPECT_LT(distance(Move(joints, mode, -0.5).At(0)(stays), stays), 1e-9) << "here it rests";
        const ToothPose shifted = Move(joints, mode, 0).At(0);
        EXPECT_LT(distance(shifted(travels), travels + vec3d(side * 0.5, 0, 0)), 1e-9);
        const ToothPose turned = Move(joints, mode, 5).At(0);
        // Measured from the shifted place, since the 0.5 mm of side shift don't belong to the way
        // along the guide.
        const vec3d way = turned(travels) - shifted(travels);
        EXPECT_NEAR(length(way), 5, 1e-6);
        // The Bennett angle is that between the way and the sagittal plane: of 5 mm, 5 * sin(15) =
        // 1.29 go to the side.
        EXPECT_NEAR(Degrees(std::atan2(side * way.x, std::hypot(way.y, way.z))), 15, 0.01);
        EXPECT_LT(way.z, 0) << "it moves down";
        EXPECT_LT(std::abs(turned(stays).y), 0.2) << "the other one only gives way";
        EXPECT_NEAR(distance(turned(left), turned(right)), 110, 1e-6);
    }
}

TEST(LowerJaw, ClosesUntilSomethingStopsIt) {
    for (const double stop : {-1.7, 0., 0.1, 4.2, 24.}) {
        int asked = 0;
        // True while the jaw is closed farther than `stop`; it counts its calls, too.
        const auto collides = [&](double opening) { return ++asked, opening < stop; };
        EXPECT_NEAR(CloseJaw(collides), stop, 0.02);
        // Here the second argument lies 0.1 inside the collision, and what comes back has to be
        // free of it.
        EXPECT_FALSE(collides(CloseJaw(collides, stop - 0.1)));
        // Covers both runs and the check between them, so the search can't go through openings in
        // small steps.
        EXPECT_LT(asked, 70);
    }
    // With nothing to stop it the jaw ends at 0, though a stop at -1.7 lets it close farther than
    // that.
    EXPECT_EQ(CloseJaw([](double) { return false; }), 0);
}

TEST(CondylarPath, FollowsTheGuideAboveTheCondyle) {
    // A flat piece with `x` and `y` as half its sides.
    const auto plate = [](const vec3d& middle, const vec3d& x, const vec3d& y) {
        return MakeMesh({vec3f(middle - x - y), vec3f(middle + x - y), vec3f(middle + x + y), vec3f(middle - x + y)},
                        {{0, 1, 2}, {0, 2, 3}});
    };
    const vec3d condyle(55, 0, 0);
    // Raised by 3 / cos(20), so that the distance at right angles to the sloping roof is 3 mm.
    const auto roof = plate(condyle + vec3d(0, 0, 3 / std::cos(Radians(20))), {20, 0, 0},
                            {0, 20 * std::cos(Radians(20)), -20 * std::sin(Radians(20))});
    const auto wall = plate(condyle - vec3d(4, 0, 0), {0, 20, 0}, {0, 0, 20});
    const CondylarPath path = FindCondylarPath(roof.get(), wall.get(), condyle);
    // The point at 200 is 10 mm ahead, so a step is 0.05 mm and the last point lies at 12 mm.
    ASSERT_EQ(path.straight.size(), 241u);
    EXPECT_LT(length(path.straight[0]) + length(path.sideways[0]), 1e-9);
    const double down = 10 * std::tan(Radians(20));
    EXPECT_LT(distance(path.straight[200], {0, 10, -down}), 0.01);
    // The wall is 4 mm from the condyle's middle, which keeps 3 mm from it as from the roof; that
    // leaves 1 mm.
    EXPECT_LT(distance(path.sideways[200], {-1, 10, -down}), 0.01) << "the wall is 1 mm beside it";
}

TEST(Placement, FindsTheBiteOfATurnedPatient) {
    // Turned by 25 and 12 degrees, which is within what FindBite allows.
    const ToothPose turned = teeth::Rotation({0, 0, 1}, 25, {10, 20, 30}) * teeth::Rotation({1, 0, 0}, 12, {}) *
                             ToothPose().Moved({5, -60, 12});
    const auto lower = MakeArch(turned, 0), upper = MakeArch(turned, 1);
    const Bite bite = FindBite(*lower, *upper);
    EXPECT_GT(dot(bite.up, turned.z), std::cos(Radians(2)));
    EXPECT_GT(dot(bite.left, turned.x), std::cos(Radians(2)));
    EXPECT_LT(distance(bite.incisal, turned({0, -48, 0})), 1.5);

    // With the jaws 40 mm apart only the directions are checked.
    const Bite toothless = FindBite(*lower, *MakeArch(turned, 40));
    EXPECT_GT(dot(toothless.up, turned.z), std::cos(Radians(2)));
    EXPECT_GT(dot(toothless.left, turned.x), std::cos(Radians(2)));

    const vec3d front(0, 86, -40);
    const ToothPose place = StandAt(bite, front);
    EXPECT_LT(distance(place(front), bite.incisal), 1e-6);
    // The articulator's X leads to the right and the patient's to the left, so they are opposed.
    EXPECT_GT(dot(place.x, -turned.x), 0.99) << "its right condyle is the patient's";

    const std::array places{turned({22, -10, 0}), turned({0, -48, 0}), turned({-22, -10, 0})};
    const auto clicked = BiteThrough(places, bite);
    ASSERT_TRUE(clicked);
    EXPECT_LT(distance(clicked->incisal, places[1]), 1e-9);
    EXPECT_GT(dot(clicked->up, turned.z), 0.9999);
    EXPECT_GT(dot(clicked->left, turned.x), 0.9999);
    EXPECT_FALSE(BiteThrough({vec3d(0, 0, 0), vec3d(1, 0, 0), vec3d(2, 0, 0)}, bite));
    // The third place is right above the first, so the plane through them stands upright and tells
    // no up.
    EXPECT_FALSE(BiteThrough({places[0], places[1], places[0] + turned.z * 8}, bite)) << "all on one side";

    const vec3d right = turned({-55, 40, 40}), left = turned({55, 40, 40});
    // The point below the eyes is as high as the condyles, so the horizontal plane has to be the
    // patient's own.
    const auto anatomical = StandAtCondyles(left, right, turned({0, -40, 40}));
    ASSERT_TRUE(anatomical);
    EXPECT_LT(distance((*anatomical)({55, 0, 0}), right), 1e-6);
    EXPECT_GT(dot(anatomical->z, turned.z), 0.9999);
}

TEST(SweptSurface, IsAsNearAsTheOtherJawEverComes) {
    const auto crown = MakeBall(20, 4), ball = MakeBall(40, 2, {0, 0, 8});
    std::vector<ToothPose> places;
    // The ball swings 3 mm to each side and sinks by 2 mm there, so its lowest point, 6 in the
    // middle, comes down to 4 at the ends.
    for (int i = -10; i <= 10; ++i) places.push_back(ToothPose().Moved({i * 0.3, 0, -0.02 * i * i}));
    xPolyData* const bodies[]{crown.get()};
    const auto sheet = SweptSurface(*ball, places, bodies, {0, 0, 1});
    ASSERT_TRUE(sheet);
    const auto& first = (*sheet)->Triangles()[0];
    const auto points = (*sheet)->Points();
    // Negative means that the sheet faces down to the crown.
    EXPECT_LT(cross(points[first[1]] - points[first[0]], points[first[2]] - points[first[0]]).z, 0);
    int over = 0;
    for (const vec3f& p : points) {
        double least = 1e9;
        for (const ToothPose& place : places) {
            // The ball has a radius of 2: `room` is the square of its half height over this point,
            // and is negative beside it.
            const double x = p.x - place.origin.x, room = 4 - x * x - p.y * p.y;
            if (room > 0) least = std::min(least, 8 + place.origin.z - std::sqrt(room));
        }
        if (std::abs(p.y) > 1.5) continue;  // where it is steep its triangles tell
        ASSERT_NEAR(p.z, least, 0.05);
        ++over;
    }
    // Makes sure that the points left out above didn't leave the loop with nothing to check.
    EXPECT_GT(over, 1000);
    // The box around this ball starts at x = 33, far from where the other one passes: an empty
    // sheet, but no failure.
    const auto away = MakeBall(20, 4, {40, 0, 0});
    xPolyData* const others[]{away.get()};
    const auto none = SweptSurface(*ball, places, others, {0, 0, 1});
    ASSERT_TRUE(none);
    EXPECT_FALSE((*none)->HasPointsPolys());
}

TEST(SweptSurface, LeadsAScanBackWhereTheOtherJawPasses) {
    const auto scan = MakeBall(60, 7), ball = MakeBall(40, 2, {0, 0, 8});
    const ToothPose still;
    xPolyData* const bodies[]{scan.get()};
    const auto sheet = SweptSurface(*ball, {&still, 1}, bodies, {0, 0, 1});
    ASSERT_TRUE(sheet);
    // The scan reaches up to 7 and the ball down to 6, so about 1 mm in the middle has to give
    // way.
    EXPECT_GT(PressBelow(*scan, **sheet, {0, 0, 1}), 10U);
    // Only points within 1.41 mm of the axis are checked, where the ball isn't steep yet.
    for (const vec3f& p : scan->Points())
        if (const double room = 4 - p.x * p.x - p.y * p.y; room > 2 && p.z > 0) {
            EXPECT_LT(p.z, 8 - std::sqrt(room) + 0.05);
        }
}

TEST(SweptSurface, IsSharedByRestorationsOfBothJaws) {
    const auto lower = MakeBall(60, 4), upper = MakeBall(60, 4, {0, 0, 6});
    const ToothPose still;
    xPolyData *const below[]{lower.get()}, *const above[]{upper.get()};
    const auto sheet = SweptSurface(*upper, {&still, 1}, below, {0, 0, 1});
    ASSERT_TRUE(sheet);
    ShareWay(**sheet, below, {0, 0, 1});
    // Has to come after ShareWay: the lower ball now ends at 3, and the upper one is cut to that.
    // Before it, the upper one would have been cut to 4.
    const auto rest = SweptSurface(*lower, {&still, 1}, above, {0, 0, -1});
    ASSERT_TRUE(rest);
    PressBelow(*upper, **rest, {0, 0, -1});
    // They met by 2 mm, and touch in the middle now.
    const auto highest = std::ranges::max(lower->Points(), {}, &vec3f::z);
    const auto lowest = std::ranges::min(upper->Points(), {}, &vec3f::z);
    EXPECT_NEAR(highest.z, 3, 0.1);
    EXPECT_NEAR(lowest.z, 3, 0.1);

    // A tooth of the patient keeps all of its place.
    const auto tooth = MakeBall(60, 4, {0, 0, 6}), crown = MakeBall(60, 4);
    xPolyData* const crowns[]{crown.get()};
    const auto all = SweptSurface(*tooth, {&still, 1}, crowns, {0, 0, 1});
    const auto natural = SweptSurface(*tooth, {&still, 1}, crowns, {0, 0, 1});
    ASSERT_TRUE(all && natural);
    ShareWay(**all, crowns, {0, 0, 1}, natural->get());
    // The tooth's lower side is at 2 on the axis and at 6 - sqrt(15) = 2.13 at a distance of 1 mm,
    // so the crown gives way by the whole 2 mm.
    for (const vec3f& p : crown->Points())
        if (std::hypot(p.x, p.y) < 1) {
            EXPECT_LT(p.z, 2.2);
        }
}
