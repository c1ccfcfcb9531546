/*
 * Runs the whole positioning on synthetic patients and compares its results with the known
 * anatomy. Most samples the side of a placed implant and gives the worst value of a distance, so
 * that one bound covers the whole implant. PressFlat thins the jaw to provoke a refusal. The tests
 * cover placement from a mesh and from a volume, refusals, the catalogue, abutments, sleeves and
 * the failures of bad input.
 */
#include <gtest/gtest.h>
#include <vtkImageData.h>

#include "VexelView/positioning/Geometry.h"
#include "VexelView/positioning/tests/patient.h"
#include "testing/phantom/anatomy.h"

using namespace positioning;

namespace {

/// The largest value of a distance on the implant's surface.
template <class Distance>
double Most(const xImplantPosition& implant, Distance&& distance) {
    // The cross product gives a direction at right angles to the axis, which must not lie along x,
    // or it would vanish.
    const Vec axis(implant.implantAxis), side = ml::normalized(ml::cross(axis, Vec(1, 0, 0)));
    double most = -1e9;
    for (int turn = 0; turn < 360; turn += 10)
        for (int i = 0; i <= 50; ++i) {
            const Vec p = Vec(implant.apexPoint) + axis * (implant.implantHeight * i / 50) +
                          Turn(side, axis, turn) * (implant.implantWidth / 2);
            // For the greatest distance outside the bone the value is passed as it is. To find the
            // nearest approach to a canal the callers negate it: at most -1.95 means at least 1.95
            // away everywhere sampled.
            most = std::max(most, distance(phantom::Vec(p.x, p.y, p.z)));
        }
    return most;
}

/// Makes the jaw that thin at its thickest under the tooth.
void PressFlat(Surface& bone, const phantom::ToothTruth& tooth, float thickness) {
    const ml::vec3f middle = ToPoint(tooth.cervix), out = ToPoint(tooth.outward), along = ToPoint(tooth.distal);
    float low = 0, high = 0;
    for (const ml::vec3f& p : bone.points) {
        const ml::vec3f to = p - middle;
        // The width is measured in a slice 4 thick at the tooth and within 20 of its neck, so that
        // the rest of the curved jaw doesn't count.
        if (std::abs(ml::dot(to, along)) > 2 || ml::length(to) > 20) continue;
        low = std::min(low, ml::dot(to, out));
        high = std::max(high, ml::dot(to, out));
    }
    // The whole bone is squeezed towards the plane through the neck. With low -6, high 6 and a
    // thickness of 3, a point 6 out moves by 6 * (1 - 3 / 12) = 4.5 and ends at 1.5.
    for (ml::vec3f& p : bone.points) p -= out * (ml::dot(p - middle, out) * (1 - thickness / (high - low)));
}

TEST(AutomaticPositioning, KeepsToTheBoneAwayFromTheCanalAndUnderTheCrown) {
    // Two lower teeth and an upper one, so that both jaws and both directions of depth are tried.
    for (const int tooth : {36, 33, 24}) {
        const Patient patient({tooth});
        const auto found = AutomaticPositioning(patient.input);
        // These assertions stop the test before a missing result is read.
        ASSERT_TRUE(found) << found.error().text;
        const xImplantPosition& implant = found->front();
        ASSERT_EQ(implant.status, PositioningStatus::Placed) << tooth << ' ' << implant.reason;
        EXPECT_GE(implant.implantHeight, 8) << tooth;

        // The reference is the anatomy itself and not the triangles that the positioning was
        // given, so errors of the mesh count as well.
        const phantom::Anatomy anatomy(Patient::Missing({tooth}));
        EXPECT_LE(
            Most(implant, [&](phantom::Vec p) { return tooth > 30 ? anatomy.LowerBone(p) : anatomy.UpperBone(p); }),
            0.05)
            << tooth;
        EXPECT_LE(Most(implant, [&](phantom::Vec p) { return -anatomy.Canal(p); }), -1.95) << tooth;
        const phantom::ToothTruth& crown = patient.Truth(tooth);
        const Vec top = Vec(ToPoint(crown.cervix)) + Vec(ToPoint(crown.axis)) * crown.crownHeight;
        // The line through the implant has to pass within 2 of the top of the crown, which ties
        // the tilt to the crown and not just the place.
        EXPECT_LE(DistanceToRay(top, Vec(implant.apexPoint), Vec(implant.implantAxis)), 2) << tooth;
    }
}

TEST(AutomaticPositioning, NeedsNoMoreThanAVolumeAndPlaces) {
    Patient patient({36});
    phantom::Grid grid;
    // The grid spans 80 x 64 x 56. Bone cut off at its edge still has to give a closed surface.
    grid.size = {200, 160, 140};  // ends within the jaw
    grid.spacing = {0.4, 0.4, 0.4};
    const phantom::Volume volume = patient.head.Volume(grid);
    vtkNew<vtkImageData> image;
    image->SetDimensions(grid.size.data());
    image->SetSpacing(grid.spacing.data());
    image->SetOrigin(grid.At(0, 0, 0).data());
    // The dimensions must be set before this allocation, and the type must match the 16-bit
    // pointer below.
    image->AllocateScalars(VTK_SHORT, 1);
    std::ranges::copy(volume.voxels, static_cast<std::int16_t*>(image->GetScalarPointer()));

    // Without a bone surface the segmentation has to supply one.
    patient.input.bone = {};
    patient.input.segmentation = std::make_shared<ThresholdSegmentation>(image, 300);
    const phantom::GapTruth& gap = patient.head.Truth().gaps.front();
    const ml::vec3f up(0, 0, 1), along = ToPoint(patient.Truth(36).distal);
    patient.input.missing = {{36, StandInCrown(36, ToPoint(gap.crest) + up * 6.f, up, along), up, along}};
    const auto found = AutomaticPositioning(patient.input);
    ASSERT_TRUE(found) << found.error().text;
    const xImplantPosition& implant = found->front();
    ASSERT_TRUE(implant.IsPlaced()) << implant.reason;
    const phantom::Anatomy anatomy(Patient::Missing({36}));
    // The tolerance is wider than for the mesh, as voxels of 0.4 place the surface less exactly.
    EXPECT_LE(Most(implant, [&](phantom::Vec p) { return anatomy.LowerBone(p); }), 0.2);
    EXPECT_LE(Most(implant, [&](phantom::Vec p) { return -anatomy.Canal(p); }), -1.95);
}

TEST(AutomaticPositioning, RefusesANarrowRidge) {
    Patient patient({36});
    // A thickness of 3 is below the 3.5 that CandidateAt asks of a line across the bone.
    PressFlat(patient.input.bone, patient.Truth(36), 3);
    const auto found = AutomaticPositioning(patient.input);
    // Too little bone isn't a failure of the call: the result is there and carries the status and
    // the reason.
    ASSERT_TRUE(found) << found.error().text;
    EXPECT_EQ(found->front().status, PositioningStatus::NotEnoughBone);
    EXPECT_NE(found->front().reason.find("There may not be enough bone structure under the crown."), std::string::npos);
}

TEST(AutomaticPositioning, ProposesOnlySizesThatExistAndRepeatsItself) {
    Patient patient({36});
    patient.input.catalogue = {{4.1f, 8}, {4.1f, 10}, {6, 18}, {3.3f, 12}};
    const auto found = AutomaticPositioning(patient.input), again = AutomaticPositioning(patient.input);
    ASSERT_TRUE(found && again);
    const xImplantPosition& implant = found->front();
    ASSERT_TRUE(implant.IsPlaced()) << implant.reason;
    // `size` is the index of the chosen entry in the catalogue, so the two must agree in diameter
    // and length.
    EXPECT_FLOAT_EQ(implant.implantWidth, patient.input.catalogue[implant.size].diameter);
    EXPECT_FLOAT_EQ(implant.implantHeight, patient.input.catalogue[implant.size].length);
    // Compared exactly, without a tolerance: the search must not depend on threads or on a random
    // start.
    EXPECT_EQ(implant.apexPoint, again->front().apexPoint);

    // The top point and the axis stay as planned and the size alone varies: 20 is too long for the
    // distances, and 14 is too wide for the bone.
    const auto check = [&](float diameter, float length) {
        return CheckImplant(patient.input, implant.TopPoint(), implant.implantAxis, diameter, length);
    };
    EXPECT_TRUE(check(4.1f, 10).IsSafe());
    EXPECT_FALSE(check(4.1f, 20).keepsDistance);
    EXPECT_FALSE(check(14, 8).inBone);

    // Where one stands there is no room for another.
    patient.input.standing = {{implant.apexPoint, implant.TopPoint(), 4, 3}};
    EXPECT_FALSE(AutomaticPositioning(patient.input)->front().IsPlaced());
    // Cleared so that the next refusal can't come from the standing implant.
    patient.input.standing.clear();

    // One that is too long for every place isn't made to fit.
    patient.input.catalogue = {{5, 25}};
    const auto none = AutomaticPositioning(patient.input);
    ASSERT_TRUE(none);
    EXPECT_EQ(none->front().status, PositioningStatus::NotEnoughBone);
    EXPECT_NE(none->front().reason.find("Try selecting a different implant model"), std::string::npos);
}

TEST(AutomaticPositioning, AnglesAbutmentsAndLeavesRoomForSleeves) {
    Patient patient({36});
    Input& input = patient.input;
    input.positionAbutments = true;
    // The crown moves 4 outwards while the bone stays, so the implant can't follow it fully and
    // the abutment has to make up the angle.
    for (ml::vec3f& p : input.missing.front().crown.points) p += ToPoint(patient.Truth(36).outward) * 4.f;
    const auto angled = AutomaticPositioning(input);
    ASSERT_TRUE(angled && angled->front().IsPlaced());
    EXPECT_GE(angled->front().abutmentAngle, 10);
    EXPECT_TRUE(CheckImplant(input, angled->front().TopPoint(), angled->front().implantAxis, 5, 6).IsSafe());

    // The neighbours' crowns leave no more than that.
    input = Patient({36}).input;
    phantom::ScanOptions scan;
    scan.triangles = 60'000;
    input.scan = ToSurface(patient.head.Scan(scan));
    input.sleeves = {{6, 5.5f, 4, 5}};
    const auto guided = AutomaticPositioning(input);
    ASSERT_TRUE(guided && guided->front().IsPlaced());
    const phantom::Anatomy anatomy(Patient::Missing({36}));
    xImplantPosition sleeve = guided->front();
    // The sleeve is described as an implant so that Most can sample it: it begins 4 above the top,
    // is 5.5 wide and 5 high. The top is read before the height changes.
    sleeve.apexPoint = sleeve.TopPoint() + sleeve.implantAxis * 4.f;
    sleeve.implantWidth = 5.5;
    sleeve.implantHeight = 5;
    for (const int neighbour : {35, 37})
        EXPECT_LE(Most(sleeve, [&](phantom::Vec p) { return -anatomy.Find(neighbour)->Distance(p); }), 0) << neighbour;
}

TEST(AutomaticPositioning, SaysWhyNothingCanBeTried) {
    Patient patient({36});
    // A copy, so that the nerves can be restored from the patient further down.
    Input input = patient.input;
    // An empty tooth in front must be skipped without stopping the one after it, and the results
    // keep the order of the input.
    input.missing.insert(input.missing.begin(), MissingTooth());
    input.nerves.clear();
    const auto found = AutomaticPositioning(input);
    ASSERT_TRUE(found);
    ASSERT_EQ(found->size(), 2u);
    EXPECT_EQ(found->front().status, PositioningStatus::Skipped);
    EXPECT_FALSE(found->back().IsPlaced());
    EXPECT_NE(found->back().reason.find("No nerve is traced"), std::string::npos);
    input.nerves = patient.input.nerves;

    // The callback reaches the job that it belongs to, and cancels it once more than 0.4 of the
    // work is reported.
    Job job([&](double part) {
        if (part > 0.4) job.Cancel();
    });
    EXPECT_EQ(AutomaticPositioning(input, job).error().kind, Failure::Kind::Cancelled);
    // From here the input loses one thing after another and nothing is put back, so the order
    // shows which check wins: a missing curve outranks missing bone, and an empty list of teeth
    // succeeds despite both.
    input.bone = {};
    EXPECT_EQ(AutomaticPositioning(input).error().kind, Failure::Kind::NoResult);
    input.dentalCurve.clear();
    EXPECT_EQ(AutomaticPositioning(input).error().kind, Failure::Kind::BadInput);
    input.missing.clear();
    EXPECT_TRUE(AutomaticPositioning(input)->empty());
}

}  // namespace
