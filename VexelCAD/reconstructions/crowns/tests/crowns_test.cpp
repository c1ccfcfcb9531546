/*
 * Runs the crown steps on small made-up bodies such as balls, stumps and a cube, and checks what
 * they leave in a CrownDesign. A typical test fills the design by hand with teeth, margins and
 * meshes that are stored under a role and a tooth number. It then calls steps that change the
 * design in place and return a status; some are made first by a function that takes their
 * parameters. Results are read back from the meshes, remarks, question and maps of the same
 * design, so the steps within a test build on each other and their order matters.
 */
#include <gtest/gtest.h>

#include <vtkNew.h>
#include <vtkTransform.h>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/boolean/SelfIntersection.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/bottoms/tests/stump.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/holes/RemoveComponents.h"
#include "VexelCAD/library/margins/tests/stumps.h"
#include "VexelCAD/library/teeth/LibraryTooth.h"
#include "VexelCAD/library/tests/shapes.h"
#include "VexelCAD/reconstructions/crowns/Attachments.h"
#include "VexelCAD/reconstructions/crowns/ChooseTeeth.h"
#include "VexelCAD/reconstructions/crowns/ConfirmJoining.h"
#include "VexelCAD/reconstructions/crowns/ConstructionInfo.h"
#include "VexelCAD/reconstructions/crowns/CrownShapes.h"
#include "VexelCAD/reconstructions/crowns/InsideParts.h"
#include "VexelCAD/reconstructions/crowns/NaturalTooth.h"
#include "VexelCAD/reconstructions/crowns/OverpressSteps.h"
#include "VexelCAD/reconstructions/crowns/ShrinkSteps.h"

using namespace CrownWorkflow;

namespace {

/// A prepared tooth that leans over.
void AddStump(CrownDesign& design, int tooth, double degrees, double place) {
    // VTK puts each new operation before the earlier ones, so a point is first turned about the y
    // axis at the origin and then shifted. With 10 degrees and -8, the margin point (4, 0, 0)
    // becomes about (-4.06, 0, -0.69). In the other order the shift would be turned too.
    vtkNew<vtkTransform> there;
    there->Translate(place, 0, 0);
    there->RotateY(degrees);
    xPolyDataPtr stump = Stump().Scan(0.2);
    stump->TransformPoints(there, false);
    design.teeth[tooth] = {};
    // Three points are half a circle of radius 4. They go through the same transform as the scan,
    // so both lean alike.
    design.margins[tooth] = {.tooth = tooth, .points = {{4, 0, 0}, {0, 4, 0}, {-4, 0, 0}}};
    for (ml::vec3f& p : design.margins[tooth].points) there->TransformPoint(p.data(), p.data());
    design.Set(Prepared, tooth, std::move(stump));
}

}  // namespace

TEST(ConstructionInfo, TellsThePartnerWhatToMillOfWhat) {
    CrownDesign design;
    AddStump(design, 35, 0, 0);
    // The document is made anew at each call, so every expectation sees the design as it is by
    // then. An element that is absent reads as "nothing", which differs from one that is there but
    // empty.
    const auto says = [&](const QString& name) {
        QDomDocument read;
        read.setContent(MakeConstructionInfo(design, 35, "35.stl"));
        const QDomNodeList found = read.elementsByTagName(name);
        return found.isEmpty() ? "nothing" : found.at(0).toElement().text().toStdString();
    };
    EXPECT_EQ(says("PartName"), "Tooth 35 (Anatomic crown) - 35");
    EXPECT_EQ(says("Material"), "nothing") << "none was chosen";
    design.material.MaterialId = 1;
    design.material.MaterialType = "Zirconia";
    // An entry for the tooth in copings is what changes the part's name from the anatomic crown to
    // the coping.
    design.copings[35] = 1;
    EXPECT_EQ(says("Material"), "Zirconia");
    EXPECT_EQ(says("PartName"), "Tooth 35 (Offset coping) - Restoration");
}

TEST(ConstructionInfo, HasASecondFormatWithPlacesInOneLine) {
    CrownDesign design;
    AddStump(design, 35, 0, 0);
    QDomDocument read;
    read.setContent(MakeConstructionInfo(design, 35, "35.stl", ConstructionFormat::HyperDENT));
    const QDomElement part = read.documentElement(), teeth = part.firstChildElement("Teeth");
    EXPECT_EQ(part.tagName().toStdString(), "Part");
    EXPECT_EQ(part.firstChildElement("Restoration").attribute("type").toStdString(), "crown_bridge");
    // The first child is taken whatever its tag is, so the direction has to stay in front of the
    // teeth.
    EXPECT_EQ(teeth.firstChildElement().text().toStdString(), "0 0 1") << "the lower jaw's main direction";
    const QDomElement margin = teeth.firstChildElement("Tooth").firstChildElement("Margin");
    EXPECT_EQ(margin.attribute("type").toStdString(), "Coping");
    // The stump was neither turned nor shifted, so the first margin point is still (4, 0, 0), and
    // it is written as one text instead of three elements.
    EXPECT_EQ(margin.firstChildElement("Points").firstChildElement("P").text().toStdString(), "4 0 0");
    EXPECT_TRUE(read.elementsByTagName("Parameter").isEmpty());
}

TEST(ConstructionInfo, TellsWhereALayerEndsAndWhereItsScrewGoesThrough) {
    CrownDesign design;
    AddStump(design, 35, 0, 0);
    // The layer is what a ball of radius 5 keeps outside one of radius 4. The channel has radius 1
    // and is stretched to reach from z = -9 to 9, so it goes right through the layer's top.
    const xPolyDataPtr framework = MakeBall(60, 4), channel = MakeBall(40, 1), below = MakeCube();
    for (vec3f& p : channel->Points()) p.z *= 9;
    // Coordinates from 0 to 1 become -10 to 10 sideways and -10.1 to -0.1 in height. This cuts the
    // lower part off, so that the layer ends in an edge just below z = 0.
    for (vec3f& p : below->Points()) p = {20 * p.x - 10, 20 * p.y - 10, 10 * p.z - 10.1f};
    for (const bool screwed : {false, true}) {
        // Without a screw the chain gets a null body and still has to yield a layer. The second
        // round replaces the layer of the first in the same design.
        auto layer = SolidChain(MakeBall(60, 5), 3, Job::Silent())
                         .Subtract("below", below.get())
                         .Subtract("framework", framework.get())
                         .Subtract("screw", screwed ? channel.get() : nullptr)
                         .Take();
        ASSERT_TRUE(layer) << layer.error().text;
        design.Set(Overpress::Layer, 35, std::move(*layer));
        design.Set(Overpress::BlockoutSurface, 35, MakeBall(60, 4));
        const QByteArray told = MakeConstructionInfo(design, 35, "35.stl");
        EXPECT_TRUE(told.contains("<MarginOverpress>"));
        // The inner margin belongs to the hole that the channel leaves in the layer, so it may
        // appear in the second round only.
        EXPECT_EQ(told.contains("<InnerMarginOverpress>"), screwed);
    }
}

TEST(Crowns, TakeOverTheAttachmentsThatTouchThem) {
    CrownDesign design;
    AddStump(design, 35, 0, 0);
    design.Set(Finished, 35, MakeBall(60, 5));
    // Two overlapping balls are put into one mesh without being united, so their surfaces cross.
    // The crown must still come out without self-intersections after such a body is joined to it.
    const auto add = [&](float height) {
        const xPolyDataPtr ball = MakeBall(40, 1, {0, 0, height}), beside = MakeBall(40, 0.8f, {0.5f, 0, height});
        MeshPtr both(MakePolyData());  // as some libraries have them
        xMeshLibrary::MergePolys({ball.get(), beside.get()}, both.get(), true, false);
        return AddAttachment(design.jaw, {{}, both, {}, {}})(design, Job::Silent());
    };
    // The crown's ball ends at z = 5. The first attachment spans 4 to 6 and touches it, the second
    // spans 8 to 10 and doesn't. They get the numbers 1 and 2, which the report names below.
    ASSERT_TRUE(add(5) && add(9));
    for (int i = 0; i < 20; ++i) {
        ASSERT_TRUE(add(9)) << "numbers of those that were deleted are free again";
        // The highest number belongs to the attachment that was just added. The loop erases
        // nothing but its mesh, and a later one has to find a number all the same.
        design.meshes.erase({Attachment, design.attachments.rbegin()->first});
    }
    const auto open = AddAttachment(design.jaw, {{}, MeshPtr(Stump().Scan(0.5)), {}, {}})(design, Job::Silent());
    EXPECT_FALSE(open) << "only closed bodies can be joined";
    const auto report = std::make_shared<AttachmentReport>();
    ASSERT_TRUE(SubtractAttachments(design.jaw, 0.1f, report)(design, Job::Silent()));
    EXPECT_EQ(report->cut, QStringList("1"));
    EXPECT_EQ(report->apart, QStringList("2"));
    // The joined ball has its centre at 5 and a radius of 1, so the top is at 6. The crown alone
    // would end at 5.
    EXPECT_NEAR(design.Mesh(Finished, 35)->GetBounds()[5], 6, 0.02);
    EXPECT_FALSE(xMeshLibrary::IsSelfIntersecting(design.Mesh(Finished, 35)));
    // An attachment that was joined is used up, while the one that stayed apart is kept. That one
    // is why NeedNoAttachments refuses until the rest is removed.
    EXPECT_FALSE(design.Mesh(Attachment, 1));
    EXPECT_TRUE(design.Mesh(Attachment, 2));
    EXPECT_TRUE(MakeConstructionInfo(design, 35, "35.stl").contains("<ExternalCurve>"));
    EXPECT_FALSE(NeedNoAttachments(design, Job::Silent()));
    ASSERT_TRUE(RemoveAttachments(design.jaw)(design, Job::Silent()));
    EXPECT_TRUE(NeedNoAttachments(design, Job::Silent()));
}

TEST(Crowns, BeginWithAScanForEachTooth) {
    const MeshPtr lower(MakeBall(4)), upper(MakeBall(5));
    const std::map<int, Tooth> both{{16, {}}, {36, {}}};
    // A design without teeth is refused even when both scans are there.
    EXPECT_FALSE(Begin({"", {}, lower, upper}));
    // Tooth 16 is in the upper jaw, whose scan is missing here, so the refusal has to name it and
    // not 36.
    const auto refused = Begin({"", both, lower, nullptr});
    ASSERT_FALSE(refused);
    EXPECT_NE(refused.error().text.find("16"), std::string::npos);

    const auto begun = Begin({"", both, lower, upper});
    ASSERT_TRUE(begun);
    ASSERT_EQ(begun->size(), 2u);
    // Teeth of both jaws make one design for each jaw. The loop asks each for its jaw and so
    // doesn't rely on their order.
    for (const CrownDesign& design : *begun) {
        const bool isUpper = design.jaw == xDocument::Maxilla;
        EXPECT_EQ(design.teeth.begin()->first, isUpper ? 16 : 36);
        // Pointers are compared, so the design has to share the given scan and not copy it. Each
        // jaw's model is the other one's antagonist.
        EXPECT_EQ(design.Mesh(Roles::Model), (isUpper ? upper : lower).get());
        EXPECT_EQ(design.Mesh(Antagonist), (isUpper ? lower : upper).get());
    }
}

TEST(Crowns, RefuseAShapeThatLiesElsewhere) {
    CrownDesign design;
    design.teeth[35] = {};
    xMarginLine line;
    line.tooth = 35;
    line.direction = {0, 0, 1};
    line.points = {{4, 0, 0}, {0, 4, 0}, {-4, 0, 0}, {0, -4, 0}};
    ASSERT_TRUE(SetMargin(line)(design, Job::Silent()));
    const auto replace = [&](const ml::vec3f& centre) {
        return ReplaceCrown(35, MeshPtr(MakeBall(6, 4, centre)))(design, Job::Silent());
    };
    // The margin is a circle of radius 4 around the origin, so a shape whose centre is 20 to the
    // side can't belong to it.
    const Status refused = replace({20, 0, 4});
    ASSERT_FALSE(refused);
    EXPECT_NE(refused.error().text.find("35"), std::string::npos);
    ASSERT_TRUE(replace({1, 0, 4}));
    // Now there is a crown in whose place it can stand.
    ASSERT_TRUE(replace({20, 5, 9}));
    // The second shape came from (20, 5, 9) but was moved to where the first crown stood, so the
    // centre is still the first one's.
    EXPECT_LT(ml::distance(ml::vec3f(design.Mesh(Crown, 35)->GetPointsCenter()), {1, 0, 4}), 0.01f);
}

TEST(Crowns, AreMirroredIntoTheOtherSide) {
    const xPolyDataPtr right = MakeBall(12, 4, {-20, 3, 5}), left = MakeBall(6, 4, {21, 0, 4});
    // Point 0 now sticks out by 6 from the centre, where the rest of the ball has 4. It is found
    // again by its index, so mirroring has to keep the order of the points.
    right->Points()[0] = {-26, 3, 5};  // a cusp on the cheek's side
    const MeshPtr mirrored = Mirrored(*right, {0.3f, 0, 1}, *left, {-0.3f, 0, 1});
    // A reflection turns triangles inside out. Unless their corners are reordered too, the volume
    // comes out negative.
    EXPECT_GT(mirrored->ComputeVolume(), 0);
    const ml::vec3f cusp = mirrored->Points()[0], middle(mirrored->GetPointsCenter());
    // The cusp pointed to -x on the right side, so it has to point to +x on the left.
    EXPECT_GT(cusp.x - middle.x, 5);
    // The two directions are mirror images of each other, so nothing is left to tilt. A tilt by
    // the 16.7 degrees of one of them would move the cusp by about 6 * sin(16.7°) = 1.7 in height.
    EXPECT_LT(std::abs(cusp.z - middle.z), 0.6f) << "it is tilted";
    EXPECT_LT(std::abs(middle.x - 21), 1.5f);

    // A scan shows more of a natural tooth than its crown covers.
    const xPolyDataPtr tooth = MakeBall(12, 4, {-20, 3, 5}), standing = MakeBall(12, 4, {21, 3, 5});
    // The lower half goes 6 deeper, so this tooth spans z = -5 to 9 while the standing one spans 1
    // to 9. Their middles differ in height though neither leans.
    for (ml::vec3f& p : tooth->Points())
        if (p.z < 5) p.z -= 6;
    const MeshPtr natural = Mirrored(*tooth, {}, *standing, {0, 0, 1});
    // In an upright tooth the lowest and the highest point have the same x. Over a height of 14, a
    // lean of one degree would already part them by about 0.24.
    const auto [low, high] = std::ranges::minmax(natural->Points(), {}, &ml::vec3f::z);
    EXPECT_NEAR(low.x, high.x, 0.2) << "it is tilted";
}

TEST(Crowns, TakeOnlyTeethThatCanBeMade) {
    CrownDesign design;
    design.jaw = xDocument::Mandible;
    for (const int tooth : {35, 37}) design.teeth[tooth] = {};
    // The change is tried on a copy that replaces the design only on success, so a refused step
    // can't influence the next expectation.
    const auto set = [&](int tooth, std::optional<Tooth> kind) {
        CrownDesign changed = design;
        if (!SetTooth(tooth, kind)(changed, Job::Silent())) return false;
        design = changed;
        return true;
    };
    // A pontic needs a tooth on either side that carries it. 36 has 35 and 37, but 37 would be the
    // end of the row, and taking 37 away would leave 36 hanging.
    EXPECT_TRUE(set(36, Tooth{Tooth::Type::Pontic}));
    EXPECT_FALSE(set(37, Tooth{Tooth::Type::Pontic}));
    EXPECT_FALSE(set(37, {}));
    EXPECT_TRUE(set(16, Tooth{}));  // of the other jaw
    // Tooth 16 was accepted above, yet it isn't listed, as only teeth of the design's own jaw are.
    // They come in the order of the arch, from the back to the front.
    EXPECT_EQ(design.Restored(), (std::vector{37, 36, 35}));
}

TEST(Crowns, ForgetAnInsideThatAnotherDirectionNeedsAnew) {
    CrownDesign design;
    for (const int tooth : {35, 37}) {
        design.teeth[tooth] = {};
        design.Set(Bottom, tooth, MakeBall(4));
        design.bottoms[tooth] = {};
    }
    // Only 37 gets the new direction. Its inside was made for the old one, so the mesh and its
    // parameters both go, while 35 keeps its own.
    ASSERT_TRUE(SetDirection({0, 0, 1}, {37})(design, Job::Silent()));
    EXPECT_TRUE(design.Mesh(Bottom, 35));
    EXPECT_FALSE(design.Mesh(Bottom, 37));
    EXPECT_FALSE(design.bottoms.count(37));
}

TEST(Crowns, LoseInsidesThatTheirMaterialForbids) {
    CrownDesign design;
    for (const int tooth : {35, 37}) {
        design.teeth[tooth] = {};
        design.Set(Bottom, tooth, MakeBall(4));
        // 0.03 lies below the 0.05 that the material asks for, and 0.06 doesn't. So 35 loses its
        // inside and gets 0.05 as its offset, and 37 stays as it is.
        design.bottoms[tooth].Offset = tooth == 35 ? 0.03f : 0.06f;
    }
    TProductionCenterMaterial material;
    material.MaterialId = 1;
    material.Gap = {0.05f, 0.1f, 0.05f};
    ASSERT_TRUE(SetMaterial(material)(design, Job::Silent()));
    EXPECT_FALSE(design.Mesh(Bottom, 35));
    EXPECT_FLOAT_EQ(design.BottomOf(35).Offset, 0.05f);
    EXPECT_TRUE(design.Mesh(Bottom, 37));
}

TEST(Crowns, BecomeOneBodyWhereTheyTouch) {
    CrownDesign design;
    float place = 0;
    for (const int tooth : {35, 36, 37}) {
        design.teeth[tooth] = {};
        design.Set(Whole, tooth, MakeBall(30, 4, {place, 0, 0}));
        // The centres are at 0, 7.8 and 16.8. With a radius of 4, the first two balls overlap by
        // 0.2 and the last two are 1 apart.
        place += tooth == 35 ? 7.8f : 9;
    }
    ASSERT_TRUE(JoinTouching(design, Job::Silent()));
    EXPECT_EQ(design.TeethOf(35), (std::vector{36, 35}));
    // The joined body is kept under the lowest of its numbers. The other tooth has no finished
    // mesh of its own, so code that looks for one has to go through TeethOf.
    EXPECT_TRUE(design.Mesh(Finished, 35));
    EXPECT_FALSE(design.Mesh(Finished, 36));
    EXPECT_TRUE(design.Mesh(Finished, 37));
    EXPECT_TRUE(design.remarks.startsWith("35-36") && design.remarks.contains("2.")) << design.remarks.toStdString();
}

TEST(Crowns, BecomeOneBodyWithoutAPonticOnlyWhenTheUserAgrees) {
    CrownDesign design;
    for (const int tooth : {34, 35, 36, 37}) {
        design.teeth[tooth] = {tooth == 35 ? Tooth::Type::Pontic : Tooth::Type::Crown};
        // The centres are at 0, 7.8, 15.6 and 23.1, so every pair of neighbours overlaps. 34 to 36
        // belong together through the pontic 35, but 36 and 37 only happen to touch, so just these
        // two are asked about.
        design.Set(Whole, tooth, MakeBall(30, 4, {(tooth == 37 ? 7.7f : 7.8f) * static_cast<float>(tooth - 34), 0, 0}));
    }
    ASSERT_FALSE(ConfirmJoining(design, Job::Silent()));
    EXPECT_NE(design.question.find(": 36-37."), std::string::npos) << design.question;
    // Consent is stored as the text of the question, so it holds for exactly the teeth that were
    // named in it.
    design.agreed.insert(design.question);
    EXPECT_TRUE(ConfirmJoining(design, Job::Silent()));

    design.agreed.clear();
    // At 24 the last ball is 8.4 from its neighbour, more than the 8 of two radii. Nothing touches
    // without a pontic any more, so the step passes without consent.
    design.Set(Whole, 37, MakeBall(30, 4, {24, 0, 0}));
    EXPECT_TRUE(ConfirmJoining(design, Job::Silent()));
}

TEST(Crowns, ThatWereToBeJoinedAreNamedWhenTheyStayApart) {
    CrownDesign design;
    for (const int tooth : {34, 35, 36, 37}) {
        design.teeth[tooth] = {};
        design.margins[tooth].direction = {0, 0, 1};
        // The centres are 8.1 apart, so each pair has a gap of 0.1 that only a connector can
        // bridge.
        design.Set(Whole, tooth, MakeBall(30, 4, {8.1f * static_cast<float>(tooth - 34), 0, 0}));
    }
    // The inside leaves 0.05 of wall at 36, so both of its connectors fail while 34 and 35 are
    // joined. CreateBridges succeeds nevertheless, and FindPartings is what tells about the rest.
    design.Set(Bottom, 36, MakeBall(30, 3.95f, {16.2f, 0, 0}));  // leaves no wall that could hold a connector
    ASSERT_TRUE(FindConnectors(design, Job::Silent()));
    ASSERT_TRUE(CreateBridges(design, Job::Silent()));
    EXPECT_EQ(design.TeethOf(34), (std::vector{35, 34}));
    EXPECT_EQ(FindPartings(design), (std::vector{std::pair(37, 36), std::pair(36, 35)}));
    // A connector goes by the higher number of its two teeth here: 37 stands for 37-36 and 36 for
    // 36-35. Once they are switched off, staying apart is no longer worth a warning.
    for (const int tooth : {37, 36}) ASSERT_TRUE(EnableConnector(tooth, false)(design, Job::Silent()));
    EXPECT_TRUE(FindPartings(design).empty()) << "as the user wants it";
}

TEST(Crowns, BecomeOneBodyWithTheGumThatWasAddedBetweenThem) {
    for (const bool closes : {false, true}) {
        CrownDesign design;
        for (const int tooth : {35, 36}) {
            design.teeth[tooth] = {};
            // The crowns end at 4 and begin at 8, so they don't touch. The gum spans 3 to 9 and
            // overlaps each by 1, which makes it the only link.
            design.Set(Whole, tooth, MakeBall(30, 4, {tooth == 35 ? 0.f : 12.f, 0, 0}));
        }
        // This inside is as large as the crown itself, so the gum reaches into it. Then 35 has to
        // stay apart.
        if (closes) design.Set(Bottom, 35, MakeBall(30, 4, {0, 0, 0}));
        const Role gum{"VirtualGingivaId", TCADObjectType{15}, ""};
        design.Set(gum, -1, MakeBall(30, 3, {6, 0, 0}));
        // This gum lies far from both crowns, and it must neither join anything nor make the step
        // fail.
        design.Set(gum, -2, MakeBall(30, 3, {60, 0, 0}));
        ASSERT_TRUE(JoinTouching(design, Job::Silent()));
        EXPECT_EQ(design.TeethOf(35).size(), closes ? 1 : 2);
        EXPECT_EQ(!design.Mesh(Finished, 36), !closes);
        // The joined body reaches to 12 + 4 = 16. If 35 stays apart, its body doesn't include the
        // crown of 36 and ends well before 15.
        EXPECT_EQ(design.Mesh(Finished, 35)->GetBounds()[1] > 15, !closes);
        EXPECT_EQ(design.remarks.contains("stays apart"), closes) << design.remarks.toStdString();
    }
}

TEST(Crowns, AskBeforeAStandingToothTakesAPontic) {
    CrownDesign design;
    design.teeth[35] = {};
    design.margins[35].direction = {0, 0, 1};
    design.teeth[36] = {Tooth::Type::Pontic};
    design.Set(Crown, 36, MakeBall(30, 4, {0, 0, 3.5f}));
    // The top of this big ball is at z = 0 and the pontic begins at -0.5, so only a little is cut
    // off its base, and nobody is asked.
    design.Set(Roles::Model, 0, MakeBall(60, 20, {0, 0, -20}));
    EXPECT_TRUE(CutPontics(0.1f)(design, Job::Silent()));

    // Now the model is a ball of the pontic's own size, just 0.2 below it. Cutting would take
    // nearly all of the pontic, so the step stops with a question until its text is among the
    // agreed ones.
    design.Set(Roles::Model, 0, MakeBall(30, 4, {0, 0, 3.3f}));
    const Status asked = CutPontics(0.1f)(design, Job::Silent());
    ASSERT_FALSE(asked);
    EXPECT_NE(asked.error().text.find("36"), std::string::npos) << asked.error().text;
    design.agreed.insert(design.question);
    EXPECT_TRUE(CutPontics(0.1f)(design, Job::Silent()));
}

TEST(Crowns, OfABridgeComeOffTogether) {
    CrownDesign design;
    AddStump(design, 34, 10, -8);
    AddStump(design, 35, 5, 0);
    AddStump(design, 37, -5, 18);
    const auto findDirections = [&] { return FindDirections(design, Job::Silent()).has_value(); };
    const auto leans = [&](int tooth) {
        const ml::vec3f d = design.margins.at(tooth).direction;
        // The angle in the plane of x and z equals the degrees given to AddStump, since turning
        // about y takes the z axis to (sin, 0, cos).
        return std::atan2(d.x, d.z) * 180 / M_PI;
    };
    ASSERT_TRUE(findDirections());
    EXPECT_NEAR(leans(35), 5, 0.5);
    EXPECT_NEAR(leans(37), -5, 0.5);

    // The pontic ties 35 and 37 to one bridge, which can only have one direction. Their 5 and -5
    // degrees meet at 0, while 34 stands beside the bridge and keeps its 10.
    design.teeth[36] = {Tooth::Type::Pontic};
    EXPECT_EQ(design.BridgeOf(37), (std::vector{37, 36, 35}));
    ASSERT_TRUE(findDirections());
    EXPECT_NEAR(leans(35), 0, 0.5);
    EXPECT_EQ(design.margins.at(35).direction, design.margins.at(37).direction);
    EXPECT_NEAR(leans(34), 10, 0.5);

    const ml::vec3f wanted(0, 0, 1);
    // A direction that was set by hand survives the next search and goes over to the rest of the
    // bridge. The pontic has no margin line, so its direction is asked of the design.
    ASSERT_TRUE(SetDirection(wanted, {35})(design, Job::Silent()));
    ASSERT_TRUE(findDirections());
    EXPECT_EQ(design.margins.at(37).direction, wanted);
    EXPECT_EQ(design.DirectionOf(36), wanted);
}

TEST(Crowns, ThatDontComeOffTogetherAreNamedWhenTheyAreJoined) {
    CrownDesign design;
    for (const int tooth : {35, 36}) {
        const float place = tooth == 35 ? 0 : 7;
        AddStump(design, tooth, tooth == 35 ? 9 : -9, place);
        design.Set(Whole, tooth, MakeBall(30, 4, {place, 0, 0}));
        // Each tooth is searched for alone, so the two directions end up about 18 degrees apart.
        // The balls are 7 apart and overlap, so they are joined even so, and the remark has to
        // name both.
        ASSERT_TRUE(FindBestDirection({tooth})(design, Job::Silent()));
    }
    ASSERT_TRUE(MakeBottoms({}, {})(design, Job::Silent()));
    ASSERT_TRUE(JoinTouching(design, Job::Silent()));
    EXPECT_TRUE(design.remarks.contains("35 by 0.") && design.remarks.contains("36 by 0."))
        << design.remarks.toStdString();

    // Old remarks have to go first, or the last check would find them again. With no teeth given,
    // the search finds one direction for all, and the insides are made anew for it.
    design.remarks.clear();
    ASSERT_TRUE(FindBestDirection({})(design, Job::Silent()));
    ASSERT_TRUE(MakeBottoms({}, {})(design, Job::Silent()));
    ASSERT_TRUE(JoinTouching(design, Job::Silent()));
    EXPECT_FALSE(design.remarks.contains("direction")) << design.remarks.toStdString();
}

TEST(Crowns, FollowTheirTeethWhenTheseChangeLater) {
    CrownDesign design;
    design.jaw = xDocument::Mandible;
    AddStump(design, 35, 0, 0);
    AddStump(design, 37, 0, 18);
    design.Set(Roles::Model, 0, Stump().Scan(0.3));
    for (auto& [tooth, line] : design.margins) line.direction = {0, 0, 1};
    const TMilledBottomParams own{.Offset = 0.07f};
    const auto change = [&](const Act<CrownDesign>& act) {
        const Status done = act(design, Job::Silent());
        // gtest evaluates what is streamed only when the check fails, so the error isn't read from
        // a step that succeeded.
        EXPECT_TRUE(done) << done.error().text;
    };
    change(SetOffsetCopings(true));
    change(MakeBottoms({}, {}));
    // Only 37 gets its own parameters, after all insides were made with the common ones. The end
    // of the test checks that they outlive the new direction.
    change(MakeBottoms(own, 37));
    change(ShowMinimalThickness);
    ASSERT_TRUE(ShapeCopings(design));
    change(Merge(0.8f));
    change(FinishCrowns(Whole));
    for (const int tooth : {35, 37}) {
        EXPECT_GT(design.thinnest.at(tooth), 0.39f);
        // As thick all over: the stump's surface by the thickness, and the edge.
        const double wall = design.Mesh(Whole, tooth)->ComputeVolume() / design.Mesh(Bottom, tooth)->ComputeArea();
        EXPECT_NEAR(wall, 0.4, 0.1) << tooth;
    }

    // Holding the old mesh keeps it alive, so a new one can't get the same address and the
    // comparison can be relied on.
    const MeshPtr before = design.meshes.at({Merged, 37});
    // SetDirection alone would drop the inside of 37. Redirect makes what depends on it again,
    // with the tooth's own parameters.
    change(Redirect(SetDirection(ml::normalized(ml::vec3f(0.03f, 0, 1)), {37})));
    EXPECT_NE(design.meshes.at({Merged, 37}), before);
    EXPECT_EQ(design.bottoms.at(37), own);
    EXPECT_FALSE(ChangeTooth(36, Tooth{})(design, Job::Silent())) << "it has no margin line";
}

TEST(Crowns, ThatAreCutBackFollowTheirInsides) {
    CrownDesign design;
    AddStump(design, 35, 0, 0);
    for (auto& [tooth, line] : design.margins) line.direction = {0, 0, 1};
    const auto change = [&](const Act<CrownDesign>& act) {
        const Status done = act(design, Job::Silent());
        ASSERT_TRUE(done) << done.error().text;
    };
    change(MakeBottoms({}, {}));
    xPolyDataPtr crown = MakeBall(60, 6, {0, 0, 4});
    design.Set(Crown, 35, std::move(crown));
    change(BeginShrinking);
    ASSERT_TRUE(design.Mesh(ShrinkBase, 35));
    const auto isLeft = [](const ml::vec3f& p) { return p.x < 0; };
    ShrinkAreas areas;
    // There is one value for each point of the base, in the same order. Negative values keep the
    // surface and positive ones let it be cut back.
    for (const ml::vec3f& p : design.Mesh(ShrinkBase, 35)->Points()) areas.keep.push_back(isLeft(p) ? -1.f : 1.f);
    change(SetShrinkAreas(areas, 35));
    change(ShrinkCrowns({.Shrink = 0.6f}, {}));
    const MeshPtr before = design.meshes.at({Shrunk, 35});

    // The new inside changes the edge, so the base and the shrunk crown are both rebuilt. The
    // amount of 0.6 and the painted areas have to be carried over to the new points.
    change(MakeBottoms({.HorizontalOffset = 0.4f}, 35));
    EXPECT_NE(design.meshes.at({Shrunk, 35}), before);
    EXPECT_FLOAT_EQ(design.ShrinkOf(35).Shrink, 0.6f);
    const auto points = design.Mesh(ShrinkBase, 35)->Points();
    const std::vector<float>& kept = design.AreasOf(35).keep;
    ASSERT_EQ(kept.size(), points.size());
    // Points within 0.6 of the border between the areas may have either sign, as the new points
    // don't lie where the old ones did.
    for (std::size_t i = 0; i < kept.size(); ++i)
        EXPECT_TRUE(std::abs(points[i].x) < 0.6f || (kept[i] < 0) == isLeft(points[i]));
    const auto whole = design.Mesh(ShrinkBase, 35)->polygon_tree();
    float left = 0, right = 0;
    // Only the upper part counts, away from the edge. For each side the largest distance to the
    // whole crown is kept: the painted right side must reach the full 0.6, and the left side stays
    // below it.
    for (const ml::vec3f& p : design.Mesh(Shrunk, 35)->Points())
        if (p.z > 5)
            (isLeft(p) ? left : right) = std::max(isLeft(p) ? left : right, std::sqrt(whole->closest(p).distance2));
    EXPECT_NEAR(right, 0.6f, 0.05f);
    EXPECT_LT(left, right);
}

TEST(Crowns, FindWhatACavityHasLeftOfItsToothOnANarrowScan) {
    phantom::HeadOptions options;
    options.cavities = {45};
    options.boxes = {47};
    const phantom::Head head(options);
    constexpr double Gum = 4;
    phantom::Mesh scan = head.Scan({.triangles = 80'000, .noise = 0.02});
    const auto isBelow = [&, truth = head.Truth()](auto id) {
        const auto& [x, y, z] = scan.points[id];
        const auto away = [x = x, y = y](const phantom::ToothTruth& tooth) {
            // Numbers under 30 are upper teeth. The huge distance keeps them from being the
            // nearest one to a point of the lower jaw.
            return tooth.fdi < 30 ? 1e9 : std::hypot(x - tooth.cervix[0], y - tooth.cervix[1]);
        };
        // A point is compared with the neck of the tooth that is nearest from above, so the cut
        // follows the height of the row. What lies more than 4 below the neck goes.
        return z < std::ranges::min_element(truth.teeth, {}, away)->cervix[2] - Gum;
    };
    // One corner that is too low removes the whole triangle. The points themselves stay in the
    // list, so the indices of the remaining triangles are still right.
    std::erase_if(scan.triangles, [&](const auto& triangle) { return std::ranges::any_of(triangle, isBelow); });
    CrownDesign design;
    design.jaw = xDocument::Mandible;
    design.seat = crowns::Seat::Cavity;
    design.Set(Roles::Model, 0, ToMesh(scan));
    for (const auto& margin : head.Truth().margins) {
        design.teeth[margin.fdi] = {};
        xMarginLine& line = design.margins[margin.fdi] = {.tooth = margin.fdi, .direction = {0, 0, 1}};
        for (const auto& p : margin.line) line.points.emplace_back(p.data());
        // Prepare is given only the tooth's number, so the model and the margin line have to be in
        // the design before.
        auto cavity = design.Prepare(margin.fdi, Job::Silent());
        ASSERT_TRUE(cavity) << cavity.error().text;
        design.Set(Prepared, margin.fdi, std::move(*cavity));
    }
    const auto found = FindNaturalTeeth(design, Job::Silent());
    ASSERT_TRUE(found) << found.error().text;
    EXPECT_EQ(found->size(), 2u);
}

TEST(Crowns, ReachTheOtherJawWhereTheyReplaceCuspsOfATooth) {
    const auto tooth = teeth::FindGenericTooth(46);
    ASSERT_TRUE(tooth);
    const float top = static_cast<float>((*tooth)->landmarks.cusps.front().z), bite = top + 0.6f;
    // The opposing jaw is a flat square 0.6 above the cusp, and the order of its corners makes it
    // face down towards the tooth.
    const xPolyDataPtr opposite =
        MakeMesh({{-20, -20, bite}, {20, -20, bite}, {20, 20, bite}, {-20, 20, bite}}, {{0, 2, 1}, {0, 3, 2}});
    const auto heightWithout = [&](const auto& isGone) {
        const MeshPtr left(MakePolyData());
        left->DeepCopy((*tooth)->crown.get());
        std::vector<ml::triangle_ids> kept;
        // A triangle goes when its first corner does, so the edge of what is left is ragged, as it
        // follows the mesh.
        for (const auto& triangle : left->Triangles())
            if (!isGone(left->Points()[triangle[0]])) kept.push_back(triangle);
        left->SetPolys(ml::vtk::memory::make_polys(kept));
        xMeshLibrary::RemoveUnusedPoints(left.get());
        const xPolyDataPtr crown = MakePolyData();
        crown->DeepCopy((*tooth)->crown.get());
        // The crown begins as a copy of the complete tooth and is changed in place to suit what is
        // left of it.
        FillTooth(*crown, {46, {}, left}, {0, 0, 1}, opposite.get());
        return std::ranges::max(crown->Points(), {}, &vec3f::z).z;
    };
    // A hole within 2 of the axis leaves the cusps standing, so they set the height. Without the
    // upper 3 no cusp is left, and the crown rises by 0.6 to the opposing jaw.
    EXPECT_NEAR(heightWithout([](const vec3f& p) { return p.z > 0 && std::hypot(p.x, p.y) < 2; }), top, 0.05f);
    EXPECT_NEAR(heightWithout([&](const vec3f& p) { return p.z > top - 3; }), bite, 0.05f);
}
