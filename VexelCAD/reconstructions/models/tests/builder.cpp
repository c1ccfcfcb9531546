#include <gtest/gtest.h>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/models/OrientedBox.h"
#include "VexelCAD/reconstructions/models/ModelBuilderWorkflow.h"

using ml::vec3d;
using namespace ModelBuilderWorkflow;

static MeshPtr MakeBox(const vec3d& min, const vec3d& max) {
    return MeshPtr(MakeBoxes({{min, max}}, {vec3d(1, 0, 0), {0, 1, 0}, {0, 0, 1}}));
}

TEST(Occlusors, JoinAHollowModelWithoutClosingItsHollow) {
    ModelBuilderDesign design;
    design.jaw = xDocument::Mandible;
    const MeshPtr block = MakeBox({-10, -10, -10}, {10, 10, 10}), hollow = MakeBox({-8, -8, -11}, {8, 8, 8});
    xPolyDataPtr whole = MakePolyData();
    whole->ShallowCopy(block.get());
    auto cup = SolidChain(std::move(whole), 1, Job::Silent()).Subtract("hollow", hollow.get()).Take();
    ASSERT_TRUE(cup) << cup.error().text;
    design.Set(Roles::Model, 0, std::move(*cup));
    const MeshPtr plate = MakeBox({-9, -9, -1}, {9, 30, 1}), away = MakeBox({20, 0, 0}, {25, 5, 5});
    ASSERT_TRUE(AddOcclusor({plate, plate, nullptr})(design, Job::Silent()));
    ASSERT_TRUE(AddOcclusor({away, away, nullptr})(design, Job::Silent()));
    EXPECT_TRUE(design.Mesh(Occlusor, 2));

    const Status fused = Table.steps.at(Occlusors).ways.front().acts.front()(design, Job::Silent());
    ASSERT_TRUE(fused) << fused.error().text;
    xPolyData* const model = design.Mesh(Roles::Model);
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(model));
    EXPECT_EQ(model->GetNumberOfRegions(), 1);
    EXPECT_NEAR(model->GetBounds()[3], 30, 1e-4);
    EXPECT_NEAR(model->GetBounds()[1], 10, 1e-4);
    EXPECT_TRUE(design.problems.contains("Occlusor 2")) << design.problems.toStdString();
    EXPECT_FALSE(design.problems.contains("Occlusor 1"));
}

TEST(ModelBuilderDesign, KeepsWhatTheUserSet) {
    ModelBuilderDesign set, read;
    set.die.ShowReplica = set.hasNamedReplicas = true;
    set.die.FixationProtection = 1.5f;
    set.dieWays = {{35, {1, 2, 3}, {0, 0, 1}}};
    set.analogs[36] = {{.XYOffset = 0.2f, .BottomAccess = true}};
    set.gumCones.Primitives = true;
    set.gumFixation.ApplyFixation = true;
    set.gingivaSlots[1] = {.points = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};
    set.pins = {{.middle = {4, 5, 6}, .bulgeHeight = 2}};
    const ModelBuilderDesign fresh;
    int changed = 0;
    for (const DesignKind::Field& field : DesignKind::Of<ModelBuilderDesign>().fields) {
        if (field.equal(set, fresh)) continue;
        ++changed;
        QDomDocument document;
        QDomElement root = document.createElement("Design");
        field.write(set, document, root, nullptr);
        field.read(read, root.firstChildElement(field.name), nullptr);
        EXPECT_TRUE(field.equal(set, read)) << field.name;
    }
    EXPECT_EQ(changed, 8);
}
