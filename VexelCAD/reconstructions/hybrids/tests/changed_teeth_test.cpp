/*
 * A three-tooth bridge is worked through to its finished bodies, then one tooth at a time is
 * changed or left out, and mesh hashes show whether the others came through unaltered. The fixture
 * hands a copy of the design to the reconstruction and drives it through the hybrid step table. On
 * the way it supplies the margin lines and implant positions that a user would set by hand. The
 * random changes build on each other: each round starts from the finished state that the last one
 * left.
 */
#include <gtest/gtest.h>

#include <random>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/io/implants/xImplantsDatabase.h"
#include "VexelCAD/library/margins/tests/stumps.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/volume/tests/arch.h"
#include "VexelCAD/reconstructions/hybrids/HybridWaxup.h"
#include "VexelCAD/reconstructions/steps/Implants.h"
#include "VexelCAD/reconstructions/steps/Steps.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using namespace CrownWorkflow;

namespace {

/// A bridge on a prepared tooth, an implant and a scanned base.
class ChangedTeeth : public testing::Test {
protected:
    ChangedTeeth() {
        document.Create({});
        HybridDesign design;
        EXPECT_TRUE(HybridTeeth::Set({35}, ToothKind::Cemented)(design, Job::Silent()));
        EXPECT_TRUE(HybridTeeth::Set({36}, ToothKind::ScanBodyScrew)(design, Job::Silent()));
        EXPECT_TRUE(HybridTeeth::Set({37}, ToothKind::TiBaseScrew)(design, Job::Silent()));
        design.Set(Roles::Model, 0, MakeArch(Patient(), {.triangles = 50'000}));
        design.Set(WaxupWorkflow::Waxup, 0, ToMesh(Patient().Waxup({.teeth = {35, 36, 37}, .triangles = 20'000})));
        work.Begin({std::make_shared<HybridDesign>(design)});
        // Questions are answered with yes and their text is gathered, so a test can tell
        // afterwards whether one was put. The callback is static and holds this fixture, so the
        // destructor has to clear it.
        xReconstruction::Ask = [this](const QString& question) { return asked += question.toStdString(), true; };
    }
    ~ChangedTeeth() override { xReconstruction::Ask = {}; }

    // Built once and shared by all calls. 35 and 37 have stumps to trace a margin on and 36 has an
    // implant, which decides the kinds each tooth can be given later.
    static const phantom::Head& Patient() {
        static const phantom::Head head([] {
            phantom::HeadOptions options;
            options.stumps = {35, 37};
            options.implants = {36};
            return options;
        }());
        return head;
    }
    // The step must be in the hybrid table, as the result of the search is dereferenced directly.
    static int Number(const SharedStep& step) { return *Steps::Find(HybridWaxup::Table(), step); }

    /// What only the user can, for teeth that lack it.
    void Give() {
        const Act<CrownDesign> give = [](CrownDesign& design, Job&) -> Status {
            for (const phantom::MarginTruth& truth : Patient().Truth().margins) {
                const auto line = design.margins.find(truth.fdi);
                // Only a tooth that has a margin entry still undefined gets a line. A defined one
                // is passed over, so repeated calls don't append the same points again.
                if (line == design.margins.end() || line->second.IsDefined()) continue;
                for (const auto& p : truth.line) line->second.points.emplace_back(ml::vec3d(p.data()));
                line->second.seeds = {line->second.points.front()};
            }
            // Loaded once and shared by the registrations. It is a copy of the library's entry, so
            // it outlives the database that is local to this block.
            static const auto implant = [] {
                const xImplantsDatabase all({"Resources/cad_implant_libraries"});
                auto own = std::make_shared<xImplantLibraryEntry>(*all.GetImplantLibraries().at(0).Leaves().front());
                EXPECT_TRUE(own->LoadMeshes());
                return own;
            }();
            for (const phantom::ImplantTruth& truth : Patient().Truth().implants) {
                // Teeth that were left out and implants that are registered already are skipped,
                // which lets this run before each step without undoing anything.
                if (!design.teeth.count(truth.fdi) || design.implants.Registered(truth.fdi)) continue;
                const ml::vec3d x(truth.flat.data()), z(truth.axis.data());
                xMarkerRegistration& found = design.implants[truth.fdi];
                found.implant = implant;
                found.transform = {x, cross(z, x), z, ml::vec3d(truth.platform.data())};
                ScanBodies::Remember(found, *design.Mesh(Roles::Model));
            }
            return {};
        };
        ASSERT_TRUE(crowns.Change("Hand", {give}));
    }
    // Gives what is missing before each step, then takes the way that leads to the wanted step.
    // Ways are matched by their destination and looked up anew each time, since they belong to the
    // step the work is at.
    void Go(std::initializer_list<const SharedStep*> steps) {
        for (const SharedStep* const step : steps) {
            ASSERT_NO_FATAL_FAILURE(Give());
            const auto& ways = HybridWaxup::Table().steps.at(work.GetWizardStep()).ways;
            const auto way = std::ranges::find(ways, Number(*step), &WorkflowTable::Way::to);
            ASSERT_NE(way, ways.end()) << step->title;
            const Status went = work.WizardNext(way->choice);
            ASSERT_TRUE(went) << step->title << ": " << went.error().text;
        }
    }
    // The first try goes without help. If it stops short of the step, what only the user can give
    // is added and it tries again, three times at most. Success is judged by the step reached; the
    // last status only feeds the message.
    void Return(int step) {
        Status failure;
        for (int i = 0; i < 3 && work.GetWizardStep() != step; ++i) {
            if (i > 0) {
                ASSERT_NO_FATAL_FAILURE(Give());
            }
            failure = work.WizardReturn(step);
        }
        ASSERT_EQ(work.GetWizardStep(), step)
            << work.Title().toStdString() << ": " << (failure ? "" : failure.error().text);
    }
    void GoBackTo(int step) {
        while (work.GetWizardStep() != step) ASSERT_TRUE(work.WizardBack());
    }
    /// Everything, or what rests on all teeth but that one alone.
    std::map<std::string, std::size_t> Look(int without = 0) const {
        // The key is the part's name and number, the value a hash, so two looks are equal only if
        // the same parts exist with the same hashes. With a tooth given, meshes under number 0,
        // such as the model and the waxup, are left out.
        std::map<std::string, std::size_t> all;
        const auto designs = work.Take();
        for (const auto& [part, mesh] : designs.front()->meshes)
            if (!without ||
                (part.second > 0 && part.second != without && (part.first == Bottom || part.first == Merged)))
                all[part.first.element + std::to_string(part.second)] = mesh->GetHash(0);
        return all;
    }

    xDocument document{"", "", ""};
    Reconstruction<CrownDesign> crowns{HybridWaxup::Table()};
    xReconstruction& work = crowns;
    std::string asked;
};

}  // namespace

TEST_F(ChangedTeeth, LeaveTheOthersAsTheyWere) {
    using Kinds = std::vector<std::optional<ToothKind>>;  // nothing: it is left out
    // 35 and 37 can take the kinds of the first list or be left out; 36 stays on its implant in
    // one of two kinds, so it is never missing.
    const Kinds onLine{ToothKind::Cemented, ToothKind::TiBaseScrew, ToothKind::TiBaseAbutment, {}},
        onImplant{ToothKind::ScanBodyScrew, ToothKind::ScanBodyAbutment};
    const int assignment = work.GetWizardStep(), finished = Number(Steps::Anatomical);
    ASSERT_NO_FATAL_FAILURE(Go({&Steps::MarginLines, &Steps::ScanBodies, &Steps::WaxupEdit, &Steps::InsideParts,
                                &Steps::BottomMargins, &Steps::Modelation}));
    // Raises the points above each crown's middle by 0.1, as an edit by hand would: with the
    // middle at 5, a point at 6 goes to 6.1 and one at 4 stays. A crown that is built anew would
    // lose this and show another hash.
    for (const int tooth : {35, 36, 37}) {
        xMeshLabel& crown = *work.Find({Merged, tooth});
        const double middle = crown.GetMesh()->GetPointsCenter()[2];
        for (ml::vec3f& p : crown.GetMesh()->Points())
            if (p.z > middle) p.z += 0.1f;
        crown.PointsModified();
    }
    ASSERT_NO_FATAL_FAILURE(Go({&Steps::ScrewAccesses, &Steps::Anatomical}));

    // The fixed seed repeats the same run, though the distribution may draw other numbers with
    // another standard library.
    std::mt19937 random(7);
    const auto any = [&](int count) { return std::uniform_int_distribution<int>(0, count - 1)(random); };
    for (int i = 0; i < 5; ++i) {
        const int tooth = 35 + any(3);
        const Kinds& kinds = tooth == 36 ? onImplant : onLine;
        const auto kind = kinds[any(static_cast<int>(kinds.size()))];
        SCOPED_TRACE(std::to_string(tooth) + " becomes " + std::to_string(kind ? static_cast<int>(*kind) : -1));
        // Has to be taken before going back, while the finished state still stands. At least two
        // entries are asked for, so that the comparison below can't pass on an empty map.
        const auto others = Look(tooth);
        EXPECT_GE(others.size(), 2u);
        ASSERT_NO_FATAL_FAILURE(GoBackTo(assignment));
        ASSERT_TRUE(crowns.Change("Set Type", {kind ? HybridTeeth::Set({tooth}, *kind) : HybridTeeth::Remove(tooth)}));
        ASSERT_NO_FATAL_FAILURE(Return(finished));
        EXPECT_EQ(Look(tooth), others);
        // The text gathers from the start of the test, so a question in an earlier round would
        // show here too.
        EXPECT_EQ(asked, "");
        const auto worked = Look();
        // One to six steps back with nothing changed. Returning must then give the same hashes for
        // all parts, the changed tooth included.
        for (int back = 1 + any(6); back > 0; --back) ASSERT_TRUE(work.WizardBack());
        ASSERT_NO_FATAL_FAILURE(Return(finished));
        EXPECT_EQ(Look(), worked) << "there and back";
    }
    const CrownDesign design = crowns.Take().front();
    for (const int tooth : design.Restored())
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(design.Mesh(Finished, design.BodyOf(tooth)))) << tooth;
}
