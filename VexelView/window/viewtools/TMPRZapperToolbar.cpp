/*
 * Joins a slider in whole millimetres to the position of a slice. UpdateToolbar() shows where the
 * slice is between 0 and the size of the source data; SliceChanged() turns the millimetres into
 * volume units and hands them to the active control of that view. Both find their window anew
 * through Slices() and do nothing without one.
 */
#include "VexelView/window/viewtools/TMPRZapperToolbar.h"

#include "VexelView/core/TRawData.h"
#include "VexelView/scene/TCoordinateSystem.h"
#include "VexelView/views/TPresenterWindow2D.h"
#include "VexelView/views/xViewWidgetBase.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "foundation/widgets/AnimSliders.h"

TMPRZapperToolbar::TMPRZapperToolbar(TMainForm& owner, TPresenterWindow& window)
    : TZapperToolbar(owner, window,
                     Is3DLike(window.GetImageType()) ? tr("Change cross section") : tr("Scroll to move")) {
    connect(slider, &QSlider::valueChanged, this, &TMPRZapperToolbar::SliceChanged);
}

TPresenterWindow2D* TMPRZapperToolbar::Slices() const {
    // If the toolbar's own window is not a slice window, the cast gives null and the cross-section
    // window of the layout is moved instead.
    if (auto* const own = qobject_cast<TPresenterWindow2D*>(&GetPresenterWindow())) return own;
    if (!form.LayoutManager) return nullptr;
    return qobject_cast<TPresenterWindow2D*>(form.LayoutManager->FindPresenterWindow(TImageType::CrossSection, true));
}

void TMPRZapperToolbar::UpdateToolbar() {
    const TPresenterWindow2D* const slices = Slices();
    if (!slices || !slices->MainWidget() || !form.Volume()) return;
    const xViewWidgetBase* const view = slices->MainWidget();
    ShowValue(0, int(slices->GetSlicePosition(view)), int(slices->GetSourceDataSize(view)));
}

void TMPRZapperToolbar::SliceChanged(int mm) {
    const TPresenterWindow2D* const slices = Slices();
    if (!slices) return;
    TCoordinateSystem* const control = form.Control3DCollection->GetActiveWheelControl(slices->MainWidget());
    if (control) control->SetSliderOrigin(form.Volume()->ConvertScalar_mm_3D({double(mm)}).units, slices->MainWidget());
}
