/*
 * Draws a head phantom in a four-view window, saves pictures of it and compares grabbed images
 * with each other. Each test builds its own FourViews and shows it before anything is grabbed. The
 * phantom's size times its second argument is 120 by 120 by 96 in all three tests, so they differ
 * in fineness and not in extent.
 */
#include <gtest/gtest.h>

#include <QGuiApplication>
#include <QScreen>

#include "VexelView/views/tests/fourviews.h"
#include "VexelView/views/xVolumeVTK.h"
#include "testing/kit/screen.h"
#include "testing/phantom/head.h"

/// Pictures for the eye, and the check that there is something to see in each.
TEST(Screens, FourViewsOfAHead) {
    FourViews views(Load(phantom::Head().Volume({400, 400, 320}, 0.3)));
    const QSize screen = QGuiApplication::primaryScreen()->size();
    kit::Show(views.Window, screen.width() >= 3840 ? QSize(3840, 2160) : QSize(1366, 768));
    views.Fit();
    kit::Settle(5000);
    EXPECT_FALSE(kit::Save(views.Window, "planner-four-views").isEmpty());
    for (const QString& name : VolumeTemplate::StandardNames()) {
        // An unknown template name ends the test here, before a picture is saved under it.
        ASSERT_TRUE(views.Space->Widget3D()->GetViewVolume()->SetVolumeTemplate(name));
        views.Draw();
        kit::Settle(5000);
        kit::Save(*views.Space, "planner-3d-" + QString(name).replace(' ', '-').toLower());
    }
}

TEST(Screens, SlicesInTheHead) {
    FourViews views(Load(phantom::Head().Volume({200, 200, 160}, 0.6)));
    kit::Show(views.Window, {1000, 700});
    views.Fit();
    xViewWidget3D* const view = views.Space->Widget3D();
    const QImage before = kit::Grab(*view);
    view->ShowScoutPlanes(1);
    const QImage lines = kit::Grab(*view);
    EXPECT_NE(lines, before);
    kit::Save(*view, "planner-3d-scout");
    kit::Wheel(*views.Axial->MainWidget(), {50, 50}, 20);  // the outline follows its slice
    EXPECT_NE(kit::Grab(*view), lines);
    view->ShowScoutPlanes(0);
    // The picture must match the first one pixel by pixel, so it is rendered in high quality
    // before the grab.
    view->Render3DHigh();
    EXPECT_EQ(kit::Grab(*view), before);
}

TEST(Screens, AGraphicsCardShowsTheSameHead) {
    FourViews views(Load(phantom::Head().Volume({100, 100, 80}, 1.2)));
    kit::Show(views.Window, {600, 400});
    xViewWidget3D* const view = views.Space->Widget3D();
    // Counts the pixels with a red above 120 as a rough measure of how much of the head is seen.
    const auto bright = [&] {
        view->Render3DHigh();
        const QImage image = kit::Grab(*view);
        int count = 0;
        for (int y = 0; y < image.height(); ++y) {
            for (int x = 0; x < image.width(); ++x) count += qRed(image.pixel(x, y)) > 120;
        }
        return count;
    };
    const int cast = bright();
    view->GetViewVolume()->SetVolumeVisibility(false);
    // With the volume hidden the count must fall below a tenth, which shows that it measures the
    // head and not the background.
    EXPECT_LT(bright(), cast / 10);
    // The view's OpenGL context has to be current before the card's volume creates its render
    // objects.
    view->makeCurrent();
    xVolumeVTK card(*view, *views.Volume());
    card.CreateRenderWindow(false);
    // The two renderers need not agree pixel by pixel, so a quarter more or less is allowed.
    EXPECT_NEAR(bright(), cast, cast * 0.25);
    kit::Save(*view, "planner-3d-card");
}
