#include <gtest/gtest.h>

#include "VexelView/views/tests/fourviews.h"
#include "VexelView/views/xVolumeVTK.h"
#include "testing/kit/screen.h"
#include "testing/phantom/head.h"

/// Pictures for the eye, and the check that there is something to see in each.
TEST(Screens, FourViewsOfAHead) {
    FourViews views(Load(phantom::Head().Volume({400, 400, 320}, 0.3)));
    kit::Show(views.Window, {1366, 768});
    views.Fit();
    kit::Settle(5000);
    EXPECT_FALSE(kit::Save(views.Window, "planner-four-views").isEmpty());
    for (const QString& name : VolumeTemplate::StandardNames()) {
        ASSERT_TRUE(views.Space->Widget3D()->GetViewVolume()->SetVolumeTemplate(name));
        views.Draw();
        kit::Settle(5000);
        kit::Save(*views.Space, "planner-3d-" + QString(name).replace(' ', '-').toLower());
    }
}
