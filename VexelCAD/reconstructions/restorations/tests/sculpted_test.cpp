/*
 * Checks that a crown shaped by hand keeps its shape when margins change after it. The wizard runs
 * up to the modelling, the crown's top is raised, and then the wizard goes back twice, once to add
 * tooth 37 and once to give 35 another edge. After each return the raised points still have to lie
 * on the new crown, and no question may have come up.
 */
#include <gtest/gtest.h>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/margins/tests/stumps.h"
#include "VexelCAD/library/volume/tests/arch.h"
#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"
#include "VexelCAD/reconstructions/restorations/Rows.h"
#include "VexelCAD/reconstructions/steps/Roles.h"
#include "VexelCAD/reconstructions/steps/Steps.h"
#include "VexelCAD/reconstructions/waxups/WaxupBridge.h"

using namespace CrownWorkflow;

TEST(SculptedCrowns, AreLedToOtherMarginsAndOutliveNewNeighbours) {
    static const phantom::Head patient = MakePrepared({35, 37});
    xDocument document{"", "", ""};
    document.Create({});
    const WorkflowTable& table = Restorations::Table(Restorations::Crowns);
    const int margins = *Steps::Find(table, Steps::MarginLines), modelation = *Steps::Find(table, Steps::Modelation);
    const auto trace = [](int tooth, float lower) {
        xMarginLine line{.tooth = tooth};
        for (const phantom::MarginTruth& truth : patient.Truth().margins)
            for (const auto& p : truth.line)
                if (truth.fdi == tooth) line.points.emplace_back(ml::vec3d(p[0], p[1], p[2] - lower));
        line.seeds = {line.points.front()};
        return line;
    };
    const auto design = std::make_shared<WaxupBridgeDesign>();
    design->teeth[35];
    design->margins[35] = trace(35, 0);
    design->Set(Roles::Model, 0, MakeArch(patient, {.triangles = 60'000}));
    Reconstruction<CrownDesign> crowns(table);
    xReconstruction& work = crowns;
    work.Begin({design});
    std::string asked;
    // Says yes to each question and notes it, so that an empty `asked` shows that the wizard went
    // back and forth without one.
    xReconstruction::Ask = [&](const QString& question) { return asked += question.toStdString(), true; };
    while (work.GetWizardStep() != modelation) {
        const Status went = work.WizardNext(0);
        ASSERT_TRUE(went) << went.error().text;
    }
    xMeshLabel& crown = *work.Find({Merged, 35});
    const double middle = crown.GetMesh()->GetPointsCenter()[2];
    std::vector<ml::vec3f> shaped;
    // The lift grows from 0 at 1 above the middle to 0.4 at 2 above it; a point at 1.5 rises by
    // 0.2. `shaped` keeps the places after the lift, which are sought in the later meshes.
    for (ml::vec3f& p : crown.GetMesh()->Points())
        if (const auto above = static_cast<float>(p.z - middle - 1); above > 0)  // as a brush does, without a step
            shaped.push_back(p += ml::vec3f(0, 0, 0.4f * std::min(above, 1.f)));
    crown.PointsModified();

    // A neighbour joins in, and then the first one gets another edge.
    for (const xMarginLine& line : {trace(37, 0), trace(35, 0.1f)}) {
        while (work.GetWizardStep() != margins) ASSERT_TRUE(work.WizardBack());
        const Act<CrownDesign> add = [&](CrownDesign& own, Job&) -> Status {
            own.teeth[line.tooth];
            own.margins[line.tooth] = line;
            return {};
        };
        ASSERT_TRUE(crowns.Change("Margin Line", {add}));
        const Status went = work.WizardReturn(modelation);
        ASSERT_TRUE(went) << went.error().text;
        ASSERT_EQ(work.GetWizardStep(), modelation);
        EXPECT_EQ(asked, "");
        // The crown is looked up anew in each round, since its mesh may be another one now. The
        // limit for `closest` is a squared distance, hence 0.03 * 0.03.
        const auto now = work.Find({Merged, 35})->GetMesh()->polygon_tree();
        const auto isThere = [&](const ml::vec3f& p) { return bool(now->closest(p, 0.03f * 0.03f)); };
        EXPECT_GT(std::ranges::count_if(shaped, isThere), 0.98 * shaped.size()) << line.tooth;
        ASSERT_TRUE(work.Find({Merged, 37}));
    }
    xReconstruction::Ask = {};
}
