/*
 * Builds a stack of guides from a planned jaw and from simple blocks, and checks that the parts
 * come out closed, slide apart along the level's z and are refused with a telling message where
 * they don't fit. The planned cases follow one path: make a shell, split it into pieces, attach
 * the pins, then the connectors, and measure what results. Two helpers carry most of the geometric
 * checks: SeenFrom copies a body into a frame and can lift it there, and Shared measures how much
 * of it then overlaps another body. The blocks have sizes from which the expected volumes and
 * areas can be worked out by hand.
 */
#include <gtest/gtest.h>

#include "VexelCAD/library/margins/tests/stumps.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/models/OrientedBox.h"
#include "VexelCAD/library/stackedguides/CarriedProsthesis.h"
#include "VexelCAD/library/stackedguides/ConnectingCones.h"
#include "VexelCAD/library/stackedguides/GuideConnectors.h"
#include "VexelCAD/library/stackedguides/MarkLevel.h"
#include "VexelCAD/library/stackedguides/Piece.h"
#include "VexelCAD/library/stackedguides/RoundLowerEdge.h"
#include "VexelCAD/library/stackedguides/tests/planned.h"

using namespace stacked;

namespace {

/// As it is seen from a place, where flat sides lie along the axes: that spares the solid operations much.
xPolyDataPtr SeenFrom(const ml::frame& place, xPolyData* body, double up = 0) {
    // The copy is deep, so the piece under test stays where it is and can be looked at again with
    // another lift. `up` is added after the change of frame and so leads along the frame's z, not
    // the world's.
    auto moved = MakePolyData();
    moved->DeepCopy(body);
    for (ml::vec3f& p : moved->Points()) p = ml::vec3f(place.In(p) + ml::vec3d(0, 0, up));
    moved->PointsModified();
    return moved;
}

/// In mm3.
double Shared(xPolyDataPtr moved, xPolyData* other) {
    // The volume has to be read before the body is moved into the chain. What the subtraction
    // takes away is the overlap: 100 before and 97 after means 3 shared. If the subtraction fails,
    // the whole volume is returned, so that a check for 0 fails as well instead of passing
    // unnoticed.
    const double whole = moved->ComputeVolume();
    const auto rest = SolidChain(std::move(moved), 1, Job::Silent()).Subtract("", other).Take();
    EXPECT_TRUE(rest) << rest.error().text;
    return rest ? whole - (*rest)->ComputeVolume() : whole;
}

/// Beside the last molars, which leaves the pins free.
std::vector<PlacedConnector> Connectors(const PlannedJaw& patient, xPolyData* jaw, const GuideLevels& levels) {
    // A sleeve without room for a connector fails the test but is left out of the list, so that
    // the other one is still tried.
    std::vector<PlacedConnector> connectors;
    for (const std::size_t sleeve : {0, 3}) {
        const TBRGPluginConnectorParams sizes(TBRGPluginConnectorParams::Medium);
        const auto found = PlaceConnector(patient.Beside(sleeve), jaw, levels, sizes);
        EXPECT_TRUE(found);
        if (found) connectors.push_back({"Connector " + std::to_string(sleeve), sizes, *found});
    }
    return connectors;
}

}  // namespace

TEST(StackedGuide, ConnectorSlidesAndIsLockedByItsPin) {
    // The sizes are the values of the enum, 0 to 3, which also index the factors in the
    // constructor of the parameters.
    for (int size = 0; size < 4; ++size) {
        const TBRGPluginConnectorParams sizes{TBRGPluginConnectorParams::Size(size)};
        const auto made = xBRGPluginConnector::Make(sizes);
        ASSERT_TRUE(made) << size << made.error().text;
        // Make leaves the body uncut, so the slot and the pin's way are taken out here, as they
        // are in a finished guide.
        const auto socket = SolidChain(made->Body.get(), 2, Job::Silent())
                                .Subtract("", made->Slot.get())
                                .Subtract("", made->Pin.get())
                                .Take();
        ASSERT_TRUE(socket) << size;
        // Slot and pin together must not cut the block in two.
        EXPECT_EQ((*socket)->GetNumberOfRegions(), 1);
        // The frame's origin goes the opposite way, since looking from a place 1 mm lower makes
        // the part appear 1 mm higher.
        const auto moved = [&](const ml::vec3d& way) {
            return SeenFrom({-way, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, made->Top.get());
        };
        // The rail must clear its slot at rest and on its way out, not just in the final position.
        for (const double up : {0., 1., 4.}) EXPECT_NEAR(Shared(moved({0, 0, up}), socket->get()), 0, 1e-3);
        // y leads into the jaw, so this pulls the rail outwards, where the dovetail is narrower.
        EXPECT_GT(Shared(moved({0, -1, 0}), socket->get()), 1) << "nothing holds it sideways";
        // The top already has the pin's hole, so at rest the two don't meet. Lifted by 1 mm, the
        // hole no longer lies around the pin and the rail runs into it.
        EXPECT_GT(Shared(moved({0, 0, 1}), made->Pin.get()), 1) << "the pin doesn't lock it";
    }
}

TEST(StackedGuide, PiecesAreClosedAndKeepOffTheBase) {
    // With s as the root of one half the axes have length 1 and stand square to each other. The
    // level is tilted by 45 degrees and lies off the origin, so that a step that took the world's
    // z for the level's would show up below.
    const double s = std::sqrt(0.5);
    const PlannedJaw patient({{5, -9, 30}, {s, 0, s}, {0, -1, 0}, {s, 0, -s}});
    const GuideLevels levels{.Reduction = patient.level, .Base = -8, .Gap = 0.15};
    const auto shell = patient.MakeShell(-5);
    ASSERT_TRUE(shell) << shell.error().text;
    std::vector<ml::vec3d> arch;
    for (const Support& sleeve : patient.sleeves) arch.push_back(sleeve.Held.Sleeve.Origin);
    // The second body keeps a further 0.15 mm away, which is why it has to be the smaller one when
    // the volumes are compared below.
    const auto inside = MakeInside(arch, levels), rest = MakeInside(arch, levels, 0.15);
    ASSERT_TRUE(inside);
    ShellParts parts{shell->get(), patient.jaw.get(), inside.get(), rest.get(), {}};
    // The ways of the pins have to be known before the shell is split; the pins themselves are
    // attached afterwards.
    for (const Support& pin : patient.pins) parts.Pins.emplace_back(pin.Held.Sleeve.Origin, pin.Held.Sleeve.Direction);
    auto pieces = SplitShell(parts, levels);
    ASSERT_TRUE(pieces) << pieces.error().text;
    // The jaw is grown by 0.1 mm, and pins and connectors are fitted against this larger body
    // instead of the jaw itself.
    const auto room = Grow(patient.jaw.get(), 0.1f, Job::Silent(), 0.8);
    const Status held = AttachPins(*pieces, patient.pins, room->get(), levels);
    ASSERT_TRUE(held) << held.error().text;
    // The places are sought against the same grown jaw that the connectors are then attached with.
    const auto connectors = Connectors(patient, room->get(), levels);
    const auto joined = AttachConnectors(*pieces, connectors, patient.pins, room->get(), levels);
    ASSERT_TRUE(joined) << joined.error().text;
    EXPECT_EQ(joined->size(), connectors.size());
    EXPECT_LT(rest->ComputeVolume(), inside->ComputeVolume());
    const auto plate = MakeLayer(shell->get(), levels.Reduction, levels.Gap, levels.Carrier);
    // This comes after pins and connectors, because the sleeves have to respect the base in its
    // final shape.
    const auto platform = AttachSleeves(plate.get(), patient.sleeves, {}, pieces->Base.get(), levels.Carrier, levels);
    ASSERT_TRUE(platform) << platform.error().text;

    // The base stays at rest while the other pieces are lifted, so it is brought into the level's
    // frame once for the whole loop.
    const auto pinned = SeenFrom(levels.Reduction, pieces->Base.get());
    for (xPolyData* const piece :
         {pieces->PinGuide.get(), pieces->Platform.get(), pieces->Carrier.get(), platform->get()}) {
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(piece));
        EXPECT_EQ(piece->GetNumberOfRegions(), 1);
        EXPECT_GT(piece->ComputeVolume(), 50);
        // Besides the seat itself, two heights on the way up are tried, since a piece can fit at
        // rest and still catch on the base when it is taken off.
        for (const double up : {0., 1., 6.})
            EXPECT_NEAR(Shared(SeenFrom(levels.Reduction, piece, up), pinned.get()), 0, 0.01) << up;
        EXPECT_LT(FindCaught(piece, pieces->Base.get(), levels.Reduction.z), 0.1);
        EXPECT_LT(FindTight(piece, pieces->Base.get(), levels.Reduction.z, 0.08), 0.1);
    }
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(pieces->Base.get()));
    EXPECT_EQ(pieces->Base->GetNumberOfRegions(), 1);
    const auto base = pieces->Base->polygon_tree();
    // A ray along the pin's axis, from 1 mm before the sleeve's origin to 12 mm behind it, must
    // meet no face of the base; otherwise something closes the way of the pin.
    for (const Support& pin : patient.pins)
        EXPECT_FALSE(base->first_hit({pin.Held.Sleeve.Origin, pin.Held.Sleeve.Direction}, -1, 12));

    // The connector is moved right onto the first pin. It has to be refused, and the message must
    // name what is in the way.
    PlacedConnector before = connectors.front();
    before.Place.origin = patient.pins.front().Held.Sleeve.Origin;
    const auto blocked = AttachConnectors(*pieces, {before}, patient.pins, room->get(), levels);
    ASSERT_FALSE(blocked);
    EXPECT_NE(blocked.error().text.find("Pin"), std::string::npos) << blocked.error().text;
}

TEST(StackedGuide, TellsThinWalls) {
    // The wedge grows from 0.1 to 2 mm over a length of 20 mm. It is thinner than 0.5 mm over (0.5
    // - 0.1) / 1.9 of that length, which gives the share of 0.21 expected below.
    const auto wedge = MakeBlock(
        {{{0, 0, 0}, {20, 0, 0}, {20, 10, 0}, {0, 10, 0}, {0, 0, 0.1f}, {20, 0, 2}, {20, 10, 2}, {0, 10, 0.1f}}});
    EXPECT_NEAR(FindThin(wedge.get(), 0.5), 0.21, 0.05);
}

TEST(StackedGuide, KeepsTheOuterWallAndRefusesAGuideInTwo) {
    const PlannedJaw patient;
    const GuideLevels levels{.Reduction = patient.level, .Base = -4, .Gap = 0.15};
    const auto shell = patient.MakeShell(-5);
    ASSERT_TRUE(shell) << shell.error().text;
    // Here the shell is split without the two inside bodies, which are left null.
    ShellParts parts{shell->get(), patient.jaw.get(), nullptr, nullptr, {}};
    for (const Support& pin : patient.pins) parts.Pins.emplace_back(pin.Held.Sleeve.Origin, pin.Held.Sleeve.Direction);
    const auto whole = SplitShell(parts, levels);
    ASSERT_TRUE(whole) << whole.error().text;
    EXPECT_EQ(whole->Base->GetNumberOfRegions(), 1);
    const auto rounded = RoundLowerEdge(whole->Base.get(), levels);
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(rounded.get()));
    // The rounded edge comes back as a new body, so the base is still there to compare with. The
    // lower limit shows that something was rounded, the upper one that no more than the edge went.
    const double taken = whole->Base->ComputeVolume() - rounded->ComputeVolume();
    EXPECT_GT(taken, 0.5) << "its edge is still sharp";
    EXPECT_LT(taken, 15);

    // A slab 3 mm thick and far larger than the shell in the other two directions, so that it cuts
    // right through.
    const auto gap =
        MakeBoxes({{{12, -100, -100}, {15, 100, 100}}}, {patient.level.x, patient.level.y, patient.level.z});
    const auto parted = SolidChain(shell->get(), 1, Job::Silent()).Subtract("Gap", gap.get()).Take();
    ASSERT_TRUE(parted);
    // The parts refer to the shell by a plain pointer, so the parted body has to live until the
    // split is done.
    parts.Shell = parted->get();
    // The cut shell would give a base in two pieces. The split must fail and name the base rather
    // than drop one of them.
    const auto refused = SplitShell(parts, levels);
    ASSERT_FALSE(refused);
    EXPECT_NE(refused.error().text.find("Fixation Base"), std::string::npos) << refused.error().text;
}

TEST(StackedGuide, JoiningReopensTheWaysAndTellsWhatDoesNotFit) {
    const std::array<ml::vec3d, 3> axes{{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};
    const auto plate = MakeBoxes({{{-10, -10, 0}, {10, 10, 5}}}, axes);
    // The text sinks 1 mm into the plate and stands 1 mm out of it, right over the bore. The far
    // block begins 10 mm beside the plate, and the slit runs through its whole length and height.
    const auto text = MakeBoxes({{{-2, -2, 4}, {2, 2, 6}}}, axes), far = MakeBoxes({{{20, 0, 0}, {21, 1, 1}}}, axes),
               slit = MakeBoxes({{{3, -20, -5}, {4, 20, 9}}}, axes);
    const GuideSleeve sleeve{{0, 0, 5}, {0, 0, -1}, {1, 0, 0}, 4, 5};
    // A cylinder of radius 1.5 that reaches beyond the plate on both sides; `off` shifts it along
    // x.
    const auto bore = [&](double off) {
        return bars::Revolve({{0, -9}, {1.5, -9}, {1.5, 9}, {0, 9}}, ml::frame::upright({off, 0, 0}, {0, 0, 1}));
    };
    const auto hole = bore(0), moved = bore(0.1);
    // The text would close the bore, so the ways have to be cut after the bodies are joined.
    const auto joined = JoinPiece(plate.get(), "guide", {{"text", text.get()}}, {{"pin", hole.get()}});
    ASSERT_TRUE(joined) << joined.error().text;
    const SleeveFit fit = FindFit(joined->get(), sleeve, {hole.get()});
    EXPECT_TRUE(fit.Free && fit.Held);
    // Moved by just 0.1 mm, the cylinder already stands in the wall of the bore that was cut for
    // the old place.
    EXPECT_FALSE(FindFit(joined->get(), sleeve, {moved.get()}).Free) << "the sleeve stands elsewhere now";
    EXPECT_FALSE(FindFit(plate.get(), sleeve, {hole.get()}).Held);
    // First a body that doesn't touch the plate, with a harmless bore; then a text that fits, with
    // a slit that parts the plate. The message has to name the one at fault in either case.
    for (const auto& [added, way, named] :
         {std::tuple(far.get(), hole.get(), "far"), {text.get(), slit.get(), "slit"}}) {
        const auto refused = JoinPiece(plate.get(), "guide", {{"far", added}}, {{"slit", way}});
        ASSERT_FALSE(refused);
        EXPECT_NE(refused.error().text.find(named), std::string::npos) << refused.error().text;
    }

    // A flange beneath an edge is caught when it is lifted, wherever the edge leans over it.
    const auto edge = MakeBoxes({{{9, -10, 5.5}, {12, 10, 7}}}, axes);
    // The edge leans over a strip 1 mm wide and 20 mm long. Caught are that strip's upper and
    // lower face, 20 mm2 each, the two narrow sides of 1 x 5 and the end face of 20 x 5, together
    // 150 mm2.
    EXPECT_NEAR(FindCaught(plate.get(), edge.get(), {0, 0, 1}), 2 * 20 + 2 * 5 + 20 * 5, 8);
    // Nothing lies above the edge, so lifting that one instead catches nothing.
    EXPECT_EQ(FindCaught(edge.get(), plate.get(), {0, 0, 1}), 0);
    // At 0.03 mm the sides hardly count, which leaves the upper and lower face of the strip.
    const auto lip = MakeBoxes({{{-10, -10, 5}, {10, 10, 5.03}}}, axes);
    EXPECT_NEAR(FindCaught(lip.get(), edge.get(), {0, 0, 1}), 2 * 20, 8) << "thin ones are caught, too";
}

TEST(StackedGuide, FreeWaysAreNotCutAgain) {
    // Off the axes the coordinates are rounded, which makes faces that should coincide differ
    // slightly.
    const ml::frame tilted = ml::frame::upright({3, -7, 11}, normalized(ml::vec3d(0.2, -0.13, 1)));
    auto made = xBRGPluginConnector::Make(TBRGPluginConnectorParams(TBRGPluginConnectorParams::Medium));
    ASSERT_TRUE(made) << made.error().text;
    made->MoveTo(tilted);
    const std::vector<NamedBody> ways{{"slot", made->Slot.get()}, {"pin", made->Pin.get()}};
    const auto cut = JoinPiece(made->Body.get(), "base", {}, ways);
    ASSERT_TRUE(cut) << cut.error().text;
    EXPECT_LT((*cut)->ComputeVolume(), made->Body->ComputeVolume() - 1);
    // The ways are free by now. The points are compared exactly, not within a tolerance, because
    // joining again must leave the mesh as it is.
    const auto again = JoinPiece(cut->get(), "base", {}, ways);
    ASSERT_TRUE(again) << again.error().text;
    EXPECT_TRUE(std::ranges::equal((*again)->Points(), (*cut)->Points()));
}

TEST(StackedGuide, ConesHoldTheProsthesisOnTheCarrier) {
    const ml::frame level{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    const GuideLevels levels{.Reduction = level, .Carrier = 3};
    const auto block = [&](double low, double high) {
        return MakeBoxes({{{-10, -5, low}, {10, 5, high}}}, {level.x, level.y, level.z});
    };
    // The blocks overlap by 1 mm over 20 x 10 mm, so of the prosthesis' 2000 mm3 the carrier takes
    // 200.
    xPolyDataPtr carrier = block(0, 3), prosthesis = block(2, 12);  // which reaches into the guide
    ConnectingCone cone{"Cone 1", {4, 0, 3}, {}};
    const Status done = AttachCones(carrier, prosthesis, {cone}, 0.2, levels);
    ASSERT_TRUE(done) << done.error().text;
    // The carrier gains one truncated cone: 6 mm high with radii of 2 and 1.5, so pi * 6 / 3 * (4
    // + 3 + 2.25), about 58 mm3, on top of its 600.
    EXPECT_NEAR(carrier->ComputeVolume(), 600 + M_PI * 6 / 3 * (4 + 3 + 2.25), 2);
    // 1800 mm3 remain without the overlap, and the hole for the cone has to take at least 50 more.
    EXPECT_LT(prosthesis->ComputeVolume(), 1800 - 50);
    for (const double up : {0., 1., 5.})
        EXPECT_NEAR(Shared(SeenFrom(level, prosthesis.get(), up), carrier.get()), 0, 1e-3);
    // The blocks end at x = 10, so this cone meets neither of them, and the message has to tell
    // which cone it was.
    cone.Place.x = 30;
    const Status far = AttachCones(carrier, prosthesis, {cone}, 0.2, levels);
    ASSERT_FALSE(far);
    EXPECT_NE(far.error().text.find("Cone 1"), std::string::npos);
}

TEST(StackedGuide, OpenProsthesisIsLengthenedToTheCarrier) {
    const auto wax = ToMesh(phantom::Head().Waxup({.teeth = {43, 42, 41, 31, 32, 33}, .open = true}));
    // A reference into the mesh, not a copy: lowering it below changes the wax-up itself.
    ml::vec3f& corner = *std::ranges::min_element(wax->Points(), {}, &ml::vec3f::z);
    const double lowest = corner.z -= 2;  // a border is ragged
    // The level lies 8 mm below the lowest point and the carrier reaches 3 mm above the level, so
    // the prosthesis has to grow down by 5 mm to stand on it.
    const GuideLevels levels{.Reduction = {{0, 0, lowest - 8}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, .Carrier = 3};
    ASSERT_TRUE(NeedsBorder(wax.get(), levels));
    const auto standing = StandOnCarrier(wax.get(), levels);
    ASSERT_TRUE(standing) << standing.error().text;
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(standing->get()));
    double foot = 1000;
    for (const ml::vec3f& p : (*standing)->Points()) foot = std::min<double>(foot, p.z);
    EXPECT_NEAR(foot, lowest - 5, 1e-3);
}

TEST(StackedGuide, PrintedBoneShowsWhereItIsTakenAway) {
    const ml::frame level{{}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    // Half the bone's width and the depth of the mark expected in it. The mark gets shallower with
    // the bone, from 1 mm in a wide one to 0.5 mm at a width of 1.4 mm, and is left out at 0.4 mm.
    for (const auto& [half, depth] : {std::pair(8., 1.), {0.7, 0.5}, {0.2, 0.}}) {  // which would part the last one
        const auto bone = MakeBoxes({{{-half, -10, -12}, {half, 10, 12}}}, {level.x, level.y, level.z});
        const auto marked = MarkLevel(bone.get(), level);
        ASSERT_TRUE(marked) << marked.error().text;
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(marked->get()));
        EXPECT_EQ((*marked)->GetNumberOfRegions(), 1);
        // Where the surface lies in x at that height: a ray comes in from x = 50, and a hit after
        // 42 mm means a wall at 8.
        const auto wall = [&](double height) {
            return 50 - (*marked)->polygon_tree()->first_hit({ml::vec3d(50, 0.3, height), ml::vec3d(-1, 0, 0)}).t;
        };
        EXPECT_NEAR(half - wall(0.1), depth, 0.1);
        // The mark must stay narrow: 0.7 mm above and below the level the wall is where it was.
        for (const double beside : {-0.7, 0.7}) EXPECT_NEAR(wall(beside), half, 1e-3);
    }
}
