/*
 * Makes recordings of a jaw whose movement is known and checks that the places and the axis found
 * from them are those it was made with. Opened tells the true movement, Record puts it into a
 * recorder's frame with some tremor, and Rest gives the marks of the closed jaw in that frame. The
 * last two tests check the thinning and refining of tracks and of places on small lists with known
 * results.
 */
#include <gtest/gtest.h>

#include "VexelCAD/library/articulator/Placement.h"
#include "VexelCAD/library/articulator/RecordedMotion.h"

using ml::vec3d;
using ml::vec3f;
using teeth::ToothPose;

namespace {

const vec3d Hinge(2, 70, 30);  // behind the teeth of a patient who looks along -Y
// The first and third are level and on both sides of the middle, and the three don't lie in a
// line, so they tell a turn about any axis.
const vec3f Marks[]{{-20, -58, 0}, {0, -58, 12}, {20, -58, 0}};

/// The jaw opens by as many degrees, and from 8 on its condyles slide, too.
ToothPose Opened(double degrees) {
    // The slide starts late enough for the axis: the marks are about 131 mm from the hinge, so
    // they have moved 4 mm after some 1.7 degrees.
    return teeth::Rotation({1, 0, 0}, degrees, Hinge).Moved(vec3d(0, -1, -0.5) * std::max(0., degrees - 8));
}

/// In a recorder's frame, with marks that tremble. `turned`: as the patient is.
xMovement Record(const ToothPose& recorder, double degrees, const ToothPose& turned = {}) {
    xMovement movement{"Opening", TMovementType::Opening, {}};
    for (const vec3f& mark : Marks) {
        xMovementTrack& track = movement.tracks.emplace_back();
        for (int i = 0; i <= 200; ++i) {
            // Made of sines, so each run gets the same tremor, at most 0.02 mm in each direction.
            const vec3d tremor = vec3d(std::sin(7. * i + mark.x), std::cos(5. * i), std::sin(3. * i + mark.z)) * 0.02;
            track.points.push_back(vec3f(recorder.Inverse()(turned(Opened(degrees * i / 200)(vec3d(mark)) + tremor))));
        }
    }
    return movement;
}

std::vector<vec3f> Rest(const ToothPose& recorder) {
    std::vector<vec3f> rest;
    for (const vec3f& mark : Marks) rest.push_back(vec3f(recorder.Inverse()(vec3d(mark))));
    return rest;
}

}  // namespace

TEST(Recording, MovesTheJawAsThePatientDid) {
    const ToothPose recorder = teeth::Rotation({1, 2, 3}, 100, {10, 20, 30});
    const auto places = articulator::FollowJaw(Record(recorder, 20), Rest(recorder), recorder);
    ASSERT_TRUE(places) << places.error().text;
    const vec3d incisor(0, -40, 0);
    // 20 degrees in 200 steps make 0.1 degrees for each moment.
    for (const std::size_t moment : {0u, 50u, 200u})
        EXPECT_LT(distance((*places)[moment](incisor), Opened(moment / 10.)(incisor)), 0.1) << moment;
    // No rigid move leads a triangle with sides of 9 mm onto marks that stand 40 mm apart.
    const std::vector<vec3f> others{{0, 0, 0}, {9, 0, 0}, {0, 9, 0}};
    EXPECT_FALSE(articulator::FollowJaw(Record(recorder, 20), others, recorder)) << "of another marker";
}

TEST(Recording, TellsWhereTheJawIsHinged) {
    for (const ToothPose& turned : {ToothPose(), teeth::Rotation({0, 0, 1}, 35, {5, 5, 5})}) {
        const ToothPose recorder = turned * teeth::Rotation({1, 2, 3}, 100, {10, 20, 30});
        const articulator::Bite bite{{}, turned.z, turned.x};
        const auto found =
            articulator::FindHingeAxis({Record(recorder, 3, turned), Record(recorder, 20, turned)}, recorder, -1, bite);
        ASSERT_TRUE(found);
        const vec3d point = turned.Inverse()(found->point), way = turned.Inverse().Turn(found->direction);
        // Only across the axis, as the point may lie anywhere along it; x is left out for that
        // reason.
        EXPECT_LT(std::hypot(point.y - Hinge.y, point.z - Hinge.z), 3);
        EXPECT_GT(way.x, 0.999);
        EXPECT_GT(dot(found->fh.normal, bite.up), 0.99);
        EXPECT_NEAR(dot(found->fh.normal, found->ce.normal), std::cos(M_PI / 6), 1e-6);
        // The plane leans by 30 degrees, so about sin(30) = 0.5 is expected.
        EXPECT_GT(dot(found->ce.normal, bite.Ahead()), 0.4) << "it goes down to the front";
        EXPECT_NEAR(dot(found->op.origin - found->point, found->ce.normal), -10, 1e-6);
    }
}

TEST(Recording, TakesTheAxisFromMarksOnTheCondyles) {
    xMovement movement{{}, TMovementType::Protrusion, {}};
    // The marks of the condyles come second and third, right before left, so they have to be found
    // by their side. Each mark goes the same way, which leaves no turn.
    for (const vec3f& mark : {vec3f(0, -40, 0), vec3f(-55, 50, 30), vec3f(55, 50, 30)})
        movement.tracks.push_back({{}, {}, 100, {mark, mark + vec3f(0, -5, -3)}});
    const auto found = articulator::FindHingeAxis({movement}, {}, 0, {});
    ASSERT_TRUE(found);
    EXPECT_LT(distance(found->point, {0, 50, 30}), 1e-5);
    EXPECT_GT(found->direction.x, 0.999);
    // With -1 and three tracks the axis has to come from a turn, and there is none.
    EXPECT_FALSE(articulator::FindHingeAxis({movement}, {}, -1, {})) << "it only slides";
}

TEST(Recording, IsReducedAndRefinedAtTheSameMoments) {
    xMovement movement;
    movement.tracks = {{{}, {}, 0, {{0, 0, 0}, {0, 0, 0}, {1, 0, 0}, {1, 0, 0}}},
                       {{}, {}, 0, {{0, 0, 0}, {9, 0, 0}, {2, 0, 0}, {3, 0, 0}}}};
    // The first track repeats at moments 1 and 3, and these go from both tracks, though the second
    // one moves there.
    movement.ReduceTracks();
    ASSERT_EQ(movement.Moments(), 2u);
    EXPECT_EQ(movement.tracks[1].points[1].x, 2);
    int rounds = 0;
    while (movement.RefineTracks(0.25f)) ++rounds;
    // Two moments become three and then five; the steps of the first track go from 1 to 0.5 and
    // 0.25, and those of the second from 2 to 0.5.
    EXPECT_EQ(rounds, 2);
    ASSERT_EQ(movement.tracks[1].points.size(), 5u);
    EXPECT_EQ(movement.tracks[1].points[1].x, 0.5f);
}

TEST(Recording, KeepsEachPlaceOnce) {
    const ml::box3d body{{0, 0, 0}, {60, 50, 10}};
    const ToothPose opened = teeth::Rotation({1, 0, 0}, 5, {0, 50, 30});
    // The shift of 0.01 is far below half a cell of 0.25 and the corners lie on whole steps, so it
    // counts as a repeat of the first place.
    const std::vector<ToothPose> places{{}, opened, {}, ToothPose().Moved({0.01, 0, 0}), opened};
    EXPECT_EQ(articulator::ThinOut(places, body, 0.25).size(), 2u);
}
