/*
 * Drives the views of a plan with a real mouse and real buttons, and checks both what is drawn and
 * what happens to the items. A test builds a window from a synthetic jaw, shows and fits it,
 * centres the cross on the item in question and lets the events settle before it turns places into
 * pixels; without that order the pixels would belong to an older camera. Afterwards it compares
 * poses, points or images, and often undoes the steps to see that each action left just one.
 * Pictures are saved along the way for looking at.
 */
#include <gmock/gmock.h>

#include <QComboBox>
#include <QDoubleSpinBox>
#include <QLabel>
#include <QPushButton>
#include <QSlider>
#include <QTest>
#include <QToolButton>

#include "VexelView/items/ImplantAngleDialog.h"
#include "VexelView/items/ImplantAngles.h"
#include "VexelView/items/Shapes.h"
#include "VexelView/items/tests/PlanWindow.h"
#include "VexelView/items/xImplantPinSelectionTool.h"
#include "VexelView/items/xInfoOverlayForm.h"
#include "VexelView/items/xInfoOverlayManager.h"
#include "foundation/widgets/PanelPlaces.h"
#include "testing/kit/screen.h"

/// Where a place lies in a view, for the mouse.
static QPoint Pixel(const xViewWidgetBase& view, const VolumePoint& at) {
    const DisplayPoint p = view.WorldToDisplay(at);
    return {int(std::lround(p.v[0])), int(view.height() - 1 - std::lround(p.v[1]))};
}

TEST(Views, ShowThePlanInEveryView) {
    PlanWindow window;
    window.ShowPanorama();
    TImplant *const left = window.PlaceInGap(36, 4.1, 10), *const right = window.PlaceInGap(46, 4.8, 8);
    window.DrawCanal(PlanWindow::Truth().leftCanal, _LEFT_NERVE_OBJECT);
    window.DrawCanal(PlanWindow::Truth().rightCanal, _RIGHT_NERVE_OBJECT);
    const VolumePoint chin = window.At(PlanWindow::Truth().lowerArch[PlanWindow::Truth().lowerArch.size() / 2]);
    window.PlacePin(1.5, 14, chin + VolumeVector{{0, -4, -30}}, {{0, -1, 0}});
    kit::Show(window.Window, {1366, 900});
    window.Fit();
    window.Items.UpdateSelection(left);
    window.Tools.SetTool(TActiveTool::ImplantPinSelection);
    window.Cross->SetCenter(left->GetOrigin(), nullptr);
    window.Draw();
    kit::Settle();
    kit::Save(window.Window, "items-plan");
    // Zooms in first and then brings the implant's origin to the middle, so that it is still in
    // the picture at the higher zoom.
    for (TPresenterWindow* const shown : window.Windows()) {
        shown->MainWidget()->StepZoom(4);
        const VolumePoint middle = left->GetOrigin();
        shown->MainWidget()->PanToPosition3D(&middle);
    }
    window.Draw();
    kit::Save(window.Window, "items-near");
    for (const TPresenterWindow* const shown : window.Windows()) {
        // Views like the 3D one are excepted, since visibility is asked here for a slice that the
        // item has to meet.
        EXPECT_TRUE(Is3DLike(shown->GetImageType()) || left->IsVisibleOnView(shown->MainWidget()));
    }
    EXPECT_TRUE(left->IsVisibleOnView(window.Panorama->MainWidget()));
    // The sagittal slice runs through the left implant, and the right one stands on the other side
    // of the jaw.
    EXPECT_FALSE(right->IsVisibleOnView(window.Sagittal->MainWidget()));
}

TEST(Views, DragsMoveAndTiltTheSelectedImplant) {
    PlanWindow window({{220, 200, 160}, {0.5, 0.5, 0.5}, {0, 42, 2}}, false);
    TImplant *const left = window.PlaceInGap(36, 4.1, 10), *const right = window.PlaceInGap(46, 4.1, 10);
    kit::Show(window.Window, {1000, 800});
    window.Fit();
    // Nothing is selected at first, because the drag itself has to select the implant it grips.
    window.Items.UpdateSelection(nullptr);
    window.Tools.SetTool(TActiveTool::ImplantPinSelection);
    window.Cross->SetCenter(left->GetOrigin(), nullptr);
    window.Draw();
    kit::Settle();
    xViewWidgetBase& view = *window.Coronal->MainWidget();
    const ItemPose start = left->Pose();

    const QPoint grip = Pixel(view, left->GetOrigin()), shift(30, -20);
    kit::Drag(view, grip, grip + shift);
    EXPECT_TRUE(left->IsSelected());
    const VolumeVector moved = left->GetOrigin() - start.Position;
    // The length of one pixel in the volume, taken from two neighbouring pixels.
    const double pixel = views::Length(view.DisplayToWorld(1, 0) - view.DisplayToWorld(0, 0));
    // The mouse went hypot(30, 20), about 36 pixels; the tolerance of 1.5 allows for places
    // rounded to whole pixels.
    EXPECT_NEAR(views::Length(moved), std::hypot(30, 20) * pixel, 1.5 * pixel);
    // A drag in the coronal view stays in its plane, so y must not change.
    EXPECT_NEAR(moved.v[1], 0, 1e-6);
    EXPECT_EQ(window.Undo.Count(), 1);

    kit::Settle();
    VolumePoint bottom, top;
    // Asks for the ends with true, as the tool does for views that aren't 3D, so that the press
    // lands on the upper handle.
    left->GetRotatePoints(bottom, top, true);
    // Dragging the top turns the implant about its bottom, so this point has to stay.
    const VolumePoint tip = left->GetRotateOrigin(TurnAbout::Bottom);
    const QPoint handle = Pixel(view, top);
    kit::Drag(view, handle, handle + QPoint(25, 0));
    EXPECT_LT(views::Length(left->GetRotateOrigin(TurnAbout::Bottom) - tip), 1e-6);
    // A cosine below 0.99 means a turn of more than about 8 degrees.
    EXPECT_LT(views::Dot(left->Pose().Axis, start.Axis), 0.99);
    EXPECT_EQ(window.Undo.Count(), 2);
    kit::Save(window.Window, "items-tilted");

    // One undo for the tilt and one for the move. The pose must then be exactly the old one, not
    // merely close to it.
    EXPECT_TRUE(window.Undo.Undo());
    EXPECT_TRUE(window.Undo.Undo());
    EXPECT_EQ(left->Pose(), start);
    EXPECT_FALSE(right->IsSelected());
}

TEST(Views, ScansMoveTogetherInOneStep) {
    PlanWindow window({{110, 100, 80}, {1, 1, 1}, {0, 42, 2}}, false);
    std::vector<TSurface*> scans;
    std::vector<ItemPose> start;
    // The scans at 30 and 50 are selected further down; the one at 80 is left out and must not
    // move at all.
    for (const double x : {30., 50., 80.}) {
        TSurface* const scan = scans.emplace_back(window.Items.AddSurface("Scan", shapes::Ball(5), {{{x, 50, 40}}}));
        start.push_back(scan->Pose());
    }
    kit::Show(window.Window, {1000, 800});
    window.Fit();
    window.Items.AddToSelection(*scans[0]);
    window.Items.AddToSelection(*scans[1]);
    kit::Settle();
    xViewWidgetBase& view = *window.Axial->MainWidget();
    // x = 40 is halfway between the two selected scans, where the handle for both of them lies.
    const QPoint middle = Pixel(view, {{40, 50, 40}}), shift(-40, 25);
    kit::Drag(view, middle, middle + shift);
    const VolumeVector way = scans[0]->GetOrigin() - start[0].Position;
    EXPECT_GT(views::Length(way), 2);
    // Both must have gone the same way, or the scans would have shifted against each other.
    EXPECT_LT(views::Length(scans[1]->GetOrigin() - start[1].Position - way), 1e-6);
    // The ring turns them about what lies between them.
    const QPoint centre = middle + shift;
    // From straight below the centre to the diagonal, at 85 and about 84.9 pixels from it: an
    // eighth of a turn on the ring.
    kit::Drag(view, centre + QPoint(0, 85), centre + QPoint(60, 60));
    kit::Save(window.Window, "items-together");
    const VolumeVector apart = scans[1]->GetOrigin() - scans[0]->GetOrigin();
    EXPECT_NEAR(views::Length(apart), 20, 1e-6);
    // The scans lay side by side along x, so the line between them is now at 45 degrees. Its sign
    // is left open, as it depends on which way the view shows the axes.
    EXPECT_NEAR(std::abs(std::atan2(apart.v[1], apart.v[0])), M_PI / 4, 0.1);
    EXPECT_EQ(scans[2]->Pose(), start[2]);
    // The buttons around their middle move them in steps.
    QToolButton* up = nullptr;
    ASSERT_TRUE(QTest::qWaitFor([&] {  // a busy screen tells of the mouse late
        // Moves away first, so that every try gives the view a real move onto the centre.
        QTest::mouseMove(&view, centre + QPoint(60, 0));
        QTest::mouseMove(&view, centre);
        up = view.findChild<QToolButton*>("upButton");
        return up && up->isVisible();
    }));
    const DisplayPoint before = view.WorldToDisplay(scans[1]->GetOrigin());
    up->click();
    EXPECT_GT(view.WorldToDisplay(scans[1]->GetOrigin()).v[1], before.v[1] + 0.3);
    // The drag, the turn and the button are one step each, although every one of them moved two
    // scans.
    ASSERT_EQ(window.Undo.Count(), 3);
    EXPECT_TRUE(window.Undo.Undo() && window.Undo.Undo() && window.Undo.Undo());
    EXPECT_EQ(scans[0]->Pose(), start[0]);
    EXPECT_EQ(scans[1]->Pose(), start[1]);
    // This tool is for implants and pins, so choosing it drops the scans from the selection.
    window.Tools.SetTool(TActiveTool::ImplantPinSelection);
    EXPECT_FALSE(window.Items.IsInSelection(scans[0]));
}

TEST(Views, ButtonsAroundTheMiddleStepTheImplant) {
    PlanWindow window({{220, 200, 160}, {0.5, 0.5, 0.5}, {0, 42, 2}}, false);
    window.ShowPanorama();
    TImplant* const implant = window.PlaceInGap(36, 4.1, 10);
    QVector<bool> sizes;
    // Stands in for the real change of size and only notes the direction that was asked for.
    window.Items.ResizeImplant = [&](TImplant&, bool longer) { sizes << longer; };
    kit::Show(window.Window, {1366, 900});
    window.Fit();
    window.Items.UpdateSelection(implant);
    window.Tools.SetTool(TActiveTool::ImplantPinSelection);
    window.Cross->SetCenter(implant->GetOrigin(), nullptr);
    window.Draw();
    kit::Settle();
    // A click moves by a quarter of a millimetre, converted here to units of the volume.
    const double step = 0.25 * window.Volume()->ConvertScalar_mm_3D({1}).units;
    // One flat slice and the curved panorama: on the curve, left and right on the screen are no
    // fixed direction in the volume, yet the step must be equally long.
    for (const TPresenterWindow* const shown :
         std::initializer_list<const TPresenterWindow*>{window.Axial, window.Panorama}) {
        xViewWidgetBase& view = *shown->MainWidget();
        QTest::mouseMove(&view, Pixel(view, implant->GetOrigin()) + QPoint(60, 0));
        QTest::mouseMove(&view, Pixel(view, implant->GetOrigin()));
        kit::Settle();
        // Directions as on the screen, with up positive because display coordinates count upwards.
        const std::tuple<const char*, int, int> ways[] = {
            {"upButton", 0, 1}, {"rightButton", 1, 0}, {"downButton", 0, -1}, {"leftButton", -1, 0}};
        for (const auto& [name, right, up] : ways) {
            SCOPED_TRACE(name);
            auto* const button = view.findChild<QToolButton*>(name);
            ASSERT_TRUE(button && button->isVisible());
            const VolumePoint before = implant->GetOrigin();
            const DisplayPoint from = view.WorldToDisplay(before);
            button->click();
            const DisplayPoint to = view.WorldToDisplay(implant->GetOrigin());
            EXPECT_NEAR(views::Length(implant->GetOrigin() - before), step, 1e-6);
            // Projects the way on the screen onto the direction of the button. A step to the wrong
            // side gives a negative value, one across it about 0.
            EXPECT_GT((to.v[0] - from.v[0]) * right + (to.v[1] - from.v[1]) * up, 0.3);
        }
        kit::Save(window.Window, "items-steps-" + GetStringFromImageType(shown->GetImageType()));
        auto& slider = *view.findChild<QSlider*>("rotationSlider");
        const ItemPose pose = implant->Pose();
        // Presses near the right end of the slider, away from where it rests, and one undo has to
        // take the whole turn back.
        QTest::mouseClick(&slider, Qt::LeftButton, {}, {slider.width() - 12, slider.height() / 2});
        EXPECT_NE(implant->Pose(), pose);
        EXPECT_TRUE(window.Undo.Undo());
        EXPECT_EQ(implant->Pose(), pose);
        // Asking for a longer implant also takes the controls around it away, so the slider must
        // be hidden afterwards.
        view.findChild<QToolButton*>("enlargeButton")->click();
        EXPECT_FALSE(slider.isVisible());
    }
    // One request from each of the two views, both for longer.
    EXPECT_EQ(sizes, QVector<bool>({true, true}));
}

TEST(Views, PanelsKeepClearOfOneAnother) {
    // Three cases in an area of 400 by 300: anchors almost on top of each other, anchors in a
    // corner where the panels would stick out (395 + 20 + 90 = 505), and a panel that starts
    // centred over its own anchor, as 45 and 12 are half of 90 and 24.
    const std::vector<PanelPlace> crowded[] = {
        {{{100, 100}, {90, 24}, {20, 10}}, {{104, 102}, {90, 24}, {20, 10}}, {{110, 98}, {90, 24}, {20, 10}}},
        {{{395, 295}, {90, 24}, {20, 10}}, {{380, 290}, {90, 60}, {20, 10}}},
        {{{200, 150}, {90, 24}, {-45, -12}}},
    };
    // Each case is copied, because the panels are spread in place.
    for (std::vector<PanelPlace> panels : crowded) {
        SpreadPanels(panels, {400, 300});
        for (const PanelPlace& a : panels) {
            EXPECT_TRUE(QRectF(0, 0, 400, 300).contains(a.Area()));
            for (const PanelPlace& b : panels) {
                // The inner loop also meets the panel itself, so a panel may not cover its own
                // anchor either. The check for overlap has to skip that pair.
                EXPECT_FALSE(a.Area().contains(b.Anchor));
                EXPECT_TRUE(&a == &b || !a.Area().intersects(b.Area()));
            }
        }
    }
}

TEST(Views, PanelsNameImplantsAndMakeThemParallel) {
    PlanWindow window;
    window.ShowPanorama();
    TImplant *const left = window.PlaceInGap(36, 4.1, 10), *const right = window.PlaceInGap(46, 4.8, 8);
    kit::Show(window.Window, {1366, 900});
    window.Fit();
    window.Cross->SetCenter(left->GetOrigin(), nullptr);
    window.Draw();
    kit::Settle();
    QTest::qWait(800);  // they glide
    kit::Save(window.Window, "items-names");
    window.Items.SetInteractive3DToolMode(xInfoOverlayManager::Angles);
    window.Draw();
    kit::Settle();
    // Finds the panel of an implant by the start of its label, since more text may follow the
    // name, and clicks the given button in it. A panel that isn't found is a failure, not a silent
    // pass.
    const auto press = [&](const TImplant* implant, const char* button) {
        for (auto* const form : window.Panorama->findChildren<xInfoOverlayForm*>()) {
            if (!form->findChild<QLabel*>("nameLabel")->text().startsWith(implant->GetName())) continue;
            form->findChild<QPushButton*>(button)->click();
            kit::Settle();
            return;
        }
        ADD_FAILURE() << button;
    };
    press(left, "setMasterButton");
    EXPECT_TRUE(left->IsSetAsMainImplant());
    const ItemPose before = right->Pose();
    // Making the implants parallel turns the right one about its platform, which has to stay in
    // place.
    const VolumePoint platform = right->GetRotateOrigin(TurnAbout::Top);
    // Makes sure that there is an angle to remove, or the check for 0 would prove nothing.
    EXPECT_GT(Get3DAngle(*left, *right), 1);
    QTest::qWait(800);
    kit::Save(window.Window, "items-parallel");
    press(right, "setParallelButton");
    EXPECT_NEAR(Get3DAngle(*left, *right), 0, 1e-5);
    EXPECT_LT(views::Length(right->GetRotateOrigin(TurnAbout::Top) - platform), 1e-6);
    EXPECT_TRUE(window.Undo.Undo());
    EXPECT_EQ(right->Pose(), before);
    // Panels go with their implants: one is left after the first deletion and none after the
    // second.
    window.Items.DeleteItem(left, true);
    kit::Settle();
    EXPECT_EQ(window.Panorama->findChildren<xInfoOverlayForm*>().size(), 1);
    window.Items.DeleteItem(right, true);
    kit::Settle();
    EXPECT_TRUE(window.Panorama->findChildren<xInfoOverlayForm*>().isEmpty());
}

TEST(Views, TheAngleDialogTurnsTheImplant) {
    PlanWindow window({{110, 100, 80}, {1, 1, 1}, {0, 42, 2}}, false);
    TImplant *const left = window.PlaceInGap(36, 4, 10), *const right = window.PlaceInGap(46, 4, 10);
    // A surface without a mesh, added to see that the dialog doesn't offer it as a target.
    window.Items.AddSurface("Anatomy", nullptr, {});
    auto* const dialog = new ImplantAngleDialog(*left, nullptr);
    kit::Show(*dialog, dialog->sizeHint());
    dialog->findChild<QDoubleSpinBox*>("mesioDistalAngle")->setValue(10);
    dialog->findChild<QDoubleSpinBox*>("blAngle")->setValue(-5);
    EXPECT_EQ(dialog->findChild<QComboBox*>("applyBLAngleTo")->count(), 2) << "scans stay where they were matched";
    // Sends the second angle to the other implant, so 10 has to arrive at the left one and -5 at
    // the right one.
    dialog->findChild<QComboBox*>("applyBLAngleTo")->setCurrentText(right->GetName());
    dialog->findChild<QComboBox*>("calculate3DAngleWith")->setCurrentText(right->GetName());
    dialog->findChild<QPushButton*>("applyButton")->click();
    EXPECT_NEAR(GetAngles(*left).MesioDistal, 10, 1e-6);
    EXPECT_NEAR(GetAngles(*right).BuccoLingual, -5, 1e-6);
    // Two implants were turned by one click on the button, which makes two steps.
    EXPECT_EQ(window.Undo.Count(), 2);
    kit::Save(*dialog, "items-angles");
    dialog->close();
}

TEST(Views, ClicksDrawACanal) {
    PlanWindow window({{110, 100, 80}, {1, 1, 1}, {0, 42, 2}}, false);
    window.Tools.SetCursorWidget(nullptr);  // its handles lie over the canal in so small a window
    kit::Show(window.Window, {1000, 800});
    window.Fit();
    const std::vector<VolumePoint> canal = window.Along(PlanWindow::Truth().leftCanal.centre, 4);
    TNerve* const nerve = window.Items.AddNerve();
    window.Items.SetMode(TItem3DCollection::DrawNerve);
    // The cross goes to each point first, so that the sagittal slice contains it. A click says
    // nothing about depth; that comes from the slice.
    for (const VolumePoint& point : canal) {
        window.Cross->SetCenter(point, nullptr);
        window.Draw();
        kit::Settle();
        kit::Click(*window.Sagittal->MainWidget(), Pixel(*window.Sagittal->MainWidget(), point));
    }
    ASSERT_EQ(nerve->GetPointCount(), 4);
    // A click hits whole pixels only, so each point may be off by less than one unit of the
    // volume.
    for (int i = 0; i < 4; ++i) EXPECT_LT(views::Length(nerve->GetPoint(i) - canal[i]), 1) << i;
    EXPECT_TRUE(nerve->GetPolyObject());
    // Each click is a step of its own: one undo leaves three of the four points.
    EXPECT_TRUE(window.Undo.Undo());
    EXPECT_EQ(nerve->GetPointCount(), 3);
}

namespace {
// Answers with the panoramic curve found among the window's items, for code that asks the window
// for the current one.
class WindowWithCurve : public PlanWindow {
public:
    using PlanWindow::PlanWindow;
    TObject3D* GetCurrentCPR() const override { return FindCurrentCPR(Items); }
};
}  // namespace

/// What nobody sees in a slice can't be taken there, and a canal on the wrong side is told.
TEST(Views, PointsOfOtherSlicesAreNotInTheWay) {
    WindowWithCurve window({{110, 100, 80}, {1, 1, 1}, {0, 42, 2}}, false);
    window.ShowPanorama();
    window.Tools.SetCursorWidget(nullptr);
    kit::Show(window.Window, {1000, 800});
    window.Fit();
    // The middle one of three places along each canal, away from its ends.
    const VolumePoint left = window.Along(PlanWindow::Truth().leftCanal.centre, 3)[1];
    const VolumePoint right = window.Along(PlanWindow::Truth().rightCanal.centre, 3)[1];
    xViewWidgetBase& view = *window.Sagittal->MainWidget();
    TNerve* const nerve = window.Items.AddNerve();
    nerve->SetSubType(_RIGHT_NERVE_OBJECT);
    window.Items.SetMode(TItem3DCollection::DrawNerve);
    // Centres the cross on a place and clicks there, or at a given pixel instead. A null point,
    // {}, stands for the place itself.
    const auto click = [&](const VolumePoint& place, QPoint pixel) {
        window.Cross->SetCenter(place, nullptr);
        window.Draw();
        kit::Settle();
        kit::Click(view, pixel.isNull() ? Pixel(view, place) : pixel);
    };
    click(right, {});
    const QPoint same = Pixel(view, right);
    EXPECT_FALSE(window.Warnings.join(' ').contains("left side"));
    // Clicks the very pixel of the first point, but in the slice of the other side. The first
    // point isn't in that slice, so a second one has to be added rather than the first one
    // gripped.
    click(left, same);
    ASSERT_EQ(nerve->GetPointCount(), 2);
    EXPECT_LT(views::Length(nerve->GetPoint(0) - right), 1);
    // Only x can be compared with the left canal: the pixel was that of the right one, and it
    // settles the other two coordinates.
    EXPECT_NEAR(nerve->GetPoint(1).v[0], left.v[0], 1);
    EXPECT_TRUE(window.Warnings.join(' ').contains("left side"));
}

TEST(Views, ThePanoramaShowsImplantsWhereTheyAreWhateverItsHeight) {
    PlanWindow window;
    window.ShowPanorama();
    TImplant& implant = *window.PlaceInGap(36, 4.1, 10);
    kit::Show(window.Window, {1366, 900});
    xViewWidgetBase& view = *window.Panorama->MainWidget();
    TCPRCurve& curve = *FindCurrentCPR(window.Items);
    // Two pictures that differ in nothing but the implant tell where it is drawn, whatever else
    // the view shows.
    const auto draw = [&](bool shown) {
        implant.SetVisible(shown);
        window.Draw();
        kit::Settle();
        return view.CaptureImage();
    };
    // A curve of another height is shown at another scale, so a position that is right for one
    // height could be wrong for the other.
    for (const double height : {45., 70.}) {
        curve.SetCPRHeight(height);
        curve.CalculateCPR(false);
        const QImage with = draw(true), without = draw(false);
        QPointF sum;
        int count = 0;
        for (int y = 0; y < with.height(); ++y)
            for (int x = 0; x < with.width(); ++x)
                if (with.pixel(x, y) != without.pixel(x, y)) sum += QPointF(x, y), ++count;
        // Ends the test before the division below if the implant wasn't drawn, and asks for enough
        // pixels to make their mean meaningful.
        ASSERT_GT(count, 20) << height;
        VolumePoint bottom, top;
        implant.GetRotatePoints(bottom, top, false);
        const DisplayPoint at = view.WorldToDisplay(bottom + (top - bottom) * 0.5);
        // The implant's height on the screen in pixels. A fifth of it is the tolerance, so at 50
        // pixels the centre may be 10 off.
        const double mm = view.WorldToDisplay(top).v[1] - view.WorldToDisplay(bottom).v[1];
        EXPECT_NEAR(sum.x() / count, at.v[0], std::abs(mm) / 5) << height;
        // Image rows count from the top, display coordinates from the bottom, so the mean is
        // turned over before comparing.
        EXPECT_NEAR(with.height() - sum.y() / count, at.v[1], std::abs(mm) / 5) << height;
    }
}
