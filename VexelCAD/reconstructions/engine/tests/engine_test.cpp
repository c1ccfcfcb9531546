/*
 * Drives small made-up workflows through a real document, with spheres for scans and acts that
 * scale them in place of real modelling. The fixture opens a crown workflow with two jaws and
 * makes its margins; most tests then go on and back in it and compare a snapshot of the document's
 * objects before and after. A second workflow stands in for one of its steps as a guest, and
 * another pair tries the hub. As parts grow from each other by a factor, a changed source shows in
 * what is made from it.
 */
#include <gtest/gtest.h>

#include <vtkPointData.h>
#include <vtkTransform.h>
#include <vtkUnsignedCharArray.h>

#include <QTemporaryDir>
#include <numbers>

#include "VexelCAD/catalogues/xArticulatorLibrary.h"
#include "VexelCAD/document/DocumentClasses.h"
#include "VexelCAD/document/drawing/tests/SliceView.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/io/ArrayNames.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/reconstructions/engine/FindUndercutDirection.h"
#include "VexelCAD/reconstructions/engine/TeethLibraryOf.h"
#include "VexelCAD/reconstructions/engine/Workflows.h"
#include "foundation/jobs/ProgressRun.h"

namespace {

// In the crown workflow a Scan goes with tooth 0, as it belongs to the whole jaw, and the other
// roles go with a tooth's number.
constexpr Role Scan{"ScanId", TCADObjectType::Model, "Scan"}, Margin{"MarginId", TCADObjectType::Generic, "Margin"},
    Bottom{"BottomId", TCADObjectType::Generic, "Bottom"}, Crown{"CrownId", TCADObjectType::Crown, "Crown"};

struct CrownDesign : Design {
    float gap = 0.5f;
    QString material;
    // The base's fields come first, then the two of this design. Each is passed as a name and a
    // pointer to the member, so one visitor can serve for reading and for writing.
    static void Fields(auto&& field) {
        Design::Fields(field);
        field("Gap", &CrownDesign::gap);
        field("ProductionCenterMaterial", &CrownDesign::material);
    }
};

/// Each tooth's from another one, or from the jaw's, larger by the gap.
Act<CrownDesign> Grow(const Role& role, const Role& from) {
    // The roles are captured by value, so the act may outlive the call that made it. It works on
    // one jaw's design. With a gap of 0.5, a scan point at 3 gives a margin point at 4.5, and a
    // bottom grown from that margin has it at 6.75.
    return [=](CrownDesign& design, Job&) -> Status {
        for (const auto& [tooth, kind] : design.teeth) {
            xPolyData* const base = design.Mesh(from, from == Scan ? 0 : tooth);
            if (!base) return Fail(Failure::Kind::NotFound, "The scan was deleted.");
            xPolyDataPtr mesh = MakePolyData();
            // A deep copy, because the design still holds the base. With Grow(Crown, Crown) the
            // base is even the mesh that is replaced at the end.
            mesh->DeepCopy(base);
            for (ml::vec3f& p : mesh->Points()) p = p * (1 + design.gap);
            // A pontic gets no bottom, and one that was made before the tooth became a pontic
            // goes, too.
            if (role == Bottom && kind.type == Tooth::Type::Pontic)
                design.meshes.erase({role, tooth});
            else
                design.Set(role, tooth, std::move(mesh));
        }
        return {};
    };
}
Status TakeTeeth(CrownDesign& design, Job&) {
    // Needs an open guest, so it fits only a way out of a guest's step; the cast throws if the
    // guest has another kind of design. The teeth alone are copied, not the meshes, which is why
    // the table lets Grow follow.
    design.teeth = dynamic_cast<const Reconstruction<Design>&>(*design.guest).TakeJaw(design.jaw).teeth;
    return {};
}
Status AddTooth(CrownDesign& design, Job&) {
    // The index operator makes the tooth if it is missing and leaves it alone if it is there. The
    // upper jaw passes unchanged.
    if (design.jaw == xDocument::Mandible) design.teeth[36];
    return {};
}
// Fails for the upper jaw and clears the lower one's meshes with success, so that a test would
// notice if half of the work reached the document.
Status FailLate(CrownDesign& design, Job&) {
    if (design.jaw == xDocument::Maxilla) return Fail(Failure::Kind::NoResult, "No.");
    design.meshes.clear();
    return {};
}

// The variable shares its name with the namespace in teeth::Rotation. That still compiles, since a
// name before :: is looked up among namespaces and types, not variables.
const auto teeth = Workflow<Design>(900, "TestTeethReconstruction", "Teeth")
                       .use({Scan})
                       .step(0, "Teeth", "")
                       .makes({Margin})
                       .shows({{Scan, 1}});

std::unique_ptr<xReconstruction> OpenTeeth(const std::vector<CrownDesign>& hosts) {
    auto guest = std::make_unique<Reconstruction<Design>>(teeth);
    std::vector<Design> start;
    // Each host design is sliced to its base here: the guest gets teeth and meshes, while gap and
    // material stay with the crowns.
    for (const CrownDesign& host : hosts) start.push_back(host);
    guest->Begin(start);
    return guest;
}

// The usual way runs through steps 0, 2, 4 and 5; the numbers are keys and may have gaps. Step 36
// is a side way out of 4 that a guest fills, and its Apply leads back to 4. The other choices give
// tests a late failure, a tooth without a crown, and a question.
const auto crowns = Workflow<CrownDesign>(901, "TestCrownReconstruction", "Crowns")
                        .use({Scan})
                        .step(0, "Margins", "")
                        .makes({Margin})
                        .shows({{Scan, 1}, {Margin, 1}})
                        .next(0, 2, "Next Step", {Grow(Bottom, Margin)})
                        .next(1, 2, "Fail", {Grow(Bottom, Margin), FailLate})
                        .step(2, "Bottoms", "")
                        .makes({Bottom})
                        .shows({{Scan, 0.5}, {Bottom, 1}})
                        .next(0, 4, "Next Step", {Grow(Crown, Scan)})
                        .next(1, 4, "Add Tooth", {AddTooth})
                        .step(4, "Modelling", "")
                        .makes({Crown})
                        .shows({{Crown, 1}})
                        .next(0, 5, "Next Step", {Grow(Crown, Crown)})
                        .next(1, 36, "Change Teeth")
                        .next(2, 5, "Ask", {[](CrownDesign& design, Job&) { return design.Confirm("Sure?"); }})
                        .step(5, "Finish", "")
                        .shows({{Crown, 1}})
                        .step(36, "Teeth", "")
                        .guest(OpenTeeth)
                        .next(0, 4, "Apply", {TakeTeeth, Grow(Bottom, Margin)});

// Every test begins at step 0 with two scans and three margins, which are five objects.
struct Engine : testing::Test {
    Engine() {
        document.Create({});
        // Loading a project has to make workflows from the names of their elements, so both tables
        // are made known, the guest's as well.
        DocumentClasses::RegisterReconstruction(crowns.element,
                                                [] { return std::make_unique<Reconstruction<CrownDesign>>(crowns); });
        DocumentClasses::RegisterReconstruction(teeth.element,
                                                [] { return std::make_unique<Reconstruction<Design>>(teeth); });
        // The lower jaw comes first, so its scan gets number 1 in the new document. A test below
        // deletes the object with that number and expects the complaint to name the mandible.
        for (const int jaw : {xDocument::Mandible, xDocument::Maxilla}) {
            auto scan = std::make_shared<xMeshLabel>("Scan", TCADObjectType::Model,
                                                     document.GetFirstAvailableObjectId(), Sphere(3 + jaw, 8).get());
            document.AddVisualObject(scan, false);
            CrownDesign& design = start.emplace_back();
            design.jaw = jaw;
            // The lower jaw has two teeth, so that tests can change one and see whether the other
            // keeps its work.
            design.teeth = jaw ? std::map<int, Tooth>{{14, {}}} : std::map<int, Tooth>{{34, {}}, {35, {}}};
            design.used[{Scan, 0}] = scan->GetId();
            design.material = "wax";
        }
        auto made = std::make_unique<Reconstruction<CrownDesign>>(crowns);
        work = made.get();
        work->SetId(document.GetFirstAvailableReconstructionId());
        document.AddReconstruction(std::move(made), false);
        work->Begin(start);
        // An expectation and not an assertion, because the ASSERT macros return from the function,
        // which a constructor doesn't allow.
        EXPECT_TRUE(work->Change("Margins", {Grow(Margin, Scan)}));
    }
    /// Everything that the user could see, by the numbers of the objects.
    static std::map<int, std::string> Look(const xDocument& d) {
        std::map<int, std::string> all;
        for (const auto& object : d.GetVisualObjects()) {
            const auto mesh = MakePolyData();
            // With the transform applied, so an object that was moved looks different though its
            // own points are the same.
            object->GetTransformedMesh(mesh.get());
            // A hidden object gives 0 here whatever its opacity is, so differences in opacity
            // count just for what can be seen.
            all[object->GetId()] = object->GetName().toStdString() + ' ' + std::to_string(mesh->GetHash(0)) + ' ' +
                                   std::to_string(object->GetVisibility() * object->GetOpacity());
        }
        return all;
    }
    std::map<int, std::string> Look() const { return Look(document); }
    bool Next(int choice = 0) { return bool(work->WizardNext(choice)); }
    // The diagonal of the mesh's bounding box. The part must exist, as the result of Find is used
    // unchecked.
    float Size(const Role& role, int tooth) const { return work->Find({role, tooth})->GetMesh()->GetLength(); }
    static xUndoManager& History() { return *xDocument::GetUndoManager(); }

    xDocument document{"", "", ""};
    std::vector<CrownDesign> start;
    // Owned by the document. Loading a project puts another in its place, so tests that load fetch
    // the pointer again before they go on.
    Reconstruction<CrownDesign>* work;
};

TEST_F(Engine, GoesOnOverAQuestionOnlyWhenTheUserAgrees) {
    ASSERT_TRUE(Next() && Next());
    // Without a handler the question itself comes back as the error, with the jaw in front.
    EXPECT_EQ(work->WizardNext(2).error().text, "Mandible: Sure?") << "there is nobody to ask";
    std::string asked;
    bool answer = false;
    // The comma adds the question to the text and then returns the answer. The handler is static
    // but refers to locals of this test, so it has to be emptied before the test ends.
    xReconstruction::Ask = [&](const QString& question) { return asked += question.toStdString() + ' ', answer; };
    EXPECT_EQ(work->WizardNext(2).error().kind, Failure::Kind::Cancelled);
    EXPECT_EQ(work->GetWizardStep(), 4);
    answer = true;
    EXPECT_TRUE(work->WizardNext(2));
    EXPECT_EQ(work->GetWizardStep(), 5);
    // Three questions in two tries: the first try stopped at the mandible's refusal, the second
    // got a yes for both jaws.
    EXPECT_EQ(asked, "Mandible: Sure? Mandible: Sure? Maxilla: Sure? ");
    xReconstruction::Ask = {};
}

TEST_F(Engine, GoesOnAndBackAndUndoesWithinAStep) {
    const auto margins = Look();
    ASSERT_TRUE(Next() && Next());
    EXPECT_EQ(work->Find({Scan, 0})->GetVisibility(), false);
    const auto modelled = Look();
    // A gap of 1 doubles the margin where 0.5 made it half as large again, so the bottoms that are
    // grown anew must look different.
    const Act<CrownDesign> widen = [](CrownDesign& d, Job&) -> Status { return d.gap = 1, Status(); };
    // The field and the meshes change in one call, and a single undo must bring back both.
    ASSERT_TRUE(work->Change("Gap", {widen, Grow(Bottom, Margin)}));
    const auto wide = Look();
    EXPECT_NE(wide, modelled);
    EXPECT_TRUE(History().Undo());
    EXPECT_EQ(Look(), modelled);
    EXPECT_EQ(work->Take()[0].gap, 0.5f);
    EXPECT_TRUE(History().Redo());
    EXPECT_EQ(Look(), wide);
    EXPECT_TRUE(Next());
    EXPECT_FALSE(History().CanUndo()) << "undo never crosses a step";
    EXPECT_TRUE(work->WizardBack());
    EXPECT_EQ(Look(), wide);

    // What the user corrected, here by moving a margin, outlives the way back.
    vtkNew<vtkTransform> moved;
    moved->Translate(1, 0, 0);
    work->Find({Margin, 34})->SetTransform(moved);
    // From step 4 back to 2 and to 0; the third call finds nothing before that.
    EXPECT_TRUE(work->WizardBack() && work->WizardBack() && !work->WizardBack());
    auto now = Look();
    const int margin = work->Find({Margin, 34})->GetId();
    EXPECT_NE(now.at(margin), margins.at(margin));
    // The moved margin is put back in the snapshot, so the comparison shows that nothing else
    // differs from the first look at this step.
    now[margin] = margins.at(margin);
    EXPECT_EQ(now, margins);
    // The wider gap was set in step 4, yet it stays on the way back to 0, unlike the bottoms made
    // with it.
    EXPECT_EQ(work->Take()[0].gap, 1);
}

TEST_F(Engine, BringsBackWhatBackTookAway) {
    // Stands for work by hand: the points are changed in the object itself, without an act. The
    // new size is returned for comparing later.
    const auto sculpt = [this](const Role& role, int tooth) {
        xMeshLabel& object = *work->Find({role, tooth});
        for (ml::vec3f& p : object.GetMesh()->Points()) p = p * 1.5f;
        object.PointsModified();
        return Size(role, tooth);
    };
    ASSERT_TRUE(Next());
    const float first = sculpt(Bottom, 34), second = sculpt(Bottom, 35);
    ASSERT_TRUE(Next());
    sculpt(Crown, 14);
    const auto worked = Look();
    // Choice 1 leads to the same step but makes no crowns, so what was remembered from the usual
    // way must not appear here.
    EXPECT_TRUE(work->WizardBack() && Next(1)) << "another way";
    EXPECT_NE(Look(), worked);
    EXPECT_TRUE(work->WizardBack() && work->WizardBack() && !work->CanWizardBack());
    // By the same ways with nothing changed before them, the parts must come back as the hand left
    // them, not newly grown.
    ASSERT_TRUE(Next() && Next());
    EXPECT_EQ(Look(), worked);

    // One tooth has changed before: the others keep what the hand made of them.
    EXPECT_TRUE(work->WizardBack() && work->WizardBack());
    // Twice 1.5 makes this margin 2.25 times as large. The bottom 35 rests on it, and 34 does not.
    sculpt(Margin, 35);
    sculpt(Margin, 35);
    std::string asked;
    bool answer = false;
    xReconstruction::Ask = [&](const QString& question) { return asked = question.toStdString(), answer; };
    // Going on would replace a bottom that was shaped by hand, so the user is asked. The question
    // names the bottom whose margin changed and leaves out its neighbour.
    EXPECT_EQ(work->WizardNext(0).error().kind, Failure::Kind::Cancelled);
    EXPECT_NE(asked.find("Bottom 35"), std::string::npos) << asked;
    EXPECT_EQ(asked.find("Bottom 34"), std::string::npos) << asked;
    answer = true;
    ASSERT_TRUE(Next());
    xReconstruction::Ask = {};
    EXPECT_EQ(Size(Bottom, 34), first);
    // In sizes of the scan, the margin was 1.5, its bottom 2.25 and after sculpting 3.375. The
    // changed margin is 3.375 now, so the new bottom is 5.0625.
    EXPECT_NE(Size(Bottom, 35), second);
}

TEST_F(Engine, TakesANewWorkflowBackWhole) {
    // The face belongs to no workflow. It is there to be named as a companion, and to show that
    // undo leaves the user's own objects alone.
    auto face = std::make_shared<xMeshLabel>("Face", TCADObjectType::FaceScan, document.GetFirstAvailableObjectId(),
                                             Sphere(9, 8).get());
    document.AddVisualObject(face, false);
    const auto before = Look();
    // Handed to Add directly, without being registered. Its begin pays no heed to the case and
    // gives one design with a margin, so one object is expected to be new.
    const WorkflowEntry entry{&crowns,
                              [](const WorkflowCase&) -> Result<WorkflowTable::Designs> {
                                  const auto design = std::make_shared<CrownDesign>();
                                  design->teeth[36];
                                  design->Set(Margin, 36, Sphere(2, 8));
                                  return WorkflowTable::Designs{design};
                              },
                              "", "",
                              [](const WorkflowTable& t) { return std::make_unique<Reconstruction<CrownDesign>>(t); }};
    WorkflowCase material;
    material.companions = {face->GetId()};
    ASSERT_TRUE(Workflows::Add(entry, material, true));
    EXPECT_TRUE(face->GetVisibility());
    const auto added = Look();
    EXPECT_EQ(added.size(), before.size() + 1);
    EXPECT_TRUE(History().Undo());
    // The snapshot holds visibility, too, so this also proves that what the new workflow had
    // hidden is seen again.
    EXPECT_EQ(Look(), before);
    // The one that remains is the fixture's.
    EXPECT_EQ(document.GetReconstructions().size(), 1u);
    EXPECT_TRUE(History().Redo());
    EXPECT_EQ(Look(), added);
    EXPECT_EQ(document.GetActiveReconstruction(), document.GetReconstructions().back().get());
}

TEST_F(Engine, BeginsWithScansWithoutTheirScraps) {
    // Areas go with the square of the size. Beside the jaw of 9, the scrap of 0.5 has about 0.003
    // of the area, below the limit of 0.01. The body of 2 has about 0.05, less for its coarse
    // facets, and stays.
    const auto jaw = Sphere(9, 60), scrap = Sphere(0.5, 8), body = Sphere(2, 4);
    const MeshPtr scan = MakePolyData();
    xMeshLibrary::MergePolys({jaw.get(), scrap.get(), body.get()}, scan.get(), false, false);
    // Colours are laid on the points to see that they survive when a region is cut out of the
    // mesh.
    vtkNew<vtkUnsignedCharArray> colors;
    colors->SetName(xArrayNames::Colors);
    colors->SetNumberOfComponents(3);
    colors->SetNumberOfTuples(scan->GetNumberOfPoints());
    colors->Fill(200);
    scan->GetPointData()->AddArray(colors);
    std::size_t left = 0;
    bool isColored = false;
    // The begin function notes what reaches it and then refuses. Add returns at that point, so the
    // empty make function is not called; calling it would throw.
    const WorkflowEntry entry{&crowns,
                              [&](const WorkflowCase& material) -> Result<WorkflowTable::Designs> {
                                  left = material.upperJaw->Triangles().size();
                                  isColored = material.upperJaw->GetPointData()->HasArray(xArrayNames::Colors);
                                  return Fail(Failure::Kind::BadInput, "That is all.");
                              },
                              "",
                              "",
                              {}};
    WorkflowCase material;
    material.upperJaw = scan;
    EXPECT_FALSE(Workflows::Add(entry, material));
    EXPECT_EQ(left, jaw->Triangles().size() + body->Triangles().size()) << "a scan body has few triangles";
    EXPECT_TRUE(isColored);
}

TEST_F(Engine, ChangesNothingWhenAnActFailsOrIsCancelled) {
    const auto before = Look();
    // Both jaws get their bottoms before the last act fails for the upper one, so there is
    // finished work that has to be dropped.
    const Status failed = work->WizardNext(1);
    ASSERT_FALSE(failed);
    EXPECT_EQ(failed.error().text, "Maxilla: No.");
    EXPECT_EQ(Look(), before);

    // Plays the user who cancels: it asks the run to stop and then waits for its end. The act
    // below spins until it sees that, so without the hook this test would hang.
    progressHooks().window = [](ProgressRun& run) {
        run.Cancel();
        run.Wait();
    };
    const Status cancelled = work->Change("Wait", {[](CrownDesign& d, Job& job) -> Status {
                                              d.meshes.clear();
                                              while (!job.IsCancelled()) std::this_thread::yield();
                                              // The act reports success although it was cancelled.
                                              // The run must count as cancelled all the same, and
                                              // the cleared meshes must not reach the document.
                                              return {};
                                          }});
    // The hooks are global and would cancel the runs of later tests, too.
    progressHooks() = {};
    ASSERT_FALSE(cancelled);
    EXPECT_EQ(cancelled.error().kind, Failure::Kind::Cancelled);
    EXPECT_EQ(Look(), before);
    document.DeleteVisualObject(document.GetVisualObjectById(1), false);
    EXPECT_EQ(work->Change("", {Grow(Margin, Scan)}).error().text, "Mandible: The scan was deleted.");
}

TEST_F(Engine, GivesActsMeshesWhereTheyLieWithTheirColours) {
    xMeshLabel& margin = *work->Find({Margin, 34});
    vtkNew<vtkUnsignedCharArray> colours;
    colours->SetName(xArrayNames::Colors);
    colours->SetNumberOfComponents(3);
    colours->SetNumberOfTuples(margin.GetMesh()->GetNumberOfPoints());
    colours->Fill(99);
    margin.GetMesh()->GetPointData()->AddArray(colours);
    vtkNew<vtkTransform> moved;
    moved->Translate(100, 0, 0);
    margin.SetTransform(moved);
    const Act<CrownDesign> copy = [](CrownDesign& d, Job&) -> Status {
        // The act runs for both jaws, and the upper one has no tooth 34, hence the search. The new
        // part gets the same mesh as the margin, with no copy between them.
        if (const auto own = d.meshes.find({Margin, 34}); own != d.meshes.end()) d.meshes[{Bottom, 34}] = own->second;
        return {};
    };
    ASSERT_TRUE(work->Change("Copy", {copy}));
    xPolyData& bottom = *work->Find({Bottom, 34})->GetMesh();
    // The bottom's own points lie around 100, so the act was given the margin's mesh with its
    // transform already applied.
    EXPECT_NEAR(bottom.GetPointsCenter()[0], 100, 0.1);
    EXPECT_TRUE(bottom.GetPointData()->HasArray(xArrayNames::Colors));
}

TEST_F(Engine, AGuestStandsInForAStepAndLeavesNoTrace) {
    ASSERT_TRUE(Next() && Next());
    const auto before = Look();
    ASSERT_TRUE(Next(1));
    // The one way is Apply, from the step of the crowns; the guest's own table has none.
    EXPECT_EQ(work->Ways().size(), 1u);
    EXPECT_TRUE(work->WizardBack());
    EXPECT_EQ(Look(), before);
    ASSERT_TRUE(Next(1));
    // The check keeps the index operator from making a tooth 35 in the upper jaw. Erasing 34 does
    // nothing where it is missing.
    const Act<Design> pontic = [](Design& d, Job&) -> Status {
        if (d.teeth.count(35)) d.teeth[35].type = Tooth::Type::Pontic;
        d.teeth.erase(34);
        return {};
    };
    // While a guest stands in, GetCurrent leads to it, and the change is made in its designs, not
    // yet in those of the crowns.
    ASSERT_TRUE(dynamic_cast<Reconstruction<Design>&>(work->GetCurrent()).Change("Teeth", {pontic}));
    // Apply takes over the teeth and then grows the bottoms. That erases the one under the new
    // pontic, and the parts of 34 go with their tooth.
    ASSERT_TRUE(Next());
    EXPECT_EQ(work->Title(), "Modelling");
    EXPECT_FALSE(work->Find({Bottom, 35})) << "a pontic has no bottom";
    EXPECT_FALSE(work->Find({Crown, 34})) << "with its tooth";
    EXPECT_TRUE(work->WizardBack());
    EXPECT_TRUE(work->Find({Bottom, 35}) && work->Find({Bottom, 34}));
    EXPECT_EQ(work->Take()[0].teeth, start[0].teeth);
}

TEST_F(Engine, TakesFromAGuestWhatWasShapedThereAfterTheWayBack) {
    // Through 0, 2 and 4 to the guest, and by Apply back to 4, so there is a result that could be
    // brought back later.
    ASSERT_TRUE(Next() && Next() && Next(1) && Next());
    EXPECT_TRUE(work->Find({Bottom, 35}) && work->WizardBack());
    const Act<Design> shape = [](Design& d, Job&) -> Status {
        if (!d.teeth.count(35)) return {};
        d.teeth[35].type = Tooth::Type::Pontic;
        d.Set(Margin, 35, Sphere(2, 8));
        return {};
    };
    ASSERT_TRUE(dynamic_cast<Reconstruction<Design>&>(work->GetCurrent()).Change("Shape", {shape}));
    // The same way as before, but the guest has changed since. The result must be made anew; the
    // remembered one would still have a bottom for 35.
    ASSERT_TRUE(Next());
    EXPECT_FALSE(work->Find({Bottom, 35})) << "it is as it was before the guest changed";
}

TEST_F(Engine, BackTakesAToothWithAllThatWasMadeForIt) {
    ASSERT_TRUE(Next());
    const auto before = Look();
    // This way adds tooth 36 to the lower jaw and makes no mesh for it.
    ASSERT_TRUE(Next(1));
    // Margins belong to step 0, so leaving step 4 would not remove this one for its role. It has
    // to go because its tooth goes.
    const Act<CrownDesign> margin = [](CrownDesign& d, Job&) -> Status {
        if (d.teeth.count(36)) d.meshes[{Margin, 36}] = d.meshes.at({Margin, 35});
        return {};
    };
    ASSERT_TRUE(work->Change("Margin", {margin}));
    EXPECT_TRUE(work->Find({Margin, 36}));
    EXPECT_TRUE(work->WizardBack());
    EXPECT_EQ(Look(), before);
}

TEST_F(Engine, KeepsWhatToolsCutOffItsObjects) {
    ASSERT_TRUE(Next());
    // Does what a cutting tool does: the piece starts as a copy of its source under a new number,
    // enters the document, and is then made known to the workflow as the source's child.
    const auto cut = [this](const Part& part) {
        const xMeshLabel& source = *work->Find(part);
        auto piece = std::make_shared<xMeshLabel>(&source, document.GetFirstAvailableObjectId());
        document.AddVisualObject(piece, true);
        work->AddChildObjectId(source.GetId(), piece->GetId());
        return piece->GetId();
    };
    const int piece = cut({Bottom, 34});
    EXPECT_TRUE(work->ContainsObject(piece) && work->IsChildObject(piece));
    // The scan, two margins and two bottoms of the lower jaw make five; the piece would be a
    // sixth.
    EXPECT_EQ(work->Take()[0].meshes.size(), 5u) << "acts don't see it";
    // Step 4 doesn't show bottoms, and the piece has to follow its parent in that, both out of
    // sight and back.
    ASSERT_TRUE(Next());
    EXPECT_FALSE(document.GetVisualObjectById(piece)->GetVisibility());
    EXPECT_TRUE(work->WizardBack());
    EXPECT_TRUE(document.GetVisualObjectById(piece)->GetVisibility());
    EXPECT_TRUE(work->WizardBack());
    EXPECT_FALSE(document.GetVisualObjectById(piece)) << "it goes with the step that made its parent";
}

TEST_F(Engine, KeepsItsArticulator) {
    auto articulator = std::make_shared<xArticulatorLibrary>();
    // A letter beyond ASCII, to see that the name keeps its encoding through saving and loading.
    articulator->name = "Ärmel";
    articulator->version = TArticulatorVersion::SAMSAM3Adjustable;
    articulator->lengths["IntercondylarDistance"] = 110;
    articulator->settings = {
        {TArticulatorMovement::CondylarAngleLeft, "", "", "°", 42, 0, 60},
        {TArticulatorMovement::BennettInsertLeft, "", "", "", 0, 0, 0, {"Blue", "Green"}, "Green"}};
    articulator->parts = {{"UpperPart1", "u.stl", Sphere(5, 8)}, {"LowerPart36", "l.stl", Sphere(6, 8)}};
    articulator->place = teeth::Rotation({0, 0, 1}, 30, {1, 2, 3});
    const std::size_t before = document.GetVisualObjects().size();
    ASSERT_TRUE(work->SetArticulator(articulator, "Setup"));
    // One object for each of the two parts.
    EXPECT_EQ(document.GetVisualObjects().size(), before + 2);
    EXPECT_TRUE(History().Undo());
    EXPECT_FALSE(work->GetArticulator());
    EXPECT_EQ(document.GetVisualObjects().size(), before);
    EXPECT_TRUE(History().Redo());
    EXPECT_TRUE(Next()) << "it stays from step to step";
    // A copy is edited, so the articulator that the workflow already holds isn't changed behind
    // its back. The new values count from KeepArticulator on.
    articulator = std::make_shared<xArticulatorLibrary>(*articulator);
    articulator->settings[0].value = 43;
    articulator->excluded[1] = {1, -1, 2};
    work->KeepArticulator(articulator);

    const QTemporaryDir folder;
    ASSERT_TRUE(document.SaveProject(folder.path(), "test", false));
    ASSERT_TRUE(document.LoadProject(folder.path(), "test", false));
    work = dynamic_cast<Reconstruction<CrownDesign>*>(document.GetReconstructions().at(0).get());
    const auto kept = work->GetArticulator();
    ASSERT_TRUE(kept);
    EXPECT_EQ(kept->name, "Ärmel");
    EXPECT_EQ(kept->Get(TArticulatorMovement::CondylarAngleLeft), 43);
    EXPECT_EQ(kept->Find(TArticulatorMovement::BennettInsertLeft)->insert, "Green");
    EXPECT_EQ(kept->excluded, articulator->excluded);
    // Placements are compared by where they take a point far from the origin, as a small error in
    // the rotation would show there most.
    EXPECT_LT(distance(kept->place({55, 0, 0}), articulator->place({55, 0, 0})), 1e-9);
    ASSERT_EQ(kept->parts.size(), 2u);
    EXPECT_EQ(kept->parts[1].type, "LowerPart36");
    EXPECT_GT(kept->parts[1].mesh->GetNumberOfPolys(), 10);
    ASSERT_TRUE(work->GetArticulatorPart(1));
    // Going on and back removes parts that belong to teeth or steps. The articulator belongs to
    // neither and has to stay.
    EXPECT_TRUE(Next() && work->WizardBack());
    EXPECT_TRUE(work->GetArticulatorPart(1)) << "no tooth takes it along";
}

TEST_F(Engine, ShowsAddedGumWhereverItsJawIs) {
    ASSERT_TRUE(Next());
    const int scan = work->Find({Scan, 0})->GetId();
    const auto gum = std::make_shared<xMeshLabel>("Gum", TCADObjectType{15}, document.GetFirstAvailableObjectId(),
                                                  Sphere(1, 8).get());
    // The parent is the scan, which the user brought and no step made. So the gum outlives the way
    // back to step 0, where a piece cut off a bottom would go.
    gum->SetParentIds({scan});
    document.AddVisualObject(gum, false);
    work->AddChildObjectId(scan, gum->GetId());
    ASSERT_TRUE(Next());
    EXPECT_FALSE(gum->GetVisibility()) << "nor is the jaw";
    EXPECT_TRUE(work->WizardBack());
    EXPECT_TRUE(gum->GetVisibility());
    EXPECT_TRUE(work->WizardBack());
    EXPECT_TRUE(gum->GetVisibility());
    EXPECT_EQ(document.GetVisualObjectById(gum->GetId()), gum.get());
    EXPECT_TRUE(work->IsChildObject(gum->GetId()));
}

TEST_F(Engine, KnowsTheToothThatWasClicked) {
    std::vector<std::pair<int, int>> heard;
    work->RegisterLambda(this, [&heard](int now, int before) { heard.emplace_back(now, before); });
    work->PickActiveTooth(*work->Find({Margin, 35}));
    // The scan belongs to no single tooth, so this click must leave the active tooth as it is and
    // tell the listener nothing.
    work->PickActiveTooth(*work->Find({Scan, 0}));
    work->PickActiveTooth(*work->Find({Margin, 14}), true);
    // Each pair is the new tooth and the one before. It begins with 0, as no tooth was active, and
    // the click on the scan leaves no pair.
    EXPECT_EQ(heard, (std::vector<std::pair<int, int>>{{35, 0}, {14, 35}}));
    EXPECT_TRUE(work->CopyFromPreviousActiveTooth());
    // Choosing a tooth without the wish to copy takes back the wish from the click before.
    work->SetActiveTooth(34);
    EXPECT_FALSE(work->CopyFromPreviousActiveTooth());
    // The listener writes to a local of this test, so it must be gone before that is.
    work->UnregisterLambda(this);
    work->Rename("Front");
    EXPECT_EQ(work->GetName(), "Front");
    EXPECT_TRUE(History().Undo());
    EXPECT_EQ(work->GetName(), "Crowns");
}

TEST(UndercutDirection, LeadsOffTheJawAcrossItsFlatSide) {
    // A sphere is pressed to a plate, 4 to 2 to 0.3, and turned around the y axis. Its flat side
    // then faces (s, 0, c): at 20 degrees about (0.34, 0, 0.94).
    const auto tilted = [](double degrees) {
        auto mesh = Sphere(3, 12);
        const double c = std::cos(degrees * std::numbers::pi / 180), s = std::sin(degrees * std::numbers::pi / 180);
        for (ml::vec3f& p : mesh->Points()) {
            const double x = 4 * p.x, z = 0.3 * p.z;
            p = ml::vec3f(ml::vec3d(c * x + s * z, 2 * p.y, c * z - s * x));
        }
        return mesh;
    };
    // A tilt of 20 degrees is followed exactly, while one of 44 is expected to end at 30.
    for (const auto& [tilt, expected] : {std::pair(20., 20.), {44., 30.}})
        for (const bool upper : {false, true}) {
            const ml::vec3d way = FindUndercutDirection(*tilted(tilt), upper);
            // For the upper jaw the way points down, so z changes its sign before the angle is
            // taken. The way's x is then negative, too, as the next line checks.
            EXPECT_NEAR(std::acos(way.z * (upper ? -1 : 1)) * 180 / std::numbers::pi, expected, 0.5);
            EXPECT_EQ(way.x < 0, upper);
        }
}

TEST_F(Engine, IsTakenUpWhereItWasLeft) {
    const auto face = std::make_shared<xMeshLabel>("Face", TCADObjectType::FaceScan,
                                                   document.GetFirstAvailableObjectId(), Sphere(9, 8).get());
    document.AddVisualObject(face, false);
    work->SetCompanions({face->GetId()});
    std::vector<std::map<int, std::string>> stages{Look()};
    ASSERT_TRUE(Next());
    stages.push_back(Look());
    // The text has a letter beyond ASCII and angle brackets, which would break the project's
    // markup if they were written as they are.
    ASSERT_TRUE(
        work->Change("Material", {[](CrownDesign& d, Job&) -> Status { return d.material = "ä<b>", Status(); }}));
    ASSERT_TRUE(Next());
    // The project is saved while the guest is open, so the guest and its step must come back as
    // well.
    ASSERT_TRUE(Next(1));
    work->SetMeshLabelEdit(work->Find({Bottom, 35})->GetId());
    const auto left = Look();
    const QTemporaryDir folder;
    SetTeethLibraryGUID(*work, "own");
    ASSERT_TRUE(document.SaveProject(folder.path(), "test", false));
    // Set after saving, so that the value can't be right by chance: loading has to put the saved
    // one in its place.
    SetTeethLibraryGUID(*work, "another");
    ASSERT_TRUE(document.LoadProject(folder.path(), "test", false));
    work = dynamic_cast<Reconstruction<CrownDesign>*>(document.GetReconstructions().at(0).get());
    ASSERT_TRUE(work);
    EXPECT_EQ(Look(), left);
    EXPECT_EQ(work->Take()[1].material, "ä<b>");
    ASSERT_EQ(work->GetUnknownElements().size(), 1u) << "the material that it began with";
    EXPECT_EQ(work->GetUnknownElements().front().text(), "wax");
    EXPECT_EQ(GetTeethLibraryGUID(*work), "own");
    EXPECT_EQ(work->GetCompanions().size(), 1u);
    EXPECT_TRUE(dynamic_cast<Reconstruction<Design>*>(&work->GetCurrent()));
    EXPECT_EQ(work->GetMeshLabelEdit(), work->Find({Bottom, 35}));
    // From the guest to step 4 and on to 2. The loaded project must therefore hold earlier steps,
    // not just the one it was saved in.
    EXPECT_TRUE(work->WizardBack() && work->WizardBack());
    EXPECT_FALSE(work->GetMeshLabelEdit());
    EXPECT_EQ(Look(), stages[1]);
    EXPECT_TRUE(work->WizardBack());
    EXPECT_EQ(Look(), stages[0]);
    EXPECT_TRUE(Next());

    document.DeleteReconstruction(work, false, false, false);
    // The two scans and the face.
    EXPECT_EQ(document.GetVisualObjects().size(), 3u) << "only what the user brought remains";
}

TEST_F(Engine, LeadsBackToNothingAfterLoading) {
    ASSERT_TRUE(Next());
    // No teeth are left when step 2 ends, and the way on adds 36 to the lower jaw.
    ASSERT_TRUE(work->Change("Teeth", {[](CrownDesign& d, Job&) -> Status { return d.teeth.clear(), Status(); }}));
    ASSERT_TRUE(Next(1));
    const QTemporaryDir folder;
    ASSERT_TRUE(document.SaveProject(folder.path(), "test", false));
    ASSERT_TRUE(document.LoadProject(folder.path(), "test", false));
    work = dynamic_cast<Reconstruction<CrownDesign>*>(document.GetReconstructions().at(0).get());
    ASSERT_TRUE(work);
    EXPECT_EQ(work->Take()[0].teeth.count(36), 1u);
    EXPECT_TRUE(work->WizardBack());
    // The step before had an empty list of teeth. After loading, that must be read as none, not as
    // nothing known, or tooth 36 would stay.
    EXPECT_TRUE(work->Take()[0].teeth.empty());
}

const auto maker =
    Workflow<Design>(902, "TestMakerReconstruction", "Maker").step(0, "Maker", "").makes({Margin}).shows({{Margin, 1}});

// The host's designs are ignored, and the margin gets tooth 0, as there are no teeth here.
std::unique_ptr<xReconstruction> OpenMaker(const std::vector<Design>&) {
    auto guest = std::make_unique<Reconstruction<Design>>(maker);
    Design design;
    design.Set(Margin, 0, Sphere(5, 8));
    guest->Begin(std::vector{design});
    return guest;
}

// The hub has choices 1 and 2, one for each kind of step: a tool that works on the project's own
// objects, and a guest that leaves its margin to the project. Both lead back by choice 0.
const auto hub = Workflow<Design>(903, "TestHubReconstruction", "Hub")
                     .step(0, "Hub", "")
                     .hub()
                     .next(1, 1, "Tool")
                     .next(2, 2, "Guest")
                     .step(1, "Tool", "")
                     .next(0, 0, "End")
                     .step(2, "Guest", "")
                     .guest(OpenMaker)
                     .leaves({Margin})
                     .next(0, 0, "End");

// Without the fixture, as the tools need a document with nothing but the project's own objects.
// The workflow lives on the stack and isn't added to the document.
TEST(Hub, KeepsOrDiscardsWhatToolsDoToTheProjectsOwnObjects) {
    xDocument document{"", "", ""};
    document.Create({});
    const auto add = [&](double size) {
        const int id = document.GetFirstAvailableObjectId();
        document.AddVisualObject(
            std::make_shared<xMeshLabel>("Object", TCADObjectType::Generic, id, Sphere(size, 8).get()), false);
        return id;
    };
    const int edited = add(3), deleted = add(4);
    Reconstruction<Design> work(hub);
    work.Begin(std::vector{Design()});
    const auto before = Engine::Look(document);
    // Discarding comes first, because it must restore the changed and the deleted object, and the
    // second round starts from them.
    for (const bool keeps : {false, true}) {
        ASSERT_TRUE(work.WizardNext(1));
        EXPECT_TRUE(work.BackDiscards());
        xMeshLabel* const object = document.GetMeshLabelById(edited);
        for (ml::vec3f& p : object->GetMesh()->Points()) p = p * 2.f;  // as a brush does it
        object->MeshModified();
        vtkNew<vtkTransform> moved;
        moved->Translate(1, 0, 0);
        object->SetTransform(moved);
        // With the edit, the move and the new object, this covers the kinds of change that Back
        // has to revert and End has to keep.
        document.DeleteVisualObject(document.GetVisualObjectById(deleted), true);
        const int added = add(5);
        const auto changed = Engine::Look(document);
        ASSERT_TRUE(keeps ? bool(work.WizardNext(0)) : work.WizardBack());
        EXPECT_EQ(Engine::Look(document), keeps ? changed : before);
        EXPECT_TRUE(work.IsAtHub() && !work.CanWizardBack());
        // After the kept round the document has the edited object and the added one. Without the
        // latter, the count of two below means the edited object and what the guest left.
        if (keeps) document.DeleteVisualObject(document.GetVisualObjectById(added), false);
    }
    ASSERT_TRUE(work.WizardNext(2));
    // The guest's step shows none of the project's objects; the edited one is seen again once the
    // way leads back to the hub.
    EXPECT_FALSE(document.GetVisualObjectById(edited)->GetVisibility());
    ASSERT_TRUE(work.WizardNext(0));
    EXPECT_TRUE(document.GetVisualObjectById(edited)->GetVisibility());
    ASSERT_EQ(document.GetVisualObjects().size(), 2u);
    const xVisualObject& made = *document.GetVisualObjects().back();
    EXPECT_TRUE(made.GetVisibility() && !work.ContainsObject(made.GetId())) << "it is the project's now";
}

}  // namespace
