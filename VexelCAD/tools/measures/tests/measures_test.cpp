/*
 * Drives the measuring tool by real mouse and key events on shown windows and checks what ends up
 * in the document. The fixture builds a document with four views, a ball and the tool, and its
 * cases place, drag, undo and cancel measurements in space and on a slice. Two further tests stand
 * alone: one clicks on a panorama and expects places in the world, the other compares the bodies
 * made from clicks with volumes worked out by hand.
 */
#include <gtest/gtest.h>
#include <vtkImageData.h>
#include <vtkPlane.h>

#include <QInputDialog>
#include <QTest>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/tests/shapes.h"
#include "VexelCAD/tools/measures/xMeasuresWidget.h"
#include "VexelCAD/views/menu/MeasureBody.h"
#include "VexelCAD/views/menu/MeasureMenu.h"
#include "VexelCAD/views/xDentalCurve.h"
#include "VexelCAD/views/xViewLayout.h"
#include "foundation/Context.h"
#include "testing/kit/screen.h"

using ml::vec3d;

namespace {

/// A ball of 10 mm, seen from above. Its mesh lies 30 mm beside its frame, which is turned about and moved.
struct Measures : testing::Test {
    // The order matters: the layout is born inside Create, and the tool comes after the document
    // because its constructor registers with the document's state and input mode.
    Measures() {
        document.Create([&] {
            auto made = std::make_unique<xViewLayout>(&window, nullptr);
            views = made.get();
            return made;
        });
        views->SetViewLayout(TViewLayout(xViewLayouts::Quarters));
        // The quarter turn about z takes the mesh's centre from (30, 0, 0) to (0, 30, 0). A place
        // left in the mesh's own frame would thus fail the distance checks clearly.
        ball = std::make_shared<xMeshLabel>("Ball", TCADObjectType::Model, 1, MakeBall(80, 10, {30, 0, 0}).get());
        ball->GetTransform()->RotateZ(90);
        document.AddVisualObject(ball, false);
        kit::Show(window, {900, 900});
        views->GetWidget()->resize(900, 900);
        view = views->GetViewWidget(TViewMode::View3D);
        measures = std::make_unique<xMeasuresWidget>(nullptr);
        xDocument::GetDocumentState()->SceneRepaint(true);
        kit::Settle();
    }
    ~Measures() override {
        // The tool's destructor cancels and unregisters, so it runs while the document still
        // stands.
        measures.reset();
        document.Destroy();
    }

    /// From the place that the view looks at, in pixels.
    static QPoint At(const xViewWidget& view, int right, int up = 0) {
        // Widget rows count downwards, hence the minus for `up`.
        return QPoint(view.width() / 2 + right, view.height() / 2 - up);
    }
    void Click(int right, int up = 0, Qt::MouseButton button = Qt::LeftButton) {
        kit::Click(*view, At(*view, right, up), button);
    }
    static double Length() {
        const auto& points = xMeasures::GetAll().at(0).points;
        return ml::distance(points[0], points[1]);
    }

    Context context;
    QWidget window;
    xDocument document{"", "", ""};
    xViewLayout* views = nullptr;
    xViewWidget* view = nullptr;
    std::shared_ptr<xMeshLabel> ball;
    std::unique_ptr<xMeasuresWidget> measures;
};

TEST_F(Measures, BetweenPlacesOnTheSurface) {
    const vec3d middle(0, 30, 0);  // of the ball
    measures->AddMeasure(xMeasure::Distance);
    // One click of the two leaves the tool active; the release of the second finishes it.
    Click(-60);
    EXPECT_TRUE(measures->IsActive());
    Click(60);
    EXPECT_FALSE(measures->IsActive());
    ASSERT_EQ(xMeasures::GetAll().size(), 1u);
    // Both places must lie on the sphere of 10 mm around the centre. The tolerance leaves room for
    // the flat facets of the mesh.
    for (const ml::vec3f& point : xMeasures::GetAll()[0].points)
        EXPECT_NEAR(ml::distance(vec3d(point), middle), 10, 0.05);
    kit::Save(window, "measure-distance");
    const double before = Length();

    // Its text can be put elsewhere, which changes nothing else.
    kit::Drag(*view, At(*view, -95), At(*view, -95, 60));
    // The text is anchored at the first click, 60 pixels to the left, and drawn beside it. The
    // press at -95 therefore takes the text and not a handle.
    EXPECT_GT(xMeasures::GetAll()[0].annotationPoint[1], middle.y + 1);
    EXPECT_EQ(Length(), before);
    kit::Drag(*view, At(*view, 60), At(*view, 100));
    EXPECT_GT(Length(), before * 1.2) << "its end was dragged away";
    kit::Drag(*view, At(*view, 100), At(*view, 100, 40), Qt::LeftButton, Qt::ShiftModifier);
    // Taken after the Shift drag, which adds one vector to all points. Undoing that drag must
    // leave the length alone but for float rounding, hence 1e-4 below.
    const double moved = Length();
    EXPECT_GT(xMeasures::GetAll()[0].points[0].y, middle.y + 1) << "all of it went upwards";
    xDocument::GetUndoManager()->Undo();
    EXPECT_NEAR(Length(), moved, 1e-4);
    // Three drags made three steps. This second Undo takes back the dragged end, and as stored
    // points are restored rather than computed, the length is compared exactly.
    xDocument::GetUndoManager()->Undo();
    EXPECT_EQ(Length(), before);
    xDocument::GetUndoManager()->Undo();
    EXPECT_NEAR(xMeasures::GetAll()[0].annotationPoint[1], middle.y, 0.1);
    RemoveMeasures({xMeasures::GetAll()[0].id});
    EXPECT_TRUE(xMeasures::GetAll().empty());

    // The next one keeps to what the object has become.
    ball->UpdateMesh(MakeBall(80, 8, {30, 0, 0}).get(), false);
    // The turn was about z, so a move along z means the same before or after it. The centre
    // becomes (0, 30, 1) and the radius 8.
    ball->GetTransform()->Translate(0, 0, 1);
    measures->AddMeasure(xMeasure::Distance);
    Click(-60);
    Click(60);
    for (const ml::vec3f& point : xMeasures::GetAll().at(0).points)
        EXPECT_NEAR(ml::distance(vec3d(point), middle + vec3d(0, 0, 1)), 8, 0.05);
}

TEST_F(Measures, GoOnUntilTheyAreWhole) {
    measures->AddMeasure(xMeasure::Polygon);
    for (const auto& [right, up] : {std::pair(-40, -40), {40, -40}, {40, 40}}) Click(right, up);
    kit::Save(window, "measure-placing");
    // The right click lies 80 pixels from the last corner, so it counts as a corner of its own:
    // three left clicks and this one give four points.
    Click(-40, 40, Qt::RightButton);
    ASSERT_EQ(xMeasures::GetAll().size(), 1u);
    EXPECT_EQ(xMeasures::GetAll()[0].points.size(), 4u);
    EXPECT_TRUE(xMeasures::GetAll()[0].GetText().startsWith("Area"));

    measures->AddMeasure(xMeasure::Angle);
    Click(0);
    // An angle needs more than this one click, so Escape must drop it without a trace in the
    // document.
    QTest::keyClick(view, Qt::Key_Escape);
    EXPECT_FALSE(measures->IsActive());
    EXPECT_EQ(xMeasures::GetAll().size(), 1u);

    // Set up before the clicks, because the question opens by itself, dispatched after the last of
    // them.
    kit::WhenOpen("", [](QDialog& dialog) {
        dynamic_cast<QInputDialog&>(dialog).setTextValue("Cusp");
        dialog.accept();
    });
    measures->AddMeasure(xMeasure::Annotation);
    Click(-90);
    Click(90);
    kit::Settle();
    ASSERT_EQ(xMeasures::GetAll().size(), 2u);
    EXPECT_EQ(xMeasures::GetAll()[1].GetText(), "Cusp");
    xDocument::GetUndoManager()->Undo();
    EXPECT_EQ(xMeasures::GetAll().size(), 1u) << "its text is no step";
}

TEST_F(Measures, StayInTheirSlice) {
    xViewWidget& slice = *views->GetViewWidget(TViewMode::Axial);
    const auto hovers = [&](QPoint at) {
        QTest::mouseMove(&slice, at);
        kit::Settle();
        return slice.IsOverTool();
    };
    measures->AddMeasure(xMeasure::Distance);
    for (const int right : {-50, 50}) kit::Click(slice, At(slice, right));
    ASSERT_EQ(xMeasures::GetAll().size(), 1u);
    EXPECT_EQ(xMeasures::GetAll()[0].viewMode, TViewMode::Axial);
    // The parallel scale is half the height of the view in mm. At a scale of 45 and a height of
    // 450 pixels, one pixel is 0.2 mm and the 100 pixels between the clicks are 20 mm.
    EXPECT_NEAR(Length(), 100 * 2 * slice.GetCamera()->GetParallelScale() / slice.height(), 0.01);
    EXPECT_TRUE(hovers(At(slice, 50)));
    // Once the plane has moved away by 2 mm, the handle must no longer be found at its old place.
    slice.GetPlane()->Push(2);
    EXPECT_FALSE(hovers(At(slice, 51)));
}

TEST(MeasuresAlongAnArch, AreAsLongAsTheArch) {
    const Context context;
    vtkNew<vtkImageData> ct;
    ct->SetDimensions(40, 40, 20);
    ct->SetSpacing(2, 2, 2);
    ct->SetOrigin(-40, -40, -20);
    ct->AllocateScalars(VTK_SHORT, 1);
    std::fill_n(static_cast<short*>(ct->GetScalarPointer()), 40 * 40 * 20, short(0));
    xDataset dataset(ct);
    QWidget window;
    xDocument document("", "", "");
    xViewLayout* views = nullptr;
    document.Create([&] {
        auto made = std::make_unique<xViewLayout>(&window, &dataset);
        views = made.get();
        return made;
    });
    constexpr double Radius = 25;
    std::vector<vec3d> arch;
    // A half circle through (-25, 0), (0, -25) and (25, 0) in 41 points, one every 4.5 degrees.
    for (int i = 0; i <= 40; ++i)
        arch.emplace_back(-Radius * std::cos(M_PI * i / 40), -Radius * std::sin(M_PI * i / 40), 0);
    views->SetDentalCurve({arch, {0, 0, 1}}, 30, Qt::magenta);
    views->SetViewLayout(TViewLayout(xViewLayouts::Panorama));
    kit::Show(window, {800, 300});
    views->GetWidget()->resize(800, 300);
    kit::Settle();
    {
        // The inner scope ends the tool before the document is destroyed. The measurement is read
        // afterwards, since the document owns it.
        xMeasuresWidget measures(nullptr);
        xViewWidget& panorama = *views->GetViewWidget(TViewMode::DentalCurve);
        measures.AddMeasure(xMeasure::Distance);
        for (const double angle : {0.25, 0.75}) {
            // Across, the panorama runs along the arch, which is 25π or about 78.5 mm long. A
            // quarter and three quarters of it, 19.6 and 58.9 mm, are the arch's points 10 and 30.
            const QPointF at = panorama.OnWidget({M_PI * Radius * angle, 0, 3});
            kit::Click(panorama, at.toPoint());
        }
        kit::Save(window, "measure-panorama");
    }
    ASSERT_EQ(xMeasures::GetAll().size(), 1u);
    const auto& points = xMeasures::GetAll()[0].points;
    for (const int i : {0, 1})
        EXPECT_LT(ml::distance(vec3d(points[i]), arch[10 + 20 * i] + vec3d(0, 0, 3)), 0.4) << "they lie in the world";
    document.Destroy();
}

TEST(MeasureBody, IsAsLargeAsItsPlacesSay) {
    const std::vector<ml::vec3f> clicks{{1, 2, 3}, {1, 12, 3}, {1, 7, 8}};
    // The first two clicks are 10 mm apart, which is the edge a of the tetrahedron with volume
    // a³/(6√2), about 117.9. For the sphere the radius is the mean distance of the other two
    // clicks from the first, (10 + 7.07) / 2 = 8.54.
    for (const auto& [type, volume] : {std::pair(xMeasure::Tetrahedron, 1000 / (6 * std::sqrt(2))),
                                       {xMeasure::Sphere, 4 / 3. * M_PI * std::pow((10 + std::sqrt(50)) / 2, 3)}}) {
        xMeasure measure{.type = type};
        measure.SetClicks(clicks);
        const xPolyDataPtr body = MakeMeasureBody(measure);
        EXPECT_NEAR(body->ComputeAreaVolume().second, volume, 0.003 * volume);
    }
    // All three clicks have x = 1, so the whole disc must lie in that plane.
    xMeasure plane{.type = xMeasure::Plane};
    plane.SetClicks(clicks);
    const xPolyDataPtr disc = MakeMeasureBody(plane);
    for (const ml::vec3f& point : disc->Points()) EXPECT_NEAR(point.x, 1, 1e-4);
}

}  // namespace
