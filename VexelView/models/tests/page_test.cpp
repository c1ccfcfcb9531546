/*
 * Builds a plan with a curve, one implant and the scan of an arch, opens the model page through
 * its tab entry and presses its button. Rays shot sideways from the implant's axis then measure
 * the hole in the finished mesh, and a second call of CreateModel shows that the models don't pile
 * up. The implant gets its library model and the scan enters the plan before the page is opened;
 * the page's widgets are found by their object names.
 */
#include <QAbstractButton>
#include <QListWidget>
#include <QTimer>
#include <QToolButton>

#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/volume/tests/arch.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/library/PlanRecords.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/models/TModelWizard.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "VexelView/window/tests/openwindow.h"
#include "foundation/widgets/xColorScheme.h"
#include "stllib/collection/STLLibraryCollection.h"
#include "stllib/manager/STLLibraryManager.h"

using ml::vec3d;

static vec3d InPatient(const TMainForm& form, const VolumePoint& p) {
    return vec3d(form.Volume()->Convert3D_mm(p).data());
}

TEST(ModelPage, PutsAModelWithAHoleOnTheImplantsAxisIntoThePlan) {
    const Program program;
    RegisterModels();
    const OpenWindow window;
    TMainForm& form = *window;
    auto& items = static_cast<TItem3DCollection&>(*form.Item3DCollection);
    const phantom::Head head;
    // The phantom's gap at tooth 36 gives the implant its place: the crest is known in millimetres
    // and goes through Convertmm_3D into the coordinates of the volume.
    const auto gap = std::ranges::find(head.Truth().gaps, 36, &phantom::GapTruth::fdi);
    AddCurve(form);
    TImplant* const implant = items.AddImplantAtPoint(form.Volume()->Convertmm_3D(MmPoint::From(gap->crest.data())));
    ASSERT_TRUE(implant);
    const auto analogs = assetLibrary().getCachedCollection()->getImplantExtrusionsSorted();
    ASSERT_FALSE(analogs.empty());
    implant->SetModelInfo(library::modelInfo(assetLibrary(), analogs.front()));
    const auto scan = MakeArch({.triangles = 100'000});
    TSurface* const surface = planmesh::Add(form, *scan, "Anatomy", QColor(200, 190, 170));
    ASSERT_TRUE(surface);

    TMainTabWidget& tabs = *form.MainTabWidget;
    // Started before the tab is clicked, so that it can look for the entry while that click or the
    // settling after it is still being handled. It stops itself before it clicks, so the entry is
    // pressed once.
    QTimer menu;
    QObject::connect(&menu, &QTimer::timeout, [&] {
        QAbstractButton* const entry = tabs.getTabButton(TabWidgetTab::Design, TabWidgetTab{19});
        if (!entry || !entry->isVisible()) return;
        menu.stop();
        entry->click();
    });
    menu.start(20);
    tabs.getTabButton(TabWidgetTab::Design)->click();
    kit::Settle();
    auto* const page = form.findChild<TModelWizard*>();
    ASSERT_TRUE(page && page->isVisible());
    kit::Save(form, "model-page");
    ASSERT_EQ(page->findChild<QListWidget*>("lstAnalogs")->count(), 1);
    page->findChild<QToolButton*>("btnCreateModel")->click();
    kit::Settle(20'000);

    auto* const model = dynamic_cast<TSurface*>(items.FindItem("Model"));
    ASSERT_TRUE(model);
    EXPECT_FALSE(surface->IsVisible());
    const xPolyDataPtr body = planmesh::InPatient(*model, *form.Volume());
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(body.get()));
    const vec3d top = InPatient(form, implant->GetTopOfImplantPoint());
    const vec3d axis = normalized(top - InPatient(form, implant->GetPolyObjectVTK()->Bottom()));
    const auto tree = body->polygon_tree();
    // The four rays start 1, 1.5, 2 and 2.5 mm below the implant's top. The cross product makes
    // each side perpendicular to the axis, so the hit distance is the hole's radius; equal
    // distances in opposite directions show that the hole is centred on the axis.
    for (int i = 0; i < 4; ++i) {
        const vec3d side = normalized(cross(axis, {std::cos(i), std::sin(i), 0.2})), at = top - axis * (1 + 0.5 * i);
        const auto one = tree->first_hit({at, side}), other = tree->first_hit({at, -side});
        ASSERT_TRUE(one && other);
        EXPECT_NEAR(one.t, 2.26, 0.05);  // the analog's collar
        EXPECT_NEAR(one.t, other.t, 0.05);
    }
    kit::Save(form, "model-made");
    xThemeManager::Instance()->ApplyThemeId("light");
    kit::Settle();
    kit::Save(form, "model-made-light");

    // The same scan again: the new model takes the old one's place.
    page->CreateModel();
    // Each comparison adds 0 or 1; a sum of 2 would mean that the old model was left beside the
    // new one.
    int models = 0;
    for (const TSurface* const object : planmesh::All(form)) models += object->GetName() == "Model";
    EXPECT_EQ(models, 1);
}
