/*
 * Drives guide design through the real window, by clicking its tab and buttons as a user would.
 * One test only opens the page and lets the window go with it; the other plans an implant with a
 * sleeve, marks a region on the scan, creates the guide and probes the resulting mesh with rays.
 * Modules are registered before the window is built, and the implant and scan are in the plan
 * before the page opens.
 */
#include <QToolButton>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/volume/tests/arch.h"
#include "VexelCAD/tools/area/xDrawSurgicalGuideWidget.h"
#include "VexelView/cad/TGuideWizard.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "VexelView/window/tests/openwindow.h"

namespace {

void Register() {
    RegisterCadModule();
    RegisterGuideDesign();
}

}  // namespace

// What is tested comes at the end of the scope: the locals go in reverse order, so the window is
// destroyed with the guide page still open, and the program after it.
TEST(Guide, IsLeftWithTheWindow) {
    Register();
    const Program program;
    const OpenWindow window({1000, 700}, {60, 60, 48}, 2);
    ASSERT_TRUE(planmesh::Add(*window, *MakeArch({.triangles = 5'000}), "Anatomy", Qt::white));
    window->MainTabWidget->getTabButton(TabWidgetTab::GuideDesign)->click();
    kit::Settle();
    EXPECT_TRUE(window->Cad->IsLoaded());
}

TEST(Guide, IsDesignedInTheWindowAndBecomesPartOfThePlan) {
    Register();
    const Program program;
    const OpenWindow window;
    AddCurve(*window);
    auto& items = static_cast<TItem3DCollection&>(*window->Item3DCollection);
    const phantom::Head head;
    // The phantom knows where its gaps are. Crest and axis of this one place the implant here and
    // aim the rays at the end, so both must come from the same gap.
    const auto gap = std::ranges::find(head.Truth().gaps, 36, &phantom::GapTruth::fdi);
    const ml::vec3d crest(gap->crest.data()), up(gap->axis.data());
    TImplant* const implant = items.AddImplantAtPoint(window->Volume()->Convertmm_3D({{crest.x, crest.y, crest.z}}));
    implant->CreateImplantAt3DPoint(window->Volume()->Convertmm_3D({{crest.x, crest.y, crest.z}}),
                                    {{up.x, up.y, up.z}});
    TSleeveInfo sleeve;
    sleeve.dExternal = 6;
    sleeve.dInternal = 5;
    sleeve.lSleeve = 5;
    sleeve.distanceFromImplant = 4;
    implant->SetSleeveParameters(sleeve);
    const auto scan = MakeArch({.triangles = 100'000});
    ASSERT_TRUE(planmesh::Add(*window, *scan, "Anatomy", QColor(230, 220, 200)));

    const auto press = [&](TabWidgetTab tab) {
        window->MainTabWidget->getTabButton(tab)->click();
        kit::Settle();
    };
    // This waits longer than `press`, since a step forward may start work that has to end before
    // the next check.
    const auto next = [&] {
        window->MainTabWidget->findChild<QToolButton*>("nextButton")->click();
        kit::Settle(20000);
    };
    press(TabWidgetTab::GuideDesign);
    ASSERT_EQ(window->GetLayoutType(), _WIZARD_CAD_GUIDE_DESIGN);
    kit::Save(*window, "guide-undercut");
    next();
    auto* const tool = dynamic_cast<xDrawSurgicalGuideWidget*>(xDocument::GetInputMode()->GetToolWidget());
    ASSERT_TRUE(tool);
    std::vector<ml::vec3d> region;
    // Twelve rays, 30 degrees apart on a circle of radius 11 around the crest, fall from z = 1000
    // onto the surface the tool works on. For i = 3 the ray falls at crest.y + 11. A ray that
    // misses adds no point, so the region can have fewer than twelve.
    const auto tree = tool->GetSurface()->GetMesh()->polygon_tree();
    for (int i = 0; i < 12; ++i) {
        const double angle = i * M_PI / 6;
        const auto hit =
            tree->first_hit({{crest.x + 11 * std::cos(angle), crest.y + 11 * std::sin(angle), 1000}, {0, 0, -1}});
        if (hit) region.emplace_back(hit.point);
    }
    tool->GetArea().GetCurve().SetControlPoints(region, true);
    kit::Settle();
    kit::Save(*window, "guide-region");
    // The button is found by its label, so the test depends on that text.
    for (QWidget* const button : window->MainTabWidget->findChildren<QWidget*>())
        if (auto* const named = qobject_cast<QAbstractButton*>(button); named && named->text() == "Create Guide")
            named->click();
    kit::Settle(20000);
    kit::Save(*window, "guide-created");
    next();
    EXPECT_EQ(window->GetLayoutType(), _WIZARD_REPORTS_EXPORT);
    kit::Save(*window, "guide-finished");

    // The scan was added first, so the guide is the second surface. The assertion on the count has
    // to come before the index.
    const auto surfaces = planmesh::All(*window);
    ASSERT_EQ(surfaces.size(), 2u);
    const auto guide = planmesh::InPatient(*surfaces[1], *window->Volume());
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(guide.get()));
    // The drill passes along the implant's axis, beside it is the guide.
    const auto body = guide->polygon_tree();
    // Any direction across the axis would do. For an axis of (0, 0, 1) this gives (-1, 0, 0); an
    // axis along y would give no direction at all.
    const ml::vec3d side = normalized(cross(up, {0, 1, 0}));
    // The ray starts 30 above the crest and is followed for 50, thus to 20 below it.
    EXPECT_TRUE(body->hits({crest + up * 30., -up}, 0, 50).empty());
    EXPECT_FALSE(body->hits({crest + side * 4. + up * 30., -up}, 0, 50).empty());
}
