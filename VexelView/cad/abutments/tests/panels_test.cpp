#include <gtest/gtest.h>

#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/views/xViewLayout.h"
#include "VexelCAD/views/xViewWidget.h"
#include "VexelView/cad/abutments/AbutmentPanels.h"
#include "foundation/Context.h"
#include "testing/kit/screen.h"

using namespace AbutmentWorkflow;
using ml::vec3f;

namespace {

constexpr int tooth = 36;

AbutmentDesign Start() {
    AbutmentDesign design;
    design.jaw = xDocument::Mandible;
    design.step = EmergenceProfiles;
    design.teeth[tooth] = {};
    abutments::Plan& plan = design.plans[tooth];
    plan.seat = {{}, {0, 0, 1}, 2.1f};
    plan.direction = plan.seat.axis;
    abutments::Ring margin;
    for (int i = 0; i < 10; ++i)
        margin.emplace_back(4 * std::cos(0.628f * static_cast<float>(i)), 4 * std::sin(0.628f * static_cast<float>(i)),
                            2.f);
    plan.profile = abutments::StartProfile(plan.seat, margin);
    auto implant = std::make_shared<xImplantLibraryEntry>();
    implant->gingivalMarginDiameterLimit = {{4, 14}};
    implant->gingivalMarginHeightLimit = implant->heightAbutmentLimit = implant->heightAbutmentPostLimit = {{0, 20}};
    implant->angulationAbutmentLimit = implant->abutmentExtrusionMaxAngulation = {{0, 180}};
    design.implants[tooth].implant = implant;
    design.implants[tooth].transform.emplace();
    design.Set(Profile, tooth, abutments::MakeProfileSurface(plan));
    return design;
}

}  // namespace

TEST(AbutmentPanels, ShapeTheProfileByItsPoints) {
    Context context;
    RegisterAbutmentPanels();
    QWidget window;
    xDocument document{"", "", ""};
    document.SetMode(TMode::CAD_RECONSTRUCTION);
    xViewLayout* views = nullptr;
    document.Create([&] {
        auto made = std::make_unique<xViewLayout>(&window, nullptr);
        views = made.get();
        return made;
    });
    auto* const row = new QHBoxLayout(&window);
    row->addWidget(views->GetWidget(), 1);
    views->SetViewLayout(TViewLayout(xViewLayouts::View3D));
    {
        AbutmentReconstruction work(Table);
        work.Begin({Start()});
        auto panel = std::make_unique<EmergencePanel>(work, nullptr);
        row->addWidget(panel.get());
        kit::Show(window, {1100, 800});
        xDocument::GetDocumentState()->SceneRepaint(true);
        auto* const view = dynamic_cast<xViewWidget*>(views->GetView(TViewMode::View3D));
        ASSERT_TRUE(view);
        const auto at = [&](const vec3f& p) {
            const ml::vec3d place = view->WorldToDisplay(ml::vec3d(p));
            return QPoint(static_cast<int>(place.x), view->height() - 1 - static_cast<int>(place.y));
        };
        const auto margin = [&] { return work.TakeJaw(xDocument::Mandible).plans.at(tooth).profile.controls.back(); };
        const abutments::Ring before = margin();
        const xPolyDataPtr surface = MakePolyData();
        surface->DeepCopy(work.Find({Profile, tooth})->GetMesh());
        kit::Save(window, "emergence-1");
        kit::Drag(*view, at(before[0]), at(before[0] * 1.3f));
        kit::Save(window, "emergence-2");
        EXPECT_GT(distance(margin()[0], before[0]), 0.3f);
        EXPECT_EQ(margin()[5], before[5]);
        EXPECT_TRUE(work.Find({Profile, tooth})->GetVisibility());
        xDocument::GetUndoManager()->Undo();
        EXPECT_EQ(margin(), before);
        panel.reset();

        // What the implant's maker doesn't allow is no way on.
        const abutments::Plan sound = work.TakeJaw(xDocument::Mandible).plans.at(tooth);
        abutments::Plan wide = sound;
        for (vec3f& p : wide.profile.controls.back()) p = {2 * p.x, 2 * p.y, p.z};
        ASSERT_TRUE(work.Change("Wide", {SetPlan(tooth, wide)}));
        const Status refused = work.WizardNext(0);
        ASSERT_FALSE(refused);
        EXPECT_NE(refused.error().text.find("36: Abutment parameters are outside constraints."), std::string::npos);
        ASSERT_TRUE(work.Change("Sound", {SetPlan(tooth, sound)}));
        ASSERT_TRUE(work.WizardNext(0));
        AbutmentsPanel above(work, nullptr);
        row->addWidget(&above);
        kit::Settle();
        xDocument::GetDocumentState()->SceneRepaint(true);
        // Heights are dragged as seen from the side.
        view->MoveCamera([](xCameraInterface& camera) { camera.Elevation(-40); });
        kit::Save(window, "abutment-1");
        const auto post = [&] { return work.TakeJaw(xDocument::Mandible).plans.at(tooth).post; };
        const abutments::Rings rings = post();
        const abutments::Ring top = abutments::Sample(rings.back(), 200);
        kit::Drag(*view, at(top[150]), at(top[150] + vec3f(0, 0, 2)), Qt::LeftButton, Qt::ControlModifier);
        kit::Save(window, "abutment-2");
        for (std::size_t i = 0; i < top.size() / 20; ++i) EXPECT_GT(post().back()[i].z, rings.back()[i].z + 1);
        EXPECT_EQ(post().front(), rings.front());
    }
    document.Destroy();
}
