/*
 * Runs the CAD view layout in a window, over a ball around the origin that exists both as a volume
 * and as a mesh. The fixture builds document, layout and mesh anew for a test, which then reads
 * its results from the dataset's origin and planes, the cameras, the picks or the pointer's shape.
 * ViewInput's hooks, the input mode and the label menu don't belong to the fixture, so a test that
 * changes one sets it back at its end.
 */
#include <gtest/gtest.h>

#include <QApplication>
#include <QMouseEvent>
#include <QTest>
#include <QVBoxLayout>

#include "VexelCAD/document/drawing/tests/SliceView.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/views/ViewInput.h"
#include "VexelCAD/views/x2DViewWidget.h"
#include "VexelCAD/views/xInfoOverlayCAD.h"
#include "VexelCAD/views/xViewLayout.h"
#include "testing/kit/screen.h"

namespace {

/// A ball of 1500 HU and radius 8 in a volume of 40 mm.
vtkNew<vtkImageData> BallImage() {
    vtkNew<vtkImageData> image;
    image->SetDimensions(81, 81, 81);
    image->SetSpacing(0.5, 0.5, 0.5);
    image->SetOrigin(-20, -20, -20);
    image->AllocateScalars(VTK_SHORT, 1);
    auto* voxel = static_cast<short*>(image->GetScalarPointer());
    // The indices count steps of 0.5 mm from the centre: 256 is 16 squared, and 16 steps are 8 mm.
    for (int z = -40; z <= 40; ++z)
        for (int y = -40; y <= 40; ++y)
            for (int x = -40; x <= 40; ++x) *voxel++ = x * x + y * y + z * z < 256 ? 1500 : 0;
    return image;
}

struct Views : testing::Test {
    Views() {
        auto* const column = new QVBoxLayout(&window);
        // The layout is handed over to the document; `layout` only points to it.
        document.Create([&] {
            auto made = std::make_unique<xViewLayout>(&window, &dataset);
            layout = made.get();
            return made;
        });
        column->addWidget(layout->GetWidget());
        // The mesh has a radius of 10 against the volume's 8, so its surface can be told from the
        // one in the image.
        auto label = std::make_shared<xMeshLabel>("Ball", TCADObjectType::Generic, document.GetFirstAvailableObjectId(),
                                                  Sphere(10).get());
        label->SetColor(xColor(0.35, 0.67, 0.94), false);
        document.AddVisualObject(label, false);
        // The shared pointer here ends with the constructor; from then on `ball` relies on the
        // document holding the label.
        ball = label.get();
        kit::Show(window, {1000, 700});
        xDocument::GetDocumentState()->SceneRepaint(true);
    }
    // This runs before any member is destroyed, so the window and the dataset that the layout was
    // given are still there.
    ~Views() override { document.Destroy(); }

    // The order of these members matters: the dataset is built from the image, and window and
    // dataset are declared before the document, so they outlive it.
    vtkNew<vtkImageData> image = BallImage();
    xDataset dataset{image};
    QWidget window;
    xDocument document{"", "", ""};
    xViewLayout* layout = nullptr;
    xMeshLabel* ball = nullptr;
};

}  // namespace

TEST_F(Views, ShowObjectsInSpaceAndInSlices) {
    kit::Save(window, "cad-views");
    xViewWidget* const space = layout->GetViewWidget(TViewMode::View3D);
    // Pick takes device pixels, so the middle comes from the frame's size and not from the
    // widget's.
    const QSize size = space->FrameSize();
    ml::vec3d hit;
    EXPECT_EQ(space->Pick(size.width() / 2, size.height() / 2, {}, hit), ball->GetActor());
    EXPECT_NEAR(length(hit), 10, 0.1);
    EXPECT_EQ(space->Pick(3, 3, {}, hit), nullptr);
    const auto inner = std::make_shared<xMeshLabel>("Inner", TCADObjectType::Generic,
                                                    document.GetFirstAvailableObjectId(), Sphere(3).get());
    // This ball of radius 3 lies wholly inside the one of 10. A pick by depth alone would still
    // find the outer one; the overlay layer has to win.
    inner->SetRenderingLayer(TRenderingLayer::Overlay);
    document.AddVisualObject(inner, false);
    xDocument::GetDocumentState()->SceneRepaint(true);
    EXPECT_EQ(space->Pick(size.width() / 2, size.height() / 2, {}, hit), inner->GetActor()) << "shown over the ball";
    document.DeleteVisualObjects({inner.get()}, false);

    auto* const axial = dynamic_cast<x2DViewWidget*>(layout->GetViewWidget(TViewMode::Axial));
    // To the screen and back: int() cuts off a part of a pixel, hence 0.2 of tolerance in x, while
    // z has to stay in the slice's plane.
    const ml::vec3d at = axial->WorldToDisplay({10, 0, 0});
    const ml::vec3d back = axial->PickedWorldPoint(int(at.x), int(at.y));
    EXPECT_NEAR(back.x, 10, 0.2);
    EXPECT_NEAR(back.z, 0, 1e-6);
    // (10, 0, 0) is on the ball's outline in this slice, so the closest point has to be almost
    // under the pointer.
    const auto found = ball->FindClosestPoint(axial, int(at.x), int(at.y));
    EXPECT_LT(found.distance, 2);
}

/// Top, bottom, left and right. A patient looks to the right in the sagittal slice, as in the planning window.
TEST_F(Views, SlicesLieAsInThePlanningWindow) {
    for (const auto& [mode, sides] :
         {std::pair(TViewMode::Sagittal, "SIPA"), {TViewMode::Coronal, "SIRL"}, {TViewMode::Axial, "APRL"}}) {
        auto* const slice = dynamic_cast<x2DViewWidget*>(layout->GetViewWidget(mode));
        EXPECT_EQ(slice->GetOrientationLabels().toStdString(), sides);
    }
    xViewWidget* const sagittal = layout->GetViewWidget(TViewMode::Sagittal);
    // +y is the patient's back, so the place at -5 is nearer his face and has to appear further to
    // the right.
    EXPECT_GT(sagittal->WorldToDisplay({0, -5, 0}).x, sagittal->WorldToDisplay({0, 5, 0}).x);
}

TEST_F(Views, MoveByTheMouse) {
    xViewWidget* const space = layout->GetViewWidget(TViewMode::View3D);
    xViewWidget* const axial = layout->GetViewWidget(TViewMode::Axial);
    const QPoint middle = axial->rect().center();
    // One notch moves the axial slice by 0.5 mm, which is also the volume's spacing.
    kit::Wheel(*axial, middle, 1);
    EXPECT_NEAR(dataset.GetOrigin().z, 0.5, 1e-9);
    // A click in a slice moves the origin there. To the right is the patient's left, +x, so x
    // grows and y stays.
    kit::Click(*axial, middle + QPoint(20, 0));
    EXPECT_GT(dataset.GetOrigin().x, 1);
    EXPECT_NEAR(dataset.GetOrigin().y, 0, 0.3);

    const ml::vec3d before(space->GetCamera()->GetDirectionOfProjection());
    const double distance = space->GetCamera()->GetParallelScale();
    kit::Drag(*space, space->rect().center(), space->rect().center() + QPoint(60, 0));
    // A dot product below 0.99 means that the view turned by more than 8 degrees.
    EXPECT_LT(dot(before, ml::vec3d(space->GetCamera()->GetDirectionOfProjection())), 0.99);
    const ml::vec3d under = space->DisplayToWorld(100, 100);
    // DisplayToWorld counts device pixels from the bottom, the mouse logical ones from the top. At
    // a ratio of 2, (100, 100) is the widget's (50, height - 51).
    kit::Wheel(*space, {int(100 / space->GetPixelRatio()), space->height() - 1 - int(100 / space->GetPixelRatio())},
               120);
    EXPECT_LT(space->GetCamera()->GetParallelScale(), distance);
    // The zoom has to keep the place under the pointer where it was.
    EXPECT_LT(length(space->DisplayToWorld(100, 100) - under), 0.01);

    layout->ToggleFullScreen(TViewMode::Axial);
    EXPECT_FALSE(space->isVisible());
    EXPECT_GT(axial->width(), 900);
}

TEST_F(Views, AClickInSpaceLeadsTheSlicesToWhatIsNearest) {
    xViewWidget* const space = layout->GetViewWidget(TViewMode::View3D);
    space->SetViewOrientation(TViewOrientation::Front);
    kit::Click(*space, space->rect().center());
    EXPECT_NEAR(dataset.GetOrigin().y, -10, 0.2) << "the front of the ball";
    // Seen from the front, y = -15 comes before the ball's surface at -10, so the volume's answer
    // has to be taken.
    ViewInput::PickVolume = [](const ml::vec3d&, const ml::vec3d&) { return std::optional(ml::vec3d(1, -15, 2)); };
    kit::Click(*space, space->rect().center());
    ViewInput::PickVolume = nullptr;
    EXPECT_NEAR(dataset.GetOrigin().y, -15, 1e-9) << "a volume lies before it";
}

TEST_F(Views, LeadTheSlicesWhileTheSpaceBarIsHeld) {
    xViewWidget* const space = layout->GetViewWidget(TViewMode::View3D);
    space->SetViewOrientation(TViewOrientation::Front);
    const ml::vec3d before(space->GetCamera()->GetDirectionOfProjection());
    const QPoint middle = space->rect().center();
    // While the key is down the drag moves the slices and the camera stays; after the release the
    // same drag turns the view again.
    QTest::keyPress(space, Qt::Key_Space);
    kit::Drag(*space, middle, middle + QPoint(40, 0));
    QTest::keyRelease(space, Qt::Key_Space);
    // The drag ends beside the middle, where the ball's surface lies further back than -10, hence
    // the wide bound.
    EXPECT_LT(dataset.GetOrigin().y, -5) << "the front of the ball";
    EXPECT_GT(std::abs(dataset.GetOrigin().x), 1);
    EXPECT_NEAR(dot(before, ml::vec3d(space->GetCamera()->GetDirectionOfProjection())), 1, 1e-9) << "the view turned";
    kit::Drag(*space, middle, middle + QPoint(40, 0));
    EXPECT_LT(dot(before, ml::vec3d(space->GetCamera()->GetDirectionOfProjection())), 0.99);
}

/// The coronal slice has the traces of the two others as lines across it, with rings near their ends.
TEST_F(Views, SlicesAreMovedAndTurnedByTheirLines) {
    auto* const coronal = dynamic_cast<x2DViewWidget*>(layout->GetViewWidget(TViewMode::Coronal));
    auto* const axial = dynamic_cast<x2DViewWidget*>(layout->GetViewWidget(TViewMode::Axial));
    layout->ToggleFullScreen(TViewMode::Coronal);
    const QPoint middle = coronal->rect().center(), end(coronal->width() - 34, middle.y());
    const QPoint line = middle + QPoint(150, 0);
    // Taken in its middle, a line moves only across itself: of the drag by (20, -60) just the
    // upward part counts, and x stays 0.
    kit::Drag(*coronal, line, line + QPoint(20, -60));
    EXPECT_GT(dataset.GetOrigin().z, 1) << "taken in its middle";
    EXPECT_NEAR(dataset.GetOrigin().x, 0, 1e-9);
    // Back to the start, so the line runs through the middle again, where `end` expects it.
    dataset.SetOrigin({});
    const auto pointer = [&] {
        // 150 pixels to the right and down is away from both lines, so the shape there comes from
        // the mode and not from a handle.
        const QPoint aside(middle + QPoint(150, 150));
        QMouseEvent move(QEvent::MouseMove, aside, coronal->mapToGlobal(aside), Qt::NoButton, Qt::NoButton, {});
        QApplication::sendEvent(coronal, &move);
        return coronal->cursor().shape();
    };
    ViewInput::ChangesContrast = true;
    EXPECT_EQ(pointer(), Qt::BitmapCursor);
    ViewInput::ChangesContrast = false;
    EXPECT_EQ(pointer(), Qt::ArrowCursor);
    kit::Drag(*coronal, end, end - QPoint(0, 60));
    // Kept for the wheel further down, whose step is measured from this origin.
    const double moved = dataset.GetOrigin().z;
    EXPECT_GT(moved, 1) << "the axial slice went up";
    EXPECT_NEAR(dataset.GetOrigin().x, 0, 1e-9);

    const ml::vec3d crossing = coronal->WorldToDisplay(dataset.GetOrigin());
    // The crossing is in device pixels from the bottom, the mouse's place in logical ones from the
    // top, hence the division and the flip.
    const QPoint ring(coronal->width() - 84, coronal->height() - 1 - int(crossing.y / coronal->GetPixelRatio()));
    const int arm = ring.x() - int(crossing.x / coronal->GetPixelRatio());
    // Pulling the ring up by half its distance from the crossing gives a slope of 0.5: with an arm
    // of 300 it goes up by 150, and the normal then has |x / z| = 0.5.
    kit::Drag(*coronal, ring, ring - QPoint(0, arm / 2));
    const ml::vec3d up(axial->GetPlane()->GetNormal()), side(dataset.GetPlane(TViewMode::Sagittal)->GetNormal());
    EXPECT_NEAR(std::abs(up.x / up.z), 0.5, 0.03);
    // The sagittal slice has to turn along, so the two normals stay at right angles. The coronal
    // slice, in whose plane the turn took place, keeps its own.
    EXPECT_NEAR(dot(up, side), 0, 1e-9);
    EXPECT_NEAR(dataset.GetPlane(TViewMode::Coronal)->GetNormal()[1], 1, 1e-9);
    EXPECT_NEAR(dot(ml::vec3d(axial->GetCamera()->GetDirectionOfProjection()), up), 1, 1e-6) << "seen from the front";
    kit::Save(window, "cad-oblique-slice");
    // The second toggle brings the other views back; the axial one is needed next.
    layout->ToggleFullScreen(TViewMode::Coronal);
    kit::Save(window, "cad-oblique-slices");

    kit::Wheel(*axial, axial->rect().center(), 1);
    EXPECT_NEAR(dot(dataset.GetOrigin() - ml::vec3d(0, 0, moved), up), 0.5, 1e-6) << "along the slice's own normal";
    // Switching rotations off has to put the tilted slice straight, with exactly 1 in z.
    xDocument::GetInputMode()->NotifyEnableDisableRotations(nullptr, false);
    EXPECT_EQ(axial->GetPlane()->GetNormal()[2], 1);
    xDocument::GetInputMode()->NotifyEnableDisableRotations(nullptr, true);
}

TEST_F(Views, AMiddleClickCentresUnlessItHidesAnObject) {
    xViewWidget* const space = layout->GetViewWidget(TViewMode::View3D);
    const auto centre = [&] { return ml::vec3d(space->GetCamera()->GetFocalPoint()); };
    const ml::vec3d before = centre();
    // `true` has to come first: it leaves the camera alone, so `before` still holds for the round
    // in which the view is centred.
    for (const bool hides : {true, false}) {
        ViewInput::MiddleClick = [hides](xVisualObject*, Qt::KeyboardModifiers) { return hides; };
        // A drag without any distance serves as a click of the middle button.
        kit::Drag(*space, space->rect().center() + QPoint(30, 0), space->rect().center() + QPoint(30, 0),
                  Qt::MiddleButton);
        kit::Settle(1000);
        space->FinishGlide();
        EXPECT_EQ(distance(centre(), before) < 1e-6, hides);
    }
    ViewInput::MiddleClick = nullptr;
}

TEST_F(Views, TheCameraGlidesToADirectionUnlessTheUserIsFaster) {
    xViewWidget* const space = layout->GetViewWidget(TViewMode::View3D);
    const auto ahead = [&] { return ml::vec3d(space->GetCamera()->GetDirectionOfProjection()); };
    space->SetViewOrientation(TViewOrientation::Front);
    const double scale = space->GetCamera()->GetParallelScale();
    space->SetViewOrientation(TViewOrientation::Left, true);
    // With `true` the camera glides, so right after the call it still looks almost as from the
    // front, along +y.
    EXPECT_GT(ahead().y, 0.99) << "on its way";
    // A press during the glide has to bring it to its goal at once: from the left one looks along
    // -x, and the scale is unchanged.
    kit::Drag(*space, {20, 20}, {20, 20}, Qt::MiddleButton);
    EXPECT_NEAR(ahead().x, -1, 1e-9);
    EXPECT_EQ(space->GetCamera()->GetParallelScale(), scale);

    space->SetViewOrientation(TViewOrientation::Front, true);
    // The zoom falls into a running glide. Finishing that has to reach the direction but keep the
    // halved scale, not write back the one it began with.
    space->ZoomAt(20, 20, 2);
    space->FinishGlide();
    EXPECT_GT(ahead().y, 0.99);
    EXPECT_NEAR(space->GetCamera()->GetParallelScale(), scale / 2, 1e-9) << "the zoom was taken back";
}

/// The mouse's pointer tells where the label is.
TEST_F(Views, LabelsAreDraggedAndOfferWhatToDo) {
    xViewWidget* const space = layout->GetViewWidget(TViewMode::View3D);
    int chosen = -1;
    xInfoOverlayCAD::SetObjectDropdownItemGenerator([&](xVisualObject& object) {
        // The id is copied because the entry is chosen later, while `chosen` is held by reference.
        // The generator therefore has to be cleared before this test's locals go.
        return std::vector<xInfoOverlayCAD::ObjectDropdownItem>{{"Choose", [&, id = object.GetId()] { chosen = id; }}};
    });
    space->update();
    kit::Settle();
    // Sweeps the pointer over the view from `from`, 12 pixels across and 6 down at a time, until
    // the wanted shape shows. A null point tells that it didn't.
    const auto find = [&](Qt::CursorShape shape, QPoint from) {
        for (QPoint at = from; at.y() < space->height(); at.ry() += 6)
            for (at.rx() = from.x(); at.x() < space->width(); at.rx() += 12) {
                QMouseEvent move(QEvent::MouseMove, at, space->mapToGlobal(at), Qt::NoButton, Qt::NoButton, {});
                QApplication::sendEvent(space, &move);
                if (space->cursor().shape() == shape) return at;
            }
        return QPoint();
    };
    QPoint label;
    // The label may take a while to appear, so the sweep is repeated for up to 20 seconds.
    ASSERT_TRUE(QTest::qWaitFor([&] { return !(label = find(Qt::SizeAllCursor, {0, 0})).isNull(); }, 20000));
    const ml::vec3d ahead(space->GetCamera()->GetDirectionOfProjection());
    const QPoint moved = label + QPoint(-90, 110);
    kit::Drag(*space, label, moved);
    EXPECT_EQ(ml::vec3d(space->GetCamera()->GetDirectionOfProjection()), ahead) << "the view was turned instead";
    kit::Settle();
    kit::Click(*space, moved);
    kit::Save(window, "cad-label-list");
    // The list is looked for from just left of the label's new place downwards.
    const QPoint item = find(Qt::PointingHandCursor, {moved.x() - 12, moved.y()});
    ASSERT_FALSE(item.isNull()) << "the label isn't where it was put";
    kit::Click(*space, item);
    EXPECT_EQ(chosen, ball->GetId());
    xInfoOverlayCAD::SetObjectDropdownItemGenerator(nullptr);
}
