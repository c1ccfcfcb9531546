#include "VexelView/project/PlanPicture.h"

#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/xViewWidget3D.h"
#include "VexelView/window/layout/TLayoutManager.h"

QImage PictureOfPlan(TLayoutManager& layout) {
    if (!layout.Get3DWindow()) return {};
    xViewWidget3D& view = *layout.Get3DWindow()->Widget3D();
    const QSize before = view.size();
    const bool shown = view.isVisible(), updates = view.updatesEnabled();
    view.setUpdatesEnabled(false);
    // One that is large enough needn't be drawn again afterwards.
    if (!shown || before.width() < 300 || before.height() < 300) view.resize(800, 600);
    if (!shown) view.NotifyViewEvent(TViewEvent::Shown);  // hidden views hold no items
    view.Render3DHigh();
    const QImage picture = view.CaptureImage();
    if (!shown) view.NotifyViewEvent(TViewEvent::Hidden);
    view.resize(before);
    view.setUpdatesEnabled(updates);
    return picture;
}
