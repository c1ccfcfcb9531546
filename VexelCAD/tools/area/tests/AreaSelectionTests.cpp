/*
 * Drives the area selection tool with mouse events in a shown window and checks what it selects on
 * a ball. The fixture builds window, document, view and object, in that order, and then starts the
 * tool. Its helpers turn a distance and an angle around the middle of the view into pixels, so a
 * test can say where it clicks in mm. Results are read back as control points, point values and
 * borders, and compared with the geometry of the ball or with an earlier state after undo.
 */
#include <gtest/gtest.h>

#include <QApplication>
#include <QMouseEvent>
#include <QVBoxLayout>
#include <numbers>

#include "VexelCAD/document/drawing/tests/SliceView.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/library/mesh/concat.h"
#include "VexelCAD/tools/area/xDrawSurgicalGuideWidget.h"
#include "VexelCAD/views/xViewLayout.h"
#include "foundation/Context.h"
#include "testing/kit/screen.h"

namespace {

// The ball lies around the origin, so a surface point's length is this radius; the checks of
// border points depend on that.
constexpr double radius = 20;

/// A ball of 20 mm, seen from the front.
struct Area : testing::Test {
    Area() {
        // Comes before SetTool, which asks for the tool by its kind.
        RegisterAreaTools();
        auto* const column = new QVBoxLayout(&window);
        column->setContentsMargins(0, 0, 0, 0);
        document.Create([&] {
            auto made = std::make_unique<xViewLayout>(&window, nullptr);
            // The document takes over the layout, so the fixture keeps a plain pointer, which is
            // good until the document is destroyed.
            views = made.get();
            return made;
        });
        column->addWidget(views->GetWidget());
        views->SetViewLayout(TViewLayout(xViewLayouts::View3D));
        auto label = std::make_shared<xMeshLabel>("Scan", TCADObjectType::Model, document.GetFirstAvailableObjectId(),
                                                  Sphere(radius, 200).get());
        label->SetColor(xColor(0.9f, 0.87f, 0.8f), false);
        document.AddVisualObject(label, false);
        kit::Show(window, {800, 700});
        xDocument::GetDocumentState()->SceneRepaint(true);
        xDocument::GetInputMode()->SetTool(xDrawSurgicalGuideWidget::Kind, ToolFor(label.get()));
        kit::Settle();
    }
    // Runs before the members are destroyed, so the window and the context still exist while the
    // document is taken down.
    ~Area() override { document.Destroy(); }
    xAreaSelectionWidget& Selection() const {
        // The cast to a reference throws if another tool is active, so a test fails here instead
        // of going on with a wrong object.
        return dynamic_cast<xDrawSurgicalGuideWidget&>(*xDocument::GetInputMode()->GetToolWidget()).GetArea();
    }
    /// Of a place as far from the middle of the view, in mm and in degrees.
    QPoint At(double distance, double angle) const {
        xViewWidget* const view = views->GetViewWidget(TViewMode::View3D);
        // Pixels per mm: the parallel scale is half the height of the view in world units. With a
        // height of 800 and a scale of 40 it is 400 / 40 = 10, so At(12, 90) lies 120 pixels above
        // the middle.
        const double scale = view->height() / 2. / view->GetCamera()->GetParallelScale();
        angle *= std::numbers::pi / 180;
        // The vertical part is negated because Qt counts y downwards while angles here run
        // counterclockwise.
        return view->rect().center() + QPoint(std::lround(distance * scale * std::cos(angle)),
                                              std::lround(-distance * scale * std::sin(angle)));
    }
    void Click(double distance, double angle, Qt::KeyboardModifiers keys = {}) {
        kit::Click(*views->GetViewWidget(TViewMode::View3D), At(distance, angle), Qt::LeftButton, keys);
    }
    void Send(QEvent::Type type, double distance, double angle) const {
        xViewWidget* const view = views->GetViewWidget(TViewMode::View3D);
        const QPoint at = At(distance, angle);
        // Qt reports the buttons that are down after the event, hence none for a release.
        QMouseEvent event(type, at, view->mapToGlobal(at), Qt::LeftButton,
                          type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton, Qt::NoModifier);
        QCoreApplication::sendEvent(view, &event);
    }
    /// Around the middle of the view.
    void DrawLasso(double distance) const {
        // The press and 71 moves give corners 5 degrees apart, about 0.87 mm at a distance of 10.
        // The release adds no corner; the lasso closes by itself.
        Send(QEvent::MouseButtonPress, distance, 0);
        for (int angle = 5; angle < 360; angle += 5) Send(QEvent::MouseMove, distance, angle);
        Send(QEvent::MouseButtonRelease, distance, 359);
        kit::Settle();
    }
    /// How far the border is from the axis of view, on average.
    double BorderRadius() const {
        const auto borders = Selection().GetBorders();
        // A missing border gives 0, which fails the comparisons with a real radius.
        if (borders.empty()) return 0;
        xViewWidget* const view = views->GetViewWidget(TViewMode::View3D);
        const ml::vec3d axis(view->GetCamera()->GetDirectionOfProjection());
        double sum = 0;
        // Looks at the longest loop of the largest piece, as GetBorders sorts both.
        for (const ml::vec3f& p : borders[0][0]) {
            EXPECT_NEAR(length(p), radius, 0.05);
            // The axis has length one and passes through the origin, so the length of the cross
            // product is the point's distance from it.
            sum += length(cross(ml::vec3d(p), axis));
        }
        return sum / static_cast<double>(borders[0][0].size());
    }

    // Members are destroyed from the last to the first, so the context outlives the window and the
    // document.
    Context context;
    QWidget window;
    xDocument document{"", "", ""};
    xViewLayout* views = nullptr;
};

}  // namespace

TEST_F(Area, IsWhatACurveEncloses) {
    for (int i = 0; i < 8; ++i) Click(12, i * 45);
    kit::Settle();
    EXPECT_NEAR(BorderRadius(), 12, 0.15);
    kit::Save(window, "area-spline");
    const auto& scalars = Selection().GetScalars();
    const auto selected = std::count_if(scalars.begin(), scalars.end(), [](float value) { return value < 0; });
    EXPECT_GT(selected, 100);
    // The curve cuts off a cap of height 20 - sqrt(400 - 144) = 4 from a ball 40 high, a tenth of
    // its surface. Staying below a third shows that the smaller side was taken.
    EXPECT_LT(selected, static_cast<long>(scalars.size()) / 3);
    const auto isMiddleSelected = [&] {
        xViewWidget* const view = views->GetViewWidget(TViewMode::View3D);
        // The point of the ball nearest to the viewer, against the direction of view.
        const ml::vec3d front = ml::vec3d(view->GetCamera()->GetDirectionOfProjection()) * -radius;
        const auto& label = dynamic_cast<const xMeshLabel&>(*document.GetVisualObjects().front());
        return scalars[label.FindClosestPoint(front.data(), true)] < 0;
    };
    EXPECT_TRUE(isMiddleSelected());
    Selection().InvertSelection();
    EXPECT_FALSE(isMiddleSelected());

    EXPECT_EQ(Selection().GetCurve().GetControlPoints().size(), 8u);
    // With Control a click on a control point removes it instead of adding one.
    Click(12, 0, Qt::ControlModifier);
    EXPECT_EQ(Selection().GetCurve().GetControlPoints().size(), 7u);
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    EXPECT_EQ(Selection().GetCurve().GetControlPoints().size(), 8u);
    EXPECT_NEAR(BorderRadius(), 12, 0.15);
    kit::Settle();
    EXPECT_FALSE(isMiddleSelected()) << "it stays on the other side";
}

TEST_F(Area, LosesALoopOfItsBorderWhenPointsMeet) {
    for (int i = 0; i < 8; ++i) Click(12, i * 45);
    // The point at 90 degrees is dropped on the one at 180. The two become one and the point at
    // 135 between them goes as well, which leaves 8 - 2 = 6.
    kit::Drag(*views->GetViewWidget(TViewMode::View3D), At(12, 90), At(12, 180));
    const auto& points = Selection().GetCurve().GetControlPoints();
    ASSERT_EQ(points.size(), 6u);
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    EXPECT_EQ(points.size(), 8u);
    auto& scan = dynamic_cast<xMeshLabel&>(*document.GetVisualObjects().front());
    // Protects the whole surface, so the click below must not change the curve.
    scan.GetProtectionMask().assign(scan.GetMesh()->GetNumberOfPoints(), 1);
    Click(3, 0);
    EXPECT_EQ(points.size(), 8u) << "the surface is protected";
}

TEST_F(Area, LetsGoOfAPointThatIsUndoneUnderTheHand) {
    for (int i = 0; i < 4; ++i) Click(12, i * 45);
    // Takes hold of the fourth point, which the undo below removes in the middle of the drag.
    Send(QEvent::MouseButtonPress, 12, 135);
    Send(QEvent::MouseMove, 12, 150);
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    // A copy, so that it can be compared with the points after the rest of the drag, which must
    // change nothing.
    const auto left = Selection().GetCurve().GetControlPoints();
    EXPECT_EQ(left.size(), 3u);
    Send(QEvent::MouseMove, 12, 170);
    Send(QEvent::MouseButtonRelease, 12, 170);
    EXPECT_EQ(Selection().GetCurve().GetControlPoints(), left);
}

TEST_F(Area, HasABorderThatIsDrawnAnewInPart) {
    for (int i = 0; i < 8; ++i) Click(12, i * 45);
    xCurveOnSurfaceWidget& curve = Selection().GetCurve();
    curve.Edit(curve.GetControlPoints(), true);
    const ml::vec3d axis(views->GetViewWidget(TViewMode::View3D)->GetCamera()->GetDirectionOfProjection());
    const auto reach = [&] {  // the least and the greatest distance from the middle
        double least = 100, most = 0;
        for (const ml::vec3f& p : curve.GetPath(true)) {
            EXPECT_NEAR(length(p), radius, 0.05);
            least = std::min(least, length(cross(ml::vec3d(p), axis)));
            most = std::max(most, length(cross(ml::vec3d(p), axis)));
        }
        return std::pair(least, most);
    };
    const auto draw = [&] {
        // Starts 1.5 mm outside the border at 12, close enough to redraw it from there instead of
        // adding a point.
        Send(QEvent::MouseButtonPress, 13.5, 20);
        for (int angle = 25; angle <= 110; angle += 5) Send(QEvent::MouseMove, angle < 30 ? 14 : 15, angle);
    };
    const auto before = curve.GetControlPoints();
    draw();
    xViewWidget* const view = views->GetViewWidget(TViewMode::View3D);
    kit::Click(*view, At(15, 110), Qt::RightButton);
    // The left button is still down for the tool when the right one cancels, so its release comes
    // late and must have no effect.
    Send(QEvent::MouseButtonRelease, 15, 110);
    EXPECT_EQ(curve.GetControlPoints(), before) << "the other button takes it back";
    draw();
    // Ends near the old border again, so that the new part joins it. The untouched part stays at
    // 12 and the redrawn one reaches 15.
    Send(QEvent::MouseButtonRelease, 13.5, 115);
    kit::Settle();
    kit::Save(window, "area-redrawn");
    EXPECT_NEAR(reach().first, 12, 0.6);
    EXPECT_NEAR(reach().second, 15, 0.4);
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    EXPECT_EQ(curve.GetControlPoints(), before);

    // A click 2 mm inside the border pulls it in; the one at 2 mm from the middle below is about 8
    // mm away from it and does nothing.
    Click(10, 200);
    EXPECT_NEAR(reach().first, 10, 0.2) << "it was pulled there";
    EXPECT_NEAR(reach().second, 12, 0.4);
    Click(2, 200);
    EXPECT_NEAR(reach().first, 10, 0.2) << "that is too far away";
}

TEST_F(Area, IsWhatABrushPaints) {
    Selection().SetMode(TAreaSelectionMode::Brush);
    Selection().SetToolSize(8);
    Click(0, 0);
    kit::Settle();
    // Along the surface the brush's rim is 8 mm from its middle.
    EXPECT_NEAR(BorderRadius(), radius * std::sin(8 / radius), 0.15);
    Selection().SetToolSize(3);
    // Wiping 3 mm out of the middle of an 8 mm spot leaves a ring, which has an outer and an inner
    // border.
    Click(0, 0, Qt::ControlModifier);
    EXPECT_EQ(Selection().GetBorders().at(0).size(), 2u);  // a hole
    kit::Save(window, "area-brush");
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    EXPECT_EQ(Selection().GetBorders().at(0).size(), 1u);
    // Along the surface this is 20 * asin(14 / 20) = 15.5 mm from the middle. A brush of 3 reaches
    // in to 12.5, so it doesn't touch the spot of 8.
    Click(14, 0);
    EXPECT_EQ(Selection().GetBorders().size(), 2u) << "a piece of its own";
    Send(QEvent::MouseButtonPress, 14, 180);
    // SetMode is ignored during a drag, so the release still finishes a brush stroke, the third
    // piece.
    Selection().SetMode(TAreaSelectionMode::Spline);
    Send(QEvent::MouseButtonRelease, 14, 180);
    EXPECT_EQ(Selection().GetBorders().size(), 3u) << "the stroke ends as it began";
}

TEST_F(Area, ComesBackWithUndoAfterACurveTookItsPlace) {
    Selection().SetMode(TAreaSelectionMode::Brush);
    Selection().SetToolSize(8);
    Click(0, 0);
    // A copy, as the values change with the curve that follows.
    const std::vector<float> painted = Selection().GetScalars();
    Selection().SetMode(TAreaSelectionMode::Spline);
    for (const int angle : {0, 120, 240}) Click(10, angle);
    kit::Settle();
    ASSERT_TRUE(Selection().IsSelectionValid());
    const auto drawn = Selection().GetCurve().GetControlPoints();
    Selection().SetMode(TAreaSelectionMode::Brush);

    xUndoManager& history = *xDocument::GetUndoManager();
    // Takes back the last change of mode. The four steps after it are the three clicks and the
    // change from brush to curve.
    ASSERT_TRUE(history.Undo());
    EXPECT_EQ(Selection().GetMode(), TAreaSelectionMode::Spline);
    EXPECT_EQ(Selection().GetCurve().GetControlPoints(), drawn);
    for (int step = 0; step < 4; ++step) ASSERT_TRUE(history.Undo());
    EXPECT_EQ(Selection().GetMode(), TAreaSelectionMode::Brush);
    EXPECT_EQ(Selection().GetScalars(), painted);
    // Again the change to the curve and its three clicks; the last change of mode stays undone.
    for (int step = 0; step < 4; ++step) ASSERT_TRUE(history.Redo());
    EXPECT_EQ(Selection().GetCurve().GetControlPoints(), drawn);
}

TEST_F(Area, IsWhatALassoTakesInFromTheFront) {
    Selection().SetMode(TAreaSelectionMode::Lasso);
    DrawLasso(10);
    kit::Save(window, "area-lasso");
    EXPECT_NEAR(BorderRadius(), 10, 0.3);
    EXPECT_EQ(Selection().GetBorders().size(), 1u);
}

TEST_F(Area, IsWhatABrushPaintsAlongTheView) {
    Selection().SetMode(TAreaSelectionMode::FromView);
    Selection().SetToolSize(8);
    Click(0, 0);
    // Measured straight across the view the radius is the full 8, whereas the brush that follows
    // the surface gives 20 * sin(0.4) = 7.79.
    EXPECT_NEAR(BorderRadius(), 8, 0.3);
    Selection().SetToolSize(3);
    Click(14, 0);
    EXPECT_EQ(Selection().GetBorders().size(), 2u) << "a piece of its own";
    // A stroke with Control isn't smoothed at its end, so the hole remains.
    Click(0, 0, Qt::ControlModifier);
    EXPECT_EQ(Selection().GetBorders().at(0).size(), 2u) << "a hole";
    kit::Save(window, "area-from-view");
}

TEST_F(Area, LeavesOutWhatOtherPartsHide) {
    const ml::vec3d look(views->GetViewWidget(TViewMode::View3D)->GetCamera()->GetDirectionOfProjection());
    const xPolyDataPtr front = Sphere(radius, 100), behind = Sphere(5), both = MakePolyData();
    // The small ball now spans 25 to 35 mm behind the middle of the large one, which ends at 20,
    // so the large one hides it from the viewer.
    for (ml::vec3f& p : behind->Points()) p += ml::vec3f(look * 30);
    // The points of the first mesh come first in the result, which lets the test tell the two
    // balls apart by index.
    ml::vtk::poly::concat(std::array<vtkPolyData*, 2>{front.get(), behind.get()}, both.get(), false);
    const auto label =
        std::make_shared<xMeshLabel>("Two", TCADObjectType::Model, document.GetFirstAvailableObjectId(), both.get());
    document.AddVisualObject(label, false);
    // Ends the tool that works on the first object before one is started for the new label.
    xDocument::GetInputMode()->ResetTools();
    xDocument::GetInputMode()->SetTool(xDrawSurgicalGuideWidget::Kind, ToolFor(label.get()));
    kit::Settle();
    Selection().SetMode(TAreaSelectionMode::Lasso);
    DrawLasso(10);
    const auto& scalars = Selection().GetScalars();
    const auto hidden = scalars.begin() + front->GetNumberOfPoints();
    const auto selected = [](float value) { return value < 0; };
    EXPECT_GT(std::count_if(scalars.begin(), hidden, selected), 100);
    EXPECT_EQ(std::count_if(hidden, scalars.end(), selected), 0);
}
