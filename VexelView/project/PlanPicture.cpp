#include "VexelView/project/PlanPicture.h"

#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/xViewWidget3D.h"
#include "VexelView/window/layout/TLayoutManager.h"

QImage PictureOfPlan(TLayoutManager& layout, bool arrange) {
    TPresenterWindow3D* const window = layout.Get3DWindow();
    if (!window) return {};
    constexpr int smallest = 300;
    const bool shown = window->isVisible() && window->width() >= smallest && window->height() >= smallest;
    if (!shown && !arrange) return {};
    const TDesktopView before = layout.GetDesktopView();
    if (!shown) layout.SetDesktopView(_3D_FULLSCREEN_VIEW, true);
    window->Widget3D()->Render3DHigh();
    const QImage picture = window->CaptureImage();
    if (!shown) layout.SetDesktopView(before, true);
    return picture;
}
