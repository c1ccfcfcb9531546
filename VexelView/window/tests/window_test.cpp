/*
 * Saves pictures of the planner window at its start and in four desktop views, at 1366x768 or,
 * where QUVERO_LARGE is set, at 3840x2160 with "-4k" at the end of the names.
 */
#include <gtest/gtest.h>

#include "VexelView/views/TPresenterWindow2D.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/VolumeTemplate.h"
#include "VexelView/views/xViewWidget3D.h"
#include "VexelView/views/xVolumeVTK.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/tests/openwindow.h"
#include "testing/kit/screen.h"

/// Pictures for the eye.
TEST(Screens, LayoutsAndPresets) {
    const Program program;
    const bool large = qEnvironmentVariableIsSet("QUVERO_LARGE");
    const QString end = large ? "-4k" : "";
    OpenWindow window(large ? QSize(3840, 2160) : QSize(1366, 768), {400, 400, 320}, 0.3);
    kit::Save(*window, "planner-start" + end);
    for (const TDesktopView view : {_MPR_VIEW, _MPR_3D_VIEW, _MPR_3D_COMPACT_VIEW, _AXIAL_FULLSCREEN_VIEW}) {
        window->LayoutManager->SetDesktopView(view);
        // The new view needs time to be laid out and drawn before its picture.
        kit::Settle(5000);
        EXPECT_FALSE(kit::Save(*window, QStringLiteral("planner-view-%1").arg(view) + end).isEmpty());
    }
}
