/*
 * Checks models of jaws with ray casts, bounds and the notes for the user, on boxes and synthetic
 * arches. Many tests run acts straight on a design, partly taken from the workflow tables, so they
 * have to prepare by hand what earlier steps would have left there. The registered workflows and
 * FindPlannedHoles are global and outlive a test; whoever installs a plan clears it again, or
 * later tests would get its holes.
 */
#include <gtest/gtest.h>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/io/implants/xImplantLibraryEntry.h"
#include "VexelCAD/library/abutments/EmergenceProfile.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/dies/Outline.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/models/OrientedBox.h"
#include "VexelCAD/library/volume/tests/arch.h"
#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"
#include "VexelCAD/reconstructions/models/ModelBuilderWorkflow.h"
#include "VexelCAD/reconstructions/models/ModelParts.h"

using ml::vec3d;
using namespace ModelBuilderWorkflow;

static MeshPtr MakeBox(const vec3d& min, const vec3d& max) {
    return MeshPtr(MakeBoxes({{min, max}}, {vec3d(1, 0, 0), {0, 1, 0}, {0, 0, 1}}));
}

// The plate covers the whole hollow between z = -1 and 1. Joined as it is, it would seal off the
// space from 1 to 8 above it.
TEST(Occlusors, JoinAHollowModelWithoutClosingItsHollow) {
    ModelBuilderDesign design;
    design.jaw = xDocument::Mandible;
    // The body to cut out starts at -11, one below the block, so the hollow is open at the bottom.
    // Its sides at 8 leave walls 2 thick.
    const MeshPtr block = MakeBox({-10, -10, -10}, {10, 10, 10}), hollow = MakeBox({-8, -8, -11}, {8, 8, 8});
    xPolyDataPtr whole = MakePolyData();
    whole->ShallowCopy(block.get());
    auto cup = SolidChain(std::move(whole), 1, Job::Silent()).Subtract("hollow", hollow.get()).Take();
    ASSERT_TRUE(cup) << cup.error().text;
    design.Set(Roles::Model, 0, std::move(*cup));
    // The second body begins at x = 20, ten away from the block's side, so it has nothing to join.
    const MeshPtr plate = MakeBox({-9, -9, -1}, {9, 30, 1}), away = MakeBox({20, 0, 0}, {25, 5, 5});
    ASSERT_TRUE(AddOcclusor({plate, plate, nullptr})(design, Job::Silent()));
    ASSERT_TRUE(AddOcclusor({away, away, nullptr})(design, Job::Silent()));
    EXPECT_TRUE(design.Mesh(Occlusor, 2));

    const Status fused = Table.steps.at(Occlusors).ways.front().acts.front()(design, Job::Silent());
    ASSERT_TRUE(fused) << fused.error().text;
    xPolyData* const model = design.Mesh(Roles::Model);
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(model));
    // A sealed space would have a surface of its own and count as a second region.
    EXPECT_EQ(model->GetNumberOfRegions(), 1);
    // 30 is the far end of the plate, so that was joined. The 10 below is still the side of the
    // block, so the distant body wasn't.
    EXPECT_NEAR(model->GetBounds()[3], 30, 1e-4);
    EXPECT_NEAR(model->GetBounds()[1], 10, 1e-4);
    EXPECT_TRUE(design.problems.contains("Occlusor 2")) << design.problems.toStdString();
    EXPECT_FALSE(design.problems.contains("Occlusor 1"));
}

TEST(Model, LeavesHolesForThePlannedImplantsOfItsJaw) {
    const phantom::Head head;
    const auto gap = std::ranges::find(head.Truth().gaps, 36, &phantom::GapTruth::fdi);
    const vec3d crest(gap->crest.data()), up(gap->axis.data());
    // A round body of radius 2, from 12 below the crest to 8 above it. The rays further down are
    // measured against these numbers.
    const MeshPtr analog(
        MakeRoundBody({ml::vec3f(crest), ml::vec3f(up)}, std::array<std::array<double, 2>, 2>{{{2, -12}, {2, 8}}}));
    ModelWorkflow::FindPlannedHoles = [&] {
        // Tooth 16 is an upper one, but its body lies at the lower crest, so choosing by distance
        // alone would put it into the wrong jaw. The hole for 36 also brings cylinders: 6 wide and
        // 8 long above the platform, 1 wide and 30 long below.
        return std::vector<ModelWorkflow::PlannedHole>{
            {36, false, analog, ml::vec3f(up), 0, ml::vec3f(crest), 6, 8, 1, 30}, {16, false, analog, ml::vec3f(up)}};
    };
    ModelWorkflow::Register();
    WorkflowCase material;
    material.lowerJaw = MakeArch({.triangles = 40'000});
    const auto begin = Workflows::GetAll().back().begin;
    const auto begun = begin(material);
    material.upperJaw = MakeArch({.jaw = phantom::Jaw::Upper, .triangles = 3000});
    const auto both = begin(material);
    // Cleared before the first ASSERT, which could end the test early and leave a function behind
    // that refers to its local variables.
    ModelWorkflow::FindPlannedHoles = {};
    ASSERT_TRUE(both) << both.error().text;
    for (const auto& one : *both) {
        const auto& ways = static_cast<ModelDesign&>(*one).ways;
        ASSERT_EQ(ways.size(), 1u) << "it belongs to its tooth's jaw, however near the other one is";
        EXPECT_EQ(ways[0].number, one->jaw == xDocument::Maxilla ? 16 : 36);
    }
    ASSERT_TRUE(begun) << begun.error().text;
    auto& design = static_cast<ModelDesign&>(*begun->front());
    EXPECT_EQ(design.ways.size(), 1u) << "the other jaw's";
    // In a solid model the first wall that a ray from the axis meets is that of the hole and not
    // the inside of a shell.
    design.shell = false;
    // Runs the acts in the order of the table: the check for a scan, then the making of the model.
    const auto make = [&] {
        for (const auto& act : ModelWorkflow::Table.steps.at(1).ways.front().acts) {
            const Status done = act(design, Job::Silent());
            ASSERT_TRUE(done) << done.error().text;
        }
    };
    // Making the model replaces the scan in the design, so the second run needs it from here.
    const MeshPtr scan = design.meshes.at({Roles::Model, 0});
    ASSERT_TRUE(ModelWorkflow::SwitchHole("36")(design, Job::Silent()));
    make();
    EXPECT_FALSE(design.Mesh(ModelWorkflow::TopExtrusion, 36));
    const vec3d side = normalized(cross(up, {1, 0, 0}));
    // Starts on the axis 6 below the crest, within the 12 that the analog reaches down, and runs
    // square to it. With a hole it meets the wall at the radius of 2.
    const auto findWall = [&] { return design.Mesh(Roles::Model)->polygon_tree()->first_hit({crest - up * 6., side}); };
    EXPECT_GT(findWall().t, 2.1) << "nobody wants a hole there";
    design.meshes[{Roles::Model, 0}] = scan;
    ASSERT_TRUE(ModelWorkflow::SwitchHole("36")(design, Job::Silent()));
    make();
    const auto wall = findWall();
    ASSERT_TRUE(wall);
    EXPECT_NEAR(wall.t, 2, 0.02);
    // This design was begun without an upper scan, so the implant at 16 found no jaw.
    EXPECT_EQ(design.withoutHole, std::vector<int>{16});

    // Half a millimetre above the platform the analog's wall is 2 from the axis and that of the
    // wide cylinder 3, so a hit before 2.9 means that the cylinder isn't cut.
    const auto above = [&] { return design.Mesh(Roles::Model)->polygon_tree()->first_hit({crest + up * 0.5, side}); };
    // Cutting comes first and filling second, so the second round shows that the earlier blank is
    // back.
    for (const bool cut : {true, false}) {
        const Status done = ModelWorkflow::SubtractExtrusions(cut)(design, Job::Silent());
        ASSERT_TRUE(done) << done.error().text;
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(design.Mesh(Roles::Model)));
        const auto hit = above();
        EXPECT_EQ(hit && hit.t < 2.9, !cut) << "a cut one is 6 mm wide";
    }
}

TEST(Model, TakesTheSizeOfHolesFromAPlanThatCameLater) {
    xDocument document{"", "", ""};
    document.Create({});
    ModelWorkflow::Register();
    WorkflowCase material;
    // The model is begun before the plan is installed, so it has no cylinders whose size the user
    // could have chosen.
    material.lowerJaw = MakeBox({-10, -10, -10}, {10, 10, 10});
    // Looked up by its table, because the list is shared between tests and the last entry may be
    // another workflow.
    const auto entry = std::ranges::find(Workflows::GetAll(), &ModelWorkflow::Table, &WorkflowEntry::table);
    const auto added = Workflows::Add(*entry, material);
    ASSERT_TRUE(added) << added.error().text;
    auto& model = dynamic_cast<Reconstruction<ModelDesign>&>(**added);
    ModelWorkflow::FindPlannedHoles = [] {
        return std::vector<ModelWorkflow::PlannedHole>{
            {36, false, MakeBox({-1, -1, 0}, {1, 1, 12}), {0, 0, 1}, 0, {}, 6, 8, 1, 30}};
    };
    EXPECT_TRUE(ModelWorkflow::FollowPlan(model));
    ModelWorkflow::FindPlannedHoles = {};
    // Half of the planned diameter of 6. The design began with 0, which would still be here if the
    // plan's size weren't taken over.
    EXPECT_EQ(model.TakeJaw(xDocument::Mandible).topRadii, 3);
}

TEST(ModelBuilder, TurnsTheWallsOfAModelThatItHasMadeBefore) {
    ModelBuilderDesign design;
    design.shell = false;
    design.Set(Roles::Model, 0, MakeArch({.triangles = 3000}));
    const auto known = modelparts::GetBase(design, {}, Job::Silent());
    ASSERT_TRUE(known) << known.error().text;
    // The second request differs from the first in nothing but this direction. If Up was (0, 0,
    // 1), the tilted one has a dot product of about 0.98 with it, so a base returned with its old
    // direction would miss the 1 expected below.
    design.up = ml::normalized(ml::vec3f((*known)->Up) + ml::vec3f(0, 0.2f, 0));
    const auto turned = modelparts::GetBase(design, {}, Job::Silent());
    ASSERT_TRUE(turned) << turned.error().text;
    EXPECT_NEAR(dot((*turned)->Up, vec3d(design.up)), 1, 1e-4);
}

TEST(ModelBuilder, NamesTeethThatGetNoDieForWantOfAMargin) {
    ModelBuilderDesign design;
    // Neither tooth has a margin, but 35 is listed as one without a die, so just 36 is worth a
    // note.
    design.teeth = {{35, {}}, {36, {}}};
    design.withoutDie = {35};
    design.Set(Roles::Model, 0, MakeArch({.triangles = 3000}));
    const Status made = MakeDies(design, Job::Silent());
    ASSERT_TRUE(made) << made.error().text;
    EXPECT_TRUE(design.problems.contains("36")) << design.problems.toStdString();
    EXPECT_FALSE(design.problems.contains("35")) << design.problems.toStdString();
}

TEST(ModelBuilder, ShapesOnlyDiesThatWereAskedFor) {
    ModelBuilderDesign design;
    design.shell = false;
    design.teeth = {{36, {}}};
    // Three points on a straight line enclose no area, so no die can come of this margin. The
    // tooth is still in the list, which makes MakeDies try it.
    design.margins[36] = {.tooth = 36, .points = {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}}, .direction = {0, 0, 1}};
    design.Set(Roles::Model, 0, MakeArch({.triangles = 3000}));
    ASSERT_TRUE(MakeDies(design, Job::Silent()));
    EXPECT_NE(design.problems, "") << "that line goes round nothing";
    const auto& ways = Table.steps.at(BoundaryExtrude).ways;
    // Picks the way that leads from the extrusion straight to the text. That problems are empty
    // after it shows that the bad margin was left alone and that the earlier note is gone.
    const Status made = std::ranges::find(ways, AddText, &WorkflowTable::Way::to)->acts.back()(design, Job::Silent());
    ASSERT_TRUE(made) << made.error().text;
    EXPECT_EQ(design.problems, "");
}

TEST(ModelBuilder, LeavesAStumpWithoutADieStandingWhereGumComesOff) {
    phantom::HeadOptions options;
    options.stumps = {35};
    const phantom::Head head(options);
    ModelBuilderDesign design;
    design.shell = false;
    design.teeth = {{35, {}}};
    design.Set(Roles::Model, 0, MakeArch(head, {.triangles = 15'000}));
    xMarginLine& margin = design.margins[35];
    margin.tooth = 35;
    for (const auto& p : head.Truth().margins.front().line) margin.points.emplace_back(p.data());
    const ml::vec3f middle = abutments::Middle(margin.points);
    // A margin point 4 to the right of the middle moves to 4 * 1.2 + 1 = 5.8, well outside. One 4
    // to the left moves to -4.8 + 1 = -3.8 and so lies inside the margin, over the stump.
    const ml::vec3f aside(1, 0, 0);  // on one side the line cuts across the margin
    for (const ml::vec3f& p : margin.points)
        design.gingivaSlots[1].points.push_back(middle + (p - middle) * 1.2f + aside);
    // Looks down from 20 above the middle of the margin. The distance to the hit gives the height
    // of the surface there, so equal distances before and after mean that the stump still stands.
    const auto seenFromAbove = [&](xPolyData* mesh) {
        return mesh->polygon_tree()->first_hit({vec3d(middle) + vec3d(0, 0, 20), {0, 0, -1}});
    };
    const auto before = seenFromAbove(design.Mesh(Roles::Model));
    const auto& ways = Table.steps.at(BoundaryExtrude).ways;
    const Status made = std::ranges::find(ways, AddText, &WorkflowTable::Way::to)->acts.back()(design, Job::Silent());
    ASSERT_TRUE(made) << made.error().text;
    EXPECT_EQ(design.problems, "");
    const auto after = seenFromAbove(design.Mesh(Roles::Model));
    ASSERT_TRUE(before && after);
    EXPECT_NEAR(before.t, after.t, 0.05);
    ASSERT_TRUE(design.Mesh(Gingiva, 1));
    // The gum has to be open at the middle, so the same ray goes through it without a hit.
    EXPECT_FALSE(seenFromAbove(design.Mesh(Gingiva, 1))) << "the stump comes off with the gum";
}

TEST(ModelBuilder, TakesABridgeOverForAnyOfItsTeeth) {
    xDocument document{"", "", ""};
    document.Create({});
    const WorkflowTable known = Workflow<CrownDesign>(0, "CrownBridgeReconstruction", "Crowns")
                                    .step(0, "Free Form Modeling", "CrownFinish")
                                    .makes({CrownWorkflow::Finished});
    auto made = std::make_unique<Reconstruction<CrownDesign>>(known);
    // The document takes ownership in the next line; this pointer is for filling the
    // reconstruction afterwards.
    auto* const crowns = made.get();
    document.AddReconstruction(std::move(made), false);
    CrownDesign bridge;
    bridge.jaw = xDocument::Mandible;
    bridge.teeth = {{35, {}}, {36, {Tooth::Type::Pontic}}, {37, {}}};
    // Maps each tooth of the bridge to the one under which its body is stored. There is a mesh for
    // 35 alone, so looking for one at 37 would find nothing.
    for (const int tooth : {35, 36, 37}) bridge.bodies[tooth] = 35;
    bridge.meshes[{CrownWorkflow::Finished, 35}] = MakeBox({0, 0, 0}, {1, 1, 1});
    crowns->Begin({bridge});

    ModelBuilderWorkflow::Register();
    const auto entry = std::ranges::find(Workflows::GetAll(), &Table, &WorkflowEntry::table);
    WorkflowCase material;
    // The model is begun for 37 only, at the other end of the bridge from the tooth that holds the
    // mesh.
    material.teeth = {{37, {}}};
    material.lowerJaw = MakeArch({.triangles = 3000});
    const auto begun = entry->begin(material);
    ASSERT_TRUE(begun) << begun.error().text;
    EXPECT_TRUE(begun->front()->Mesh(Restoration, 35));
}

TEST(ModelBuilder, LeavesTheStepsOfOtherAnalogsWhereAGapInMillimetresIsSet) {
    ModelBuilderDesign design;
    // Indexing creates the entries, so both teeth have an implant with default values.
    for (const int tooth : {35, 36}) design.teeth[tooth], design.implants[tooth];
    // This tooth has a setting of its own, which the new gap must not wipe out. Tooth 35 has none,
    // so it shows whether the gap arrives.
    design.analogs[36] = {{.Offset = 4}};
    ASSERT_TRUE(SetAnalogParams({}, {.XYOffset = 0.2f})(design, Job::Silent()));
    EXPECT_EQ(design.analogs.Of(35).XYOffset, 0.2f);
    EXPECT_EQ(design.analogs.Of(36).Offset, 4);
}

TEST(ModelBuilder, LetsAnalogsInFromBelowWhereTheirMakerWantsIt) {
    const auto implant = std::make_shared<xImplantLibraryEntry>();
    const QString generic = "Resources/cad_analog_libraries/generic/generic_conical_";
    ASSERT_TRUE(implant->Replace(ImplantPart::Analog, generic + "standard.stl"));
    ModelBuilderDesign design;
    design.teeth[36];
    design.implants[36].implant = implant;
    design.implants[36].transform = teeth::ToothPose();
    // With an analog alone there is one hole. The retention part added next is what brings the
    // second, the way in from below.
    ASSERT_EQ(modelparts::MakeAnalogHoles(design).size(), 1u);
    ASSERT_TRUE(implant->Replace(ImplantPart::Retention, generic + "retention.stl"));
    const auto cuts = modelparts::MakeAnalogHoles(design);
    ASSERT_EQ(cuts.size(), 2u);
    EXPECT_TRUE(cuts[1].isThrough);
    // Bounds come as lowest and highest per axis, so index 4 is the lowest z: the channel has to
    // reach more than 60 down.
    EXPECT_LT(cuts[1].body->GetBounds()[4], -60);
}

TEST(ModelBuilderDesign, KeepsWhatTheUserSet) {
    ModelBuilderDesign set, read;
    // Both switches are set in one go, but they belong to two fields, as ShowReplica is a part of
    // `die`.
    set.die.ShowReplica = set.hasNamedReplicas = true;
    set.die.FixationProtection = 1.5f;
    set.dieWays = {{35, {1, 2, 3}, {0, 0, 1}}};
    set.analogs[36] = {{.XYOffset = 0.2f, .BottomAccess = true}};
    set.extrusions[36] = {{.ConeHeight = 3}};
    set.gingivaBottoms[1] = {{1, 0, 0}};
    set.gumCones.Primitives = true;
    set.gumFixation.ApplyFixation = true;
    set.gingivaSlots[1] = {.points = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};
    set.clipMoves = {{35, 0, {1, 0, 0}}};
    set.pins = {{.middle = {4, 5, 6}, .bulgeHeight = 2}};
    const ModelBuilderDesign fresh;
    int changed = 0;
    for (const DesignKind::Field& field : DesignKind::Of<ModelBuilderDesign>().fields) {
        // Fields that were left at their defaults would prove nothing by being equal after
        // reading, so they are skipped and not counted.
        if (field.equal(set, fresh)) continue;
        ++changed;
        // A new document for each field, so that a value can't be found under the name of another.
        QDomDocument document;
        QDomElement root = document.createElement("Design");
        field.write(set, document, root, nullptr);
        field.read(read, root.firstChildElement(field.name), nullptr);
        EXPECT_TRUE(field.equal(set, read)) << field.name;
    }
    // The values above touch eleven fields, with the two in `die` counting once. A smaller count
    // means that a field isn't listed or that its comparison misses the change; setting a further
    // field above needs a higher number here.
    EXPECT_EQ(changed, 11);
}
