#include <QToolButton>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/gui/edit/TModelEditPanel.h"
#include "VexelCAD/library/volume/tests/arch.h"
#include "VexelCAD/tools/repair/xRemoveSmallComponentsWidget.h"
#include "VexelView/cad/xVexelCADPlanner.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/project/TPlannerProject.h"
#include "VexelView/scans/Scans.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "VexelView/window/tests/openwindow.h"

namespace {

void Register() {
    RegisterProject();
    RegisterScans();
    RegisterCadModule();
}

constexpr std::array<int, 3> voxels{100, 100, 80};

void Press(TMainForm& form, const char* button) {
    auto* const found = form.findChild<QToolButton*>(button);
    ASSERT_TRUE(found && found->isEnabled()) << button;
    found->click();
    kit::Settle(20000);
}

void Open(TMainForm& form, TabWidgetTab tab) {
    form.MainTabWidget->getTabButton(tab)->click();
    kit::Settle(20000);
}

/// Opens the surface editor from the page of the scans and takes the loose pieces away.
void RemovePieces(TMainForm& form) {
    Open(form, TabWidgetTab::DataImport);
    Press(form, "btnFilter");
    ASSERT_EQ(form.GetLayoutType(), _WIZARD_EDIT_STL_DATA_IMPORT);
    auto* const panel = form.findChild<TModelEditPanel*>();
    ASSERT_TRUE(panel);
    panel->GetParams().SetTool(xRemoveSmallComponentsWidget::Kind);
    kit::Settle();
    kit::Save(form, "surface-pieces");
    auto* const tool = dynamic_cast<xWidget*>(xDocument::GetInputMode()->GetToolWidget());
    ASSERT_TRUE(tool);
    EXPECT_TRUE(QMetaObject::invokeMethod(tool->GetParams().back().mParams, "InvokeApply"));
    kit::Settle(20000);
}

}  // namespace

TEST(Surface, IsEditedAndComesBackWhereItWas) {
    Register();
    const Program program;
    const OpenWindow window({1366, 768}, voxels, 1.2);
    const auto scan = MakeArch({.triangles = 20'000, .loosePieces = 3});
    TImplant* const object = planmesh::Add(*window, *scan, "Anatomy", QColor(230, 220, 200));
    object->Move({{1, 2, 3}});
    const auto mesh = [&] { return planmesh::InPatient(*object, *window->Volume()); };
    const auto before = mesh();

    RemovePieces(*window);
    kit::Save(*window, "surface-edited");
    Press(*window, "prevButton");
    EXPECT_EQ(window->GetLayoutType(), _WIZARD_IMPORT_DATA);
    EXPECT_EQ(mesh()->GetHash(0), before->GetHash(0)) << "changes were discarded";

    RemovePieces(*window);
    Press(*window, "nextButton");
    EXPECT_EQ(window->GetLayoutType(), _WIZARD_IMPORT_DATA);
    kit::Save(*window, "surface-applied");
    const auto after = mesh();
    EXPECT_LT(after->Triangles().size(), before->Triangles().size());
    EXPECT_GT(after->Triangles().size(), before->Triangles().size() * 9 / 10);
    const auto tree = before->polygon_tree();
    for (const vec3f& p : after->Points()) ASSERT_LT(distance(tree->closest(p).point, p), 1e-3f);
    window->Undo();
    EXPECT_EQ(mesh()->GetHash(0), before->GetHash(0));
}
