/*
 * Takes dentures from a jaw to their finished parts and checks closed meshes, volumes, areas and
 * distances rather than exact shapes. Case prepares a jaw, four front teeth with their neck lines
 * and the outline of a base. The parameterized test makes the base, adds the gum and finishes it,
 * each step with the result of the one before. The others look at single rules: covered heels, a
 * scan that ends early, and the gap to the other jaw.
 */
#include <gtest/gtest.h>

#include "VexelCAD/library/dentures/BeyondScan.h"
#include "VexelCAD/library/dentures/ClosePockets.h"
#include "VexelCAD/library/dentures/SplitDenture.h"
#include "VexelCAD/library/guides/Blockout.h"
#include "VexelCAD/library/guides/GuideOutline.h"
#include "VexelCAD/library/guides/KeepOff.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/teeth/LibraryTooth.h"
#include "VexelCAD/library/teeth/NeckLine.h"
#include "VexelCAD/library/teeth/StandTeeth.h"
#include "VexelCAD/library/volume/tests/arch.h"

using ml::vec3d;

namespace {

// Has no sign: 1 mm inside a mesh counts like 1 mm outside.
float Away(xPolyData& mesh, const vec3f& p) {
    return std::sqrt(mesh.polygon_tree()->closest(p).distance2);
}

double MeanAway(xPolyData& part, xPolyData& from) {
    const auto points = part.Points();
    double sum = 0;
    int count = 0;
    for (std::size_t i = 0; i < points.size(); i += 50, ++count) sum += Away(from, points[i]);
    return sum / count;
}

/// Whether a body gets away from another one without touching it.
bool ComesOff(xPolyData& body, const vec3d& way, xPolyData& from) {
    const xPolyDataPtr moved = MakePolyData();
    moved->DeepCopy(&body);
    // The steps add up as the copy moves on, so it is tested at 0, 0.3, 1.3 and 4.3 mm. Touching
    // at the start fails as well.
    for (const double step : {0., 0.3, 1., 3.}) {
        for (vec3f& p : moved->Points()) p += vec3f(way * step);
        moved->PointsModified();
        if (Meet(moved.get(), &from)) return false;
    }
    return true;
}

/// A toothless jaw with four library teeth in front.
struct Case {
    explicit Case(phantom::Jaw jaw) {
        // Made once and shared by all cases of a run, for both jaws.
        static const phantom::Head head([] {
            phantom::HeadOptions options;
            options.edentulous = true;
            return options;
        }());
        const bool upper = jaw == phantom::Jaw::Upper;
        up = {0, 0, upper ? -1. : 1.};
        scan = MakeArch(head, {.jaw = jaw, .triangles = 30'000});
        ground = std::move(*BlockOutUndercuts(scan.get(), up, {.Offset = 0, .Retention = 0}));
        std::vector<vec3d> ridge = FindArch(scan.get(), up);
        // The front of the jaw lies at the least y. Only the 12 mm of the ridge behind it are
        // kept, for the teeth and the outline.
        const double front = std::ranges::min(ridge, {}, &vec3d::y).y;
        std::erase_if(ridge, [&](const vec3d& p) { return p.y > front + 12; });

        teeth::JawRoom room{.up = up, .scan = scan.get()};
        std::map<int, xPolyData*> fresh;
        const int right = upper ? 10 : 40, left = upper ? 20 : 30;
        // Gives 12, 11, 21, 22 for the upper jaw and 42, 41, 31, 32 for the lower one.
        for (const int number : {right + 2, right + 1, left + 1, left + 2}) {
            fresh[number] = (*teeth::FindLibraryTooth(number))->pontic.get();
            // How far the tooth's middle is from x = 0, at 8 or 5.5 mm a tooth: 42 gets -1.5 * 5.5
            // = -8.25, and 31 gets 2.75.
            const double aside = (number % 10 - 0.5) * (upper ? 8 : 5.5) * (number / 10 == right / 10 ? -1 : 1);
            const auto place = std::ranges::min_element(ridge, {}, [&](auto& p) { return std::abs(p.x - aside); });
            room.marks.push_back({number, *place});
        }
        const auto stood = teeth::StandInBite(fresh, room, nullptr);
        for (const teeth::RowTooth& tooth : *stood) {
            const teeth::ToothPose pose = tooth.pose.Moved(up * 7.);  // where the bite needs them
            // The mesh belongs to bodies; setup has a plain pointer to it, which stays good when
            // bodies grows, as only the smart pointers move.
            xPolyData* const body = bodies.emplace_back(teeth::PlacedTooth(fresh.at(tooth.number), pose)).get();
            // The same directions with axes of length 1, so without any scale of the pose, and the
            // origin at the centre of the tooth's hull.
            const teeth::ToothPose stands{normalized(pose.x), normalized(pose.y), normalized(pose.z),
                                          pose(tooth.hull->Centre())};
            setup.push_back({tooth.number, body, teeth::FindNeckLine(tooth.number, body, stands, nullptr, {}), up});
        }

        OutlineNeeds needs;
        needs.Up = up;
        needs.Arch = ridge;
        const auto curve = ProposeOutline(ground.get(), needs);
        for (const vec3d& p : *curve) outline.emplace_back(p);
    }

    // Bases are made on ground, the scan with its undercuts blocked out; the scan itself tells
    // whether they come off.
    xPolyDataPtr scan, ground;
    vec3d up;
    std::vector<xPolyDataPtr> bodies;
    std::vector<dentures::Tooth> setup;
    dentures::Curve outline;
};

}  // namespace

class DenturesOfJaw : public testing::TestWithParam<phantom::Jaw> {};

TEST_P(DenturesOfJaw, LieOnTheJawAndHoldTheTeeth) {
    const Case patient(GetParam());
    TDentureParams shape{.Offset = 0.1f, .Thickness = 2, .PerimeterThickness = 2};
    const auto base = dentures::MakeBase(patient.ground.get(), {{patient.outline}}, shape);
    ASSERT_TRUE(base) << base.error().text;
    ASSERT_TRUE(KeepOff(base->get(), patient.scan.get(), shape.Offset));
    const auto whole = dentures::AddGum(base->get(), patient.ground.get(), patient.setup, shape);
    ASSERT_TRUE(whole) << whole.error().text;
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(whole->get()));
    EXPECT_TRUE(ComesOff(**whole, patient.up, *patient.scan));
    EXPECT_GT((*whole)->ComputeVolume(), (*base)->ComputeVolume() * 1.02);
    for (const dentures::Tooth& tooth : patient.setup) {
        float farthest = 0;
        for (const vec3f& p : tooth.neck) farthest = std::max(farthest, Away(**whole, p));
        EXPECT_LT(farthest, 0.8f) << "from the gum to the neck of " << tooth.number;
    }

    const auto joined = dentures::Finish(whole->get(), patient.ground.get(), patient.setup, shape);
    ASSERT_TRUE(joined) << joined.error().text;
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(joined->base.get()));
    EXPECT_EQ(joined->base->GetNumberOfRegions(), 1);

    xPolyDataPtr lost = MakePolyData();
    lost->DeepCopy(patient.setup[0].body);
    // Moved by 20 mm, this tooth no longer meets the base. That must be an error which names it by
    // its number.
    for (vec3f& p : lost->Points()) p += vec3f(patient.up * 20.);
    lost->PointsModified();
    const dentures::Tooth far{77, lost.get(), {}, patient.up};
    const auto fault = dentures::Finish(whole->get(), patient.ground.get(), {&far, 1}, shape);
    ASSERT_FALSE(fault);
    EXPECT_NE(fault.error().text.find("77"), std::string::npos) << fault.error().text;

    // Or the surfaces of each material.
    const auto parts = dentures::Split(whole->get(), patient.ground.get(), patient.setup, patient.outline);
    ASSERT_TRUE(parts) << parts.error().text;
    EXPECT_EQ(parts->capMargins.size(), patient.setup.size());
    double teeth = 0;
    for (const dentures::Tooth& tooth : patient.setup) teeth += tooth.body->ComputeArea();
    // The surface of the base divides that of the teeth into caps and pockets, so that both
    // together have the area of the teeth.
    EXPECT_NEAR(parts->caps->ComputeArea() + parts->pockets->ComputeArea(), teeth, teeth * 0.01);
    // Pockets are left out here: they lie within the joined body and aren't part of its surface.
    const double all = parts->caps->ComputeArea() + parts->top->ComputeArea() + parts->bottom->ComputeArea();
    EXPECT_NEAR(all, joined->base->ComputeArea(), all * 0.01);
    EXPECT_LT(MeanAway(*parts->bottom, *patient.ground), 1);  // only its border leaves the jaw
    EXPECT_GT(MeanAway(*parts->top, *patient.ground), 1.5);
    // They become whole again.
    std::vector<xPolyDataPtr> caps, pockets;
    xMeshLibrary::ExtractMeshes(parts->caps.get(), caps, false);
    xMeshLibrary::ExtractMeshes(parts->pockets.get(), pockets, false);
    if (caps.size() == 1 && pockets.size() == 1) {  // one row of teeth that touch
        const auto row = dentures::CloseTooth(caps[0].get(), pockets[0].get());
        ASSERT_TRUE(row) << row.error().text;
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(row->get()));
    }

    shape.ToothReductionCoping = true;
    const auto apart = dentures::Finish(whole->get(), patient.ground.get(), patient.setup, shape);
    ASSERT_TRUE(apart) << apart.error().text;
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(apart->base.get()));
    std::vector<xPolyData*> own;
    for (const dentures::Tooth& tooth : patient.setup) own.push_back(tooth.body);
    const auto solid = dentures::ClosePockets(apart->base.get(), own, 2 * shape.TeethOffset);
    ASSERT_TRUE(solid) << solid.error().text;
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(solid->get()));
    // Filled pockets must give back about the body from before they were cut.
    EXPECT_NEAR((*solid)->ComputeVolume(), (*whole)->ComputeVolume(), (*whole)->ComputeVolume() * 0.03);
    EXPECT_LT(MeanAway(*dentures::TakeBottom(solid->get(), patient.up), *patient.ground), 0.6);
    constexpr float Voxel = 0.15f;
    for (const dentures::Tooth& tooth : patient.setup) {
        // Teeth without an entry in this map were left as they are, so their own body counts.
        const auto shortened = apart->teeth.find(tooth.number);
        xPolyData& body = shortened == apart->teeth.end() ? *tooth.body : *shortened->second;
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(&body));
        EXPECT_TRUE(ComesOff(body, patient.up, *apart->base)) << tooth.number;
        int held = 0;
        const auto points = apart->base->Points();
        for (std::size_t i = 0; i < points.size(); i += 5) {
            const vec3f& p = points[i];
            const float gap = Away(body, p);
            // Points farther off aren't part of this pocket. With a gap of 0.2 and a tolerance of
            // 0.15, those up to 0.35 mm away are looked at: they must stay more than 0.05 from the
            // tooth and 0.95 from the jaw.
            if (gap > shape.TeethOffset + Voxel) continue;
            EXPECT_GT(gap, shape.TeethOffset - Voxel) << tooth.number;
            EXPECT_GT(Away(*patient.ground, p), shape.MinDentureThickness + shape.Offset - Voxel) << tooth.number;
            ++held;
        }
        // Without this count the checks above would also pass where there is no pocket at all.
        EXPECT_GT(held, 40) << "places of the pocket of " << tooth.number;
    }
}

// Finishes the same tooth, lowered by 5 mm, without and with ToothHeelsOffset. At 0 it comes back
// shortened; at 1 it stays whole, and the base grows around its lower end.
TEST(Dentures, KeepBoughtTeethWholeAndCoverTheirHeels) {
    const Case patient(phantom::Jaw::Lower);
    TDentureParams shape{.Offset = 0.1f, .Thickness = 2, .PerimeterThickness = 2};
    const auto base = dentures::MakeBase(patient.ground.get(), {{patient.outline}}, shape);
    ASSERT_TRUE(base) << base.error().text;
    const dentures::Tooth& tooth = patient.setup[1];
    const xPolyDataPtr low = teeth::PlacedTooth(tooth.body, teeth::ToothPose().Moved(patient.up * -5.));
    const std::array<dentures::Tooth, 1> teeth{{{tooth.number, low.get(), {}, tooth.up}}};
    shape.ToothReductionCoping = true;
    const auto bare = dentures::Finish(base->get(), patient.ground.get(), teeth, shape);
    ASSERT_TRUE(bare) << bare.error().text;
    ASSERT_FALSE(bare->teeth.empty());
    shape.ToothHeelsOffset = 1;
    const auto covered = dentures::Finish(base->get(), patient.ground.get(), teeth, shape);
    ASSERT_TRUE(covered) << covered.error().text;
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(covered->base.get()));
    EXPECT_GT(covered->base->ComputeVolume(), bare->base->ComputeVolume() + 1);
    EXPECT_TRUE(covered->teeth.empty());
    const ml::vec3d heel = -patient.up;
    const vec3f lowest = std::ranges::max(low->Points(), {}, [&](const vec3f& p) { return dot(vec3d(p), heel); });
    EXPECT_NEAR(Away(*covered->base, lowest), shape.TeethOffset, 0.15);
    // Below the heel come 0.2 mm of gap and 1 mm of base, so the outer surface is expected near
    // 1.2 mm. The search begins at 0.5 to pass over the floor of the pocket.
    EXPECT_TRUE(covered->base->polygon_tree()->first_hit({vec3d(lowest), heel}, 0.5, 2)) << "it comes through";
}

TEST(Dentures, TeethStayAboveTheEdgeOfTheScan) {
    const Case patient(phantom::Jaw::Lower);
    // The scan ends right behind the front teeth, anywhere in space.
    const teeth::ToothPose there = teeth::Rotation({1, 2, 0.5}, 70, {}).Moved({120, -130, 95});
    const double front = std::ranges::min(patient.scan->Points(), {}, &vec3f::y).y;
    const dentures::Tooth& last = patient.setup.front();
    const vec3d middle(last.body->GetPointsCenter());
    std::vector<ml::triangle_ids> left;
    const std::vector<vec3f> points(patient.scan->Points().begin(), patient.scan->Points().end());
    // Keeps the jaw on one side of the tooth's middle only, so that a part of the tooth stands
    // where nothing was scanned.
    for (const auto& t : patient.scan->Triangles())
        if (std::ranges::all_of(t, [&](long long id) { return points[id].x > middle.x; })) left.push_back(t);
    ASSERT_LT(front, middle.y);
    const xPolyDataPtr part = teeth::PlacedTooth(MakeMesh(points, left).get(), there);
    const vec3d up = there.Turn(patient.up);
    const auto ground = BlockOutUndercuts(part.get(), up, {.Offset = 0, .Retention = 0});
    ASSERT_TRUE(ground);
    // Lowered by 10 mm, so that it reaches into the ridge and has to be shortened.
    const xPolyDataPtr body = teeth::PlacedTooth(last.body, there.Moved(up * -10.));
    const dentures::Tooth low{last.number, body.get(), {}, up};
    // The jaw is continued past the end of the scan first, as ShortenTeeth gets just this one mesh
    // to cut against.
    const auto whole = dentures::ContinueJaw(ground->get(), part.get(), up, {&low, 1});
    ASSERT_TRUE(whole && *whole);
    const TDentureParams shape;
    const auto cut = dentures::ShortenTeeth({&low, 1}, whole->get(), shape);
    ASSERT_TRUE(cut) << cut.error().text;
    ASSERT_TRUE(cut->count(last.number));
    // The ridge is about as high there as where its scan ends.
    const auto ridge = patient.scan->polygon_tree();
    int beyond = 0;
    for (const vec3f& p : cut->at(last.number)->Points()) {
        // Back in the pose of the full scan, whose ridge can be compared with where the shortened
        // scan has none.
        const vec3d at = there.Inverse()(vec3d(p));
        // The ray starts 30 mm above the point: a hit at 30 means level with the ridge, and one at
        // 29 means 1 mm below it, which is the limit.
        const auto hit = ridge->first_hit({at + vec3d(0, 0, 30), {0, 0, -1}});
        if (at.x > middle.x - 0.5 || !hit) continue;
        ++beyond;
        EXPECT_GT(hit.t, 29) << "it reaches into the gum beside the scan";
    }
    EXPECT_GT(beyond, 100);
}

TEST(CutFree, KeepsAGapToTheOtherJaw) {
    const auto base = MakeBall(40, 10), other = MakeBall(40, 10, {0, 0, 17});
    const auto cut = dentures::CutFree(base.get(), other.get(), 0.5f);
    ASSERT_TRUE(cut && *cut);
    float nearest = 100;
    for (const vec3f& p : (**cut)->Points()) nearest = std::min(nearest, Away(*other, p));
    EXPECT_NEAR(nearest, 0.5, 0.05);
    // What is already 0.5 mm away needs no cut for 0.3: the call succeeds but holds nothing.
    EXPECT_FALSE(*dentures::CutFree(cut->value().get(), other.get(), 0.3f));
}

INSTANTIATE_TEST_SUITE_P(Both, DenturesOfJaw, testing::Values(phantom::Jaw::Lower, phantom::Jaw::Upper));
